/*
 * Gives a load or save its own deep copy of the options and reads single options with a fallback.
 */
#include "orvane/documents/internal/options.h"

#include "orvane/core/internal/memory.h"

namespace orvane_api {

std::unique_ptr<Configuration> CopyOptions(Configuration const* given) {
  Configuration const* source = given ? given : ConfigurationRef::GetActiveConfiguration();
  Object* copy = nullptr;
  if (source) source->Copy(copy, Object::kCopyDeep);
  // The copy is still null when there was no source; callers then get an empty configuration.
  return std::unique_ptr<Configuration>(copy ? static_cast<Configuration*>(copy) : New<Configuration>());
}

String GetOption(Configuration const* options, char const* path, char const* defaultValue) {
  String value = defaultValue;
  if (options) options->Get(path, value);
  return value;
}

}  // namespace orvane_api
