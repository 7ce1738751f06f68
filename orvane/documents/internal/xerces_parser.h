#pragma once

#include "orvane/documents/parser.h"

namespace orvane_parser {

/// The built-in parser plug-in.
///
/// Documents come from anywhere, so it takes nothing from outside of the stream: an external entity ends the
/// load, an external DTD is left unread with a warning, and entities can't grow without limit.
class Xerces : public orvane_api::Parser {
 public:
  orvane_api::PluginDescriptor* GetPluginDescriptor() const override;
  void Process(orvane_api::PluginProcessData* data) override;
};

}  // namespace orvane_parser
