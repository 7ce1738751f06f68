#pragma once

#include <cstddef>
#include <cstdint>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/model/internal/objects/tree_observer.h"

namespace orvane_api {

class IdList;

/// Finds entries of lists of ids without going through a long list for each. A list tells by itself whether
/// what is known of it still holds.
class LongLists final : public TreeObserver {
 public:
  /// What an entry is found by: the object itself, or the only instance that it is an occurrence of.
  enum class By { kObject, kInstance };

  /// The first such entry; null when there is none.
  static Object* Find(Object* owner, char16_t const* attribute, Object const* sought, By by = By::kObject);
  /// Takes out the first reference to the object, if there is one.
  static Result Remove(Object* owner, char16_t const* attribute, Object const* entry);

  void Leave(Object* object) noexcept override;
  void Change(Object* object) noexcept override;

 private:
  /// What is known of a list. Its entries are numbered as they come.
  struct List {
    std::uint32_t version = 0;                        // that this holds for
    HashMapOf<Object const*, std::uint32_t> numbers;  // by what each is found by
    DequeOf<std::uint32_t> order;                     // the numbers of those that are left
    std::uint32_t next = 0;
    VectorOf<std::uint32_t> open;  // the numbers of those that aren't among them
  };
  static constexpr std::size_t kNone = SIZE_MAX;

  static std::size_t FindIndex(IdList const& ids, Object const* sought, By by);
  std::size_t FindKnown(IdList const& ids, Object const* sought, By by);
  void Read(IdList const& ids, By by, List& list);
  void Forget();

  HashMapOf<Object const*, List> lists_;               // by their owners, of which each has one
  HashMapOf<Object const*, Object const*> instances_;  // of the entries that are found by them
};

}  // namespace orvane_api
