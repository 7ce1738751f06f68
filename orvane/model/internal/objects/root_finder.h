#pragma once

#include <cstdint>

namespace orvane_api {

class Object;

/// Marks what a thread remembers of the places of objects. It holds until any object leaves its owner or
/// goes; objects that are added behind others don't matter.
class TreeStamp {
 public:
  TreeStamp() = default;
  /// To be taken before the thread looks.
  static TreeStamp Take();
  /// To be asked when it has looked: false when it must not remember what it found.
  bool Keep() const;

  bool operator==(TreeStamp const& other) const { return current_ == other.current_; }

 private:
  std::uint64_t seen_ = 0;
  std::uint64_t current_ = 0;
};

/// The outermost owner, the object itself when it has none. The cost doesn't grow with the depth of the tree
/// as long as the thread asks for objects near to each other.
Object* FindRoot(Object* object);

/// Must be called before an object leaves its owner or goes.
void ForgetRoots();

}  // namespace orvane_api
