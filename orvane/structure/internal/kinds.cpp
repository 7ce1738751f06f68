/*
 * Answers which kinds of structure there are and which of them may use which, by searching two
 * constant tables. `FindKindOfView` turns a view into its row of `kKinds`; two such rows then go
 * to `CanUse` or `MakesAssembly`, which look for the pair of their names in `kUses`. The pointers
 * returned lead into the tables, so nobody deletes them.
 */
#include "orvane/structure/internal/kinds.h"

#include <algorithm>

#include "orvane/model/object.h"

namespace orvane_api {
namespace {

// No two rows share a name, a structure or a view, so a search by one of these has at most one
// answer. Instance classes do repeat: "ConnectionInstance" stands in two rows.
constexpr Kind kKinds[] = {
    {u"Product", u"Product", u"ProductRevisionView", u"ProductInstance", u"ProductDef", u"ProductView"},
    {u"Connection", u"Connection", u"ConnectionRevisionView", u"ConnectionInstance", u"ProductDef",
     u"ProductView"},
    {u"Drawing", u"Drawing", u"DrawingRevisionView", u"Instance", u"ProductDef", u"ProductView"},
    {u"FlowConnection", u"FlowConnection", u"FlowConnectionRevisionView", u"ConnectionInstance",
     u"ProductDef", u"ProductView"},
    {u"Mechanism", u"Mechanism", u"MechanismRevisionView", u"MechanismInstance", u"", u""},
    {u"Plant", u"WorkArea", u"PlantRevisionView", u"WorkAreaInstance", u"PlantDef", u"PlantView"},
    {u"Process", u"Process", u"ProcessRevisionView", u"ProcessInstance", u"ProcessDef", u"ProcessView"},
};

struct Use {
  std::u16string_view assembly, part;
  bool makesAssembly = true;
};

// A pair that isn't listed isn't allowed, and its order counts: a Process can use a Plant, but not
// the other way round.
constexpr Use kUses[] = {
    {u"Connection", u"Connection"},
    {u"Connection", u"FlowConnection"},
    {u"Drawing", u"Drawing"},
    {u"FlowConnection", u"FlowConnection"},
    {u"Mechanism", u"Mechanism"},
    {u"Plant", u"Connection", false},
    {u"Plant", u"FlowConnection", false},
    {u"Plant", u"Plant"},
    {u"Process", u"Plant"},
    {u"Process", u"Process"},
    {u"Product", u"Connection", false},
    {u"Product", u"FlowConnection", false},
    {u"Product", u"Product"},
};

Use const* FindUse(Kind const& assembly, Kind const& part) {
  auto const* const found = std::ranges::find_if(
      kUses, [&](Use const& use) { return use.assembly == assembly.name && use.part == part.name; });
  return found == std::end(kUses) ? nullptr : found;
}

Kind const* FindBy(std::u16string_view Kind::*member, std::u16string_view text) {
  auto const* const found =
      std::ranges::find_if(kKinds, [&](Kind const& kind) { return text == kind.*member; });
  return found == std::end(kKinds) ? nullptr : found;
}

}  // namespace

Kind const* FindKind(std::u16string_view name) { return FindBy(&Kind::name, name); }
Kind const* FindKindOfStructure(std::u16string_view className) { return FindBy(&Kind::structure, className); }

Kind const* FindKindOfView(std::u16string_view className) { return FindBy(&Kind::view, className); }
Kind const* FindKindOfView(Object const* view) { return FindKindOfView(view->GetClassName().View()); }

bool CanUse(Kind const& assembly, Kind const& part) { return FindUse(assembly, part) != nullptr; }

// False for a pair that isn't listed, but also for Product with Connection, which `CanUse` allows.
bool MakesAssembly(Kind const& user, Kind const& part) {
  Use const* const use = FindUse(user, part);
  return use && use->makesAssembly;
}

}  // namespace orvane_api
