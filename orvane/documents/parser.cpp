/*
 * Hands the tags and texts that a derived parser reads to the `ParserImpl` of the instance, and
 * answers an operation that the derived parser leaves to the base class with an error.
 */
#include "orvane/documents/parser.h"

#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/internal/reading/parser_impl.h"

namespace orvane_api {

Parser::Parser() : impl_(New<ParserImpl>()) {}

Parser::~Parser() = default;

PluginDescriptor* Parser::GetPluginDescriptor() const { return GetStaticPluginDescriptor(); }

PluginDescriptor* Parser::GetStaticPluginDescriptor() {
  return PluginRegistry::GetBaseDescriptor(kParserPlugin);
}

void Parser::Process(PluginProcessData* data) {
  // The result is optional; without one, the operation is refused silently.
  if (auto* result = data->Get<Result>(kResultKey))
    result->AddError(kNotImplemented, "Invalid Parser operation code.");
}

void Parser::StartElement(std::u16string_view name, Texts names, Texts values, Result& result) {
  impl_->StartElement(name, names, values, result);
}

void Parser::Characters(std::u16string_view text, Result&) { impl_->Characters(text); }

void Parser::EndElement(std::u16string_view, Result& result) { impl_->EndElement(result); }

}  // namespace orvane_api
