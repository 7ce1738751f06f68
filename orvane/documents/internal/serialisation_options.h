#pragma once

namespace orvane_api {

class Configuration;

/// Has idle objects leave memory, if the configuration's option "serialise" is "true", as those below it say.
/// Throws `Exception` 19 for a number that is none, and 527 when there is no file for the objects.
void ApplySerialisationOptions(Configuration const& configuration);

}  // namespace orvane_api
