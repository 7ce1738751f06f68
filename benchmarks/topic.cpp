/*
 * Gives the topics their common steps: start the library, load a document, time the parser and
 * print a row. A measurement calls Initialise before Load, while MeasureParser prepares only the
 * parser's platform. A failed step ends the process, so its costs never reach the parent.
 */
#include "topic.h"

#include <unistd.h>

#include <cstdio>
#include <fstream>
#include <iterator>

#include "orvane/core/parser_platform.h"
#include "parser_alone.h"

void Require(bool condition, char const* what) {
  if (condition) return;
  std::fprintf(stderr, "%s failed\n", what);
  // Unlike exit, this doesn't flush output that a forked child inherited in its buffers, which
  // would print it twice.
  _exit(1);
}

void Initialise(char const* option) {
  char* options[] = {const_cast<char*>(option)};
  Require(orvane_api::Initialise(0, nullptr, 1, options, nullptr, nullptr) == orvane_api::kLibraryReady,
          "Initialise");
}

orvane_api::Object* Load(std::string const& path) {
  orvane_api::Object* document = nullptr;
  Require(orvane_api::LoadDocument(path.c_str(), orvane_api::Configuration(), document).Ok(), "a load");
  return document;
}

Costs<1> MeasureParser(Paths const& documents) {
  orvane_parser::InitialisePlatform();
  // The files are read before the threads start, so disk time doesn't count.
  std::vector<std::string> texts;
  for (std::string const& path : documents) {
    std::ifstream file(path, std::ios::binary);
    texts.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
  }
  return {SecondsInThreads(texts.size(), [&](std::size_t i) { CountElements(texts[i]); })};
}

void PrintRow(char const* what, char const* unit, double result, char const* limit,
              std::optional<Yardstick> const& yardstick) {
  std::printf("| %s | %.3g %s | ", what, result, unit);
  if (yardstick) {
    std::printf("%s: %.3g %s | %.2f", yardstick->name, yardstick->result, unit, result / yardstick->result);
  } else {
    std::printf("|");
  }
  std::printf(" | %s |\n", limit);
}
