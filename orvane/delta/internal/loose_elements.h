#pragma once

#include <algorithm>
#include <memory>

#include "orvane/core/containers.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// Holds the elements that operations detach or make, until they are attached. Operations can refer to them
/// until all are carried out. The destructor deletes those that have no owner.
class LooseElements {
 public:
  LooseElements() = default;
  LooseElements(LooseElements const&) = delete;
  LooseElements& operator=(LooseElements const&) = delete;
  ~LooseElements() {
    // Elements that have an owner by now belong to it.
    std::erase_if(elements_, [](Object* element) { return element->GetOwner() != nullptr; });
    std::sort(elements_.begin(), elements_.end());
    elements_.erase(std::unique(elements_.begin(), elements_.end()), elements_.end());
    for (Object* element : elements_) delete element;
  }

  void TakeOut(Object* element) {
    if (!element->GetOwner()) return;
    elements_.push_back(element);
    element->SetOwner(nullptr);
  }
  Object* Take(std::unique_ptr<Object> made) {
    elements_.push_back(made.get());
    return made.release();
  }

 private:
  VectorOf<Object*> elements_;
};

}  // namespace orvane_api
