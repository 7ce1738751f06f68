/*
 * A hash table with open addressing, in which a field has one entry for each of its names that
 * hashes differently. The constructor and `Add` enter names through `AddName`, and `Find` walks
 * from a name's home slot to the first empty one. Entries are never removed or moved, so a search
 * without a lock can't miss one that was there when it began. Slots hold atomics, which can't be
 * moved, so the table never grows: `Add` refuses, and the caller makes a new index.
 */
#include "orvane/model/internal/classes/field_index.h"

#include <bit>

#include "orvane/core/internal/text_hash.h"

namespace orvane_api {
namespace {

/// The lenient comparison of names ignores the case of the first letter, so the hash does too.
std::uint32_t HashName(std::u16string_view name) {
  if (name.empty()) return 0;
  char16_t first = name[0] >= u'A' && name[0] <= u'Z' ? name[0] + (u'a' - u'A') : name[0];
  return HashText(name.substr(1)) + first * 0x9e3779b1u;
}

/// The names under which a field is found, each once.
template <class Visit>
void VisitNames(FieldDescriptor const& field, Visit visit) {
  std::u16string_view name = field.GetName().View();
  std::u16string_view output = field.GetOutputName().View();
  std::u16string_view base = field.GetBaseName().View();
  visit(name);
  // Comparing hashes is enough, since a slot stores no text: with equal hashes, the entry for the
  // name also leads a search for the output name to this field. "name" and "Name" share one entry
  // that way.
  if (HashName(output) != HashName(name)) visit(output);
  if (base.size() != name.size()) visit(base);
}

}  // namespace

FieldIndex::FieldIndex(std::span<FieldDescriptor* const> fields) {
  std::size_t names = 0;
  for (FieldDescriptor const* field : fields) VisitNames(*field, [&](std::u16string_view) { ++names; });
  // Leaves about a third of the slots free, and at least four before rounding: 10 names ask for 19
  // slots and get 32.
  slots_ = decltype(slots_)(std::bit_ceil(names + names / 2 + 4));
  last_ = slots_.size() - 1;
  for (FieldDescriptor* field : fields) {
    VisitNames(*field, [&](std::u16string_view name) { AddName(name, field); });
  }
}

bool FieldIndex::Add(FieldDescriptor* field) {
  std::size_t names = 0;
  bool isLast = true;
  VisitNames(*field, [&](std::u16string_view name) {
    ++names;
    // Entries of inherited fields would lie ahead of the new one and win a search. A mere clash of
    // hashes also counts, which only costs a new index.
    isLast = isLast && !IsInherited(name, field->GetOwner());
  });
  // Keeps empty slots, without which the searches would not end. With 32 slots the limit is 31 / 4
  // * 3 = 21 names. Nothing has been entered yet, so a refusal leaves the index as it was.
  if (!isLast || used_ + names > last_ / 4 * 3) return false;
  VisitNames(*field, [&](std::u16string_view name) { AddName(name, field); });
  return true;
}

void FieldIndex::AddName(std::u16string_view name, FieldDescriptor* field) {
  std::uint32_t hash = HashName(name);
  std::size_t i = hash & last_;
  while (slots_[i].field.load(std::memory_order_relaxed)) i = (i + 1) & last_;
  slots_[i].hash = hash;
  // Published last: a reader that sees the field through its acquiring load also sees the hash
  // written above.
  slots_[i].field.store(field, std::memory_order_release);
  ++used_;
}

FieldDescriptor* FieldIndex::Find(std::u16string_view name, unsigned mask, bool exactly) const {
  std::uint32_t hash = HashName(name);
  FieldDescriptor* lenient = nullptr;
  for (std::size_t i = hash & last_;; i = (i + 1) & last_) {
    FieldDescriptor* field = slots_[i].field.load(std::memory_order_acquire);
    if (!field) return lenient;
    if (slots_[i].hash != hash || !field->Admits(mask)) continue;
    if (field->HasExactName(name)) return field;
    // Only remembered, because an exact match may still follow further along.
    if (!exactly && !lenient && field->MatchesName(name, mask)) lenient = field;
  }
}

bool FieldIndex::IsInherited(std::u16string_view name, ClassDescriptorImpl const* heir) const {
  std::uint32_t hash = HashName(name);
  for (std::size_t i = hash & last_;; i = (i + 1) & last_) {
    FieldDescriptor const* field = slots_[i].field.load(std::memory_order_relaxed);
    if (!field) return false;
    if (slots_[i].hash == hash && field->GetOwner() != heir) return true;
  }
}

}  // namespace orvane_api
