#pragma once

#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/documents/internal/plugins/permission.h"

namespace orvane_api {

class Adapter;
class Stream;

/// Has the adapter for schema files read those that a document holds or names, since it may have elements of
/// their types.
class DocumentSchemas {
 public:
  /// `place` is the document's.
  DocumentSchemas(Pointer const& place, Configuration* options, URIResolver& resolver)
      : place_(place), options_(options), resolver_(resolver), permission_(resolver, options) {}

  /// `owner` is the element that holds the text.
  void ReadText(Object* owner, String const& text, Result& result) const;
  void ReadFile(ReferenceSite site, String const& reference, Result& result) const;

 private:
  /// Has the schema read from the stream, or from where the adapter stands.
  void Read(Adapter& adapter, Object* owner, Stream* stream, Result& result) const;

  Pointer place_;
  Configuration* options_;
  URIResolver& resolver_;
  Permission permission_;
};

}  // namespace orvane_api
