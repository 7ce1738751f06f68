#include "orvane/core/reference.h"

#include <utility>

namespace orvane_api {
namespace {

/// Negative, 0 or positive.
int Compare(Reference const& a, Reference const& b) {
  if (int const difference = a.GetString().Compare(b.GetString())) return difference;
  Array<Handle> const& aHandles = a.GetHandles();
  Array<Handle> const& bHandles = b.GetHandles();
  if (int const difference = aHandles.GetSize() - bHandles.GetSize()) return difference;
  for (int i = 0; i < aHandles.GetSize(); ++i) {
    if (!(aHandles[i] == bHandles[i])) return aHandles[i] < bHandles[i] ? -1 : 1;
  }
  return 0;
}

}  // namespace

struct Reference::HandleList : Allocator {
  explicit HandleList(Array<Handle> const& all) : handles(all) {}
  Array<Handle> handles;
};

Reference::Reference(String const& text, Handle const& handle)
    : Reference(text, Array<Handle>(handle.GetData() ? 1 : 0, &handle)) {}

Reference::Reference(String const& text, Array<Handle> const& handles) : text_(text) {
  if (handles.GetSize()) handles_ = new HandleList(handles);
}

void Reference::Free() { delete handles_; }

Reference& Reference::operator=(Reference other) noexcept {
  std::swap(text_, other.text_);
  std::swap(handles_, other.handles_);
  return *this;
}

Handle const& Reference::GetHandle() const {
  static Handle const none;
  return handles_ ? handles_->handles[0] : none;
}

Array<Handle> const& Reference::GetHandles() const {
  static Array<Handle> const none;
  return handles_ ? handles_->handles : none;
}

void Reference::Set(String const& text) { *this = Reference(text); }

void Reference::Set(String const& text, Array<Handle> const& handles) { *this = Reference(text, handles); }

void Reference::Set(String const& text, Object* object) { *this = Reference(text, Handle(object)); }

void Reference::Set(char16_t const* text, Object* object) { Set(String(text), object); }

bool operator==(Reference const& a, Reference const& b) { return Compare(a, b) == 0; }

bool operator<(Reference const& a, Reference const& b) { return Compare(a, b) < 0; }

}  // namespace orvane_api
