#include "orvane/delta/internal/labels.h"

#include <algorithm>

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/schema60/main.h"

namespace orvane_api {

// --- Ids ---

Object* IdLabels::Find(Object* element, Test const& test) {
  ObjectAccessGuard const store(element);
  StoredId const id = store->GetStoredId();
  Object* const found = id.IsEmpty() ? nullptr : ObjectAccessGuard(tree_)->ResolveId(id);
  return found && test(found) ? found : nullptr;
}

bool IdLabels::IsLabelled(Object* element) const {
  ObjectAccessGuard store(element);
  StoredId const id = store->GetStoredId();
  // Of several elements with one id, only the first has it for a label.
  return !id.IsEmpty() && !id.IsGenerated() && store->ResolveId(id) == element;
}

String FreeIds::Take() {
  while (true) {
    String const id = String::Format("id%d", ++lastNumber_);
    if (std::ranges::none_of(trees_, [&](Object const* tree) { return tree->ResolveId(id); })) return id;
  }
}

// --- Application references ---

bool IsApplicationRef(Object const* element) { return element->Is(orvane60::orvaneClassApplicationRef); }

std::vector<Object*> GetApplicationRefs(Object* element) {
  std::vector<Object*> found;
  ObjectAccessGuard store(element);
  for (FieldData const& value : store->GetValues()) {
    if (!value.HoldsElements()) continue;
    for (Object* child : value.GetElements()) {
      if (!IsApplicationRef(child)) break;  // all children of a field are of one kind, or of any
      found.push_back(child);
    }
  }
  return found;
}

ApplicationLabels::Label::Label(Object* applicationRef) {
  applicationRef->GetAttributeValue("application", application);
  applicationRef->GetAttributeValue("label", label);
  applicationRef->GetAttributeValue("version", version);
}

namespace {

std::u16string MakeKey(ApplicationLabels::Label const& label) {
  std::u16string key(label.application.View());
  key += u'\n';
  return key += label.label.View();
}

}  // namespace

ApplicationLabels::ApplicationLabels(Object* tree) {
  ForEachInTree(tree, [&](Object* element) {
    Object* const owner = element->GetOwner();
    if (!owner || !IsApplicationRef(element)) return;
    Label const label(element);
    labelled_[MakeKey(label)].push_back({label, owner});
  });
}

bool ApplicationLabels::IsLabelled(Object* element) const { return !GetApplicationRefs(element).empty(); }

std::vector<ApplicationLabels::Labelled> const* ApplicationLabels::FindAll(Label const& label) const {
  auto const found = labelled_.find(MakeKey(label));
  return found == labelled_.end() ? nullptr : &found->second;
}

Object* ApplicationLabels::Find(Object* element, Test const& test) {
  for (Object* applicationRef : GetApplicationRefs(element)) {
    Label const label(applicationRef);
    std::vector<Labelled> const* const all = FindAll(label);
    if (!all) continue;
    for (Labelled const& each : *all) {
      if (each.label == label && test(each.element)) return each.element;
    }
  }
  return nullptr;
}

Object* ApplicationLabels::Find(Label const& label, String const& className) const {
  std::vector<Labelled> const* const all = FindAll(label);
  if (!all) return nullptr;
  Object* best = nullptr;
  int highest = -1;
  for (Labelled const& each : *all) {
    int const rank = 2 * (each.label == label) + (each.element->GetClassName() == className);
    if (rank <= highest) continue;
    best = each.element;
    highest = rank;
  }
  return best;
}

}  // namespace orvane_api
