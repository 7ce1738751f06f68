#pragma once

#include <utility>

#include "orvane/core/allocator.h"
#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/handle.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// The value of a reference field: the reference as written, which is a URI or "#" and an id, and the handles
/// that it resolves to.
class ORVANE_EXPORT Reference {
 public:
  Reference() = default;
  /// A handle without a pointer counts as none.
  Reference(Handle const& handle) : Reference(String(), handle) {}
  Reference(Array<Handle> const& handles) : Reference(String(), handles) {}
  Reference(String const& text) : text_(text) {}
  Reference(String const& text, Handle const& handle);
  Reference(String const& text, Array<Handle> const& handles);
  Reference(Reference const& other) : Reference(other.text_, other.GetKnownHandles()) {}
  Reference(Reference&& other) noexcept
      : text_(std::move(other.text_)), list_(std::exchange(other.list_, nullptr)) {}
  ~Reference() {
    if (list_) Free();
  }
  Reference& operator=(Reference other) noexcept;

  String const& GetString() const ORVANE_LENT { return text_; }
  /// Doesn't change the handles.
  void SetString(String const& text) { text_ = text; }

  /// The first handle, or an empty one.
  Handle const& GetHandle() const ORVANE_LENT;
  /// The same array for the whole life of the reference. It always holds the current handles.
  Array<Handle> const& GetHandles() const ORVANE_LENT;

  /// Each replaces text and handles.
  void Set(String const& text);
  void Set(String const& text, Array<Handle> const& handles);
  void Set(String const& text, Object* object);
  void Set(char16_t const* text, Object* object);

  /// By text, then by the number of handles, then by the first handles that differ.
  friend ORVANE_EXPORT bool operator==(Reference const& a, Reference const& b);
  friend ORVANE_EXPORT bool operator<(Reference const& a, Reference const& b);

 private:
  struct HandleList;

  /// Negative, 0 or positive.
  static int Compare(Reference const& a, Reference const& b);

  /// Like `GetHandles`, but never allocates the list.
  Array<Handle> const& GetKnownHandles() const ORVANE_LENT;
  void Free();

  String text_;
  mutable HandleList* list_ = nullptr;  // made for the first handles, or by the first `GetHandles`
};

}  // namespace orvane_api
