/*
 * Reads a document from a stream with a parser plug-in. `ReadOptions` turns the configuration into
 * plain fields once, before parsing. `LoadStream` hands them to the parser's implementation
 * together with the lists to fill, runs the parser, and then reports a load that gave no root.
 */
#include "orvane/documents/internal/load_driver.h"

#include <memory>

#include "orvane/core/exception.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/parser_impl.h"

namespace orvane_api {
namespace {

Misfit GetMisfit(String const& mode) {
  if (mode == "warning") return Misfit::kWarning;
  // Any other text, even a misspelt one, makes it an error.
  return mode == "none" ? Misfit::kReplace : Misfit::kError;
}

}  // namespace

ReadOptions::ReadOptions(Configuration const* configuration) {
  auto get = [&](char const* path) { return GetOption(configuration, path); };
  // Only the exact text changes the outcome: "False" or "no" would still skip unknown elements.
  skipsUnknown = get("adapters/ORVANE/ignore_unknown_elements") != "false";
  keepsEmptyAttributes = get("adapters/ORVANE/empty_attributes") == "treat_as_set";
  validates = get("adapters/ORVANE/validation/load_save") != "minimal";
  misfit = GetMisfit(get("adapters/ORVANE/import/multiple_sub_elements"));

  String value;
  // Only the node matters here, not its `value`. Each child supplies one pair, its name and its
  // own value.
  Configuration* declared = configuration ? configuration->Get("adapters/ORVANE/namespaces", value) : nullptr;
  for (int i = 0; declared && i < declared->NumberOfConfigurations(); ++i) {
    Configuration* space = declared->GetConfiguration(i);
    namespaces.emplace_back(space->GetName(), space->GetValue());
  }
}

void LoadStream(String const&, Stream* stream, Configuration* configuration, Array<Object*>& roots,
                ReferenceList& references, Result& result) {
  try {
    std::unique_ptr<Parser> parser(static_cast<Parser*>(PluginDescriptor::GetInstance(kParserPlugin)));
    if (!parser) {
      result.AddError(82, "Unable to initialise parser.");
      return;
    }
    ParserImpl& reader = *parser->GetImplementation();
    reader.Begin(ReadOptions(configuration), roots, references);

    PluginProcessData data(Parser::kParse);
    data.Set(0, &result);
    data.Set(1, configuration);
    data.Set(Parser::kSourceKey, stream);
    parser->Process(&data);
    reader.End();

    if (roots.GetSize() == 0) result.AddError(4, "No suitable root element found");
    // The last id helps to find the bad spot in the data. Without roots it is left out, and the
    // error above stands alone.
    if (!result.Ok() && roots.GetSize() > 0 && !reader.GetLastId().empty()) {
      result.AddError(4, " ( last id read was: " + String(reader.GetLastId()) + " ) ");
    }
  } catch (...) {
    // Whatever was thrown, the caller sees this one exception. The parser is already deleted by
    // then, while roots read so far stay in the caller's list.
    throw Exception(2, "Internal Exception");
  }
}

}  // namespace orvane_api
