/*
 * An id of the usual form is kept as a number and turned into text on request, while any other
 * text is kept as it is. Setting a value starts with `Clear`, which also drops the source object.
 * `GetNumber`, `Hash` and `GetString` can ask that object through `Current`, a copy with its
 * latest id. Only the `GetString` that isn't const stores this copy, so that the id still has its
 * last value when the source gives none.
 */
#include "orvane/core/id.h"

#include <charconv>
#include <iterator>

#include "orvane/core/internal/object_services.h"
#include "orvane/core/internal/record_stream.h"
#include "orvane/core/memory_usage.h"

namespace orvane_api {
namespace {

/// More lenient than `ParseNumericId`: leading zeros and any number of digits will do.
bool ParseDigits(std::u16string_view text, unsigned int& number) {
  if (text.size() < 3 || !text.starts_with(u"id")) return false;
  unsigned int value = 0;
  for (char16_t unit : text.substr(2)) {
    if (unit < '0' || unit > '9') return false;
    // Unsigned arithmetic wraps, so "id4294967303" gives 4294967303 - 4294967296 = 7.
    value = value * 10 + (unit - '0');
  }
  number = value;
  return true;
}

}  // namespace

void Id::Set(String const& text) {
  Clear();
  // 0 means that a number couldn't give the text back: "id007" would become "id7". It then stays a
  // text, the kind that `Clear` has left.
  number_ = ParseNumericId(text.View());
  if (number_) {
    kind_ = Kind::kNumber;
  } else {
    text_ = text;
  }
}

void Id::Set(char16_t const* text) { Set(String(text)); }

void Id::Set(unsigned int number) {
  Clear();
  kind_ = Kind::kNumber;
  number_ = number;
}

void Id::SetUnset() {
  Clear();
  kind_ = Kind::kUnset;
}

void Id::Clear() { *this = Id(); }

Id Id::Current() const {
  Id current = *this;
  // `getId` may replace the whole id, including `source_`, so that is put back afterwards.
  if (source_ && objectServices.getId(source_, current)) current.source_ = source_;
  return current;
}

int Id::GetNumber(unsigned int& number) const {
  if (!HasValue()) {
    Id const current = Current();
    return current.HasValue() && current.GetNumber(number);
  }
  if (kind_ != Kind::kNumber) return ParseDigits(text_.View(), number);
  number = number_;
  return 1;
}

void Id::GetString(String& text) {
  if (source_) *this = Current();
  if (kind_ != Kind::kNumber) {
    text = text_;
    return;
  }
  char buffer[16] = "id";
  // `to_chars` writes no terminator, but the rest of the buffer is already zero. The longest text,
  // "id4294967295", takes 12 of the 16 places.
  std::to_chars(buffer + 2, std::end(buffer) - 1, number_);
  text = buffer;
}

void Id::GetString(String& text) const { Id(*this).GetString(text); }

// --- Records ---

static constexpr std::uint32_t kGenerated = 2, kNumeric = 4, kWithoutId = 8;

void Id::Serialise(Stream* stream) const {
  std::uint32_t flags = isGenerated_ ? kGenerated : 0;
  if (kind_ == Kind::kNumber) flags |= kNumeric;
  if (kind_ == Kind::kUnset) flags |= kWithoutId;
  records::WriteInt(*stream, flags);
  // This tells `Deserialise` whether a value and a source follow. An id with a source has both in
  // its record, even if its value is still empty.
  records::WriteByte(*stream, !IsEmpty());
  if (IsEmpty()) return;
  flags& kNumeric ? records::WriteInt(*stream, number_) : records::WriteText(*stream, text_);
  records::WriteByte(*stream, source_);
  if (source_) records::WriteAddress(*stream, source_);
}

void Id::Deserialise(Stream* stream) {
  Clear();
  std::uint32_t const flags = records::ReadInt(*stream);
  bool const isNumber = flags & kNumeric;
  kind_ = isNumber ? Kind::kNumber : flags & kWithoutId ? Kind::kUnset : Kind::kText;
  isGenerated_ = flags & kGenerated;
  if (!records::ReadByte(*stream)) return;
  if (isNumber) {
    number_ = records::ReadInt(*stream);
  } else {
    text_ = records::ReadText(*stream);
  }
  if (records::ReadByte(*stream)) source_ = static_cast<Object*>(records::ReadAddress(*stream));
}

int Id::Hash(unsigned int buckets) const {
  if (!buckets || IsUnset()) return -1;
  if (!HasValue()) {
    Id const current = Current();
    return current.HasValue() ? current.Hash(buckets) : -1;
  }
  std::uint32_t hash = 0;
  if (kind_ == Kind::kNumber) {
    hash = number_ + 155420;
  } else {
    // For "ab", the hash is 97 and then 97 * 38 + 98 = 3784.
    for (char16_t unit : text_.View()) hash = (hash >> 24) + hash * 38 + unit;
  }
  return static_cast<int>(hash % buckets);
}

Result Id::GetMemoryUsage(MemoryUsage* usage, int countedByOwner) const {
  if (!countedByOwner) usage->AddMemory(sizeof *this, sizeof *this);
  return text_.GetMemoryUsage(usage, true);
}

bool operator==(Id const& a, Id const& b) {
  bool const isNumber = a.kind_ == Id::Kind::kNumber;
  if (isNumber != (b.kind_ == Id::Kind::kNumber)) return false;
  // Empty and unset ids both hold an empty text, so they are equal.
  return isNumber ? a.number_ == b.number_ : a.text_ == b.text_;
}

bool operator<(Id const& a, Id const& b) {
  bool const aIsNumber = a.kind_ == Id::Kind::kNumber, bIsNumber = b.kind_ == Id::Kind::kNumber;
  if (!aIsNumber && !bIsNumber) return a.text_ < b.text_;
  if (a.IsEmpty() || b.IsEmpty()) return !b.IsEmpty();
  if (aIsNumber && bIsNumber) return static_cast<int>(a.number_) < static_cast<int>(b.number_);
  // The text "id2x" is greater than "id1" and so comes after the number 10, while "abc" comes
  // before every number.
  return aIsNumber ? b.text_.Compare("id1") > 0 : a.text_.Compare("id1") < 0;
}

}  // namespace orvane_api
