#pragma once

#include <atomic>
#include <cstdint>
#include <map>

#include "orvane/core/allocator.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/objects/object_link.h"
#include "orvane/model/internal/objects/occupied_file.h"

namespace orvane_api {

class Object;

/// Whether an object is a document, not an element of one.
bool IsDocument(Object* object);

/// Where a document was last read from, or written to, as a whole, if it ever was. References to its elements
/// go on knowing it when the document is gone.
class DocumentPlace : public Allocator {
 public:
  /// The documents to which this one refers, each with the file that the references name: empty when nobody
  /// can tell.
  using Neighbours = std::map<ObjectLink*, String>;

  DocumentPlace() = default;
  DocumentPlace(DocumentPlace const&) = delete;
  DocumentPlace& operator=(DocumentPlace const&) = delete;
  ~DocumentPlace() {
    ForgetNeighbours();
    if (file_) file_->Leave();
  }

  String const& GetLocator() const { return locator_; }
  /// Forgets the neighbours. The path is that of the file, if the place is one.
  void Set(String locator, String const& path);
  /// Whether another document lies there by now.
  bool IsTaken() const { return file_ && time_ < file_->GetTakingTime(); }
  /// Tells what came first.
  static std::uint64_t GetNextTime() { return lastTime_.fetch_add(1, std::memory_order_relaxed) + 1; }

  /// Must be called when an element that references name gets another id, or leaves the document.
  void NoteNewName() { lastNaming_ = GetNextTime(); }
  /// Whether that was since the document came here, so that what lies here may have the former ids.
  bool HasNewNames() const { return lastNaming_ > time_; }

  /// As long as the document is the same as what lies here, these are all that it has. So a search for
  /// changed documents needn't go through its tree.
  Neighbours const& GetNeighbours() const { return neighbours_; }
  /// Whether elements of neighbours were given new names since the document came here. Its references, as
  /// they lie here, may not find these any more.
  bool HasRenamedNeighbours() const;
  /// Answers where the file is to be noted; null for a neighbour that is known already.
  String* AddNeighbour(Object* document);

  void GetMemoryUsage(MemoryUsage& usage) const {
    AddBlock(usage, sizeof *this, sizeof *this);
    locator_.GetMemoryUsage(&usage, true);
  }

  DocumentPlace* Share() {
    uses_.fetch_add(1, std::memory_order_relaxed);
    return this;
  }
  /// Ends the document's own use. Neighbours that refer to each other would otherwise keep their places for
  /// ever.
  void Leave() {
    ForgetNeighbours();
    Release();
  }
  void Release() {
    if (uses_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
  }

 private:
  void ForgetNeighbours();

  static inline constinit std::atomic<std::uint64_t> lastTime_ = 0;

  String locator_;
  OccupiedFile* file_ = nullptr;
  std::uint64_t time_ = 0;
  std::uint64_t lastNaming_ = 0;
  Neighbours neighbours_;
  std::atomic<std::uint32_t> uses_ = 1;
};

/// Null for a root that is no document, and was neither read nor written yet.
DocumentPlace* GetPlaceRecord(Object* document);
/// A use of a document's place for the caller; null when it has none.
DocumentPlace* SharePlace(Object* document);
/// Empty for a document that was neither read nor written yet.
String const& GetPlace(Object* document);
/// From now on the document counts as the same that lies there, until something in it changes. The path is
/// that of the file, if the place is one.
void SetPlace(Object* document, String const& locator, String const& path);
/// Has a document that is taken apart tell its place no more: references among its elements mean the document
/// into which these come.
void ForgetPlace(Object* document);

}  // namespace orvane_api
