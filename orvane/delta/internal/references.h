#pragma once

#include <memory>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/delta/internal/element_paths.h"
#include "orvane/delta/internal/labels.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/schema60/delta.h"

/// How operations say which elements of a document they mean: by "#" and an id, by a path, or by an
/// `ExternalReference` of the delta, which holds labels.
namespace orvane_api {

/// Whether the text of the element's document has the id, and references by it lead to no other element.
bool IsFoundById(Object* element);

/// Warns of the ids that a value names, and that no element of its own tree has, nor of the other one.
void WarnOfMissingTargets(ClassData const& owner, FieldData const& value, Object const* other,
                          Result& result);

/// Writes what leads to the elements of a master, into a delta.
class ReferenceWriter {
 public:
  virtual ~ReferenceWriter() = default;
  /// The text by which an operation finds an element.
  virtual String Write(Object* element) = 0;
};

/// By id, else by a path from the nearest owner that has one.
class IdReferenceWriter : public ReferenceWriter {
 public:
  IdReferenceWriter(Object* master, bool hasNamedUserData) : master_(master), paths_(hasNamedUserData) {}
  String Write(Object* element) override;

 private:
  Object* master_;
  ElementPaths paths_;
};

/// By the labels of the element, else of the nearest owner that has some.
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
  /// The id of an element, for a value. It is the master's where it can be: whoever knows no better finds the
  /// element there. An `ExternalReference` of that id says which element it means.
  String WriteId(Object* element);

 private:
  /// Says in the delta which element an id means there.
  void Explain(String const& id, Object* element);

  Object* master_;
  ApplicationLabels const& labels_;
  orvane60::ORVANEDelta& delta_;
  bool writesTypes_;
  FreeIds& freeIds_;
  ElementPaths paths_;
  HashMapOf<Object*, String> written_;
  HashSetOf<Object*> explained_;  // whose own ids are
};

/// Finds the elements that a delta's references mean in the tree that it is applied to. Both must stay as
/// they are until all are found.
class ReferenceReader {
 public:
  ReferenceReader(Object* target, orvane60::ORVANEDelta& delta) : target_(target), delta_(delta) {}

  /// What is done with an element tells which one is meant. An id may belong to one of the target and to a
  /// new one that the delta brings: a change means the first, a value the second. Only elements of the target
  /// can go, and where a path leads past one that has an id or a label, another one has come to the place.
  enum Use { kChange, kRemoval, kValue };
  /// Null when the reference leads nowhere.
  Object* Find(Reference const& reference, Use use, Result& result);
  /// What an `ExternalReference` means; null when it is none, or leads nowhere.
  Object* FindExternal(Object* externalReference, Result& result) {
    return FindByLabel(externalReference, result).element;
  }

 private:
  struct Found {
    Object* element = nullptr;
    Object* start = nullptr;  // from where its place is counted; itself when that doesn't matter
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
