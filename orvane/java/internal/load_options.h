#pragma once

#include <memory>

namespace orvane_api {

class Configuration;

/// Whether all loads of the session reuse documents that are loaded already. Turning it off forgets these.
bool IsCaching();
void SetCaching(bool isOn);

/// The options of one load: a copy of `given`, or of the active ones if it is null, plus the caching.
std::unique_ptr<Configuration> MakeLoadOptions(Configuration const* given);

}  // namespace orvane_api
