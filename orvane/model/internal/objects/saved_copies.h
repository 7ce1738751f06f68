#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "orvane/core/allocator.h"
#include "orvane/core/containers.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/objects/object_link.h"
#include "orvane/model/internal/objects/occupied_file.h"

namespace orvane_api {

class Object;

/// Whether an object is a document, not an element of one.
bool IsDocument(Object* object);

/// A saved copy of a document: a place from which it was read, or to which it was written as a whole, and the
/// state of the file at that time.
struct SavedCopy : Allocator {
  /// A document to which this one refers, or that lies in the same file.
  struct Neighbour {
    ObjectLinkUse document;
    String file;  ///< The file that the references name.
  };

  /// `path` is that of the file; it is empty when the place is no file.
  SavedCopy(String locator, String file, String const& path, FileState const& state);

  /// Whether the document has lost this place: it was given up, or another document has taken it.
  bool IsLost() const { return isGivenUp || IsTaken(); }
  /// Whether another document has taken it.
  bool IsTaken() const { return occupied && time < occupied->GetTakingTime(); }
  /// Whether the file was removed.
  bool IsGone() const;
  bool IsThere() const { return !IsLost() && !IsGone(); }
  /// The file's present state; all zeros when there is no file.
  FileState GetPresentState() const { return occupied ? FileState::Of(occupied->GetPath()) : FileState(); }
  /// Whether anything else has written the file since, so that overwriting it would lose those changes.
  bool IsOverwritten() const { return IsOverwritten(GetPresentState()); }
  bool IsOverwritten(FileState const& present) const {
    return occupied && (time < occupied->GetWritingTime() || present != state);
  }
  void AddNeighbour(Object* document, String const& file);

  String const locator;
  String const file;  ///< A text that all locators of the place have in common.
  OccupiedFile::Use const occupied;
  FileState const state;  ///< The file's state, taken no later than the file was read.
  FileState firstState;   ///< The same when the document first came there.
  /// The file's state once a newer version of the document, with all ids of this one, was written there.
  std::optional<FileState> laterState;
  std::uint64_t const time;
  std::uint64_t firstTime;       ///< When the document first came there.
  std::uint64_t choiceTime = 0;  ///< When a caller last chose the place; 0 if none did, or only for a backup.
  bool isLeft = false;           ///< References used to name this place, but now name another one.
  bool isPartial = false;        ///< The file has more than the document took from it.
  bool isGivenUp = false;        ///< The document was written elsewhere because the file couldn't take it.
  bool isOutdated = false;       ///< The copy must be written again before others rely on it.
  VectorOf<Neighbour> neighbours;
};

/// All saved copies of a document, one for each place. References to its elements share this list, so they
/// still know the document's home after it is deleted.
class SavedCopies : public Allocator {
 public:
  /// Who has chosen a place: a caller, who loads a document from there or names the place when he saves it,
  /// or a save of another document that refers to this one.
  enum class Choice { kByLoad, kByCaller, kBySave };

  /// A counter that tells which of two events came first.
  static std::uint64_t GetNextTime() { return lastTime_.fetch_add(1, std::memory_order_relaxed) + 1; }

