#pragma once

#include "orvane/core/allocator.h"
#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/reference.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/object_link.h"
#include "orvane/model/internal/stored_text.h"

namespace orvane_api {

/// The value of a reference by URI: its text, its format and, once it is resolved, its target: an object, or the
/// handles of what an adapter loaded. The layer that resolves and loads lies above and works on this record.
class ExternalRep : public Allocator {
 public:
  explicit ExternalRep(Object* owner);
  ~ExternalRep();

  String GetString() const;
  StoredText const& GetText() const;
  /// Stores the text unescaped. With `dropTarget` a former target is forgotten, also when the text stays the same.
  void SetString(String const& text, bool dropTarget);

  String GetFormat(Object* owner);
  void SetFormat(Object* owner, String const& format, bool notifyOwner);
  bool DetermineFormat(Object* owner, String& format, ExternalRep*& related);

  Object* GetObject() const;
  bool GetHandle(int index, Handle& handle) const;
  void GetHandles(Array<Handle>& handles) const;
  void SetObject(Object* owner, Object* target);
  void SetHandles(Array<Handle> const& handles);
  void TakeHandles(Array<Handle>& handles);
  void DropTarget();
  bool RefersTo(Object const* object) const;
  bool IsResolved() const;
  void GetReference(Reference& reference) const;
  /// Whether a reference within the document names the id that its target has.
  bool IsConsistent() const;

  bool GetLoad() const;
  void SetLoad(bool load);
};

}  // namespace orvane_api
