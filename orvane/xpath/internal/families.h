#pragma once

#include <cstddef>
#include <utility>

#include "orvane/xpath/internal/answers.h"
#include "orvane/xpath/internal/tree.h"

namespace orvane_xpath {

/// Remembers what expressions and steps, by their indices, find for all children of a node at once.
template <class T>
class Families {
 public:
  explicit Families(Tree const& tree) : tree_(tree) {}

  /// Calls the function unless what it finds is known. The reference is valid until the next call for the
  /// index.
  template <class Find>
  T& Get(unsigned index, Node parent, Find const& find) {
    constexpr std::size_t kMost = 10'000;
    Known& known = known_[index];
    auto const found = known.values.find(parent);
    if (found != known.values.end()) return found->second;
    std::size_t const before = tree_.GetSteps();
    T value = find();
    // Those below one child may ask before the next child does, so what took long stays.
    if (known.isLatestEasy) known.values.erase(known.latest);
    if (known.values.size() >= kMost) known.values.clear();
    known.latest = parent;
    known.isLatestEasy = tree_.GetSteps() - before <= kEasy;
    return known.values.emplace(parent, std::move(value)).first->second;
  }

 private:
  struct Known {
    HashMapOf<Node, T, Node::Hash> values;
    Node latest;
    bool isLatestEasy = false;
  };

  Tree const& tree_;
  HashMapOf<unsigned, Known> known_;
};

}  // namespace orvane_xpath
