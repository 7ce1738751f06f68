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

/// What a document left in one place, from which it was read, or to which it was written as a whole.
struct DocumentCopy : Allocator {
  /// A document to which this one refers, or that lies in the same file.
  struct Neighbour {
    ObjectLinkUse document;
    String file;  ///< That the references name.
  };

  /// The path is that of the file, and empty when the place is none.
  DocumentCopy(String locator, String file, String const& path, FileState const& state);

  /// Whether the place was given up, or another document lies there by now that didn't come from there.
  bool IsLost() const { return isGivenUp || (occupied && time < occupied->GetTakingTime()); }
  /// Whether the file was removed.
  bool IsGone() const;
  bool IsThere() const { return !IsLost() && !IsGone(); }
  /// Of the file; all zeros when there is none.
  FileState GetPresentState() const { return occupied ? FileState::Of(occupied->GetPath()) : FileState(); }
  /// Whether somebody else has written there since, so that his changes would be lost with the file.
  bool IsOverwritten() const { return IsOverwritten(GetPresentState()); }
  bool IsOverwritten(FileState const& present) const {
    return occupied && (time < occupied->GetWritingTime() || present != state);
  }
  void AddNeighbour(Object* document, String const& file);

  String const locator;
  String const file;  ///< A text that all locators of the place have in common.
  OccupiedFile::Use const occupied;
  FileState const state;  ///< Of the file, no later than when it was read.
  FileState firstState;   ///< The same when the document first came there.
  /// The same once the file has a later state of the document, with all ids of this one.
  std::optional<FileState> laterState;
  std::uint64_t const time;
  std::uint64_t firstTime;       ///< When the document first came there.
  std::uint64_t choiceTime = 0;  ///< When a caller last chose the place; 0 if none did, or only for a copy.
  bool isLeft = false;           ///< References have followed the document from there to another place.
  bool isPartial = false;        ///< The file has more than the document took from it.
  bool isGivenUp = false;        ///< The document was written elsewhere because the file couldn't take it.
  bool isOutdated = false;       ///< It has to be written again before anything else relies on it.
  VectorOf<Neighbour> neighbours;
};

/// All places in which a document lies. References to its elements go on knowing its home when the document
/// is gone.
class DocumentPlace : public Allocator {
 public:
  /// Who has chosen a place: a caller, who loads a document from there or names the place when he saves it,
  /// or a save of another document that refers to this one.
  enum class Choice { kByLoad, kByCaller, kBySave };

  /// Tells what came first.
  static std::uint64_t GetNextTime() { return lastTime_.fetch_add(1, std::memory_order_relaxed) + 1; }

  /// Where the document belongs: the last place that a caller chose, else the last one of all.
  DocumentCopy* GetHome() const { return home_; }
  /// Whether a caller did.
  bool WasChosen() const { return home_ && home_->choiceTime != 0; }
  /// Whether the document was read from somewhere, rather than made by the program.
  bool WasRead() const { return wasRead_; }
  /// Whether it was read from a text, and lies nowhere yet.
  bool IsText() const { return isText_ && !home_; }
  void NoteText() { isText_ = true; }
  /// Where a document that is gone has left its last state, if possible in a place that counts.
  template <class Test>
  DocumentCopy* FindLast(Test const& counts) const {
    auto const hasLastState = [&](DocumentCopy const* copy) {
      return lastChange_ <= copy->time && copy->IsThere() && counts(*copy);
    };
    if (!home_ || hasLastState(home_)) return home_;
    auto const other = std::ranges::find_if(copies_, hasLastState, &std::unique_ptr<DocumentCopy>::get);
    return other == copies_.end() ? home_ : other->get();
  }
  /// Null for a file in which the document doesn't lie.
  DocumentCopy* Find(String const& file) const;
  /// Where the document lay first, whatever has become of the file.
  DocumentCopy* GetOldest() const;
  /// What the document left last in one of the places that pass a test, or null.
  template <class Test>
  DocumentCopy* FindLatest(Test const& test) const {
    for (auto copy = copies_.rbegin(); copy != copies_.rend(); ++copy) {
      if (test(**copy) && (*copy)->IsThere()) return copy->get();
    }
    return nullptr;
  }
  std::span<std::unique_ptr<DocumentCopy> const> GetCopies() const { return copies_; }
  /// Whether the document lies at a path, as the whole file or as a member of the package there.
  bool LiesAt(String const& path, bool isMember) const {
    return std::ranges::any_of(copies_, [&](auto const& copy) {
      bool const isThere = copy->occupied && copy->occupied->GetPath() == path && !copy->IsLost();
      return isThere && isMember != (copy->file == path);
    });
  }
  /// Whether the document is going to belong to a file, once it has a copy there.
  bool WillBeHome(String const& file, Choice choice) const {
    return choice != Choice::kBySave || !WasChosen() || home_->IsLost() || home_->file == file;
  }
  /// Replaces a former copy in the same place.
  void Add(std::unique_ptr<DocumentCopy> copy, Choice choice);
  /// Must be called when the home turns out to be a mere copy of what lies elsewhere.
  void ReturnTo(DocumentCopy& copy) { home_ = &copy; }
  /// Must be called when a reference was resolved after the load: from elsewhere its text may lead nowhere.
  void TrustHomeAlone();

