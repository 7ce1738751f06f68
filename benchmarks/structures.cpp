// Assemblies made with one call for each step, compared with loading what was made.

#include <unordered_map>

#include "topic.h"

using orvane_api::Array;
using orvane_api::Configuration;
using orvane_api::Object;
using orvane_api::Result;

namespace {

// The size of the full assemblies. Print divides by it too, and its row titles spell out 100,000,
// so they have to change together.
constexpr int kParts = 100'000;
constexpr int kPartsOfEach = 10;

/// The order in which parts and instances are made, and the shape of the assembly.
enum class Form {
  kTogether,    // the instance of a part follows the part
  kFlat,        // the same, all in one assembly
  kPartsFirst,  // all parts, and then the instances
};

// A failed step ends the measuring process before it writes its costs, which makes Best::Measure
// throw in the parent.
void Check(Result const& result) { Require(result.Ok(), "a step in a structure"); }

/// Adds a revision to an empty document. All parts will be views of it.
Object* MakeRevision(Object* document) {
  Object *view = nullptr, *revision = nullptr;
  Check(CreateProduct(document, "P", "A", view));
  orvane_api::Reference reference;
  // CreateProduct hands back only the view, so the revision is reached through the view's
  // reference. This has to happen before the view is deleted.
  Check(view->GetAttributeValue("revisionRef", reference));
  revision = reference.GetHandle();
  delete view;
  return revision;
}

std::vector<Object*> MakeAssembly(Object* revision, Form form, int count) {
  Configuration options;
  options.Set("API/create_product/use_instance_graph", "true");
  std::vector<Object*> parts(count);
  auto const use = [&](int i) {
    Object* instance = nullptr;
    // Parts 1 to 10 go into part 0, parts 11 to 20 into part 1, and so on, so part 99,999 reaches
    // part 0 in five steps. The index of the assembly is always below i, so that part exists
    // already. In the flat form it is part 0 each time.
    Check(
        CreateStructureInstance(parts[i], parts[form == Form::kFlat ? 0 : (i - 1) / kPartsOfEach], instance));
  };
  for (int i = 0; i < count; ++i) {
    Check(CreateProduct(revision, parts[i], &options));
    // Part 0 is the root and gets no instance.
    if (i > 0 && form != Form::kPartsFirst) use(i);
  }
  // The form is part of the loop's condition, so this pass runs only when the first loop made no
  // instances.
  for (int i = 1; i < count && form == Form::kPartsFirst; ++i) use(i);
  return parts;
}

// The stages run in this order in one process, on the same document.
enum Stage { kMake, kConvert, kLoad, kStages };

Costs<kStages> MeasureStages(Documents const& documents, Form form, int count) {
  Initialise();
  delete Load(documents.warmUp);
  Object* const document = orvane_api::ClassDescriptor::FindByName("Document")->MakeObject();
  Object* const revision = MakeRevision(document);
  Costs<kStages> costs;
  // The clock starts after the warm-up and the revision, so kMake holds just the parts and their
  // instances.
  double start = Seconds();
  std::vector<Object*> const parts = MakeAssembly(revision, form, count);
  costs[kMake] = Seconds() - start;

  Configuration options;
  options.Set("API/structure_conversion/occurrence_set", "product_view");
  Array<Object*> occurrences;
  start = Seconds();
  // Starts at the root. It comes before the save, so whatever it adds to the document also counts
  // in the load below.
  Check(CreateOccurrenceSet(parts[0], occurrences, &options));
  costs[kConvert] = Seconds() - start;

  // The forms and MeasureNumbers share this path. That works because Best::Measure waits for its
  // child before the next one starts, and each child saves its own document before it loads the
  // file.
  std::string const path = documents.folder + "/structure.xml";
  Check(document->Save(path.c_str(), nullptr));
  start = Seconds();
  Load(path);
  costs[kLoad] = Seconds() - start;
  return costs;
}

/// Makes products by their ids, which lets the library look for an existing one each time, and loads them.
Costs<2> MeasureNumbers(Documents const& documents) {
  Initialise();
  delete Load(documents.warmUp);
  Object* const document = orvane_api::ClassDescriptor::FindByName("Document")->MakeObject();
  Costs<2> costs;
  double start = Seconds();
  // The ids "0" to "99999" are all different, so no call meets an id from an earlier one, while
  // the number of products to search grows.
  for (int i = 0; i < kParts; ++i) {
    Object* view = nullptr;
    Check(CreateProduct(document, std::to_string(i).c_str(), "A", view));
  }
  costs[0] = Seconds() - start;

  std::string const path = documents.folder + "/structure.xml";
  Check(document->Save(path.c_str(), nullptr));
  start = Seconds();
  Load(path);
  costs[1] = Seconds() - start;
  return costs;
}

class Structures : public Topic {
 public:
  void Measure(Documents const& documents) override {
    auto const measure = [&](Best<kStages>& best, Form form, int count) {
      best.Measure([&] { return MeasureStages(documents, form, count); });
    };
    measure(together_, Form::kTogether, kParts);
    measure(small_, Form::kTogether, kParts / 10);
    measure(flat_, Form::kFlat, kParts);
    measure(partsFirst_, Form::kPartsFirst, kParts);
    numbers_.Measure([&] { return MeasureNumbers(documents); });
  }

  void Print(Documents const&) const override {
    auto const print = [](char const* what, Best<kStages> const& costs, Stage stage, char const* limit) {
      // The yardstick is the load of the same form, not of a common document.
      PrintRow(what, "s", costs[stage], limit, Yardstick{"loading it", costs[kLoad]});
    };
    print("Make an assembly of 100,000 parts, step by step", together_, kMake, "2");
    print("Make all of them parts of one", flat_, kMake, "2");
    print("Make all parts before their instances", partsFirst_, kMake, "5");
    print("Turn the assembly into a product view", together_, kConvert, "2");
    // Both values are microseconds for one part. 2 s for 100,000 parts are 20 µs, and 0.2 s for
    // the small assembly's 10,000 are 20 µs as well, a ratio of 1. A higher ratio means that a
    // part costs more as the assembly grows.
    PrintRow("Make a part of it", "µs", together_[kMake] / kParts * 1e6, "1.2",
             Yardstick{"of a tenth of it", small_[kMake] / kParts * 10 * 1e6});
    PrintRow("Make 100,000 products by their ids", "s", numbers_[0], "10",
             Yardstick{"loading them", numbers_[1]});
  }

 private:
  Best<kStages> together_, small_, flat_, partsFirst_;
  Best<2> numbers_;
};

}  // namespace

std::unique_ptr<Topic> MakeStructures() { return std::make_unique<Structures>(); }
