/*
 * Turns the members of a compound file into streams, and deflates new members with zlib. A written
 * member starts with a marker byte and two counts; the counts stay zero until closing, when the
 * totals are known. Opening a member looks at its first byte: without the marker, the raw reader
 * is returned as it is, otherwise an inflating reader is put on top of it and inflates everything
 * once as a check. Readers and writers share ownership of the container, so it outlives them.
 */
#include "orvane/core/internal/storage/member_streams.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "orvane/core/compression.h"
#include "orvane/core/exception.h"

namespace orvane_api {
namespace {

/// A deflated member begins with this byte and the two `Counts`. Other members begin with another byte.
constexpr unsigned char kDeflated = 0x80;
struct Counts {
  std::uint32_t deflated, inflated;
};
// 9 bytes. The marker and the counts are written and read separately, because a struct of both
// would have padding after the marker.
constexpr std::size_t kFrameSize = 1 + sizeof(Counts);
constexpr std::size_t kPiece = 32 * 1024;

// The pointers in `z_stream` aren't const, though zlib doesn't write to its input.
Bytef* ToZlib(void const* data) { return static_cast<Bytef*>(const_cast<void*>(data)); }

/// A stream that only reads.
class Reader : public Stream {
 public:
  explicit Reader(std::uint64_t length) : length_(length) { SetMode(kReadMode); }

  int Seek(unsigned long const& position) override {
    // The length itself is a valid position. Refusing what lies beyond it keeps `length_ -
    // position_` in `GetRest` from wrapping around.
    if (position > length_) return 0;
    position_ = position;
    return 1;
  }
  int Tell(unsigned long& position) const override {
    position = position_;
    return 1;
  }
  int GetLength(unsigned long& length) const override {
    length = length_;
    return 1;
  }
  int Flush() override { return 1; }

 protected:
  int WriteBytes(void const*, int) override { return 0; }
  int GetRest(int wanted) const {
    return static_cast<int>(std::min<std::uint64_t>(wanted, length_ - position_));
  }

  std::uint64_t const length_;
  std::uint64_t position_ = 0;
};

/// The bytes of a member as they lie in the container.
class MemberReader : public Reader {
 public:
  MemberReader(std::shared_ptr<CompoundFile const> file, CompoundFile::Id member,
               VectorOf<CompoundFile::Extent> extents)
      : Reader(extents.empty() ? 0 : extents.back().end),
        file_(std::move(file)),
        life_(file_->GetDirectory().GetLife(member)),
        extents_(std::move(extents)) {}

 protected:
  int ReadBytes(void* buffer, int n) override {
    if (life_.expired()) return -1;  // the member was removed, and its sectors may have been reused
    int const wanted = GetRest(n);
    for (int done = 0; done < wanted;) {
      // `end` counts bytes of the member, `offset` bytes of the container. With ends at 512 and
      // 1536, position 600 finds the second extent: `start` is 512, so the read begins 88 bytes
      // into it and takes at most 936 before the loop looks for the next extent.
      auto const extent = std::ranges::upper_bound(extents_, position_, {}, &CompoundFile::Extent::end);
      std::uint64_t const start = extent == extents_.begin() ? 0 : extent[-1].end;
      int const part = static_cast<int>(std::min<std::uint64_t>(wanted - done, extent->end - position_));
      Stream& stream = file_->GetStream();
      // Readers of the same container share its stream, so the place is set anew for each part.
      if (!stream.Seek(extent->offset + (position_ - start)) ||
          stream.Read(static_cast<char*>(buffer) + done, part, 1, 0) != part) {
        return -1;
      }
      position_ += part;
      done += part;
    }
    return std::max(wanted, 0);
  }
  int PeekByte(char* out) override {
    // A failed read of a single byte leaves `position_` alone, so only a successful one is stepped
    // back.
    if (ReadBytes(out, 1) != 1) return 0;
    --position_;
    return 1;
  }

 private:
  // Must stay before `life_`, whose initializer already uses it.
  std::shared_ptr<CompoundFile const> file_;
  std::weak_ptr<void const> life_;
  VectorOf<CompoundFile::Extent> extents_;
};

/// Inflates a member while it is read. To seek backwards, it starts again from the beginning.
class InflatingReader : public Reader {
 public:
  InflatingReader(std::unique_ptr<MemberReader> member, Counts counts)
      : Reader(counts.inflated), member_(std::move(member)), deflated_(counts.deflated) {
    zsys_inflateInit(&zlib_);
    Restart();
  }
  ~InflatingReader() override { zsys_inflateEnd(&zlib_); }

