/*
 * Runs a parser plugin once over a stream and judges the outcome. The reader gets its options and
 * targets in Begin, the stream and the result travel to Process as plugin data, and End closes the
 * run. Only then are the collected errors weighed, so the return value depends on all that the
 * reader reported.
 */
#include "orvane/documents/internal/reading/load_driver.h"

#include <memory>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/reading/parser_impl.h"

namespace orvane_api {

UnclaimedDocuments::~UnclaimedDocuments() {
  if (!documents_) return;
  for (Object* document : *documents_) delete document;
}

bool TellsOfLoss(Error const& error) {
  int const code = error.GetCode();
  // Errors with these codes leave the content in the document, so they are no loss however severe
  // they are.
  bool const isFlaw = code == kFlawedDocument || code == kDuplicateId || code == kWrongWord;
  return !isFlaw && error.GetSeverity() >= ErrorSeverity::Warning;
}

bool LoadStream(Stream* stream, Configuration* configuration, Array<Object*>& roots,
                ReferenceList& references, Result& result, DocumentSchemas const* schemas) {
  try {
    std::unique_ptr<Parser> parser(static_cast<Parser*>(PluginDescriptor::GetInstance(kParserPlugin)));
    if (!parser) {
      result.AddError(kNoParser, "Unable to initialise parser.");
      return false;
    }
    ParserImpl& reader = *parser->GetImplementation();
    reader.Begin(ReadOptions(configuration), roots, references, schemas);

    PluginProcessData data(Parser::kParse);
    data.Set(kResultKey, &result);
    data.Set(kConfigurationKey, configuration);
    data.Set(Parser::kSourceKey, stream);
    parser->Process(&data);
    reader.End();

    // The losses are counted before the messages below are added, since these only sum up and must
    // not count.
    int losses = 0;
    for (int i = 0; i < result.NumberOfErrors(); ++i) losses += TellsOfLoss(*result.GetError(i));
    // Schema errors alone leave the content whole: 2 losses with 2 schema errors are fine, 3 are
    // not.
    bool const isWhole = losses == reader.GetSchemaErrorCount() && !reader.HasReducedValues();
    if (roots.GetSize() == 0) result.AddError(kDocumentFailure, "No suitable root element found");
    if (!result.Ok() && roots.GetSize() > 0 && !reader.GetLastId().empty()) {
      result.AddError(kDocumentFailure, " ( last id read was: " + String(reader.GetLastId()) + " ) ");
    }
    return isWhole;
  } catch (...) {
    throw Exception(kFailure, "Internal Exception");
  }
}

}  // namespace orvane_api
