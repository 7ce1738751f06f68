#pragma once

#include <memory>

namespace orvane_api {

class Configuration;

/// The options of one load: a copy of the given ones, else of the active ones. While the session's option
/// "uri_caching" is on, they have it find documents that are there.
std::unique_ptr<Configuration> MakeLoadOptions(Configuration const* given);

}  // namespace orvane_api
