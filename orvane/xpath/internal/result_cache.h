#pragma once

#include <cstddef>
#include <utility>

#include "orvane/xpath/internal/tree.h"

namespace orvane_xpath {

// All expressions and steps of a text have indices.

/// A result that takes no more nodes than this is found as fast as a cached one.
constexpr std::size_t kCheap = 100;

/// Counts the nodes that expressions and steps visit for their results.
class Costs {
 public:
  /// One may visit so many nodes before its results are cached. With 0, nearly all results are.
  explicit Costs(std::size_t threshold) : threshold_(threshold) {}

  void CountSteps(unsigned index, std::size_t steps) {
    if (steps == 0 || index == 0) return;
    if (index >= costs_.size()) costs_.resize(index + 1);
    costs_[index].steps += steps;
    ++costs_[index].results;
  }
  /// Whether an expression or a step is so slow that its results are worth caching.
  bool IsHigh(unsigned index) const {
    if (index >= costs_.size()) return false;
    Cost const& cost = costs_[index];
    return cost.steps > threshold_ && (threshold_ == 0 || cost.steps / kCheap >= cost.results);
  }

 private:
  struct Cost {
    std::size_t steps = 0;
    std::size_t results = 0;
  };

  std::size_t const threshold_;
  VectorOf<Cost> costs_;  // by index
};

/// Caches the results of expressions and steps for a node, or for all children of a node at once.
template <class T>
class ResultCache {
 public:
  explicit ResultCache(Tree const& tree) : tree_(tree) {}

  /// Returns the cached result, or else that of `find`. The reference is valid until the next call for the
  /// index.
  template <class Find>
  T& Get(unsigned index, Node node, Find const& find) {
    constexpr std::size_t kMost = 10'000;
    Known& known = known_[index];
    auto const found = known.values.find(node);
    if (found != known.values.end()) return found->second;
    std::size_t const before = tree_.GetSteps();
    T value = find();
    // A cheap result makes room for the next one. Others stay: more nodes may ask for them after this one.
    if (known.isLatestCheap) known.values.erase(known.latest);
    if (known.values.size() >= kMost) known.values.clear();
    known.latest = node;
    known.isLatestCheap = tree_.GetSteps() - before <= kCheap;
    return known.values.emplace(node, std::move(value)).first->second;
  }

 private:
  struct Known {
    HashMapOf<Node, T, Node::Hash> values;
    Node latest;
    bool isLatestCheap = false;
  };

  Tree const& tree_;
  HashMapOf<unsigned, Known> known_;
};

}  // namespace orvane_xpath
