/*
 * Stores a reference's text together with a heap list of handles that exists only once it is
 * needed. Assignment, which every `Set` uses, changes the contents of an existing list but not its
 * address, so an array from `GetHandles` stays current. Because that const method may create the
 * list, readers load the pointer atomically.
 */
#include "orvane/core/reference.h"

#include <atomic>
#include <utility>

#include "orvane/core/internal/memory.h"

namespace orvane_api {

struct Reference::HandleList : Allocator, Array<Handle> {
  HandleList() = default;
  explicit HandleList(Array<Handle> const& handles) : Array(handles) {}
};

// A handle without a pointer gives an array of length 0, so no list is allocated.
Reference::Reference(String const& text, Handle const& handle)
    : Reference(text, Array<Handle>(handle.GetData() ? 1 : 0, &handle)) {}

Reference::Reference(String const& text, Array<Handle> const& handles) : text_(text) {
  if (handles.GetSize()) list_ = New<HandleList>(handles);
}

void Reference::Free() { delete list_; }

// `other` is a separate copy, so a reference can be set from its own text and handles.
Reference& Reference::operator=(Reference other) noexcept {
  std::swap(text_, other.text_);
  if (!list_) {
    std::swap(list_, other.list_);
  } else if (other.list_) {
    *list_ = std::move(*other.list_);
  } else {
    // Emptied, not deleted, since callers may still hold the array.
    list_->RemoveAll();
  }
  return *this;
}

Handle const& Reference::GetHandle() const {
  static Handle const none;
  Array<Handle> const& handles = GetKnownHandles();
  return handles.GetSize() ? handles[0] : none;
}

Array<Handle> const& Reference::GetKnownHandles() const {
  static Array<Handle> const none;
  HandleList const* list = std::atomic_ref(list_).load(std::memory_order_acquire);
  return list ? *list : none;
}

Array<Handle> const& Reference::GetHandles() const {
  // Several threads may make the first call at once.
  std::atomic_ref list(list_);
  HandleList* known = list.load(std::memory_order_acquire);
  if (known) return *known;
  HandleList* made = New<HandleList>();
  // If another thread was first, the exchange fails and puts that thread's list into `known`; this
  // one was never visible and can go.
  if (list.compare_exchange_strong(known, made, std::memory_order_acq_rel)) return *made;
  delete made;
  return *known;
}

int Reference::Compare(Reference const& a, Reference const& b) {
  if (int const difference = a.text_.Compare(b.text_)) return difference;
  Array<Handle> const& aHandles = a.GetKnownHandles();
  Array<Handle> const& bHandles = b.GetKnownHandles();
  // Equal sizes from here on keep the index valid for both arrays.
  if (int const difference = aHandles.GetSize() - bHandles.GetSize()) return difference;
  for (int i = 0; i < aHandles.GetSize(); ++i) {
    if (!(aHandles[i] == bHandles[i])) return aHandles[i] < bHandles[i] ? -1 : 1;
  }
  return 0;
}

void Reference::Set(String const& text) { *this = Reference(text); }

void Reference::Set(String const& text, Array<Handle> const& handles) { *this = Reference(text, handles); }

void Reference::Set(String const& text, Object* object) { *this = Reference(text, Handle(object)); }

void Reference::Set(char16_t const* text, Object* object) { Set(String(text), object); }

bool operator==(Reference const& a, Reference const& b) { return Reference::Compare(a, b) == 0; }

bool operator<(Reference const& a, Reference const& b) { return Reference::Compare(a, b) < 0; }

}  // namespace orvane_api
