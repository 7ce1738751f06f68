/*
 * Looks up enumeration texts, by hash in a `ValueTable` and by a linear search in the constant
 * `EnumTable`, which makes its `ValueTable` on first use.
 */
#include "orvane/model/internal/classes/enum_table.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "orvane/core/internal/text_hash.h"

namespace orvane_api {

// Three texts get bit_ceil(7) = 8 slots. At least half stay empty, so probing ends.
ValueTable::ValueTable(Array<String> texts)
    : texts_(std::move(texts)), slots_(std::bit_ceil(2u * texts_.GetSize() + 1), -1) {
  for (int position = 0; position < texts_.GetSize(); ++position) {
    // A duplicate gets no slot, so its first position is the one found.
    if (Find(texts_[position].View()) >= 0) continue;
    std::size_t slot = HashText(texts_[position].View()) & (slots_.size() - 1);
    while (slots_[slot] >= 0) slot = (slot + 1) & (slots_.size() - 1);
    slots_[slot] = position;
  }
}

std::shared_ptr<ValueTable const> ValueTable::MakeShared(Array<String> texts) {
  return std::allocate_shared<ValueTable const>(StandardAllocator<ValueTable>(), std::move(texts));
}

int ValueTable::Find(std::u16string_view text) const {
  // A default-constructed table has no slots to probe.
  if (slots_.empty()) return -1;
  std::size_t slot = HashText(text) & (slots_.size() - 1);
  while (slots_[slot] >= 0 && !EqualText(texts_.GetData()[slots_[slot]].View(), text))
    slot = (slot + 1) & (slots_.size() - 1);
  // An empty slot holds -1, which is also the answer for an unknown text.
  return slots_[slot];
}

int EnumTable::Find(char const* text) const {
  std::string_view wanted = text;
  auto found = std::find(texts_.begin(), texts_.end(), wanted);
  return found == texts_.end() ? -1 : static_cast<int>(found - texts_.begin());
}

ValueTable const& EnumTable::GetValues() const {
  if (ValueTable const* values = values_.load(std::memory_order_acquire)) return *values;

  Array<String> texts(static_cast<int>(texts_.size()));
  for (char const* text : texts_) texts.Add(String(text));
  auto* made = new ValueTable(std::move(texts));
  ValueTable const* first = nullptr;
  // Threads may race to here. The first table stays; a loser deletes its own and returns the one
  // that the exchange put into `first`.
  if (values_.compare_exchange_strong(first, made, std::memory_order_acq_rel)) return *made;
  delete made;
  return *first;
}

}  // namespace orvane_api
