#pragma once

#include "orvane/core/array.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/documents/internal/reference_data.h"

namespace orvane_api {

class Configuration;
class DocumentSchemas;
class Object;

/// Deletes the documents that were read, unless `Release` was called.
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

/// The bit in a stream's mode for bytes that are UTF-8, whatever encoding the document declares.
inline constexpr unsigned kUtf8TextMode = 0x100000;

/// Whether an error tells that content was left out: it can't be read, or no class has a place for it.
bool TellsOfLoss(Error const& error);

/// Reads the documents of a stream and appends them to `roots`. The caller owns them, even if an error has
/// cut them short. `references` takes their references in the order of the text, to be resolved once
/// everything is read. Schemas that the documents embed or name aren't read when `schemas` is null. Returns
/// whether the documents have the whole content of the stream: some errors, like duplicate ids, lose nothing.
/// Throws `Exception` 2 when the reader itself fails.
bool LoadStream(Stream* stream, Configuration* configuration, Array<Object*>& roots,
                ReferenceList& references, Result& result, DocumentSchemas const* schemas = nullptr);

}  // namespace orvane_api
