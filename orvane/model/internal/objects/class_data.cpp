/*
 * Manages the single block in which a store holds its extensions and, behind them, its value
 * records. `values_` points between the two parts, and whatever changes their room goes through
 * `Reallocate`, after which earlier addresses of records are no longer valid. The class is bound
 * only when first asked for, and the link for references is made on first use and kept as an
 * extension.
 */
#include "orvane/model/internal/objects/class_data.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/id_table.h"

namespace orvane_api {

// `Reallocate` moves records as plain bytes, without constructors or destructors.
static_assert(std::is_trivially_copyable_v<FieldData>);

ClassDescriptorImpl* ClassData::GetClass() {
  ClassDescriptorImpl* objectClass = ClassDescriptorImpl::FromValue(class_);
  if (!(flags_ & kBound) && objectClass) Bind(*objectClass);
  return objectClass;
}

// Must run while `class_` still has the old value, since the class is found by it.
void ClassData::Unbind() {
  ClassDescriptorImpl::FromValue(class_)->RemoveUse();
  flags_ &= ~kBound;
}

FieldData* ClassData::FindValue(FieldDescriptor const* field) const {
  for (FieldData& value : GetValues()) {
    if (value.GetField() == field) return &value;
  }
  if (field->GetType() != kExternalField) return nullptr;
  // "location" and "load" are two fields that share one value.
  for (FieldData& value : GetValues()) {
    if (value.GetField()->GetType() == kExternalField) return &value;
  }
  return nullptr;
}

FieldData* ClassData::GetOrAddValue(FieldDescriptor* field) {
  if (FieldData* value = FindValue(field)) return value;
  if (field->GetValueForm() == ValueForm::kNone || field->IsId()) return nullptr;
  if (valueCount_ == valueCapacity_) {
    if (valueCount_ == UINT16_MAX) return nullptr;
    // Grows by a quarter and one: 0, 1, 2, 3, 4, 6, 8, 11. The limit is what the 16-bit count can
    // hold.
    ReserveValues(std::min(valueCount_ + valueCount_ / 4 + 1, int{UINT16_MAX}));
  }
  return new (&values_[valueCount_++]) FieldData(field);
}

void ClassData::ReserveValues(int count) {
  if (count > valueCapacity_) Reallocate(extensionCount_, count);
}

// `valueCapacity` must not be below `valueCount_`. Added extension slots are left unfilled for the
// caller. As the allocation comes first, the store is unchanged if it throws.
void ClassData::Reallocate(int extensionCount, int valueCapacity) {
  static_assert(sizeof(Extension) == sizeof(FieldData) && alignof(Extension) == alignof(FieldData));
  void* block = nullptr;
  FieldData* values = nullptr;
  if (extensionCount + valueCapacity > 0) {
    block = AllocateOrThrow((extensionCount + valueCapacity) * sizeof(FieldData));
    values = static_cast<FieldData*>(block) + extensionCount;
  }
  int const kept = std::min<int>(extensionCount, extensionCount_);
  if (kept > 0) std::memcpy(block, GetExtensions().data(), kept * sizeof(Extension));
  if (valueCount_ > 0) std::memcpy(static_cast<void*>(values), values_, valueCount_ * sizeof(FieldData));
  // `GetExtensions` computes the start of the old block from `values_` and `extensionCount_`, so
  // both may change only after this.
  if (values_) Allocator::deallocate(GetExtensions().data());
  values_ = values;
  extensionCount_ = extensionCount;
  valueCapacity_ = static_cast<std::uint16_t>(valueCapacity);
}

void ClassData::FreeValues() {
  for (FieldData& value : GetValues()) value.Clear();
  // With the count at 0, `Reallocate` copies nothing and just frees the block. Extension pointers
  // go with it, but not what they point to.
  valueCount_ = 0;
  Reallocate(0, 0);
}

void* ClassData::GetExtension(int key) const {
  for (Extension const& extension : GetExtensions()) {
    if (extension.key == key) return extension.value;
  }
  return nullptr;
}

void ClassData::SetExtension(int key, void* value) {
  std::span<Extension> extensions = GetExtensions();
  auto const found =
      std::find_if(extensions.begin(), extensions.end(), [&](Extension const& e) { return e.key == key; });
  if (found != extensions.end()) {
    if (value) {
      found->value = value;
      return;
    }
    // Removing A from A, B, C gives B, C and an empty A, which the smaller block then leaves out.
    // If that block can't be had, `GetExtension` still returns null for A.
    std::copy(found + 1, extensions.end(), found);
    extensions.back() = {key, nullptr};
    try {
      Reallocate(extensionCount_ - 1, valueCapacity_);
    } catch (std::bad_alloc const&) {
      // The block keeps the empty extension.
    }
    return;
  }
  if (!value) return;
  Reallocate(extensionCount_ + 1, valueCapacity_);
  // Asks for the extensions anew, because `extensions` points into the block that was just freed.
  GetExtensions().back() = {key, value};
}

ObjectLink* ClassData::ShareLink() {
  // Documents name an element by its id. An element without an owner gets one when it is attached.
  bool const lacksId = id_.IsEmpty() && !id_.IsUnset();
  if (lacksId && owner_) GenerateId(object_, GetRoot());
  auto* link = static_cast<ObjectLink*>(GetExtension(kLink));
  if (!link) link = AddExtension(kLink, std::unique_ptr<ObjectLink>(New<ObjectLink>(object_)));
  return link->Share();
}

void ClassData::TakeReferencesTo(ClassData& other) {
  auto* const link = static_cast<ObjectLink*>(other.GetExtension(kLink));
  if (!link) return;
  // Only this step can throw, and then `other` still has its link. Afterwards `other` must give it
  // up, or two objects would hold the one share that belongs to the living object.
  SetExtension(kLink, link);
  other.SetExtension(kLink, nullptr);
  link->SetObject(object_);
}

}  // namespace orvane_api
