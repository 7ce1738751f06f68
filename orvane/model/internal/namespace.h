#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "orvane/core/allocator.h"
#include "orvane/core/standard_allocator.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// An XML namespace. The static functions keep the table of those that the registered classes belong to, in
/// the order in which they came: the format's own is the first. A record stays valid when it leaves the
/// table.
class Namespace : public Allocator {
 public:
  /// A namespace that a document declares, for a scope; it doesn't enter the table.
  Namespace(String const& uri, String const& prefix, Namespace* main);

  String const& GetURI() const { return uri_; }
  String const& GetPrefix() const { return prefix_; }
  /// The namespace that this one is an older name of; null for most.
  Namespace* GetMain() const { return main_; }
  bool IsDefault() const { return isDefault_; }
  /// Whether written documents declare it.
  bool IsDeclared() const { return isDeclared_; }
  std::uint32_t GetHash() const { return hash_; }

  /// Counts one more use of a namespace that the table has, and then leaves it as it was first registered.
  static Namespace* Register(String const& uri, String const& prefix, bool isDefault, bool isDeclared,
                             Namespace* main);
  /// One use less; the namespace leaves the table with the last.
  static void Release(Namespace* space);
  static Namespace* FindByURI(String const& uri);
  static Namespace* FindByPrefix(std::u16string_view prefix);
  static int GetCount();
  static Namespace* GetAt(int index);

 private:
  String uri_;
  String prefix_;
  Namespace* main_;
  bool isDefault_ = false;
  bool isDeclared_ = true;
  int uses_ = 0;
  std::uint32_t hash_;
};

/// The namespaces that one element of a document declares, on top of those of the elements around it.
/// Elements below it that declare none share its scope.
class NamespaceScope : public Allocator {
 public:
  explicit NamespaceScope(NamespaceScope* parent) : parent_(parent) {}
  NamespaceScope(NamespaceScope const&) = delete;
  NamespaceScope& operator=(NamespaceScope const&) = delete;
  ~NamespaceScope();

  /// Takes the namespace over; null is ignored.
  void Add(Namespace* space);
  void Reserve(int count) { namespaces_.reserve(namespaces_.size() + count); }
  void Enter() { ++depth_; }
  void Leave() { --depth_; }
  int GetDepth() const { return depth_; }
  NamespaceScope* GetParent() const { return parent_; }
  static NamespaceScope* GetOutermost(NamespaceScope* scope);

  /// These search this scope first, then those around it; null for none.
  Namespace* FindByURI(std::u16string_view uri) const;
  Namespace* FindByPrefix(std::u16string_view prefix) const;
  bool HasURI(Namespace const& space) const { return FindByURI(space.GetURI().View()) != nullptr; }

 private:
  NamespaceScope* parent_;
  std::vector<Namespace*, StandardAllocator<Namespace*>> namespaces_;
  int depth_ = 0;
};

}  // namespace orvane_api
