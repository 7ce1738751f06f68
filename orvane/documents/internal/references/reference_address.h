#pragma once

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// The parts of a reference's text. Two that lead to one document are equal, whatever element they mean.
struct ReferenceAddress {
  /// The format that the reference's owner gives, if any, goes before that of the text.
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
