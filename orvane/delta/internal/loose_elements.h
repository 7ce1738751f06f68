#pragma once

#include <unordered_set>

#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// What operations have taken out of a document, or couldn't put into it. Others can mean these elements
/// until all are carried out. Then those go that have no owner.
class LooseElements {
 public:
  LooseElements() = default;
  LooseElements(LooseElements const&) = delete;
  LooseElements& operator=(LooseElements const&) = delete;
  ~LooseElements();

  void Add(Object* element) { elements_.insert(element); }
  /// Also true for one that has found a place since.
  bool Contains(Object* element) const { return elements_.contains(element); }

  /// Calls the function for all that lies below elements without an owner.
  template <class Function>
  void ForEachBelow(Function function) const {
    for (Object* top : elements_) {
      if (top->GetOwner()) continue;
      ForEachInTree(top, [&](Object* element) {
        if (element != top) function(element);
      });
    }
  }

 private:
  std::unordered_set<Object*> elements_;
};

}  // namespace orvane_api
