/*
 * Keeps a value as an index into its table, or as its own text under a negative index.
 * Constructors accept both forms, while Set and Assign take only entries. ToString and Equals look
 * at the index first, so a text that Set leaves behind in other_ no longer counts.
 */
#include "orvane/model/enum_base.h"

#include <atomic>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/model/internal/classes/enum_table.h"
#include "orvane/model/internal/classes/field_descriptor.h"

namespace orvane_api {

int EnumBase::Init() {
  // Constant initialisation lets start-up code in other source files call this in any order.
  static constinit std::atomic<int> next = kLastPlainKind + 1;
  return next++;
}

EnumBase::EnumBase(EnumTable const& table, char const* text) : table_(&table), position_(0) {
  if (!text) return;
  position_ = table.Find(text);
  if (position_ < 0) other_ = text;
}

EnumBase::EnumBase(EnumTable const& table, String const& text) : table_(&table), position_(0) {
  if (text.IsEmpty()) return;
  position_ = table.GetValues().Find(text.View());
  if (position_ < 0) other_ = text;
}

int EnumBase::Set(char const* value) {
  int position = !value ? 0 : table_ ? table_->Find(value) : -1;
  if (position < 0) return 0;
  position_ = position;
  return 1;
}

// An empty String has to convert to null here, or it would be looked up as a text.
int EnumBase::Set(String const& value) { return Set(static_cast<char const*>(value)); }

String const& EnumBase::ToString() const {
  return position_ < 0 || !table_ ? other_ : table_->GetValues().GetTexts()[position_];
}

void EnumBase::Assign(char const* text) {
  if (Set(text)) return;
  throw Exception(kFailure, String(text) + " is not a valid e" + table_->GetName());
}

void EnumBase::Assign(String const& text) {
  if (Set(text)) return;
  throw Exception(kFailure, text + " is not a valid e" + table_->GetName());
}

bool EnumBase::Equals(EnumBase const& other) const {
  if (position_ < 0 || other.position_ < 0) return position_ == other.position_ && other_ == other.other_;
  // Indexes mean nothing across tables, so there the texts decide.
  return table_ == other.table_ ? position_ == other.position_ : ToString() == other.ToString();
}

}  // namespace orvane_api
