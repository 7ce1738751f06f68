#pragma once

#include <string_view>

#include "orvane/xpath/internal/expression.h"
#include "orvane/xpath/internal/value.h"

namespace orvane_xpath {

class Evaluation;
struct Context;

/// One of the functions that every expression may call.
struct Function {
  std::u16string_view name;
  Type type;
  unsigned fewestArguments;
  unsigned mostArguments;
  bool takesNodes;  ///< The first argument, where there is one, must be a node-set.
  Value (*call)(Evaluation& evaluation, Expression const& call, Context const& context);
  Needs needs = Needs::kNothing;  ///< In addition to those of its arguments.
};

/// Null when there is none of that name.
Function const* FindFunction(std::u16string_view name);

}  // namespace orvane_xpath
