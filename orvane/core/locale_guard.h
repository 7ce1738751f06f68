#pragma once

#include <locale.h>

#include "orvane/core/export.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// Sets another locale for numbers in the calling thread, and restores the old one when destroyed. The guards
/// of a thread must be destroyed in reverse order. A locale that the system doesn't know changes nothing.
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
