#pragma once

#include <optional>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "orvane/xpath/internal/node.h"
#include "orvane/xpath/internal/tree.h"

namespace orvane_xpath {

/// A set of nodes with an index of their texts, made for the first comparison. The texts stay in the tree.
class ComparedSet {
 public:
  ComparedSet(Tree& tree, NodeSet set) : tree_(tree), set_(std::move(set)) {}

  NodeSet const& GetSet() const { return set_; }
  bool HasText(std::string_view text);
  std::size_t CountTexts();
  /// The lowest or the highest number among the texts, not a number when none is one.
  double GetExtreme(bool isLowest);

 private:
  using Texts = std::unordered_multimap<
      std::size_t, Node, std::hash<std::size_t>, std::equal_to<>,
      orvane_api::StandardAllocator<std::pair<std::size_t const, Node>>>;  // one node for each text, by its
                                                                           // hash
  struct Range {
    double lowest, highest;
  };

  Texts const& GetTexts();
  bool Find(Texts const& texts, std::string_view text);

  Tree& tree_;
  NodeSet set_;
  std::optional<Texts> texts_;
  std::optional<Range> range_;
  TextBuffer found_;
};

}  // namespace orvane_xpath
