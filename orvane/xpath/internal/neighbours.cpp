/*
 * Answers steps along the following and preceding axes, siblings included, from lists that many
 * starting nodes share, so that the axis needn't be walked for each. A list holds what a step
 * finds in a family: the children of one parent for sibling axes, the whole document for the
 * others. Binary searches cut out the part on the axis of one node, and predicates then narrow it.
 * Comparisons with neighbours go further and keep just two bounds for each text. The lists must
 * stay ordered by where nodes begin, or the searches fail.
 */
#include "orvane/xpath/internal/neighbours.h"

#include <algorithm>

#include "orvane/xpath/internal/evaluation.h"

namespace orvane_xpath {
namespace {

bool IsToSiblings(Axis axis) { return axis == Axis::kFollowingSibling || axis == Axis::kPrecedingSibling; }
bool IsForwards(Axis axis) { return axis == Axis::kFollowingSibling || axis == Axis::kFollowing; }
bool IsBackwards(Axis axis) { return axis == Axis::kPrecedingSibling || axis == Axis::kPreceding; }

constexpr auto kFirst = [](auto const& neighbour) { return neighbour.extent.first; };

}  // namespace

// --- Parts ---

std::size_t SomeNeighbours::GetSize() const {
  std::size_t size = 0;
  for (auto const& piece : pieces) size += piece.size();
  return size;
}

bool SomeNeighbours::VisitAll(Visit visit) const {
  return std::ranges::all_of(pieces, [&](auto const& piece) {
    return std::ranges::all_of(piece, [&](Neighbour const& neighbour) { return visit(neighbour.node); });
  });
}

void SomeNeighbours::Select(Positions const& positions, bool countsBackwards) {
  // The indices run through all pieces as if joined. With pieces of 3 and 4 nodes, the range 2 to
  // 5 keeps the last node of the first piece, then becomes 0 to 2 for the second. As `first` never
  // exceeds `end`, no subtraction wraps around.
  auto [first, end] = positions.Locate(GetSize(), countsBackwards);
  for (auto& piece : pieces) {
    std::size_t const size = piece.size(), start = std::min(first, size);
    piece = piece.subspan(start, std::min(end, size) - start);
    first -= start;
    end -= std::min(end, size);
  }
}

void SomeNeighbours::Intersect(Neighbours const& others) {
  // A piece is an unbroken stretch of its list, and `others` is filtered from that list, so what
  // lies between the starts of its two outer nodes is just what remains of it. Empty pieces have
  // no outer nodes to ask for.
  for (auto& piece : pieces) {
    if (piece.empty()) continue;
    auto const first = std::ranges::lower_bound(others, kFirst(piece.front()), {}, kFirst);
    piece = {first, std::ranges::upper_bound(first, others.end(), kFirst(piece.back()), {}, kFirst)};
  }
}

// --- Neighbours ---

Extent Evaluation::GetExtent(Axis axis, Node node) {
  if (!IsToSiblings(axis)) return tree_.GetExtent(node);
  // Siblings don't contain each other, so one place serves as both ends.
  std::uint64_t const place = tree_.GetPlace(node);
  return {place, place};
}

Node Evaluation::GetFamily(Axis axis, Node node) const {
  if (!IsToSiblings(axis)) return tree_.GetDocument();
  // Attributes have no siblings; the null node tells callers that nothing can be found.
  return node.GetKind() == Node::kAttribute ? Node() : tree_.GetParent(node);
}

VectorOf<Neighbours> Evaluation::FindNeighbours(Step const& step, Node family) {
  VectorOf<Neighbours> found(1);
  Walker walker(tree_, GetScope(step.test));
  walker.Enter(family);
  while (Node const node = walker.Next()) {
    if (tree_.Passes(node, step)) found[0].push_back({node, GetExtent(step.axis, node)});
    // Sibling axes stay among the children of the family; the others need all levels.
    if (!IsToSiblings(step.axis)) walker.Enter(node);
  }
  for (Expression const& predicate : step.predicates) {
    // Ranges of positions depend on the starting node and get no list here. Other predicates add
    // one list each, up to the first that needs a position in some other way.
    if (predicate.positions) continue;
    if (predicate.needs == Needs::kPlace) break;
    Neighbours passing;
    std::ranges::copy_if(found.back(), std::back_inserter(passing),
                         [&](Neighbour const& each) { return Passes(predicate, {each.node}); });
    found.push_back(std::move(passing));
  }
  return found;
}

SomeNeighbours Evaluation::FindOnAxis(Neighbours const& all, Axis axis, Node from) {
  SomeNeighbours found;
  Extent const own = GetExtent(axis, from);
  if (IsForwards(axis)) {
    // Searching from the end of `from`, not its start, leaves out the nodes inside it.
    found.pieces.emplace_back(std::ranges::upper_bound(all, own.last, {}, kFirst), all.end());
    return found;
  }
  auto end = std::ranges::lower_bound(all, own.first, {}, kFirst);
  // The nodes above `from` begin before it, too, but aren't on the axis.
  Node above = IsToSiblings(axis) ? Node() : tree_.GetParent(from);
  // Going upwards, each ancestor in the list splits what is left before `end`, so the pieces
  // arrive last first and are reversed below. An ancestor that failed the step isn't in the list,
  // and the search then meets another node or the end.
  for (; above; above = tree_.GetParent(above)) {
    auto const place = std::ranges::lower_bound(all.begin(), end, GetExtent(axis, above).first, {}, kFirst);
    if (place == end || place->node != above) continue;
    found.pieces.emplace_back(place + 1, end);
    end = place;
  }
  found.pieces.emplace_back(all.begin(), end);
  std::ranges::reverse(found.pieces);
  return found;
}

std::optional<SomeNeighbours> Evaluation::FindNeighbours(Step const& step, Node from,
                                                         std::span<Expression const>& predicates) {
  bool const isBackwards = IsBackwards(step.axis);
  // Without a value the caller has to take the step itself, and `predicates` is unchanged.
  // Otherwise it is left with those still to be applied. The result consists of views into the
  // remembered lists and must not outlive them.
  if (!(IsForwards(step.axis) || isBackwards) || !costs_.IsHigh(step.index)) return std::nullopt;
  predicates = step.predicates;
  Node const family = GetFamily(step.axis, from);
  if (!family) return SomeNeighbours();
  VectorOf<Neighbours> const& neighbours =
      neighbours_.Get(step.index, family, [&] { return FindNeighbours(step, family); });
  SomeNeighbours found = FindOnAxis(neighbours[0], step.axis, from);
  // `passing` moves on for the same predicates that added a list in the other FindNeighbours, so
  // both loops must sort predicates alike.
  for (auto passing = neighbours.begin(); !predicates.empty(); predicates = predicates.subspan(1)) {
    Expression const& predicate = predicates[0];
    if (predicate.positions) {
      // The pieces are in document order, but backward axes count from the nearest node: of five
      // nodes, position 1 is the one at index 4.
      found.Select(*predicate.positions, isBackwards);
    } else if (predicate.needs != Needs::kPlace) {
      found.Intersect(*++passing);
    } else {
      break;
    }
  }
  return found;
}

// --- Texts of neighbours ---

bool Evaluation::LeadsFromNeighbours(Expression const& expression) const {
  // Index 0 is shared by all expressions that aren't from the text, so it can't serve as a key for
  // remembered texts.
  if (!IsRelativePath(expression) || expression.index == 0 || depth_ == 0 || expression.steps.empty()) {
    return false;
  }
  Step const& first = expression.steps[0];
  bool const isLong = IsToSiblings(first.axis) || costs_.IsHigh(first.index);
  // The other steps must lead to nodes below the neighbour.
  return (IsForwards(first.axis) || IsBackwards(first.axis)) && isLong && !first.countsPositions &&
         std::ranges::all_of(expression.steps.begin() + 1, expression.steps.end(), [](Step const& step) {
           return step.axis == Axis::kChild || step.axis == Axis::kAttribute || IsDescent(step.axis);
         });
}

Evaluation::NeighbourTexts Evaluation::FindNeighbourTexts(Expression const& path, Node family) {
  NeighbourTexts found;
  std::span<Step const> const steps = path.steps;
  VectorOf<Neighbours> const neighbours = FindNeighbours(steps[0], family);
  for (Neighbour const& neighbour : neighbours.back()) {
    Extent const& extent = neighbour.extent;
    TakeSteps(steps.subspan(1), {{&neighbour.node, 1}}, [&](Node node) {
      // Despite their names, `first` keeps the earliest end and `last` the latest start of the
      // neighbours that lead to the text. Extents 5 to 9 and 20 to 22 give 9 and 20.
      Ends& ends = found.try_emplace(std::string(tree_.GetText(node, text_)), Ends{extent.last, extent.first})
                       .first->second;
      ends = {std::min(ends.first, extent.last), std::max(ends.last, extent.first)};
      return true;
    });
  }
  return found;
}

bool Evaluation::EqualsNeighbour(Expression const& nodes, Expression const& path, Context const& context) {
  Axis const axis = path.steps[0].axis;
  Node const family = GetFamily(axis, context.node);
  if (!family) return false;
  // The path must be one that LeadsFromNeighbours accepts, since its first step and its index are
  // used unchecked.
  NeighbourTexts const& texts =
      neighbourTexts_.Get(path.index, family, [&] { return FindNeighbourTexts(path, family); });
  Extent const own = GetExtent(axis, context.node);
  bool isFound = false;
  ForEachNode(nodes, context, [&](Node node) {
    auto const ends = texts.find(std::string(tree_.GetText(node, text_)));
    // One bound is enough to know that some neighbour lies on the axis. With the bounds 9 and 20,
    // a node from 10 to 12 has one on either side. A node from 6 to 7 has none before it, as the
    // neighbour from 5 to 9 contains it.
    isFound = ends != texts.end() &&
              (IsForwards(axis) ? ends->second.last > own.last : ends->second.first < own.first);
    return !isFound;
  });
  return isFound;
}

}  // namespace orvane_xpath
