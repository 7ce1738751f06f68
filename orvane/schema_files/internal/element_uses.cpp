/*
 * Flattens the content of a type or group into one list of elements, each marked if it can occur
 * several times. `Collect` descends through nested particles and, by way of `CollectGroup`,
 * through references to groups, then merges the results on the way back up.
 */
#include "orvane/schema_files/internal/element_uses.h"

namespace orvane_api {
namespace {

String const& GetNameOrReference(SchemaElement const& element) {
  String const& name = element.Get(u"name");
  return name.IsEmpty() ? element.Get(u"ref") : name;
}

bool IsRepeated(SchemaElement const& particle) {
  String const& most = particle.Get(u"maxOccurs");
  return most == u"unbounded" || ReadNumber(most) > 1;
}

}  // namespace

void ElementUses::Add(SchemaElement const& element) {
  std::u16string name(element.Resolve(GetNameOrReference(element)).text.View());
  if (places_.emplace(name, all_.size()).second) all_.push_back({std::move(name), &element, false});
}

void ElementUses::Merge(ElementUses const& others, bool areAlternatives) {
  for (ElementUse const& other : others.all_) {
    auto const [known, isNew] = places_.emplace(other.name, all_.size());
    if (isNew) {
      // In a sequence, a second "a" makes "a" a list. In a choice it doesn't, unless one of the
      // alternatives already allows several.
      all_.push_back(other);
    } else if (!areAlternatives || other.isList) {
      all_[known->second].isList = true;
    }
  }
}

void ElementUses::Repeat() {
  for (ElementUse& use : all_) use.isList = true;
}

ElementUses ElementCollector::Collect(SchemaElement const& holder) {
  ElementUses uses;
  for (auto const& child : holder.children) {
    if (child->name == u"annotation") continue;
    ElementUses added;
    if (child->name == u"element") {
      added.Add(*child);
    } else if (child->name == u"group" && !child->Get(u"ref").IsEmpty()) {
      added = CollectGroup(definitions_.Get(u"group", child->Resolve(child->Get(u"ref"))));
    } else {
      added = path_.Follow(*child, [&] { return Collect(*child); });
    }
    // Must precede the merge, so that the repetition reaches this child's elements but not its
    // siblings'. `added` is a copy, so the stored uses of a group stay unrepeated for other
    // references to it.
    if (IsRepeated(*child)) added.Repeat();
    uses.Merge(added, holder.name == u"choice");
  }
  return uses;
}

ElementUses const& ElementCollector::CollectGroup(SchemaElement const& group) {
  auto const known = groups_.find(&group);
  if (known != groups_.end()) return known->second;
  ElementUses uses = path_.Follow(group, [&] { return Collect(group); });
  // Later insertions don't invalidate the returned reference, as `std::unordered_map` keeps its
  // elements in place.
  return groups_[&group] = std::move(uses);
}

}  // namespace orvane_api
