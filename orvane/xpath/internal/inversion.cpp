#include "orvane/xpath/internal/inversion.h"

#include <algorithm>
#include <utility>

namespace orvane_xpath {
namespace {

using Kind = Expression::Kind;

/// The inverse of each axis, for nodes that aren't attributes.
constexpr Axis kBack[] = {
    Axis::kDescendant,        // kAncestor
    Axis::kDescendantOrSelf,  // kAncestorOrSelf
    Axis::kParent,            // kAttribute
    Axis::kParent,            // kChild
    Axis::kAncestor,          // kDescendant
    Axis::kAncestorOrSelf,    // kDescendantOrSelf
    Axis::kPreceding,         // kFollowing
    Axis::kPrecedingSibling,  // kFollowingSibling
    Axis::kAll,               // kNamespace: leads nowhere
    Axis::kChild,             // kParent
    Axis::kFollowing,         // kPreceding
    Axis::kFollowingSibling,  // kPrecedingSibling
    Axis::kSelf,              // kSelf
    Axis::kAll,               // kAll: no axis
};
Axis GetWayBack(Axis axis) { return kBack[static_cast<int>(axis)]; }

bool CanInvert(Expression const& path) {
  if (!IsRelativePath(path)) return false;
  return std::ranges::all_of(path.steps, [&](Step const& step) {
    bool const isLast = &step == &path.steps.back();
    return !step.countsPositions && GetWayBack(step.axis) != Axis::kAll &&
           (isLast || step.axis != Axis::kAttribute);
  });
}

/// The index of the path in "path = 3" or "3 = path", -1 for any other expression.
int FindComparedPath(Expression const& test) {
  if (test.kind != Kind::kOperators || test.type != Type::kLogical || test.operands.size() != 2) return -1;
  for (int i = 0; i < 2; ++i) {
    Expression const& other = test.operands[1 - i];
    if (CanInvert(test.operands[i]) && other.needs == Needs::kNothing && other.type != Type::kLogical)
      return i;
  }
  return -1;
}

Step MakeStep(Axis axis) {
  Step step;
  step.axis = axis;
  return step;
}

}  // namespace

std::optional<Expression> Invert(Expression const& test) {
  int const compared = FindComparedPath(test);
  Expression const& path = compared < 0 ? test : test.operands[compared];
  if (!CanInvert(path)) return std::nullopt;

  std::vector<Step> steps = path.steps;
  if (compared >= 0) {
    Expression comparison = test;
    Expression& self = comparison.operands[compared];
    comparison.index = self.index = 0;
    self.steps = {MakeStep(Axis::kSelf)};
    steps.back().predicates.push_back(std::move(comparison));
  }
  if (steps.back().startsBelow) {
    steps.back().startsBelow = false;
    steps.insert(steps.end() - 1, MakeStep(Axis::kDescendantOrSelf));
  }
  Expression inverse;
  inverse.kind = Kind::kPath;
  inverse.type = Type::kNodes;
  inverse.isAbsolute = true;
  // From all nodes that pass the last step, back to those that pass the one before, and so on.
  Axis way = steps.back().axis == Axis::kAttribute ? Axis::kAttribute : Axis::kDescendantOrSelf;
  for (; !steps.empty(); steps.pop_back()) {
    Step& step = steps.back();
    step.index = 0;
    step.startsBelow = way == Axis::kAttribute;
    way = GetWayBack(std::exchange(step.axis, way));
    inverse.steps.push_back(std::move(step));
  }
  inverse.steps.push_back(MakeStep(way));
  return inverse;
}

}  // namespace orvane_xpath
