/*
 * Shows a tree of objects as XPath nodes: a node names a kind, an object and a field, and its
 * parent, name, text and attributes are worked out from these on demand. Tree answers questions
 * about single nodes, while Walker lists what lies below or beside one from a stack of places. A
 * walk goes deeper only when its caller hands the returned node back to Enter. Document order
 * comes from numbering the whole tree once (GetExtent) or from a partial tree of the given nodes
 * and their ancestors (Sort). Tags, field orders and extents are cached and not refreshed.
 */
#include "orvane/xpath/internal/tree.h"

#include <algorithm>
#include <limits>

#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/text_values.h"
#include "orvane/xpath/internal/value.h"

namespace orvane_xpath {

using namespace orvane_api;

namespace {

// Start of a backwards walk through a list of children, beyond the last child number.
constexpr std::uint32_t kEnd = std::numeric_limits<std::uint32_t>::max();

bool IsExternal(FieldDescriptor const* field) { return field->GetType() == kExternalField; }
bool IsValueElement(FieldDescriptor const* field) { return field->GetType() == kContentElementField; }

/// The value behind an attribute or a text. An external reference shows one value as two attributes.
FieldData const* FindRecord(ClassData& store ORVANE_LENT, FieldDescriptor const* field) {
  // An external node can name another field than the one its value is stored under, so that search
  // goes by type and takes the first match.
  if (!IsExternal(field)) return store.FindValue(field);
  auto const values = store.GetValues();
  auto const found =
      std::ranges::find_if(values, [](FieldData const& value) { return IsExternal(value.GetField()); });
  return found == values.end() ? nullptr : &*found;
}

/// Appends the value of an attribute, or of a text.
void AppendValue(Node node, TextBuffer& out) {
  ObjectAccessGuard store(node.GetObject());
  FieldDescriptor const* const field = node.GetField();
  if (field->IsId()) return store->GetStoredId().AppendTo(out);
  FieldData const* const value = FindRecord(*store, field);
  if (!value) return;
  // The external attributes share one value, so the name decides which side of it is written: the
  // flag of the first URI or the text.
  if (IsExternal(field) && field->GetName() == u"load") {
    out += value->GetURIs()[0]->GetLoad() ? "true" : "false";
  } else {
    AppendText(*store, *value, out);
  }
}

}  // namespace

Tree::Tree(Object* object) : root_(ObjectAccessGuard(object)->GetRoot()) {}

// The holding field goes into the node because GetTag derives the name from it. It is null for an
// object without an owner, which GetTag then names as a document element.
Node Tree::GetElement(Object* object) const {
  Object* const owner = ObjectAccessGuard(object)->GetOwner();
  return Node(Node::kElement, object, owner ? FindFieldOf(owner, object) : nullptr);
}

// Attributes, texts and value elements carry the object they belong to, so their parent is found
// without a search. Only elements have to ask for the owner, and one without an owner lies
// directly below the document.
Node Tree::GetParent(Node node) const {
  Object* const object = node.GetObject();
  switch (node.GetKind()) {
    case Node::kDocument:
      return Node();
    case Node::kElement: {
      Object* const owner = ObjectAccessGuard(object)->GetOwner();
      return owner ? GetElement(owner) : GetDocument();
    }
    case Node::kText:
      // A value element and its text share object and field. Going straight to the object's
      // element would skip a level.
      if (IsValueElement(node.GetField())) return Node(Node::kValueElement, object, node.GetField());
      break;
    default:
      break;
  }
  return GetElement(object);
}

bool Tree::IsBelow(Node node, Node above) const {
  if (above.GetKind() == Node::kDocument) return node != above;
  // The step up comes before the comparison, so a node is not below itself. Climbing past the
  // document gives an empty node, which ends the loop with false.
  do node = GetParent(node);
  while (node && node != above);
  return bool(node);
}

// --- Names ---

Tree::Tag const& Tree::GetTag(Node element) {
  // Each slot keeps one tag, and a tag with the same hash overwrites it. The returned reference is
  // therefore good only until the next call, and callers copy what they need at once.
  ObjectAccessGuard store(element.GetObject());
  FieldDescriptor* const field = element.GetField();
  ElementName const elementName = store->GetElementName();
  short const classValue = store->GetClassValue();
  auto const hash =
      (reinterpret_cast<std::uintptr_t>(field) >> 5) + classValue + static_cast<int>(elementName);
  Tag& tag = tags_[hash % std::size(tags_)];
  // An unused slot has a null name. Without that check, a node with a null field, class value 0
  // and an unset element name would match the defaults of an unused slot.
  if (tag.name && tag.field == field && tag.classValue == classValue && tag.elementName == elementName) {
    return tag;
  }

  ClassDescriptorImpl* const objectClass = store->GetClass();
  // The slot is filled before the class is tested, so an object without a class is cached too,
  // with an empty name and a null namespaceClass.
  tag = {field, classValue, elementName, &String::EmptyString(), objectClass};
  if (!objectClass) return tag;
  if (!field) {
    tag.name = &GetDocumentElementName(*objectClass);
  } else {
    ElementTag const written = GetElementTag(*objectClass, *field, elementName);
    // The cache holds these addresses after `written` is gone, so its members have to refer to
    // strings and classes that outlive this call.
    tag.name = &written.name;
    tag.namespaceClass = &written.namespaceClass;
  }
  return tag;
}

bool Tree::Passes(Node node, Step const& step) {
  // Counted before any test, so rejected nodes add to GetSteps as well.
  ++steps_;
  NodeTest const& test = step.test;
  if (test.kind == NodeTest::kAnyNode) return true;
  if (test.kind == NodeTest::kText) return node.GetKind() == Node::kText;
  if (test.kind == NodeTest::kNothing) return false;

  FieldDescriptor const* const field = node.GetField();
  std::u16string_view const name = test.name.View();
  switch (node.GetKind()) {
    case Node::kAttribute: {
      if (step.axis != Axis::kAttribute) return false;  // on other axes, names mean elements
      if (test.kind == NodeTest::kAnyName) return true;
      // An unqualified attribute counts as having an empty namespace, so it fails a test that asks
      // for a namespace.
      std::u16string_view const uri = field->IsQualified() ? field->GetNamespace() : std::u16string_view();
      if (uri != test.uri.View()) return false;
      if (test.kind == NodeTest::kAnyNameIn) return true;
      if (field->IsId()) return name == u"id";
      return field->IsQualified() ? field->GetBaseName().View() == name : HasAttributeName(*field, name);
    }
    case Node::kElement:
    case Node::kValueElement: {
      if (test.kind == NodeTest::kAnyName) return true;
      // A value element has no object of its own and thus no tag: its field gives the name, and
      // the class that owns the field gives the namespace.
      Tag const* const tag = node.GetKind() == Node::kElement ? &GetTag(node) : nullptr;
      ClassDescriptorImpl const* const space = tag ? tag->namespaceClass : field->GetOwner();
      if (test.kind != NodeTest::kAnyNameIn &&
          !EqualText((tag ? *tag->name : field->GetName()).View(), name)) {
        return false;
      }
      if (!space) return test.kind == NodeTest::kName;
      if (test.kind != NodeTest::kName) return space->GetNamespace() == test.uri;
      // A plain name carries no namespace to compare. It finds elements of the format namespace as
      // well as those with an empty one, so expressions can do without a prefix.
      return space->IsInFormatNamespace() || space->GetNamespace().IsEmpty();
    }
    default:
      return false;
  }
}

String Tree::GetName(Node node) {
  FieldDescriptor const* const field = node.GetField();
  switch (node.GetKind()) {
    case Node::kElement:
      return *GetTag(node).name;
    case Node::kValueElement:
      return field->GetName();
    case Node::kAttribute:
      if (field->IsId()) return field->GetName();
      return field->IsQualified() ? field->GetBaseName() : GetAttributeName(*field);
    default:
      return String();
  }
}

String Tree::GetPrefix(Node node) {
  // This also returns for texts, the document, unqualified attributes and elements with a null
  // namespaceClass, so the lines below can dereference without asking again.
  if (GetNamespace(node).IsEmpty()) return String();
  if (node.GetKind() == Node::kElement) return GetTag(node).namespaceClass->GetNamespacePrefix();
  if (node.GetKind() == Node::kValueElement) return node.GetField()->GetOwner()->GetNamespacePrefix();
  return node.GetField()->GetNamespacePrefix();
}

String Tree::GetNamespace(Node node) {
  FieldDescriptor const* const field = node.GetField();
  switch (node.GetKind()) {
    case Node::kElement: {
      ClassDescriptorImpl const* const space = GetTag(node).namespaceClass;
      return space ? space->GetNamespace() : String();
    }
    case Node::kValueElement:
      return field->GetOwner()->GetNamespace();
    case Node::kAttribute:
      return field->IsQualified() ? String(field->GetNamespace()) : String();
    default:
      return String();
  }
}

// --- Texts ---

std::string_view Tree::GetText(Node node, TextBuffer& buffer) {
  buffer.clear();
  if (node.GetKind() == Node::kElement || node.GetKind() == Node::kDocument) {
    // Entering each returned node makes the walk cover the whole subtree. Value elements add
    // nothing themselves, as their text follows as a node of its own; attributes are not walked
    // and so stay out of the text.
    Walker walker(*this, Walker::kElementsAndTexts);
    walker.Enter(node);
    while (Node const below = walker.Next()) {
      ++steps_;
      if (below.GetKind() == Node::kText) AppendValue(below, buffer);
      walker.Enter(below);
    }
  } else {
    AppendValue(node, buffer);
  }
  return buffer;
}

// Uses a buffer of its own, so a text that the caller got from GetText with another buffer stays
// valid.
double Tree::GetNumber(Node node) { return ToNumber(GetText(node, number_)); }

// --- Attributes and children ---

bool Tree::ForEachAttribute(Node node, Visit visit) const {
  if (node.GetKind() != Node::kElement) return true;
  Object* const object = node.GetObject();
  ObjectAccessGuard store(object);
  auto const values = store->GetValues();
  // Values are read from the back to show the one set last first. GetPlace counts in this same
  // order, so changing it changes how Sort arranges attributes.
  for (auto value = values.rbegin(); value != values.rend(); ++value) {
    FieldDescriptor* const field = value->GetField();
    // Walker shows value elements as children, so they must not turn up here as attributes too.
    if (!value->HasValue() || !field->IsAttribute() || IsValueElement(field)) continue;
    if (field == FieldDescriptor::GetSchemaField()) continue;
    if (!IsExternal(field)) {
      if (!visit(Node(Node::kAttribute, object, field))) return false;
      continue;
    }
    // One external value becomes one attribute for each external field of the class, with "load"
    // left out unless the flag of the first URI is set.
    for (FieldDescriptor* shown : store->GetClass()->GetAllFields()) {
      bool const isShown =
          IsExternal(shown) && (shown->GetName() != u"load" || value->GetURIs()[0]->GetLoad());
      if (isShown && !visit(Node(Node::kAttribute, object, shown))) return false;
    }
  }
  return store->GetStoredId().IsEmpty() ||
         visit(Node(Node::kAttribute, object, FieldDescriptor::GetIdField()));
}

FieldOrder& Tree::GetOrder(ClassData& store) {
  auto found = orders_.find(store.GetClassValue());
  if (found == orders_.end()) found = orders_.emplace(store.GetClassValue(), *store.GetClass()).first;
  return found->second;
}

// Pushes one place for each field with content, not one for each child. Texts and attributes have
// nothing below them and push nothing.
void Walker::Enter(Node node) {
  Object* const object = node.GetObject();
  // The null field tells Next to return the root object itself as an element.
  if (node.GetKind() == Node::kDocument) return places_.push_back({object, nullptr, 0, false});
  if (node.GetKind() == Node::kValueElement) {
    if (scope_ == kElementsAndTexts) places_.push_back({object, node.GetField(), 0, true});
    return;
  }
  if (node.GetKind() != Node::kElement) return;

  ObjectAccessGuard store(object);
  std::size_t const first = places_.size();
  std::span<FieldData const> const values = store->GetValues();
  for (std::size_t i = 0; i < values.size(); ++i) {
    FieldDescriptor* const field = values[i].GetField();
    bool const isText = field->IsContent();
    bool const isShown =
        field->IsElement() || IsValueElement(field) || (isText && scope_ == kElementsAndTexts);
    if (isShown && values[i].IsSet())
      places_.push_back({object, field, static_cast<std::uint32_t>(i), isText});
  }
  if (places_.size() - first > 1) {
    // The places are a stack: the last one comes first.
    FieldOrder& order = tree_.GetOrder(*store);
    // Sorted by falling rank: ranks 2, 5 and 9 lie as 9, 5, 2, so the field with rank 2 is on top
    // and comes first. Backwards, the reversal below puts 9 on top.
    std::sort(places_.begin() + first, places_.end(), [&](Place const& a, Place const& b) {
      return order.Find(a.field, a.next) > order.Find(b.field, b.next);
    });
  }
  for (std::size_t i = first; i < places_.size(); ++i) places_[i].next = 0;
  if (direction_ == kForwards) return;
  std::reverse(places_.begin() + first, places_.end());
  for (std::size_t i = first; i < places_.size(); ++i) {
    // Only places with elements start at the end. Values keep 0, since any other number means to
    // Next that they were returned already.
    if (places_[i].field->IsElement()) places_[i].next = kEnd;
  }
}

// Enters the parent as usual, then drops the places that the walk would have passed before
// reaching the node, and sets its own place to go on from there.
void Walker::EnterBeside(Node node) {
  Node const parent = tree_.GetParent(node);
  if (!parent || node.GetKind() == Node::kAttribute) return;
  std::size_t const first = places_.size();
  Enter(parent);
  bool const isText = node.GetKind() == Node::kText;
  auto const isPassed = [&](Place const& place) {
    return place.field != node.GetField() || place.isText != isText;
  };
  while (places_.size() > first && isPassed(places_.back())) places_.pop_back();
  if (places_.size() == first) return;
  Place& place = places_.back();
  place.next = 1;  // a value was returned already
  if (!place.field || !place.field->IsElement()) return;
  ObjectAccessGuard const store(place.object);
  std::uint32_t const number = store->FindValue(place.field)->GetElements().GetNumber(node.GetObject());
  // For child number 4, a forwards walk goes on at 5, while a backwards walk keeps 4 as the bound
  // below which it looks.
  place.next = direction_ == kForwards ? number + 1 : number;
}

Node Walker::Next() {
  while (!places_.empty()) {
    // Depth is the size of the stack, not the level in the tree. With the root's place and two
    // fields above it, children in the first field have depth 3 and those in the second have depth
    // 2. It never grows between siblings, which is what NumberAll relies on.
    depth_ = places_.size();
    Place& place = places_.back();
    if (place.field && place.field->IsElement()) {
      ObjectAccessGuard const store(place.object);
      ElementList const& children = store->FindValue(place.field)->GetElements();
      Object* const child =
          direction_ == kForwards ? children.Next(place.next) : children.Previous(place.next);
      // The place stays on the stack, so whatever the caller enters for this child lies above it
      // and comes before the next sibling.
      if (child) return Node(Node::kElement, child, place.field);
      places_.pop_back();
      continue;
    }
    // Popping the place on its first return would give the nodes below it the same depth, and they
    // would look like siblings.
    if (place.next++ > 0) {  // returned already: it stayed for the nodes below it
      places_.pop_back();
      continue;
    }
    Node::Kind const kind = !place.field ? Node::kElement : place.isText ? Node::kText : Node::kValueElement;
    return Node(kind, place.object, place.field);
  }
  return Node();
}

// --- Ids ---

Node Tree::FindById(std::string_view id) const {
  Object* const found = root_->ResolveId(String(id.data(), static_cast<int>(id.size())));
  return found ? GetElement(found) : Node();
}

bool Tree::HasTwins() const {
  auto const* const ids = ObjectAccessGuard(root_)->GetIdTable();
  return ids && ids->HasTwins();
}

// --- Order ---

std::uint64_t Tree::GetPlace(Node node) {
  // The top bit is set for everything but attributes, which puts them before all content of their
  // element.
  constexpr std::uint64_t kBehindAttributes = 1ull << 63;
  if (node.GetKind() == Node::kAttribute) {
    std::uint64_t place = 0;
    // Counts the attributes before the node, as the visit returns false on reaching it: the third
    // attribute gets 2.
    ForEachAttribute(GetParent(node), [&](Node attribute) { return attribute != node && ++place; });
    return place;
  }
  FieldDescriptor* const field = node.GetField();
  Object* const parent = GetParent(node).GetObject();
  if (!field || node.GetKind() == Node::kDocument) return kBehindAttributes;
  ObjectAccessGuard store(parent);
  std::uint64_t const rank = GetOrder(*store).Find(field, 0);
  std::uint64_t const position =
      node.GetKind() == Node::kElement ? ObjectAccessGuard(node.GetObject())->GetPosition() : 0;
  // Rank decides first, then the position among elements of the same field: rank 3 and position 7
  // give 3 * 2^32 + 7 below the top bit. Position must fit in 32 bits and rank in 31.
  return kBehindAttributes | rank << 32 | position;
}

Extent Tree::GetExtent(Node node) {
  if (extents_.empty()) NumberAll();
  bool const isAttribute = node.GetKind() == Node::kAttribute;
  auto const find = [&](Node sought) {
    // The result is used without a check, so the node must belong to this document.
    return std::ranges::lower_bound(extents_, sought, {}, &std::pair<Node, Extent>::first)->second;
  };
  if (!isAttribute) return find(node);
  std::uint64_t const element = find(GetParent(node)).first;
  return {element, element};
}

void Tree::NumberAll() {
  struct Open {
    std::size_t number, depth;
  };
  VectorOf<Open> open;
  Walker walker(*this, Walker::kElementsAndTexts);
  Node node = GetDocument();
  for (std::size_t depth = 0;; depth = walker.GetDepth()) {
    // A node is closed once the next one is no deeper, and its extent ends at the latest number
    // given. With a root that has two children in one field, the document gets 0 to 3, the root 1
    // to 3, and the children 2 to 2 and 3 to 3.
    for (; !open.empty() && (!node || depth <= open.back().depth); open.pop_back())
      extents_[open.back().number].second.last = extents_.size() - 1;
    if (!node) break;
    open.push_back({extents_.size(), depth});
    extents_.push_back({node, {extents_.size(), 0}});
    walker.Enter(node);
    node = walker.Next();
  }
  steps_ += extents_.size();
  // Must come last: up to here the index of an entry is its number, which the loop above uses to
  // fill in `last`.
  std::ranges::sort(extents_, {}, &std::pair<Node, Extent>::first);
}

// Builds a small tree of the wanted nodes and their ancestors, orders siblings by GetPlace and
// reads the tree from the top down.
void Tree::Sort(NodeSet& set) {
  set.shape = Shape::kFlat;
  if (set.nodes.size() < 2) return;

  // The tree of the nodes and of what is above them. Parents come before their children.
  struct Entry {
    Node node;
    std::uint32_t parent;
    bool isWanted;
    std::uint64_t place;
  };
  VectorOf<Entry> entries{{GetDocument(), 0, false, 0}};
  HashMapOf<Node, std::uint32_t, Node::Hash> known{{GetDocument(), 0}};
  VectorOf<Node> above;
  for (Node const wanted : set.nodes) {
    auto found = known.find(wanted);
    // Climbs to the nearest node that has an entry. The document is known from the start, so the
    // climb ends there at the latest.
    for (Node node = wanted; found == known.end(); found = known.find(node)) {
      above.push_back(node);
      node = GetParent(node);
    }
    std::uint32_t parent = found->second;
    // Taken from the back, the highest new ancestor is added first, so its index exists when its
    // child needs it.
    for (; !above.empty(); above.pop_back()) {
      auto const index = static_cast<std::uint32_t>(entries.size());
      entries.push_back({above.back(), parent, false, GetPlace(above.back())});
      known.emplace(above.back(), index);
      parent = index;
    }
    // A duplicate sets the same flag again and so appears once in the result.
    entries[parent].isWanted = true;
  }

  // Siblings now lie side by side, the last one first, as the stack below reverses them.
  VectorOf<std::uint32_t> order(entries.size() - 1);
  // Entry 0 is the document, which is nobody's child.
  for (std::uint32_t i = 0; i < order.size(); ++i) order[i] = i + 1;
  std::ranges::sort(order, [&](std::uint32_t a, std::uint32_t b) {
    // Parents rise, but places fall, because `a` and `b` are swapped in the second part.
    return std::pair(entries[a].parent, entries[b].place) < std::pair(entries[b].parent, entries[a].place);
  });
  VectorOf<std::uint32_t> firstChild(entries.size() + 1, 0);
  for (std::uint32_t index : order) ++firstChild[entries[index].parent + 1];
  // Running sums turn counts into ranges: the children of entry p are order[firstChild[p]] up to,
  // but without, order[firstChild[p + 1]]. If the document holds entry 1, which holds 2 and 3, the
  // counts 0, 1, 2, 0, 0 become 0, 1, 3, 3, 3, and entry 1 owns order[1] and order[2].
  for (std::size_t i = 1; i < firstChild.size(); ++i) firstChild[i] += firstChild[i - 1];

  struct Next {
    std::uint32_t entry;
    bool isBelowWanted;
  };
  set.nodes.clear();
  VectorOf<Next> next{{0, false}};
  while (!next.empty()) {
    auto const [index, isBelowWanted] = next.back();
    next.pop_back();
    bool const isWanted = entries[index].isWanted;
    if (isWanted) set.nodes.push_back(entries[index].node);
    // The flag is handed down through unwanted nodes too, so a wanted grandchild also makes the
    // set nested.
    if (isWanted && isBelowWanted) set.shape = Shape::kNested;
    for (std::uint32_t i = firstChild[index]; i < firstChild[index + 1]; ++i) {
      next.push_back({order[i], isWanted || isBelowWanted});
    }
  }
}

}  // namespace orvane_xpath
