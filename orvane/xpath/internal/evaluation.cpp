/*
 * Evaluates parsed expressions for a context node, its position and the number of nodes. Evaluate
 * handles any expression, while GetLogical, GetNumber, GetText and ForEachNode go straight for the
 * type that is wanted and stop as soon as the answer is settled. Steps counted by the tree show
 * which expressions are expensive, and the answers of these are cached by expression index and by
 * the node they depend on. Comparisons choose between visiting nodes one by one and looking texts
 * up in an indexed set.
 */
#include "orvane/xpath/internal/evaluation.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "orvane/core/exception.h"
#include "orvane/xpath/internal/functions.h"
#include "orvane/xpath/internal/inversion.h"

namespace orvane_xpath {
namespace {

using Kind = Expression::Kind;
using Operator = Expression::Operator;

// A set of nodes must not come here: std::get would throw. A logical value becomes 1 or 0.
double GetPlainNumber(Value const& value) {
  if (auto const* number = std::get_if<double>(&value)) return *number;
  if (auto const* text = std::get_if<std::string>(&value)) return ToNumber(*text);
  return std::get<bool>(value);
}

bool GetPlainLogical(Value const& value) {
  if (auto const* number = std::get_if<double>(&value)) return ToLogical(*number);
  // Any text but the empty one is true, even "false" or "0".
  if (auto const* text = std::get_if<std::string>(&value)) return !text->empty();
  return std::get<bool>(value);
}

}  // namespace

// --- Values ---

void Evaluation::CheckStack() const {
  // Evaluate and ForEachNode call each other for nested expressions, and both check here, so that
  // deep nesting ends in an exception instead of a stack overflow.
  if (stack_.IsNear()) {
    throw orvane_api::Exception(kWrongExpression,
                                "XPathParserException: Too many brackets within each other.");
  }
}

Value Evaluation::Evaluate(Expression const& expression, Context const& context) {
  CheckStack();
  auto const isTrue = [&](Expression const& operand) { return GetLogical(operand, context); };
  switch (expression.kind) {
    case Kind::kNumber:
      return expression.number;
    case Kind::kText:
      return expression.text;
    case Kind::kCall:
      return expression.function->call(*this, expression, context);
    case Kind::kPath:
    case Kind::kUnion:
      return GetNodes(expression, context);
    case Kind::kNegation:
      return expression.number * GetNumber(expression.operands[0], context);
    case Kind::kOr:
      // Operands after the first true one aren't evaluated, and with "and" those after the first
      // false one.
      return std::ranges::any_of(expression.operands, isTrue);
    case Kind::kAnd:
      return std::ranges::all_of(expression.operands, isTrue);
    case Kind::kOperators:
      break;
  }
  return Calculate(expression, context);
}

template <class T, class Find>
T Evaluation::GetCached(ResultCache<T>& cache, Expression const& expression, Node node, Find const& find) {
  // Once the cost is high, answers come from the cache and no more steps are counted here. Until
  // then each answer is found anew and its steps are added, including those of expressions within
  // it.
  if (costs_.IsHigh(expression.index))
    return cache.Get(expression.index, GetCacheKey(expression, node), find);
  std::size_t const before = tree_.GetSteps();
  T answer = find();
  costs_.CountSteps(expression.index, tree_.GetSteps() - before);
  return answer;
}

bool Evaluation::GetLogical(Expression const& expression, Context const& context) {
  // The cache key has only a node, so an answer that depends on the position can't be cached.
  if (expression.needs == Needs::kPlace) return ComputeLogical(expression, context);
  if (costs_.IsHigh(expression.index) && context.node.GetKind() != Node::kAttribute) {
    // The binary search relies on FindHolders having sorted the nodes. Without holders the test is
    // evaluated for this node.
    if (auto const* holders = FindHolders(expression))
      return std::ranges::binary_search(*holders, context.node);
  }
  return GetCached(logicals_, expression, context.node, [&] { return ComputeLogical(expression, context); });
}

bool Evaluation::ComputeLogical(Expression const& expression, Context const& context) {
  auto const isTrue = [&](Expression const& operand) { return GetLogical(operand, context); };
  // One operand with a node decides, so the union needs neither collecting nor sorting.
  if (expression.kind == Kind::kUnion) return std::ranges::any_of(expression.operands, isTrue);
  if (expression.type == Type::kNodes) return bool(GetFirstNode(expression, context));
  return GetPlainLogical(Evaluate(expression, context));
}

// Turns a test around: instead of asking each node, it finds all nodes for which the test holds,
// once for each index. Returns null if the test can't be inverted or too many nodes are held
// already.
VectorOf<Node> const* Evaluation::FindHolders(Expression const& test) {
  constexpr std::size_t kMost = 16'000'000;  // they take 256 MB
  // The entry is made even if no inversion follows, so a test that can't be inverted isn't tried
  // again.
  auto const [known, isNew] = holders_.try_emplace(test.index);
  std::optional<VectorOf<Node>>& holders = known->second;
  std::optional<Expression> const inverse = isNew && holderCount_ < kMost ? Invert(test) : std::nullopt;
  if (inverse) {
    VectorOf<Node> found;
    // The inverse starts from an empty context, so its result can serve for any node asked about
    // later.
    FollowPath(*inverse, Context(), [&](Node node) {
      found.push_back(node);
      return true;
    });
    std::ranges::sort(found);
    holderCount_ += found.size();
    holders = std::move(found);
  }
  return holders ? &*holders : nullptr;
}

double Evaluation::GetNumber(Expression const& expression, Context const& context) {
  // The text of the first node decides, and an empty set counts as an empty text.
  if (expression.type == Type::kNodes && !IsKept(expression)) return ToNumber(FindText(expression, context));
  return GetPlainNumber(GetPlainValue(expression, context));
}

std::string Evaluation::GetText(Expression const& expression, Context const& context) {
  if (expression.type == Type::kNodes && !IsKept(expression)) return FindText(expression, context);
  Value value = GetPlainValue(expression, context);
  if (auto const* number = std::get_if<double>(&value)) return ToText(*number);
  if (auto* text = std::get_if<std::string>(&value)) return std::move(*text);
  return ToText(std::get<bool>(value));
}

std::string Evaluation::FindText(Expression const& nodes, Context const& context) {
  Node const first = GetFirstNode(nodes, context);
  // The copy keeps the result independent of text_, which later calls use again.
  return first ? std::string(tree_.GetText(first, text_)) : std::string();
}

Value Evaluation::GetPlainValue(Expression const& expression, Context const& context) {
  auto const find = [&] {
    return expression.type == Type::kNodes ? FindText(expression, context) : Evaluate(expression, context);
  };
  // Don't cache texts that belong to a single node: they would fill the memory.
  Needs const most = expression.type == Type::kNumber ? Needs::kNode : Needs::kParent;
  bool const isLiteral = expression.kind == Kind::kNumber || expression.kind == Kind::kText;
  // The comparison relies on the order of the Needs values. A number may be cached for each node,
  // but a text only if siblings share it, and a literal is at hand anyway.
  return isLiteral || expression.needs > most ? find()
                                              : GetCached(keptValues_, expression, context.node, find);
}

// Works from left to right, and each operand's joint is the operator before it. 3 > 2 > 1 first
// gives true, which then counts as 1, and 1 > 1 is false. 10 - 4 - 3 gives 6 and then 3.
Value Evaluation::Calculate(Expression const& expression, Context const& context) {
  std::vector<Expression> const& operands = expression.operands;
  if (expression.type == Type::kLogical) {
    bool holds = Compare(operands[1].joint, operands[0], operands[1], context);
    for (std::size_t i = 2; i < operands.size(); ++i) {
      bool const areNodes = operands[i].type == Type::kNodes;
      // The result so far is logical, so nodes only count as whether there are any. As a set they
      // would fit no plain value.
      holds = Compare(operands[i].joint, holds,
                      areNodes ? GetLogical(operands[i], context) : Evaluate(operands[i], context));
    }
    return holds;
  }
  double result = GetNumber(operands[0], context);
  for (std::size_t i = 1; i < operands.size(); ++i) {
    double const operand = GetNumber(operands[i], context);
    switch (operands[i].joint) {
      case Operator::kPlus:
        result += operand;
        break;
      case Operator::kMinus:
        result -= operand;
        break;
      case Operator::kTimes:
        result *= operand;
        break;
      case Operator::kDivide:
        result /= operand;
        break;
      default:
        // The remainder has the sign of the first operand: -5 mod 2 is -1.
        result = std::fmod(result, operand);
    }
  }
  return result;
}

// --- Comparisons ---

namespace {

bool IsEquality(Operator relation) { return relation == Operator::kEqual || relation == Operator::kNotEqual; }

// If a number is NaN, only kNotEqual holds.
template <class T>
bool Holds(Operator relation, T const& a, T const& b) {
  switch (relation) {
    case Operator::kEqual:
      return a == b;
    case Operator::kNotEqual:
      return a != b;
    case Operator::kLess:
      return a < b;
    case Operator::kLessOrEqual:
      return a <= b;
    case Operator::kGreater:
      return a > b;
    default:
      return a >= b;
  }
}

/// The relation of b to a that is equivalent to the given one of a to b.
Operator Mirror(Operator relation) {
  // 2 < 5 becomes 5 > 2, while equality and inequality stay as they are.
  switch (relation) {
    case Operator::kLess:
      return Operator::kGreater;
    case Operator::kLessOrEqual:
      return Operator::kGreaterOrEqual;
    case Operator::kGreater:
      return Operator::kLess;
    case Operator::kGreaterOrEqual:
      return Operator::kLessOrEqual;
    default:
      return relation;
  }
}

}  // namespace

// The order of the cases matters. Logical values come first because they turn a whole set into one
// truth value; after that, a set is compared by its nodes, and one node for which the relation
// holds is enough.
bool Evaluation::Compare(Operator relation, Expression const& a, Expression const& b,
                         Context const& context) {
  bool const hasLogical = a.type == Type::kLogical || b.type == Type::kLogical;
  bool const areNodes = a.type == Type::kNodes, areOthersNodes = b.type == Type::kNodes;
  if (hasLogical && (areNodes || areOthersNodes || IsEquality(relation)))
    return Holds<double>(relation, GetLogical(a, context), GetLogical(b, context));
  if (!areNodes && !areOthersNodes)
    return Compare(relation, GetPlainValue(a, context), GetPlainValue(b, context));
  if (areNodes && areOthersNodes) return CompareSets(relation, a, b, context);
  // Puts the nodes first, so that the rest handles one case only: 2 < path becomes path > 2.
  if (!areNodes) return Compare(Mirror(relation), b, a, context);

  Value const other = GetPlainValue(b, context);
  auto const* const text = std::get_if<std::string>(&other);
  // A kept set is likely to be asked again, so the index of its texts is used instead of a walk
  // over its nodes.
  if (text && IsEquality(relation) && IsKept(a))
    return CompareText(relation, *text, GetKeptNodes(a, context));
  bool isFound = false;
  ForEachNode(a, context, [&](Node node) {
    isFound = CompareNode(relation, node, other);
    // The walk ends at the first node that fits. With no nodes at all the result is false, even
    // for kNotEqual.
    return !isFound;
  });
  return isFound;
}

bool Evaluation::CompareSets(Operator relation, Expression const& a, Expression const& b,
                             Context const& context) {
  if (relation == Operator::kEqual && LeadsFromNeighbours(b)) return EqualsNeighbour(a, b, context);
  // Equality works both ways, so the operands can change places without Mirror.
  if (relation == Operator::kEqual && LeadsFromNeighbours(a)) return EqualsNeighbour(b, a, context);
  // These own the sets that aren't kept and must live as long as the references to them below.
  std::optional<ComparedSet> ownA, ownB;
  auto const get = [&](Expression const& operand, std::optional<ComparedSet>& own) -> ComparedSet& {
    return IsKept(operand) ? GetKeptNodes(operand, context) : own.emplace(tree_, GetNodes(operand, context));
  };
  ComparedSet &first = get(a, ownA), &second = get(b, ownB);
  // The second set gets an index of texts: a kept set, which may have one already, or else the smaller set.
  bool const isSmaller = first.GetSet().nodes.size() < second.GetSet().nodes.size();
  // If neither is kept and a has 3 nodes and b has 50, they are turned: the 50 texts are looked up
  // in an index of 3.
  bool const isTurned = IsKept(a) == IsKept(b) ? isSmaller : IsKept(a);
  return isTurned ? CompareSets(Mirror(relation), second, first) : CompareSets(relation, first, second);
}

// Equality compares as logical values if one is logical, as texts if both are, and else as
// numbers. The other relations always compare numbers, so '10' < '9' is false.
bool Evaluation::Compare(Operator relation, Value const& a, Value const& b) {
  bool const hasLogical = std::holds_alternative<bool>(a) || std::holds_alternative<bool>(b);
  if (hasLogical && IsEquality(relation))
    return Holds<double>(relation, GetPlainLogical(a), GetPlainLogical(b));
  auto const* aText = std::get_if<std::string>(&a);
  auto const* bText = std::get_if<std::string>(&b);
  if (aText && bText && IsEquality(relation)) return Holds(relation, *aText, *bText);
  return Holds(relation, GetPlainNumber(a), GetPlainNumber(b));
}

bool Evaluation::CompareNode(Operator relation, Node node, Value const& other) {
  std::string_view const text = tree_.GetText(node, text_);
  auto const* otherText = std::get_if<std::string>(&other);
  if (otherText && IsEquality(relation)) return Holds<std::string_view>(relation, text, *otherText);
  return Holds(relation, ToNumber(text), GetPlainNumber(other));
}

bool Evaluation::CompareText(Operator relation, std::string_view text, ComparedSet& set) {
  if (set.GetSet().nodes.empty()) return false;
  // If the set has two different texts, at least one of them differs from `text`.
  if (relation == Operator::kNotEqual && set.CountTexts() > 1) return true;
  // For kNotEqual the set has just one text here, so the relation holds exactly if that text isn't
  // the given one.
  return set.HasText(text) == (relation == Operator::kEqual);
}

/// Whether the relation holds for some node of one set and some of the other.
bool Evaluation::CompareSets(Operator relation, ComparedSet& a, ComparedSet& b) {
  VectorOf<Node> const& nodes = a.GetSet().nodes;
  if (nodes.empty() || b.GetSet().nodes.empty()) return false;
  if (IsEquality(relation)) {
    // The view may lie in text_, which stays untouched meanwhile: the set reads its texts into
    // buffers of its own.
    return std::ranges::any_of(
        nodes, [&](Node node) { return CompareText(relation, tree_.GetText(node, text_), b); });
  }
  // The smallest and the largest numbers decide.
  bool const isLess = relation == Operator::kLess || relation == Operator::kLessOrEqual;
  // For less, the lowest of a meets the highest of b: {3, 8} < {1, 5} holds as 3 < 5. A set
  // without numbers gives NaN, and the result is false.
  return Holds(relation, a.GetExtreme(isLess), b.GetExtreme(!isLess));
}

// --- Nodes ---

NodeSet Evaluation::GetNodes(Expression const& expression, Context const& context) {
  return IsLasting(expression) ? GetKeptNodes(expression, context).GetSet() : FindNodes(expression, context);
}

NodeSet Evaluation::FindNodes(Expression const& expression, Context const& context) {
  if (expression.kind == Kind::kCall) {
    return std::get<NodeSet>(expression.function->call(*this, expression, context));
  }
  NodeSet set;
  auto const append = [&](Node node) {
    set.nodes.push_back(node);
    return true;
  };
  if (expression.kind == Kind::kPath) {
    set.shape = FollowPath(expression, context, append);
  } else {
    // The operands add their nodes one after another, so the set needs sorting before it has the
    // order of the tree.
    for (Expression const& operand : expression.operands) ForEachNode(operand, context, append);
    tree_.Sort(set);
  }
  return set;
}

std::size_t Evaluation::CountNodes(Expression const& expression, Context const& context) {
  if (IsKept(expression)) return GetKeptNodes(expression, context).GetSet().nodes.size();
  if (IsRelativePath(expression) && expression.steps.size() == 1) {
    std::span<Expression const> predicates;
    auto const neighbours = FindNeighbours(expression.steps[0], context.node, predicates);
    // The size is the answer only if no predicates are left that could still reject some of these
    // nodes.
    if (neighbours && predicates.empty()) return neighbours->GetSize();
  }
  std::size_t count = 0;
  // The condition is true after each increment, so the walk goes on to the end.
  ForEachNode(expression, context, [&](Node) { return ++count > 0; });
  return count;
}

Node Evaluation::GetFirstNode(Expression const& expression, Context const& context) {
  Node first;
  ForEachNode(expression, context, [&](Node node) {
    first = node;
    // Stops at once, so a path is followed no further than to its first node. Without any, the
    // empty Node is returned.
    return false;
  });
  return first;
}

Node Evaluation::GetCacheKey(Expression const& expression, Node node) const {
  // All nodes share one entry if the expression needs nothing from the context, and siblings share
  // one if it needs only their parent.
  if (expression.needs == Needs::kNothing) return Node();
  return expression.needs == Needs::kParent ? tree_.GetParent(node) : node;
}

ComparedSet& Evaluation::GetKeptNodes(Expression const& expression, Context const& context) {
  return kept_.Get(expression.index, GetCacheKey(expression, context.node),
                   [&] { return ComparedSet(tree_, FindNodes(expression, context)); });
}

// Hands over nodes until the visitor returns false. A path passes them on without a set being
// built first, while unions and calls are found completely beforehand.
Shape Evaluation::ForEachNode(Expression const& expression, Context const& context, Visit visit) {
  CheckStack();
  auto const visitAll = [&](NodeSet const& set) {
    for (Node const node : set.nodes) {
      if (!visit(node)) break;
    }
    return set.shape;
  };
  if (IsLasting(expression)) return visitAll(GetKeptNodes(expression, context).GetSet());
  if (expression.kind == Kind::kPath) return FollowPath(expression, context, visit);
  return visitAll(FindNodes(expression, context));
}

}  // namespace orvane_xpath
