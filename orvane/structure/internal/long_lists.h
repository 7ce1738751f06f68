#pragma once

#include <cstddef>
#include <cstdint>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/model/internal/objects/tree_observer.h"

namespace orvane_api {

class IdList;

/// An index of long lists of ids, so that finding an entry doesn't go through the whole list. Each list has a
/// version, which tells whether its index is still valid.
class LongLists final : public TreeObserver {
 public:
  /// The key of an entry: the object itself, or the instance of an occurrence that has only one.
  enum class By { kObject, kInstance };

  /// The first entry with the key `sought`; null when there is none.
  static Object* Find(Object* owner, char16_t const* attribute, Object const* sought, By by = By::kObject);
  /// Removes the first reference to `entry`, if there is one.
  static Result Remove(Object* owner, char16_t const* attribute, Object const* entry);

  void Leave(Object* object) noexcept override;
  void Change(Object* object) noexcept override;

 private:
  /// The index of one list. Each entry gets the next number, and keeps it when others are removed.
  struct List {
    std::uint32_t version = 0;                        // of the list when it was indexed
    HashMapOf<Object const*, std::uint32_t> numbers;  // by the keys of the entries
    DequeOf<std::uint32_t> order;                     // the numbers of the current entries
    std::uint32_t next = 0;
    VectorOf<std::uint32_t> open;  // of entries without a key, or with that of an earlier one
  };
  static constexpr std::size_t kNone = SIZE_MAX;

  static std::size_t FindIndex(IdList const& ids, Object const* sought, By by);
  std::size_t FindKnown(IdList const& ids, Object const* sought, By by);
  void Read(IdList const& ids, By by, List& list);
  void Forget();

  HashMapOf<Object const*, List> lists_;               // by owner: each has one such list
  HashMapOf<Object const*, Object const*> instances_;  // the keys of entries found by `kInstance`
};

}  // namespace orvane_api
