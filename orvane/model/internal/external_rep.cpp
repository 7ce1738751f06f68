#include "orvane/model/internal/external_rep.h"

#include <vector>

#include "orvane/core/internal/memory.h"
#include "orvane/core/pointer.h"
#include "orvane/core/standard_allocator.h"
#include "orvane/core/string_constant.h"
#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/object_access_guard.h"
#include "orvane/model/internal/reference_values.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/text_values.h"
#include "orvane/model/internal/values.h"

namespace orvane_api {
namespace {

constexpr char16_t kNativeFormat[] = u"ORVANE";
constexpr char16_t kNoFormat[] = u"unset";

/// The elements that know the format of what they refer to, or of what lies below them.
enum class Keeper { kNone, kRepresentation, kCompoundRep, kExternalFile, kLocatorRef };

Keeper GetKeeper(Object* object) {
  ClassDescriptorImpl* objectClass = object ? ObjectAccessGuard(object)->GetClass() : nullptr;
  if (!objectClass || !objectClass->IsInFormatNamespace()) return Keeper::kNone;
  String const& name = objectClass->GetName();
  if (name == u"Representation") return Keeper::kRepresentation;
  if (name == u"CompoundRep") return Keeper::kCompoundRep;
  if (name == u"ExternalFile") return Keeper::kExternalFile;
  if (name == u"LocatorRef") return Keeper::kLocatorRef;
  return Keeper::kNone;
}

Object* GetOwnerOf(Object* object) { return ObjectAccessGuard(object)->GetOwner(); }

String GetFormatAttribute(Object* object) {
  String format;
  GetValue(*ObjectAccessGuard(object), String(u"format"), format);
  return format;
}

void SetFormatAttribute(Object* object, String const& format) {
  SetText(*ObjectAccessGuard(object), String(u"format"), format.View(), {.markChanged = false});
}

bool IsSomeFormat(String const& format) { return !format.IsEmpty() && format != kNoFormat; }

/// The format of a compound, or of the representation around it.
String GetFormatOfCompound(Object* compound) {
  String format = GetFormatAttribute(compound);
  Object* representation = IsSomeFormat(format) ? nullptr : GetOwnerOf(compound);
  return representation ? GetFormatAttribute(representation) : format;
}

/// Whether the compounds below a representation disagree about their format.
bool HasMixedCompounds(Object* representation) {
  String first;
  int count = 0;
  for (FieldData const& value : ObjectAccessGuard(representation)->GetValues()) {
    if (!value.HoldsElements()) continue;
    for (Object* child : value.GetElements()) {
      if (GetKeeper(child) != Keeper::kCompoundRep) continue;
      String const format = GetFormatAttribute(child);
      if (count++ == 0) first = format;
      if (format != first) return true;
    }
  }
  return false;
}

void TellKeepers(Object* owner, String const& format) {
  Keeper const keeper = GetKeeper(owner);
  if (keeper != Keeper::kRepresentation && keeper != Keeper::kCompoundRep) return;
  SetFormatAttribute(owner, format);
  Object* representation = keeper == Keeper::kCompoundRep ? GetOwnerOf(owner) : nullptr;
  if (!representation) return;
  SetFormatAttribute(representation, HasMixedCompounds(representation) ? String(kNoFormat) : format);
}

bool IsSeparator(char16_t unit) { return unit == '/' || unit == '\\'; }

/// Whether a path leaves folders again. ".." as a part of names doesn't.
bool CanBeFolded(std::u16string_view text) {
  std::size_t at = text.find(u"..");
  bool const isFound = at != text.npos;
  for (; at != text.npos; at = text.find(u"..", at + 2)) {
    bool const isSegment =
        (at == 0 || IsSeparator(text[at - 1])) && (at + 2 == text.size() || IsSeparator(text[at + 2]));
    if (!isSegment) return false;
  }
  return isFound;
}

}  // namespace

class ExternalRep::HandleList : public Allocator {
 public:
  explicit HandleList(Array<Handle> const& handles) : handles_(handles) {
    for (Handle const& handle : handles) {
      Object* object = handle.GetObject();
      links_.push_back(object ? ObjectAccessGuard(object)->ShareLink() : nullptr);
    }
  }
  HandleList(HandleList const&) = delete;
  HandleList& operator=(HandleList const&) = delete;
  ~HandleList() {
    for (ObjectLink* link : links_) Release(link);
  }

