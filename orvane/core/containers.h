/*
 * Adapts `Allocator` to the interface that the standard containers expect and gives each container
 * a short name with that adapter built in. The adapter has no state, so containers can take over
 * and free each other's blocks.
 */
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <new>
#include <set>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "orvane/core/allocator.h"

/// The standard containers, with their memory from `Allocator`. All data that grows with a document lies in
/// them, so that a caller's own allocator provides all memory of documents.
namespace orvane_api {

template <class T>
struct StandardAllocator {
  using value_type = T;
  using propagate_on_container_move_assignment = std::true_type;  // so that elements needn't move

  StandardAllocator() = default;
  // Containers need this conversion to allocate their internal nodes, whose type differs from `T`.
  template <class U>
  StandardAllocator(StandardAllocator<U> const&) {}

  T* allocate(std::size_t count) {
    void* block = Allocator::allocate(count * sizeof(T));
    // Containers don't check for null, so failure has to reach them as an exception.
    if (!block) throw std::bad_alloc();
    return static_cast<T*>(block);
  }
  void deallocate(T* block, std::size_t) { Allocator::deallocate(block); }

  template <class U>
  bool operator==(StandardAllocator<U> const&) const {
    return true;
  }
};

template <class T>
using VectorOf = std::vector<T, StandardAllocator<T>>;
template <class T>
using DequeOf = std::deque<T, StandardAllocator<T>>;
// `std::less<>` compares different types, so a lookup can take anything comparable with a key
// without building a `Key`.
template <class Key, class Value>
using MapOf = std::map<Key, Value, std::less<>, StandardAllocator<std::pair<Key const, Value>>>;
template <class Key, class Value>
using MultimapOf = std::multimap<Key, Value, std::less<>, StandardAllocator<std::pair<Key const, Value>>>;
// `std::equal_to<>` alone doesn't allow such lookups here; the hash must support them too, which
// `std::hash` doesn't.
template <class Key, class Value, class Hash = std::hash<Key>, class Equal = std::equal_to<>>
using HashMapOf = std::unordered_map<Key, Value, Hash, Equal, StandardAllocator<std::pair<Key const, Value>>>;
template <class T>
using SetOf = std::set<T, std::less<>, StandardAllocator<T>>;
template <class T, class Hash = std::hash<T>>
using HashSetOf = std::unordered_set<T, Hash, std::equal_to<>, StandardAllocator<T>>;
// A type distinct from `std::string`, so the two don't convert into each other implicitly.
template <class Unit>
using TextOf = std::basic_string<Unit, std::char_traits<Unit>, StandardAllocator<Unit>>;

}  // namespace orvane_api
