/*
 * Finds the counterparts of elements in a tree by their ids or by the labels in their
 * `ApplicationRef`s, and hands out ids that are still free. `ApplicationLabels` walks its tree
 * once, in the constructor, and answers from two maps afterwards: one by exact label and class,
 * one that ignores the version. A search with a test can pass over elements for good, whereas a
 * search by label alone changes nothing.
 */
#include "orvane/delta/internal/labels.h"

#include <algorithm>

#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/schema60/main.h"

namespace orvane_api {

// --- Ids ---

Object* IdLabels::Find(Object* element, Test const& test) {
  ObjectAccessGuard const store(element);
  StoredId const id = store->GetStoredId();
  Object* const found = id.IsEmpty() ? nullptr : ObjectAccessGuard(tree_)->ResolveId(id);
  return found && test(found) == Match::kYes ? found : nullptr;
}

bool IdLabels::IsLabelled(Object* element) const {
  ObjectAccessGuard store(element);
  StoredId const id = store->GetStoredId();
  // If several elements have the same id, it identifies only the first.
  return !id.IsEmpty() && !id.IsGenerated() && store->ResolveId(id) == element;
}

// Starts from the highest number in the id tables of all the trees, so that `Take` seldom has to
// try twice. A tree can lack a table.
FreeIds::FreeIds(std::initializer_list<Object const*> trees) : trees_(trees) {
  for (Object const* tree : trees) {
    IdTable const* const ids = ObjectAccessGuard(tree->GetRoot())->GetIdTable();
    if (ids) lastNumber_ = std::max(lastNumber_, ids->GetHighestNumber());
  }
}

// The number only goes up, so two calls with the same prefix give different ids even before the
// first is assigned. After a highest number of 41, the prefix "i" gives "i42", or "i43" if one of
// the trees has "i42" already.
String FreeIds::Take(char const* prefix) {
  while (true) {
    String const id = String::Format("%s%u", prefix, ++lastNumber_);
    if (std::ranges::none_of(trees_, [&](Object const* tree) { return tree->ResolveId(id); })) return id;
  }
}

// --- Application references ---

bool IsApplicationRef(Object const* element) { return element->Is(orvane60::orvaneClassApplicationRef); }

String GetUserDataName(Object* element) {
  if (element->Is(orvane60::orvaneClassUserValue)) {
    return static_cast<orvane60::UserValue*>(element)->GetTitle();
  }
  bool const isWhole = element->Is(orvane60::orvaneClassUserData);
  return isWhole ? static_cast<orvane60::UserData*>(element)->GetType() : String();
}

// Looks only at direct children, so a label on a descendant doesn't count for the element.
VectorOf<Object*> GetApplicationRefs(Object* element) {
  VectorOf<Object*> found;
  ObjectAccessGuard store(element);
  for (FieldData const& value : store->GetValues()) {
    if (!value.HoldsElements()) continue;
    for (Object* child : value.GetElements()) {
      if (!IsApplicationRef(child)) break;  // a field for `ApplicationRef`s holds nothing else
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

ApplicationLabels::ApplicationLabels(Object* tree) {
  std::size_t position = 0;
  ForEachInTree(tree, [&](Object* element) {
    Object* const owner = element->GetOwner();
    if (!owner || !IsApplicationRef(element)) return;
    Key key = {Label(element), owner->GetClassName()};
    // The position goes up with each `ApplicationRef` that has an owner, also if the key is known,
    // but an entry keeps that of its first. `FindFirst` compares these across classes.
    labelled_.try_emplace(key, Namesakes{++position, {}}).first->second.elements.push_back(owner);
    key.label.version = String();
    // Only the first owner for each label and class is kept here, as a search without the version
    // needs no more.
    ofAnyVersion_.try_emplace(std::move(key), Namesakes{position, {owner}});
  });
}

bool ApplicationLabels::IsLabelled(Object* element) const { return !GetApplicationRefs(element).empty(); }

// Tries the element's labels in their order. Class and version must agree as well, and the first
// label with an accepted element decides.
Object* ApplicationLabels::Find(Object* element, Test const& test) {
  String const& className = element->GetClassName();
  for (Object* applicationRef : GetApplicationRefs(element)) {
    auto const namesakes = labelled_.find({Label(applicationRef), className});
    Object* const found = namesakes == labelled_.end() ? nullptr : Find(namesakes->second, test);
    if (found) return found;
  }
  return nullptr;
}

Object* ApplicationLabels::Find(Namesakes& namesakes, Test const& test) {
  for (std::size_t i = namesakes.firstFree; i < namesakes.elements.size(); ++i) {
    Match const match = test(namesakes.elements[i]);
    // Moves the start past elements at the front that need no further test. If the first answers
    // `kNo` and the second `kYes`, the second is returned but the start stays at 0, so both are
    // tested again next time. The test itself must therefore turn down elements that are already
    // taken.
    if (match != Match::kNo && i == namesakes.firstFree) ++namesakes.firstFree;
    if (match == Match::kYes) return namesakes.elements[i];
  }
  return nullptr;
}

// Agreement in class counts for more than agreement in version. If version 2 is sought for class
// X, and the tree has version 1 on an X and version 2 on a Y, the X is found. Other classes are
// considered only when no X has the label in any version.
Object* ApplicationLabels::Find(Label const& label, String const& className) const {
  Label anyVersion = label;
  anyVersion.version = String();
  auto const exact = labelled_.find({label, className});
  if (exact != labelled_.end()) return exact->second.elements[0];
  auto const ofClass = ofAnyVersion_.find({anyVersion, className});
  if (ofClass != ofAnyVersion_.end()) return ofClass->second.elements[0];
  Namesakes const* first = FindFirst(labelled_, label);
  if (!first) first = FindFirst(ofAnyVersion_, anyVersion);
  return first ? first->elements[0] : nullptr;
}

auto ApplicationLabels::FindFirst(MapOf<Key, Namesakes> const& labelled, Label const& label)
    -> Namesakes const* {
  Namesakes const* first = nullptr;
  // The empty class name makes the search start at the label's first entry, which relies on keys
  // being sorted by label before class. Since entries with one label follow by class and not by
  // place in the tree, all are compared: of positions 7 and 3, the second wins.
  for (auto each = labelled.lower_bound({label, String()}); each != labelled.end(); ++each) {
    if (!(each->first.label == label)) break;
    if (!first || each->second.firstPosition < first->firstPosition) first = &each->second;
  }
  return first;
}

// Whether a search by the element's first label leads back to it. It doesn't for the second of two
// elements with the same class and label.
bool ApplicationLabels::IsFound(Object* element) const {
  VectorOf<Object*> const applicationRefs = GetApplicationRefs(element);
  return !applicationRefs.empty() && Find(Label(applicationRefs[0]), element->GetClassName()) == element;
}

// Namesakes are counted for the exact version, so an element of the same class with another
// version of the label doesn't matter.
bool ApplicationLabels::IsAlone(Object* element) const {
  VectorOf<Object*> const applicationRefs = GetApplicationRefs(element);
  if (applicationRefs.empty()) return false;
  auto const namesakes = labelled_.find({Label(applicationRefs[0]), element->GetClassName()});
  return namesakes != labelled_.end() && namesakes->second.elements.size() == 1;
}

// Whether elements of another class share one of the labels, in whatever version, so that the
// label alone is ambiguous.
bool ApplicationLabels::NeedsType(Object* element) const {
  return std::ranges::any_of(GetApplicationRefs(element), [&](Object* applicationRef) {
    Label label(applicationRef);
    label.version = String();
    auto each = ofAnyVersion_.lower_bound({label, String()});
    // Steps over the element's own class if that comes first. If another class comes first, the
    // entry already proves that the label is shared.
    if (each != ofAnyVersion_.end() && each->first.className == element->GetClassName()) ++each;
    return each != ofAnyVersion_.end() && each->first.label == label;
  });
}

}  // namespace orvane_api
