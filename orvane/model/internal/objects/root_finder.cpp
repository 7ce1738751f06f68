#include "orvane/model/internal/objects/root_finder.h"

#include <algorithm>

#include "orvane/core/internal/long_list.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/generation.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

namespace {

/// How many levels to go up before caching the root pays. Few documents are as deep.
constexpr int kUsualDepth = std::min<int>(16, kLongList);

/// Ends when any object leaves its owner, or is destroyed.
constinit Generation places;

struct KnownRoot {
  Object* object;
  Object* root;  // or an object that was the root and has an owner by now
  Generation::Stamp stamp;
};
thread_local constinit KnownRoot knownRoot = {};

Object* GetOwner(Object* object) { return ObjectAccessGuard(object)->GetOwner(); }

Object* FindDistantRoot(Object* object) {
  Generation::Stamp const stamp = places.Take();
  bool isKnown = knownRoot.stamp == stamp && knownRoot.object != knownRoot.root;
  Object* root = object;
  while (Object* owner = GetOwner(root)) root = isKnown && root == knownRoot.object ? knownRoot.root : owner;
  if (places.Keep(stamp)) knownRoot = {object, root, stamp};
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

void ForgetRoots() { places.End(); }

}  // namespace orvane_api
