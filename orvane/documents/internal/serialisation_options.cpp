/*
 * Turns the options below "serialise" into settings and starts the stores for idle objects with
 * them. Options that are absent leave the defaults of the settings, and a number that can't be
 * used throws before anything is started.
 */
#include "orvane/documents/internal/serialisation_options.h"

#include <cerrno>
#include <cstdlib>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/documents/internal/options.h"
#include "orvane/model/internal/idle/idle_stores.h"

namespace orvane_api {
namespace {

std::size_t GetNumber(Configuration const& configuration, char const* name, std::size_t defaultValue) {
  String const path = String("serialise/") + name;
  String const text = GetOption(&configuration, path);
  if (text.IsEmpty()) return defaultValue;
  char const* const begin = text;
  char* end = nullptr;
  // strtoul reports overflow only through errno and never clears it, so an old error would be
  // taken for a new one.
  errno = 0;
  unsigned long const number = std::strtoul(begin, &end, 10);
  // strtoul accepts "-5" and wraps it to a huge number, hence the search for a minus sign. For
  // "many" it reads nothing and leaves end at begin.
  if (end == begin || errno != 0 || text.Find("-") >= 0) {
    throw Exception(kWrongArgument, String("serialisation/") + name);
  }
  return number;
}

}  // namespace

void ApplySerialisationOptions(Configuration const& configuration) {
  if (!IsOn(&configuration, "serialise")) return;
  IdleStores::Settings settings;
  settings.threshold = GetNumber(configuration, "threshold", settings.threshold);
  settings.lastUsed = GetNumber(configuration, "cache_pool_size", settings.lastUsed);
  if (GetOption(&configuration, "serialise/method", "sql") != u"sql") {
    settings.folder = GetOption(&configuration, "serialise/cache_location");
  }
  settings.callback = static_cast<SerialisationCallback*>(ConfigurationRef::GetSerialisationCallback());
  IdleStores::Start(settings);
}

}  // namespace orvane_api
