#pragma once

#include "orvane/core/stream.h"
#include "orvane/documents/parser.h"

namespace orvane_parser {

/// The built-in parser plug-in.
///
/// It trusts no document: unless told to validate, it opens nothing outside of the stream. An external entity
/// ends the load, an external DTD is skipped with a warning, and entities expand only to a limited length.
class Xerces : public orvane_api::Parser {
 public:
  orvane_api::PluginDescriptor* GetPluginDescriptor() const override;
  void Process(orvane_api::PluginProcessData* data) override;
};

/// Takes the tags and texts of a stream in their order, like `Parser`. Names are as the text writes them.
/// Each function may throw `Exception`, which ends the reading and goes into the result.
class MarkupReceiver {
 public:
  using Texts = orvane_api::Parser::Texts;

  virtual void StartElement(std::u16string_view name, Texts names, Texts values,
                            orvane_api::Result& result) = 0;
  virtual void Characters(std::u16string_view text, orvane_api::Result& result) = 0;
  virtual void EndElement(std::u16string_view name, orvane_api::Result& result) = 0;

 protected:
  ~MarkupReceiver() = default;
};

/// Reads XML that isn't a document, with the same limits as for documents.
void ReadMarkup(orvane_api::Stream& stream, MarkupReceiver& receiver, orvane_api::Result& result);

}  // namespace orvane_parser
