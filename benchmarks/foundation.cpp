// Loads, saves, and the calls that programs make most.

#include "orvane/core/parser_platform.h"
#include "orvane/schema60/main.h"
#include "parser_alone.h"
#include "topic.h"

using orvane_api::Array;
using orvane_api::Object;
using orvane_api::String;

namespace {

/// The start of the library when its parsers run already.
Costs<1> MeasureStart() {
  // Starting the parsers comes before the clock, so that only the rest of the start is measured.
  orvane_parser::InitialisePlatform();
  double const start = Seconds();
  Initialise();
  return {Seconds() - start};
}

// Serves one document as well as eight, so that both results come from the same steps. The loaded
// documents aren't deleted here, which keeps deletion out of the time.
Costs<1> MeasureThreads(Paths const& documents, std::string const& warmUp) {
  Initialise("multithreading=true");
  // A small document goes through the loader first, so that what only a first load has to do isn't
  // timed.
  delete Load(warmUp);
  return {SecondsInThreads(documents.size(), [&](std::size_t i) { Load(documents[i]); })};
}

enum Stage { kLoad, kOwnLoad, kMemory, kSave, kDelete, kStages };

// Takes the stages in the order of a document's life. Memory is read right after the load, before
// saving can add to it.
Costs<kStages> MeasureStages(std::string const& path, std::string const& warmUp) {
  Initialise();
  delete Load(warmUp);
  Costs<kStages> costs;
  double const memoryBefore = Memory();
  double start = Seconds();
  double const ownStart = OwnSeconds();
  Object* const document = Load(path);
  costs[kLoad] = Seconds() - start;
  costs[kOwnLoad] = OwnSeconds() - ownStart;
  costs[kMemory] = Memory() - memoryBefore;

  start = Seconds();
  // Saves beside the source, which must stay as it is for the other measurements and rounds.
  Require(document->Save((path + ".saved").c_str(), nullptr).Ok(), "a save");
  costs[kSave] = Seconds() - start;

  start = Seconds();
  delete document;
  costs[kDelete] = Seconds() - start;
  return costs;
}

enum Call { kNumber, kText, kResolveId, kAddChild, kSetAttribute, kRemoveFirst, kRemoveLast, kCalls };

// Measures single calls. The reading calls come first, on the document as loaded; the rest work on
// a list of children made here.
Costs<kCalls> MeasureCalls(std::string const& path) {
  Initialise();
  Object* const document = Load(path);
  auto* const graph = static_cast<orvane60::InstanceGraph*>(document->ResolveId("id2"));
  Array<orvane60::Instance*> instances;
  graph->GetInstances(instances);

  // The same instances from all over the document again and again, to measure the calls and not cache misses.
  constexpr int kSample = 1000, kRepeats = 1'000'000;
  std::vector<orvane60::Instance*> sample;
  std::vector<String> ids;
  for (int i = 0; i < kSample; ++i) {
    // Steps evenly through the document: with 90'000 instances, it takes every 90th. Fewer than
    // 1000 instances would make the step 0 and the sample one instance repeated.
    sample.push_back(instances[i * (instances.GetSize() / kSample)]);
    // Ids are fetched beforehand, so that the time of ResolveId doesn't include GetId.
    ids.push_back(sample.back()->GetId());
  }
  // Collects a result from each reading call, so that the compiler can't drop the calls as unused.
  double sum = 0;
  Costs<kCalls> costs;
  costs[kNumber] = Nanoseconds(kRepeats, [&](int i) { sum += sample[i % kSample]->GetQuantity(); });
  costs[kText] = Nanoseconds(kRepeats, [&](int i) { sum += sample[i % kSample]->GetName().GetLength(); });
  costs[kResolveId] =
      Nanoseconds(kRepeats, [&](int i) { sum += document->ResolveId(ids[i % kSample]) != nullptr; });

  // As many children as the document has instances.
  int const count = instances.GetSize();
  String const title("Weight");
  auto* const list = new orvane60::UserData(graph);
  // Keeps the new children for the next loop. Attributes must be set before the removals, which
  // leave these pointers without their objects.
  std::vector<orvane60::UserValue*> values(count);
  costs[kAddChild] = Nanoseconds(count, [&](int i) { values[i] = list->AddUserValue(); });
  costs[kSetAttribute] = Nanoseconds(count, [&](int i) { values[i]->SetTitle(title); });
  // Half of the children go from the front and half from the end, so that both loops meet a long
  // list.
  costs[kRemoveFirst] = Nanoseconds(count / 2, [&](int) { list->DeleteUserValue(0); });
  // The time includes asking for the number of children, which is needed to find the last.
  costs[kRemoveLast] =
      Nanoseconds(count / 2, [&](int) { list->DeleteUserValue(list->NumberOfUserValues() - 1); });
  // A quantity and a resolved id add 1 each, and a name adds its length, 16 for "occurrence
  // 60010", so the sum exceeds 2'000'000. Removing twice count / 2 children leaves one if the
  // count is odd, otherwise none.
  Require(sum > 2 * kRepeats && list->NumberOfUserValues() <= 1, "a call");
  return costs;
}

class Foundation : public Topic {
 public:
  void Measure(Documents const& documents) override {
    std::string const& one = documents.one[0];
    std::string const& warmUp = documents.warmUp;
    start_.Measure(MeasureStart);
    parser_.Measure([&] { return MeasureParser(documents.one); });
    stages_.Measure([&] { return MeasureStages(one, warmUp); });
    largeStages_.Measure([&] { return MeasureStages(documents.large, warmUp); });
    parsers_.Measure([&] { return MeasureParser(documents.ofThreads); });
    thread_.Measure([&] { return MeasureThreads(documents.one, warmUp); });
    threads_.Measure([&] { return MeasureThreads(documents.ofThreads, warmUp); });
    calls_.Measure([&] { return MeasureCalls(one); });
    largeCalls_.Measure([&] { return MeasureCalls(documents.large); });
  }

