// Prints the parts of an assembly, changes how many screws it takes and saves it as a new document.
#include <orvane/orvane.h>
#include <orvane/schema60/main.h>

#include <filesystem>
#include <iostream>
#include <memory>
#include <string>

namespace {

using orvane60::ProductInstance;
using orvane60::ProductRevisionView;

/// Converts to UTF-8. The text's own conversion writes characters beyond U+FFFF as two surrogates.
std::string ToBytes(orvane_api::String const& text) { return std::filesystem::path(text.View()).string(); }

/// Prints errors and warnings, and returns whether the call succeeded.
bool Check(orvane_api::Result const& result) {
  // Messages are printed even when the call succeeded, since a result can carry warnings.
  for (int i = 0; i < result.NumberOfErrors(); ++i) {
    std::cerr << ToBytes(result.GetError(i)->GetMessage()) << '\n';
  }
  return result.Ok();
}

// Goes down the assembly depth first, so a part used in two places is printed twice with
// everything below it. A part at depth 2 with quantity 4 gets four spaces and "4 x " before its
// name.
void PrintPart(ProductRevisionView& part, double quantity = 1, int depth = 0) {
  std::cout << std::string(2 * depth, ' ');
  if (quantity != 1) std::cout << quantity << " x ";
  std::cout << ToBytes(part.GetName()) << '\n';

  for (int i = 0; i < part.NumberOfInstanceRefs(); ++i) {
    auto* instance = dynamic_cast<ProductInstance*>(part.ResolveInstanceRef(i, nullptr));
    // References that don't lead to a ProductInstance are skipped.
    if (!instance) continue;
    orvane_api::Handle target;
    Check(instance->ResolvePartURI(target, nullptr));
    auto* child = dynamic_cast<ProductRevisionView*>(target.GetObject());
    // An instance without a quantity counts as one. If the part wasn't found, Check has printed
    // why, and the loop goes on.
    if (child) PrintPart(*child, instance->HasQuantity() ? instance->GetQuantity() : 1, depth + 1);
  }
}

bool ChangeAssembly(char const* input, char const* output) {
  orvane_api::Configuration const options;
  orvane_api::Object* loaded = nullptr;
  orvane_api::Result const result = orvane_api::LoadDocument(input, options, loaded);
  // Takes ownership before the result is checked, so the document is freed on each way out.
  std::unique_ptr<orvane_api::Object> const document(loaded);
  if (!Check(result)) return false;

  auto* vice = dynamic_cast<ProductRevisionView*>(document->ResolveId("vice"));
  auto* screws = dynamic_cast<ProductInstance*>(document->ResolveId("screws"));
  if (!vice || !screws) {
    std::cerr << input << " has no vice with screws\n";
    return false;
  }
  PrintPart(*vice);
  // The list above still shows the old quantity. The document is saved only if the new one could
  // be set.
  return Check(screws->SetQuantity(6)) && Check(document->Save(output, options));
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 3) {
    std::cerr << "usage: assembly INPUT OUTPUT\n";
    return 2;
  }
  if (int const status = orvane_api::Initialise(0, nullptr, nullptr, nullptr)) {
    std::cerr << "the library did not start: code " << status << '\n';
    return 1;
  }
  bool const done = ChangeAssembly(argv[1], argv[2]);
  // ChangeAssembly has already freed its document here, so no object outlives the library.
  orvane_api::Terminate();
  return done ? 0 : 1;
}
