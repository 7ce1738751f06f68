#pragma once

#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/documents/internal/plugins/permission.h"

namespace orvane_api {

class Adapter;
class Stream;

/// Has the adapter for schema files read the schemas that a document embeds or names, since the document may
/// have elements of their types.
class DocumentSchemas {
 public:
  /// `place` is the document's.
  DocumentSchemas(Pointer const& place, Configuration* options, URIResolver& resolver)
      : place_(place), options_(options), resolver_(resolver), permission_(resolver, options) {}

  /// `owner` is the element that holds the text.
  void ReadText(Object* owner, String const& text, Result& result) const;
  void ReadFile(ReferenceSite site, String const& reference, Result& result) const;

 private:
  /// Has the adapter read the schema from the stream, or from its own place if the stream is null.
  void Read(Adapter& adapter, Object* owner, Stream* stream, Result& result) const;

  Pointer place_;
  Configuration* options_;
  URIResolver& resolver_;
  Permission permission_;
};

}  // namespace orvane_api
