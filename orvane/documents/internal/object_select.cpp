/*
 * Evaluates a path expression on an object through the parser plug-in and turns the answers into a
 * Selection. Inputs and places for results travel as addresses in one operation, so the locals
 * have to live until Send returns.
 */
#include <memory>

#include "orvane/core/internal/codes.h"
#include "orvane/core/selection.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/document_services.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/parser.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

/// The parser plug-in evaluates the expression.
Result SelectFromObject(Object* object, String const& path, Selection& selection) {
  Result result;
  std::unique_ptr<Parser> const parser(static_cast<Parser*>(PluginDescriptor::GetInstance(kParserPlugin)));
  // The caller's selection stays as it was when there is no parser.
  if (!parser) return Result(kNotImplemented);
  Configuration* const options = ConfigurationRef::GetActiveConfiguration();
  Configuration const noOptions;
  int isChanged = ObjectAccessGuard(object)->IsRootChanged();
  String expression = path;
  String text;
  Array<Handle> objects;
  Array<String> texts;

  PluginProcessData data(Parser::kSelect);
  data.Set(kResultKey, &result);
  // Without an active configuration the parser gets an empty one, not null.
  data.Set(kConfigurationKey, options ? options : const_cast<Configuration*>(&noOptions));
  data.Set(Parser::kContextKey, object);
  data.Set(Parser::kIsChangedKey, &isChanged);
  data.Set(Parser::kObjectsKey, &objects);
  data.Set(Parser::kExpressionKey, &expression);
  data.Set(Parser::kTextKey, &text);
  data.Set(Parser::kTextsKey, &texts);
  Send(*parser, data);

  // A single text comes after those of the list; an empty one adds no entry.
  if (!text.IsEmpty()) texts.Add(text);
  selection = Selection(SelectionData(texts, objects));
  return result;
}

}  // namespace orvane_api
