#include "orvane/core/locale_guard.h"

namespace orvane_api {

LocaleGuard::LocaleGuard(String const& locale) : previous_(uselocale(nullptr)) {
  char const* name = locale;
  locale_t base = duplocale(previous_);
  current_ = newlocale(LC_NUMERIC_MASK, name ? name : "", base);
  if (current_) {
    uselocale(current_);
  } else {
    freelocale(base);
  }
}

LocaleGuard::~LocaleGuard() {
  if (!current_) return;
  uselocale(previous_);
  freelocale(current_);
}

}  // namespace orvane_api
