#include "orvane/model/internal/objects/idle_stores.h"

#include <atomic>
#include <bit>
#include <memory>
#include <mutex>
#include <new>
#include <optional>
#include <random>
#include <vector>

#include "orvane/core/exception.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/standard_allocator.h"
#include "orvane/model/internal/encoding/store_image.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/spill_file.h"
#include "orvane/model/serialisation_callback.h"

namespace orvane_api {
namespace {

constexpr int kStoreFailure = 527;
constexpr std::uint32_t kNone = UINT32_MAX;
constexpr std::uint8_t kPageSize = 63;  // with it, a page fills a block of the heap

/// The stores of a page while it is in memory. Those without an object are none.
struct Stores {
  std::uint32_t page;
  alignas(ClassData) char memory[kPageSize * sizeof(ClassData)];

  static std::size_t CountBytes(std::size_t capacity) {
    return offsetof(Stores, memory) + capacity * sizeof(ClassData);
  }
  ClassData* Get(std::size_t slot) { return reinterpret_cast<ClassData*>(memory) + slot; }
};

/// What is known of a page wherever its stores are.
struct Page {
  std::atomic<std::int32_t> uses;  // how many guards are open, less `kAway` while it isn't in memory
  std::atomic<std::uint8_t> alive;
  std::uint8_t made;
  std::uint8_t capacity;
  bool isCallers;  // a program keeps it, not the file
  std::atomic<bool> takesMore;
  std::atomic<bool> wasUsed;
  std::uint32_t next;  // in the ring of those in memory
  std::uint32_t previous;
  std::uint32_t size;   // of its image, while it is away
  Stores* stores;       // null while it is away
  char* kept;           // its image, when nothing else could take that
  std::uint64_t place;  // in the file; of a program's page, the address of its object, or 0 when that is lost
  std::uint64_t hash;   // of what was written last; 0 for nothing
};

constexpr std::int32_t kAway = 1 << 30;

/// Page records never move: whoever has a ticket reads them without a lock.
class Pages {
 public:
  Page& operator[](std::uint32_t index) { return chunks_[index / kChunk][index % kChunk]; }
  std::uint32_t GetCount() const { return count_; }

  std::uint32_t Add() {
    if (count_ / kChunk == std::size(chunks_)) throw std::bad_alloc();
    if (!chunks_[count_ / kChunk]) {
      chunks_[count_ / kChunk] = static_cast<Page*>(AllocateOrThrow(kChunk * sizeof(Page)));
    }
    new (&(*this)[count_]) Page{};
    return count_++;
  }

 private:
  static constexpr std::uint32_t kChunk = 4096;

  Page* chunks_[1 << 14] = {};
  std::uint32_t count_ = 0;
};

/// A different one in each process: nobody can write a document whose pages have equal hashes.
std::uint64_t Hash(std::span<char const> bytes) {
  __extension__ using Product = unsigned __int128;
  static std::uint64_t const secret =
      std::random_device()() | std::uint64_t{std::random_device()()} << 32 | 1;
  std::uint64_t hash = bytes.size() ^ secret;
  while (!bytes.empty()) {
    std::uint64_t words[2] = {};
    std::size_t const taken = std::min(sizeof words, bytes.size());
    std::memcpy(words, bytes.data(), taken);
    Product const product = Product{words[0] ^ secret} * (words[1] ^ hash);
    hash =
        static_cast<std::uint64_t>(product) ^ static_cast<std::uint64_t>(product >> 64) ^ std::rotl(hash, 23);
    bytes = bytes.subspan(taken);
  }
  return hash | 1;
}

/// The form in which a program knows the object of a record.
String MakeKey(std::uint64_t object) {
  return String::Format("%016llX", static_cast<unsigned long long>(object));
}

}  // namespace

class IdleStores::State {
 public:
  static State& Get();

  void Start(Settings const& settings) {
    std::lock_guard lock(mutex_);
    if (!IsOn()) {
      if (callback_ != settings.callback) ReadBackFromCallback();
      if (settings.callback) {
        callback_ = settings.callback;
      } else if (!file_) {
        file_.emplace(settings.folder, settings.folder.IsEmpty() ? "Unable to open storage."
                                                                 : "Unable to create new storage.");
      }
      isCallers_ = settings.callback != nullptr;
    }
    most_ = std::max(settings.threshold, settings.lastUsed);
    isOn_ = true;
  }

  void Terminate() {
    std::lock_guard lock(mutex_);
    isOn_ = false;
    ReadBackFromCallback();
  }

  ClassData* Open(ClassData* ticket) {
    std::uint32_t const index = GetIndex(ticket);
    Page& page = pages_[index];
    if (page.uses.fetch_add(1, std::memory_order_acquire) < 0) AwaitStores(page, index);
    page.wasUsed.store(true, std::memory_order_relaxed);
    return page.stores->Get(GetSlot(ticket));
  }

