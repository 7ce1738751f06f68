/*
 * Gives a new document its first attributes, and stamps documents with local time and date. The
 * clock is read once per stamping, so both attributes tell the same moment.
 */
#include "orvane/model/internal/values/document_stamp.h"

#include <ctime>

#include "orvane/model/internal/values/text_values.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {

void DescribeDocument(ClassData& document) {
  TextOptions const quietly{.markChanged = false};
  SetText(document, String(u"schemaVersion"), u"6.0", quietly);
  SetText(document, String(u"author"), u"unset", quietly);
  StampDocument(document, true, false);
}

void StampDocument(ClassData& document, bool force, bool markChanged) {
  std::time_t const now = std::time(nullptr);
  std::tm local;
  localtime_r(&now, &local);
  auto const stamp = [&](char16_t const* name, String const& value) {
    String former;
    // With `force`, `former` stays empty, so the stamp is always written. Otherwise "unset" is
    // replaced like a missing value, and other texts stay.
    if (!force) GetValue(document, String(name), former);
    if (!former.IsEmpty() && former != u"unset") return;
    SetText(document, String(name), value.View(), {.markChanged = markChanged});
  };
  stamp(u"time", String::Format("%02d:%02d:%02d", local.tm_hour, local.tm_min, local.tm_sec));
  stamp(u"date", String::Format("%04d-%02d-%02d", local.tm_year + 1900, local.tm_mon + 1, local.tm_mday));
}

}  // namespace orvane_api
