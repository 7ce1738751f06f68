#pragma once

namespace orvane_api {

class Configuration;
class Object;

// The configurations that Java has activated. The latest activation that hasn't ended is the active one. Each
// keeps its configuration alive, as a peer does. All functions need the lock.

void Activate(Configuration* configuration);
/// Ends the latest activation of a configuration; false when there is none.
bool Deactivate(Configuration* configuration);
/// Ends all activations of an object that is about to be deleted.
void EndActivations(Object* object);

}  // namespace orvane_api
