#pragma once

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/documents/configuration.h"

namespace orvane_api {

// Each function takes the path of a file, an address or the text of a document. The caller owns the documents
// that it gets and deletes them; a document that others refer to goes with the last of them. Errors of a
// document that could be read all the same stand in the result beside it. Arrays keep what they hold: what is
// found goes behind it.

/// Loads one document; null when there is none, and then there is an error. Further documents of the same
/// text belong to the first. The format is the library's own, whatever the extension says: a document in a
/// package needs the locator of its member, or `Load`.
ORVANE_EXPORT Result LoadDocument(String const& uri, Configuration const& options, Object*& document);

/// Loads every document of the text.
ORVANE_EXPORT Result LoadMultipleDocument(String const& uri, Configuration const& options,
                                          Array<Object*>& documents);

/// Loads documents of any format, told by the option "format" or by the file's extension; of a package the
/// root document.
ORVANE_EXPORT Result Load(String const& uri, Array<Handle>& documents, Configuration* options);
ORVANE_EXPORT Result Load(String const& uri, Configuration const& options, Array<Handle>& documents);

/// Finds what a reference means, and loads its document if need be.
ORVANE_EXPORT Result ResolveURI(String const& uri, Array<Handle>& targets);

}  // namespace orvane_api