  void Close(ClassData* ticket) noexcept {
    std::uint32_t const index = GetIndex(ticket);
    Page& page = pages_[index];
    if (page.uses.fetch_sub(1) > 1) return;
    // Only now: another thread may have ended the last store while this one had the page open.
    if (page.alive == 0 && !page.takesMore) {
      Drop(index);
    } else if (count_.load(std::memory_order_relaxed) > most_.load(std::memory_order_relaxed)) {
      MakeRoom();
    }
  }

  ClassData* Make(Object* object) {
    std::uint32_t const index = OpenNursery();
    Page& page = pages_[index];
    std::uint8_t const slot = page.made;
    ClassData* const ticket = MakeTicket(index, slot);
    void* const memory = page.stores->Get(slot);
    if (++page.made == page.capacity) {
      GetNursery().page = kNone;  // once it is full, the page may go, and its number serve another thread
      page.takesMore = false;
    }
    if (page.isCallers) page.place = reinterpret_cast<std::uint64_t>(object);
    try {
      auto* const store = new (memory) ClassData(object);
      store->flags_ |= ClassData::kMayLeave | slot << kSlotBit;
    } catch (...) {
      std::memset(memory, 0, sizeof(ClassData));
      Close(ticket);
      throw;
    }
    ++page.alive;
    Close(ticket);
    return ticket;
  }

  void Delete(ClassData* store) noexcept {
    std::uint32_t const slot = store->flags_ >> kSlotBit;
    auto* const stores =
        reinterpret_cast<Stores*>(reinterpret_cast<char*>(store - slot) - offsetof(Stores, memory));
    ClassData* const ticket = MakeTicket(stores->page, slot);
    store->~ClassData();
    std::memset(static_cast<void*>(store), 0, sizeof(ClassData));
    --pages_[stores->page].alive;
    Close(ticket);
  }

  void Abandon(ClassData* ticket) noexcept {
    std::lock_guard lock(mutex_);
    Page& page = pages_[GetIndex(ticket)];
    if (page.isCallers) page.place = 0;  // the next object at that address has the same key
  }

 private:
  static constexpr int kSlotBit = 16;
  static constexpr int kTicketBits = 7;  // the lowest, which no address has, and the slot

  /// The page that a thread puts new stores into.
  struct Nursery {
    std::uint32_t page = kNone;
    ~Nursery() {
      if (page != kNone) Get().Retire(std::exchange(page, kNone));
    }
  };

  static ClassData* MakeTicket(std::uint64_t index, std::uint64_t slot) {
    return reinterpret_cast<ClassData*>(index << kTicketBits | slot << 1 | 1);
  }
  static std::uint32_t GetIndex(ClassData* ticket) {
    return static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(ticket) >> kTicketBits);
  }
  static std::size_t GetSlot(ClassData* ticket) { return reinterpret_cast<std::uintptr_t>(ticket) >> 1 & 63; }

  // --- Pages for new stores ---

  static Nursery& GetNursery() {
    thread_local Nursery nursery;
    return nursery;
  }

  std::uint32_t OpenNursery() {
    std::uint32_t& index = GetNursery().page;
    if (index != kNone && pages_[index].isCallers == isCallers_) {
      try {
        Open(MakeTicket(index, 0));
        return index;
      } catch (Exception const&) {
        // The stores there can't be read. That is no matter of the next one.
      }
    }
    if (index != kNone) Retire(std::exchange(index, kNone));
    index = AddPage();
    Open(MakeTicket(index, 0));
    return index;
  }

  std::uint32_t AddPage() {
    std::lock_guard lock(mutex_);
    std::uint8_t const capacity = isCallers_ ? 1 : kPageSize;
    AllocatedBlock stores = MakeStores(capacity);
    bool const isReused = firstFree_ != kNone;
    std::uint32_t const index = isReused ? firstFree_ : pages_.Add();
    Page& page = pages_[index];
    if (isReused) firstFree_ = page.next;
    page.made = 0;
    page.capacity = capacity;
    page.isCallers = isCallers_;
    page.takesMore = true;
    page.place = page.hash = 0;
    Enter(index, std::move(stores));
    page.uses.store(0, std::memory_order_release);
    return index;
  }

  /// No more stores come to a page.
  void Retire(std::uint32_t index) {
    pages_[index].takesMore = false;
    if (pages_[index].alive == 0) Drop(index);
  }

  static AllocatedBlock MakeStores(std::size_t capacity) {
    AllocatedBlock stores = AllocateBlock(Stores::CountBytes(capacity));
    if (!stores) throw std::bad_alloc();
    std::memset(stores.get(), 0, Stores::CountBytes(capacity));
    return stores;
  }

  // --- The ring of pages in memory, oldest first ---

