#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "measure.h"
#include "orvane/orvane.h"

using Paths = std::vector<std::string>;

/// The documents that all topics use.
struct Documents {
  std::string folder;
  std::string warmUp;  ///< a small one
  Paths one, ofThreads;
  std::string large;  ///< ten times as large as the others
  double elements, largeElements;
};

/// Rows of the table that belong together.
class Topic {
 public:
  virtual ~Topic() = default;
  /// Measures everything once more, each in a process of its own.
  virtual void Measure(Documents const& documents) = 0;
  virtual void Print(Documents const& documents) const = 0;
};

std::unique_ptr<Topic> MakeFoundation();
std::unique_ptr<Topic> MakeSelection();
std::unique_ptr<Topic> MakeDelta();
std::unique_ptr<Topic> MakeValidation();
std::unique_ptr<Topic> MakePackage();
std::unique_ptr<Topic> MakeStructures();
std::unique_ptr<Topic> MakeMemoryReport();
std::unique_ptr<Topic> MakeIdleObjects();
std::unique_ptr<Topic> MakeGrowth();

// --- For measurements ---

/// Ends the measurement when something failed.
void Require(bool condition, char const* what);
void Initialise(char const* option = "multithreading=false");
orvane_api::Object* Load(std::string const& path);

/// The time that the parser alone takes, with a thread for each document.
Costs<1> MeasureParser(Paths const& documents);

// --- For rows ---

struct Yardstick {
  char const* name;
  double result;
};

void PrintRow(char const* what, char const* unit, double result, char const* limit,
              std::optional<Yardstick> const& yardstick = {});
