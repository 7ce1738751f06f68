#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/object_access_guard.h"

namespace orvane_api {

Object* ClassData::GetRoot() const {
  Object* root = object_;
  while (Object* owner = ObjectAccessGuard(root)->GetOwner()) root = owner;
  return root;
}

void ClassData::MarkRootChanged() { ObjectAccessGuard(GetRoot())->flags_ |= kChanged; }

void ClassData::SetId(StoredId id) {
  id_.Release();
  id_ = id;
  MarkRootChanged();
}

Object* ClassData::ResolveId(StoredId id) const {
  ObjectAccessGuard root(GetRoot());
  return !id.IsEmpty() && root->id_.Equals(id) ? root->object_ : nullptr;
}

}  // namespace orvane_api
