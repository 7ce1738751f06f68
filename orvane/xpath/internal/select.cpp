/*
 * Parses an expression, evaluates it over a tree built for this one call, and copies the results
 * into the arrays of the caller.
 */
#include "orvane/xpath/internal/select.h"

#include "orvane/core/exception.h"
#include "orvane/xpath/internal/evaluation.h"

namespace orvane_xpath {

using namespace orvane_api;

namespace {

String ToString(std::string_view text) {
  String string;
  string.SetUTF8(text.data(), static_cast<int>(text.size()));
  return string;
}

}  // namespace

void Select(Object* object, String const& text, bool onlyNodes, Array<Handle>& objects,
            Array<String>& texts) {
  Expression const expression = Parse(text.View());
  Tree tree(object);
  Evaluation evaluation(tree);
  Context const context{tree.GetElement(object)};
  if (expression.type != Type::kNodes) {
    if (onlyNodes) {
      throw Exception(kWrongExpression,
                      "XObjectInvalidConversionException: \"" + text + "\" doesn't give nodes.");
    }
    // No object goes with this text, so `texts` can be longer than `objects`.
    texts.Add(ToString(evaluation.GetText(expression, context)));
    return;
  }
  TextBuffer value;
  for (Node const node : evaluation.GetNodes(expression, context).nodes) {
    // The object of this node is the root, which would otherwise look like a selected element. So
    // `/` appends nothing.
    if (node.GetKind() == Node::kDocument) continue;
    objects.Add(Handle(node.GetObject()));
    bool const hasValue = node.GetKind() != Node::kElement;
    texts.Add(hasValue ? ToString(tree.GetText(node, value)) : String());
  }
}

}  // namespace orvane_xpath
