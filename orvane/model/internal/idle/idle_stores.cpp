#include "orvane/model/internal/idle/idle_stores.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstring>
#include <mutex>
#include <new>
#include <optional>
#include <random>
#include <utility>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/model/internal/encoding/store_image.h"
#include "orvane/model/internal/idle/program_store.h"
#include "orvane/model/internal/idle/spill_file.h"
#include "orvane/model/internal/idle/store_form.h"
#include "orvane/model/internal/idle/store_pages.h"

namespace orvane_api {
namespace {

/// Uses a secret of the process, so that nobody can write a document whose pages have equal hashes.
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

}  // namespace

class IdleStores::State {
 public:
  static State& Get();

  void Start(Settings const& settings) {
    std::lock_guard lock(mutex_);
    if (!IsOn()) {
      if (program_.GetCallback() != settings.callback) ReadBackFromProgram();
      program_.SetCallback(settings.callback);
      if (!settings.callback && !file_) file_.emplace(settings.folder);
      keeper_ = settings.callback ? static_cast<StoreKeeper*>(&program_) : &*file_;
    }
    most_ = std::max(settings.threshold, settings.lastUsed);
    isOn_ = true;
  }

  void Terminate() {
    std::lock_guard lock(mutex_);
    isOn_ = false;
    ReadBackFromProgram();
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
    // Checked only now: another thread may have deleted the last store while this one had the page open.
    if (page.IsOver()) {
      Drop(index);
    } else if (pages_.CountStoresInMemory() > most_.load(std::memory_order_relaxed)) {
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
      GetNursery().page = kNoPage;  // a full page may be removed, and another thread get its index
      page.takesMore = false;
    }
    if (page.keeper == &program_) page.place = ProgramStore::GetPlace(object);
    try {
      StoreForm::Make(memory, object, slot);
    } catch (...) {
      std::memset(memory, 0, StoreForm::kSize);
      Close(ticket);
      throw;
    }
    ++page.alive;
    Close(ticket);
    return ticket;
  }

  void Delete(ClassData* store) noexcept {
    std::uint32_t const slot = StoreForm::GetSlot(*store);
    std::uint32_t const index = PageStores::Of(store, slot).page;
    StoreForm::End(*store);
    --pages_[index].alive;
    Close(MakeTicket(index, slot));
  }

  void Abandon(ClassData* ticket) noexcept {
    if (!IsTicket(ticket)) return;
    std::lock_guard lock(mutex_);
    Page& page = pages_[GetIndex(ticket)];
    if (page.keeper == &program_) page.place = 0;  // a new object at the same address will have the same key
  }

 private:
  static constexpr std::uint32_t kNoPage = UINT32_MAX;
  static constexpr int kTicketBits = 7;  // one that is 0 in every address, and six for the slot

  /// The page that a thread puts new stores into.
  struct Nursery {
    std::uint32_t page = kNoPage;
    ~Nursery() {
      if (page != kNoPage) Get().Retire(std::exchange(page, kNoPage));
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
    if (index != kNoPage && pages_[index].keeper == keeper_) {
      try {
        Open(MakeTicket(index, 0));
        return index;
      } catch (Exception const&) {
        // The page can't be read back. The new store goes to another page.
      }
    }
    if (index != kNoPage) Retire(std::exchange(index, kNoPage));
    index = AddPage();
    Open(MakeTicket(index, 0));
    return index;
  }

  std::uint32_t AddPage() {
    std::lock_guard lock(mutex_);
    StoreKeeper* const keeper = keeper_;
    // A program keeps a record for each object, so each has a page of its own.
    std::uint32_t const index = pages_.Add(keeper == &program_ ? 1 : PageStores::kMost);
    Page& page = pages_[index];
    page.keeper = keeper;
    page.takesMore = true;
    page.uses.store(0, std::memory_order_release);
    return index;
  }

  /// Notes that a page gets no more stores.
  void Retire(std::uint32_t index) {
    pages_[index].takesMore = false;
    if (pages_[index].alive == 0) Drop(index);
  }

  /// Removes a page whose stores are all deleted, unless it is in use again.
  void Drop(std::uint32_t index) noexcept {
    std::lock_guard lock(mutex_);
    if (!pages_[index].Seize()) return;
    pages_[index].IsOver() ? Forget(index) : pages_[index].Return();
  }

  void Forget(std::uint32_t index) {
    pages_[index].keeper->Free(pages_[index].place);
    pages_.Remove(index);
  }

  // --- Choosing the pages that leave ---

  void MakeRoom() noexcept {
    std::unique_lock lock(mutex_, std::try_to_lock);
    if (!lock) return;  // another thread works on the pages; a later call makes room
    // Limits the search when many pages are in use, so that no access takes long: the next one continues it.
    constexpr std::uint32_t kMostTurns = 64;
    SendIdleAway(most_, kMostTurns);
  }

  /// Moves the least recently used pages out of memory until at most `most` stores are left there. Returns
  /// whether any page left.
  bool SendIdleAway(std::size_t most, std::uint32_t mostTurns) noexcept {
    if (!IsOn()) return false;
    std::uint32_t const before = pages_.CountInMemory();
    for (std::uint32_t turns = std::min(2 * before, mostTurns);
         turns > 0 && pages_.CountStoresInMemory() > most; --turns) {
      std::uint32_t const index = pages_.GetNext();
      Page& page = pages_[index];
      if (page.wasUsed.exchange(false, std::memory_order_relaxed) || !page.Seize()) continue;
      if (page.IsOver()) {
        Forget(index);
      } else if (page.alive == 0 || !SendAway(index)) {  // an empty page is about to get its first store
        page.Return();
      }
    }
    return pages_.CountInMemory() < before;
  }

