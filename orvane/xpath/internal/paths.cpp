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

bool VisitAll(std::span<Node const> nodes, Visit visit) { return std::ranges::all_of(nodes, visit); }

Walker::Scope GetScope(NodeTest const& test) {
  bool const findsTexts = test.kind == NodeTest::kAnyNode || test.kind == NodeTest::kText;
  return findsTexts ? Walker::kElementsAndTexts : Walker::kElements;
}
/// For the siblings of a node, which is among them.
Walker::Scope GetScope(NodeTest const& test, Node node) {
  return node.GetKind() == Node::kText ? Walker::kElementsAndTexts : GetScope(test);
}

}  // namespace

bool Evaluation::FollowPath(Expression const& path, Context const& context, Visit visit) {
  std::span<Step const> steps = path.steps;
  Node const start = path.isAbsolute ? tree_.GetDocument() : context.node;
  NodeSet set;
  Start from{{&start, 1}};
  if (!path.operands.empty()) {
    // "(...)[1]" needs no more than the first.
    std::size_t const limit = !steps.empty() && steps[0].axis == Axis::kAll ? steps[0].limit : kNoLimit;
    set.isFlat = ForEachNode(path.operands[0], context, [&](Node node) {
      set.nodes.push_back(node);
      return set.nodes.size() < limit;
    });
    from = {set.nodes, set.isFlat};
  }
  return TakeSteps(steps, from, visit);
}

bool Evaluation::TakeSteps(std::span<Step const> steps, Start from, Visit visit) {
  NodeSet set;
  for (; steps.size() > 1; steps = steps.subspan(1)) {
    NodeSet next;
    next.isFlat = TakeStep(steps[0], from, [&](Node node) {
      next.nodes.push_back(node);
      return true;
    });
    set = std::move(next);
    from = {set.nodes, set.isFlat};
  }
  if (!steps.empty()) return TakeStep(steps[0], from, visit);
  VisitAll(from.nodes, visit);
  return from.isFlat;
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

bool Evaluation::TakeStep(Step const& step, Start from, Visit visit) {
  if (!step.wantedId.empty() && from.nodes.size() == 1 &&
      (step.axis == Axis::kChild || IsDescent(step.axis)) && !tree_.HasTwins()) {
    return TakeStepById(step, from.nodes[0], visit);
  }
  if (step.startsBelow) return TakeStepBelow(step, from, visit);
  if (IsDescent(step.axis) && !step.countsPositions) return WalkDown(step, from, visit);
  if (step.axis == Axis::kAll) {
    std::vector<Node> kept(from.nodes.begin(), from.nodes.end());
    Filter(step, kept);
    VisitAll(kept, visit);
    return from.isFlat;
  }

  bool const comesInOrder = from.nodes.size() < 2 || step.axis == Axis::kSelf ||
                            step.axis == Axis::kAttribute || (step.axis == Axis::kChild && from.isFlat);
  if (!comesInOrder) {
    NodeSet found = Gather(step, from);
    tree_.Sort(found);
    VisitAll(found.nodes, visit);
    return found.isFlat;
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
      goesOn =
          ForEachOnAxis(step, node, [&](Node next) { return !PassesPredicates(step, next) || visit(next); });
    }
    if (!goesOn) break;
  }
  return LeadsToFlatSet(step.axis) && (from.isFlat || step.axis != Axis::kSelf);
}

bool Evaluation::TakeStepById(Step const& step, Node from, Visit visit) {
  Node const found = tree_.FindById(step.wantedId);
  if (!found || !tree_.Passes(found, step)) return true;
  bool const isSelf = found == from && step.axis == Axis::kDescendantOrSelf;
  bool const isChild = step.axis == Axis::kChild && !step.startsBelow;
  if (!isSelf && !(isChild ? tree_.GetParent(found) == from : tree_.IsBelow(found, from))) return true;
  std::vector<Node> kept{found};
  Filter(step, kept);
  VisitAll(kept, visit);
  return true;
}

