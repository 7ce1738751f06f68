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

/// The names and places of all members of a container, and of the storages that hold them. Names that differ
/// only in case are the same name.
class Directory {
 public:
  using Id = std::uint32_t;
  static constexpr Id kRoot = 0;
  static constexpr std::size_t kLongestName = 31;

  /// Where the bytes of a member lie. The contents of the root are the sectors that small members share.
  struct Contents {
    SectorTable::Sector first = SectorTable::kEnd;
    std::uint64_t size = 0;
  };

  /// An empty directory.
  Directory();
  /// Reads a directory. Old versions of the format have 32-bit sizes, and arbitrary bytes behind them. Throws
  /// an `Exception` if the directory is invalid.
  Directory(std::span<char const> bytes, bool hasLongSizes);

  std::optional<Id> Find(Id storage, std::u16string_view name) const;
  /// All children but those that are still being written, sorted as the format demands.
  VectorOf<Id> GetChildren(Id storage) const;
  std::u16string const& GetName(Id id) const { return entries_[id].name; }
  bool IsStorage(Id id) const { return entries_[id].type != Type::kMember; }
  Contents const& GetContents(Id id) const { return entries_[id].contents; }
  /// The contents of all members that have any, even of members that no storage lists.
  VectorOf<Contents> GetAllContents() const;
  /// Expires when the member is removed.
  std::weak_ptr<void const> GetLife(Id member) const { return entries_[member].life; }

  /// Adds a member under a free name. `SetContents` completes it.
  Id Add(Id storage, std::u16string_view name);
  void SetContents(Id id, Contents const& contents);
  /// Removes a member, or a storage with everything in it, and calls `free` for the contents of each member.
  /// Never allocates.
  template <class Free>
  void Remove(Id id, Free free);

  /// The directory as it is written to a file, in whole sectors.
  VectorOf<char> MakeBytes(std::size_t sectorSize) const;

 private:
  enum class Type : std::uint8_t { kNone = 0, kStorage = 1, kMember = 2, kRoot = 5 };

  /// Shorter names come first. The keys are in upper case.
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
