/*
 * Joins the parts of a finding to one message and shortens long parts when their shared room runs
 * out.
 */
#include "orvane/model/internal/trees/findings.h"

#include <algorithm>

#include "orvane/core/internal/codes.h"

namespace orvane_api {
namespace {

/// Texts up to this length are always added in full.
constexpr std::size_t kShort = 100;

// Needs at least 100 units. If the last of them is the first half of a surrogate pair, takes only
// 99, so the pair isn't split.
std::u16string_view GetBeginning(std::u16string_view text) {
  bool const splitsPair = (text[kShort - 1] & 0xFC00) == 0xD800;
  return text.substr(0, kShort - splitsPair);
}

}  // namespace

void Findings::AddMessage(ErrorSeverity severity, std::initializer_list<std::u16string_view> message) {
  std::u16string joined;
  for (std::u16string_view const text : message) {
    if (text.size() > GetRoom()) {
      joined.append(GetBeginning(text)).append(u"...");
      continue;
    }
    joined += text;
    // Can't underflow: a part above 100 that passed the check is at most `room_`.
    if (text.size() > kShort) room_ -= text.size();
  }
  result_.AddError(kFinding, severity, String(joined));
}

std::size_t Findings::GetRoom() const { return std::max(room_, kShort); }

}  // namespace orvane_api
