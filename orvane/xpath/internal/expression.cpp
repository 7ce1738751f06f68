/*
 * Turns the text of an XPath expression into a tree of expressions and steps by recursive descent.
 * Control goes from the weakest operators down to signs, unions, paths and primary expressions,
 * and comes back to the top for whatever stands in brackets. All methods share one place in the
 * text, which those that look ahead must set back. While the tree grows, it also gets what the
 * evaluation uses to save work: types, needs, ranges of positions, wanted ids and joined steps.
 * Any error ends the parse with an exception.
 */
#include "orvane/xpath/internal/expression.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <xercesc/util/XMLChar.hpp>

#include "orvane/core/exception.h"
#include "orvane/core/internal/stack_limit.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/model/internal/classes/namespace.h"
#include "orvane/xpath/internal/functions.h"
#include "orvane/xpath/internal/value.h"

namespace orvane_xpath {

using namespace orvane_api;

namespace {

using Kind = Expression::Kind;
using Operator = Expression::Operator;

/// The most brackets that may be nested, however large the stack is.
constexpr int kDeepest = 200;

// "or" and "and" keep `kNone`, because the kind of their expression already tells them apart. Rows
// with fewer than four operators are filled up with empty texts.
struct OperatorName {
  std::u16string_view text;
  Operator meaning = Operator::kNone;
};
/// The operators by precedence, the weakest first. Of those that begin alike, the longest comes first.
constexpr OperatorName kRanks[][4] = {
    {{u"or"}},
    {{u"and"}},
    {{u"=", Operator::kEqual}, {u"!=", Operator::kNotEqual}},
    {{u"<=", Operator::kLessOrEqual},
     {u"<", Operator::kLess},
     {u">=", Operator::kGreaterOrEqual},
     {u">", Operator::kGreater}},
    {{u"+", Operator::kPlus}, {u"-", Operator::kMinus}},
    {{u"*", Operator::kTimes}, {u"div", Operator::kDivide}, {u"mod", Operator::kModulo}},
};
// A rank is the index of a row, and `ParseOperators` compares it with 0 and 1 to recognize "or"
// and "and". Moving rows means changing that method too.
constexpr int kWeakest = 0, kStrongest = std::size(kRanks) - 1;

// `Axis::kAll` has no name here, so no text can ask for it; only `ParsePath` sets it.
constexpr std::pair<std::u16string_view, Axis> kAxes[] = {
    {u"ancestor", Axis::kAncestor},
    {u"ancestor-or-self", Axis::kAncestorOrSelf},
    {u"attribute", Axis::kAttribute},
    {u"child", Axis::kChild},
    {u"descendant", Axis::kDescendant},
    {u"descendant-or-self", Axis::kDescendantOrSelf},
    {u"following", Axis::kFollowing},
    {u"following-sibling", Axis::kFollowingSibling},
    {u"namespace", Axis::kNamespace},
    {u"parent", Axis::kParent},
    {u"preceding", Axis::kPreceding},
    {u"preceding-sibling", Axis::kPrecedingSibling},
    {u"self", Axis::kSelf},
};

// This table also tells `StartsPrimary` which names before a bracket are not functions.
constexpr std::pair<std::u16string_view, NodeTest::Kind> kNodeTypes[] = {
    {u"node", NodeTest::kAnyNode},
    {u"text", NodeTest::kText},
    {u"comment", NodeTest::kNothing},
    {u"processing-instruction", NodeTest::kNothing},
};

// The result points into the table, or is null for an unknown name.
template <class Table>
auto Find(Table const& table, std::u16string_view name) {
  auto const found = std::ranges::find(table, name, [](auto const& entry) { return entry.first; });
  return found == std::end(table) ? nullptr : &found->second;
}

bool IsDigit(char16_t unit) { return unit >= u'0' && unit <= u'9'; }
// Names here have no colon, so `TakeName` stops at one and its callers deal with prefixes and "::"
// themselves.
bool IsNameStart(char16_t unit) { return xercesc::XMLChar1_0::isFirstNCNameChar(unit); }
bool IsNameUnit(char16_t unit) { return xercesc::XMLChar1_0::isNCNameChar(unit); }

// An object serves for a single parse, since the place, the depth and the count are never reset.
class Parser {
 public:
  explicit Parser(std::u16string_view text) : text_(text) {}

