#pragma once

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// The parts that make up a file name for the target document of a reference.
struct NameSource {
  Pointer reference;    ///< The reference's text.
  bool needsLocator;    ///< The reference means an element of the document, not the document itself.
  Pointer place;        ///< Where the document lay so far; empty when it lay nowhere.
  Pointer ownersPlace;  ///< Where the document with the reference lies.
  String ownersId;      ///< Of the element that has the reference.
};

/// A file name without its extension, never empty.
String MakeDocumentName(NameSource const& source);

}  // namespace orvane_api
