/*
 * Gives instance graphs and structure definitions the same access to their parts, which sit in one
 * field together with other revision views. The members at the end pass their owner to shared
 * helpers, which filter by class, so an index counts parts alone: with a design view first and a
 * part second, the part has index 0. A change to a helper affects both owners.
 */
#include <memory>

#include "orvane/core/array.h"
#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/schema60/main.h"

namespace orvane60 {

using orvane_api::Array;
using orvane_api::Result;

// Instance graphs and structure definitions hold parts among their other revision views.
static orvane_api::ClassFilter GetFilter() { return {orvaneClassPart, false}; }
static orvane_api::String GetField() { return {u"StructureRevisionView", -1}; }

static ProductRevisionView* GetPartOf(orvane_api::Object const& owner, int index) {
  if (index < 0) return nullptr;
  // The cast relies on the filter letting through nothing but parts.
  return static_cast<ProductRevisionView*>(orvane_api::GetElementAt(&owner, GetFilter(), index, GetField()));
}

static int CountPartsOf(orvane_api::Object const& owner) {
  return orvane_api::CountElements(&owner, GetFilter(), GetField());
}

static void GetPartsOf(orvane_api::Object const& owner, Array<ProductRevisionView*>& parts) {
  // Adds to the array and stops at the first index that has no part.
  for (int i = 0; ProductRevisionView* part = GetPartOf(owner, i); ++i) parts.Add(part);
}

template <class Owner>
static ProductRevisionView* AddPartTo(Owner& owner) {
  std::unique_ptr<ProductRevisionView> part(orvane_api::New<ProductRevisionView>());
  // The owner takes over the part only if adding succeeds; otherwise the unique_ptr deletes it and
  // the caller gets null.
  return owner.AddPart(part.get()).Ok() ? part.release() : nullptr;
}

static void DeletePartsOf(orvane_api::Object& owner) {
  Array<ProductRevisionView*> parts;
  // Collected before deleting, because each deletion moves the later parts down: after index 0
  // goes, the old index 1 would be skipped by a rising count.
  GetPartsOf(owner, parts);
  for (ProductRevisionView* part : parts) owner.DeleteElement(part);
}

Result InstanceGraph::AddPart(ProductRevisionView* part) { return AddStructureRevisionView(part); }
ProductRevisionView* InstanceGraph::AddPart() { return AddPartTo(*this); }
ProductRevisionView* InstanceGraph::GetPart(int index) const { return GetPartOf(*this, index); }
void InstanceGraph::GetParts(Array<ProductRevisionView*>& parts) const { GetPartsOf(*this, parts); }
int InstanceGraph::NumberOfParts() const { return CountPartsOf(*this); }
// An index without a part passes null on to DeleteElement.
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
