#include "orvane/xpath/internal/evaluation.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_set>
#include <utility>

#include "orvane/xpath/internal/functions.h"

namespace orvane_xpath {
namespace {

using Kind = Expression::Kind;
using Operator = Expression::Operator;

constexpr std::size_t kNoLimit = std::numeric_limits<std::size_t>::max();

bool IsReverse(Axis axis) {
  return axis == Axis::kAncestor || axis == Axis::kAncestorOrSelf || axis == Axis::kPreceding ||
         axis == Axis::kPrecedingSibling;
}

/// How many nodes it takes to know which ones a step keeps: three for "[3]".
std::size_t GetLimit(Step const& step) {
  if (step.predicates.empty() || step.predicates[0].kind != Kind::kNumber || IsReverse(step.axis))
    return kNoLimit;
  double const number = step.predicates[0].number;
  return number >= 1 && number < 1e15 ? static_cast<std::size_t>(number) : 0;
}

bool VisitAll(std::span<Node const> nodes, Visit visit) { return std::ranges::all_of(nodes, visit); }

Walker::Scope GetScope(NodeTest const& test) {
  bool const findsTexts = test.kind == NodeTest::kAnyNode || test.kind == NodeTest::kText;
  return findsTexts ? Walker::kElementsAndTexts : Walker::kElements;
}

}  // namespace

// --- Values ---

Value Evaluation::Evaluate(Expression const& expression, Context const& context) {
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
      return std::ranges::any_of(expression.operands, isTrue);
    case Kind::kAnd:
      return std::ranges::all_of(expression.operands, isTrue);
    case Kind::kOperators:
      break;
  }
  return Calculate(expression, context);
}

bool Evaluation::GetLogical(Expression const& expression, Context const& context) {
  if (expression.type == Type::kNodes) return bool(GetFirstNode(expression, context));
  Value const value = Evaluate(expression, context);
  if (auto const* number = std::get_if<double>(&value)) return ToLogical(*number);
  if (auto const* text = std::get_if<std::string>(&value)) return !text->empty();
  return std::get<bool>(value);
}

double Evaluation::GetNumber(Expression const& expression, Context const& context) {
  if (expression.type == Type::kNodes) return ToNumber(GetText(expression, context));
  Value const value = Evaluate(expression, context);
  if (auto const* number = std::get_if<double>(&value)) return *number;
  if (auto const* text = std::get_if<std::string>(&value)) return ToNumber(*text);
  return std::get<bool>(value);
}

std::string Evaluation::GetText(Expression const& expression, Context const& context) {
  if (expression.type == Type::kNodes) {
    Node const first = GetFirstNode(expression, context);
    return first ? std::string(tree_.GetText(first, text_)) : std::string();
  }
  Value const value = Evaluate(expression, context);
  if (auto const* number = std::get_if<double>(&value)) return ToText(*number);
  if (auto const* text = std::get_if<std::string>(&value)) return *text;
  return ToText(std::get<bool>(value));
}

Value Evaluation::Calculate(Expression const& expression, Context const& context) {
  std::vector<Expression> const& operands = expression.operands;
  if (expression.type == Type::kLogical) {
    bool holds = Compare(operands[1].joint, operands[0], operands[1], context);
    for (std::size_t i = 2; i < operands.size(); ++i) {
      holds = Compare(operands[i].joint, Value(holds), Evaluate(operands[i], context));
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
        result = std::fmod(result, operand);
    }
  }
  return result;
}

// --- Comparisons ---

