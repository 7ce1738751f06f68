#include "orvane/model/internal/objects/stored_id.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <iterator>
#include <random>

#include "orvane/model/internal/objects/id_value.h"

namespace orvane_api {

StoredId StoredId::FromId(Id const& id) {
  if (Object* source = id.GetSource()) return FromLink(ObjectAccessGuard(source)->ShareLink());
  if (id.IsUnset()) return StoredId();
  String text;
  id.GetString(text);
  StoredId stored = FromUTF16(text.View());
  if (stored.IsNumber() && id.IsGenerated()) stored.text_.bits_ |= kGenerated;
  return stored;
}

StoredId StoredId::FromUTF16(std::u16string_view text) {
  if (text.empty()) return Empty();
  if (std::uint32_t number = ParseNumericId(text)) return FromNumber(number, false);
  return StoredId(StoredText::FromUTF16(text).bits_);
}

Id StoredId::ToId() const {
  Id id;
  if (Object* object = GetObject()) {
    id.SetSource(object);
    return id;
  }
  IdValue const value(*this);
  if (value->IsUnset() && !IsLink()) id.SetUnset();
  if (value->IsNumber()) id.Set(value->GetNumber());
  if (value->IsText()) id.Set(value->text_.ToString());
  id.SetGenerated(value->IsGenerated());
  return id;
}

std::string_view StoredId::GetUTF8(char (&buffer)[16]) const {
  if (IsText()) return text_.GetUTF8();
  if (!IsNumber()) return {};
  buffer[0] = 'i';
  buffer[1] = 'd';
  return {buffer, std::to_chars(buffer + 2, std::end(buffer), GetNumber()).ptr};
}

void StoredId::AppendTo(TextBuffer& out) const {
  char digits[16];
  IdValue const value(*this);
  out.append(value->GetUTF8(digits));
}

String StoredId::ToString() const {
  char digits[16];
  IdValue const value(*this);
  std::string_view const bytes = value->GetUTF8(digits);
  return String(bytes.data(), static_cast<int>(bytes.size()));
}

/// Each process hashes in another way, so that nobody can write a document whose ids all collide: the bytes
/// are the coefficients of a polynomial over a prime field, which is evaluated at a secret point. It has no
/// constant term, so the last bytes are scattered as well as the first.
static std::uint32_t HashSecretly(std::string_view text) {
  __extension__ using Product = unsigned __int128;
  constexpr std::uint64_t kPrime = (std::uint64_t{1} << 61) - 1;
  constexpr std::size_t kStep = 7;  // so many bytes always make a number below the prime
  static std::uint64_t const secret = (std::uint64_t{std::random_device()()} << 28) + std::random_device()();
  std::uint64_t hash = text.size();
  for (; !text.empty(); text.remove_prefix(std::min(kStep, text.size()))) {
    std::uint64_t bytes = 0;
    std::memcpy(&bytes, text.data(), std::min(kStep, text.size()));
    Product const product = Product{hash + bytes} * secret;
    hash = static_cast<std::uint64_t>(product & kPrime) + static_cast<std::uint64_t>(product >> 61);
    if (hash >= kPrime) hash -= kPrime;
  }
  return static_cast<std::uint32_t>(hash);
}

std::uint32_t StoredId::Hash() const {
  IdValue const value(*this);
  // Numbers are mostly consecutive, so they need no mixing to spread over a table.
  if (!value->IsText()) return value->IsNumber() ? value->GetNumber() : 0;
  return HashSecretly(value->text_.GetUTF8());
}

bool StoredId::IsEmptyInValue() const { return IdValue(*this)->IsEmpty(); }

bool StoredId::EqualsInValue(StoredId other) const {
  if (IsLink() && other.IsLink()) return false;
  IdValue const a(*this), b(other);
  if (a->IsText() && b->IsText()) return a->text_.GetUTF8() == b->text_.GetUTF8();
  if (a->IsNumber() && b->IsNumber()) return a->GetNumber() == b->GetNumber();
  return a->IsEmpty() && b->IsEmpty() && IsLink() == other.IsLink();
}

StoredId StoredId::Share() const {
  if (IsText()) return StoredId(text_.Share().bits_);
  if (IsLink()) GetLink()->Share();
  return *this;
}

void StoredId::Release() const {
  if (IsText()) text_.Release();
  if (IsLink()) GetLink()->Release();
}

}  // namespace orvane_api
