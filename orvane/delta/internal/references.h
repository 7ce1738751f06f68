#pragma once

#include <memory>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/delta/internal/element_paths.h"
#include "orvane/delta/internal/labels.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/schema60/delta.h"

/// How operations refer to elements of a document: by "#" and an id, by a path, or by an `ExternalReference`
/// of the delta, which holds labels.
namespace orvane_api {

/// Whether the element's id is written into its document, and references by it lead to no other element.
bool IsFoundById(Object* element);

/// Warns of each id in `value` that no element has, neither in the owner's tree nor in that of `other`.
void WarnOfMissingTargets(ClassData const& owner, FieldData const& value, Object const* other,
                          Result& result);

/// Writes a delta's references to elements of the master.
class ReferenceWriter {
 public:
  virtual ~ReferenceWriter() = default;
  /// The text by which an operation finds an element.
  virtual String Write(Object* element) = 0;
};

/// Refers to an element by its id, else by a path from the nearest owner that has one.
class IdReferenceWriter : public ReferenceWriter {
 public:
  IdReferenceWriter(Object* master, bool hasNamedUserData) : master_(master), paths_(hasNamedUserData) {}
  String Write(Object* element) override;

 private:
  Object* master_;
  ElementPaths paths_;
};

/// Refers to an element by its labels, else by a path from the nearest owner that has some.
class LabelReferenceWriter : public ReferenceWriter {
 public:
  LabelReferenceWriter(Object* master, ApplicationLabels const& labels, orvane60::ORVANEDelta& delta,
                       bool writesTypes, FreeIds& freeIds, bool hasNamedUserData)
      : master_(master),
        labels_(labels),
        delta_(delta),
        writesTypes_(writesTypes),
        freeIds_(freeIds),
        paths_(hasNamedUserData, true) {}
  String Write(Object* element) override;
  /// The id by which a value refers to an element. If possible it is the master's, so that programs that
  /// ignore labels find the element. An `ExternalReference` with this id tells the element's labels.
  String WriteId(Object* element);

 private:
  /// Adds an `ExternalReference` that tells which element the id means.
  void Explain(String const& id, Object* element);

  Object* master_;
  ApplicationLabels const& labels_;
  orvane60::ORVANEDelta& delta_;
  bool writesTypes_;
  FreeIds& freeIds_;
  ElementPaths paths_;
  HashMapOf<Object*, String> written_;
  HashSetOf<Object*> explained_;  // elements whose own ids have an `ExternalReference`
};

/// Finds the elements of the target tree that a delta's references mean. Neither the tree nor the delta may
/// change until all are found.
class ReferenceReader {
 public:
  ReferenceReader(Object* target, orvane60::ORVANEDelta& delta) : target_(target), delta_(delta) {}

  /// The use decides which element a reference means. An id may belong to an element of the target and to a
  /// new one in the delta: `kChange` means the first, `kValue` the second. `kRemoval` finds only elements of
  /// the target, and none with an id or a label by its position: that is another one.
  enum Use { kChange, kRemoval, kValue };
  /// Null when the reference leads nowhere.
  Object* Find(Reference const& reference, Use use, Result& result);
  /// The element that an `ExternalReference` means; null when it leads nowhere.
  Object* FindExternal(Object* externalReference, Result& result) {
    return FindByLabel(externalReference, result).element;
  }

 private:
  struct Found {
    Object* element = nullptr;
    Object* start = nullptr;  // the last element on the way that was found by more than its position
  };
  template <class HasName>
  static Object* Choose(Found found, Use use, Reference const& reference, Result& result, HasName hasName);
  Found FindByPath(Object* base, String const& path, Result& result);
  Found FindByLabel(Object* externalReference, Result& result);

  Object* target_;
  orvane60::ORVANEDelta& delta_;
  std::unique_ptr<ApplicationLabels> labels_;  // made when they are first needed
  ElementPaths paths_;
  HashMapOf<Object*, Found> found_;
};

}  // namespace orvane_api