namespace {

bool IsEquality(Operator relation) { return relation == Operator::kEqual || relation == Operator::kNotEqual; }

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

/// The relation of b to a that says the same as the given one of a to b.
Operator Mirror(Operator relation) {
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

double GetPlainNumber(Value const& value) {
  if (auto const* number = std::get_if<double>(&value)) return *number;
  if (auto const* text = std::get_if<std::string>(&value)) return ToNumber(*text);
  return std::get<bool>(value);
}

bool GetPlainLogical(Value const& value) {
  if (auto const* nodes = std::get_if<NodeSet>(&value)) return !nodes->nodes.empty();
  if (auto const* number = std::get_if<double>(&value)) return ToLogical(*number);
  if (auto const* text = std::get_if<std::string>(&value)) return !text->empty();
  return std::get<bool>(value);
}

}  // namespace

bool Evaluation::Compare(Operator relation, Expression const& a, Expression const& b,
                         Context const& context) {
  auto const isPlain = [](Expression const& operand) {
    return operand.type == Type::kNumber || operand.type == Type::kText;
  };
  if (isPlain(a) && b.type == Type::kNodes) return Compare(Mirror(relation), b, a, context);
  if (a.type != Type::kNodes || !isPlain(b)) {
    return Compare(relation, Evaluate(a, context), Evaluate(b, context));
  }
  Value const other = Evaluate(b, context);
  bool isFound = false;
  ForEachNode(a, context, [&](Node node) {
    isFound = CompareNode(relation, node, other);
    return !isFound;
  });
  return isFound;
}

bool Evaluation::Compare(Operator relation, Value const& a, Value const& b) {
  auto const* aNodes = std::get_if<NodeSet>(&a);
  auto const* bNodes = std::get_if<NodeSet>(&b);
  if (aNodes && bNodes) return CompareSets(relation, *aNodes, *bNodes);
  if (std::holds_alternative<bool>(a) || std::holds_alternative<bool>(b)) {
    return Holds<double>(relation, GetPlainLogical(a), GetPlainLogical(b));
  }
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

/// Whether the relation holds for some node of one set and some of the other.
bool Evaluation::CompareSets(Operator relation, NodeSet const& a, NodeSet const& b) {
  if (a.nodes.empty() || b.nodes.empty()) return false;
  if (IsEquality(relation)) {
    std::unordered_set<std::string> texts;
    for (Node node : a.nodes) texts.emplace(tree_.GetText(node, text_));
    // Two different texts in one set differ from whatever is in the other.
    if (relation == Operator::kNotEqual && texts.size() > 1) return true;
    return std::ranges::any_of(b.nodes, [&](Node node) {
      return texts.contains(std::string(tree_.GetText(node, text_))) == (relation == Operator::kEqual);
    });
  }
  // The smallest and the largest numbers decide.
  auto const isLess = relation == Operator::kLess || relation == Operator::kLessOrEqual;
  auto const findExtreme = [&](NodeSet const& set, bool isLowest) {
    double extreme = std::numeric_limits<double>::quiet_NaN();
    for (Node node : set.nodes) {
      double const number = ToNumber(tree_.GetText(node, text_));
      extreme = isLowest ? std::fmin(extreme, number) : std::fmax(extreme, number);
    }
    return extreme;
  };
  return Holds(relation, findExtreme(a, isLess), findExtreme(b, !isLess));
}

// --- Nodes ---

NodeSet Evaluation::GetNodes(Expression const& expression, Context const& context) {
  if (expression.kind == Kind::kCall) {
    return std::get<NodeSet>(expression.function->call(*this, expression, context));
  }
  NodeSet set;
  auto const append = [&](Node node) {
    set.nodes.push_back(node);
    return true;
  };
  if (expression.kind == Kind::kPath) {
    set.isFlat = ForEachNode(expression, context, append);
  } else {
    for (Expression const& operand : expression.operands) ForEachNode(operand, context, append);
    tree_.Sort(set);
  }
  return set;
}

Node Evaluation::GetFirstNode(Expression const& expression, Context const& context) {
  Node first;
  ForEachNode(expression, context, [&](Node node) {
    first = node;
    return false;
  });
  return first;
}

bool Evaluation::ForEachNode(Expression const& expression, Context const& context, Visit visit) {
  bool const isLasting = expression.isAbsolute && depth_ > 0;
  if (expression.kind == Kind::kPath && !isLasting) return FollowPath(expression, context, visit);

  NodeSet made;
  NodeSet const* set = &made;
  if (!isLasting) {
    made = GetNodes(expression, context);
  } else if (auto const known = known_.find(&expression); known != known_.end()) {
    set = &known->second;
  } else {
    made.isFlat = FollowPath(expression, context, [&](Node node) {
      made.nodes.push_back(node);
      return true;
    });
    set = &(known_[&expression] = std::move(made));
  }
  VisitAll(set->nodes, visit);
  return set->isFlat;
}

bool Evaluation::FollowPath(Expression const& path, Context const& context, Visit visit) {
  std::span<Step const> steps = path.steps;
  Node const start = path.isAbsolute ? tree_.GetDocument() : context.node;
  NodeSet set;
  Start from{{&start, 1}};
  if (!path.operands.empty()) {
    // "(...)[1]" needs no more than the first.
    std::size_t const limit = !steps.empty() && steps[0].axis == Axis::kAll ? GetLimit(steps[0]) : kNoLimit;
    set.isFlat = ForEachNode(path.operands[0], context, [&](Node node) {
      set.nodes.push_back(node);
      return set.nodes.size() < limit;
    });
    from = {set.nodes, set.isFlat};
  }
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
  constexpr std::size_t kNone = kNoLimit;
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
  std::size_t const limit = GetLimit(step);
  if (limit == 0) return;
  ForEachOnAxis(step, from, [&](Node node) {
    nodes.push_back(node);
    return nodes.size() - first < limit;
  });
  if (IsReverse(step.axis)) std::reverse(nodes.begin() + first, nodes.end());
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
  Walker::Scope const scope = from.GetKind() == Node::kText ? Walker::kElementsAndTexts : GetScope(step.test);
  Walker walker(tree_, scope);
  walker.Enter(parent);
  bool isTaken = isBefore;
  while (Node const node = walker.Next()) {
    if (node == from) {
      if (isBefore) return true;
      isTaken = true;
      continue;
    }
    if (!isTaken) continue;
    if (!visit(node)) return false;
    if (goesDown) walker.Enter(node);
  }
  return true;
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
      bool const passes = predicate.type == Type::kNumber
                              ? GetNumber(predicate, context) == static_cast<double>(context.position)
                              : GetLogical(predicate, context);
      if (passes) nodes[kept++] = nodes[i];
    }
    nodes.resize(kept);
  }
  --depth_;
}

}  // namespace orvane_xpath
