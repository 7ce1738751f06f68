/*
 * Packs a text into one eight-byte word: up to seven bytes of UTF-8 lie in the word itself, and a
 * longer text lies in a counted heap block whose address is the word. UTF-16 is encoded first and
 * then takes the same path. Moving to an image pushes a block's bytes out and keeps their length
 * in the word until `MoveFrom` fills a new block. The table of recent texts hands out shares of
 * one block when a text keeps coming.
 */
#include "orvane/model/internal/encoding/stored_text.h"

#include <cstring>
#include <utility>

#include "orvane/core/containers.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/text_hash.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/model/internal/encoding/store_image.h"

namespace orvane_api {
namespace {

/// Calls `use` with the text in UTF-8. Allocates only for a long text.
template <class Use>
auto WithUTF8(std::u16string_view text, Use use) {
  char buffer[512];
  constexpr std::size_t kMostBytesPerUnit = 3;
  // A unit takes at most three bytes, since a surrogate pair needs four for two units. So 170
  // units (510 bytes) surely fit, while 171 are measured first.
  if (text.size() * kMostBytesPerUnit <= sizeof(buffer)) {
    char* end = EncodeUtf8(text, SurrogatePairs::kCombined, buffer);
    return use(std::string_view(buffer, end - buffer));
  }
  VectorOf<char> bytes(GetUtf8Length(text, SurrogatePairs::kCombined));
  EncodeUtf8(text, SurrogatePairs::kCombined, bytes.data());
  return use(std::string_view(bytes.data(), bytes.size()));
}

}  // namespace

StoredText::Block* StoredText::MakeBlock(std::size_t length) {
  auto* const block = static_cast<Block*>(AllocateOrThrow(sizeof(Block) + length));
  new (&block->uses) std::atomic<std::uint32_t>(1);
  block->length = static_cast<std::uint32_t>(length);
  return block;
}

StoredText StoredText::FromUTF8(std::string_view text) {
  if (text.size() <= kLongestInline) {
    if (text.empty()) return StoredText();
    std::uint64_t bits = 0;
    // Byte 0 stays free for the tag: "id5" gets 3 << 1 | 1 = 7 there and its letters in bytes 1 to
    // 3.
    std::memcpy(reinterpret_cast<char*>(&bits) + 1, text.data(), text.size());
    return StoredText(bits | text.size() << 1 | kInline);
  }
  Block* const block = MakeBlock(text.size());
  std::memcpy(block->text, text.data(), text.size());
  return StoredText(reinterpret_cast<std::uint64_t>(block));
}

StoredText StoredText::FromUTF16(std::u16string_view text) {
  return WithUTF8(text, [](std::string_view bytes) { return FromUTF8(bytes); });
}

String StoredText::ToString() const {
  std::string_view const bytes = GetUTF8();
  return String(bytes.data(), static_cast<int>(bytes.size()));
}

void StoredText::GetMemoryUsage(MemoryUsage& usage) const {
  if (!HasBlock()) return;
  std::size_t const size = sizeof(Block) + GetBlock()->length;
  AddBlock(usage, size, size, GetBlock()->uses.load(std::memory_order_relaxed));
}

void StoredText::MoveTo(StoreImage& image) {
  // A moved text also passes `HasBlock`, but its bits are no address, so `IsMoved` must be asked
  // before the length is read.
  std::uint64_t const length = HasBlock() && !IsMoved() ? GetBlock()->length : 0;
  if (length == 0 || length > StoreImage::kLargestBlock) return;
  image.Push(GetBlock()->text, length);
  if (image.IsMeasuring()) return;
  ReleaseBlock();
  // A length of 20 becomes 20 << 3 | 4 = 164, from which `MoveFrom` shifts the 20 back out.
  bits_ = length << 3 | kMoved;
}

void StoredText::MoveFrom(StoreImage& image) {
  if (!IsMoved()) return;
  std::size_t const length = bits_ >> 3;
  Block* const block = MakeBlock(length);
  image.Pop(block->text, length);
  bits_ = reinterpret_cast<std::uint64_t>(block);
}

void StoredText::ReleaseBlock() const {
  Block* block = GetBlock();
  // The only holder needs no atomic subtraction.
  if (block->uses.load(std::memory_order_acquire) != 1 &&
      block->uses.fetch_sub(1, std::memory_order_acq_rel) != 1) {
    return;
  }
  Allocator::deallocate(block);
}

RecentTexts::~RecentTexts() {
  for (Entry const& entry : entries_) entry.text.Release();
}

StoredText RecentTexts::Get(std::u16string_view text) {
  return WithUTF8(text, [&](std::string_view bytes) {
    if (bytes.size() <= StoredText::kLongestInline || bytes.size() > kLongest)
      return StoredText::FromUTF8(bytes);
    std::uint32_t const hash = HashText(text);
    Entry& entry = entries_[hash % std::size(entries_)];
    if (entry.hash == hash && entry.text.GetUTF8() == bytes) return entry.text.Share();

    StoredText const made = StoredText::FromUTF8(bytes);
    bool const isSecond = entry.hash == hash;
    // The first visit leaves only the hash in the slot, the second also a share of the new block,
    // and the third finds that block. The text that is pushed out loses only the table's share.
    std::exchange(entry, Entry{hash, isSecond ? made.Share() : StoredText()}).text.Release();
    return made;
  });
}

}  // namespace orvane_api
