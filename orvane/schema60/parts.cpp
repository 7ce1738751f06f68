#include <memory>

#include "orvane/core/array.h"
#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/object_access_guard.h"
#include "orvane/model/internal/values.h"
#include "orvane/schema60/main.h"

namespace orvane60 {

using orvane_api::Array;
using orvane_api::Result;

/// Calls the function for the parts of an instance graph or a structure definition, which hold them among
/// their other revision views, until it answers false.
template <class Use>
static void VisitParts(orvane_api::Object const& owner, Use use) {
  orvane_api::ObjectAccessGuard store(&owner);
  orvane_api::FieldDescriptor* const field =
      orvane_api::FindField(*store, orvane_api::String(u"StructureRevisionView", -1), orvane_api::kElements);
  orvane_api::FieldData const* const value = field ? store->FindValue(field) : nullptr;
  if (!value || !value->HoldsElements()) return;
  for (orvane_api::Object* view : value->GetElements()) {
    if (view->Is(orvaneClassPart) && !use(static_cast<ProductRevisionView*>(view))) return;
  }
}

static ProductRevisionView* GetPartOf(orvane_api::Object const& owner, int index) {
  ProductRevisionView* found = nullptr;
  VisitParts(owner, [&](ProductRevisionView* part) {
    if (index-- == 0) found = part;
    return !found;
  });
  return found;
}

static void GetPartsOf(orvane_api::Object const& owner, Array<ProductRevisionView*>& parts) {
  VisitParts(owner, [&](ProductRevisionView* part) { return parts.Add(part) > 0; });
}

static int CountPartsOf(orvane_api::Object const& owner) {
  int count = 0;
  VisitParts(owner, [&](ProductRevisionView*) { return ++count > 0; });
  return count;
}

template <class Owner>
static ProductRevisionView* AddPartTo(Owner& owner) {
  std::unique_ptr<ProductRevisionView> part(orvane_api::New<ProductRevisionView>());
  return owner.AddPart(part.get()).Ok() ? part.release() : nullptr;
}

static void DeletePartsOf(orvane_api::Object& owner) {
  Array<ProductRevisionView*> parts;
  GetPartsOf(owner, parts);
  for (ProductRevisionView* part : parts) owner.DeleteElement(part);
}

Result InstanceGraph::AddPart(ProductRevisionView* part) { return AddStructureRevisionView(part); }
ProductRevisionView* InstanceGraph::AddPart() { return AddPartTo(*this); }
ProductRevisionView* InstanceGraph::GetPart(int index) const { return GetPartOf(*this, index); }
void InstanceGraph::GetParts(Array<ProductRevisionView*>& parts) const { GetPartsOf(*this, parts); }
int InstanceGraph::NumberOfParts() const { return CountPartsOf(*this); }
void InstanceGraph::DeletePart(int index) { DeleteElement(GetPart(index)); }
void InstanceGraph::DeletePart(ProductRevisionView* part) { DeleteElement(part); }
void InstanceGraph::DeleteParts() { DeletePartsOf(*this); }

Result StructureDef::AddPart(ProductRevisionView* part) { return AddStructureRevisionView(part); }
ProductRevisionView* StructureDef::AddPart() { return AddPartTo(*this); }
ProductRevisionView* StructureDef::GetPart(int index) const { return GetPartOf(*this, index); }
void StructureDef::GetParts(Array<ProductRevisionView*>& parts) const { GetPartsOf(*this, parts); }
int StructureDef::NumberOfParts() const { return CountPartsOf(*this); }
void StructureDef::DeletePart(int index) { DeleteElement(GetPart(index)); }
void StructureDef::DeletePart(ProductRevisionView* part) { DeleteElement(part); }
void StructureDef::DeleteParts() { DeletePartsOf(*this); }

}  // namespace orvane60
