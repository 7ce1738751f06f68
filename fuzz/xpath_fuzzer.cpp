// Evaluates the input as an expression over a small document. The selected nodes must be in order, each of
// them once, and must not depend on when the evaluation starts to cache the results of tests.

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string>

#include "orvane/core/exception.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/library.h"
#include "orvane/documents/load.h"
#include "orvane/xpath/internal/evaluation.h"

using namespace orvane_api;
using namespace orvane_xpath;

namespace {

// The context element `id2` has both a parent and children here, so relative paths can lead up as
// well as down.
constexpr char kDocument[] =
    R"(<ORVANE xmlns="http://www.orvane.example/Schemas/ORVANESchema" schemaVersion="6">
<ProductDef id="id1"><Description>a &#xE9;</Description><InstanceGraph id="id2">
<ProductInstance id="id3" name="b" quantity="2"><Transform id="id4">1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1</Transform></ProductInstance>
</InstanceGraph></ProductDef></ORVANE>)";
constexpr std::size_t kLongest = 300;

// Inside this function its own name hides the library's `LoadDocument`, so the call with three
// arguments is found only through the namespace of its argument types.
Object* LoadDocument() {
  Initialise(0, nullptr, nullptr, nullptr);
  Object* document = nullptr;
  if (!LoadDocument(kDocument, Configuration(), document).Ok()) std::abort();
  return document;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(std::uint8_t const* data, std::size_t size) {
  // Loaded at the first input and shared by all later ones, so an evaluation must leave it
  // unchanged.
  static Object* const document = LoadDocument();
  // With -1, libFuzzer keeps the input out of its corpus. An input of exactly 300 bytes still
  // runs.
  if (size > kLongest) return -1;
  String const text(reinterpret_cast<char const*>(data), static_cast<int>(size));
  Tree tree(document);
  try {
    Expression const expression = Parse(text.View());
    // Each call makes a new `Evaluation`, so the second run can't reuse results that the first one
    // cached.
    auto const evaluate = [&](std::size_t threshold) {
      return Evaluation(tree, threshold).Evaluate(expression, {tree.GetElement(document->ResolveId("id2"))});
    };
    Value const value = evaluate(Evaluation::kCostThreshold);
    auto const* const selected = std::get_if<NodeSet>(&value);
    if (!selected) return 0;
    NodeSet sorted = *selected;
    tree.Sort(sorted);
    // Sorting a copy must change nothing. The shape is checked one way only: a result marked flat
    // must stay flat, but one not marked so may turn out flat.
    if (sorted.nodes != selected->nodes || (selected->shape == Shape::kFlat && sorted.shape != Shape::kFlat))
      std::abort();
    // If the second run gives something other than nodes, `std::get` throws
    // `std::bad_variant_access`, which the handler below isn't meant for.
    if (std::get<NodeSet>(evaluate(0)).nodes != selected->nodes) std::abort();
  } catch (Exception const& exception) {
    // Malformed expressions are expected from random input, so only other error codes count as
    // failures.
    if (exception.GetCode() != kWrongExpression) std::abort();
  }
  return 0;
}
