#pragma once

namespace orvane_api {

class Configuration;

/// Has idle objects leave memory if the option "serialise" is "true"; the options below it say when and where
/// to. Throws `Exception` 19 for an invalid number, and 527 when no file can be made for the objects.
void ApplySerialisationOptions(Configuration const& configuration);

}  // namespace orvane_api
