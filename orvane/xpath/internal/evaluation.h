#pragma once

#include <optional>
#include <span>
#include <string>
#include <unordered_map>

#include "orvane/core/internal/stack_limit.h"
#include "orvane/xpath/internal/answers.h"
#include "orvane/xpath/internal/compared_set.h"
#include "orvane/xpath/internal/expression.h"
#include "orvane/xpath/internal/neighbours.h"
#include "orvane/xpath/internal/tree.h"
#include "orvane/xpath/internal/value.h"

namespace orvane_xpath {

/// Evaluates an expression over one tree.
class Evaluation {
 public:
  /// A test may look at so many nodes before its answers are found in ways that take memory.
  static constexpr std::size_t kPatience = 1'000'000;

  explicit Evaluation(Tree& tree, std::size_t patience = kPatience) : tree_(tree), efforts_(patience) {}

  Tree& GetTree() { return tree_; }

  Value Evaluate(Expression const& expression, Context const& context);
  // The same, converted as XPath's functions of these names do.
  bool GetLogical(Expression const& expression, Context const& context);
  double GetNumber(Expression const& expression, Context const& context);
  std::string GetText(Expression const& expression, Context const& context);

  // These are for expressions that give nodes.

  NodeSet GetNodes(Expression const& expression, Context const& context);
  std::size_t CountNodes(Expression const& expression, Context const& context);
  /// Nothing when there is none.
  Node GetFirstNode(Expression const& expression, Context const& context);
  /// In the order of the document.
  Shape ForEachNode(Expression const& expression, Context const& context, Visit visit);

 private:
  using Operator = Expression::Operator;

  /// What a step starts from: nodes in order, each once.
  struct Start {
    std::span<Node const> nodes;
    Shape shape = Shape::kFlat;
  };

  Shape FollowPath(Expression const& path, Context const& context, Visit visit);
  Shape TakeSteps(std::span<Step const> steps, Start from, Visit visit);
  /// Hands on the nodes to which a step leads, in order and each once.
  Shape TakeStep(Step const& step, Start from, Visit visit);
  Shape TakeStepById(Step const& step, Node from, Visit visit);
  /// For each node below those given, and for these.
  Shape TakeStepBelow(Step const& step, Start from, Visit visit);
  Shape WalkDown(Step const& step, Start from, Visit visit);
  /// The nodes to which a step leads from some that overlap, in no order.
  NodeSet Gather(Step const& step, Start from);
  /// Appends those to which it leads from a single one.
  void AppendStep(Step const& step, Node from, VectorOf<Node>& nodes);
  /// Hands on what passes the test of a step and the predicates before the first that counts positions: in
  /// order, or backwards for axes that lead back. Answers false when it was stopped.
  bool ForEachPassing(Step const& step, Node from, Walker::Direction direction, Visit visit);

  // These hand on all nodes on an axis. The test of the step only tells which kinds of them matter.

  bool ForEachOnAxis(Step const& step, Node from, Visit visit);
  bool ForEachBackwards(Step const& step, Node from, Visit visit);
  // The same for the children of a node, and for its siblings on one side, with all below them or alone.
  enum class Side { kBefore, kBehind };
  enum class Depth { kAlone, kWithAllBelow };
  bool ForEachChild(Step const& step, Node from, Depth depth, Visit visit);
  bool ForEachSibling(Step const& step, Node from, Side side, Depth depth, Visit visit);

  // To siblings, and to whatever comes before or behind, a step leads from each node to a part of the same
  // neighbours. Where walks are long, these are found once for all siblings, or for the document.

  Extent GetExtent(Axis axis, Node node);
  /// What they all lie below.
  Node GetFamily(Axis axis, Node node) const;
  /// First those that pass the test, then what is left of them after each predicate that counts no positions.
  /// It ends before one that needs more than `Positions`.
  VectorOf<Neighbours> FindNeighbours(Step const& step, Node family);
  SomeNeighbours FindOnAxis(Neighbours const& all, Axis axis, Node from);
  /// Leaves the predicates that weren't heeded. Nothing for other steps, and as long as walks are short.
  std::optional<SomeNeighbours> FindNeighbours(Step const& step, Node from,
                                               std::span<Expression const>& predicates);

