#pragma once

#include "orvane/core/export.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Object;
class Stream;

/// Refers to an object of the document model, or to data of another format that an adapter understands. It
/// owns neither. An object handle is one with the format "ORVANE"; copying it doesn't allocate.
class ORVANE_EXPORT Handle {
 public:
  /// Refers to nothing.
  Handle() = default;
  /// With null, it refers to nothing, and isn't an object handle.
  Handle(Object* object) : pointer_(object), isObject_(object != nullptr) {}
  Handle(void* pointer, String const& format) : pointer_(pointer) { SetFormat(format); }

  void SetFormat(String const& format);
  void Clear() { *this = Handle(); }

  int IsObject() const { return isObject_; }
  String const& GetFormat() const;

  /// Null if this isn't an object handle.
  Object* GetObject() const { return isObject_ ? static_cast<Object*>(pointer_) : nullptr; }
  operator Object*() const { return GetObject(); }
  Object* operator->() const { return GetObject(); }

  /// The pointer, whatever the format.
  void* GetData() const { return pointer_; }
  operator void*() const { return pointer_; }
  /// Both give the low 32 bits of the pointer.
  operator int() const;
  operator long int() const;

  /// Lets the adapter for the format destroy the data. The handle itself doesn't change. If there is no such
  /// adapter, nothing happens.
  void Destroy();

  /// Write the handle, and read one that this same process wrote: a record holds the pointer. Both throw
  /// `Exception` 527 when the stream fails or ends.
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
