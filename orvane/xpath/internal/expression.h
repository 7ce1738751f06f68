#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "orvane/core/internal/codes.h"
#include "orvane/core/string.h"

namespace orvane_xpath {

using orvane_api::String;

struct Expression;
struct Function;

enum class Type : std::uint8_t { kNodes, kNumber, kText, kLogical };

/// What an expression depends on beside the document.
enum class Needs : std::uint8_t {
  kNothing,
  kParent,  ///< That of the context node, which siblings have in common.
  kNode,    ///< The context node.
  kPlace,   ///< That, and its place among those that are looked at with it.
};

enum class Axis : std::uint8_t {
  kAncestor,
  kAncestorOrSelf,
  kAttribute,
  kChild,
  kDescendant,
  kDescendantOrSelf,
  kFollowing,
  kFollowingSibling,
  kNamespace,
  kParent,
  kPreceding,
  kPrecedingSibling,
  kSelf,
  kAll,  ///< No axis: the predicates in "(...)[1]" number the nodes of a whole set.
};

inline bool IsDescent(Axis axis) { return axis == Axis::kDescendant || axis == Axis::kDescendantOrSelf; }

/// What stands behind the axis of a step.
struct NodeTest {
  enum Kind : std::uint8_t {
    kAnyNode,
    kText,
    kNothing,        ///< Comments and the like: objects don't have them.
    kAnyName,        ///< "*"
    kAnyNameIn,      ///< "prefix:*"
    kName,           ///< Of attributes without a namespace, of elements in that of the format as well.
    kQualifiedName,  ///< "prefix:name"
  };

  Kind kind = kAnyNode;
  String name;
  String uri;
};

/// Positions from one up to another, both from 1 on. Empty when the last comes before the first.
struct Positions {
  static constexpr std::size_t kAny = std::numeric_limits<std::size_t>::max();

  std::size_t first = 1;
  std::size_t last = kAny;
  bool areFromEnd = false;  ///< The last of all has the number 1.

  /// Which of so many they mean: the indices of the first and behind the last.
  std::pair<std::size_t, std::size_t> Locate(std::size_t count, bool countsBackwards = false) const {
    std::size_t const start = std::min(first - 1, count), end = std::clamp(last, start, count);
    if (areFromEnd == countsBackwards) return {start, end};
    return {count - end, count - start};
  }
};

struct Step {
  unsigned index = 0;  ///< Like that of an expression.
  Axis axis = Axis::kChild;
  NodeTest test;
  std::vector<Expression> predicates;
  bool countsPositions = false;  ///< A predicate depends on the place of a node among the others.
  bool startsBelow = false;      ///< "//" stands in front: the step is taken from all nodes below as well.
  std::string wantedId;          ///< Of the first predicate, where that is "[@id='...']".
};

/// An expression of XPath 1.0, checked: all functions, prefixes and types in it are right.
struct Expression {
  enum class Kind : std::uint8_t {
    kNumber,
    kText,
    kCall,      ///< The operands are the arguments.
    kPath,      ///< The steps lead on from the operand; without one, from the context node.
    kUnion,     //
    kNegation,  ///< Of the number that the operand is.
    kOr,        //
    kAnd,
    kOperators,  ///< Of one rank, evaluated from the left.
  };
  enum class Operator : std::uint8_t {
    kNone,
    kEqual,
    kNotEqual,
    kLess,
    kLessOrEqual,
    kGreater,
    kGreaterOrEqual,
    kPlus,
    kMinus,
    kTimes,
    kDivide,
    kModulo,
  };

  unsigned index = 0;  ///< Tells it from all others in one text, and from steps; 0 if it isn't in the text.
  Kind kind = Kind::kNumber;
  Type type = Type::kNumber;
  Needs needs = Needs::kNothing;
  Operator joint = Operator::kNone;  ///< Between this operand and the one before.
  bool isAbsolute = false;           ///< Of a path: leads on from the document.
  double number = 0;
  std::string text;  ///< In UTF-8.
  Function const* function = nullptr;
  std::optional<Positions> positions;  ///< Those for which a predicate holds, if it asks for nothing else.
  std::vector<Expression> operands;
  std::vector<Step> steps;
};

/// Whether it is a path that leads on from the context node.
inline bool IsRelativePath(Expression const& expression) {
  return expression.kind == Expression::Kind::kPath && !expression.isAbsolute && expression.operands.empty();
}

/// The code of exceptions for expressions that are wrong.
constexpr int kWrongExpression = orvane_api::kFailure;

/// Throws `Exception` 2 with a message for callers.
Expression Parse(std::u16string_view text);

}  // namespace orvane_xpath
