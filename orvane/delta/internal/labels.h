#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <tuple>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// Finds the elements of one version of a document by labels. A label identifies an element in every version,
/// whatever else changes.
class Labels {
 public:
  enum class Match { kYes, kNo, kNever };  ///< `kNever`: no, and the candidate fits no other element either.
  using Test = std::function<Match(Object* candidate)>;

  virtual ~Labels() = default;
  /// Returns the first element that shares a label with `element`, which belongs to another version, and for
  /// which `test` returns yes. Null when there is none.
  virtual Object* Find(Object* element, Test const& test) = 0;
  /// Whether `element`, of any version, has a label that identifies it.
  virtual bool IsLabelled(Object* element) const = 0;
};

/// Ids as labels. Generated ids don't tell elements apart, since they can differ between versions.
class IdLabels : public Labels {
 public:
  explicit IdLabels(Object* tree) : tree_(tree) {}
  Object* Find(Object* element, Test const& test) override;
  bool IsLabelled(Object* element) const override;

 private:
  Object* tree_;
};

/// `ApplicationRef`s as labels: each holds the name of an application, and the label and version that the
/// element has there.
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

  /// Returns the element with the label, whatever its version. Of several, it prefers one of the class, then
  /// one with the same version. Null when there is none.
  Object* Find(Label const& label, String const& className) const;
  /// Whether `Find` returns this element for its first label.
  bool IsFound(Object* element) const;
  /// Whether no other element of the same class has this element's first label.
  bool IsAlone(Object* element) const;
  /// Whether an element of another class shares a label with this one, whatever the version.
  bool NeedsType(Object* element) const;

 private:
  struct Key {
    Label label;
    String className;
    /// The member that differs most often comes first, so that most comparisons end there.
    auto GetOrder() const {
      return std::tuple(label.label.View(), label.application.View(), label.version.View(), className.View());
    }
    friend bool operator<(Key const& a, Key const& b) { return a.GetOrder() < b.GetOrder(); }
  };
  /// Elements of one class with one label.
  struct Namesakes {
    std::size_t firstPosition;  // of the first element, among all labels in the tree
    VectorOf<Object*> elements;
    std::size_t firstFree = 0;  // elements before it match no further test
  };
  static Object* Find(Namesakes& namesakes, Test const& test);
  /// Of the classes that have elements with the label, returns the one whose first element comes first.
  static Namesakes const* FindFirst(MapOf<Key, Namesakes> const& labelled, Label const& label);

  MapOf<Key, Namesakes> labelled_;
  MapOf<Key, Namesakes> ofAnyVersion_;  // only the first element of each, by its label without the version
};

/// Makes ids that no element of the given trees has. While there are enough numbers, no earlier element had
/// them either: a reference to a deleted element must not lead to a new one.
class FreeIds {
 public:
  explicit FreeIds(std::initializer_list<Object const*> trees);
  String Take(char const* prefix = "id");

 private:
  VectorOf<Object const*> trees_;
  std::uint32_t lastNumber_ = 0;
};

/// The `ApplicationRef`s of an element.
VectorOf<Object*> GetApplicationRefs(Object* element);
bool IsApplicationRef(Object const* element);
/// The title of a `UserValue`, or the type of a `UserData`; empty for any other element.
String GetUserDataName(Object* element);

}  // namespace orvane_api