  int Seek(unsigned long const& position) override {
    if (position > length_) return 0;
    // Seeking to the current position doesn't restart, so a peeked byte survives. Going forward
    // inflates and drops the bytes between: from 0 to 100000, three full pieces and then 1696
    // bytes.
    if (position < position_) Restart();
    std::array<char, kPiece> passed;
    while (position_ < position) {
      if (ReadBytes(passed.data(), static_cast<int>(std::min<std::uint64_t>(position - position_, kPiece))) <=
          0)
        return 0;
    }
    return 1;
  }

  /// Whether the member inflates to exactly as many bytes as its `Counts` say.
  bool IsSound() {
    char more;
    if (!Seek(length_)) return false;
    // Asks for one byte beyond the promised length. Getting it means that the count is too small;
    // trying also lets zlib go on to the checksum behind the data, if it hasn't yet.
    bool const isComplete = Inflate(&more, 1) == 0 && !isDamaged_;
    Restart();
    return isComplete;
  }

 protected:
  int ReadBytes(void* buffer, int n) override {
    int const wanted = GetRest(n);
    if (wanted < 1) return 0;
    char* out = static_cast<char*>(buffer);
    // Also serves as an offset: if a byte was peeked and 10 are wanted, it goes to `out[0]` and 9
    // more are inflated behind it.
    int const isPeeked = peeked_.has_value();
    if (isPeeked) *out = *std::exchange(peeked_, std::nullopt);
    // `GetRest` has cut the request to the promised length, so fewer bytes are an error here, not
    // the end.
    if (Inflate(out + isPeeked, wanted - isPeeked) != wanted - isPeeked) return -1;
    position_ += wanted;
    return wanted;
  }
  int PeekByte(char* out) override {
    // zlib is then one byte ahead of `position_`, which doesn't move until `ReadBytes` hands the
    // byte out.
    if (!peeked_ && GetRest(1) == 1 && Inflate(out, 1) == 1) peeked_ = *out;
    if (peeked_) *out = *peeked_;
    return peeked_.has_value();
  }

 private:
  void Restart() {
    zsys_inflateReset(&zlib_);
    // Drops input left from the old place, so that the next `Inflate` reads from `member_` again.
    zlib_.avail_in = 0;
    member_->Seek(kFrameSize);
    left_ = deflated_;
    position_ = 0;
    isAtEnd_ = isDamaged_ = false;
    peeked_.reset();
  }

  // Returns how many bytes it made, which is less than `n` when the deflated data ends early, or
  // -1 if the data is damaged.
  int Inflate(void* buffer, int n) {
    zlib_.next_out = ToZlib(buffer);
    zlib_.avail_out = std::max(n, 0);
    while (zlib_.avail_out > 0 && !isAtEnd_ && !isDamaged_) {
      if (zlib_.avail_in == 0) {
        // `left_` keeps bytes of the member that lie behind the deflated data away from zlib.
        int const part = static_cast<int>(std::min<std::uint64_t>(left_, input_.size()));
        if (part == 0) break;
        isDamaged_ = member_->Read(input_.data(), part, 1, 0) != part;
        zlib_.next_in = ToZlib(input_.data());
        zlib_.avail_in = part;
        left_ -= part;
        continue;
      }
      int const answer = zsys_inflate(&zlib_, Z_NO_FLUSH);
      isAtEnd_ = answer == Z_STREAM_END;
      // There is both input and room for output here, so every other answer, even `Z_BUF_ERROR`,
      // counts as damage.
      isDamaged_ |= answer != Z_OK && answer != Z_STREAM_END;
    }
    return isDamaged_ ? -1 : n - static_cast<int>(zlib_.avail_out);
  }

  std::unique_ptr<MemberReader> member_;
  std::uint64_t const deflated_;
  std::uint64_t left_ = 0;
  // Zeroed because zlib reads the allocator and input fields during initialization.
  z_stream zlib_ = {};
  bool isAtEnd_ = false;
  bool isDamaged_ = false;
  std::optional<char> peeked_;  // inflated already, but not read yet
  // `zlib_.next_in` points into this buffer, so a reader must not be moved while in use.
  std::array<char, kPiece> input_;
};

// Deflates all that is written to it into a new member. The first failure is kept in `hasFailed_`,
// and all later writes and `Close` report it.
class MemberWriter : public Stream {
 public:
  MemberWriter(std::shared_ptr<CompoundFile> file, std::u16string_view name)
      : member_(std::move(file), name) {
    SetMode(kWriteMode);
    zsys_deflateInit(&zlib_, Z_DEFAULT_COMPRESSION);
    // The other eight bytes are zero and hold the place of the counts until `Close` overwrites
    // them.
    char const frame[kFrameSize] = {static_cast<char>(kDeflated)};
    member_.Write(frame);
  }
  ~MemberWriter() override { zsys_deflateEnd(&zlib_); }

