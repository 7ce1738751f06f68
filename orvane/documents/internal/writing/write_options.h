#pragma once

#include "orvane/core/string.h"
#include "orvane/documents/internal/writing/xml_output.h"

namespace orvane_api {

class Configuration;

/// How documents are written: the options of a save that affect the text.
struct WriteOptions {
  WriteOptions(Configuration const* configuration);  // not explicit, so that callers can pass a configuration

  bool hasProlog = true;
  /// Whether a comment names the library, and whether the document's header does.
  bool namesLibrary = true, recordsLibrary = false;
  /// The style sheet with which browsers show the document.
  String styleSheet;
  /// Style sheets change the text, so the file doesn't have the same content as the document.
  bool isTransformed = false;
  bool declaresNamespaces = true;
  /// Attributes with an empty value are written, too.
  bool keepsEmptyAttributes = false;
  /// The text is used by itself, so references out of it get a warning.
  bool standsAlone = false;
  /// Each element has the address of its object in memory as an attribute.
  bool writesAddresses = false;
  XmlOutput::Options characters;

  /// Whether only the text of one object is wanted, not that of its document.
  bool IsExcerpt() const { return standsAlone && !writesAddresses; }
};

}  // namespace orvane_api
