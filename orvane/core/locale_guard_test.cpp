#include "orvane/core/locale_guard.h"

#include <gtest/gtest.h>
#include <langinfo.h>

#include <string>
#include <thread>

namespace orvane_api {
namespace {

std::string NumericLocale() { return nl_langinfo(_NL_LOCALE_NAME(LC_NUMERIC)); }

TEST(LocaleGuard, SwitchesTheCallingThreadWhileItLives) {
  std::string const before = NumericLocale();
  {
    LocaleGuard outer("C.utf8");
    {
      LocaleGuard inner("POSIX");
      LocaleGuard unknown("no such locale");
      EXPECT_EQ("C", NumericLocale());
    }
    EXPECT_EQ("C.utf8", NumericLocale());
    std::thread([&] { EXPECT_EQ(before, NumericLocale()); }).join();
  }
  EXPECT_EQ(before, NumericLocale());
}

}  // namespace
}  // namespace orvane_api
