#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <tuple>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// How elements say which ones they are, whatever else changes between two versions of a document. This is
/// about the elements of one of them.
class Labels {
 public:
  enum class Answer { kYes, kNo, kNever };  ///< The last one holds for every other element, too.
  using Test = std::function<Answer(Object* candidate)>;

  virtual ~Labels() = default;
  /// The first element for which the answer is yes, of those that have a label of the given one, which
  /// belongs to another version. Null when there is none.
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

  /// The element that a label means, whatever its version. Of several, one of the class is preferred, then
  /// one with the same version. Null when there is none.
  Object* Find(Label const& label, String const& className) const;
  /// Whether the first label of an element leads to it.
  bool IsFound(Object* element) const;
  /// Whether no other element of its class has the first label of an element.
  bool IsAlone(Object* element) const;
  /// Whether an element of another class has a label of the given one, whatever its version.
  bool NeedsType(Object* element) const;

 private:
  struct Key {
    Label label;
    String className;
    /// By what differs most first: that is compared most often.
    auto GetOrder() const {
      return std::tuple(label.label.View(), label.application.View(), label.version.View(), className.View());
    }
    friend bool operator<(Key const& a, Key const& b) { return a.GetOrder() < b.GetOrder(); }
  };
  /// Elements of one class with one label.
  struct Namesakes {
    std::size_t place;  // of the first, among all
    VectorOf<Object*> elements;
    std::size_t firstFree = 0;  // those before it are nothing for a test
  };
  static Object* Find(Namesakes& namesakes, Test const& test);
  /// The first that has a label, of any class.
  static Namesakes const* FindFirst(MapOf<Key, Namesakes> const& labelled, Label const& label);

  MapOf<Key, Namesakes> labelled_;
  MapOf<Key, Namesakes> ofAnyVersion_;  // the first alone, by labels without versions
};

/// Makes ids that no element of some trees has or, while there are enough numbers, had before: a reference to
/// an element that is gone shall not lead to another one.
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
/// The title of a user value, the type of user data as a whole; empty for any other element.
String GetUserDataName(Object* element);

}  // namespace orvane_api
