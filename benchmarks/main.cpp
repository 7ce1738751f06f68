// Measures how fast and how small the library is: benchmark FOLDER
//
// Makes documents in the folder, 1.6 GB, and prints a table of what was measured beside what it may be. Every
// round measures everything in turn, each in a process of its own, and the best round counts: so a busy
// machine disturbs little. The documents are in the system's cache by then.

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>
#include <string>
#include <vector>

#include "document.h"
#include "measure.h"
#include "orvane/core/parser_platform.h"
#include "orvane/orvane.h"
#include "orvane/schema60/main.h"
#include "parser_alone.h"

using orvane_api::Array;
using orvane_api::Object;
using orvane_api::String;

namespace {

constexpr int kParts = 50'000;
constexpr int kThreads = 8;
constexpr int kRounds = 5;

using Paths = std::vector<std::string>;

struct Documents {
  std::string warmUp;
  Paths one, ofThreads;
  std::string large;
  double elements, largeElements;
};

Documents MakeDocuments(std::string const& folder) {
  std::filesystem::create_directories(folder);
  Documents made;
  made.warmUp = folder + "/warm-up.xml";
  WriteDocument(made.warmUp, kParts / 100, 0);
  made.large = folder + "/large.xml";
  made.largeElements = WriteDocument(made.large, 10 * kParts, 0);
  for (int i = 0; i < kThreads; ++i) {
    made.ofThreads.push_back(folder + "/" + std::to_string(i) + ".xml");
    made.elements = WriteDocument(made.ofThreads.back(), kParts, i);
  }
  made.one = {made.ofThreads.back()};
  return made;
}

// --- What is measured ---

void Require(bool condition, char const* what) {
  if (condition) return;
  std::fprintf(stderr, "%s failed\n", what);
  _exit(1);
}

void Initialise(char const* option) {
  char* options[] = {const_cast<char*>(option)};
  Require(orvane_api::Initialise(0, nullptr, 1, options, nullptr, nullptr) == orvane_api::kLibraryReady,
          "Initialise");
}

Object* Load(std::string const& path) {
  Object* document = nullptr;
  Require(orvane_api::LoadDocument(path.c_str(), orvane_api::Configuration(), document).Ok(), "a load");
  return document;
}

/// The library's own start, after that of its parsers.
Costs<1> MeasureStart() {
  orvane_parser::InitialisePlatform();
  double const start = Seconds();
  Initialise("multithreading=false");
  return {Seconds() - start};
}

/// The parser alone, in a thread for each document.
Costs<1> MeasureParser(Paths const& documents) {
  orvane_parser::InitialisePlatform();
  std::vector<std::string> texts;
  for (std::string const& path : documents) {
    std::ifstream file(path, std::ios::binary);
    texts.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
  }
  return {SecondsInThreads(texts.size(), [&](std::size_t i) { CountElements(texts[i]); })};
}

Costs<1> MeasureThreads(Paths const& documents, std::string const& warmUp) {
  Initialise("multithreading=true");
  delete Load(warmUp);
  return {SecondsInThreads(documents.size(), [&](std::size_t i) { Load(documents[i]); })};
}

enum Stage { kLoad, kMemory, kSave, kDelete, kStages };

Costs<kStages> MeasureStages(std::string const& path, std::string const& warmUp) {
  Initialise("multithreading=false");
  delete Load(warmUp);
  Costs<kStages> costs;
  double const memoryBefore = Memory();
  double start = Seconds();
  Object* const document = Load(path);
  costs[kLoad] = Seconds() - start;
  costs[kMemory] = Memory() - memoryBefore;

  start = Seconds();
  Require(document->Save((path + ".saved").c_str(), nullptr).Ok(), "a save");
  costs[kSave] = Seconds() - start;

  start = Seconds();
  delete document;
  costs[kDelete] = Seconds() - start;
  return costs;
}

enum Call { kNumber, kText, kResolveId, kAddChild, kSetAttribute, kRemoveFirst, kRemoveLast, kCalls };

Costs<kCalls> MeasureCalls(std::string const& path) {
  Initialise("multithreading=false");
  Object* const document = Load(path);
  auto* const graph = static_cast<orvane60::InstanceGraph*>(document->ResolveId("id2"));
  Array<orvane60::Instance*> instances;
  graph->GetInstances(instances);

  // Some from the whole document, again and again: the calls count, not how far the memory is.
  constexpr int kSample = 1000, kRepeats = 1'000'000;
  std::vector<orvane60::Instance*> sample;
  std::vector<String> ids;
  for (int i = 0; i < kSample; ++i) {
    sample.push_back(instances[i * (instances.GetSize() / kSample)]);
    ids.push_back(sample.back()->GetId());
  }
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
  std::vector<orvane60::UserValue*> values(count);
  costs[kAddChild] = Nanoseconds(count, [&](int i) { values[i] = list->AddUserValue(); });
  costs[kSetAttribute] = Nanoseconds(count, [&](int i) { values[i]->SetTitle(title); });
  costs[kRemoveFirst] = Nanoseconds(count / 2, [&](int) { list->DeleteUserValue(0); });
  costs[kRemoveLast] =
      Nanoseconds(count / 2, [&](int) { list->DeleteUserValue(list->NumberOfUserValues() - 1); });
  Require(sum > 2 * kRepeats && list->NumberOfUserValues() <= 1, "a call");
  return costs;
}

// --- Results ---

struct Results {
  Best<1> start, parser, parsers, thread, threads;
  Best<kStages> stages, largeStages;
  Best<kCalls> calls, largeCalls;
};

void MeasureAll(Documents const& documents, Results& results) {
  std::string const& one = documents.one[0];
  std::string const& warmUp = documents.warmUp;
  results.start.Measure(MeasureStart);
  results.parser.Measure([&] { return MeasureParser(documents.one); });
  results.stages.Measure([&] { return MeasureStages(one, warmUp); });
  results.largeStages.Measure([&] { return MeasureStages(documents.large, warmUp); });
  results.parsers.Measure([&] { return MeasureParser(documents.ofThreads); });
  results.thread.Measure([&] { return MeasureThreads(documents.one, warmUp); });
  results.threads.Measure([&] { return MeasureThreads(documents.ofThreads, warmUp); });
  results.calls.Measure([&] { return MeasureCalls(one); });
  results.largeCalls.Measure([&] { return MeasureCalls(documents.large); });
}

struct Yardstick {
  char const* name;
  double result;
};

void PrintRow(char const* what, char const* unit, double result, char const* limit,
              std::optional<Yardstick> const& yardstick = {}) {
  std::printf("| %s | %.3g %s | ", what, result, unit);
  if (yardstick) {
    std::printf("%s: %.3g %s | %.2f", yardstick->name, yardstick->result, unit, result / yardstick->result);
  } else {
    std::printf("|");
  }
  std::printf(" | %s |\n", limit);
}

void PrintTable(Documents const& documents, Results const& results) {
  std::puts("| | result | compared with | ratio | limit |\n| --- | ---: | ---: | ---: | ---: |");

  Yardstick const parser{"the parser alone", results.parser[0]};
  PrintRow("Load a document", "s", results.stages[kLoad], "2", parser);
  PrintRow("Save it", "s", results.stages[kSave], "1", parser);
  PrintRow("Memory for an element", "bytes", results.stages[kMemory] / documents.elements, "200 bytes");

  auto const printGrowth = [&](char const* what, Stage stage) {
    PrintRow(what, "µs", results.largeStages[stage] / documents.largeElements * 1e6, "1.1",
             Yardstick{"of the document", results.stages[stage] / documents.elements * 1e6});
  };
  printGrowth("Load an element of ten times the document", kLoad);
  printGrowth("Save it", kSave);
  printGrowth("Delete it", kDelete);

  auto const printThreads = [&](char const* what, double one, double all, char const* limit) {
    PrintRow(what, "/s", 1 / all, limit, Yardstick{"by one", 1 / one});
  };
  printThreads("Documents loaded by eight threads", results.thread[0], results.threads[0], "at least 6");
  printThreads("Documents parsed by eight threads", results.parser[0], results.parsers[0], "");

  auto const printCall = [&](char const* what, Call call, char const* limit) {
    PrintRow(what, "ns", results.largeCalls[call], limit, Yardstick{"in the document", results.calls[call]});
  };
  printCall("Get a number in ten times the document", kNumber, "some 10 ns");
  printCall("Get a text", kText, "100 ns");
  printCall("Resolve an id", kResolveId, "1000 ns");
  printCall("Add a child", kAddChild, "1000 ns");
  printCall("Set an attribute", kSetAttribute, "1000 ns");
  printCall("Remove the first of many children", kRemoveFirst, "about 1");
  printCall("Remove the last of many children", kRemoveLast, "about 1");

  PrintRow("Start the library when its parsers run", "ms", results.start[0] * 1e3, "5 ms");
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) {
    std::fputs("benchmark FOLDER\n", stderr);
    return 2;
  }
  Documents const documents = MakeDocuments(argv[1]);
  Results results;
  for (int round = 0; round < kRounds; ++round) MeasureAll(documents, results);
  PrintTable(documents, results);
}
