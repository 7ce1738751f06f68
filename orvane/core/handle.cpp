/*
 * Keeps a handle's format and its object flag in step. An object handle stores no text;
 * `GetFormat` gives the shared constant instead, and comparison, destruction and records go
 * through it.
 */
#include "orvane/core/handle.h"

#include <cstdint>
#include <functional>

#include "orvane/core/internal/object_services.h"
#include "orvane/core/internal/record_stream.h"
#include "orvane/core/string_constant.h"

namespace orvane_api {
namespace {

String const& ObjectFormat() { return StringConstant::Get(StringConstant::kObjectFormat); }

}  // namespace

void Handle::SetFormat(String const& format) {
  isObject_ = format == ObjectFormat();
  format_ = isObject_ ? String() : format;
}

String const& Handle::GetFormat() const { return isObject_ ? ObjectFormat() : format_; }

Handle::operator int() const { return static_cast<int>(reinterpret_cast<std::uintptr_t>(pointer_)); }

// Goes through `int`, so a 64-bit `long` gets the low 32 bits with their sign extended: 0x80000000
// becomes -2147483648.
Handle::operator long int() const { return static_cast<int>(*this); }

void Handle::Destroy() {
  if (pointer_ && !GetFormat().IsEmpty()) objectServices.destroy(*this);
}

void Handle::Serialise(Stream* stream) const {
  records::WriteAddress(*stream, pointer_);
  records::WriteText(*stream, GetFormat());
}

void Handle::Deserialise(Stream* stream) {
  Clear();
  // Read in its own statement, because the address precedes the format in a record and the
  // evaluation order of arguments isn't fixed.
  void* const pointer = records::ReadAddress(*stream);
  *this = Handle(pointer, records::ReadText(*stream));
}

bool operator==(Handle const& a, Handle const& b) {
  return a.GetData() == b.GetData() && a.IsObject() == b.IsObject() && a.GetFormat() == b.GetFormat();
}

bool operator<(Handle const& a, Handle const& b) {
  if (a.IsObject() != b.IsObject() || !(a.GetFormat() == b.GetFormat())) return a.GetFormat() < b.GetFormat();
  // `std::less` orders even pointers into unrelated objects, which the built-in `<` doesn't
  // promise.
  return std::less<>()(a.GetData(), b.GetData());
}

}  // namespace orvane_api