  Expression ParseAll() {
    Expression parsed = ParseOperators(kWeakest);
    // The operators stop at the first thing they can't use, so for "a b" the rest is noticed only
    // here.
    if (Peek()) Fail("Unexpected text");
    return parsed;
  }

 private:
  /// The message tells the reason and the current place, or the given one.
  [[noreturn]] void Fail(String const& reason) const { Fail(reason, at_); }
  [[noreturn]] void Fail(String const& reason, std::size_t place) const {
    // Places count from 0, but the message counts characters from 1.
    String const where = place < text_.size() ? String::Format(" at character %zu of \"", place + 1)
                                              : String(" at the end of \"");
    throw Exception(kWrongExpression, "XPathParserException: " + reason + where + String(text_) + "\".");
  }
  [[noreturn]] static void FailWithoutNodes() {
    throw Exception(kWrongExpression, "XalanXPathException: The expression does not evaluate to a node-set.");
  }
  static void RequireNodes(Expression const& expression) {
    if (expression.type != Type::kNodes) FailWithoutNodes();
  }

  // --- Tokens ---

  char16_t GetUnit(std::size_t place) const { return place < text_.size() ? text_[place] : u'\0'; }
  /// The next unit that isn't white space, 0 at the end.
  char16_t Peek() {
    while (at_ < text_.size() && IsSpace(text_[at_])) ++at_;
    return GetUnit(at_);
  }
  bool Accept(std::u16string_view token) {
    Peek();
    if (!text_.substr(at_).starts_with(token)) return false;
    // Without this, the "or" in "order" would be taken for an operator. Signs such as "<" need no
    // such check.
    if (IsNameStart(token[0]) && IsNameUnit(GetUnit(at_ + token.size()))) return false;  // of a longer name
    at_ += token.size();
    return true;
  }
  void Expect(char16_t token) {
    if (!Accept({&token, 1})) Fail("Expected \"" + String(token, 1) + "\"");
  }
  // A hyphen may be part of a name, so "a-b" is one name, while "a - b" is a subtraction.
  std::u16string_view TakeName() {
    if (!IsNameStart(Peek())) Fail("Expected a name");
    std::size_t const start = at_;
    while (IsNameUnit(GetUnit(at_))) ++at_;
    return text_.substr(start, at_ - start);
  }

  // --- Expressions ---

  Expression Make(Kind kind, Type type, Needs needs = Needs::kNothing) {
    Expression made;
    // Steps take their indices from the same count, so the two never share one. The first index is
    // 1, as `Evaluation::IsShared` takes 0 to mean that nothing may be shared.
    made.index = ++count_;
    made.kind = kind;
    made.type = type;
    made.needs = needs;
    return made;
  }
  static void AddOperand(Expression& expression, Expression operand) {
    // An expression depends on at least as much as each of its operands. Predicates are kept in
    // steps and don't pass through here, so a position counted inside a path does not make the
    // whole path depend on one.
    expression.needs = std::max(expression.needs, operand.needs);
    expression.operands.push_back(std::move(operand));
  }

  // --- Operators ---

  std::optional<Operator> AcceptOperator(int rank) {
    for (OperatorName const& name : kRanks[rank]) {
      // The fillers must be skipped before the call, as `Accept` reads the first unit of its
      // token.
      if (!name.text.empty() && Accept(name.text)) return name.meaning;
    }
    return std::nullopt;
  }

