#include <memory>

#include "orvane/core/array.h"
#include "orvane/schema60/main.h"

namespace orvane60 {

using orvane_api::Array;
using orvane_api::Result;

/// Instance graphs and structure definitions hold parts among their other revision views.
template <class Owner>
static Array<ProductRevisionView*> PartsOf(Owner const& owner) {
  Array<StructureRevisionView*> views;
  owner.GetStructureRevisionViews(views);
  Array<ProductRevisionView*> parts;
  for (StructureRevisionView* view : views) {
    if (view->Is(orvaneClassPart)) parts.Add(static_cast<ProductRevisionView*>(view));
  }
  return parts;
}

template <class Owner>
static ProductRevisionView* GetPartOf(Owner const& owner, int index) {
  Array<ProductRevisionView*> const parts = PartsOf(owner);
  return index >= 0 && index < parts.GetSize() ? parts[index] : nullptr;
}

template <class Owner>
static ProductRevisionView* AddPartTo(Owner& owner) {
  std::unique_ptr<ProductRevisionView> part(new ProductRevisionView);
  return owner.AddPart(part.get()).Ok() ? part.release() : nullptr;
}

template <class Owner>
static void DeletePartsOf(Owner& owner) {
  for (ProductRevisionView* part : PartsOf(owner)) owner.DeleteElement(part);
}

Result InstanceGraph::AddPart(ProductRevisionView* part) { return AddStructureRevisionView(part); }
ProductRevisionView* InstanceGraph::AddPart() { return AddPartTo(*this); }
ProductRevisionView* InstanceGraph::GetPart(int index) const { return GetPartOf(*this, index); }
void InstanceGraph::GetParts(Array<ProductRevisionView*>& parts) const {
  for (ProductRevisionView* part : PartsOf(*this)) parts.Add(part);
}
int InstanceGraph::NumberOfParts() const { return PartsOf(*this).GetSize(); }
void InstanceGraph::DeletePart(int index) { DeleteElement(GetPart(index)); }
void InstanceGraph::DeletePart(ProductRevisionView* part) { DeleteElement(part); }
void InstanceGraph::DeleteParts() { DeletePartsOf(*this); }

Result StructureDef::AddPart(ProductRevisionView* part) { return AddStructureRevisionView(part); }
ProductRevisionView* StructureDef::AddPart() { return AddPartTo(*this); }
ProductRevisionView* StructureDef::GetPart(int index) const { return GetPartOf(*this, index); }
void StructureDef::GetParts(Array<ProductRevisionView*>& parts) const {
  for (ProductRevisionView* part : PartsOf(*this)) parts.Add(part);
}
int StructureDef::NumberOfParts() const { return PartsOf(*this).GetSize(); }
void StructureDef::DeletePart(int index) { DeleteElement(GetPart(index)); }
void StructureDef::DeletePart(ProductRevisionView* part) { DeleteElement(part); }
void StructureDef::DeleteParts() { DeletePartsOf(*this); }

}  // namespace orvane60
