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
  kParent,  ///< The parent of the context node, which is the same for all siblings.
  kNode,    ///< The context node.
  kPlace,   ///< The context node, and its position among the nodes that are tested with it.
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

/// The part of a step after its axis.
struct NodeTest {
  enum Kind : std::uint8_t {
    kAnyNode,
    kText,
    kNothing,        ///< Comments and the like: objects don't have them.
    kAnyName,        ///< "*"
    kAnyNameIn,      ///< "prefix:*"
    kName,           ///< "name": in no namespace or, for elements, also in that of the format.
    kQualifiedName,  ///< "prefix:name"
  };

  Kind kind = kAnyNode;
  String name;
  String uri;
};

/// A range of positions, which begin with 1. Empty when `last` is less than `first`.
struct Positions {
  static constexpr std::size_t kAny = std::numeric_limits<std::size_t>::max();

  std::size_t first = 1;
  std::size_t last = kAny;
  bool areFromEnd = false;  ///< Position 1 is that of the last node.

  /// The range as indices into `count` nodes: of the first, and after the last. `countsBackwards` is for
  /// nodes of a reverse axis that are in the order of the document.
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
  bool countsPositions = false;  ///< A predicate depends on the position of a node.
  bool startsBelow = false;      ///< After "//": the step is taken from all nodes below as well.
  std::string wantedId;          ///< The id, if the first predicate is "[@id='...']".
};

/// An expression of XPath 1.0, checked: all functions, prefixes and types in it are right.
struct Expression {
  enum class Kind : std::uint8_t {
    kNumber,
    kText,
    kCall,      ///< The operands are the arguments.
    kPath,      ///< The steps start from the operand or, without one, from the context node.
    kUnion,     //
    kNegation,  ///< Of the operand as a number.
    kOr,        //
    kAnd,
    kOperators,  ///< Of the same precedence, evaluated from the left.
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

  unsigned index = 0;  ///< Unique among the expressions and steps of a text; 0 if it isn't from the text.
  Kind kind = Kind::kNumber;
  Type type = Type::kNumber;
  Needs needs = Needs::kNothing;
  Operator joint = Operator::kNone;  ///< Between this operand and the one before.
  bool isAbsolute = false;           ///< Of a path: starts from the document.
  double number = 0;
  std::string text;  ///< In UTF-8.
  Function const* function = nullptr;
  std::optional<Positions> positions;  ///< Those that pass a predicate, if it tests nothing else.
  std::vector<Expression> operands;
  std::vector<Step> steps;
};

/// Whether it is a path that starts from the context node.
inline bool IsRelativePath(Expression const& expression) {
  return expression.kind == Expression::Kind::kPath && !expression.isAbsolute && expression.operands.empty();
}

/// The code of exceptions for expressions that are wrong.
constexpr int kWrongExpression = orvane_api::kFailure;

/// Throws `Exception` 2 with a message for callers.
Expression Parse(std::u16string_view text);

}  // namespace orvane_xpath