  /// Parses operators of the rank `weakest` and of all stronger ones.
  Expression ParseOperators(int weakest) {
    // In "1+2*3", the first operand is 1 and rank 5 finds nothing. Rank 4 finds "+" and parses its
    // right side from rank 5 on, which takes "2*3" as a whole.
    Expression parsed = ParseNegation();
    for (int rank = kStrongest; rank >= weakest; --rank) {
      std::optional<Operator> joint = AcceptOperator(rank);
      if (!joint) continue;
      Kind const kind = rank == 0 ? Kind::kOr : rank == 1 ? Kind::kAnd : Kind::kOperators;
      // This needs `kPlus` and the other arithmetic operators to come after `kNone` and the
      // comparisons in the enumeration.
      Expression joined = Make(kind, *joint >= Operator::kPlus ? Type::kNumber : Type::kLogical);
      AddOperand(joined, std::move(parsed));
      for (; joint; joint = AcceptOperator(rank)) {
        // Operators of the same rank end up in one list, so "1-2-3" gives three operands to be
        // joined from left to right. Behind the strongest rank, the inner call runs no loop and
        // parses just a negation.
        AddOperand(joined, ParseOperators(rank + 1));
        // Each operator is stored with the operand on its right; the first operand has none.
        joined.operands.back().joint = *joint;
      }
      parsed = std::move(joined);
    }
    return parsed;
  }

  Expression ParseNegation() {
    int signs = 0;
    while (Accept(u"-")) ++signs;
    Expression operand = ParseUnion();
    if (signs == 0) return operand;
    // Two signs cancel each other, but still convert the operand to a number.
    Expression negation = Make(Kind::kNegation, Type::kNumber);
    // The factor is kept in the field that holds the value of a literal: "---a" gives -1 and "--a"
    // gives 1.
    negation.number = signs % 2 ? -1 : 1;
    AddOperand(negation, std::move(operand));
    return negation;
  }

  Expression ParseUnion() {
    Expression first = ParsePath();
    // A single operand passes through with whatever type it has; only "|" demands nodes on both
    // sides.
    if (Peek() != u'|') return first;
    RequireNodes(first);
    Expression joined = Make(Kind::kUnion, Type::kNodes);
    AddOperand(joined, std::move(first));
    while (Accept(u"|")) {
      AddOperand(joined, ParsePath());
      RequireNodes(joined.operands.back());
    }
    return joined;
  }

  // --- Paths ---

  Expression ParsePath() {
    // If a primary expression turns out to stand alone, this index stays unused. Gaps do no harm,
    // as indices need only differ.
    Expression path = Make(Kind::kPath, Type::kNodes);
    if (StartsPrimary()) {
      Expression primary = ParsePrimary();
      if (Peek() != u'[' && Peek() != u'/') return primary;
      RequireNodes(primary);
      AddOperand(path, std::move(primary));
      if (Peek() == u'[') {
        // These predicates apply to all nodes of the primary expression together: "(//a)[1]" gives
        // one node, while "//a[1]" gives the first "a" of each parent.
        Step all;
        all.axis = Axis::kAll;
        ParsePredicates(all);
        path.steps.push_back(std::move(all));
      }
      if (Peek() != u'/') return path;
    } else if (Peek() == u'/') {
      // The needs stay at `kNothing`, because such a path leads to the same nodes from everywhere
      // in the tree.
      path.isAbsolute = true;
      // "//" is left for the loop below, which adds the step that it stands for.
      if (GetUnit(at_ + 1) != u'/') {
        Accept(u"/");
        if (!StartsStep()) return path;
        ParseStep(path);
      }
    } else {
      ParseStep(path);
      // The first step decides this. "../a" gives the same nodes for all children of an element,
      // so `Evaluation` can find them once for each parent.
      path.needs = path.steps[0].axis == Axis::kParent ? Needs::kParent : Needs::kNode;
    }
    while (Peek() == u'/') {
      // "//" must be tried first, as "/" would match its beginning.
      bool const isDescent = Accept(u"//");
      if (isDescent) {
        path.steps.emplace_back().axis = Axis::kDescendantOrSelf;
      } else {
        Accept(u"/");
      }
      ParseStep(path);
      if (isDescent) JoinDescent(path.steps);
    }
    return path;
  }

  /// Turns "//name" into a single step, which needs only one walk, unless positions among siblings count.
  static void JoinDescent(std::vector<Step>& steps) {
    Step& last = steps.back();
    if (last.axis != Axis::kChild && last.axis != Axis::kAttribute) return;
    // "//a[2]" means the second "a" of each parent. As a descendant step it would give the second
    // of all, so it stays a child step that starts from all nodes below.
    last.startsBelow = last.axis == Axis::kAttribute || last.countsPositions;
    if (!last.startsBelow) last.axis = Axis::kDescendant;
    // Removes the step that "//" has added. The reference `last` must not be used after this,
    // since the erasure moves the steps.
    steps.erase(steps.end() - 2);
  }