  Array<Handle>& GetAll() {
    for (std::size_t i = links_.size(); i-- > 0;) {
      if (!links_[i] || links_[i]->GetObject()) continue;
      Release(links_[i]);
      links_.erase(links_.begin() + i);
      handles_.RemoveAt(static_cast<int>(i));
    }
    return handles_;
  }

 private:
  static void Release(ObjectLink* link) {
    if (link) link->Release();
  }

  Array<Handle> handles_;
  std::vector<ObjectLink*, StandardAllocator<ObjectLink*>> links_;  // null for what isn't an object
};

Array<Handle> const& ExternalRep::GetHandleList() const { return handles_->GetAll(); }

ExternalRep::~ExternalRep() {
  if (hasHandles_ && handles_->GetAll().GetSize() > 0 && GetDocumentServices().release) {
    GetDocumentServices().release(format_.ToString(), handles_->GetAll());
  }
  DropTarget();
  format_.Release();
  text_.Release();
}

ExternalRep* ExternalRep::Copy() const {
  auto* copy = New<ExternalRep>();
  copy->text_ = text_.Share();
  copy->isFragment_ = isFragment_;
  copy->format_ = format_.Share();
  copy->isToBeLoaded_ = isToBeLoaded_;
  if (GetObject()) copy->link_ = link_->Share();
  return copy;
}

String ExternalRep::GetString() const {
  if (!isFragment_) return text_.ToString();
  String text(u"#");
  text += text_.ToString();
  return text;
}

void ExternalRep::SetString(std::u16string_view text, bool dropTarget) {
  if (dropTarget) DropTarget();
  if (HasText() && GetString().View() == text) return;
  StoreText(text);
  if (GetObject() && !NamesTarget()) DropTarget();
}

void ExternalRep::StoreText(std::u16string_view text) {
  String plain;
  if (text.find(u'%') != text.npos) {
    Pointer::UnescapeString(String(text), plain, Pointer::kLocator);
    text = plain.View();
  }
  if (CanBeFolded(text)) {
    Pointer pointer{String(text)};
    pointer.Construct(plain);
    text = plain.View();
  }

  bool const isFragment = text.starts_with(u'#');
  StoredId const stored = StoredId::FromUTF16(text.substr(isFragment));
  text_.Release();
  text_ = stored;
  isFragment_ = isFragment;
}

bool ExternalRep::DetermineFormat(Object* owner, String& format, ExternalRep*& related) {
  String found;
  switch (GetKeeper(owner)) {
    case Keeper::kNone:
      return false;
    case Keeper::kRepresentation:
    case Keeper::kExternalFile:
      found = GetFormatAttribute(owner);
      break;
    case Keeper::kCompoundRep:
      found = GetFormatOfCompound(owner);
      break;
    case Keeper::kLocatorRef: {
      Object* located = GetOwnerOf(owner);
      if (!located || ObjectAccessGuard(located)->GetClass()->GetName() == u"EntityMaterial") return false;
      bool const isCompound = GetKeeper(located) == Keeper::kCompoundRep;
      found = isCompound ? GetFormatOfCompound(located) : GetFormatAttribute(located);
      related = GetExternalReference(*ObjectAccessGuard(located));
      break;
    }
  }
  if (found.IsEmpty()) return false;
  format = found;
  return true;
}

String ExternalRep::GetFormat(Object* owner) {
  String format;
  ExternalRep* related = nullptr;
  if (DetermineFormat(owner, format, related)) SetFormat(owner, format, false);
  if (format_.IsEmpty() && GetObject()) SetFormat(owner, kNativeFormat, false);
  return format_.ToString();
}

void ExternalRep::SetFormat(Object* owner, String const& format, bool notifyOwner) {
  format_.Release();
  format_ = StoredText();
  if (format == StringConstant::Get(38)) {
    format_ = StoredText::FromUTF16(kNativeFormat);
  } else if (format != kNoFormat) {
    format_ = StoredText::FromUTF16(format.View());
  }
  if (notifyOwner && owner) TellKeepers(owner, format);
}

void ExternalRep::SetObject(Object* owner, Object* target, bool keepText) {
  Keeper const keeper = GetKeeper(target);
  if (keeper == Keeper::kRepresentation || keeper == Keeper::kCompoundRep) {
    String const format = format_.IsEmpty() ? GetFormatAttribute(target) : String();
    if (!format.IsEmpty()) SetFormat(owner, format, true);
  } else {
    SetFormat(owner, kNativeFormat, true);
  }
  SetTarget(target);
  if (keepText && HasText()) return;
  StoredId const id = ObjectAccessGuard(target)->GetStoredId().Share();
  text_.Release();
  text_ = id;
  isFragment_ = !id.IsEmpty();
}

void ExternalRep::SetTarget(Object* target) {
  ObjectLink* link = ObjectAccessGuard(target)->ShareLink();
  DropTarget();
  link_ = link;
}

void ExternalRep::SetHandles(Array<Handle> const& handles) {
  if (handles.GetSize() == 0) return DropTarget();
  if (format_.IsEmpty()) format_ = StoredText::FromUTF16(handles[0].GetFormat().View());
  if (handles.GetSize() == 1 && handles[0].IsObject()) return SetTarget(handles[0].GetObject());

  auto* list = New<HandleList>(handles);
  DropTarget();
  handles_ = list;
  hasHandles_ = true;
}

void ExternalRep::DropTarget() {
  if (hasHandles_) {
    delete handles_;
  } else if (link_) {
    link_->Release();
  }
  link_ = nullptr;
  hasHandles_ = false;
}

void ExternalRep::GetHandles(Array<Handle>& handles) const {
  handles.RemoveAll();
  Handle handle;
  for (int i = 0; GetHandle(i, handle); ++i) handles.Add(handle);
}

void ExternalRep::TakeHandles(Array<Handle>& handles) {
  Handle handle;
  for (int i = 0; GetHandle(i, handle); ++i) handles.Add(handle);
  DropTarget();
}

bool ExternalRep::GetHandle(int index, Handle& handle) const {
  if (hasHandles_) {
    if (index < 0 || index >= GetHandleList().GetSize()) return false;
    handle = GetHandleList()[index];
    return true;
  }
  if (index != 0 || !GetObject()) return false;
  handle = Handle(GetObject());
  return true;
}

bool ExternalRep::IsResolved() const {
  return hasHandles_ ? GetHandleList().GetSize() > 0 : GetObject() != nullptr;
}

void ExternalRep::GetReference(Reference& reference) const {
  if (hasHandles_) {
    reference.Set(GetString(), GetHandleList());
  } else {
    reference.Set(GetString(), GetObject());
  }
}

bool ExternalRep::IsConsistent() const {
  return !isFragment_ || NamesTarget() || !IsLocalPointer(Pointer(GetString()));
}

bool ExternalRep::NamesTarget() const {
  Object* const target = GetObject();
  if (!target || !isFragment_) return false;
  StoredId const id = ObjectAccessGuard(target)->GetStoredId();
  if (id.Equals(text_)) return true;
  Pointer const pointer(GetString());
  return IsLocalPointer(pointer) && id.ToString() == pointer.GetLocatorString();
}

bool IsLocalPointer(Pointer const& pointer) {
  return pointer.GetAbsolutePath().IsEmpty() && pointer.GetAdapterCount() == 1 &&
         pointer.GetFormat() == kNativeFormat && !pointer.GetLocatorString().IsEmpty();
}

}  // namespace orvane_api
