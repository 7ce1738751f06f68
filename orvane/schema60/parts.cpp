#include <climits>
#include <memory>

#include "orvane/core/array.h"
#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/root_finder.h"
#include "orvane/model/internal/values/values.h"
#include "orvane/schema60/main.h"

namespace orvane60 {

using orvane_api::Array;
using orvane_api::Result;

/// How far a thread has gone through the revision views of an object, and how many parts it met: callers ask
/// for parts by number, one after the other.
struct PartSearch {
  orvane_api::Object const* owner = nullptr;
  std::uint32_t views = 0;
  int parts = 0;
  orvane_api::TreeStamp stamp;
};

/// The part of a number in an instance graph or a structure definition, which hold parts among their other
/// revision views; null when there are fewer. `search` stands in front of it then, or behind all.
static ProductRevisionView* FindPart(orvane_api::Object const& owner, int number, PartSearch& search) {
  orvane_api::TreeStamp const stamp = orvane_api::TreeStamp::Take();
  if (search.owner != &owner || !(search.stamp == stamp) || search.parts > number)
    search = {&owner, 0, 0, {}};
  orvane_api::ObjectAccessGuard store(&owner);
  orvane_api::FieldDescriptor* const field =
      orvane_api::FindField(*store, orvane_api::String(u"StructureRevisionView", -1), orvane_api::kElements);
  orvane_api::FieldData const* const value = field ? store->FindValue(field) : nullptr;
  if (!value || !value->HoldsElements()) return nullptr;

  orvane_api::Object* view;
  while ((view = value->GetElements().GetAt(search.views))) {
    bool const isPart = view->Is(orvaneClassPart);
    if (isPart && search.parts == number) break;
    search.parts += isPart;
    ++search.views;
  }
  search.stamp = stamp.Keep() ? stamp : orvane_api::TreeStamp();
  return static_cast<ProductRevisionView*>(view);
}

static ProductRevisionView* GetPartOf(orvane_api::Object const& owner, int index) {
  static thread_local PartSearch search;
  return index < 0 ? nullptr : FindPart(owner, index, search);
}

static int CountPartsOf(orvane_api::Object const& owner) {
  static thread_local PartSearch search;
  FindPart(owner, INT_MAX, search);
  return search.parts;
}

static void GetPartsOf(orvane_api::Object const& owner, Array<ProductRevisionView*>& parts) {
  PartSearch search;
  for (int i = 0; ProductRevisionView* part = FindPart(owner, i, search); ++i) parts.Add(part);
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