  bool StartsStep() {
    char16_t const unit = Peek();
    // A "*" behind a leading "/" thus starts a step and is no multiplication.
    return unit == u'@' || unit == u'.' || unit == u'*' || IsNameStart(unit);
  }

  void ParseStep(Expression& path) {
    Step step;
    step.index = ++count_;
    // ".." must come before ".", which would match its first half. Neither form takes predicates,
    // so "..[1]" fails later as unexpected text.
    if (Accept(u"..")) {
      step.axis = Axis::kParent;
    } else if (Accept(u".")) {
      step.axis = Axis::kSelf;
    } else {
      step.axis = ParseAxis();
      step.test = ParseNodeTest(step.axis);
      ParsePredicates(step);
      // Only the first predicate may give the id. In "a[2][@id='x']", the position is counted
      // before the id matters.
      if (!step.predicates.empty()) step.wantedId = FindWantedId(step.predicates[0]);
    }
    path.steps.push_back(std::move(step));
  }

  /// The text in "@id='...'", empty for any other expression.
  static std::string FindWantedId(Expression const& predicate) {
    // "and" and "or" drop out here as well, because their joint is `kNone`. The id must be on the
    // right: "'x' = @id" is not recognized.
    if (predicate.operands.size() != 2 || predicate.operands[1].joint != Operator::kEqual) return {};
    Expression const& path = predicate.operands[0];
    Expression const& id = predicate.operands[1];
    if (!IsRelativePath(path) || path.steps.size() != 1 || id.kind != Kind::kText) return {};
    Step const& step = path.steps[0];
    bool const isId = step.axis == Axis::kAttribute && !step.startsBelow && step.predicates.empty() &&
                      step.test.kind == NodeTest::kName && step.test.name == u"id";
    return isId ? id.text : std::string();
  }

  Axis ParseAxis() {
    if (Accept(u"@")) return Axis::kAttribute;
    if (!IsNameStart(Peek())) return Axis::kChild;
    std::size_t const start = at_;
    std::u16string_view const name = TakeName();
    if (!Accept(u"::")) {
      // Without "::" the name is that of an element, even if it is spelled like an axis, so it is
      // left for `ParseNodeTest`.
      at_ = start;
      return Axis::kChild;
    }
    Axis const* const axis = Find(kAxes, name);
    if (!axis) Fail("Unknown axis \"" + String(name) + "\"", start);
    return *axis;
  }

  NodeTest ParseNodeTest(Axis axis) {
    NodeTest test;
    if (Accept(u"*")) {
      test.kind = NodeTest::kAnyName;
      return test;
    }
    std::size_t const start = at_;
    std::u16string_view const name = TakeName();
    // `GetUnit` skips no white space, so a prefix, its colon and the name must stand together.
    if (GetUnit(at_) == u':' && GetUnit(at_ + 1) != u':') {
      ++at_;
      test.uri = FindNamespace(name, start);
      test.kind = GetUnit(at_) == u'*' ? NodeTest::kAnyNameIn : NodeTest::kQualifiedName;
      if (test.kind == NodeTest::kAnyNameIn) {
        ++at_;
      } else if (!IsNameStart(GetUnit(at_))) {
        Fail("Expected a name");
      } else {
        test.name = String(TakeName());
      }
      return test;
    }
    if (Peek() != u'(') {
      test.kind = NodeTest::kName;
      // Names such as "text" come here too when no bracket follows, and then mean elements or
      // attributes.
      test.name = String(name);
      return test;
    }
    NodeTest::Kind const* const type = Find(kNodeTypes, name);
    if (!type) Fail("Expected a node test", start);
    Expect(u'(');
    if (name == u"processing-instruction" && Peek() != u')') ParseLiteral();
    Expect(u')');
    test.kind = *type;
    if (axis == Axis::kNamespace) test.kind = NodeTest::kNothing;
    return test;
  }

