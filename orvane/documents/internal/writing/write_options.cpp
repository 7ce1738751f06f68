/*
 * Turns the texts of a configuration into the fields that the writers ask. An option tested with
 * `!=` is on for every value but the one named, and one tested with `==` is off for every other
 * value, so an unknown word falls to that side.
 */
#include "orvane/documents/internal/writing/write_options.h"

#include <algorithm>

#include "orvane/documents/internal/options.h"
#include "orvane/model/internal/encoding/value_text.h"

namespace orvane_api {

WriteOptions::WriteOptions(Configuration const* configuration) {
  auto const get = [&](char const* path) { return GetOption(configuration, path); };
  hasProlog = get("adapters/ORVANE/export/prolog") != "false";
  // "true" sets both fields, "none" clears both, and another value sets only `namesLibrary`.
  String const library = get("adapters/ORVANE/export/orvane_sdk_version");
  namesLibrary = library != "none";
  recordsLibrary = library == "true";
  styleSheet = get("adapters/ORVANE/export/stylesheet");
  String ignored;
  // Here it counts whether the option is found, not what it says.
  isTransformed = configuration && configuration->Get("adapters/ORVANE/export/transform", ignored);
  declaresNamespaces = get("adapters/ORVANE/export/namespace_list") != "false";
  keepsEmptyAttributes = get("adapters/ORVANE/empty_attributes") == "treat_as_set";
  String const mode = get("adapters/ORVANE/export/mode");
  // The mode is searched for words, so it can hold both. `IsExcerpt` is false then.
  standsAlone = mode.Find("xml_only") >= 0;
  writesAddresses = mode.Find("pointers") >= 0;
  characters.filtersControls = get("adapters/ORVANE/char_filter") == "true";
  characters.escapesGreater = get("adapters/ORVANE/export/escape") == "escape_gt";
  ParseNumbers(get("adapters/ORVANE/export/line_break").View(), std::span(&characters.lineWidth, 1));
  characters.lineWidth = std::max(characters.lineWidth, 0);
}

}  // namespace orvane_api
