#include "orvane/structure/internal/kinds.h"

#include <algorithm>

#include "orvane/model/object.h"

namespace orvane_api {
namespace {

constexpr Kind kKinds[] = {
    {u"Product", u"Product", u"ProductInstance", u"Product"},
    {u"Connection", u"Connection", u"ConnectionInstance", u"Product"},
    {u"Drawing", u"Drawing", u"Instance", u"Product"},
    {u"FlowConnection", u"FlowConnection", u"ConnectionInstance", u"Product"},
    {u"Mechanism", u"Mechanism", u"MechanismInstance", nullptr},
    {u"Plant", u"WorkArea", u"WorkAreaInstance", u"Plant"},
    {u"Process", u"Process", u"ProcessInstance", u"Process"},
};

struct Use {
  std::u16string_view assembly, part;
  bool makesAssembly = true;
};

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

Kind const* FindBy(char16_t const* Kind::*member, std::u16string_view text) {
  auto const* const found =
      std::ranges::find_if(kKinds, [&](Kind const& kind) { return text == kind.*member; });
  return found == std::end(kKinds) ? nullptr : found;
}

}  // namespace

Kind const* FindKind(std::u16string_view name) { return FindBy(&Kind::name, name); }
Kind const* FindKindOfStructure(std::u16string_view className) { return FindBy(&Kind::structure, className); }

Kind const* FindKindOfView(Object const* view) { return FindKindOfView(view->GetClassName().View()); }

Kind const* FindKindOfView(std::u16string_view className) {
  constexpr std::u16string_view kEnd = u"RevisionView";
  return className.ends_with(kEnd) ? FindKind(className.substr(0, className.size() - kEnd.size())) : nullptr;
}

bool CanUse(Kind const& assembly, Kind const& part) { return FindUse(assembly, part) != nullptr; }

bool MakesAssembly(Kind const& user, Kind const& part) {
  Use const* const use = FindUse(user, part);
  return use && use->makesAssembly;
}

}  // namespace orvane_api
