#pragma once

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/string.h"

namespace orvane_api {

// A reference to a single document of the library's own format holds an object, and the document stays until
// the last one that reaches it goes. References to several documents at once, or to data of other formats,
// hold handles: here it is counted how many do, and the last gives the documents back.

void AddUses(Array<Handle> const& documents);
/// Ends the use that a reference with these handles made of their documents.
void ReleaseDocuments(String const& format, Array<Handle>& handles);

/// Destroys a document that nobody got after all. Data of another format stays where there is no memory to
/// call its adapter.
void DestroyUnclaimed(Handle document) noexcept;

/// Completes the first document of a file with the others that were read from there.
void AddDocumentsOfSameFile(Array<Handle>& documents);

}  // namespace orvane_api
