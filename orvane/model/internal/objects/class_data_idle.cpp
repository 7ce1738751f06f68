/*
 * Builds and ends a `ClassData` in memory that the caller supplies, and moves its contents into a
 * `StoreImage` and back. `MoveTo` pushes the values, the id, the block and last the store itself;
 * `MoveFrom` takes them out in exactly the opposite order, so a change to one needs the mirrored
 * change in the other.
 */
#include <cstring>
#include <new>

#include "orvane/model/internal/encoding/store_image.h"
#include "orvane/model/internal/idle/store_form.h"
#include "orvane/model/internal/objects/class_data.h"

namespace orvane_api {

static_assert(sizeof(ClassData) == StoreForm::kSize);

void StoreForm::Make(void* memory, Object* object, std::uint32_t slot) {
  auto* const store = new (memory) ClassData(object);
  // The slot takes all bits from `kSlotBit` up, so no flag may lie there: `GetSlot` shifts without
  // a mask.
  store->flags_ |= ClassData::kMayLeave | slot << ClassData::kSlotBit;
}

std::uint32_t StoreForm::GetSlot(ClassData const& store) { return store.flags_ >> ClassData::kSlotBit; }

void StoreForm::End(ClassData& store) noexcept {
  store.~ClassData();
  // Leaves `object_` null, by which `IsThere` tells an ended store.
  std::memset(static_cast<void*>(&store), 0, kSize);
}

bool StoreForm::IsThere(ClassData const& store) { return store.object_; }

bool StoreForm::MayBeKept(ClassData const& store) {
  if (!(store.flags_ & ClassData::kBound)) return true;
  ClassDescriptorImpl& objectClass = *ClassDescriptorImpl::FromValue(store.class_);
  return !objectClass.IsDocumentBase() && objectClass.GetName() != u"Configuration" && !store.GetIdTable();
}

void StoreForm::MoveTo(StoreImage& image, ClassData& store) {
  if (!image.IsMoved(store.values_)) {
    for (FieldData& value : store.GetValues()) value.MoveTo(image);
    store.id_.MoveTo(image);
    // Extensions only point to memory outside the store, which stays where it is.
    ClassData::Extension* front = store.values_ ? store.GetExtensions().data() : nullptr;
    image.PushBlock(front, (store.extensionCount_ + store.valueCapacity_) * sizeof(FieldData));
    // Until `MoveFrom` adds `extensionCount_` again, `values_` means the start of the block, where
    // the extensions lie. Measuring must leave the store usable.
    if (!image.IsMeasuring()) store.values_ = reinterpret_cast<FieldData*>(front);
  }
  image.Push(&store, kSize);
}

void StoreForm::MoveFrom(StoreImage& image, ClassData& store) {
  image.Pop(&store, kSize);
  image.PopBlock(store.values_);
  if (store.values_) store.values_ += store.extensionCount_;
  store.id_.MoveFrom(image);
  std::span<FieldData> const values = store.GetValues();
  for (auto value = values.rbegin(); value != values.rend(); ++value) value->MoveFrom(image);
}

}  // namespace orvane_api
