#include "orvane/java/internal/activations.h"

#include <algorithm>
#include <deque>
#include <optional>
#include <vector>

#include "orvane/documents/configuration.h"
#include "orvane/java/internal/held_objects.h"

namespace orvane_api {
namespace {

/// `ConfigurationRef`s end in the reverse order of their making, and activations in any order: when one ends,
/// those behind it are made anew. That takes no memory, since it may be because its configuration goes.
class Activations {
 public:
  static Activations& Get() {
    static auto& activations = *new Activations;
    return activations;
  }

  void Add(Configuration* configuration) {
    configurations_.reserve(configurations_.size() + 1);
    references_.emplace_back(configuration);  // refuses wrong options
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
