#pragma once

#include <cstddef>
#include <utility>

#include "orvane/xpath/internal/tree.h"

namespace orvane_xpath {

// All expressions and steps of a text have indices.

/// What looks at no more nodes than this finds its answer again as fast as that is remembered.
constexpr std::size_t kEasy = 100;

/// How many nodes expressions and steps look at for their answers.
class Efforts {
 public:
  /// One may look at so many before its answers are remembered. With 0, nearly all are.
  explicit Efforts(std::size_t patience) : patience_(patience) {}

  void CountSteps(unsigned index, std::size_t steps) {
    if (steps == 0 || index == 0) return;
    if (index >= efforts_.size()) efforts_.resize(index + 1);
    efforts_[index].steps += steps;
    ++efforts_[index].answers;
  }
  /// Whether it takes so long that its answers are worth remembering.
  bool IsHard(unsigned index) const {
    if (index >= efforts_.size()) return false;
    Effort const& effort = efforts_[index];
    return effort.steps > patience_ && (patience_ == 0 || effort.steps / kEasy >= effort.answers);
  }

 private:
  struct Effort {
    std::size_t steps = 0;
    std::size_t answers = 0;
  };

  std::size_t const patience_;
  VectorOf<Effort> efforts_;  // by index
};

/// Remembers what expressions and steps find for a node, or for all children of one at once.
template <class T>
class Answers {
 public:
  explicit Answers(Tree const& tree) : tree_(tree) {}

  /// Calls the function unless what it finds is known. The reference is valid until the next call for the
  /// index.
  template <class Find>
  T& Get(unsigned index, Node node, Find const& find) {
    constexpr std::size_t kMost = 10'000;
    Known& known = known_[index];
    auto const found = known.values.find(node);
    if (found != known.values.end()) return found->second;
    std::size_t const before = tree_.GetSteps();
    T value = find();
    // Those below one child may ask before the next child does, so what took long stays.
    if (known.isLatestEasy) known.values.erase(known.latest);
    if (known.values.size() >= kMost) known.values.clear();
    known.latest = node;
    known.isLatestEasy = tree_.GetSteps() - before <= kEasy;
    return known.values.emplace(node, std::move(value)).first->second;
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
