/*
 * Reads the options of a load from a configuration and keeps them as plain fields. Texts are
 * compared with fixed words, so one that matches none of them selects the other outcome.
 */
#include "orvane/documents/internal/reading/read_options.h"

#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/options.h"

namespace orvane_api {
namespace {

// Any text but these two words gives kError, so a misspelt option makes a load stricter, not
// laxer.
Misfit GetMisfit(String const& mode) {
  if (mode == "warning") return Misfit::kWarning;
  return mode == "none" ? Misfit::kReplace : Misfit::kError;
}

}  // namespace

ReadOptions::ReadOptions(Configuration const* configuration) {
  auto get = [&](char const* path) { return GetOption(configuration, path); };
  skipsUnknown = get("adapters/ORVANE/ignore_unknown_elements") != "false";
  keepsEmptyAttributes = get("adapters/ORVANE/empty_attributes") == "treat_as_set";
  validates = get("adapters/ORVANE/validation/load_save") != "minimal";
  misfit = GetMisfit(get("adapters/ORVANE/import/multiple_sub_elements"));

  String value;
  Configuration* declared = configuration ? configuration->Get("adapters/ORVANE/namespaces", value) : nullptr;
  // A null `declared` ends the loop before its first pass; a prefix given twice is kept twice.
  for (int i = 0; declared && i < declared->NumberOfConfigurations(); ++i) {
    Configuration* space = declared->GetConfiguration(i);
    namespaces.emplace_back(space->GetName(), space->GetValue());
  }
}

}  // namespace orvane_api