  /// Must be called when an element that references name gets another id, or leaves the document.
  void NoteNewName() { lastNaming_ = GetNextTime(); }
  /// Whether that has happened since a copy was made.
  bool HasNewNames(DocumentCopy const& copy) const { return lastNaming_ > copy.time; }
  /// Must be called when an element leaves the document, perhaps for another one.
  void NoteLoss() { lastLoss_ = lastTime_.load(std::memory_order_relaxed); }
  bool HasLostElements(DocumentCopy const& copy) const { return lastLoss_ >= copy.time; }
  /// Must be called when a copy is made that differs from the former ones.
  void NoteNewContent(DocumentCopy const& copy) { lastChange_ = copy.time; }
  /// Whether the document was the same ever since, and still finds the elements that its references name.
  bool IsSameSince(DocumentCopy const& copy) const;

  void GetMemoryUsage(MemoryUsage& usage) const {
    AddBlock(usage, sizeof *this, sizeof *this);
    for (auto const& copy : copies_) {
      AddBlock(usage, sizeof *copy, sizeof *copy);
      copy->locator.GetMemoryUsage(&usage, true);
    }
  }

  DocumentPlace* Share() {
    uses_.fetch_add(1, std::memory_order_relaxed);
    return this;
  }
  /// Ends the document's own use. Neighbours that refer to each other would otherwise keep their places for
  /// ever.
  void Leave() {
    for (auto const& copy : copies_) copy->neighbours.clear();
    Release();
  }
  void Release() {
    if (uses_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
  }

 private:
  static inline constinit std::atomic<std::uint64_t> lastTime_ = 0;

  std::vector<std::unique_ptr<DocumentCopy>> copies_;  // the latest last
  DocumentCopy* home_ = nullptr;
  bool wasRead_ = false;
  bool isText_ = false;
  std::uint64_t lastChange_ = 0;
  std::uint64_t lastNaming_ = 0;
  std::uint64_t lastLoss_ = 0;
  std::atomic<std::uint32_t> uses_ = 1;
};

/// Null for a root that is no document, and was neither read nor written yet.
DocumentPlace* GetPlaceRecord(Object* document);
/// A use of a document's place for the caller; null when it has none.
DocumentPlace* SharePlace(Object* document);
/// What the document left where it belongs. Null for one that was neither read nor written yet.
DocumentCopy* GetHome(Object* document);
/// The same place as a text; then empty.
String const& GetPlace(Object* document);
/// From now on the document counts as the same that lies there, until something in it changes.
DocumentCopy& SetPlace(Object* document, std::unique_ptr<DocumentCopy> copy, DocumentPlace::Choice choice);
/// Whether a copy has all that the document has now.
bool IsUpToDate(Object* document, DocumentCopy const& copy);
/// Has a document that is taken apart tell its place no more: references among its elements mean the document
/// into which these come.
void ForgetPlace(Object* document);

}  // namespace orvane_api
