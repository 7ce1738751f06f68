#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "orvane/core/containers.h"
#include "orvane/core/internal/storage/sector_table.h"

namespace orvane_api {

/// What lies in a container, by its names: members, and storages of further ones. Names that differ only in
/// case are one.
class Directory {
 public:
  using Id = std::uint32_t;
  static constexpr Id kRoot = 0;
  static constexpr std::size_t kLongestName = 31;

  /// Where the bytes of a member lie. The root has those that small members share.
  struct Contents {
    SectorTable::Sector first = SectorTable::kEnd;
    std::uint64_t size = 0;
  };

  /// With nothing in it.
  Directory();
  /// From its bytes. Old versions have sizes of 32 bits, and anything behind them. Throws `Exception` for a
  /// directory that makes no sense.
  Directory(std::span<char const> bytes, bool hasLongSizes);

  std::optional<Id> Find(Id storage, std::u16string_view name) const;
  /// Those whose contents are known, in the order that files have.
  VectorOf<Id> GetChildren(Id storage) const;
  std::u16string const& GetName(Id id) const { return entries_[id].name; }
  bool IsStorage(Id id) const { return entries_[id].type != Type::kMember; }
  Contents const& GetContents(Id id) const { return entries_[id].contents; }
  /// Of all members that have any, also of those that no storage holds.
  VectorOf<Contents> GetAllContents() const;
  /// Ends when the member goes.
  std::weak_ptr<void const> GetLife(Id member) const { return entries_[member].life; }

  /// Takes a free name for a member whose contents follow.
  Id Add(Id storage, std::u16string_view name);
  void SetContents(Id id, Contents const& contents);
  /// Takes a member or a storage out, with all that is below it, and calls `free` for the contents of each
  /// member. That needs no memory.
  template <class Free>
  void Remove(Id id, Free free);

  /// What a file holds of it: whole sectors.
  VectorOf<char> MakeBytes(std::size_t sectorSize) const;

 private:
  enum class Type : std::uint8_t { kNone = 0, kStorage = 1, kMember = 2, kRoot = 5 };

  /// Shorter names come first, and case doesn't count.
  struct NameOrder {
    bool operator()(std::u16string const& a, std::u16string const& b) const {
      return a.size() != b.size() ? a.size() < b.size() : a < b;
    }
  };
  using Children = std::multimap<std::u16string, Id, NameOrder>;

  struct Entry {
    bool HasContents() const { return type == Type::kMember && contents.size > 0; }

    std::u16string name;
    Type type = Type::kNone;
    Id parent = kRoot;
    Children::iterator place;  // among the children of the parent
    Contents contents;
    std::array<char, 36> description = {};  // class, state and times, which are kept
    Children children;
    std::shared_ptr<void const> life;
    bool isBeingWritten = false;
  };

  void ReadStorage(Id storage, std::span<char const> bytes, VectorOf<bool>& isKnown);

  VectorOf<Entry> entries_;
};

template <class Free>
void Directory::Remove(Id id, Free free) {
  static_assert(std::is_nothrow_move_constructible_v<Entry>, "a copy would have other children");
  Children removed;
  removed.insert(entries_[entries_[id].parent].children.extract(entries_[id].place));
  while (!removed.empty()) {
    Entry entry = std::exchange(entries_[removed.begin()->second], {});
    if (entry.HasContents()) free(entry.contents);
    removed.erase(removed.begin());
    removed.merge(entry.children);
  }
}

}  // namespace orvane_api
