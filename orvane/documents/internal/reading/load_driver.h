#pragma once

#include "orvane/core/array.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/documents/internal/reference_data.h"

namespace orvane_api {

class Configuration;
class DocumentSchemas;
class Object;

/// Deletes documents that were read, unless somebody takes them.
class UnclaimedDocuments {
 public:
  explicit UnclaimedDocuments(Array<Object*>& documents) : documents_(&documents) {}
  UnclaimedDocuments(UnclaimedDocuments const&) = delete;
  UnclaimedDocuments& operator=(UnclaimedDocuments const&) = delete;
  ~UnclaimedDocuments();

  void Release() { documents_ = nullptr; }

 private:
  Array<Object*>* documents_;
};

/// The bit in a stream's mode that says: the bytes are UTF-8, whatever encoding the document declares.
inline constexpr unsigned kUtf8TextMode = 0x100000;

/// Whether something was left out, because it can't be read or no class has a place for it.
bool TellsOfLoss(Error const& error);

/// Reads the documents of a stream and appends them to `roots`; they are the caller's own, also those that
/// were begun when an error ended the reading. Their references are recorded in the order of the text, to be
/// resolved once everything is there. The schemas that they bring along stay unread when `schemas` is null.
/// Answers whether the documents have all that the stream has: of some flaws, like ids that come twice,
/// nothing gets lost. Throws `Exception` 2 when the reader itself fails.
bool LoadStream(Stream* stream, Configuration* configuration, Array<Object*>& roots,
                ReferenceList& references, Result& result, DocumentSchemas const* schemas = nullptr);

}  // namespace orvane_api