  /// Where the document belongs: the last place that a caller chose, else the last one of all.
  SavedCopy* GetHome() const { return home_; }
  /// Whether a caller has chosen the home.
  bool WasChosen() const { return home_ && home_->choiceTime != 0; }
  /// Whether the document was read from somewhere, rather than made by the program.
  bool WasRead() const { return wasRead_; }
  /// Whether the document was read from a text in memory, and lies nowhere yet.
  bool IsText() const { return isText_ && !home_; }
  void NoteText() { isText_ = true; }
  /// For a document that is gone: a copy that has its last state and passes `counts`, or else the home.
  template <class Test>
  SavedCopy* FindLast(Test const& counts) const {
    auto const hasLastState = [&](SavedCopy const* copy) {
      return lastChange_ <= copy->time && copy->IsThere() && counts(*copy);
    };
    if (!home_ || hasLastState(home_)) return home_;
    auto const other = std::ranges::find_if(copies_, hasLastState, &std::unique_ptr<SavedCopy>::get);
    return other == copies_.end() ? home_ : other->get();
  }
  /// The copy in this file; null when there is none.
  SavedCopy* Find(String const& file) const;
  /// Where the document lay first, whatever has become of the file.
  SavedCopy* GetOldest() const;
  /// The latest copy that still exists and passes `test`, or null.
  template <class Test>
  SavedCopy* FindLatest(Test const& test) const {
    for (auto copy = copies_.rbegin(); copy != copies_.rend(); ++copy) {
      if (test(**copy) && (*copy)->IsThere()) return copy->get();
    }
    return nullptr;
  }
  std::span<std::unique_ptr<SavedCopy> const> GetAll() const { return copies_; }
  /// Whether the document lies at a path, as the whole file or as a member of the package there.
  bool LiesAt(String const& path, bool isMember) const {
    return std::ranges::any_of(copies_, [&](auto const& copy) {
      bool const isThere = copy->occupied && copy->occupied->GetPath() == path && !copy->IsLost();
      return isThere && isMember != (copy->file == path);
    });
  }
  /// Whether a file becomes the document's home once the document has a copy there.
  bool WillBeHome(String const& file, Choice choice) const {
    return choice != Choice::kBySave || !WasChosen() || home_->IsLost() || home_->file == file;
  }
  /// Replaces a former copy in the same place.
  void Add(std::unique_ptr<SavedCopy> copy, Choice choice);
  /// Makes `copy` the home. Must be called when the former home turns out to be a backup of it.
  void ReturnTo(SavedCopy& copy) { home_ = &copy; }
  /// Marks all copies but the home as outdated: a reference resolved after the load may lead nowhere there.
  void TrustHomeAlone();

  /// Must be called when an element that references name gets another id, or leaves the document.
  void NoteNewName() { lastNaming_ = GetNextTime(); }
  /// Whether `NoteNewName` was called since the copy was made.
  bool HasNewNames(SavedCopy const& copy) const { return lastNaming_ > copy.time; }
  /// Must be called when an element leaves the document, perhaps for another one.
  void NoteLoss() { lastLoss_ = lastTime_.load(std::memory_order_relaxed); }
  bool HasLostElements(SavedCopy const& copy) const { return lastLoss_ >= copy.time; }
  /// Must be called when a copy is made that differs from the former ones.
  void NoteNewContent(SavedCopy const& copy) { lastChange_ = copy.time; }
  /// Whether the document hasn't changed since the copy was made, and its references still name the right
  /// elements.
  bool IsSameSince(SavedCopy const& copy) const;

  void GetMemoryUsage(MemoryUsage& usage) const {
    AddBlock(usage, sizeof *this, sizeof *this);
    for (auto const& copy : copies_) {
      AddBlock(usage, sizeof *copy, sizeof *copy);
      copy->locator.GetMemoryUsage(&usage, true);
    }
  }

  SavedCopies* Share() {
    uses_.fetch_add(1, std::memory_order_relaxed);
    return this;
  }
  /// Releases the document's own reference to this. Without clearing the neighbours, documents that refer to
  /// each other would keep their lists for ever.
  void Leave() {
    for (auto const& copy : copies_) copy->neighbours.clear();
    Release();
  }
  void Release() {
    if (uses_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
  }

 private:
  static inline constinit std::atomic<std::uint64_t> lastTime_ = 0;

  std::vector<std::unique_ptr<SavedCopy>> copies_;  // the latest last
  SavedCopy* home_ = nullptr;
  bool wasRead_ = false;
  bool isText_ = false;
  std::uint64_t lastChange_ = 0;
  std::uint64_t lastNaming_ = 0;
  std::uint64_t lastLoss_ = 0;
  std::atomic<std::uint32_t> uses_ = 1;
};

/// The saved copies of a document. Null for a root that is no document, and was never read or written.
SavedCopies* GetSavedCopies(Object* document);
/// The same, shared: the caller must release it.
SavedCopies* ShareSavedCopies(Object* document);
/// The document's copy in its home. Null when it was never read or written.
SavedCopy* GetHome(Object* document);
/// The locator of that copy; empty when there is none.
String const& GetHomeLocator(Object* document);
/// Adds the copy from which the document was just read, or to which it was written. It counts as up to date
/// until the document changes.
SavedCopy& AddSavedCopy(Object* document, std::unique_ptr<SavedCopy> copy, SavedCopies::Choice choice);
/// Whether a copy has all that the document has now.
bool IsUpToDate(Object* document, SavedCopy const& copy);
/// For a document that is taken apart: drops this list, so that references among its elements mean the
/// document into which the elements come.
void ForgetSavedCopies(Object* document);

}  // namespace orvane_api