  void Enter(std::uint32_t index, AllocatedBlock stores) {
    Page& page = pages_[index];
    page.stores = reinterpret_cast<Stores*>(stores.release());
    page.stores->page = index;
    if (hand_ == kNone) {
      hand_ = page.next = page.previous = index;
    } else {
      page.next = hand_;
      page.previous = pages_[hand_].previous;
      pages_[page.previous].next = pages_[hand_].previous = index;
    }
    count_ += page.capacity;
    ++inMemory_;
  }

  void Leave(std::uint32_t index) {
    Page& page = pages_[index];
    Allocator::deallocate(page.stores);
    page.stores = nullptr;
    pages_[page.previous].next = page.next;
    pages_[page.next].previous = page.previous;
    if (hand_ == index) hand_ = page.next == index ? kNone : page.next;
    count_ -= page.capacity;
    --inMemory_;
  }

  /// Gives up a page whose stores are all gone.
  void Drop(std::uint32_t index) noexcept {
    std::lock_guard lock(mutex_);
    Page& page = pages_[index];
    std::int32_t unused = 0;
    if (!page.uses.compare_exchange_strong(unused, -kAway, std::memory_order_acquire)) return;
    if (page.alive > 0 || page.takesMore) {
      page.uses.fetch_add(kAway, std::memory_order_release);
    } else {
      Forget(index);
    }
  }

  void Forget(std::uint32_t index) {
    Leave(index);
    Page& page = pages_[index];
    if (!page.isCallers && page.place) file_->Free(page.place);
    page.next = std::exchange(firstFree_, index);
  }

  void MakeRoom() noexcept {
    std::unique_lock lock(mutex_, std::try_to_lock);
    if (!lock || !IsOn()) return;  // whoever has the lock makes room
    // Pages that are in use don't hold up an access for long: the next one goes on with the search.
    constexpr std::size_t kMostTurns = 64;
    for (std::size_t turns = std::min(2 * inMemory_, kMostTurns); turns > 0 && count_ > most_; --turns) {
      std::uint32_t const index = std::exchange(hand_, pages_[hand_].next);
      Page& page = pages_[index];
      if (page.wasUsed.exchange(false, std::memory_order_relaxed)) continue;
      std::int32_t unused = 0;
      if (!page.uses.compare_exchange_strong(unused, -kAway, std::memory_order_acquire)) continue;
      if (page.alive == 0 && !page.takesMore) {
        Forget(index);
      } else if (page.alive == 0 || !SendAway(index)) {  // an empty page is about to get its first store
        page.uses.fetch_add(kAway, std::memory_order_release);
      }
    }
  }

  // --- Away and back. Nobody else uses the page meanwhile. ---

  /// Documents lead to everything, and options are read at every turn.
  static bool MayBeKept(ClassData& store) {
    ClassDescriptorImpl* const objectClass =
        store.flags_ & ClassData::kBound ? ClassDescriptorImpl::FromValue(store.class_) : nullptr;
    if (!objectClass) return true;
    return !objectClass->IsDocumentBase() && objectClass->GetName() != u"Configuration" &&
           !store.GetIdTable();
  }

  /// Answers false when the page has to stay.
  bool SendAway(std::uint32_t index) noexcept {
    Page& page = pages_[index];
    if (page.isCallers && (!callback_ || !MayBeKept(*page.stores->Get(0)))) return false;
    bool const isMoved = image_.Fill([&] {
      std::uint64_t slots = 0;
      for (std::uint32_t slot = 0; slot < page.made; ++slot) {
        ClassData* const store = page.stores->Get(slot);
        if (!store->object_) continue;
        slots |= std::uint64_t{1} << slot;
        store->MoveTo(image_);
      }
      image_.Push(&slots, sizeof slots);
    });
    if (!isMoved) return false;
    Leave(index);
    page.size = static_cast<std::uint32_t>(image_.GetBytes().size());
    std::uint64_t const hash = Hash(image_.GetBytes());
    if (hash == page.hash && !page.isCallers) return true;
    bool const isWritten = page.isCallers ? WriteToCallback(page.place) : WriteToFile(page.place);
    page.hash = isWritten ? hash : 0;
    if (!isWritten) page.kept = image_.Release();
    return true;
  }

  /// Reads all that a program still holds, which it needs no longer keep then.
  void ReadBackFromCallback() {
    for (std::uint32_t index = 0; index < pages_.GetCount(); ++index) {
      Page& page = pages_[index];
      if (!page.isCallers || page.uses >= 0 || page.alive == 0) continue;
      try {
        BringBack(index);
      } catch (...) {
        if (!page.kept) page.place = 0;  // lost: whoever uses the object hears of it
      }
    }
    callback_ = nullptr;
  }

