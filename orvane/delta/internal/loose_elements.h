#pragma once

#include <memory>
#include <vector>

#include "orvane/model/object.h"

namespace orvane_api {

/// Holds all that operations take out of its place, or make, on its way to another one. Operations can mean
/// these elements until all are carried out. Then those go that have no owner.
class LooseElements {
 public:
  LooseElements() = default;
  LooseElements(LooseElements const&) = delete;
  LooseElements& operator=(LooseElements const&) = delete;
  ~LooseElements();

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
  std::vector<Object*> elements_;
};

}  // namespace orvane_api