  int Tell(unsigned long& position) const override {
    // Counts the bytes before deflating, as a reader of the member will see them.
    position = zlib_.total_in;
    return 1;
  }
  int GetLength(unsigned long& length) const override { return Tell(length); }
  int Flush() override { return !hasFailed_; }

  int Close() override {
    if (isClosed_) return !hasFailed_;
    // Set before anything can fail: a second `Close` only repeats the result, and later writes are
    // refused.
    isClosed_ = true;
    if (!Deflate(nullptr, 0, Z_FINISH)) return 0;
    constexpr unsigned long kMost = UINT32_MAX;
    // The counts have 32 bits. A larger member fails here, before `Finish` can complete it.
    if (zlib_.total_in > kMost || zlib_.total_out > kMost) return Fail();
    Counts const counts = {static_cast<std::uint32_t>(zlib_.total_out),
                           static_cast<std::uint32_t>(zlib_.total_in)};
    try {
      // Written in the byte order of this machine, which `OpenMember` detects.
      member_.Overwrite(1, {reinterpret_cast<char const*>(&counts), sizeof counts});
      member_.Finish();
    } catch (Exception const&) {
      return Fail();
    }
    return 1;
  }

 protected:
  int ReadBytes(void*, int) override { return -1; }
  int PeekByte(char*) override { return 0; }
  int WriteBytes(void const* buffer, int n) override { return !isClosed_ && Deflate(buffer, n, Z_NO_FLUSH); }

 private:
  int Fail() {
    hasFailed_ = true;
    return 0;
  }

  int Deflate(void const* data, int n, int flush) {
    if (hasFailed_) return 0;
    zlib_.next_in = ToZlib(data);
    zlib_.avail_in = std::max(n, 0);
    std::array<char, kPiece> output;
    // A full buffer may mean that zlib holds back more output, so it is called again. Once there
    // is room left, all input is consumed and, with `Z_FINISH`, the end is written.
    do {
      zlib_.next_out = ToZlib(output.data());
      zlib_.avail_out = output.size();
      // `Z_BUF_ERROR` is no failure: it only says that there was nothing left to do, as after
      // output that exactly filled the buffer.
      if (zsys_deflate(&zlib_, flush) == Z_STREAM_ERROR) return Fail();
      try {
        member_.Write({output.data(), output.size() - zlib_.avail_out});
      } catch (Exception const&) {
        return Fail();
      }
    } while (zlib_.avail_out == 0);
    return 1;
  }

  CompoundFile::Writer member_;
  z_stream zlib_ = {};
  bool isClosed_ = false;
  bool hasFailed_ = false;
};

}  // namespace

std::unique_ptr<Stream> OpenMember(std::shared_ptr<CompoundFile const> file, CompoundFile::Id id) {
  auto extents = file->Locate(id);
  if (!extents) return nullptr;
  auto member = std::make_unique<MemberReader>(file, id, std::move(*extents));
  member->SetName(String(file->GetDirectory().GetName(id)));
  char first = 0;
  // An empty member has no byte to peek at and is returned as it is, too.
  if (!member->Peek(&first) || static_cast<unsigned char>(first) != kDeflated) return member;

  unsigned long length = 0;
  member->GetLength(length);
  Counts counts;
  if (length < kFrameSize || !member->Seek(1) || member->Read(&counts, sizeof counts, 1, 0) != sizeof counts)
    return nullptr;
  // If 300 deflated bytes were written with the other order, `length` is 309 but the count reads
  // as 738263040; swapped, it is 300 again. If the member is still too short after that, it is
  // refused below.
  if (length != counts.deflated + kFrameSize) {  // written by a machine with the other byte order
    counts = {__builtin_bswap32(counts.deflated), __builtin_bswap32(counts.inflated)};
  }
  if (length < counts.deflated + kFrameSize) return nullptr;
  // Copied now, since `member` is moved away in the next step.
  String const name = member->GetName();
  auto inflated = std::make_unique<InflatingReader>(std::move(member), counts);
  if (!inflated->IsSound()) return nullptr;
  inflated->SetName(name);
  return inflated;
}

std::unique_ptr<Stream> MakeMember(std::shared_ptr<CompoundFile> file, std::u16string_view name) {
  return std::make_unique<MemberWriter>(std::move(file), name);
}

}  // namespace orvane_api
