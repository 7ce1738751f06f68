#include "orvane/delta/internal/loose_elements.h"

#include <algorithm>

namespace orvane_api {

LooseElements::~LooseElements() {
  std::ranges::sort(elements_);
  elements_.erase(std::unique(elements_.begin(), elements_.end()), elements_.end());
  // Some lie below others by now, and go with these.
  std::erase_if(elements_, [](Object* element) { return element->GetOwner() != nullptr; });
  for (Object* element : elements_) delete element;
}

}  // namespace orvane_api
