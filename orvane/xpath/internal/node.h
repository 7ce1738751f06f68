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

/// One node of the tree that expressions see: an object, or what it shows of one of its fields. Plain memory.
class Node {
 public:
  enum Kind : std::uintptr_t {
    kElement,       ///< An object. The field is the one of its owner that holds it, null for the root.
    kDocument,      ///< What is above the root, with the root as its object.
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
  /// Any order that lasts.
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

/// The node that an expression is evaluated for, and its place among those that are looked at with it.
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

/// Refers to a function that is called while the reference lives.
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

/// Is called for one node after another, and answers whether to go on.
using Visit = FunctionRef<bool(Node)>;

}  // namespace orvane_xpath
