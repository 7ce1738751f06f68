#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>

#include "orvane/core/allocator.h"
#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/reference.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/encoding/stored_text.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/object_link.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_api {

struct SavedCopy;
class Pointer;

/// The value of a reference by URI: its text, its format and, once it is resolved, its target: an object, or
/// the handles of what an adapter loaded. The layer that resolves and loads lies above and works on this
/// record.
class ExternalRep : public Allocator {
 public:
  // The names in documents for a target's format: the library's own, its former name, and an unknown format.
  static constexpr char16_t kNativeFormat[] = u"ORVANE";
  static constexpr char16_t kFormerFormat[] = u"qZV";
  static constexpr char16_t kNoFormat[] = u"unset";

  ExternalRep() = default;
  ExternalRep(ExternalRep const&) = delete;
  ExternalRep& operator=(ExternalRep const&) = delete;
  /// Releases the documents to which it has handles.
  ~ExternalRep();

  /// A copy with the same text, format, load flag and target object; handles stay with the original.
  ExternalRep* Copy() const;

  // The element that has a reference may move to another document, and so may the target. So whatever depends
  // on their places is worked out on each call, for `owner`: the element that has the reference.

  /// The text. If it was made for a target without an id, it is the id that the target got later. If the
  /// target lay in another document and is deleted, the text also names that document's place.
  String GetString(Object const* owner) const;
  bool HasText() const { return text_.IsLink() ? !text_.IsEmptyInValue() : isFragment_ || !text_.IsEmpty(); }
  bool IsSet() const { return HasText() || isToBeLoaded_ || IsResolved(); }
  /// False when the text certainly lacks the character: the quick test before a comparison of many texts.
  bool MayContain(char character) const;
  /// Appends the text as UTF-8.
  void AppendText(Object const* owner, TextBuffer& out) const;
  /// Stores the text unescaped. With `dropTarget` a former target is forgotten, also when the text stays the
  /// same.
  void SetString(std::u16string_view text, bool dropTarget);
  void SetString(String const& text, bool dropTarget) { SetString(text.View(), dropTarget); }
  /// Changes only the text, which it also stores unescaped. The target stays.
  void StoreText(std::u16string_view text);
  /// The id by which the text names an element of the owner's document; unset for any other text. The caller
  /// must not release it.
  StoredId GetFragment(Object const* owner) const;
  /// Takes over the id of another element of the document as the text. The target stays.
  void SetFragment(StoredId id) { TakeText(id, true); }

  /// The format in the reference itself. Elements around the owner may name another: see target_format.h.
  String GetFormat() const { return format_.ToString(); }
  void SetFormat(String const& format);

  /// Null for handles and when there is no target.
  Object* GetObject() const { return hasHandles_ || !link_ ? nullptr : link_->GetObject(); }
  bool GetHandle(int index, Handle& handle) const;
  void GetHandles(Array<Handle>& handles) const;
  /// Makes an object the target. Its id becomes the text, unless there is a text and `keepText` is set.
  /// `isElsewhere` says that the object belongs to another tree.
  void SetObject(Object* target, bool isElsewhere, bool keepText);
  /// Makes an object the target and leaves the text as it is.
  void SetTarget(Object* target);
  void SetHandles(Array<Handle> const& handles);
  void TakeHandles(Array<Handle>& handles);
  void DropTarget();
  bool RefersTo(Object const* object) const { return object && GetObject() == object; }
  /// Whether both lead to the same object or, where this one leads to none, read the same.
  bool IsSameAs(ExternalRep const& other, Object const* owner) const;
  bool ReadsAs(ExternalRep const& other, Object const* owner) const;
  /// No hash while the text depends on the target.
  std::optional<std::uint32_t> HashText(Object const* owner) const {
    return HasOnlyText(owner) ? std::optional(2 * text_.Hash() + isFragment_) : std::nullopt;
  }
  /// Makes the next change of the text or the target raise `CountChanges`.
  void Watch() { isWatched_ = true; }
  static std::uint32_t CountChanges() { return changes_.load(std::memory_order_relaxed); }
  /// Whether no other reference leads to the target object. Says no when it isn't certain.
  bool IsFirstToTarget() const { return GetObject() && !link_->IsSharedFurther(); }
  bool IsResolved() const;
  /// The saved copies of a deleted target's document; null when that is the owner's own, or lay nowhere.
  SavedCopies const* GetLastCopies(Object const* owner) const;
  /// The id that a deleted target has in a copy of its document; unset when ids have changed since the copy
  /// was made. The caller must not release it.
  StoredId GetLastId(SavedCopy const& copy) const;
  /// Whether the target is gone, and its document lay nowhere: no text leads to it any more.
  bool IsLost(Object const* owner) const { return IsFromElsewhere(owner) && !GetLastCopies(owner); }
  void GetReference(Object const* owner, Reference& reference) const;
  /// Whether a reference within the document names the id that its target has.
  bool IsConsistent() const;

  void GetMemoryUsage(MemoryUsage& usage) const;

  // The target stays where it is.
  void MoveTo(StoreImage& image) {
    text_.MoveTo(image);
    format_.MoveTo(image);
  }
  void MoveFrom(StoreImage& image) {
    format_.MoveFrom(image);
    text_.MoveFrom(image);
  }

  bool GetLoad() const { return isToBeLoaded_; }
  void SetLoad(bool load) { isToBeLoaded_ = load; }

 private:
  class HandleList;

  void TakeText(StoredId text, bool isFragment);
  void NoteChange() {
    if (std::exchange(isWatched_, false)) changes_.fetch_add(1, std::memory_order_relaxed);
  }
  bool IsTargetGone() const { return link_ && !hasHandles_ && !link_->GetObject(); }
  /// Whether the text is the id of a deleted element that lay in another document.
  bool IsFromElsewhere(Object const* owner) const;
  /// Whether `GetString` returns just the stored text.
  bool HasOnlyText(Object const* owner) const { return !text_.IsLink() && !IsFromElsewhere(owner); }
  /// The stored text, without the place of a document.
  String GetOwnString() const;
  /// Whether the text names the target by its present id.
  bool NamesTarget() const;
  /// The handles, without those of deleted objects.
  Array<Handle> const& GetHandleList() const;

  StoredId text_;  // without the "#" in front; or a link to a target that had no id yet
  union {
    ObjectLink* link_ = nullptr;
    HandleList* handles_;
  };
  StoredText format_;
  bool isFragment_ = false;
  bool hasHandles_ = false;
  bool isToBeLoaded_ = false;
  bool isElsewhere_ = false;  // whether a target that was deleted without a document lay in another tree
  bool isWatched_ = false;

  static inline constinit std::atomic<std::uint32_t> changes_ = 0;
};
static_assert(sizeof(ExternalRep) <= 32);

/// Whether a pointer leads to an element of the document that it stands in.
bool IsLocalPointer(Pointer const& pointer);

}  // namespace orvane_api
