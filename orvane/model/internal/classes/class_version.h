#pragma once

#include <string_view>

namespace orvane_api {

/// Less than, equal to or greater than 0, as the first version is older, the same or newer. Each run of
/// digits counts as a number and the rest as text: "1.9" is older than "1.10".
int CompareVersions(std::u16string_view a, std::u16string_view b);

}  // namespace orvane_api
