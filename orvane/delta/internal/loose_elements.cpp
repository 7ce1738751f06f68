#include "orvane/delta/internal/loose_elements.h"

namespace orvane_api {

LooseElements::~LooseElements() {
  // Some lie below others by now, and go with these.
  std::erase_if(elements_, [](Object* element) { return element->GetOwner() != nullptr; });
  for (Object* element : elements_) delete element;
}

}  // namespace orvane_api
