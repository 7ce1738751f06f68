#pragma once

#include <optional>
#include <span>
#include <string>
#include <unordered_map>

#include "orvane/core/internal/stack_limit.h"
#include "orvane/xpath/internal/compared_set.h"
#include "orvane/xpath/internal/expression.h"
#include "orvane/xpath/internal/neighbours.h"
#include "orvane/xpath/internal/result_cache.h"
#include "orvane/xpath/internal/tree.h"
#include "orvane/xpath/internal/value.h"

namespace orvane_xpath {

/// Evaluates an expression over one tree.
class Evaluation {
 public:
  /// An expression may visit so many nodes before faster ways are used, which take memory.
  static constexpr std::size_t kCostThreshold = 1'000'000;

  explicit Evaluation(Tree& tree, std::size_t threshold = kCostThreshold) : tree_(tree), costs_(threshold) {}

  Tree& GetTree() { return tree_; }

  Value Evaluate(Expression const& expression, Context const& context);
  // The same, converted as XPath's functions "boolean", "number" and "string" do.
  bool GetLogical(Expression const& expression, Context const& context);
  double GetNumber(Expression const& expression, Context const& context);
  std::string GetText(Expression const& expression, Context const& context);

  // These are for expressions that give nodes.

  NodeSet GetNodes(Expression const& expression, Context const& context);
  std::size_t CountNodes(Expression const& expression, Context const& context);
  /// An empty node when there is none.
  Node GetFirstNode(Expression const& expression, Context const& context);
  /// Visits the nodes in the order of the document.
  Shape ForEachNode(Expression const& expression, Context const& context, Visit visit);

 private:
  using Operator = Expression::Operator;

  /// The nodes from which a step starts, in order and each once.
  struct Start {
    std::span<Node const> nodes;
    Shape shape = Shape::kFlat;
  };

  Shape FollowPath(Expression const& path, Context const& context, Visit visit);
  Shape TakeSteps(std::span<Step const> steps, Start from, Visit visit);
  /// Calls `visit` for the nodes to which a step leads, in order and once for each.
  Shape TakeStep(Step const& step, Start from, Visit visit);
  Shape TakeStepById(Step const& step, Node from, Visit visit);
  /// Takes the step from the given nodes, and from all nodes below them.
  Shape TakeStepBelow(Step const& step, Start from, Visit visit);
  Shape WalkDown(Step const& step, Start from, Visit visit);
  /// The nodes to which a step leads from several ones, unsorted and perhaps with duplicates.
  NodeSet Gather(Step const& step, Start from);
  /// Appends the nodes to which a step leads from one node.
  void AppendStep(Step const& step, Node from, VectorOf<Node>& nodes);
  /// Visits the nodes on a step's axis that pass its test and the predicates before the first that counts
  /// positions. `kBackwards` is only for reverse axes. Returns false when `visit` stopped it.
  bool ForEachPassing(Step const& step, Node from, Walker::Direction direction, Visit visit);

  // These visit all nodes on an axis. The test of the step only tells whether texts can be left out.

  bool ForEachOnAxis(Step const& step, Node from, Visit visit);
  bool ForEachBackwards(Step const& step, Node from, Visit visit);
  // The same for the children of a node, and its siblings on one side, with or without all nodes below them.
  enum class Side { kBefore, kBehind };
  enum class Depth { kAlone, kWithAllBelow };
  bool ForEachChild(Step const& step, Node from, Depth depth, Visit visit);
  bool ForEachSibling(Step const& step, Node from, Side side, Depth depth, Visit visit);

  // Steps to siblings, and to all preceding or following nodes, lead from each node to a part of the same
  // neighbours. Where they are slow, these are found once for all siblings, or for the document.

  Extent GetExtent(Axis axis, Node node);
  /// The node below which all neighbours lie: the parent, or the document.
  Node GetFamily(Axis axis, Node node) const;
  /// The first list has the neighbours that pass the test. Each predicate that counts no positions adds a
  /// list of those that are left. Ends before a predicate that needs more than `Positions`.
  VectorOf<Neighbours> FindNeighbours(Step const& step, Node family);
  SomeNeighbours FindOnAxis(Neighbours const& all, Axis axis, Node from);
  /// Sets `predicates` to those that are still to apply. No value for other axes, and while the step is fast.
  std::optional<SomeNeighbours> FindNeighbours(Step const& step, Node from,
                                               std::span<Expression const>& predicates);