  void Print(Documents const& documents) const override {
    // The time to parse the same document is the yardstick, so the ratios depend less on the
    // machine.
    Yardstick const parser{"the parser alone", parser_[0]};
    PrintRow("Load a document", "s", stages_[kLoad], "2", parser);
    PrintRow("Save it", "s", stages_[kSave], "1", parser);
    PrintRow("Memory for an element", "bytes", stages_[kMemory] / documents.elements, "200 bytes");

    // Turns seconds for a document into microseconds for an element: 0.68 s for 680'000 elements
    // is 1 µs. A ratio near 1 means that time grows in step with size. It suits only stages
    // measured in seconds, not kMemory.
    auto const printGrowth = [&](char const* what, Stage stage) {
      PrintRow(what, "µs", largeStages_[stage] / documents.largeElements * 1e6, "1.1",
               Yardstick{"of the document", stages_[stage] / documents.elements * 1e6});
    };
    printGrowth("Load an element of ten times the document, the program's own time", kOwnLoad);
    printGrowth("Save it", kSave);
    printGrowth("Delete it", kDelete);

    // Shows rates instead of times, so here a higher ratio is better and the limit is a lower
    // bound.
    auto const printThreads = [&](char const* what, double one, double all, char const* limit) {
      PrintRow(what, "/s", 1 / all, limit, Yardstick{"by one", 1 / one});
    };
    printThreads("Documents loaded by eight threads", thread_[0], threads_[0], "at least 6");
    printThreads("Documents parsed by eight threads", parser_[0], parsers_[0], "");

    // The costs are in nanoseconds for a call already, so they need no division by the number of
    // elements.
    auto const printCall = [&](char const* what, Call call, char const* limit) {
      PrintRow(what, "ns", largeCalls_[call], limit, Yardstick{"in the document", calls_[call]});
    };
    printCall("Get a number in ten times the document", kNumber, "some 10 ns");
    printCall("Get a text", kText, "100 ns");
    printCall("Resolve an id", kResolveId, "1000 ns");
    printCall("Add a child", kAddChild, "1000 ns");
    printCall("Set an attribute", kSetAttribute, "1000 ns");
    printCall("Remove the first of many children", kRemoveFirst, "about 1");
    printCall("Remove the last of many children", kRemoveLast, "about 1");

    PrintRow("Start the library when its parsers run", "ms", start_[0] * 1e3, "5 ms");
  }

 private:
  Best<1> start_, parser_, parsers_, thread_, threads_;
  Best<kStages> stages_, largeStages_;
  Best<kCalls> calls_, largeCalls_;
};

}  // namespace

std::unique_ptr<Topic> MakeFoundation() { return std::make_unique<Foundation>(); }
