/*
 * Answers questions about the texts and numbers of a node set from an index and a range, each made
 * on first use and then kept. The index holds only a hash and a node for each distinct text, so
 * Find reads texts from the tree again to tell equal hashes apart.
 */
#include "orvane/xpath/internal/compared_set.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "orvane/xpath/internal/value.h"

namespace orvane_xpath {
namespace {

std::size_t Hash(std::string_view text) { return std::hash<std::string_view>()(text); }

}  // namespace

bool ComparedSet::HasText(std::string_view text) { return Find(GetTexts(), text); }

std::size_t ComparedSet::CountTexts() { return GetTexts().size(); }

ComparedSet::Texts const& ComparedSet::GetTexts() {
  if (texts_) return *texts_;
  texts_.emplace();
  TextBuffer buffer;
  for (Node const node : set_.nodes) {
    std::string_view const text = tree_.GetText(node, buffer);
    if (!Find(*texts_, text)) texts_->emplace(Hash(text), node);
  }
  return *texts_;
}

bool ComparedSet::Find(Texts const& texts, std::string_view text) {
  auto const [first, last] = texts.equal_range(Hash(text));
  return std::any_of(first, last,
                     [&](auto const& entry) { return tree_.GetText(entry.second, found_) == text; });
}

double ComparedSet::GetExtreme(bool isLowest) {
  if (!range_) {
    constexpr double kNone = std::numeric_limits<double>::quiet_NaN();
    range_ = {kNone, kNone};
    for (Node const node : set_.nodes) {
      double const number = tree_.GetNumber(node);
      // fmin and fmax pass over a NaN if the other argument is a number: 3, NaN and 7 give 3 and
      // 7.
      range_ = {std::fmin(range_->lowest, number), std::fmax(range_->highest, number)};
    }
  }
  return isLowest ? range_->lowest : range_->highest;
}

}  // namespace orvane_xpath