  /// For the neighbours from which a path leads to the same text: where the first ends and the last begins.
  struct Ends {
    std::uint64_t first, last;
  };
  using NeighbourTexts = std::unordered_map<std::string, Ends>;
  /// Whether it is a path that starts with neighbours, as in "a[not(@b = preceding-sibling::a/@b)]".
  bool LeadsFromNeighbours(Expression const& expression) const;
  NeighbourTexts FindNeighbourTexts(Expression const& path, Node family);
  /// Whether one of `nodes` has the text of a node to which such a path leads.
  bool EqualsNeighbour(Expression const& nodes, Expression const& path, Context const& context);

  bool Passes(Expression const& predicate, Context const& context);
  /// Whether a node passes the predicates before the first that counts positions.
  bool PassesPredicates(Step const& step, Node node);
  /// Applies the other predicates to the nodes from the index `first` on.
  void Filter(std::span<Expression const> predicates, VectorOf<Node>& nodes, std::size_t first = 0);

  /// The result of `find` for an expression, cached if the expression is slow.
  template <class T, class Find>
  T GetCached(ResultCache<T>& cache, Expression const& expression, Node node, Find const& find);
  /// Computes the result of `GetLogical` without a cache.
  bool ComputeLogical(Expression const& expression, Context const& context);
  /// All nodes but attributes that pass a test, sorted; null when they can't be found all at once.
  VectorOf<Node> const* FindHolders(Expression const& test);

  /// The text of the first node.
  std::string FindText(Expression const& nodes, Context const& context);
  /// The value of an expression; for nodes, the text of the first one.
  Value GetPlainValue(Expression const& expression, Context const& context);
  Value Calculate(Expression const& expression, Context const& context);
  bool Compare(Operator relation, Expression const& a, Expression const& b, Context const& context);
  bool Compare(Operator relation, Value const& a, Value const& b);
  bool CompareNode(Operator relation, Node node, Value const& other);
  bool CompareSets(Operator relation, Expression const& a, Expression const& b, Context const& context);
  bool CompareSets(Operator relation, ComparedSet& a, ComparedSet& b);
  /// Only for `kEqual` and `kNotEqual`.
  bool CompareText(Operator relation, std::string_view text, ComparedSet& set);

  /// Whether an expression in a predicate has the same result for all nodes.
  bool IsLasting(Expression const& expression) const { return IsShared(expression, Needs::kNothing); }
  /// Whether it has the same result at least for all children of an element.
  bool IsKept(Expression const& expression) const { return IsShared(expression, Needs::kParent); }
  bool IsShared(Expression const& expression, Needs needs) const {
    return depth_ > 0 && expression.index != 0 && expression.needs <= needs;
  }
  /// What an expression without positions depends on: the context node, its parent, or an empty node.
  Node GetCacheKey(Expression const& expression, Node node) const;
  /// The nodes of an expression for which `IsKept` holds, found once, or once for each parent.
  ComparedSet& GetKeptNodes(Expression const& expression, Context const& context);
  NodeSet FindNodes(Expression const& expression, Context const& context);

  /// Throws when the stack is nearly full. All recursion passes `Evaluate` or `ForEachNode`, which call this.
  void CheckStack() const;

  Tree& tree_;
  TextBuffer text_;
  orvane_api::StackLimit const& stack_ = orvane_api::StackLimit::OfThread();
  int depth_ = 0;  // of nested predicates
  Costs costs_;
  ResultCache<ComparedSet> kept_{tree_};  // by parent; by an empty node where `IsLasting` holds
  ResultCache<Value> keptValues_{tree_};
  ResultCache<bool> logicals_{tree_};
  ResultCache<VectorOf<Neighbours>> neighbours_{tree_};
  ResultCache<NeighbourTexts> neighbourTexts_{tree_};
  HashMapOf<unsigned, std::optional<VectorOf<Node>>> holders_;  // by the indices of tests
  std::size_t holderCount_ = 0;                                 // of all tests together
};

}  // namespace orvane_xpath
