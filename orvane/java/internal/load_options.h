#pragma once

#include <memory>

namespace orvane_api {

class Configuration;

/// Whether all loads of the session find the documents that are there already. Turning that off forgets them.
bool IsCaching();
void SetCaching(bool isOn);

/// The options of one load: a copy of the given ones, else of the active ones, which heeds that.
std::unique_ptr<Configuration> MakeLoadOptions(Configuration const* given);

}  // namespace orvane_api