bool Evaluation::TakeStepBelow(Step const& step, Start from, Visit visit) {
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
  return found.isFlat;
}

bool Evaluation::WalkDown(Step const& step, Start from, Visit visit) {
  std::span<Node const> const starts = from.nodes;
  bool const includesSelf = step.axis == Axis::kDescendantOrSelf;
  // Starts that lie below others are met on the way.
  Walker walker(tree_, from.isFlat ? GetScope(step.test) : Walker::kElementsAndTexts);
  std::size_t next = 0;

  bool isFlat = true;
  constexpr std::size_t kNone = std::numeric_limits<std::size_t>::max();
  std::size_t taken = kNone;  // the depth of the last node that was handed on, while the walk is below it
  auto const take = [&](Node node, std::size_t depth) {
    if (taken != kNone && depth <= taken) taken = kNone;
    if (!tree_.Passes(node, step) || !PassesPredicates(step, node)) return true;
    if (taken != kNone) isFlat = false;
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
    if (includesSelf && !take(start, 0)) return isFlat;
    if (start.GetKind() == Node::kElement && !takeAttributes(start, 0)) return isFlat;
    walker.Enter(start);
    while (Node const node = walker.Next()) {
      if (next < starts.size() && starts[next] == node) ++next;
      if (!take(node, walker.GetDepth())) return isFlat;
      if (node.GetKind() == Node::kElement && !takeAttributes(node, walker.GetDepth())) return isFlat;
      walker.Enter(node);
    }
  }
  return isFlat;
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
  std::size_t const first = nodes.size();
  if (step.limit == 0) return;
  auto const append = [&](Node node) {
    nodes.push_back(node);
    return nodes.size() - first < step.limit;
  };
  IsReverse(step.axis) ? ForEachBackwards(step, from, append) : ForEachOnAxis(step, from, append);
  Filter(step, nodes, first);
}

bool Evaluation::ForEachOnAxis(Step const& step, Node from, Visit visit) {
  auto const take = [&](Node node) { return !tree_.Passes(node, step) || visit(node); };
  switch (step.axis) {
    case Axis::kSelf:
      return take(from);
    case Axis::kParent: {
      Node const parent = tree_.GetParent(from);
      return !parent || take(parent);
    }
    case Axis::kAttribute:
      return tree_.ForEachAttribute(from, take);
    case Axis::kChild: {
      Walker walker(tree_, GetScope(step.test));
      walker.Enter(from);
      while (Node const child = walker.Next()) {
        if (!take(child)) return false;
      }
      return true;
    }
    case Axis::kDescendantOrSelf:
      return take(from) && ForEachBelow(step, from, take);
    case Axis::kDescendant:
      return ForEachBelow(step, from, take);
    case Axis::kFollowingSibling:
      return ForEachSibling(step, from, false, false, take);
    case Axis::kPrecedingSibling:
      return ForEachSibling(step, from, true, false, take);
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
    if (from.GetKind() == Node::kAttribute && !ForEachBelow(step, path[1], take)) return false;
    return std::ranges::all_of(path,
                               [&](Node node) { return ForEachSibling(step, node, false, true, take); });
  }
  if (step.axis == Axis::kAncestor) path.erase(path.begin());
  return std::all_of(path.rbegin(), path.rend(), [&](Node node) {
    return step.axis == Axis::kPreceding ? ForEachSibling(step, node, true, true, take) : take(node);
  });
}

