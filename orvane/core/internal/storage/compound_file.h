#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/core/internal/storage/directory.h"
#include "orvane/core/internal/storage/sector_table.h"
#include "orvane/core/stream.h"

namespace orvane_api {

/// A container file with named members in nested storages, like files in folders: a structured storage, which
/// many programs can read and write. It uses the caller's stream, which must exist as long as members are
/// read or written.
///
/// Failures to read or write throw an `Exception`. Changes are complete in the stream once `Commit` has
/// returned.
class CompoundFile {
 public:
  using Id = Directory::Id;

  /// Opens the container in the stream, or creates one in an empty stream.
  explicit CompoundFile(Stream& stream);
  CompoundFile(CompoundFile const&) = delete;
  CompoundFile& operator=(CompoundFile const&) = delete;

  Directory const& GetDirectory() const { return directory_; }

  /// A contiguous part of a member.
  struct Extent {
    std::uint64_t offset;  // in the stream
    std::uint64_t end;     // in the member
  };
  /// Where a member lies. Nothing if its sectors can't hold as many bytes as the directory says.
  std::optional<VectorOf<Extent>> Locate(Id member) const;
  Stream& GetStream() const { return stream_; }

  /// Removes a member, or a storage with everything in it. Never allocates.
  void Remove(Id id);

  /// Writes one new member from its beginning to its end. Several writers may exist at once. Without
  /// `Finish`, the destructor removes the member.
  class Writer {
   public:
    /// No other member may have the name. It is in use from now on.
    Writer(std::shared_ptr<CompoundFile> file, std::u16string_view name);
    Writer(Writer const&) = delete;
    Writer& operator=(Writer const&) = delete;
    ~Writer();

    void Write(std::span<char const> bytes);
    /// Replaces bytes that were written already.
    void Overwrite(std::uint64_t position, std::span<char const> bytes);
    void Finish();

   private:
    void WriteOut(std::size_t size);

    std::shared_ptr<CompoundFile> file_;
    Id id_;
    SectorTable::Chain sectors_;
    VectorOf<char> waiting_;  // the last bytes, which aren't in sectors yet
    bool isFinished_ = false;
  };

  /// Writes the directory and the tables. No changes are possible after that.
  void Commit();

 private:
  /// The size in old versions of the format, which most programs still write.
  static constexpr std::uint32_t kOldSectorSize = 512;

  void Begin();
  void ReadHeader(std::span<char const> header);
  void ReadTable(std::span<char const> header);
  void ReadDirectory(SectorTable::Sector first);

  std::uint64_t GetOffset(SectorTable::Sector sector) const { return (sector + 1ull) * sectorSize_; }
  std::uint64_t GetSmallOffset(SectorTable::Sector sector) const;
  bool IsSmall(std::uint64_t size) const;
  void ReadAt(std::uint64_t offset, std::span<char> bytes) const;
  void WriteAt(std::uint64_t offset, std::span<char const> bytes);
  VectorOf<char> ReadChain(SectorTable::Chain const& chain) const;
  /// Writes a whole chain, and fills the rest of it with `filler`.
  void WriteChain(SectorTable::Chain const& chain, VectorOf<char> bytes, char filler);

  /// The table for members of this size: `smallSectors_` or `sectors_`.
  SectorTable& GetTable(std::uint64_t size);
  void WriteTable(std::span<char> header);

  Stream& stream_;
  std::uint64_t length_ = 0;
  std::uint32_t sectorSize_ = kOldSectorSize;
  std::uint32_t smallSectorSize_ = 64;
  std::uint32_t smallestLarge_ = 4096;  // members of this size or more have sectors of their own
  VectorOf<char> header_;
  SectorTable sectors_;
  SectorTable smallSectors_;  // of the small members, which share the root's sectors
  SectorTable::Chain rootSectors_;
  SectorTable::Chain metadataSectors_;  // of the directory and the tables, which `Commit` writes anew
  Directory directory_;
  bool isChanged_ = false;
  bool isClosed_ = false;
};

}  // namespace orvane_api