  String FindNamespace(std::u16string_view prefix, std::size_t place) const {
    // This prefix is bound by the XML standard itself and needs no lookup.
    if (prefix == u"xml") return kXmlNamespace;
    Namespace const* const space = Namespace::FindByPrefix(prefix);
    if (!space) Fail("Unknown prefix \"" + String(prefix) + "\"", place);
    return space->GetURI();
  }

  /// A number alone, as in "[3]", means "position() = 3".
  Expression ComparePosition(Expression number) {
    Function const* const function = FindFunction(u"position");
    Expression position = Make(Kind::kCall, Type::kNumber, function->needs);
    position.function = function;
    Expression comparison = Make(Kind::kOperators, Type::kLogical);
    // The position must be the first operand, as `FindPositions` looks for it there. Its needs
    // also reach the comparison this way, which `ParsePredicates` relies on.
    AddOperand(comparison, std::move(position));
    AddOperand(comparison, std::move(number));
    comparison.operands[1].joint = Operator::kEqual;
    return comparison;
  }

  static bool IsCall(Expression const& expression, std::u16string_view name) {
    return expression.function && expression.function->name == name;
  }

  /// For a comparison of "position()" with a number, and for "position() = last()".
  static std::optional<Positions> FindPositions(Expression const& predicate) {
    std::vector<Expression> const& operands = predicate.operands;
    // "3 = position()" gets no range and is left to be evaluated like any other comparison.
    if (operands.size() != 2 || !IsCall(operands[0], u"position")) return std::nullopt;
    Operator const relation = operands[1].joint;
    if (relation == Operator::kEqual && IsCall(operands[1], u"last")) return Positions{1, 1, true};
    double const number = operands[1].number;
    // The bounds keep the conversion below exact and free of overflow, and the negated form also
    // rejects a value that is not a number. "position() > 0" gets no range either.
    if (operands[1].kind != Kind::kNumber || !(number >= 1 && number < 1e15)) return std::nullopt;
    auto const below = static_cast<std::size_t>(number);
    bool const isWhole = static_cast<double>(below) == number;
    switch (relation) {
      case Operator::kEqual:
        // No position equals 2.5, so the range ends before it begins.
        return isWhole ? Positions{below, below} : Positions{1, 0};
      case Operator::kLess:
        // For "< 3" this ends at 2. For "< 2.5", `below` is already 2 and stays.
        return Positions{1, below - isWhole};
      case Operator::kLessOrEqual:
        return Positions{1, below};
      case Operator::kGreater:
        return Positions{below + 1};
      case Operator::kGreaterOrEqual:
        // For ">= 2" this begins at 2, and for ">= 2.5" at 3.
        return Positions{below + !isWhole};
      default:
        return std::nullopt;
    }
  }

  void ParsePredicates(Step& step) {
    while (Accept(u"[")) {
      Expression predicate = ParseNested();
      // This must come first, since the range and the needs below are taken from the comparison
      // and not from the bare number.
      if (predicate.type == Type::kNumber) predicate = ComparePosition(std::move(predicate));
      predicate.positions = FindPositions(predicate);
      // This also covers predicates without a range, such as "[position() mod 2 = 1]".
      // `JoinDescent` reads it after the whole step is parsed.
      step.countsPositions |= predicate.needs == Needs::kPlace;
      Expect(u']');
      step.predicates.push_back(std::move(predicate));
    }
  }

  // --- Primary expressions ---

  Expression ParseNested() {
    // Predicates, round brackets and arguments all pass here, which bounds the recursion of the
    // parser. The depth needs no reset on failure, because the exception ends the parse.
    if (++depth_ > kDeepest || stack_.IsNear()) Fail("Too many brackets within each other");
    Expression nested = ParseOperators(kWeakest);
    --depth_;
    return nested;
  }

  bool StartsPrimary() {
    char16_t const unit = Peek();
    if (unit == u'(' || unit == u'"' || unit == u'\'' || unit == u'$' || IsDigit(unit)) return true;
    // This tells ".5" from the steps "." and "..".
    if (unit == u'.') return IsDigit(GetUnit(at_ + 1));
    if (!IsNameStart(unit)) return false;
    // A name before "(" is that of a function, unless it is a node test.
    std::size_t const start = at_;
    std::u16string_view const name = TakeName();
    if (GetUnit(at_) == u':' && IsNameStart(GetUnit(at_ + 1))) {
      ++at_;
      TakeName();
    }
    bool const isCall = Peek() == u'(' && !Find(kNodeTypes, name);
    // This was only a look ahead; the name is read again as a call or as a step.
    at_ = start;
    return isCall;
  }

