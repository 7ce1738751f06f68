// The difference of two versions of a document: found, and applied.

#include <filesystem>

#include "orvane/schema60/delta.h"
#include "orvane/schema60/main.h"
#include "topic.h"

using orvane60::ORVANEDelta;
using orvane_api::Array;
using orvane_api::Object;

namespace {

/// Changes, moves, deletes and adds something in every hundredth part.
void ChangeParts(Object& document) {
  // WriteDocument gives this id to its InstanceGraph. The cast is unchecked, so both places must
  // agree.
  auto& graph = static_cast<orvane60::InstanceGraph&>(*document.ResolveId("id2"));
  Array<orvane60::ProductRevisionView*> parts;
  graph.GetParts(parts);
  // The bound keeps parts[i + 1] valid: with 50'000 parts, i runs from 0 to 49'800 and 499 parts
  // change.
  for (int i = 0; i + 100 < parts.GetSize(); i += 100) {
    orvane60::ProductRevisionView& part = *parts[i];
    part.SetName("another name");
    Array<orvane60::Attribute*> attributes;
    part.GetAttributes(attributes);
    // Relies on the UserData that WriteDocument puts in each part. The group moves to the next
    // part, which isn't a changed one because i grows by 100.
    attributes[0]->SetOwner(nullptr);
    attributes[0]->SetOwner(parts[i + 1]);
    part.DeleteRepresentations();
    (new orvane60::UserData(&part))->AddUserValue()->SetTitle("new");
  }
}

enum Cost { kLoad, kCompare, kPairs, kApply, kCosts };

Costs<kCosts> MeasureDelta(std::string const& master, std::string const& modified) {
  Initialise();
  Costs<kCosts> costs;
  double start = Seconds();
  Object* const a = Load(master);
  costs[kLoad] = Seconds() - start;
  Object* const b = Load(modified);

  // The baseline is the highest use so far, so memory that loading took and gave back isn't
  // charged to the comparison.
  double const memoryBefore = std::max(Memory(), PeakMemory());
  ORVANEDelta* delta = nullptr;
  start = Seconds();
  Require(ORVANEDelta::Create(a, b, delta, nullptr).Ok(), "a comparison");
  costs[kCompare] = Seconds() - start;
  costs[kPairs] = PeakMemory() - memoryBefore;

  // Apply works on the master document itself, so it has to follow the comparison that reads it.
  start = Seconds();
  Require(delta->Apply(a, nullptr).Ok(), "a delta");
  costs[kApply] = Seconds() - start;
  return costs;
}

class DeltaTopic : public Topic {
 public:
  void Measure(Documents const& documents) override {
    // Made once and then used by all rounds, and by later runs with the same folder. After a
    // change to ChangeParts or WriteDocument, delete the old file, or it stays in use.
    std::string const modified = documents.folder + "/modified.xml";
    if (!std::filesystem::exists(modified)) {
      Best<1>().Measure([&]() -> Costs<1> {
        Initialise();
        Object* const document = Load(documents.one[0]);
        ChangeParts(*document);
        Require(document->Save(modified.c_str(), nullptr).Ok(), "a save");
        return {};
      });
    }
    costs_.Measure([&] { return MeasureDelta(documents.one[0], modified); });
  }

  void Print(Documents const& documents) const override {
    // Loading the master is the yardstick for both times, so their ratios say how many loads they
    // are worth.
    Yardstick const load = {"a load", costs_[kLoad]};
    PrintRow("Compare two versions of a document", "s", costs_[kCompare], "1", load);
    PrintRow("Memory for that, for an element", "bytes", costs_[kPairs] / documents.elements, "45 bytes");
    PrintRow("Apply the difference", "s", costs_[kApply], "1", load);
  }

 private:
  Best<kCosts> costs_;
};

}  // namespace

std::unique_ptr<Topic> MakeDelta() { return std::make_unique<DeltaTopic>(); }
