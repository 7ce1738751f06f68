#pragma once

/// What the codes of results and exceptions mean that several places give. The messages say more.
namespace orvane_api {

inline constexpr int kFailure = 2;
inline constexpr int kNotImplemented = 6;
inline constexpr int kWrongArgument = 19;
inline constexpr int kUnknownName = 525;  // of a class or a field
inline constexpr int kNothingSelected = 526;
inline constexpr int kStoreFailure = 527;  // an idle object can't leave memory, or come back

}  // namespace orvane_api
