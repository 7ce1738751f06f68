#pragma once

#include "orvane/core/export.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Object;
class Stream;

/// Designates an object of the document model, or data of another format that an adapter understands. It owns
/// neither. The format "ORVANE" is what makes an object handle. Copying one of those takes no memory.
class ORVANE_EXPORT Handle {
 public:
  /// Designates nothing.
  Handle() = default;
  /// Null designates nothing, and isn't an object handle.
  Handle(Object* object) : pointer_(object), isObject_(object != nullptr) {}
  Handle(void* pointer, String const& format) : pointer_(pointer) { SetFormat(format); }

  void SetFormat(String const& format);
  void Clear() { *this = Handle(); }

  int IsObject() const { return isObject_; }
  String const& GetFormat() const;

  /// Null for a handle that isn't an object's.
  Object* GetObject() const { return isObject_ ? static_cast<Object*>(pointer_) : nullptr; }
  operator Object*() const { return GetObject(); }
  Object* operator->() const { return GetObject(); }

  /// The pointer, whatever the format.
  void* GetData() const { return pointer_; }
  operator void*() const { return pointer_; }
  /// Both give the low 32 bits of the pointer.
  operator int() const;
  operator long int() const;

  /// Asks the adapter for the format to destroy the data. This handle stays as it is, and nothing tells
  /// whether there was such an adapter.
  void Destroy();

  /// Writes the handle, and takes over one that was written by this process. Both throw `Exception` 527 when
  /// the stream refuses or ends.
  void Serialise(Stream* stream) const;
  void Deserialise(Stream* stream);

 private:
  void* pointer_ = nullptr;
  String format_;  // empty for an object handle
  bool isObject_ = false;
};

/// Equal handles have the same pointer and the same format.
ORVANE_EXPORT bool operator==(Handle const& a, Handle const& b);
/// By format, then by pointer.
ORVANE_EXPORT bool operator<(Handle const& a, Handle const& b);

}  // namespace orvane_api
