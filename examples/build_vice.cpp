// Builds a bench vice part by part, saves it, loads it again, and prints where each of its parts is.
#include <orvane/orvane.h>

#include <filesystem>
#include <iostream>
#include <memory>
#include <string>
#include <vector>

namespace {

using orvane_api::Configuration;
using orvane_api::Object;
using orvane_api::Result;
using orvane_api::Transf;

/// Converts to UTF-8. The text's own conversion writes characters beyond U+FFFF as two surrogates.
std::string ToBytes(orvane_api::String const& text) { return std::filesystem::path(text.View()).string(); }

/// Ends the program when a step failed.
void Check(Result const& result) {
  if (!result.Ok()) throw orvane_api::Exception(result.GetCode(), result.GetMessage());
}

/// Adds parts to an instance graph, and puts them into assemblies.
class Builder {
 public:
  explicit Builder(Object* document) : document_(document) {
    options_.Set("API/create_product/use_instance_graph", "true");
  }

  Object* AddPart(char const* number, char const* name) {
    Object* part = nullptr;
    Check(CreateProduct(document_, number, "A", part, &options_));
    Check(part->SetAttributeValue("name", orvane_api::String(name)));
    return part;
  }

  /// Puts a part into an assembly. The position is in metres, relative to the assembly.
  static void Place(Object* part, Object* assembly, double x, double y, double z) {
    Object* instance = nullptr;
    Check(CreateStructureInstance(part, assembly, instance));
    Object* transform = nullptr;
    Check(instance->AddElement("Transform", "", transform));
    Check(transform->SetContent(Transf(orvane_api::Vector(x, y, z))));
  }

 private:
  Object* document_;
  Configuration options_;
};

void BuildVice(Object* document) {
  Builder builder(document);
  Object* const vice = builder.AddPart("BV-125", "Bench vice");
  Object* const spindleUnit = builder.AddPart("BV-125-30", "Spindle unit");
  Object* const knob = builder.AddPart("BV-125-33", "End knob");
  Object* const screw = builder.AddPart("M6x16", "Countersunk screw");

  Builder::Place(builder.AddPart("BV-125-10", "Base"), vice, 0, 0, 0);
  Builder::Place(builder.AddPart("BV-125-20", "Sliding jaw"), vice, 0, 0.095, 0);
  Builder::Place(spindleUnit, vice, 0, 0.18, 0.032);
  Builder::Place(builder.AddPart("BV-125-31", "Spindle"), spindleUnit, 0, 0, 0);
  Builder::Place(builder.AddPart("BV-125-32", "Handle bar"), spindleUnit, 0, 0.02, 0);
  for (double const side : {-1, 1}) {
    Builder::Place(knob, spindleUnit, 0.075 * side, 0.02, 0);
    Builder::Place(screw, vice, 0.04 * side, 0.09, 0.12);
  }
}

/// Prints the positions of all parts that have no parts of their own.
void PrintPlaces(Object* document) {
  orvane_api::Array<Object*> roots, occurrences;
  Check(GetStructureRoots(document, roots));
  Check(CreateOccurrenceSet(roots[0], occurrences));
  for (Object* const each : occurrences) {
    std::unique_ptr<Object> const occurrence(each);
    orvane_api::Reference part;
    Check(occurrence->GetAttributeValue("partRef", part));
    orvane_api::String name;
    Check(part.GetHandle()->GetAttributeValue("name", name));
    Transf place;
    Check(ResolveTransform(occurrence.get(), place));
    orvane_api::Vector const origin = place * orvane_api::Vector(0, 0, 0);
    std::cout << ToBytes(name) << " at " << origin[0] << ", " << origin[1] << ", " << origin[2] << '\n';
  }
}

void Run(char const* file) {
  std::unique_ptr<Object> document(orvane_api::ClassDescriptor::FindByName("Document")->MakeObject());
  BuildVice(document.get());
  Check(document->Save(file, nullptr));

  Object* loaded = nullptr;
  Check(orvane_api::LoadDocument(file, Configuration(), loaded));
  document.reset(loaded);
  PrintPlaces(loaded);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) {
    std::cerr << "usage: build_vice OUTPUT\n";
    return 2;
  }
  if (int const status = orvane_api::Initialise(0, nullptr, nullptr, nullptr)) {
    std::cerr << "the library did not start: code " << status << '\n';
    return 1;
  }
  int status = 0;
  try {
    Run(argv[1]);
  } catch (orvane_api::Exception const& failure) {
    std::cerr << ToBytes(failure.GetMessage()) << '\n';
    status = 1;
  }
  orvane_api::Terminate();
  return status;
}
