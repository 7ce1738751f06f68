/*
 * Turns the fields of a record into bytes in a stream and back. Two helpers do the transfers and
 * turn a failed or short one into an exception. The bytes carry no field names or types, so a
 * reader has to call the functions in the order in which the writer called their counterparts.
 */
#include "orvane/core/internal/record_stream.h"

#include <algorithm>
#include <charconv>
#include <string>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"

namespace orvane_api::records {
namespace {

constexpr std::size_t kDigits = 16;
constexpr std::uintptr_t kNull = UINTPTR_MAX;  // stands for a null pointer

void Write(Stream& stream, void const* data, std::size_t size) {
  // An empty text has no units to write. Without the check for zero, a result of 0 from the stream
  // would count as a failure.
  if (size > 0 && stream.Write(data, static_cast<int>(size), 1, 0) <= 0) throw Exception(kStoreFailure);
}

void Read(Stream& stream, void* data, std::size_t size) {
  if (size > 0 && stream.Read(data, static_cast<int>(size), 1, 0) != static_cast<int>(size)) {
    throw Exception(kStoreFailure);
  }
}

}  // namespace

void WriteByte(Stream& stream, bool value) { Write(stream, &value, 1); }
void WriteInt(Stream& stream, std::uint32_t value) { Write(stream, &value, sizeof value); }

void WriteText(Stream& stream, String const& text) {
  WriteInt(stream, text.GetLength());
  Write(stream, text.View().data(), text.View().size() * sizeof(char16_t));
}

void WriteAddress(Stream& stream, void const* address) {
  std::uintptr_t const value = address ? reinterpret_cast<std::uintptr_t>(address) : kNull;
  // Padding with zeros keeps the width fixed: 0x1A2B becomes "0000000000001A2B". `ReadAddress`
  // relies on that, as no length is stored.
  String const digits = String::Format("%016llX", static_cast<unsigned long long>(value));
  Write(stream, static_cast<char const*>(digits), kDigits);
}

bool ReadByte(Stream& stream) {
  char value;
  Read(stream, &value, 1);
  return value != 0;
}

std::uint32_t ReadInt(Stream& stream) {
  std::uint32_t value;
  Read(stream, &value, sizeof value);
  return value;
}

String ReadText(Stream& stream) {
  // The length may be wrong, so memory is allocated only for units that were read.
  std::u16string text;
  // A length of 2500 is read as 1024, 1024 and 452 units. If the length is too large, `Read`
  // throws where the stream ends.
  for (std::uint32_t left = ReadInt(stream); left > 0;) {
    char16_t units[1024];
    std::uint32_t const taken = std::min<std::uint32_t>(left, std::size(units));
    Read(stream, units, taken * sizeof(char16_t));
    text.append(units, taken);
    left -= taken;
  }
  return String(std::u16string_view(text));
}

void* ReadAddress(Stream& stream) {
  char digits[kDigits];
  Read(stream, digits, kDigits);
  std::uintptr_t value = 0;
  auto const [end, error] = std::from_chars(digits, digits + kDigits, value, 16);
  // `from_chars` stops at the first character that is no hexadecimal digit, without an error if
  // digits came before it. So the end must be checked too.
  if (error != std::errc() || end != digits + kDigits) throw Exception(kStoreFailure);
  return value == kNull ? nullptr : reinterpret_cast<void*>(value);
}

}  // namespace orvane_api::records
