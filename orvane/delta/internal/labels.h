#pragma once

#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "orvane/core/string.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// How elements say which ones they are, whatever else changes between two versions of a document. This is
/// about the elements of one of them.
class Labels {
 public:
  using Test = std::function<bool(Object* candidate)>;

  virtual ~Labels() = default;
  /// The first element for which the test holds of those that have a label of the given one, which belongs to
  /// another version. Null when there is none.
  virtual Object* Find(Object* element, Test const& test) = 0;
  /// Whether an element, of any version, is another one than all whose labels differ.
  virtual bool IsLabelled(Object* element) const = 0;
};

/// The ids, except that the library may have given different ones to the same element.
class IdLabels : public Labels {
 public:
  explicit IdLabels(Object* tree) : tree_(tree) {}
  Object* Find(Object* element, Test const& test) override;
  bool IsLabelled(Object* element) const override;

 private:
  Object* tree_;
};

/// The `ApplicationRef`s below the elements: each has the name of an application, and a label and a version
/// there.
class ApplicationLabels : public Labels {
 public:
  struct Label {
    explicit Label(Object* applicationRef);
    friend bool operator==(Label const&, Label const&) = default;

    String application;
    String label;
    String version;
  };

  explicit ApplicationLabels(Object* tree);
  Object* Find(Object* element, Test const& test) override;
  bool IsLabelled(Object* element) const override;

  /// The element that a label means, whatever its version. Of several, one with the same version is
  /// preferred, then one of the class. Null when there is none.
  Object* Find(Label const& label, String const& className) const;

 private:
  struct Labelled {
    Label label;
    Object* element;
  };

  std::vector<Labelled> const* FindAll(Label const& label) const;

  std::unordered_map<std::u16string, std::vector<Labelled>> labelled_;  // by application and label
};

/// Makes ids that no element of some trees has.
class FreeIds {
 public:
  explicit FreeIds(std::initializer_list<Object const*> trees) : trees_(trees) {}
  String Take();

 private:
  std::vector<Object const*> trees_;
  int lastNumber_ = 0;
};

/// The `ApplicationRef`s of an element.
std::vector<Object*> GetApplicationRefs(Object* element);
bool IsApplicationRef(Object const* element);

}  // namespace orvane_api
