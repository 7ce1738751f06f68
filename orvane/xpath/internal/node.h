#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>

#include "orvane/core/containers.h"

namespace orvane_api {
class FieldDescriptor;
class Object;
}  // namespace orvane_api

namespace orvane_xpath {

using orvane_api::FieldDescriptor;
using orvane_api::HashMapOf;
using orvane_api::HashSetOf;
using orvane_api::Object;
using orvane_api::VectorOf;

/// A node of the tree that expressions see: an object, or a value of its fields. Trivially copyable.
class Node {
 public:
  enum Kind : std::uintptr_t {
    kElement,       ///< An object. The field is the one of its owner that holds it, null for the root.
    kDocument,      ///< The node above the root. Its object is the root.
    kValueElement,  ///< An element that only holds a value of the object around it.
    kText,          ///< The content of an object, or of a value element.
    kAttribute,
  };

  Node() = default;
  Node(Kind kind, Object* object, FieldDescriptor* field)
      : object_(object), field_(reinterpret_cast<std::uintptr_t>(field) | kind) {}

  Kind GetKind() const { return Kind(field_ & kKinds); }
  Object* GetObject() const { return object_; }
  FieldDescriptor* GetField() const { return reinterpret_cast<FieldDescriptor*>(field_ & ~kKinds); }
  explicit operator bool() const { return object_; }
  friend bool operator==(Node const&, Node const&) = default;
  /// An arbitrary order, which stays the same.
  friend auto operator<=>(Node const&, Node const&) = default;

  struct Hash {
    std::size_t operator()(Node const& node) const {
      return std::hash<void*>()(node.object_) * 0x9e3779b97f4a7c15 ^ node.field_;
    }
  };

 private:
  static constexpr std::uintptr_t kKinds = 7;

  Object* object_ = nullptr;
  std::uintptr_t field_ = 0;
};

/// The node for which an expression is evaluated, and its position among the nodes that are tested with it.
struct Context {
  Node node;
  std::size_t position = 1;
  std::size_t size = 1;
};

/// Whether some nodes of a set lie below others.
enum class Shape : bool { kNested, kFlat };

/// Nodes of one document in its order, each once.
struct NodeSet {
  VectorOf<Node> nodes;
  Shape shape = Shape::kFlat;
};

/// Refers to a function, which must outlive the reference.
template <class Signature>
class FunctionRef;
template <class Result, class... Arguments>
class FunctionRef<Result(Arguments...)> {
 public:
  template <class Function>
  FunctionRef(Function const& function)
      : function_(&function), call_([](void const* called, Arguments... arguments) -> Result {
          return (*static_cast<Function const*>(called))(arguments...);
        }) {}
  Result operator()(Arguments... arguments) const { return call_(function_, arguments...); }

 private:
  void const* function_;
  Result (*call_)(void const*, Arguments...);
};

/// Called for one node after another. Returns whether to go on.
using Visit = FunctionRef<bool(Node)>;

}  // namespace orvane_xpath
