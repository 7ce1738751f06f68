// Selections by XPath.

#include "topic.h"

using orvane_api::Array;
using orvane_api::Object;
using orvane_api::Selection;

namespace {

constexpr char const* kWalks[] = {".//ProductInstance", "//UserValue[@title='Property 3']", "count(//*)"};
// The walks take the slots 0 to 2 under their own index in kWalks, so kFromPart is 3, kById 4 and
// kSelections 5. A new walk moves the others along.
enum { kFromPart = std::size(kWalks), kById, kSelections };

void Select(Object const* object, char const* expression) {
  Selection selection;
  // The expression doubles as the message, so a failure names the selection that caused it.
  Require(object->Select(expression, selection).Ok(), expression);
}

Costs<kSelections> MeasureSelections(std::string const& path) {
  Initialise();
  Object* const document = Load(path);
  Costs<kSelections> costs;
  for (std::size_t i = 0; i < std::size(kWalks); ++i) {
    double const start = Seconds();
    Select(document, kWalks[i]);
    costs[i] = Seconds() - start;
  }
  constexpr int kRepeats = 100'000;
  // The part is looked up once, outside the timed calls.
  Object const* const part = document->ResolveId("id17");
  // Nanoseconds returns the average of the repeated calls, and the division turns it into
  // microseconds: 2,500 ns become 2.5. The walks above run once each and stay in seconds.
  costs[kFromPart] = Nanoseconds(kRepeats, [&](int) { Select(part, "./Representation/Bound"); }) / 1000;
  costs[kById] = Nanoseconds(kRepeats, [&](int) { Select(document, "//*[@id='id17']/Bound[1]"); }) / 1000;
  return costs;
}

class SelectionTopic : public Topic {
 public:
  void Measure(Documents const& documents) override {
    parser_.Measure([&] { return MeasureParser(documents.one); });
    selections_.Measure([&] { return MeasureSelections(documents.one[0]); });
    largeSelections_.Measure([&] { return MeasureSelections(documents.large); });
  }

  void Print(Documents const&) const override {
    // One yardstick serves the three walks: the parser's seconds for a document when it reads
    // those in `one` at the same time.
    Yardstick const parser{"the parser alone", parser_[0]};
    for (std::size_t i = 0; i < std::size(kWalks); ++i) {
      PrintRow((std::string("Select `") + kWalks[i] + "`").c_str(), "s", selections_[i], "0.3", parser);
    }
    auto const printCall = [&](char const* what, int selection) {
      // Compares the same selection in the large and the ordinary document. A ratio near 1 means
      // that its time doesn't grow with the document.
      PrintRow(what, "µs", largeSelections_[selection], "3 µs",
               Yardstick{"in the document", selections_[selection]});
    };
    printCall("Select `./Representation/Bound` from a part of ten times the document", kFromPart);
    printCall("Select `//*[@id='id17']/Bound[1]`", kById);
  }

 private:
  Best<1> parser_;
  Best<kSelections> selections_, largeSelections_;
};

}  // namespace

std::unique_ptr<Topic> MakeSelection() { return std::make_unique<SelectionTopic>(); }