  Expression ParsePrimary() {
    char16_t const unit = Peek();
    if (unit == u'$') {
      std::size_t const start = at_++;
      // No variables are known, so each one fails, with the place of its "$".
      Fail("Unknown variable \"" + String(TakeName()) + "\"", start);
    }
    if (unit == u'(') {
      ++at_;
      Expression nested = ParseNested();
      Expect(u')');
      // Brackets leave no trace in the tree, so "[(3)]" still counts as a number alone.
      return nested;
    }
    if (unit == u'"' || unit == u'\'') {
      Expression literal = Make(Kind::kText, Type::kText);
      literal.text = ParseLiteral();
      return literal;
    }
    // `StartsPrimary` must have agreed before, so what is left here is the name of a function.
    if (!IsDigit(unit) && unit != u'.') return ParseCall();
    Expression literal = Make(Kind::kNumber, Type::kNumber);
    literal.number = ParseNumber();
    return literal;
  }

  double ParseNumber() {
    std::size_t const start = at_;
    SkipDigits();
    if (GetUnit(at_) == u'.') ++at_;
    SkipDigits();
    if (GetUnit(at_) == u'e' || GetUnit(at_) == u'E') {
      bool const hasSign = GetUnit(at_ + 1) == u'+' || GetUnit(at_ + 1) == u'-';
      // An exponent is taken only if it has digits. "1e-3" is read as a whole, but in "1e" the
      // number ends before the "e".
      if (IsDigit(GetUnit(at_ + 1 + hasSign))) at_ += 1 + hasSign;
      SkipDigits();
    }
    return ToNumber(ToUtf8(text_.substr(start, at_ - start)));
  }
  void SkipDigits() {
    while (IsDigit(GetUnit(at_))) ++at_;
  }

  std::string ParseLiteral() {
    char16_t const quote = Peek();
    if (quote != u'"' && quote != u'\'') Fail("Expected a text in quotes");
    // There are no escapes: a text ends at the next quote of its own kind and may contain the
    // other kind.
    std::size_t const end = text_.find(quote, at_ + 1);
    if (end == text_.npos) Fail("This text has no end");
    std::string text = ToUtf8(text_.substr(at_ + 1, end - at_ - 1));
    at_ = end + 1;
    return text;
  }

  Expression ParseCall() {
    std::size_t const start = at_;
    while (GetUnit(at_) == u':' || IsNameUnit(GetUnit(at_))) ++at_;
    std::u16string_view const name = text_.substr(start, at_ - start);
    Function const* const function = FindFunction(name);
    if (!function) Fail("Unknown function \"" + String(name) + "\"", start);
    Expression call = Make(Kind::kCall, function->type, function->needs);
    call.function = function;

    Expect(u'(');
    if (Peek() != u')') {
      do AddOperand(call, ParseNested());
      while (Accept(u","));
    }
    Expect(u')');
    std::size_t const count = call.operands.size();
    // The arguments are counted only after all are parsed, so an error within one is reported
    // first.
    if (count < function->fewestArguments || count > function->mostArguments) {
      Fail("Wrong number of arguments for \"" + String(name) + "\"", start);
    }
    if (count > 0 && function->takesNodes) RequireNodes(call.operands[0]);
    // Without an argument, such a function uses the context node.
    if (count == 0 && function->mostArguments > 0) call.needs = Needs::kNode;
    return call;
  }

  // The parser doesn't own the text, which must stay valid until the parse ends.
  std::u16string_view text_;
  std::size_t at_ = 0;
  int depth_ = 0;
  StackLimit const& stack_ = StackLimit::OfThread();
  unsigned count_ = 0;  // of expressions and steps
};

}  // namespace

// The count begins anew with each call, so indices tell expressions apart only within one tree.
Expression Parse(std::u16string_view text) { return Parser(text).ParseAll(); }

}  // namespace orvane_xpath