  // --- Moving a page out and back, while nothing else uses it ---

  /// Returns false when the page has to stay.
  bool SendAway(std::uint32_t index) noexcept {
    Page& page = pages_[index];
    bool const isForProgram = page.keeper == &program_;
    if (isForProgram && (!program_.GetCallback() || !StoreForm::MayBeKept(*page.stores->Get(0))))
      return false;
    bool const isMoved = image_.Fill([&] {
      std::uint64_t const slots = MoveToImage(*page.stores, page.made);
      image_.Push(&slots, sizeof slots);
    });
    if (!isMoved) return false;
    pages_.Leave(index);
    page.size = static_cast<std::uint32_t>(image_.GetBytes().size());
    std::uint64_t const hash = Hash(image_.GetBytes());
    if (hash == page.hash) return true;
    bool const isWritten = page.keeper->Write(page.place, image_.GetBytes());
    page.hash = isWritten ? hash : 0;
    if (!isWritten) page.kept = image_.Release();
    return true;
  }

  /// Returns a bit for each slot, which is set if there is a store.
  std::uint64_t MoveToImage(PageStores& stores, std::uint32_t count) {
    std::uint64_t slots = 0;
    for (std::uint32_t slot = 0; slot < count; ++slot) {
      ClassData* const store = stores.Get(slot);
      if (!StoreForm::IsThere(*store)) continue;
      slots |= std::uint64_t{1} << slot;
      StoreForm::MoveTo(image_, *store);
    }
    return slots;
  }

  /// Brings back a page that this thread has opened, unless another thread has just done so.
  void AwaitStores(Page& page, std::uint32_t index) {
    std::lock_guard lock(mutex_);
    if (page.uses.load(std::memory_order_acquire) >= 0) return;  // another thread brought it back
    try {
      BringBackAtAnyCost(index);
    } catch (...) {
      page.uses.fetch_sub(1, std::memory_order_relaxed);
      throw;
    }
  }

  /// When there is no memory left, other pages leave.
  void BringBackAtAnyCost(std::uint32_t index) {
    while (true) {
      try {
        return BringBack(index);
      } catch (std::bad_alloc const&) {
        if (!SendIdleAway(0, UINT32_MAX)) throw;
      }
    }
  }

  /// Throws `Exception` 527, or `std::bad_alloc`, which leaves the page as it was.
  void BringBack(std::uint32_t index) {
    Page& page = pages_[index];
    AllocatedBlock block = PageStores::Make(page.capacity);
    Read(page);
    auto& stores = *reinterpret_cast<PageStores*>(block.get());
    std::uint64_t slots;
    image_.Pop(&slots, sizeof slots);
    try {
      for (std::uint32_t slot = page.made; slot-- > 0;) {
        if (slots >> slot & 1) StoreForm::MoveFrom(image_, *stores.Get(slot));
      }
    } catch (std::bad_alloc const&) {
      MoveToImage(stores, page.made);  // what came back so far
      image_.Push(&slots, sizeof slots);
      if (!page.kept && page.hash == 0) page.kept = image_.Release();
      throw;
    }
    pages_.Enter(index, std::move(block));
    Allocator::deallocate(std::exchange(page.kept, nullptr));
    page.Return();
  }

  void Read(Page& page) {
    if (!image_.Resize(page.size)) throw std::bad_alloc();
    if (page.kept) {
      std::memcpy(image_.GetBytes().data(), page.kept, page.size);
      return;
    }
    bool const staysThere = page.keeper->Read(page.place, image_.GetBytes());
    bool const isTheSame = Hash(image_.GetBytes()) == page.hash;
    if (!staysThere) page.hash = 0;
    if (!isTheSame) throw Exception(kStoreFailure, "Unable to find deserialisation stream.");
  }

  /// Reads back all stores that the program still keeps, so that it can delete its records.
  void ReadBackFromProgram() {
    for (std::uint32_t index = 0; index < pages_.GetCount(); ++index) {
      Page& page = pages_[index];
      if (page.keeper != &program_ || page.uses >= 0 || page.alive == 0) continue;
      try {
        BringBack(index);
      } catch (...) {
        if (!page.kept) page.place = 0;  // lost: `Open` throws from now on
      }
    }
    program_.SetCallback(nullptr);
  }

  std::mutex mutex_;  // for all below except the atomic members of pages
  StorePages pages_;
  std::atomic<std::size_t> most_ = 0;
  StoreImage image_;
  std::optional<SpillFile> file_;
  ProgramStore program_;
  std::atomic<StoreKeeper*> keeper_ = nullptr;  // of new pages
};

/// Never destroyed: objects may outlive this library's globals.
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
ClassData* IdleStores::Open(ClassData* ticket) {
  if (IsAbandoned(ticket)) throw Exception(kStoreFailure, "The object is gone.");
  return State::Get().Open(ticket);
}
void IdleStores::Close(ClassData* ticket) noexcept { State::Get().Close(ticket); }
ClassData* IdleStores::Abandon(ClassData* ticket) noexcept {
  if (IsAbandoned(ticket)) return ticket;
  State::Get().Abandon(ticket);
  hasAbandoned_ = true;
  return GetAbandonedTicket();
}
void IdleStores::Delete(ClassData* store) noexcept { State::Get().Delete(store); }

}  // namespace orvane_api
