/*
 * Keeps named members in equal sectors of one stream. The constructor loads the sector tables and
 * the directory into memory, or begins a container if the stream is empty. Writers put the bytes
 * of members into the stream as they go, but record them only in memory. Small members share the
 * root's sectors, so their bytes are found through two tables. Commit writes the directory and the
 * small table first, then the main table, which must list the sectors that these took, and last
 * the header, which points to them all.
 */
#include "orvane/core/internal/storage/compound_file.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "orvane/core/exception.h"
#include "orvane/core/internal/storage/container_bytes.h"
#include "orvane/core/internal/writing.h"

namespace orvane_api {
namespace {

using Sector = SectorTable::Sector;

constexpr unsigned char kSignature[] = {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};
constexpr std::size_t kHeaderSize = 512;
constexpr std::uint64_t kLargestFile = 0xFFFFFFFF;
// A writer collects this much before it writes, so the stream gets few large writes. It is a
// multiple of each sector size that ReadHeader accepts.
constexpr std::size_t kPiece = 64 * 1024;

/// The offsets of the numbers in the header.
enum HeaderField : std::size_t {
  kMinorVersion = 24,
  kMajorVersion = 26,
  kByteOrder = 28,
  kSectorShift = 30,
  kSmallSectorShift = 32,
  kDirectorySectors = 40,
  kTableSectors = 44,
  kFirstDirectorySector = 48,
  kSmallestLarge = 56,
  kFirstSmallTableSector = 60,
  kSmallTableSectors = 64,
  kFirstTableOfTableSector = 68,
  kTableOfTableSectors = 72,
  kTable = 76,  // the first sectors of the table, up to the end of the header
};

// Copies the bytes, which may not be aligned for the number type, and drops a rest that is too
// short for a number. The table part of the header, 512 - 76 = 436 bytes, gives 109 sector
// numbers.
template <class Number>
VectorOf<Number> GetAll(std::span<char const> bytes) {
  VectorOf<Number> numbers(bytes.size() / sizeof(Number));
  if (!numbers.empty()) std::memcpy(numbers.data(), bytes.data(), numbers.size() * sizeof(Number));
  return numbers;
}

VectorOf<char> ToBytes(VectorOf<Sector> const& sectors) {
  auto const* bytes = reinterpret_cast<char const*>(sectors.data());
  return {bytes, bytes + sectors.size() * sizeof(Sector)};
}

// Rounds up: 513 bytes need (513 + 511) / 512 = 2 sectors, and 0 bytes need none.
std::size_t CountParts(std::uint64_t size, std::uint64_t part) { return (size + part - 1) / part; }

}  // namespace

CompoundFile::CompoundFile(Stream& stream) : stream_(stream) {
  unsigned long length = 0;
  stream.GetLength(length);
  length_ = length;
  if (length_ == 0) {
    Begin();
    return;
  }

  // A short file gives a short header, which the check below refuses. If 512 bytes were requested
  // regardless, ReadAt would hide the lack behind zeros.
  header_.resize(std::min<std::uint64_t>(length_, kHeaderSize));
  ReadAt(0, header_);
  if (header_.size() < kHeaderSize || std::memcmp(header_.data(), kSignature, sizeof kSignature) != 0)
    throw Exception(Exception::kStreamFailed, "The given stream is not a valid storage object");
  ReadHeader(header_);
}

// --- Reading the tables ---

void CompoundFile::Begin() {
  header_.resize(kHeaderSize);
  std::memcpy(header_.data(), kSignature, sizeof kSignature);
  PutNumber<std::uint16_t>(header_, kMinorVersion, 0x3E);
  PutNumber<std::uint16_t>(header_, kMajorVersion, 3);
  PutNumber<std::uint16_t>(header_, kByteOrder, 0xFFFE);
  // Sizes are stored as powers of two: 512 as 9, and 64 as 6.
  PutNumber<std::uint16_t>(header_, kSectorShift, std::countr_zero(sectorSize_));
  PutNumber<std::uint16_t>(header_, kSmallSectorShift, std::countr_zero(smallSectorSize_));
  PutNumber<std::uint32_t>(header_, kSmallestLarge, smallestLarge_);
  // Makes Commit write the container even if no member is added.
  isChanged_ = true;
}

void CompoundFile::ReadHeader(std::span<char const> header) {
  auto const shift = GetNumber<std::uint16_t>(header, kSectorShift);
  auto const smallShift = GetNumber<std::uint16_t>(header, kSmallSectorShift);
  smallestLarge_ = GetNumber<std::uint32_t>(header, kSmallestLarge);
  // The limits are checked before the shifts below, which would be undefined from 32 on. They
  // allow sectors of 512 to 65536 bytes, and at least two small sectors fit exactly into each.
  if (shift < 9 || shift > 16 || smallShift < 2 || smallShift >= shift || smallestLarge_ > 1 << 20)
    RefuseContainer();
  sectorSize_ = 1u << shift;
  smallSectorSize_ = 1u << smallShift;

  // The main table comes first, because the chains of the small table, the directory and the root
  // are looked up in it.
  ReadTable(header);
  auto const small = sectors_.GetChain(GetNumber<Sector>(header, kFirstSmallTableSector));
  bool const hasSmall = GetNumber<std::uint32_t>(header, kSmallTableSectors) > 0;
  if (hasSmall && !small) RefuseContainer();
  if (hasSmall) {
    sectors_.Claim(GetNumber<Sector>(header, kFirstSmallTableSector));
    smallSectors_ = SectorTable(GetAll<Sector>(ReadChain(*small)));
    metadataSectors_.insert(metadataSectors_.end(), small->begin(), small->end());
  }
  ReadDirectory(GetNumber<Sector>(header, kFirstDirectorySector));
}

/// The table lies in sectors itself. The header lists the first of them, and further sectors list the rest.
void CompoundFile::ReadTable(std::span<char const> header) {
  std::size_t const count = GetNumber<std::uint32_t>(header, kTableSectors);
  std::size_t const sectorsInFile = CountParts(length_, sectorSize_);
  // Bounds the memory and the reads below by the size of the file, whatever count the header
  // gives.
  if (count > sectorsInFile) RefuseContainer();
  VectorOf<bool> isUsed(sectorsInFile);
  // No sector may serve twice, so a list of further sectors that leads back to itself is refused
  // instead of being followed forever.
  auto const use = [&](Sector sector) {
    if (sector >= isUsed.size() || isUsed[sector]) RefuseContainer();
    isUsed[sector] = true;
    metadataSectors_.push_back(sector);
  };

  VectorOf<Sector> parts = GetAll<Sector>(header.subspan(kTable));
  VectorOf<char> sector(sectorSize_);
  // Runs only if the 109 numbers in the header aren't enough. A further sector of 512 bytes lists
  // 127 more, and its last number leads to the next such sector. For 200 table sectors, one of
  // them gives 109 + 127 = 236 numbers, and the surplus is cut off below.
  for (Sector next = GetNumber<Sector>(header, kFirstTableOfTableSector); parts.size() < count;) {
    use(next);
    ReadAt(GetOffset(next), sector);
    VectorOf<Sector> const further = GetAll<Sector>(sector);
    parts.insert(parts.end(), further.begin(), further.end() - 1);
    next = further.back();
  }
  parts.resize(count);

  VectorOf<Sector> table;
  for (Sector const part : parts) {
    use(part);
    ReadAt(GetOffset(part), sector);
    VectorOf<Sector> const next = GetAll<Sector>(sector);
    table.insert(table.end(), next.begin(), next.end());
  }
  // Entries for sectors behind the end of the file are dropped, and sectors that the table doesn't
  // mention count as free.
  table.resize(sectorsInFile, SectorTable::kFree);
  sectors_ = SectorTable(std::move(table));
  for (Sector const part : metadataSectors_) sectors_.Claim(part);
}

void CompoundFile::ReadDirectory(Sector first) {
  auto const chain = sectors_.GetChain(first);
  if (!chain) RefuseContainer();
  sectors_.Claim(first);
  metadataSectors_.insert(metadataSectors_.end(), chain->begin(), chain->end());
  directory_ = Directory(ReadChain(*chain), sectorSize_ > kOldSectorSize);
  for (Directory::Contents const& contents : directory_.GetAllContents())
    GetTable(contents.size).Claim(contents.first);

  // The root's contents are the sectors in which all small sectors lie. If there are none,
  // rootSectors_ stays empty, and Locate finds no place for small members that aren't empty.
  Directory::Contents const& root = directory_.GetContents(Directory::kRoot);
  if (root.size == 0) return;
  auto const shared = sectors_.GetChain(root.first);
  if (!shared) RefuseContainer();
  rootSectors_ = *shared;
  sectors_.Claim(root.first);
}

// --- Bytes ---

bool CompoundFile::IsSmall(std::uint64_t size) const { return size < smallestLarge_; }

// Small sectors are numbered through the root's sectors. With sizes of 64 and 512, small sector 10
// begins at 640, which is byte 128 of the root's second sector. The caller must make sure that
// rootSectors_ reaches that far.
std::uint64_t CompoundFile::GetSmallOffset(Sector sector) const {
  std::uint64_t const place = std::uint64_t{sector} * smallSectorSize_;
  return GetOffset(rootSectors_[place / sectorSize_]) + place % sectorSize_;
}

void CompoundFile::ReadAt(std::uint64_t offset, std::span<char> bytes) const {
  // The last sector of a file may be cut short.
  std::size_t const there = offset < length_ ? std::min<std::uint64_t>(bytes.size(), length_ - offset) : 0;
  // A range wholly behind the end of the file is an error, and so is a short read; only what the
  // file lacks at the end of the range becomes zeros.
  if (there == 0 || !stream_.Seek(offset) ||
      stream_.Read(bytes.data(), static_cast<int>(there), 1, 0) != static_cast<int>(there)) {
    RefuseContainer();
  }
  std::fill(bytes.begin() + there, bytes.end(), 0);
}

void CompoundFile::WriteAt(std::uint64_t offset, std::span<char const> bytes) {
  if (offset + bytes.size() > kLargestFile) FailToWrite();
  static constexpr char kNothing[512] = {};
  // Fills the gap up to the offset with zeros. In a new container, members are written before the
  // header, so this also holds the header's place until Commit. The inner call starts exactly at
  // length_, has no gap itself and so goes no deeper.
  while (length_ < offset) {
    WriteAt(length_,
            {kNothing, static_cast<std::size_t>(std::min<std::uint64_t>(offset - length_, sizeof kNothing))});
  }
  if (!stream_.Seek(offset) || !stream_.Write(bytes.data(), static_cast<int>(bytes.size()), 1, 0))
    FailToWrite();
  length_ = std::max<std::uint64_t>(length_, offset + bytes.size());
}

VectorOf<char> CompoundFile::ReadChain(SectorTable::Chain const& chain) const {
  VectorOf<char> bytes(chain.size() * sectorSize_);
  for (std::size_t i = 0; i < chain.size(); ++i)
    ReadAt(GetOffset(chain[i]), {bytes.data() + i * sectorSize_, sectorSize_});
  return bytes;
}

// Takes its own copy of the bytes, to pad them to whole sectors. Neighbouring sectors share one
// write: the chain 4, 5, 6, 9 takes two writes, of three sectors and of one. With empty bytes, the
// whole chain is filled with the filler.
void CompoundFile::WriteChain(SectorTable::Chain const& chain, VectorOf<char> bytes, char filler) {
  bytes.resize(chain.size() * sectorSize_, filler);
  for (std::size_t i = 0; i < chain.size();) {
    std::size_t end = i + 1;
    while (end < chain.size() && chain[end] == chain[end - 1] + 1) ++end;
    WriteAt(GetOffset(chain[i]), {bytes.data() + i * sectorSize_, (end - i) * sectorSize_});
    i = end;
  }
}

// --- Members ---

SectorTable& CompoundFile::GetTable(std::uint64_t size) { return IsSmall(size) ? smallSectors_ : sectors_; }

// The directory hands over the contents of what it removes, and their sectors are freed in the
// table that the size selects. The stream stays untouched until Commit.
void CompoundFile::Remove(Id id) {
  directory_.Remove(
      id, [this](Directory::Contents const& contents) { GetTable(contents.size).FreeFrom(contents.first); });
  isChanged_ = true;
}

// Turns the chain into as few extents as possible. For 4100 bytes in the 512-byte sectors 4 to 11
// and 20, these are offset 2560 with end 4096, and offset 10752 with end 4100. An empty member has
// no extents, which differs from the missing result for invalid data.
std::optional<VectorOf<CompoundFile::Extent>> CompoundFile::Locate(Id member) const {
  Directory::Contents const& contents = directory_.GetContents(member);
  VectorOf<Extent> extents;
  if (contents.size == 0) return extents;
  bool const isSmall = IsSmall(contents.size);
  std::uint64_t const sectorSize = isSmall ? smallSectorSize_ : sectorSize_;
  auto const chain = (isSmall ? smallSectors_ : sectors_).GetChain(contents.first);
  // A longer chain is accepted, since the loop stops at the member's size.
  if (!chain || chain->size() < CountParts(contents.size, sectorSize)) return std::nullopt;
  for (std::uint64_t done = 0; Sector const sector : *chain) {
    if (done >= contents.size) break;
    // GetSmallOffset doesn't check its index, so this must come first. With 8 small sectors to a
    // sector, small sector 17 needs the root's third sector.
    if (isSmall && sector / (sectorSize_ / smallSectorSize_) >= rootSectors_.size()) return std::nullopt;
    std::uint64_t const offset = isSmall ? GetSmallOffset(sector) : GetOffset(sector);
    std::uint64_t const size = std::min(sectorSize, contents.size - done);
    if (offset + size > length_) return std::nullopt;
    // The last extent begins, within the member, where the one before it ends. If its length
    // brings it right up to this offset, it grows instead of a new one being added.
    std::uint64_t const start = extents.size() > 1 ? extents[extents.size() - 2].end : 0;
    if (!extents.empty() && extents.back().offset + (done - start) == offset) {
      extents.back().end += size;
    } else {
      extents.push_back({offset, done + size});
    }
    done += size;
  }
  return extents;
}

// The entry is added through file_, as the parameter has been moved from by then; this relies on
// file_ being declared before id_.
CompoundFile::Writer::Writer(std::shared_ptr<CompoundFile> file, std::u16string_view name)
    : file_(std::move(file)), id_(file_->directory_.Add(Directory::kRoot, name)) {}

// Only Finish enters the sectors in the directory, so until then the writer must free them itself;
// Remove wouldn't know them.
CompoundFile::Writer::~Writer() {
  if (isFinished_) return;
  file_->sectors_.Free(sectors_);
  file_->Remove(id_);
}

void CompoundFile::Writer::Write(std::span<char const> bytes) {
  if (file_->isClosed_) FailToWrite();
  waiting_.insert(waiting_.end(), bytes.begin(), bytes.end());
  // Only whole sectors go out, and the rest waits. Of 70000 bytes, 136 sectors of 512 take 69632,
  // and 368 bytes stay.
  if (waiting_.size() >= kPiece) WriteOut(waiting_.size() / file_->sectorSize_ * file_->sectorSize_);
}

// Except for the last call, from Finish, the size must be a multiple of the sector size: the last
// sector is padded with zeros, and later positions are computed as if all sectors were full.
void CompoundFile::Writer::WriteOut(std::size_t size) {
  std::size_t const before = sectors_.size();
  file_->sectors_.Extend(sectors_, CountParts(size, file_->sectorSize_));
  file_->WriteChain({sectors_.begin() + before, sectors_.end()}, {waiting_.begin(), waiting_.begin() + size},
                    0);
  waiting_.erase(waiting_.begin(), waiting_.begin() + size);
}

// The range may span both places. With 65536 bytes in sectors, 10 bytes at position 65530 put six
// into the stream and four at the start of waiting_. It must end within the bytes written so far,
// which isn't checked.
void CompoundFile::Writer::Overwrite(std::uint64_t position, std::span<char const> bytes) {
  std::uint64_t const written = std::uint64_t{sectors_.size()} * file_->sectorSize_;
  for (char const& byte : bytes) {
    if (position >= written) {
      waiting_[position - written] = byte;
    } else {
      file_->WriteAt(
          file_->GetOffset(sectors_[position / file_->sectorSize_]) + position % file_->sectorSize_,
          {&byte, 1});
    }
    ++position;
  }
}

void CompoundFile::Writer::Finish() {
  if (file_->isClosed_) FailToWrite();
  // Must be computed before WriteOut, which pads the last sector and empties waiting_.
  std::uint64_t const size = std::uint64_t{sectors_.size()} * file_->sectorSize_ + waiting_.size();
  Sector first = SectorTable::kEnd;
  if (!file_->IsSmall(size)) {
    WriteOut(waiting_.size());
    first = sectors_[0];
  } else if (size > 0) {
    SectorTable::Chain small;
    file_->smallSectors_.Extend(small, CountParts(size, file_->smallSectorSize_));
    std::size_t const inSector = file_->sectorSize_ / file_->smallSectorSize_;
    // The root needs room for the whole small table, not only for this member: 17 small sectors at
    // 8 to a sector need 3 sectors.
    std::size_t const needed = CountParts(file_->smallSectors_.GetSize(), inSector);
    if (needed > file_->rootSectors_.size()) {
      std::size_t const before = file_->rootSectors_.size();
      file_->sectors_.Extend(file_->rootSectors_, needed - before);
      // Fills the new sectors with zeros, so that the file reaches over small sectors that nobody
      // has written yet.
      file_->WriteChain({file_->rootSectors_.begin() + before, file_->rootSectors_.end()}, {}, 0);
    }
    for (std::size_t i = 0; i < small.size(); ++i) {
      std::size_t const start = i * file_->smallSectorSize_;
      std::size_t const part = std::min<std::size_t>(file_->smallSectorSize_, size - start);
      file_->WriteAt(file_->GetSmallOffset(small[i]), {waiting_.data() + start, part});
    }
    first = small[0];
  }
  // From here on the directory lists the member. This comes after all writes, so if one of them
  // throws, the destructor still removes the entry.
  file_->directory_.SetContents(id_, {first, size});
  file_->isChanged_ = true;
  isFinished_ = true;
}

// --- Writing the tables ---

void CompoundFile::Commit() {
  // Set even if there is nothing to write: Write and Finish of remaining writers fail from now on.
  isClosed_ = true;
  if (!isChanged_) return;
  // The old directory and tables are already in memory, so their sectors can be used again for the
  // new ones.
  sectors_.Free(metadataSectors_);
  smallSectors_.Trim();
  std::uint64_t const sharedSize = std::uint64_t{smallSectors_.GetSize()} * smallSectorSize_;
  // The root keeps only the sectors that the small table still needs: 20 small sectors of 64 bytes
  // are 1280 bytes, so 3 sectors of 512.
  sectors_.Shorten(rootSectors_, CountParts(sharedSize, sectorSize_));
  directory_.SetContents(Directory::kRoot,
                         {rootSectors_.empty() ? SectorTable::kEnd : rootSectors_[0], sharedSize});

  auto const write = [&](VectorOf<char> const& bytes, int filler) {
    SectorTable::Chain chain;
    sectors_.Extend(chain, CountParts(bytes.size(), sectorSize_));
    WriteChain(chain, bytes, static_cast<char>(filler));
    return chain;
  };
  SectorTable::Chain const directory = write(directory_.MakeBytes(sectorSize_), 0);
  PutNumber<Sector>(header_, kFirstDirectorySector, directory[0]);
  PutNumber<std::uint32_t>(header_, kDirectorySectors, sectorSize_ == kOldSectorSize ? 0 : directory.size());
  // Filling with 0xFF turns the unused numbers at the end into 0xFFFFFFFF, which marks a free
  // sector in this format.
  SectorTable::Chain const small = write(ToBytes(smallSectors_.GetNext()), 0xFF);
  PutNumber<Sector>(header_, kFirstSmallTableSector, small.empty() ? SectorTable::kEnd : small[0]);
  PutNumber<std::uint32_t>(header_, kSmallTableSectors, small.size());
  // No sector may be taken after this, or the written table would lack it.
  WriteTable(header_);
  WriteAt(0, header_);

  // The offset behind the last sector, with the header counted as one: 10 sectors of 512 bytes end
  // at 11 * 512 = 5632.
  std::uint64_t const length = GetOffset(static_cast<Sector>(sectors_.GetSize()));
  if (length < length_) stream_.SetLength(length);  // may fail: only free sectors lie behind
  if (!stream_.Flush()) FailToWrite();
}

/// The table has entries for its own sectors, too, so it grows until it has room for these.
void CompoundFile::WriteTable(std::span<char> header) {
  std::size_t const inSector = sectorSize_ / sizeof(Sector);
  std::size_t const inHeader = (kHeaderSize - kTable) / sizeof(Sector);
  SectorTable::Chain parts, further;
  sectors_.Trim();
  // Each sector taken may make the table outgrow its sectors, so both conditions are tested again
  // every time. If 128 sectors of 512 bytes are all in use, the first table sector becomes number
  // 129, which needs a second one; 256 entries are then enough for 130.
  while (true) {
    if (parts.size() * inSector < sectors_.GetSize()) {
      parts.push_back(sectors_.Take());
    } else if (inHeader + further.size() * (inSector - 1) < parts.size()) {
      further.push_back(sectors_.Take());
    } else {
      break;
    }
  }
  // These sectors form no chain, so they get marks of their own. The marks must be set before the
  // table is written below, since they are part of it.
  for (Sector const sector : parts) sectors_.Mark(sector, SectorTable::kTable);
  for (Sector const sector : further) sectors_.Mark(sector, SectorTable::kTableOfTable);
  WriteChain(parts, ToBytes(sectors_.GetNext()), static_cast<char>(0xFF));

  PutNumber<std::uint32_t>(header, kTableSectors, parts.size());
  PutNumber<Sector>(header, kFirstTableOfTableSector, further.empty() ? SectorTable::kEnd : further[0]);
  PutNumber<std::uint32_t>(header, kTableOfTableSectors, further.size());
  // Pads the list to all places in the header and the further sectors, so unused ones read as
  // free. It must follow the writing of the chain and the count, which need the real sectors only.
  parts.resize(inHeader + further.size() * (inSector - 1), SectorTable::kFree);
  std::memcpy(header.data() + kTable, parts.data(), inHeader * sizeof(Sector));
  for (std::size_t i = 0; i < further.size(); ++i) {
    // The header takes the first 109 numbers; with 512-byte sectors, the further sectors continue
    // at 109, 236 and so on.
    auto const first = parts.begin() + inHeader + i * (inSector - 1);
    VectorOf<Sector> sector(first, first + (inSector - 1));
    sector.push_back(i + 1 < further.size() ? further[i + 1] : SectorTable::kEnd);
    WriteAt(GetOffset(further[i]), ToBytes(sector));
  }
}

}  // namespace orvane_api
