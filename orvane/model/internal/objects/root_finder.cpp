#include "orvane/model/internal/objects/root_finder.h"

#include <atomic>
#include <cstdint>

#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

namespace {

/// How far up to go before it pays to remember a root. Few documents are as deep.
constexpr int kUsualDepth = 16;

/// Odd while some thread may remember something. What it remembers holds until the number changes.
std::atomic<std::uint64_t> generation = 0;

/// Marks what a thread remembers of the places of objects. It holds until any object leaves its owner or
/// goes.
class TreeStamp {
 public:
  TreeStamp() = default;
  /// To be taken before the thread looks.
  static TreeStamp Take() {
    TreeStamp stamp;
    stamp.seen_ = generation.load(std::memory_order_relaxed);
    stamp.current_ = stamp.seen_ | 1;
    return stamp;
  }
  /// To be asked when it has looked: false when it must not remember what it found.
  bool Keep() const {
    // Another thread may have changed its own tree meanwhile, and taken the number with it.
    if (seen_ == current_) return generation.load(std::memory_order_relaxed) == current_;
    std::uint64_t expected = seen_;
    return generation.compare_exchange_strong(expected, current_, std::memory_order_relaxed);
  }

  bool operator==(TreeStamp const& other) const { return current_ == other.current_; }

 private:
  std::uint64_t seen_ = 0;
  std::uint64_t current_ = 0;
};

struct KnownRoot {
  Object* object;
  Object* root;  // or an object that was the root and has an owner by now
  TreeStamp stamp;
};
thread_local constinit KnownRoot knownRoot = {};

Object* GetOwner(Object* object) { return ObjectAccessGuard(object)->GetOwner(); }

Object* FindDistantRoot(Object* object) {
  TreeStamp const stamp = TreeStamp::Take();
  bool isKnown = knownRoot.stamp == stamp && knownRoot.object != knownRoot.root;
  Object* root = object;
  while (Object* owner = GetOwner(root)) root = isKnown && root == knownRoot.object ? knownRoot.root : owner;
  if (stamp.Keep()) knownRoot = {object, root, stamp};
  return root;
}

}  // namespace

Object* FindRoot(Object* object) {
  for (int depth = 0; depth < kUsualDepth; ++depth) {
    Object* owner = GetOwner(object);
    if (!owner) return object;
    object = owner;
  }
  return FindDistantRoot(object);
}

void ForgetRoots() {
  std::uint64_t current = generation.load(std::memory_order_relaxed);
  if (current & 1) generation.fetch_add(1, std::memory_order_relaxed);
}

}  // namespace orvane_api
