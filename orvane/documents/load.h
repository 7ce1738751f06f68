#pragma once

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/documents/configuration.h"

namespace orvane_api {

// `uri` is the path or the URL of a file, or the text of a document. The caller owns the documents that he
// gets; those that the library loads for references are deleted with the last document that refers to them.
// The caller gets a document even if it has errors, as long as it can be read; the result lists the errors.
// Arrays keep their elements: new ones are appended.

/// Loads one document. If there is none, returns an error and sets `document` to null. If the file has
/// several, returns an error, too, but sets `document` to the first; the others are deleted with it. Reads
/// the library's own format, whatever the extension: for a document in a package, pass its member's locator,
/// or use `Load`.
ORVANE_EXPORT Result LoadDocument(String const& uri, Configuration const& options, Object*& document);

/// Loads every document of a file or text.
ORVANE_EXPORT Result LoadMultipleDocument(String const& uri, Configuration const& options,
                                          Array<Object*>& documents);

/// Loads documents of any format: the option "format" names it, else the file's extension tells it. Of a
/// package, loads the root document.
ORVANE_EXPORT Result Load(String const& uri, Array<Handle>& documents, Configuration* options);
ORVANE_EXPORT Result Load(String const& uri, Configuration const& options, Array<Handle>& documents);

/// Finds the targets of a reference with the text `uri`, and loads their document if necessary.
ORVANE_EXPORT Result ResolveURI(String const& uri, Array<Handle>& targets);

}  // namespace orvane_api
