#include "orvane/java/internal/activations.h"

#include <algorithm>
#include <deque>
#include <optional>
#include <vector>

#include "orvane/documents/configuration.h"
#include "orvane/java/internal/held_objects.h"

namespace orvane_api {
namespace {

/// `ConfigurationRef`s must end in reverse order, but activations end in any order. So when one ends, the
/// later ones are made anew. This never allocates, since it also happens when a configuration is deleted.
class Activations {
 public:
  static Activations& Get() {
    static auto& activations = *new Activations;
    return activations;
  }

  void Add(Configuration* configuration) {
    configurations_.reserve(configurations_.size() + 1);
    references_.emplace_back(configuration);  // throws for wrong options
    configurations_.push_back(configuration);
  }

  bool Remove(Object* configuration) {
    auto const last = std::find(configurations_.rbegin(), configurations_.rend(), configuration);
    if (last == configurations_.rend()) return false;
    std::size_t const index = configurations_.rend() - last - 1;
    for (std::size_t i = references_.size(); i-- > index;) references_[i].reset();
    configurations_.erase(configurations_.begin() + index);
    references_.pop_back();
    for (std::size_t i = index; i < configurations_.size(); ++i) references_[i].emplace(configurations_[i]);
    return true;
  }

 private:
  std::vector<Configuration*> configurations_;
  std::deque<std::optional<ConfigurationRef>> references_;
};

}  // namespace

void Activate(Configuration* configuration) {
  Activations::Get().Add(configuration);
  HeldObjects::Get().Hold(configuration);
}

bool Deactivate(Configuration* configuration) {
  if (!Activations::Get().Remove(configuration)) return false;
  HeldObjects::Get().Release(configuration);
  return true;
}

void EndActivations(Object* object) {
  while (Activations::Get().Remove(object)) {
  }
}

}  // namespace orvane_api
