#pragma once

namespace orvane_api {

class Configuration;
class Object;

// The configurations that Java has made active. The one that was activated last, of those that are left, is
// the active one. Each activation holds its configuration as a peer does. To be called with the lock held.

void Activate(Configuration* configuration);
/// Ends the latest activation of a configuration; false when there is none.
bool Deactivate(Configuration* configuration);
/// Ends all activations of an object that is about to go.
void EndActivations(Object* object);

}  // namespace orvane_api
