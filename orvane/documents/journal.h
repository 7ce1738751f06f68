#pragma once

#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Configuration;

/// Starts a journal: an XML file that describes the process and then lists each call of `Object::Save` with
/// its arguments and its result. A call is written when it begins, its element `Returns` when it ends. The
/// file is complete XML at any moment, even if the program ends without `StopDebugSession`. It replaces an
/// existing file: give each process a name of its own.
///
/// The configuration's options tell how texts are escaped; null stands for the defaults. Returns error 2 when
/// the file can't be written, and when there is a journal already, which goes on.
ORVANE_EXPORT Result StartDebugSession(String const& fileName, Configuration* configuration);

/// Ends the journal. Returns error 2 if there is none, and 258 if a write failed and the file is incomplete.
ORVANE_EXPORT Result StopDebugSession();

}  // namespace orvane_api
