/*
 * Keeps a reference as a text and a format, beside what it leads to: the link of one object or a
 * list of handles, told apart by `hasHandles_`. New texts pass from `SetString` through
 * `StoreText`, which decodes and folds them, to `TakeText`. Targets come in by `SetObject` or
 * `SetHandles` and leave by `DropTarget`, which keeps the text. A link can outlast its object, so
 * `GetString` can still complete a fragment with the place that the lost target was last known to
 * have.
 */
#include "orvane/model/internal/objects/external_rep.h"

#include "orvane/core/containers.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/pointer.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/services.h"

namespace orvane_api {
namespace {

constexpr std::u16string_view kChain = u"#ORVANE(";

bool IsSeparator(char16_t unit) { return unit == '/' || unit == '\\'; }

/// Whether a path has ".." folders to fold. False if ".." is also a part of a name.
bool CanBeFolded(std::u16string_view text) {
  std::size_t at = text.find(u"..");
  bool const isFound = at != text.npos;
  // In "a/../b" the dots at 2 stand between separators. In "a/../b..c" those at 6 don't, which
  // rules out the whole text.
  for (; at != text.npos; at = text.find(u"..", at + 2)) {
    bool const isSegment =
        (at == 0 || IsSeparator(text[at - 1])) && (at + 2 == text.size() || IsSeparator(text[at + 2]));
    if (!isSegment) return false;
  }
  return isFound;
}

/// `Pointer::Construct` leaves out a chain that only names a format: a text with such a chain stays as it is.
String Fold(std::u16string_view text) {
  Pointer pointer{String(text)};
  String folded;
  pointer.Construct(folded);  // works even if a chain isn't closed
  return pointer.HasPtrFragment() && !pointer.HasFragment() ? String(text) : folded;
}

String Unescape(std::u16string_view text) {
  String plain;
  Pointer::UnescapeString(String(text), plain, Pointer::kLocator);
  return plain;
}

/// Whether the text names an element of another file whose id has an escaped "#". A "#" in front of a "." or
/// a "/" belongs to the file's name.
bool HasHashInId(std::u16string_view text) {
  std::size_t const hash = text.rfind(u'#');
  return hash != 0 && hash != text.npos && text.find(u"%23", hash) != text.npos &&
         text.find_first_of(u"./", hash) == text.npos && !text.substr(hash).starts_with(kChain);
}

/// Unescapes a text. In the stored text, only a chain can tell a "#" in an id from the one before the id.
String Decode(std::u16string_view text) {
  if (!HasHashInId(text)) return Unescape(text);
  std::size_t const hash = text.rfind(u'#');
  // So "b.x#a%23c" becomes "b.x#ORVANE(ORVANE-doc/a#c)", where the brackets show which "#" belongs
  // to the id.
  return Unescape(text.substr(0, hash)) + "#ORVANE(ORVANE-doc/" + Unescape(text.substr(hash + 1)) + ")";
}

}  // namespace

class ExternalRep::HandleList : public Allocator {
 public:
  explicit HandleList(Array<Handle> const& handles) : handles_(handles) {
    for (Handle const& handle : handles) {
      Object* object = handle.GetObject();
      links_.emplace_back(object ? ObjectAccessGuard(object)->ShareLink() : nullptr);
    }
  }

  Array<Handle>& GetAll() {
    // Goes backwards, so that a removal doesn't shift the entries still to be checked. Both arrays
    // must lose the same index to stay parallel. Handles without an object have a null link and
    // stay.
    for (std::size_t i = links_.size(); i-- > 0;) {
      if (!links_[i] || links_[i]->GetObject()) continue;
      links_.erase(links_.begin() + i);
      handles_.RemoveAt(static_cast<int>(i));
    }
    return handles_;
  }

