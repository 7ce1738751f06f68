/*
 * Follows location paths through the tree, from the starting nodes over each step to the nodes
 * that the caller sees. The nodes of one step are the starts of the next: inner steps are
 * collected as node sets, while the last one hands its nodes to `visit`, which can end the walk by
 * returning false. Each set comes with a shape, and a flat one lets later steps skip sorting.
 * Predicates are split in two groups: those before the first that counts positions are tested on
 * single nodes during the walk, and the rest filter the finished list of one start.
 */
#include <algorithm>
#include <limits>
#include <utility>

#include "orvane/xpath/internal/evaluation.h"

/// The functions of `Evaluation` for paths: their steps, axes and predicates.
namespace orvane_xpath {
namespace {

// On these axes position 1 belongs to the node nearest to the start, so positions count against
// the order of the document.
bool IsReverse(Axis axis) {
  return axis == Axis::kAncestor || axis == Axis::kAncestorOrSelf || axis == Axis::kPreceding ||
         axis == Axis::kPrecedingSibling;
}

// Stops at the first node for which `visit` returns false, and then returns false itself. An empty
// list gives true.
bool VisitAll(std::span<Node const> nodes, Visit visit) { return std::ranges::all_of(nodes, visit); }

/// The predicates of a step from the first on that counts positions.
std::span<Expression const> GetCountingPredicates(Step const& step) {
  // Predicates behind the first counting one belong to this part even if they count nothing. In
  // `a[@x][2][@y]` it is `[2][@y]`: testing `[@y]` earlier would change which node is the second.
  return {std::ranges::find(step.predicates, Needs::kPlace, &Expression::needs), step.predicates.end()};
}

/// The number of nodes after which the first of these predicates passes no more.
std::size_t GetLimit(std::span<Expression const> countingPredicates) {
  // If the positions of the first predicate end at 3, no node after the third can pass, and later
  // predicates only remove more. Positions from the end depend on the length of the whole list, so
  // they give no limit.
  auto const positions = countingPredicates.empty() ? std::nullopt : countingPredicates[0].positions;
  return positions && !positions->areFromEnd ? positions->last : Positions::kAny;
}

/// Like `GetScope(test)`, but for a walk through the siblings of a node: it must visit the node itself, too.
Walker::Scope GetScope(NodeTest const& test, Node node) {
  // `ForEachSibling` recognises its start by comparing nodes. With a scope of elements alone, a
  // walk from the parent would miss a starting text and run on into the siblings behind it.
  return node.GetKind() == Node::kText ? Walker::kElementsAndTexts : GetScope(test);
}

}  // namespace

// Starts from the document or the context node, unless the path begins with an operand, whose
// nodes then replace that start.
Shape Evaluation::FollowPath(Expression const& path, Context const& context, Visit visit) {
  std::span<Step const> steps = path.steps;
  Node const start = path.isAbsolute ? tree_.GetDocument() : context.node;
  NodeSet set;
  Start from{{&start, 1}};
  if (!path.operands.empty()) {
    // "(...)[1]" needs only the first node.
    Step const* const all = !steps.empty() && steps[0].axis == Axis::kAll ? &steps[0] : nullptr;
    // For `(//a)[1]` the limit is 1, so the operand is left after its first passing node.
    std::size_t const limit = all ? GetLimit(GetCountingPredicates(*all)) : Positions::kAny;
    set.shape = ForEachNode(path.operands[0], context, [&](Node node) {
      // `TakeStep` applies only the counting predicates of a `kAll` step, so the others have to be
      // tested here. This also keeps failing nodes from using up the limit.
      if (!all || PassesPredicates(*all, node)) set.nodes.push_back(node);
      return set.nodes.size() < limit;
    });
    // `from` only views the vector, so it is set once the vector has stopped growing.
    from = {set.nodes, set.shape};
  }
  return TakeSteps(steps, from, visit);
}

// The last step is not collected, so a visitor that needs one node can stop it early. Without
// steps, the starts themselves are visited.
Shape Evaluation::TakeSteps(std::span<Step const> steps, Start from, Visit visit) {
  NodeSet set;
  for (; steps.size() > 1; steps = steps.subspan(1)) {
    NodeSet next;
    next.shape = TakeStep(steps[0], from, [&](Node node) {
      next.nodes.push_back(node);
      return true;
    });
    // `from` may still view the nodes of `set` during the step, so they are replaced only
    // afterwards, and `from` is set anew at once.
    set = std::move(next);
    from = {set.nodes, set.shape};
  }
  if (!steps.empty()) return TakeStep(steps[0], from, visit);
  VisitAll(from.nodes, visit);
  return from.shape;
}

// --- Steps ---

namespace {

/// Whether none of the nodes to which the axis leads from one node lies below another.
bool LeadsToFlatSet(Axis axis) {
  return axis == Axis::kSelf || axis == Axis::kAttribute || axis == Axis::kChild || axis == Axis::kParent ||
         axis == Axis::kFollowingSibling || axis == Axis::kPrecedingSibling;
}

}  // namespace

// Tries the special ways first and falls back to taking the step from one start after another.
// Whichever way is chosen, `visit` gets the nodes in the order of the document.
Shape Evaluation::TakeStep(Step const& step, Start from, Visit visit) {
  // The lookup yields one node at most, so it can't stand in for the walk when the tree has twins.
  if (!step.wantedId.empty() && from.nodes.size() == 1 &&
      (step.axis == Axis::kChild || IsDescent(step.axis)) && !tree_.HasTwins()) {
    return TakeStepById(step, from.nodes[0], visit);
  }
  if (from.nodes.size() == 1) {
    std::span<Expression const> predicates;
    auto const neighbours = FindNeighbours(step, from.nodes[0], predicates);
    // Predicates that are left over would still have to filter the list, so the neighbours go
    // straight to `visit` only without them.
    if (neighbours && predicates.empty()) {
      neighbours->VisitAll(visit);
      return LeadsToFlatSet(step.axis) ? Shape::kFlat : Shape::kNested;
    }
  }
  if (step.startsBelow) return TakeStepBelow(step, from, visit);
  if (IsDescent(step.axis) && !step.countsPositions) return WalkDown(step, from, visit);
  if (step.axis == Axis::kAll) {
    VectorOf<Node> kept(from.nodes.begin(), from.nodes.end());
    Filter(GetCountingPredicates(step), kept);
    VisitAll(kept, visit);
    return from.shape;
  }

  // Children of nested starts would come out of order. If `a` holds `b` and `c`, and `b` holds
  // `d`, the starts `a` and `b` give b, c, d, but the document has b, d, c. Flat starts have their
  // children one group after the other.
  bool const comesInOrder = from.nodes.size() < 2 || step.axis == Axis::kSelf ||
                            step.axis == Axis::kAttribute ||
                            (step.axis == Axis::kChild && from.shape == Shape::kFlat);
  if (!comesInOrder) {
    // `Gather` may return nodes unordered and repeated, and doesn't set the shape, so both are
    // read after the sort.
    NodeSet found = Gather(step, from);
    tree_.Sort(found);
    VisitAll(found.nodes, visit);
    return found.shape;
  }
  VectorOf<Node> found;
  for (Node node : from.nodes) {
    bool goesOn = true;
    if (step.countsPositions) {
      found.clear();
      AppendStep(step, node, found);
      // `AppendStep` puts the nearest node first on a reverse axis, as positions need it, but the
      // visitor expects the order of the document.
      if (IsReverse(step.axis)) std::ranges::reverse(found);
      goesOn = VisitAll(found, visit);
    } else {
      goesOn = ForEachPassing(step, node, Walker::kForwards, visit);
    }
    if (!goesOn) break;
  }
  if (!LeadsToFlatSet(step.axis)) return Shape::kNested;
  // A step to the nodes themselves keeps whatever nesting the starts had.
  return step.axis == Axis::kSelf ? from.shape : Shape::kFlat;
}

// Goes the other way round: finds the node by its id, then checks that the test, the axis and the
// predicates would have led to it.
Shape Evaluation::TakeStepById(Step const& step, Node from, Visit visit) {
  Node const found = tree_.FindById(step.wantedId);
  if (!found || !tree_.Passes(found, step)) return Shape::kFlat;
  bool const isSelf = found == from && step.axis == Axis::kDescendantOrSelf;
  // A child step that starts below reaches the children of `from` and of all nodes under it, which
  // is everything below `from`.
  bool const isChild = step.axis == Axis::kChild && !step.startsBelow;
  if (!isSelf && !(isChild ? tree_.GetParent(found) == from : tree_.IsBelow(found, from)))
    return Shape::kFlat;
  if (!PassesPredicates(step, found)) return Shape::kFlat;
  VectorOf<Node> kept{found};
  // The list holds a single node, so it counts as position 1 of 1.
  Filter(GetCountingPredicates(step), kept);
  VisitAll(kept, visit);
  return Shape::kFlat;
}

// Takes the step anew from each start and each node below, so positions count separately for every
// one of them: `//a[1]` gives the first `a` of each parent, not of the document.
Shape Evaluation::TakeStepBelow(Step const& step, Start from, Visit visit) {
  Step descent;
  descent.axis = Axis::kDescendantOrSelf;
  NodeSet found;
  WalkDown(descent, from, [&](Node node) {
    AppendStep(step, node, found.nodes);
    // Results of other axes may overlap or come out of order, so they wait for the sort behind the
    // walk.
    if (step.axis != Axis::kAttribute) return true;
    bool const goesOn = VisitAll(found.nodes, visit);  // they are in order
    found.nodes.clear();
    return goesOn;
  });
  tree_.Sort(found);
  VisitAll(found.nodes, visit);
  return found.shape;
}

// Covers all starts in walks that don't overlap, which spares the sort. This relies on starts in
// the order of the document.
Shape Evaluation::WalkDown(Step const& step, Start from, Visit visit) {
  std::span<Node const> const starts = from.nodes;
  bool const includesSelf = step.axis == Axis::kDescendantOrSelf;
  // The walk skips starts that lie below others. These may be texts, so it must visit texts, too.
  Walker walker(tree_, from.shape == Shape::kFlat ? GetScope(step.test) : Walker::kElementsAndTexts);
  // Index of the first start that the walk has not reached yet.
  std::size_t next = 0;

  Shape shape = Shape::kFlat;
  constexpr std::size_t kNone = std::numeric_limits<std::size_t>::max();
  std::size_t taken = kNone;  // the depth of the last node that was taken, while the walk is below it
  auto const take = [&](Node node, std::size_t depth) {
    // A depth no greater than that of the taken node means that the walk has left it. After a node
    // taken at depth 2, one taken at depth 4 makes the set nested, but one at depth 2 is beside
    // it.
    if (taken != kNone && depth <= taken) taken = kNone;
    if (!tree_.Passes(node, step) || !PassesPredicates(step, node)) return true;
    if (taken != kNone) shape = Shape::kNested;
    taken = depth;
    return visit(node);
  };
  // Among the starts, attributes follow their element. The walk itself comes to no attributes.
  auto const takeAttributes = [&](Node element, std::size_t depth) {
    for (; next < starts.size() && starts[next].GetKind() == Node::kAttribute; ++next) {
      if (starts[next].GetObject() != element.GetObject()) break;
      // An attribute counts as one level below its element, so taking both makes the set nested.
      // Attributes have nothing below them, so without self they are just skipped.
      if (includesSelf && !take(starts[next], depth + 1)) return false;
    }
    return true;
  };

  while (next < starts.size()) {
    Node const start = starts[next++];
    // Depths count from each start anew, so the last one taken means nothing here.
    taken = kNone;
    if (includesSelf && !take(start, 0)) return shape;
    if (start.GetKind() == Node::kElement && !takeAttributes(start, 0)) return shape;
    walker.Enter(start);
    while (Node const node = walker.Next()) {
      // This start lies below an earlier one, and the walk covers it already. Starting there again
      // would visit its nodes twice.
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
  HashSetOf<Node, Node::Hash> seen;
  auto const append = [&](Node node) { AppendStep(step, node, found.nodes); };
  std::span<Node const> const nodes = from.nodes;
  if (step.countsPositions) {
    // The list is sorted again only after it has grown enough. If 900 of 1000 nodes remain, the
    // next sort comes at 1800; if 300 remain, it comes at 1000 again.
    std::size_t limit = 1000;
    for (Node node : nodes) {
      append(node);
      if (found.nodes.size() < limit) continue;
      tree_.Sort(found);  // removes duplicates, which would fill the memory
      limit = std::max(limit, 2 * found.nodes.size());
    }
    return found;
  }

  // Some of these nodes lead to all that the others lead to, so only they take the step.
  switch (step.axis) {
    case Axis::kAncestor:
    case Axis::kAncestorOrSelf:
      for (Node node : nodes) {
        if (step.axis == Axis::kAncestor) node = tree_.GetParent(node);
        // A node seen before has had all its ancestors visited too, so the way up can end there.
        // Nodes that fail the test are also recorded.
        for (; node && seen.insert(node).second; node = tree_.GetParent(node)) {
          if (tree_.Passes(node, step) && PassesPredicates(step, node)) found.nodes.push_back(node);
        }
      }
      break;
    case Axis::kFollowingSibling:
    case Axis::kPrecedingSibling:
      // The outermost start among siblings reaches the most: with starts 2 and 4 of five children,
      // 2 leads to 3, 4 and 5. For preceding siblings it is the last start, hence the loop from
      // the end.
      for (std::size_t i = 0; i < nodes.size(); ++i) {
        Node const node = IsReverse(step.axis) ? nodes[nodes.size() - 1 - i] : nodes[i];
        // The kind is checked first, or an attribute would claim its element as a parent and shut
        // out a child of the same element.
        if (node.GetKind() != Node::kAttribute && seen.insert(tree_.GetParent(node)).second) append(node);
      }
      break;
    case Axis::kPreceding:
      // Whatever ends before an earlier start also ends before the last one.
      append(nodes.back());
      break;
    case Axis::kFollowing: {
      // The start that ends first has the most behind it. With starts `a`, its child `b`, and a
      // later `c`, that is `b`.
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

// Appends in the order of the axis, and leaves what `nodes` already held untouched.
void Evaluation::AppendStep(Step const& step, Node from, VectorOf<Node>& nodes) {
  std::size_t const first = nodes.size();
  std::span<Expression const> predicates = GetCountingPredicates(step);
  std::size_t const limit = GetLimit(predicates);
  // `append` compares with the limit after adding a node, so a limit of 0 would let one in.
  if (limit == 0) return;
  auto const append = [&](Node node) {
    nodes.push_back(node);
    return nodes.size() - first < limit;
  };
  if (auto const neighbours = FindNeighbours(step, from, predicates)) {
    neighbours->VisitAll(append);
    if (IsReverse(step.axis)) std::reverse(nodes.begin() + first, nodes.end());
  } else {
    ForEachPassing(step, from, IsReverse(step.axis) ? Walker::kBackwards : Walker::kForwards, append);
  }
  Filter(predicates, nodes, first);
}

bool Evaluation::ForEachPassing(Step const& step, Node from, Walker::Direction direction, Visit visit) {
  std::size_t const before = tree_.GetSteps();
  auto const take = [&](Node node) {
    // A node that fails returns true, so the walk goes on past it.
    return !tree_.Passes(node, step) || !PassesPredicates(step, node) || visit(node);
  };
  bool const goesOn =
      direction == Walker::kForwards ? ForEachOnAxis(step, from, take) : ForEachBackwards(step, from, take);
  // Counted even if the visitor stopped early. `ResultCache` relies on the same counter of the
  // tree.
  costs_.CountSteps(step.index, tree_.GetSteps() - before);
  return goesOn;
}

// Goes in the order of the document on every axis, including the reverse ones.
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
    case Axis::kChild:
      return ForEachChild(step, from, Depth::kAlone, visit);
    case Axis::kDescendantOrSelf:
      return visit(from) && ForEachChild(step, from, Depth::kWithAllBelow, visit);
    case Axis::kDescendant:
      return ForEachChild(step, from, Depth::kWithAllBelow, visit);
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

  VectorOf<Node> path;  // from the node up
  for (Node node = from; node; node = tree_.GetParent(node)) path.push_back(node);
  if (step.axis == Axis::kFollowing) {
    // The content of an element comes after its attributes.
    if (from.GetKind() == Node::kAttribute && !ForEachChild(step, path[1], Depth::kWithAllBelow, visit))
      return false;
    // Going up gives the order of the document: what is behind the node comes before what is
    // behind its parent.
    return std::ranges::all_of(path, [&](Node node) {
      return ForEachSibling(step, node, Side::kBehind, Depth::kWithAllBelow, visit);
    });
  }
  if (step.axis == Axis::kAncestor) path.erase(path.begin());
  // Going down from the top puts outer nodes first. For `kPreceding`, each walk ends at the node
  // of the path, so ancestors are left out.
  return std::all_of(path.rbegin(), path.rend(), [&](Node node) {
    if (step.axis != Axis::kPreceding) return visit(node);
    return ForEachSibling(step, node, Side::kBefore, Depth::kWithAllBelow, visit);
  });
}

// Visits the nearest node first, so that a limit on positions can end the walk early.
bool Evaluation::ForEachBackwards(Step const& step, Node from, Visit visit) {
  if (step.axis == Axis::kAncestor || step.axis == Axis::kAncestorOrSelf) {
    Node node = step.axis == Axis::kAncestor ? tree_.GetParent(from) : from;
    while (node && visit(node)) node = tree_.GetParent(node);
    // A node is left only if `visit` refused it.
    return !node;
  }
  VectorOf<Node> below;
  auto const takeWithAllBelow = [&](Node sibling) {
    below = {sibling};
    ForEachChild(step, sibling, Depth::kWithAllBelow, [&](Node node) {
      below.push_back(node);
      return true;
    });
    // The sibling comes before its content in the document, and so last here.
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

bool Evaluation::ForEachChild(Step const& step, Node from, Depth depth, Visit visit) {
  Walker walker(tree_, GetScope(step.test));
  walker.Enter(from);
  while (Node const node = walker.Next()) {
    if (!visit(node)) return false;
    if (depth == Depth::kWithAllBelow) walker.Enter(node);
  }
  return true;
}

bool Evaluation::ForEachSibling(Step const& step, Node from, Side side, Depth depth, Visit visit) {
  Node const parent = tree_.GetParent(from);
  if (!parent || from.GetKind() == Node::kAttribute) return true;
  Walker walker(tree_, GetScope(step.test, from));
  // Siblings before the node are walked from the first child of the parent up to the node itself.
  side == Side::kBefore ? walker.Enter(parent) : walker.EnterBeside(from);
  while (Node const node = walker.Next()) {
    if (node == from) return true;
    if (!visit(node)) return false;
    if (depth == Depth::kWithAllBelow) walker.Enter(node);
  }
  return true;
}

// --- Predicates ---

bool Evaluation::Passes(Expression const& predicate, Context const& context) {
  // Counts predicates that are being evaluated within each other.
  ++depth_;
  bool const passes = GetLogical(predicate, context);
  --depth_;
  return passes;
}

bool Evaluation::PassesPredicates(Step const& step, Node node) {
  std::span<Expression const> const all = step.predicates;
  // None of these predicates needs a place, so the default position of 1 in 1 does no harm.
  return std::ranges::all_of(all.first(all.size() - GetCountingPredicates(step).size()),
                             [&](Expression const& predicate) { return Passes(predicate, {node}); });
}

// Each predicate numbers the survivors of the one before: of a, b, c, `[position() > 1][1]` keeps
// b.
void Evaluation::Filter(std::span<Expression const> predicates, VectorOf<Node>& nodes, std::size_t first) {
  for (Expression const& predicate : predicates) {
    if (predicate.positions) {
      auto const [start, end] = predicate.positions->Locate(nodes.size() - first);
      // The end goes first, because removing the front would shift it. For `[2]` among five nodes,
      // the range is 1 to 2: three go from the back, then one from the front.
      nodes.erase(nodes.begin() + first + end, nodes.end());
      nodes.erase(nodes.begin() + first, nodes.begin() + first + start);
      continue;
    }
    // The size stays that of the list before this predicate, even while nodes drop out.
    Context context{Node(), 1, nodes.size() - first};
    std::size_t kept = first;
    for (std::size_t i = first; i < nodes.size(); ++i) {
      context.node = nodes[i];
      context.position = i - first + 1;
      // `kept` is at most `i`, so this overwrites no node that is still to be tested.
      if (Passes(predicate, context)) nodes[kept++] = nodes[i];
    }
    nodes.resize(kept);
  }
}

}  // namespace orvane_xpath
