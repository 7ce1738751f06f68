#pragma once

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/string.h"

namespace orvane_api {

// A reference to a single document of the library's own format holds an object, and the document stays until
// the last document that reaches it is deleted. References to several documents at once, or to data of other
// formats, hold handles. These functions count such references, and the last one destroys the documents.

void AddUses(Array<Handle> const& documents);
/// Ends a reference's use of the documents to which its handles belong.
void ReleaseDocuments(String const& format, Array<Handle>& handles);

/// Destroys a document that was loaded, but not given to the caller. Data of another format leaks if there is
/// no memory to call its adapter.
void DestroyUnclaimed(Handle document) noexcept;

/// If the array holds just the first document of a file, appends the others that were read from that file.
void AddDocumentsOfSameFile(Array<Handle>& documents);

}  // namespace orvane_api