  /// Of the neighbours from which a path leads to a text, where the first ends and the last begins.
  struct Ends {
    std::uint64_t first, last;
  };
  using NeighbourTexts = std::unordered_map<std::string, Ends>;
  /// Whether it is a path of which all neighbours have a share, as in "a[not(@b = preceding-sibling::a/@b)]".
  bool LeadsFromNeighbours(Expression const& expression) const;
  NeighbourTexts FindNeighbourTexts(Expression const& path, Node family);
  /// Whether one of the nodes reads like one that such a path leads to.
  bool EqualsNeighbour(Expression const& nodes, Expression const& path, Context const& context);

  bool Passes(Expression const& predicate, Context const& context);
  /// For the predicates before the first that counts positions.
  bool PassesPredicates(Step const& step, Node node);
  /// For the others, which look at the nodes from the first on.
  void Filter(std::span<Expression const> predicates, VectorOf<Node>& nodes, std::size_t first = 0);

  /// What the function finds for an expression, remembered where that takes long.
  template <class T, class Find>
  T Recall(Answers<T>& known, Expression const& expression, Node node, Find const& find);
  /// What `GetLogical` answers, found out anew.
  bool Decide(Expression const& expression, Context const& context);
  /// All nodes but attributes for which a test holds, sorted; null when they can't be found at once.
  VectorOf<Node> const* FindHolders(Expression const& test);

  /// That of the first node.
  std::string FindText(Expression const& nodes, Context const& context);
  /// Of nodes, that text.
  Value GetPlainValue(Expression const& expression, Context const& context);
  Value Calculate(Expression const& expression, Context const& context);
  bool Compare(Operator relation, Expression const& a, Expression const& b, Context const& context);
  bool Compare(Operator relation, Value const& a, Value const& b);
  bool CompareNode(Operator relation, Node node, Value const& other);
  bool CompareSets(Operator relation, Expression const& a, Expression const& b, Context const& context);
  bool CompareSets(Operator relation, ComparedSet& a, ComparedSet& b);
  /// For equality alone.
  bool CompareText(Operator relation, std::string_view text, ComparedSet& set);

  /// Whether an expression in a predicate gives the same for all nodes.
  bool IsLasting(Expression const& expression) const { return IsShared(expression, Needs::kNothing); }
  /// Whether it gives the same at least for all children of an element.
  bool IsKept(Expression const& expression) const { return IsShared(expression, Needs::kParent); }
  bool IsShared(Expression const& expression, Needs needs) const {
    return depth_ > 0 && expression.index != 0 && expression.needs <= needs;
  }
  /// What an expression that needs no place sees of a node: where that is equal, it gives the same.
  Node GetSeen(Expression const& expression, Node node) const;
  /// The nodes that such an expression gives, found once, or once for each parent.
  ComparedSet& GetKeptNodes(Expression const& expression, Context const& context);
  NodeSet FindNodes(Expression const& expression, Context const& context);

  /// All ways to what stands within brackets lead through `Evaluate` or `ForEachNode`, which call this.
  void CheckStack() const;

  Tree& tree_;
  TextBuffer text_;
  orvane_api::StackLimit const& stack_ = orvane_api::StackLimit::OfThread();
  int depth_ = 0;  // of predicates
  Efforts efforts_;
  Answers<ComparedSet> kept_{tree_};  // without a parent for what lasts
  Answers<Value> keptValues_{tree_};
  Answers<bool> logicals_{tree_};
  Answers<VectorOf<Neighbours>> neighbours_{tree_};
  Answers<NeighbourTexts> neighbourTexts_{tree_};
  HashMapOf<unsigned, std::optional<VectorOf<Node>>> holders_;  // by the indices of tests
  std::size_t holderCount_ = 0;                                 // of all tests
};

}  // namespace orvane_xpath
