#include <algorithm>
#include <limits>
#include <unordered_set>
#include <utility>

#include "orvane/xpath/internal/evaluation.h"

/// The share of `Evaluation` in paths: their steps, axes and predicates.
namespace orvane_xpath {
namespace {

bool IsReverse(Axis axis) {
  return axis == Axis::kAncestor || axis == Axis::kAncestorOrSelf || axis == Axis::kPreceding ||
         axis == Axis::kPrecedingSibling;
}

bool IsToSiblings(Axis axis) { return axis == Axis::kFollowingSibling || axis == Axis::kPrecedingSibling; }

bool VisitAll(std::span<Node const> nodes, Visit visit) { return std::ranges::all_of(nodes, visit); }

/// The predicates of a step from the first on that counts positions.
std::span<Expression const> GetCountingPredicates(Step const& step) {
  return {std::ranges::find(step.predicates, Needs::kPlace, &Expression::needs), step.predicates.end()};
}

Walker::Scope GetScope(NodeTest const& test) {
  bool const findsTexts = test.kind == NodeTest::kAnyNode || test.kind == NodeTest::kText;
  return findsTexts ? Walker::kElementsAndTexts : Walker::kElements;
}
/// For the siblings of a node, which is among them.
Walker::Scope GetScope(NodeTest const& test, Node node) {
  return node.GetKind() == Node::kText ? Walker::kElementsAndTexts : GetScope(test);
}

}  // namespace

Shape Evaluation::FollowPath(Expression const& path, Context const& context, Visit visit) {
  std::span<Step const> steps = path.steps;
  Node const start = path.isAbsolute ? tree_.GetDocument() : context.node;
  NodeSet set;
  Start from{{&start, 1}};
  if (!path.operands.empty()) {
    // "(...)[1]" needs no more than the first.
    Step const* const all = !steps.empty() && steps[0].axis == Axis::kAll ? &steps[0] : nullptr;
    set.shape = ForEachNode(path.operands[0], context, [&](Node node) {
      if (!all || PassesPredicates(*all, node)) set.nodes.push_back(node);
      return !all || set.nodes.size() < all->limit;
    });
    from = {set.nodes, set.shape};
  }
  return TakeSteps(steps, from, visit);
}

Shape Evaluation::TakeSteps(std::span<Step const> steps, Start from, Visit visit) {
  NodeSet set;
  for (; steps.size() > 1; steps = steps.subspan(1)) {
    NodeSet next;
    next.shape = TakeStep(steps[0], from, [&](Node node) {
      next.nodes.push_back(node);
      return true;
    });
    set = std::move(next);
    from = {set.nodes, set.shape};
  }
  if (!steps.empty()) return TakeStep(steps[0], from, visit);
  VisitAll(from.nodes, visit);
  return from.shape;
}

// --- Steps ---

namespace {

bool IsDescent(Axis axis) { return axis == Axis::kDescendant || axis == Axis::kDescendantOrSelf; }

/// Whether the axis leads from a node to some of which none lies below another.
bool LeadsToFlatSet(Axis axis) {
  return axis == Axis::kSelf || axis == Axis::kAttribute || axis == Axis::kChild || axis == Axis::kParent ||
         axis == Axis::kFollowingSibling || axis == Axis::kPrecedingSibling;
}

}  // namespace

Shape Evaluation::TakeStep(Step const& step, Start from, Visit visit) {
  if (!step.wantedId.empty() && from.nodes.size() == 1 &&
      (step.axis == Axis::kChild || IsDescent(step.axis)) && !tree_.HasTwins()) {
    return TakeStepById(step, from.nodes[0], visit);
  }
  if (step.startsBelow) return TakeStepBelow(step, from, visit);
  if (IsDescent(step.axis) && !step.countsPositions) return WalkDown(step, from, visit);
  if (step.axis == Axis::kAll) {
    std::vector<Node> kept(from.nodes.begin(), from.nodes.end());
    Filter(GetCountingPredicates(step), kept);
    VisitAll(kept, visit);
    return from.shape;
  }

  bool const comesInOrder = from.nodes.size() < 2 || step.axis == Axis::kSelf ||
                            step.axis == Axis::kAttribute ||
                            (step.axis == Axis::kChild && from.shape == Shape::kFlat);
  if (!comesInOrder) {
    NodeSet found = Gather(step, from);
    tree_.Sort(found);
    VisitAll(found.nodes, visit);
    return found.shape;
  }
  std::vector<Node> found;
  for (Node node : from.nodes) {
    bool goesOn = true;
    if (step.countsPositions) {
      found.clear();
      AppendStep(step, node, found);
      if (IsReverse(step.axis)) std::ranges::reverse(found);
      goesOn = VisitAll(found, visit);
    } else {
      goesOn = ForEachPassing(step, node, Walker::kForwards, visit);
    }
    if (!goesOn) break;
  }
  if (!LeadsToFlatSet(step.axis)) return Shape::kNested;
  return step.axis == Axis::kSelf ? from.shape : Shape::kFlat;
}

Shape Evaluation::TakeStepById(Step const& step, Node from, Visit visit) {
  Node const found = tree_.FindById(step.wantedId);
  if (!found || !tree_.Passes(found, step)) return Shape::kFlat;
  bool const isSelf = found == from && step.axis == Axis::kDescendantOrSelf;
  bool const isChild = step.axis == Axis::kChild && !step.startsBelow;
  if (!isSelf && !(isChild ? tree_.GetParent(found) == from : tree_.IsBelow(found, from)))
    return Shape::kFlat;
  if (!PassesPredicates(step, found)) return Shape::kFlat;
  std::vector<Node> kept{found};
  Filter(GetCountingPredicates(step), kept);
  VisitAll(kept, visit);
  return Shape::kFlat;
}

Shape Evaluation::TakeStepBelow(Step const& step, Start from, Visit visit) {
  Step descent;
  descent.axis = Axis::kDescendantOrSelf;
  NodeSet found;
  WalkDown(descent, from, [&](Node node) {
    AppendStep(step, node, found.nodes);
    if (step.axis != Axis::kAttribute) return true;
    bool const goesOn = VisitAll(found.nodes, visit);  // they are in order
    found.nodes.clear();
    return goesOn;
  });
  tree_.Sort(found);
  VisitAll(found.nodes, visit);
  return found.shape;
}

Shape Evaluation::WalkDown(Step const& step, Start from, Visit visit) {
  std::span<Node const> const starts = from.nodes;
  bool const includesSelf = step.axis == Axis::kDescendantOrSelf;
  // Starts that lie below others are met on the way.
  Walker walker(tree_, from.shape == Shape::kFlat ? GetScope(step.test) : Walker::kElementsAndTexts);
  std::size_t next = 0;

  Shape shape = Shape::kFlat;
  constexpr std::size_t kNone = std::numeric_limits<std::size_t>::max();
  std::size_t taken = kNone;  // the depth of the last node that was handed on, while the walk is below it
  auto const take = [&](Node node, std::size_t depth) {
    if (taken != kNone && depth <= taken) taken = kNone;
    if (!tree_.Passes(node, step) || !PassesPredicates(step, node)) return true;
    if (taken != kNone) shape = Shape::kNested;
    taken = depth;
    return visit(node);
  };
  // Attributes come behind their element, and only a start can be one.
  auto const takeAttributes = [&](Node element, std::size_t depth) {
    for (; next < starts.size() && starts[next].GetKind() == Node::kAttribute; ++next) {
      if (starts[next].GetObject() != element.GetObject()) break;
      if (includesSelf && !take(starts[next], depth + 1)) return false;
    }
    return true;
  };

  while (next < starts.size()) {
    Node const start = starts[next++];
    taken = kNone;
    if (includesSelf && !take(start, 0)) return shape;
    if (start.GetKind() == Node::kElement && !takeAttributes(start, 0)) return shape;
    walker.Enter(start);
    while (Node const node = walker.Next()) {
      if (next < starts.size() && starts[next] == node) ++next;
      if (!take(node, walker.GetDepth())) return shape;
      if (node.GetKind() == Node::kElement && !takeAttributes(node, walker.GetDepth())) return shape;
      walker.Enter(node);
    }
  }
  return shape;
}

NodeSet Evaluation::Gather(Step const& step, Start from) {
  NodeSet found;
  std::unordered_set<Node, Node::Hash> seen;
  auto const append = [&](Node node) { AppendStep(step, node, found.nodes); };
  std::span<Node const> const nodes = from.nodes;
  if (step.countsPositions) {
    std::size_t limit = 1000;
    for (Node node : nodes) {
      append(node);
      if (found.nodes.size() < limit) continue;
      tree_.Sort(found);  // what several lead to would fill the memory
      limit = std::max(limit, 2 * found.nodes.size());
    }
    return found;
  }

  // Of all these nodes, some lead to whatever the others lead to.
  switch (step.axis) {
    case Axis::kAncestor:
    case Axis::kAncestorOrSelf:
      for (Node node : nodes) {
        if (step.axis == Axis::kAncestor) node = tree_.GetParent(node);
        for (; node && seen.insert(node).second; node = tree_.GetParent(node)) {
          if (tree_.Passes(node, step) && PassesPredicates(step, node)) found.nodes.push_back(node);
        }
      }
      break;
    case Axis::kFollowingSibling:
      for (Node node : nodes) {
        if (node.GetKind() != Node::kAttribute && seen.insert(tree_.GetParent(node)).second) append(node);
      }
      break;
    case Axis::kPrecedingSibling:
      for (std::size_t i = nodes.size(); i-- > 0;) {
        if (nodes[i].GetKind() != Node::kAttribute && seen.insert(tree_.GetParent(nodes[i])).second)
          append(nodes[i]);
      }
      break;
    case Axis::kPreceding:
      append(nodes.back());
      break;
    case Axis::kFollowing: {
      std::size_t firstToEnd = 0;
      while (firstToEnd + 1 < nodes.size() && tree_.IsBelow(nodes[firstToEnd + 1], nodes[firstToEnd]))
        ++firstToEnd;
      append(nodes[firstToEnd]);
      break;
    }
    default:
      std::ranges::for_each(nodes, append);
  }
  return found;
}

void Evaluation::AppendStep(Step const& step, Node from, std::vector<Node>& nodes) {
  if (step.limit == 0) return;
  std::size_t const first = nodes.size();
  std::span<Expression const> predicates = GetCountingPredicates(step);
  auto const siblings = step.limit == kOnlyLast ? FindSiblings(step, from) : std::nullopt;
  if (siblings) {
    if (!siblings->empty()) nodes.push_back(IsReverse(step.axis) ? siblings->front() : siblings->back());
    predicates = predicates.subspan(1);
  } else {
    ForEachPassing(step, from, IsReverse(step.axis) ? Walker::kBackwards : Walker::kForwards, [&](Node node) {
      nodes.push_back(node);
      return nodes.size() - first < step.limit;
    });
  }
  Filter(predicates, nodes, first);
}

bool Evaluation::ForEachPassing(Step const& step, Node from, Walker::Direction direction, Visit visit) {
  bool const isForwards = direction == Walker::kForwards;
  if (auto const siblings = FindSiblings(step, from)) {
    return isForwards ? VisitAll(*siblings, visit) : std::all_of(siblings->rbegin(), siblings->rend(), visit);
  }
  std::size_t const before = tree_.GetSteps();
  auto const take = [&](Node node) {
    return !tree_.Passes(node, step) || !PassesPredicates(step, node) || visit(node);
  };
  bool const goesOn = isForwards ? ForEachOnAxis(step, from, take) : ForEachBackwards(step, from, take);
  answers_.CountSteps(step.index, tree_.GetSteps() - before);
  return goesOn;
}

bool Evaluation::ForEachOnAxis(Step const& step, Node from, Visit visit) {
  switch (step.axis) {
    case Axis::kSelf:
      return visit(from);
    case Axis::kParent: {
      Node const parent = tree_.GetParent(from);
      return !parent || visit(parent);
    }
    case Axis::kAttribute:
      return tree_.ForEachAttribute(from, visit);
    case Axis::kChild: {
      Walker walker(tree_, GetScope(step.test));
      walker.Enter(from);
      while (Node const child = walker.Next()) {
        if (!visit(child)) return false;
      }
      return true;
    }
    case Axis::kDescendantOrSelf:
      return visit(from) && ForEachBelow(step, from, visit);
    case Axis::kDescendant:
      return ForEachBelow(step, from, visit);
    case Axis::kFollowingSibling:
      return ForEachSibling(step, from, Side::kBehind, Depth::kAlone, visit);
    case Axis::kPrecedingSibling:
      return ForEachSibling(step, from, Side::kBefore, Depth::kAlone, visit);
    case Axis::kAncestor:
    case Axis::kAncestorOrSelf:
    case Axis::kPreceding:
    case Axis::kFollowing:
      break;
    case Axis::kNamespace:
    case Axis::kAll:
      return true;
  }

  std::vector<Node> path;  // from the node up
  for (Node node = from; node; node = tree_.GetParent(node)) path.push_back(node);
  if (step.axis == Axis::kFollowing) {
    // What an element holds comes behind its attributes.
    if (from.GetKind() == Node::kAttribute && !ForEachBelow(step, path[1], visit)) return false;
    return std::ranges::all_of(path, [&](Node node) {
      return ForEachSibling(step, node, Side::kBehind, Depth::kWithAllBelow, visit);
    });
  }
  if (step.axis == Axis::kAncestor) path.erase(path.begin());
  return std::all_of(path.rbegin(), path.rend(), [&](Node node) {
    if (step.axis != Axis::kPreceding) return visit(node);
    return ForEachSibling(step, node, Side::kBefore, Depth::kWithAllBelow, visit);
  });
}

bool Evaluation::ForEachBackwards(Step const& step, Node from, Visit visit) {
  if (step.axis == Axis::kAncestor || step.axis == Axis::kAncestorOrSelf) {
    Node node = step.axis == Axis::kAncestor ? tree_.GetParent(from) : from;
    while (node && visit(node)) node = tree_.GetParent(node);
    return !node;
  }
  std::vector<Node> below;
  auto const takeWithAllBelow = [&](Node sibling) {
    below = {sibling};
    ForEachBelow(step, sibling, [&](Node node) {
      below.push_back(node);
      return true;
    });
    return std::all_of(below.rbegin(), below.rend(), visit);
  };
  bool const goesDown = step.axis == Axis::kPreceding;
  for (; from; from = goesDown ? tree_.GetParent(from) : Node()) {
    Walker walker(tree_, GetScope(step.test, from), Walker::kBackwards);
    walker.EnterBeside(from);
    while (Node const sibling = walker.Next()) {
      if (!(goesDown ? takeWithAllBelow(sibling) : visit(sibling))) return false;
    }
  }
  return true;
}

bool Evaluation::ForEachBelow(Step const& step, Node from, Visit visit) {
  Walker walker(tree_, GetScope(step.test));
  walker.Enter(from);
  while (Node const node = walker.Next()) {
    if (!visit(node)) return false;
    walker.Enter(node);
  }
  return true;
}

bool Evaluation::ForEachSibling(Step const& step, Node from, Side side, Depth depth, Visit visit) {
  Node const parent = tree_.GetParent(from);
  if (!parent || from.GetKind() == Node::kAttribute) return true;
  Walker walker(tree_, GetScope(step.test, from));
  side == Side::kBefore ? walker.Enter(parent) : walker.EnterBeside(from);
  while (Node const node = walker.Next()) {
    if (node == from) return true;
    if (!visit(node)) return false;
    if (depth == Depth::kWithAllBelow) walker.Enter(node);
  }
  return true;
}

// --- What siblings say ---

std::optional<std::span<Node const>> Evaluation::FindSiblings(Step const& step, Node from) {
  if (!IsToSiblings(step.axis) || !answers_.IsHard(step.index)) return std::nullopt;
  Node const parent = tree_.GetParent(from);
  if (!parent || from.GetKind() == Node::kAttribute) return std::span<Node const>();
  std::vector<Node> const& siblings =
      siblings_.Get(step.index, parent, [&] { return GetPassingChildren(step, parent); });
  std::uint64_t const own = tree_.GetPlace(from);
  auto const getPlace = [&](Node sibling) { return tree_.GetPlace(sibling); };
  if (step.axis == Axis::kPrecedingSibling) {
    return std::span(siblings.begin(), std::ranges::lower_bound(siblings, own, {}, getPlace));
  }
  return std::span(std::ranges::upper_bound(siblings, own, {}, getPlace), siblings.end());
}

std::vector<Node> Evaluation::GetPassingChildren(Step const& step, Node parent) {
  std::vector<Node> passing;
  Walker walker(tree_, GetScope(step.test));
  walker.Enter(parent);
  while (Node const child = walker.Next()) {
    if (tree_.Passes(child, step) && PassesPredicates(step, child)) passing.push_back(child);
  }
  return passing;
}

bool Evaluation::LeadsFromSiblings(Expression const& expression) const {
  if (!IsRelativePath(expression) || expression.index == 0 || depth_ == 0 || expression.steps.empty()) {
    return false;
  }
  Step const& first = expression.steps[0];
  // What the other steps lead to has to lie below the sibling.
  return IsToSiblings(first.axis) && !first.countsPositions && !first.startsBelow &&
         std::ranges::all_of(expression.steps.begin() + 1, expression.steps.end(), [](Step const& step) {
           return step.axis == Axis::kChild || step.axis == Axis::kAttribute || IsDescent(step.axis);
         });
}

Evaluation::SiblingTexts Evaluation::FindSiblingTexts(Expression const& path, Node parent) {
  SiblingTexts found;
  std::span<Step const> const steps = path.steps;
  for (Node const sibling : GetPassingChildren(steps[0], parent)) {
    std::uint64_t const place = tree_.GetPlace(sibling);
    TakeSteps(steps.subspan(1), {{&sibling, 1}}, [&](Node node) {
      found.try_emplace(std::string(tree_.GetText(node, text_)), Range{place, place}).first->second.last =
          place;
      return true;
    });
  }
  return found;
}

bool Evaluation::EqualsSibling(Expression const& nodes, Expression const& path, Context const& context) {
  Node const parent = tree_.GetParent(context.node);
  if (!parent || context.node.GetKind() == Node::kAttribute) return false;
  SiblingTexts const& places =
      siblingTexts_.Get(path.index, parent, [&] { return FindSiblingTexts(path, parent); });
  std::uint64_t const own = tree_.GetPlace(context.node);
  bool const isBefore = path.steps[0].axis == Axis::kPrecedingSibling;
  bool isFound = false;
  ForEachNode(nodes, context, [&](Node node) {
    auto const range = places.find(std::string(tree_.GetText(node, text_)));
    isFound = range != places.end() && (isBefore ? range->second.first < own : range->second.last > own);
    return !isFound;
  });
  return isFound;
}

// --- Predicates ---

bool Evaluation::PassesPredicates(Step const& step, Node node) {
  if (step.predicates.empty()) return true;
  std::span<Expression const> const all = step.predicates;
  ++depth_;
  bool const passes =
      std::ranges::all_of(all.first(all.size() - GetCountingPredicates(step).size()),
                          [&](Expression const& predicate) { return GetLogical(predicate, {node}); });
  --depth_;
  return passes;
}

void Evaluation::Filter(std::span<Expression const> predicates, std::vector<Node>& nodes, std::size_t first) {
  ++depth_;
  for (Expression const& predicate : predicates) {
    Context context{Node(), 1, nodes.size() - first};
    std::size_t kept = first;
    for (std::size_t i = first; i < nodes.size(); ++i) {
      context.node = nodes[i];
      context.position = i - first + 1;
      if (GetLogical(predicate, context)) nodes[kept++] = nodes[i];
    }
    nodes.resize(kept);
  }
  --depth_;
}

}  // namespace orvane_xpath
