#pragma once

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// The parts of a reference's text. Addresses of one document are equal, whatever element they name.
struct ReferenceAddress {
  /// `formatOfOwner` takes precedence over the format in the text, unless it is empty.
  ReferenceAddress(String const& text, String const& formatOfOwner);

  /// Where the document lies, as the text says it.
  Pointer MakePointer() const;
  bool operator<(ReferenceAddress const& other) const {
    return document == other.document ? format < other.format : document < other.document;
  }

  String document;
  String format;
  String locator;  // of an element in the document
};

}  // namespace orvane_api
