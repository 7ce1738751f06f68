#pragma once

namespace orvane_api {

class Object;

/// The outermost owner, the object itself when it has none. The cost doesn't grow with the depth of the tree
/// as long as the thread asks for objects near to each other.
Object* FindRoot(Object* object);

/// Clears the cache of `FindRoot`. A store calls it when its object leaves an owner, or is destroyed.
void ForgetRoots();

}  // namespace orvane_api
