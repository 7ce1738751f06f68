#pragma once

#include <memory>

#include "orvane/documents/configuration.h"

namespace orvane_api {

/// The options of one load or save: a copy of the given configuration, else of the active one, which the call
/// may add to. Empty when there is neither.
std::unique_ptr<Configuration> CopyOptions(Configuration const* given);

/// The value of an option, or the default where the configuration is null or lacks it.
String GetOption(Configuration const* options, char const* path, char const* defaultValue = "");
/// Whether an option is "true", in whatever case.
inline bool IsOn(Configuration const* options, char const* path) {
  return GetOption(options, path).LowerCase() == "true";
}

}  // namespace orvane_api