 private:
  Array<Handle> handles_;
  VectorOf<ObjectLinkUse> links_;  // null for a handle without an object
};

// Even this const method may shrink the list, as reading it drops the handles whose objects are
// gone.
Array<Handle> const& ExternalRep::GetHandleList() const { return handles_->GetAll(); }

ExternalRep::~ExternalRep() {
  // The service gets the handles while the list still exists, as `DropTarget` deletes it. Nothing
  // is handed over when all objects have gone or `TakeHandles` has fetched the handles.
  if (hasHandles_ && handles_->GetAll().GetSize() > 0 && GetDocumentServices().release) {
    GetDocumentServices().release(format_.ToString(), handles_->GetAll());
  }
  DropTarget();
  ObjectLink::targets.End();  // even without a target: callers may have cached that there is none
  format_.Release();
  text_.Release();
}

ExternalRep* ExternalRep::Copy() const {
  auto* copy = New<ExternalRep>();
  copy->text_ = text_.Share();
  copy->isFragment_ = isFragment_;
  copy->format_ = format_.Share();
  copy->isToBeLoaded_ = isToBeLoaded_;
  copy->isElsewhere_ = isElsewhere_;
  // Handles aren't copied: the copy of a reference with a list has the text and the format but no
  // target.
  if (!hasHandles_ && link_) copy->link_ = link_->Share();
  return copy;
}

// A fragment alone reads as an element of the owner's document. That is wrong if the lost target
// was last known with other saved copies than those of the owner's root; without such copies, the
// flag from `SetObject` decides.
bool ExternalRep::IsFromElsewhere(Object const* owner) const {
  if (!isFragment_ || !IsTargetGone()) return false;
  SavedCopies const* const copies = link_->GetLastCopies();
  return copies ? copies != GetSavedCopies(owner->GetRoot()) : isElsewhere_;
}

// Answers for a lost target only, and for a fragment only if it is from elsewhere. `GetLastId`
// reads the link unchecked, so it needs a result from here that isn't null.
SavedCopies const* ExternalRep::GetLastCopies(Object const* owner) const {
  bool const tellsPlace = !isFragment_ && HasText() && IsTargetGone();
  SavedCopies const* const copies = tellsPlace || IsFromElsewhere(owner) ? link_->GetLastCopies() : nullptr;
  return copies && copies->GetHome() ? copies : nullptr;
}

StoredId ExternalRep::GetLastId(SavedCopy const& copy) const {
  return link_->GetLastCopies()->HasNewNames(copy) ? StoredId() : StoredId::FromBits(link_->GetLastId());
}

String ExternalRep::GetString(Object const* owner) const {
  SavedCopies const* const copies = isFragment_ ? GetLastCopies(owner) : nullptr;
  if (copies) {
    Pointer pointer(copies->GetHome()->locator);
    if (pointer.GetFormat().IsEmpty()) pointer.EnsureFormat(kNativeFormat);
    StoredId const lastId = GetLastId(*copies->GetHome());
    pointer.SetLocatorString((lastId.IsEmpty() ? text_ : lastId).ToString());
    return pointer.GetString();
  }
  return GetOwnString();
}

String ExternalRep::GetOwnString() const {
  String text(isFragment_ && HasText() ? u"#" : u"");
  text += text_.ToString();
  return text;
}

void ExternalRep::AppendText(Object const* owner, TextBuffer& out) const {
  if (IsFromElsewhere(owner)) return AppendUTF16(GetString(owner).View(), out);
  if (isFragment_ && HasText()) out += '#';
  text_.AppendTo(out);
}

StoredId ExternalRep::GetFragment(Object const* owner) const {
  return isFragment_ && !IsFromElsewhere(owner) ? text_ : StoredId();
}

void ExternalRep::SetString(std::u16string_view text, bool dropTarget) {
  if (dropTarget || IsTargetGone()) DropTarget();  // a deleted target would still add its place to the text
  // The same text again keeps a living target. The given text is compared as it is with the
  // decoded one, so a text with escapes goes through `StoreText` again.
  if (HasText() && GetOwnString().View() == text) return;
  StoreText(text);
  if (GetObject() && !NamesTarget()) DropTarget();
}

void ExternalRep::StoreText(std::u16string_view text) {
  String plain;
  if (text.find(u'%') != text.npos) {
    plain = Decode(text);
    text = plain.View();
  }
  if (CanBeFolded(text)) {
    // `text` may view `plain`: `Fold` finishes its result before the assignment replaces what the
    // view shows, and the next line has to renew the view.
    plain = Fold(text);
    text = plain.View();
  }

  bool const isFragment = text.starts_with(u'#');
  // `isFragment` counts as 0 or 1 here: "#a" is stored as "a" with the flag set, "b.x#a" whole and
  // without it.
  TakeText(StoredId::FromUTF16(text.substr(isFragment)), isFragment);
}

void ExternalRep::TakeText(StoredId text, bool isFragment) {
  NoteChange();
  text_.Replace(text);
  isFragment_ = isFragment;
  isElsewhere_ = false;
}

void ExternalRep::SetFormat(String const& format) {
  format_.Release();
  format_ = StoredText();
  if (format == kFormerFormat) {
    format_ = StoredText::FromUTF16(kNativeFormat);
  } else if (format != kNoFormat) {
    format_ = StoredText::FromUTF16(format.View());
  }
}

void ExternalRep::SetObject(Object* target, bool isElsewhere, bool keepText) {
  // Has to come first: `DropTarget` in it clears `isElsewhere_`, and the text may need a share of
  // the new `link_`.
  SetTarget(target);
  isElsewhere_ = isElsewhere;
  if (keepText && HasText()) return;
  ObjectAccessGuard const store(target);
  StoredId const id = store->GetStoredId();
  // An id that is empty but not unset is still to come; until then the text holds a link to the
  // target in its place.
  bool const willHaveId = id.IsEmpty() && !id.IsUnset();
  StoredId const text = willHaveId ? StoredId::FromLink(link_->Share()) : id.Share();
  text_.Replace(text);
  isFragment_ = !text.IsEmpty();
}

void ExternalRep::SetTarget(Object* target) {
  // Takes the new share before giving up the old one, so that setting the same target again never
  // leaves its link without a share.
  ObjectLink* link = ObjectAccessGuard(target)->ShareLink();
  DropTarget();
  link_ = link;
}

void ExternalRep::SetHandles(Array<Handle> const& handles) {
  if (handles.GetSize() == 0) return DropTarget();
  if (format_.IsEmpty()) format_ = StoredText::FromUTF16(handles[0].GetFormat().View());
  if (handles.GetSize() == 1 && handles[0].IsObject()) return SetTarget(handles[0].GetObject());

  // Copies the handles before `DropTarget`, as `handles` may be this reference's own list, which
  // that deletes.
  auto* list = New<HandleList>(handles);
  DropTarget();
  handles_ = list;
  hasHandles_ = true;
}

void ExternalRep::DropTarget() {
  NoteChange();
  if (link_) ObjectLink::targets.End();
  // `hasHandles_` must still be set here, as it tells whether to delete a list that belongs to
  // this reference alone or to release one share of a link.
  if (hasHandles_) {
    delete handles_;
  } else if (link_) {
    link_->Release();
  }
  link_ = nullptr;
  hasHandles_ = false;
  isElsewhere_ = false;
}

void ExternalRep::GetHandles(Array<Handle>& handles) const {
  handles.RemoveAll();
  Handle handle;
  for (int i = 0; GetHandle(i, handle); ++i) handles.Add(handle);
}

void ExternalRep::TakeHandles(Array<Handle>& handles) {
  Handle handle;
  // Adds to what the array holds, unlike `GetHandles`. With the list gone afterwards, the
  // destructor doesn't pass these handles to the release service.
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

bool ExternalRep::MayContain(char character) const {
  char buffer[16];
  // A link in the text may still turn into an id, and a lost target may add its place, so both
  // answer true without a search.
  bool const isOnlyText = !text_.IsLink() && !IsTargetGone();
  return !isOnlyText || text_.GetUTF8(buffer).find(character) != std::string_view::npos;
}

bool ExternalRep::IsSameAs(ExternalRep const& other, Object const* owner) const {
  return GetObject() ? !other.hasHandles_ && other.link_ == link_ : ReadsAs(other, owner);
}

bool ExternalRep::ReadsAs(ExternalRep const& other, Object const* owner) const {
  if (!HasOnlyText(owner) || !other.HasOnlyText(owner)) return GetString(owner) == other.GetString(owner);
  return isFragment_ == other.isFragment_ && text_.Equals(other.text_);
}

bool ExternalRep::IsResolved() const {
  return hasHandles_ ? GetHandleList().GetSize() > 0 : GetObject() != nullptr;
}

void ExternalRep::GetReference(Object const* owner, Reference& reference) const {
  if (hasHandles_) {
    reference.Set(GetString(owner), GetHandleList());
  } else {
    reference.Set(GetString(owner), GetObject());
  }
}

bool ExternalRep::IsConsistent() const {
  // False only for a local pointer whose target is missing or has another id.
  return !isFragment_ || NamesTarget() || !IsLocalPointer(Pointer(GetOwnString()));
}

bool ExternalRep::NamesTarget() const {
  Object* const target = GetObject();
  if (!target || !isFragment_) return false;
  ObjectAccessGuard const store(target);
  StoredId const id = store->GetStoredId();
  if (id.Equals(text_)) return true;
  // The text may wrap the id in a chain, so an unequal text is parsed and its locator compared.
  Pointer const pointer(GetOwnString());
  return IsLocalPointer(pointer) && id.ToString() == pointer.GetLocatorString();
}

bool IsLocalPointer(Pointer const& pointer) {
  return pointer.GetAbsolutePath().IsEmpty() && pointer.GetAdapterCount() == 1 &&
         pointer.GetFormat() == ExternalRep::kNativeFormat && !pointer.GetLocatorString().IsEmpty();
}

void ExternalRep::GetMemoryUsage(MemoryUsage& usage) const {
  AddBlock(usage, sizeof *this, sizeof *this);
  text_.GetMemoryUsage(usage);
  format_.GetMemoryUsage(usage);
  if (!hasHandles_) return;
  std::size_t const list = GetHandleList().GetSize() * (sizeof(Handle) + sizeof(ObjectLinkUse));
  AddBlock(usage, sizeof(HandleList) + list, sizeof(HandleList) + list);
}

}  // namespace orvane_api
