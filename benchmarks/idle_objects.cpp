/*
 * Compares the processor time and the peak memory of one sequence, a load, a visit and a save,
 * with the "serialise" option on and off. Both variants run through the same function and differ
 * only in that option, so the printed ratios show its effect. The peak is that of a whole process,
 * so each variant needs a process of its own.
 */
#include <ctime>

#include "topic.h"

using orvane_api::Configuration;
using orvane_api::ConfigurationRef;
using orvane_api::Object;
using orvane_api::TraverseContext;

namespace {

class Reader : public TraverseContext {
 public:
  // Asking for the id uses each visited object, and the sum later proves that the visit reached
  // some.
  orvane_api::orvaneTraverseResult Visit(Object* object) override {
    length += object->GetId().GetLength();
    return orvane_api::orvaneTraverseContinue;
  }
  std::size_t length = 0;
};

/// The processor time of the process so far, which doesn't include waiting on a busy machine.
double ProcessorSeconds() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

// The order must match the values that MeasureAll returns.
enum { kSeconds, kPeak, kCosts };

/// Loads a document, visits every object and saves it.
Costs<kCosts> MeasureAll(std::string const& path, bool leaves) {
  Initialise();
  Configuration options;
  options.Set("serialise", leaves ? "true" : "false");
  options.Set("serialise/threshold", "100000");
  // Has to exist before the load and until the save is done. The options are declared earlier, so
  // they outlive it.
  ConfigurationRef const active(&options);
  double const start = ProcessorSeconds();
  Object* const document = Load(path);
  Reader reader;
  document->Traverse(&reader);
  Require(reader.length > 0 && document->Save((path + ".saved").c_str(), nullptr).Ok(), "a save");
  return {ProcessorSeconds() - start, PeakMemory()};
}

class IdleObjects : public Topic {
 public:
  void Measure(Documents const& documents) override {
    staying_.Measure([&] { return MeasureAll(documents.large, false); });
    leaving_.Measure([&] { return MeasureAll(documents.large, true); });
  }
  void Print(Documents const&) const override {
    PrintRow("Load, visit and save ten times the document while idle objects leave, in processor time", "s",
             leaving_[kSeconds], "4", Yardstick{"while they stay", staying_[kSeconds]});
    PrintRow("The most memory that takes", "MB", leaving_[kPeak] / 1e6, "0.3",
             Yardstick{"while they stay", staying_[kPeak] / 1e6});
  }

 private:
  Best<kCosts> staying_, leaving_;
};

}  // namespace

std::unique_ptr<Topic> MakeIdleObjects() { return std::make_unique<IdleObjects>(); }
