// Measures how fast and how small the library is: benchmark FOLDER [TOPIC]
//
// Writes 1.6 GB of documents to the folder, and prints a table of the results and their limits. Each round
// measures everything once, each in a process of its own, and the best round counts: so a busy machine has
// little influence. By then, the documents are in the system's file cache.

#include <cstdio>
#include <cstring>
#include <filesystem>

#include "document.h"
#include "topic.h"

namespace {

constexpr int kParts = 50'000;
constexpr int kThreads = 8;
constexpr int kRounds = 5;

struct {
  char const* name;
  std::unique_ptr<Topic> (*make)();
} const kTopics[] = {
    {"foundation", MakeFoundation}, {"delta", MakeDelta},
    {"validation", MakeValidation}, {"package", MakePackage},
    {"structures", MakeStructures}, {"memory_report", MakeMemoryReport},
    {"selection", MakeSelection},   {"idle_objects", MakeIdleObjects},
    {"growth", MakeGrowth},
};

Documents MakeDocuments(std::string const& folder) {
  std::filesystem::create_directories(folder);
  Documents made;
  made.folder = folder;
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

}  // namespace

int main(int argc, char** argv) {
  std::vector<std::unique_ptr<Topic>> topics;
  for (auto const& [name, make] : kTopics) {
    if (argc == 2 || (argc == 3 && !std::strcmp(argv[2], name))) topics.push_back(make());
  }
  if (topics.empty()) {
    std::fputs("benchmark FOLDER [TOPIC]\n", stderr);
    return 2;
  }
  Documents const documents = MakeDocuments(argv[1]);
  for (int round = 0; round < kRounds; ++round) {
    for (auto const& topic : topics) topic->Measure(documents);
  }
  std::puts("| | result | compared with | ratio | limit |\n| --- | ---: | ---: | ---: | ---: |");
  for (auto const& topic : topics) topic->Print(documents);
}
