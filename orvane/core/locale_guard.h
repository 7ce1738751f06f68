#pragma once

#include <locale.h>

#include "orvane/core/export.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// Gives the calling thread another locale for numbers while it lives. Guards on one thread end in reverse
/// order; a locale that the system doesn't know changes nothing.
class ORVANE_EXPORT LocaleGuard {
 public:
  explicit LocaleGuard(String const& locale);
  LocaleGuard(LocaleGuard const&) = delete;
  LocaleGuard& operator=(LocaleGuard const&) = delete;
  ~LocaleGuard();

 private:
  locale_t previous_;
  locale_t current_;
};

}  // namespace orvane_api