bool Evaluation::ForEachBackwards(Step const& step, Node from, Visit visit) {
  auto const take = [&](Node node) { return !tree_.Passes(node, step) || visit(node); };
  if (step.axis == Axis::kAncestor || step.axis == Axis::kAncestorOrSelf) {
    Node node = step.axis == Axis::kAncestor ? tree_.GetParent(from) : from;
    while (node && take(node)) node = tree_.GetParent(node);
    return !node;
  }
  std::vector<Node> below;
  auto const takeWithAllBelow = [&](Node sibling) {
    below = {sibling};
    ForEachBelow(step, sibling, [&](Node node) {
      below.push_back(node);
      return true;
    });
    return std::all_of(below.rbegin(), below.rend(), take);
  };
  bool const goesDown = step.axis == Axis::kPreceding;
  for (; from; from = goesDown ? tree_.GetParent(from) : Node()) {
    Walker walker(tree_, GetScope(step.test, from), Walker::kBackwards);
    walker.EnterBeside(from);
    while (Node const sibling = walker.Next()) {
      if (!(goesDown ? takeWithAllBelow(sibling) : take(sibling))) return false;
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

/// Hands on the siblings before or behind a node, and with `goesDown` all below them.
bool Evaluation::ForEachSibling(Step const& step, Node from, bool isBefore, bool goesDown, Visit visit) {
  Node const parent = tree_.GetParent(from);
  if (!parent || from.GetKind() == Node::kAttribute) return true;
  Walker walker(tree_, GetScope(step.test, from));
  isBefore ? walker.Enter(parent) : walker.EnterBeside(from);
  while (Node const node = walker.Next()) {
    if (node == from) return true;
    if (!visit(node)) return false;
    if (goesDown) walker.Enter(node);
  }
  return true;
}

// --- What siblings say ---

bool Evaluation::LeadsFromSiblings(Expression const& expression) const {
  bool const isPath = expression.kind == Expression::Kind::kPath && expression.operands.empty() &&
                      !expression.isAbsolute && expression.index != 0;
  if (!isPath || depth_ == 0 || expression.steps.empty()) return false;
  Step const& first = expression.steps[0];
  bool const isToSiblings = first.axis == Axis::kFollowingSibling || first.axis == Axis::kPrecedingSibling;
  // What the other steps lead to has to lie below the sibling.
  return isToSiblings && !first.countsPositions && !first.startsBelow &&
         std::ranges::all_of(expression.steps.begin() + 1, expression.steps.end(), [](Step const& step) {
           return step.axis == Axis::kChild || step.axis == Axis::kAttribute || IsDescent(step.axis);
         });
}

Evaluation::SiblingTexts const& Evaluation::GetSiblingTexts(Expression const& path, Node parent) {
  auto const known = siblingTexts_.find(path.index);
  if (known != siblingTexts_.end() && known->second.parent == parent) return known->second;
  SiblingTexts found{parent, {}};
  std::span<Step const> const steps = path.steps;
  Walker walker(tree_, GetScope(steps[0].test));
  walker.Enter(parent);
  while (Node const sibling = walker.Next()) {
    if (!tree_.Passes(sibling, steps[0]) || !PassesPredicates(steps[0], sibling)) continue;
    std::uint64_t const place = tree_.GetPlace(sibling);
    TakeSteps(steps.subspan(1), {{&sibling, 1}}, [&](Node node) {
      found.places.try_emplace(std::string(tree_.GetText(node, text_)), SiblingTexts::Range{place, place})
          .first->second.last = place;
      return true;
    });
  }
  return siblingTexts_[path.index] = std::move(found);
}

bool Evaluation::EqualsSibling(Expression const& nodes, Expression const& path, Context const& context) {
  if (context.node.GetKind() == Node::kAttribute || !tree_.GetParent(context.node)) return false;
  auto const& places = GetSiblingTexts(path, tree_.GetParent(context.node)).places;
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
  ++depth_;
  bool const passes = std::ranges::all_of(
      step.predicates, [&](Expression const& predicate) { return GetLogical(predicate, {node}); });
  --depth_;
  return passes;
}

void Evaluation::Filter(Step const& step, std::vector<Node>& nodes, std::size_t first) {
  ++depth_;
  for (Expression const& predicate : step.predicates) {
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
