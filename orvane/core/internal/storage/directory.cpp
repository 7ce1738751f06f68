/*
 * Holds the entries of a container in memory and converts them from and to records of 128 bytes.
 * An Id is an index into entries_, with the root at kRoot, and each storage maps upper-case names
 * to the Ids of its children. Reading first decodes all records and then follows the links from
 * the root to fill these maps, on which lookups and additions work. MakeBytes goes the other way:
 * it numbers the entries that can still be reached and builds new search trees from the maps.
 */
#include "orvane/core/internal/storage/directory.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "orvane/core/internal/storage/container_bytes.h"
#include "orvane/core/string.h"

namespace orvane_api {
namespace {

constexpr std::size_t kEntrySize = 128;
constexpr std::uint32_t kNoEntry = 0xFFFFFFFF;

/// The offsets of the values in an entry.
enum EntryField : std::size_t {
  kName = 0,
  kNameSize = 64,  // in bytes, with the 0 at its end
  kType = 66,
  kColour = 67,
  kLeft = 68,
  kRight = 72,
  kChild = 76,
  kDescription = 80,
  kFirstSector = 116,
  kSize = 120,
};

// Names that differ only in case get the same key, so they count as the same name.
std::u16string MakeKey(std::u16string_view name) { return std::u16string(String(name).UpperCase().View()); }

}  // namespace

Directory::Directory() {
  Entry root;
  root.name = u"Root Entry";
  root.type = Type::kRoot;
  entries_.push_back(std::move(root));
}

// --- Reading ---

Directory::Directory(std::span<char const> bytes, bool hasLongSizes) : entries_(bytes.size() / kEntrySize) {
  // All records are decoded before any link is followed, because links may lead to later entries.
  for (Id id = 0; id < entries_.size(); ++id) {
    std::span<char const> const written = bytes.subspan(id * kEntrySize, kEntrySize);
    Entry& entry = entries_[id];
    entry.type = GetNumber<Type>(written, kType);
    std::size_t const units = GetNumber<std::uint16_t>(written, kNameSize) / sizeof(char16_t);
    // The stored size counts the 0 at the end, which isn't read: 22 bytes are 11 units, so 10
    // characters. Adding 1 to i, instead of subtracting it from units, keeps a size of 0 from
    // wrapping around. Longer names are cut to kLongestName.
    for (std::size_t i = 0; i + 1 < std::min(units, kLongestName + 1); ++i)
      entry.name += GetNumber<char16_t>(written, kName + i * sizeof(char16_t));
    entry.contents.first = GetNumber<SectorTable::Sector>(written, kFirstSector);
    // Without long sizes, the upper four bytes are ignored, whatever they hold.
    entry.contents.size =
        hasLongSizes ? GetNumber<std::uint64_t>(written, kSize) : GetNumber<std::uint32_t>(written, kSize);
    std::ranges::copy(written.subspan(kDescription, entry.description.size()), entry.description.begin());
    entry.life = std::make_shared<char>();
  }
  if (entries_.empty() || entries_[kRoot].type != Type::kRoot) RefuseContainer();

  // Each entry may be reached once. This refuses links in a circle and entries with two parents,
  // and the root can't become a child.
  VectorOf<bool> isKnown(entries_.size());
  isKnown[kRoot] = true;
  VectorOf<Id> storages = {kRoot};
  // The list grows while the loop runs, so storages are read level by level. Deep nesting costs no
  // stack, as it would with recursion.
  for (std::size_t i = 0; i < storages.size(); ++i) {
    ReadStorage(storages[i], bytes, isKnown);
    for (auto const& [key, child] : entries_[storages[i]].children) {
      if (IsStorage(child)) storages.push_back(child);
    }
  }
}

/// The entries of a storage form a search tree. Some programs write it unsorted, so this reads all of it.
void Directory::ReadStorage(Id storage, std::span<char const> bytes, VectorOf<bool>& isKnown) {
  auto const getLink = [&](Id id, EntryField link) { return GetNumber<Id>(bytes, id * kEntrySize + link); };
  // Entries still to be visited are kept in a list, since an unbalanced tree can be as deep as it
  // has entries.
  VectorOf<Id> open = {getLink(storage, kChild)};
  while (!open.empty()) {
    Id const id = open.back();
    open.pop_back();
    if (id == kNoEntry) continue;
    // Must come before getLink is used for this entry, which would otherwise read outside the
    // bytes.
    if (id >= entries_.size() || isKnown[id]) RefuseContainer();
    isKnown[id] = true;
    Entry& entry = entries_[id];
    if (entry.type != Type::kStorage && entry.type != Type::kMember) RefuseContainer();
    entry.parent = storage;
    entry.place = entries_[storage].children.emplace(MakeKey(entry.name), id);
    open.push_back(getLink(id, kLeft));
    open.push_back(getLink(id, kRight));
  }
}

// --- Use ---

std::optional<Directory::Id> Directory::Find(Id storage, std::u16string_view name) const {
  // Members that are still being written are found, too, so their names count as taken.
  auto const& children = entries_[storage].children;
  auto const found = children.find(MakeKey(name));
  if (found == children.end()) return std::nullopt;
  return found->second;
}

VectorOf<Directory::Id> Directory::GetChildren(Id storage) const {
  VectorOf<Id> ids;
  for (auto const& [key, id] : entries_[storage].children) {
    // Leaves out members without Finish, which keeps them out of MakeBytes as well.
    if (!entries_[id].isBeingWritten) ids.push_back(id);
  }
  return ids;
}

VectorOf<Directory::Contents> Directory::GetAllContents() const {
  VectorOf<Contents> all;
  for (Entry const& entry : entries_) {
    if (entry.HasContents()) all.push_back(entry.contents);
  }
  return all;
}

// Doesn't check whether the name is in use; the caller must. New entries go to the end, so
// existing Ids stay valid.
Directory::Id Directory::Add(Id storage, std::u16string_view name) {
  Id const id = static_cast<Id>(entries_.size());
  Entry entry;
  entry.name = name;
  entry.type = Type::kMember;
  entry.parent = storage;
  entry.isBeingWritten = true;
  entry.life = std::make_shared<char>();
  entries_.push_back(std::move(entry));
  // Adding the entry may have moved all others in memory, so both are reached by index here.
  entries_[id].place = entries_[storage].children.emplace(MakeKey(name), id);
  return id;
}

// Also ends the writing of the entry, which makes GetChildren list it.
void Directory::SetContents(Id id, Contents const& contents) {
  entries_[id].contents = contents;
  entries_[id].isBeingWritten = false;
}

// --- Writing ---

VectorOf<char> Directory::MakeBytes(std::size_t sectorSize) const {
  // Removed entries aren't written, so the others get new numbers.
  VectorOf<Id> order = {kRoot};
  VectorOf<Id> numbers(entries_.size(), kNoEntry);
  // Appends the children of each entry behind all entries found so far. The root gets number 0,
  // and what isn't reached keeps kNoEntry.
  for (std::size_t i = 0; i < order.size(); ++i) {
    numbers[order[i]] = static_cast<Id>(i);
    VectorOf<Id> const children = GetChildren(order[i]);
    order.insert(order.end(), children.begin(), children.end());
  }

  std::size_t const perSector = sectorSize / kEntrySize;
  // Rounds up to whole sectors: 5 entries at 4 to a sector take 2 sectors, which leaves 3 empty
  // records.
  VectorOf<char> bytes((order.size() + perSector - 1) / perSector * sectorSize);
  auto const getEntry = [&](std::size_t number) {
    return std::span(bytes).subspan(number * kEntrySize, kEntrySize);
  };
  for (std::size_t number = 0; number < bytes.size() / kEntrySize; ++number) {
    // The empty records need this as well, since a link of 0 would mean the root.
    for (EntryField const link : {kLeft, kRight, kChild}) PutNumber<Id>(getEntry(number), link, kNoEntry);
  }

  // Other programs search the children of a storage as a red-black tree. This one is balanced, and only its
  // last row is red, so each path down has the same number of black entries.
  auto const link = [&](auto const& self, std::span<Id const> children, int rowsBelow) -> Id {
    // The children come in the order of their keys, so the middle one has smaller keys on its left
    // and larger ones on its right.
    if (children.empty()) return kNoEntry;
    std::size_t const middle = children.size() / 2;
    Id const number = numbers[children[middle]];
    // 1 is black and 0 is red, so only entries in row 0 become red.
    PutNumber<char>(getEntry(number), kColour, rowsBelow > 0);
    PutNumber<Id>(getEntry(number), kLeft, self(self, children.first(middle), rowsBelow - 1));
    PutNumber<Id>(getEntry(number), kRight, self(self, children.subspan(middle + 1), rowsBelow - 1));
    return number;
  };
  for (Id const id : order) {
    Entry const& entry = entries_[id];
    std::span<char> const written = getEntry(numbers[id]);
    // The name must leave room for a 0 within its 64 bytes.
    std::memcpy(written.data() + kName, entry.name.data(), entry.name.size() * sizeof(char16_t));
    PutNumber<std::uint16_t>(written, kNameSize, (entry.name.size() + 1) * sizeof(char16_t));
    PutNumber<Type>(written, kType, entry.type);
    // The root is in no storage's tree, so link never gives it a colour.
    if (id == kRoot) PutNumber<char>(written, kColour, 1);
    std::ranges::copy(entry.description, written.begin() + kDescription);
    PutNumber<SectorTable::Sector>(written, kFirstSector,
                                   entry.type == Type::kStorage ? 0
                                   : entry.contents.size > 0    ? entry.contents.first
                                                                : SectorTable::kEnd);
    PutNumber<std::uint64_t>(written, kSize, entry.contents.size);
    VectorOf<Id> const children = GetChildren(id);
    if (children.empty()) continue;
    int const rowsBelow = std::bit_width(children.size()) - 1;
    // Five children have bit width 3, so 2 rows lie below the top: the top and the two entries
    // under it are black, the last two red. A single child would get 0 and be red, but the top of
    // a tree must be black, hence the minimum of 1.
    PutNumber<Id>(written, kChild, link(link, children, std::max(rowsBelow, 1)));
  }
  return bytes;
}

}  // namespace orvane_api
