/*
 * Provides the library's version and the time of its build. `GetBuildInfo` rearranges the
 * compiler's date into day, month, year and time, and the constructor that takes a text cuts this
 * into parts, one after the other, and reads each as a number.
 */
#include <algorithm>
#include <cctype>
#include <charconv>
#include <string_view>

#include "orvane/documents/library.h"

namespace orvane_api {
namespace {

constexpr int kBuildNumber = 1;

/// Removes the next part of the date, up to a separator, and returns it.
std::string_view TakePart(std::string_view& date) {
  constexpr std::string_view kSeparators = "/-: ";
  // Without a further part the search returns `npos`; `min` then limits the step to what is left,
  // and the part is empty.
  date.remove_prefix(std::min(date.find_first_not_of(kSeparators), date.size()));
  std::string_view part = date.substr(0, date.find_first_of(kSeparators));
  date.remove_prefix(part.size());
  return part;
}

int ReadNumber(std::string_view part) {
  int number = 0;
  // Leaves `number` at 0 if the part is empty or doesn't start with a number.
  std::from_chars(part.data(), part.data() + part.size(), number);
  return number;
}

int ReadMonth(std::string_view part) {
  constexpr std::string_view kMonths = "JanFebMarAprMayJunJulAugSepOctNovDec";
  if (part.empty() || std::isdigit(static_cast<unsigned char>(part.front()))) return ReadNumber(part);
  // "Mar" is found at 6, and 6 / 3 + 1 gives 3. An unknown name gives 0.
  std::size_t position = kMonths.find(part);
  return position == std::string_view::npos ? 0 : static_cast<int>(position / 3) + 1;
}

}  // namespace

BuildInfo::BuildInfo(int major, int minor, int revision, int build, int year, int month, int day, int hour,
                     int minute, int second)
    : major_(major),
      minor_(minor),
      revision_(revision),
      build_(build),
      year_(year),
      month_(month),
      day_(day),
      hour_(hour),
      minute_(minute),
      second_(second) {}

BuildInfo::BuildInfo(int major, int minor, int revision, int build, char const* date)
    : major_(major), minor_(minor), revision_(revision), build_(build) {
  std::string_view rest = date ? date : "";
  day_ = ReadNumber(TakePart(rest));
  month_ = ReadMonth(TakePart(rest));
  year_ = ReadNumber(TakePart(rest));
  // Takes a short year as one after 2000: 21 becomes 2021. A missing year, read as 0, becomes
  // 2000.
  if (year_ < 1900) year_ += 2000;
  hour_ = ReadNumber(TakePart(rest));
  minute_ = ReadNumber(TakePart(rest));
  second_ = ReadNumber(TakePart(rest));
}

void BuildInfo::GetVersionText(String& text) const {
  // Pads the build number to three digits: 1 appears as "001".
  text = String::Format("%d.%d.%d.%.3d", major_, minor_, revision_, build_);
}

// A day below 10 leaves a space in front, as in " 5/Mar/2021", which `TakePart` skips as a
// separator.
BuildInfo GetBuildInfo() {
  // The compiler's date is "Mar  5 2021".
  String date = String::Format("%.2s/%.3s/%.4s %s", &__DATE__[4], __DATE__, &__DATE__[7], __TIME__);
  return BuildInfo(ORVANE_VERSION, kBuildNumber, date);
}

}  // namespace orvane_api
