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

/// A file that holds named members, and storages of members in storages, like a disk of its own: the
/// structured storage in which many programs keep what belongs together. It lies over a stream of the
/// caller's, which must live as long as anybody reads or writes members.
///
/// Whatever can't be read or written throws `Exception`. Changes are in the stream once `Commit` has
/// returned.
class CompoundFile {
 public:
  using Id = Directory::Id;

  /// Begins a new one in an empty stream.
  explicit CompoundFile(Stream& stream);
  CompoundFile(CompoundFile const&) = delete;
  CompoundFile& operator=(CompoundFile const&) = delete;

  /// What lies here, by its names.
  Directory const& GetDirectory() const { return directory_; }

  /// A part of a member that lies in one piece.
  struct Extent {
    std::uint64_t offset;  // in the stream
    std::uint64_t end;     // in the member
  };
  /// Where a member lies. Nothing when its sectors don't hold what the directory promises.
  std::optional<VectorOf<Extent>> Locate(Id member) const;
  Stream& GetStream() const { return stream_; }

  /// Takes a member or a storage out of its storage, with all that is below it. That needs no memory.
  void Remove(Id id);

  /// Writes one member from its beginning to its end. Several may be open. Without `Finish` nothing is left
  /// of it.
  class Writer {
   public:
    /// The name must be free, and is taken from now on.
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
    VectorOf<char> waiting_;  // behind what the sectors hold
    bool isFinished_ = false;
  };

  /// Writes the directory and the tables. Nothing may change from then on.
  void Commit();

 private:
  /// Of the first versions, which most programs still write.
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
  /// Writes a whole chain, the rest of its last sector filled up.
  void WriteChain(SectorTable::Chain const& chain, VectorOf<char> bytes, char filler);

  /// The table of the sectors that members of a size have.
  SectorTable& GetTable(std::uint64_t size);
  void WriteTable(std::span<char> header);

  Stream& stream_;
  std::uint64_t length_ = 0;
  std::uint32_t sectorSize_ = kOldSectorSize;
  std::uint32_t smallSectorSize_ = 64;
  std::uint32_t smallestLarge_ = 4096;  // the size from which on a member has sectors of its own
  VectorOf<char> header_;
  SectorTable sectors_;
  SectorTable smallSectors_;          // of the members that share the root's sectors
  SectorTable::Chain shared_;         // the root's sectors
  SectorTable::Chain ofDescription_;  // those of the directory and the tables, which are written anew
  Directory directory_;
  bool isChanged_ = false;
  bool isClosed_ = false;
};

}  // namespace orvane_api