  /// Has a page in memory that this thread has opened.
  void AwaitStores(Page& page, std::uint32_t index) {
    std::lock_guard lock(mutex_);
    if (page.uses.load(std::memory_order_acquire) >= 0) return;  // another thread brought it back
    try {
      BringBack(index);
    } catch (...) {
      page.uses.fetch_sub(1, std::memory_order_relaxed);
      throw;
    }
  }

  void BringBack(std::uint32_t index) {
    Page& page = pages_[index];
    bool isRead = false;
    try {
      AllocatedBlock stores = MakeStores(page.capacity);
      Read(page);
      isRead = true;
      std::uint64_t slots;
      image_.Pop(&slots, sizeof slots);
      for (std::uint32_t slot = page.made; slot-- > 0;) {
        auto* const store = reinterpret_cast<Stores*>(stores.get())->Get(slot);
        if (slots >> slot & 1) store->MoveFrom(image_);
      }
      Enter(index, std::move(stores));
    } catch (...) {
      // A program has let go of what it gave back.
      if (isRead && page.isCallers && !page.kept) page.kept = image_.Release();
      throw;
    }
    Allocator::deallocate(std::exchange(page.kept, nullptr));
    page.uses.fetch_add(kAway, std::memory_order_release);
  }

  void Read(Page const& page) {
    if (!image_.Resize(page.size)) throw std::bad_alloc();
    if (page.kept) {
      std::memcpy(image_.GetBytes().data(), page.kept, page.size);
    } else if (page.isCallers) {
      ReadFromCallback(page.place);
    } else if (!file_->Read(page.place, image_.GetBytes()) || Hash(image_.GetBytes()) != page.hash) {
      throw Exception(kStoreFailure, "Unable to find deserialisation stream.");
    }
  }

  bool WriteToFile(std::uint64_t& place) {
    SpillFile::Place const written = file_->Write(image_.GetBytes());
    file_->Free(std::exchange(place, written));
    return written != 0;
  }

  bool WriteToCallback(std::uint64_t object) noexcept {
    try {
      String const key = MakeKey(object);
      Stream* stream = nullptr;
      if (callback_->BeginSerialise(key, stream).HasError() || !stream) return false;
      int const size = static_cast<int>(image_.GetBytes().size());
      bool const isWritten = stream->Write(image_.GetBytes().data(), size, 1, 0) > 0;
      Result const status = isWritten ? Result() : Result(kStoreFailure);
      return !callback_->EndSerialise(key, stream, status).HasError() && isWritten;
    } catch (...) {
      return false;
    }
  }

  void ReadFromCallback(std::uint64_t object) {
    if (object == 0) throw Exception(kStoreFailure, "Unable to find deserialisation stream.");
    String const key = MakeKey(object);
    Stream* stream = nullptr;
    Result result = callback_->BeginDeserialise(key, stream);
    if (result.HasError()) delete stream;
    if (result.HasError() || !stream) throw Exception(kStoreFailure, result.GetMessage());
    int const size = static_cast<int>(image_.GetBytes().size());
    bool const isRead = stream->Read(image_.GetBytes().data(), size, 1, 0) == size;
    result = callback_->EndDeserialise(key, stream, isRead ? Result() : Result(kStoreFailure));
    if (!isRead || result.HasError()) throw Exception(kStoreFailure, result.GetMessage());
  }

  std::mutex mutex_;  // of all below, but for what pages share by atomic numbers
  Pages pages_;
  std::uint32_t hand_ = kNone;  // the page in memory that is looked at next
  std::uint32_t firstFree_ = kNone;
  std::size_t inMemory_ = 0;
  std::atomic<std::size_t> count_ = 0;  // of stores in memory, as many as their pages have room for
  std::atomic<std::size_t> most_ = 0;
  StoreImage image_;
  std::optional<SpillFile> file_;
  SerialisationCallback* callback_ = nullptr;
  std::atomic<bool> isCallers_ = false;
};

/// Never destroyed: objects may go after this library's globals.
union LastingState {
  constexpr LastingState() : state() {}
  ~LastingState() {}
  IdleStores::State state;
};
static constinit LastingState lasting;

IdleStores::State& IdleStores::State::Get() { return lasting.state; }

void IdleStores::Start(Settings const& settings) { State::Get().Start(settings); }
void IdleStores::Stop() { isOn_ = false; }
void IdleStores::Terminate() { State::Get().Terminate(); }
ClassData* IdleStores::Make(Object* object) { return State::Get().Make(object); }
ClassData* IdleStores::Open(ClassData* ticket) { return State::Get().Open(ticket); }
void IdleStores::Close(ClassData* ticket) noexcept { State::Get().Close(ticket); }
void IdleStores::Abandon(ClassData* ticket) noexcept { State::Get().Abandon(ticket); }
void IdleStores::Delete(ClassData* store) noexcept { State::Get().Delete(store); }

}  // namespace orvane_api
