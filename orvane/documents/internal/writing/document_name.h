#pragma once

#include <functional>
#include <map>

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Adapter;

/// What is known of a document that needs a name because a reference leads to it.
struct NameSource {
  Pointer reference;    ///< The reference's text.
  bool needsLocator;    ///< It means an element of the document, not the document itself.
  Pointer place;        ///< Where the document lay so far; empty when it lay nowhere.
  Pointer ownersPlace;  ///< Where the document with the reference lies.
  String ownersId;      ///< Of the element that has the reference.
};

/// A file name without its extension, never empty.
String MakeDocumentName(NameSource const& source);

/// Finds places for documents that are written on top of one transport.
class PlaceFinder {
 public:
  /// Tries the names "bolt", "bolt_0", "bolt_0_1" and so on, in a package "bolt", "bolt1" and "bolt2". The
  /// adapter of the document keeps the first whose place is free. Names that were taken once aren't tried
  /// again.
  Pointer FindFree(Adapter& adapter, String const& name, std::function<bool(Pointer const&)> const& isTaken);
  /// The place that the first name stands for.
  static Pointer GetFirst(Adapter& adapter, String const& name);

 private:
  std::map<String, int> tries_;
};

}  // namespace orvane_api
