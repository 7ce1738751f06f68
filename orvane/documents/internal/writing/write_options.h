#pragma once

#include "orvane/core/string.h"
#include "orvane/documents/internal/writing/xml_output.h"

namespace orvane_api {

class Configuration;

/// How documents are written: the options of a save that count for their texts, each read here alone.
struct WriteOptions {
  WriteOptions(Configuration const* configuration);  // not explicit: it is what a configuration means here

  bool hasProlog = true;
  /// In a comment, and in the document's header as well.
  bool namesLibrary = true, recordsLibrary = false;
  /// With which browsers show the document.
  String styleSheet;
  /// Style sheets make another text of it, so the document isn't the same as what is written.
  bool isTransformed = false;
  bool declaresNamespaces = true;
  /// An empty attribute has an empty value, not none.
  bool keepsEmptyAttributes = false;
  /// The text stands by itself, so references out of it are worth a warning.
  bool standsAlone = false;
  /// Each element tells the address of its object.
  bool writesAddresses = false;
  XmlOutput::Options characters;

  /// Whether only the text of one object is wanted, not that of its document.
  bool IsExcerpt() const { return standsAlone && !writesAddresses; }
};

}  // namespace orvane_api
