#pragma once

#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Configuration;

/// Starts a journal: an XML file that describes the process and then names each call of `Object::Save`, with
/// its arguments and what it answered. A call is in the file from its beginning on, and without `Returns`
/// until it ends. The file is whole at any moment, also when the program ends without `StopDebugSession`.
///
/// The configuration says how texts are escaped; null for the usual way. Answers code 2 when the file can't
/// be written, and when there is a journal already, which goes on.
ORVANE_EXPORT Result StartDebugSession(String const& fileName, Configuration* configuration);

/// Ends the journal. Answers code 258 when it had to end before, because the file couldn't take more.
ORVANE_EXPORT Result StopDebugSession();

}  // namespace orvane_api
