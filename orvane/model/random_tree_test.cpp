/*
 * Makes random changes to real objects and repeats them on a plain model of nodes, then compares
 * the two. `Step` picks an operation, which calls the library, works out from the model whether
 * the call had to succeed, and brings `nodes_` up to date. Generated ids can't be predicted, so
 * they are read from the objects and checked to be new in their tree. Nodes hold raw pointers to
 * each other: before one is destroyed, it must leave its owner's lists, and `Forget` must turn
 * links to it into text.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

using namespace test;

// --- The test classes as the reference model knows them ---

struct FieldModel {
  char const* name;
  char const* className;  // null for any
  bool isSingle = false;
};
struct ClassModel {
  char const* name;
  short const* value;
  std::vector<FieldModel> fields;  // the class's own before those of its base
  bool hasId = true;
  char const* base = "";
};

// The order is that of a walk and also the one in which `ChooseField` tries the fields. `Item` and
// `Spare` take the same class, but `Item` comes first and has no limit, so `Spare` is never
// chosen.
std::vector<FieldModel> const kBoxChildren = {{"Lid", "Lid", true}, {"Item", "Item"}, {"Spare", "Item"},
                                              {"Box", "Box"},       {"Note", "Note"}, {"Shelf", "Shelf"}};
std::vector<FieldModel> const kCrateChildren = [] {
  std::vector<FieldModel> fields = {{"Tool", "Tool"}, {"", nullptr}};
  fields.insert(fields.end(), kBoxChildren.begin(), kBoxChildren.end());
  return fields;
}();
std::vector<ClassModel> const kClasses = {
    {"Box", &classBox, kBoxChildren}, {"Crate", &classCrate, kCrateChildren, true, "Box"},
    {"Item", &classItem, {}},         {"Tool", &classTool, {}, true, "Item"},
    {"Lid", &classLid, {}},           {"Note", &classNote, {{"Note", "Note"}}, false}};

// --- The reference model ---

struct Node;

/// A reference: a text, or a target whose id is the text while the target exists.
struct Link {
  std::string text;
  Node* target = nullptr;

  /// The text of a reference by URI. If it was set before its target had an id, the target's present id.
  std::string GetURI() const;
};

struct Node {
  Object* object = nullptr;
  ClassModel const* objectClass = nullptr;
  Node* owner = nullptr;
  std::string id;
  bool hasGeneratedId = false;
  // An entry stays when its last child goes, so a field that is used again keeps its old place.
  // `Check` relies on this order, while `Collect` follows the order in the class.
  std::vector<std::pair<std::string, std::vector<Node*>>>
      children;            // the fields in the order of their first child
  std::vector<Link> ids;   // of "itemRefs"
  std::vector<Link> uris;  // of "linkRefs"

  std::vector<Node*>* FindField(std::string const& name) {
    for (auto& [field, nodes] : children) {
      if (field == name) return &nodes;
    }
    return nullptr;
  }
  std::vector<Node*>& UseField(std::string const& name) {
    if (!FindField(name)) children.push_back({name, {}});
    return *FindField(name);
  }
  Node* GetRoot() { return owner ? owner->GetRoot() : this; }
  /// The object and all below it, in the order of a walk.
  void Collect(std::vector<Node*>& nodes) {
    nodes.push_back(this);
    for (FieldModel const& field : objectClass->fields) {
      if (std::vector<Node*>* found = FindField(field.name)) {
        for (Node* child : *found) child->Collect(nodes);
      }
    }
  }
  std::vector<Node*> GetTree() {
    std::vector<Node*> nodes;
    Collect(nodes);
    return nodes;
  }
  bool HasInTree(std::string const& wanted) {
    std::vector<Node*> const nodes = GetRoot()->GetTree();
    return std::any_of(nodes.begin(), nodes.end(), [&](Node* node) { return node->id == wanted; });
  }
};

std::string Link::GetURI() const {
  return text.empty() && target && !target->id.empty() ? "#" + target->id : text;
}

bool Fits(ClassModel const& objectClass, FieldModel const& field) {
  return !field.className || objectClass.name == std::string(field.className) ||
         objectClass.base == std::string(field.className);
}

/// The field that takes a child when the caller gives no field; null when there is none.
FieldModel const* ChooseField(Node& owner, ClassModel const& childClass) {
  FieldModel const* chosen = nullptr;
  bool isFound = false;
  // The first field with a class that fits and has room replaces a field for any class before it,
  // but one for any class after it takes over. In a crate, an `Item` holds the nameless field for
  // a moment and ends in `Item`; a `Tool` matches `Tool` but ends in the nameless field. A second
  // `Lid` finds its field full: in a crate it stays nameless, in a box the result is null.
  for (FieldModel const& field : owner.objectClass->fields) {
    std::vector<Node*> const* held = owner.FindField(field.name);
    if (!field.className) {
      chosen = &field;
    } else if (!isFound && Fits(childClass, field) && !(field.isSingle && held && !held->empty())) {
      chosen = &field;
      isFound = true;
    }
  }
  return chosen;
}

std::string ToText(String const& text) {
  return static_cast<char const*>(text) ? static_cast<char const*>(text) : "";
}

/// Changes objects and their model in the same random ways. `--gtest_random_seed` sets the seed.
class RandomTreeTest : public ::testing::Test {
 protected:
  ~RandomTreeTest() override {
    while (!nodes_.empty()) Delete(*nodes_.front());
  }

  int Random(std::size_t count) { return static_cast<int>(random_() % count); }
  Node& PickNode() { return *nodes_[Random(nodes_.size())]; }
  // Numbers 0 to 19 give `id1` to `id20`, which begin like generated ids and can clash with them.
  // Numbers 20 to 39 give a single character from `U` (65 + 20 = 85) to `h` (104), including the
  // punctuation between the two alphabets.
  static std::string GetId(int number) {
    return number < 20 ? "id" + std::to_string(number + 1) : std::string(1, static_cast<char>('A' + number));
  }
  std::string PickId() { return GetId(Random(40)); }

  Node& AddNode(Object* object, ClassModel const& objectClass) {
    // Allocated one by one, so that pointers to nodes stay valid while the vector grows or
    // shrinks.
    nodes_.push_back(std::make_unique<Node>());
    nodes_.back()->object = object;
    nodes_.back()->objectClass = &objectClass;
    return *nodes_.back();
  }

  // --- Operations ---

  void MakeRoot() {
    ClassModel const& made = kClasses[Random(kClasses.size())];
    AddNode(ClassDescriptor::FindByName(String("test:") + made.name)->MakeObject(), made);
  }

  void MakeChild() {
    Node& owner = PickNode();
    ClassModel const& made = kClasses[Random(kClasses.size())];
    bool const isByValue = Random(2) != 0;
    Object* object = nullptr;
    Result const result = isByValue ? owner.object->AddElement(*made.value, "", object)
                                    : owner.object->AddElement(String("test:") + made.name, "", object);
    // The model doesn't have the child yet, so this answers for the state in which the library
    // chose. Null means that the call had to fail, as for a second lid in a box.
    FieldModel const* field = ChooseField(owner, made);
    ASSERT_EQ(result.Ok(), field != nullptr) << made.name << " in " << owner.objectClass->name;
    if (!field) return;
    Node& child = AddNode(object, made);
    owner.UseField(field->name).push_back(&child);
    child.owner = &owner;
    // A `Note` gets an id when it is added by class value, but none when it is added by name. The
    // owner must be set by now, since the id is checked against the whole tree.
    if (made.hasId || isByValue) TakeGeneratedId(child);
  }

  void TakeGeneratedId(Node& node) {
    std::string const id = ToText(node.object->GetId());
    ASSERT_EQ(id.substr(0, 2), "id");
    ASSERT_FALSE(node.HasInTree(id)) << id;
    node.id = id;
    node.hasGeneratedId = true;
  }

  void Rename() {
    Node& node = PickNode();
    // One time in ten the id is removed. Duplicates are not avoided, so two objects in a tree may
    // share an id. From here on the id counts as set by hand, and a conflict in `Move` makes the
    // attachment fail instead of changing it.
    node.id = Random(10) == 0 ? "" : PickId();
    node.hasGeneratedId = false;
    node.object->SetId(node.id.c_str());
  }

  void Detach(Node& node) {
    ASSERT_TRUE(node.object->SetOwner(nullptr).Ok());
    if (!node.owner) return;
    for (auto& [field, nodes] : node.owner->children) std::erase(nodes, &node);
    node.owner = nullptr;
  }

  void Move() {
    Node& node = PickNode();
    Node& owner = PickNode();
    // One time in three the node isn't detached first. If it still has an owner, or if the new
    // owner lies in its own tree, `SetOwner` has to fail.
    if (Random(3) > 0) Detach(node);
    bool const isPossible = !node.owner && owner.GetRoot() != &node;
    // Must come before `SetOwner`, which may change the ids that are compared here.
    bool const isFreeOfConflicts = isPossible && ResolveConflicts(node, owner);
    Result const result = node.object->SetOwner(owner.object);
    FieldModel const* field = ChooseField(owner, *node.objectClass);
    // Needed even if the attachment failed: the objects met before a conflict, or all that clashed
    // when no field fits, have their new ids by then.
    if (isPossible) TakeNewIds(node, owner);
    ASSERT_EQ(result.Ok(), isFreeOfConflicts && field);
    if (!result.Ok()) return;
    node.owner = &owner;
    if (node.id.empty() && node.objectClass->hasId) TakeGeneratedId(node);
    owner.UseField(field->name).push_back(&node);
  }

  /// Finds the objects that get new ids when a tree is attached. Returns false if a conflict prevents that.
  bool ResolveConflicts(Node& root, Node& other) {
    renamed_.clear();
    for (Node* node : root.GetTree()) {
      if (node->id.empty() || !other.HasInTree(node->id)) continue;
      if (!node->hasGeneratedId) return false;
      renamed_.push_back(node);
    }
    return true;
  }

  void TakeNewIds(Node& root, Node& other) {
    std::map<std::string, std::string> changes;
    for (Node* node : renamed_) {
      std::string const id = ToText(node->object->GetId());
      // The model still has the old id here, and `other` has the same one, so this also fails if
      // the library left the id as it was.
      ASSERT_FALSE(root.HasInTree(id) || other.HasInTree(id)) << id;
      changes.emplace(node->id, id);
      node->id = id;
    }
    renamed_.clear();
    // References inside the moved tree follow the change: if `id3` became `id21`, the text `id3`
    // turns into `id21` and `#id3` into `#id21`. A URI with a target follows only if that target
    // now has the new id; otherwise its text is left alone. Texts in other trees stay as they are.
    for (Node* node : root.GetTree()) {
      for (Link& link : node->ids) {
        if (!link.target && changes.count(link.text)) link.text = changes[link.text];
      }
      for (Link& link : node->uris) {
        auto const change = link.text.empty() ? changes.end() : changes.find(link.text.substr(1));
        if (change == changes.end() || (link.target && link.target->id != change->second)) continue;
        link.text = "#" + change->second;
      }
    }
  }

  void Delete(Node& node) {
    // A root has no owner, so a random object, perhaps the root itself, is asked to delete it, and
    // that has to succeed as well.
    Object* const owner = node.owner ? node.owner->object : PickNode().object;
    if (Random(2)) {
      delete node.object;
    } else {
      ASSERT_TRUE(owner->DeleteElement(node.object).Ok());
    }
    if (node.owner) {
      for (auto& [field, nodes] : node.owner->children) std::erase(nodes, &node);
    }
    Forget(node.GetTree());
  }

  void DeleteChildren() {
    Node& owner = PickNode();
    if (owner.children.empty()) return;
    auto& [field, nodes] = owner.children[Random(owner.children.size())];
    std::vector<Node*> gone;
    switch (Random(3)) {
      case 0:
        ASSERT_TRUE(owner.object->DeleteElements().Ok());
        for (auto& [name, children] : owner.children)
          gone.insert(gone.end(), children.begin(), children.end());
        break;
      case 1:
        if (field.empty()) return;
        ASSERT_TRUE(owner.object->DeleteElementsByField(field.c_str()).Ok());
        // A copy, because `nodes` is one of the lists emptied below.
        gone = nodes;
        break;
      case 2:
        ASSERT_TRUE(owner.object->DeleteElementsByClass("test:Item").Ok());
        for (auto& [name, children] : owner.children) {
          std::copy_if(children.begin(), children.end(), std::back_inserter(gone), [](Node* child) {
            return Fits(*child->objectClass, {"", "Item"});
          });
        }
    }
    for (auto& [name, children] : owner.children) {
      std::erase_if(children, [&](Node* child) { return std::count(gone.begin(), gone.end(), child) > 0; });
    }
    for (Node* child : gone) Forget(child->GetTree());
  }

  void Forget(std::vector<Node*> const& gone) {
    // Links become text while their targets still exist. An id reference keeps the target's last
    // id; a URI keeps its own text or, if that is empty, takes `#` and the id. A null target is
    // never in `gone`, so links that are plain text don't change.
    auto isGone = [&](Node* node) { return std::count(gone.begin(), gone.end(), node) > 0; };
    for (auto& node : nodes_) {
      for (Link& link : node->ids) {
        if (isGone(link.target)) link = {link.target->id};
      }
      for (Link& link : node->uris) {
        if (isGone(link.target)) link = {link.GetURI()};
      }
    }
    std::erase_if(nodes_, [&](auto const& node) { return isGone(node.get()); });
  }

  void Refer() {
    Node& node = PickNode();
    Node& target = PickNode();
    if (!Fits(*node.objectClass, {"", "Box"}) || !target.objectClass->hasId) return;
    std::string const text = PickId();
    switch (Random(5)) {
      case 0:
        ASSERT_TRUE(node.object->AddAttributeValue("itemRefs", Reference(text.c_str())).Ok());
        node.ids.push_back({text});
        break;
      case 1: {
        // The reference holds the object itself if the target has no id or the referring object is
        // a root. Otherwise it keeps just the id, which works within one tree, so a target
        // elsewhere has to be refused. This is worked out before `NameTarget`, which may give the
        // target an id.
        bool const isHeld = target.id.empty() || !node.owner;
        Result const result =
            node.object->AddAttributeValue("itemRefs", Reference("", Handle(target.object)));
        ASSERT_EQ(result.Ok(), isHeld || node.GetRoot() == target.GetRoot());
        if (!result.Ok()) break;
        if (isHeld) NameTarget(target);
        node.ids.push_back(isHeld ? Link{"", &target} : Link{target.id});
        break;
      }
      case 2:
        ASSERT_TRUE(node.object->AddAttributeValue("linkRefs", Reference(("#" + text).c_str())).Ok());
        node.uris.push_back({"#" + text});
        break;
      case 3:
        ASSERT_TRUE(node.object->AddAttributeValue("linkRefs", Reference("", Handle(target.object))).Ok());
        NameTarget(target);
        // The text is fixed now: if the target is `id3` and is renamed later, the URI still says
        // `#id3`, whereas a held id reference shows the new id. For a root without an id the text
        // stays empty, and `GetURI` uses the id it may get later.
        node.uris.push_back({target.id.empty() ? "" : "#" + target.id, &target});
        break;
      case 4: {
        bool const isIds = Random(2) != 0;
        ASSERT_TRUE(node.object->ResetAttributeValue(isIds ? "itemRefs" : "linkRefs").Ok());
        (isIds ? node.ids : node.uris).clear();
        break;
      }
    }
  }

  /// The target of a reference gets an id, unless it is a root.
  void NameTarget(Node& target) {
    if (target.id.empty() && target.owner) TakeGeneratedId(target);
  }

  void Copy() {
    Node& source = PickNode();
    Object* copy = nullptr;
    ASSERT_TRUE(source.object->Copy(copy, Object::kCopyDeep).Ok());
    AddCopy(source, copy, nullptr);
    // Has to wait until the whole tree is copied, since a reference may lead to an object that is
    // copied after it.
    ConnectCopies(source, copy);
  }

  Node& AddCopy(Node& source, Object* object, Node* owner) {
    Node& copy = AddNode(object, *source.objectClass);
    copies_[&source] = &copy;
    copy.owner = owner;
    // A copied id counts as set by hand, because `hasGeneratedId` stays false. So a copy can't be
    // attached to a tree that still has one of these ids. The id of a `Note` isn't copied.
    if (source.objectClass->hasId) copy.id = source.id;
    // The copy of a target gets an id, too.
    if (source.id.empty() && owner && object->GetId() != "") TakeGeneratedId(copy);
    for (Link const& link : source.ids) {
      bool const isHeld = link.target && link.target->id.empty();
      copy.ids.push_back(isHeld || !link.target ? link : Link{link.target->id});
    }
    // Not const, because the source's own link gets the target too, and `Check` expects it there
    // from then on. The `+ 1` skips the `#`; an id that isn't found leaves the target null.
    for (Link& link : source.uris) {
      // A copy resolves the references of the original first.
      if (!link.target && !link.text.empty())
        link.target = FindNode(source.object->ResolveId(link.text.c_str() + 1));
      copy.uris.push_back(link);
    }
    // Fields are visited in the order of the class, so that is their order of first use in the
    // copy, even if the source filled them in another order.
    for (FieldModel const& field : source.objectClass->fields) {
      std::vector<Node*> const* children = source.FindField(field.name);
      if (!children || children->empty()) continue;
      std::vector<Object*> const copies = GetField(object, field.name);
      EXPECT_EQ(copies.size(), children->size());
      for (std::size_t i = 0; i < copies.size(); ++i) {
        Node& child = AddCopy(*(*children)[i], copies[i], &copy);
        copy.UseField(field.name).push_back(&child);
      }
    }
    return copy;
  }

  /// References to objects that were copied, too, lead to the copies.
  void ConnectCopies(Node& source, Object const* top) {
    // Null leaves the link as it is: the target is in another tree or wasn't copied. A target with
    // an id is looked up in the copied tree, one without an id in `copies_`.
    auto const findCopy = [&](Node* target) {
      if (!target || target->GetRoot() != source.GetRoot()) return static_cast<Node*>(nullptr);
      if (!target->id.empty()) return FindNode(top->ResolveId(target->id.c_str()));
      auto const found = copies_.find(target);
      return found == copies_.end() ? nullptr : found->second;
    };
    for (auto const& [original, copy] : copies_) {
      for (Link& link : copy->ids) {
        if (Node* const copied = findCopy(link.target)) link.target = copied;
      }
      for (Link& link : copy->uris) {
        if (Node* const copied = findCopy(link.target))
          link = {copied->id.empty() ? "" : "#" + copied->id, copied};
      }
    }
    copies_.clear();
  }

  // --- Comparing ---

  Node* FindNode(Object const* object) {
    auto found =
        std::find_if(nodes_.begin(), nodes_.end(), [&](auto const& node) { return node->object == object; });
    return found == nodes_.end() ? nullptr : found->get();
  }

  static std::vector<Object*> GetField(Object const* owner, char const* field) {
    Array<Object*> children;
    if (*field) {
      EXPECT_TRUE(owner->GetElementsByField(field, children).Ok());
      return {children.begin(), children.end()};
    }
    // Children in the field without a name are those that no named field holds.
    owner->GetElements(children);
    std::vector<Object*> nameless(children.begin(), children.end());
    for (FieldModel const& named : kBoxChildren) {
      for (Object* child : GetField(owner, named.name)) std::erase(nameless, child);
    }
    for (Object* child : GetField(owner, "Tool")) std::erase(nameless, child);
    return nameless;
  }

  void Check(Node& node) {
    Object const* object = node.object;
    ASSERT_EQ(object->GetOwner(), node.owner ? node.owner->object : nullptr);
    ASSERT_EQ(object->GetRoot(), node.GetRoot()->object);
    ASSERT_EQ(ToText(object->GetId()), node.id);

    std::vector<Object*> expected;
    // The field that was used last comes first. After an item, a note and another item, the list
    // is note, item, item.
    for (auto field = node.children.rbegin(); field != node.children.rend(); ++field) {
      for (Node* child : field->second) expected.push_back(child->object);
    }
    Array<Object*> children;
    ASSERT_TRUE(object->GetElements(children).Ok());
    ASSERT_EQ(std::vector<Object*>(children.begin(), children.end()), expected);

    if (!Fits(*node.objectClass, {"", "Box"})) return;
    Check(node, "itemRefs", node.ids);
    Check(node, "linkRefs", node.uris);
  }

  void Check(Node& node, char const* field, std::vector<Link> const& links) {
    Array<Reference> references;
    node.object->GetAttributeValue(field, references);
    ASSERT_EQ(references.GetSize(), static_cast<int>(links.size())) << field;
    for (int i = 0; i < references.GetSize(); ++i) {
      bool const isId = &links == &node.ids;
      std::string const idText = links[i].target ? links[i].target->id : links[i].text;
      std::string const text = isId ? idText : links[i].GetURI();
      ASSERT_EQ(ToText(references[i].GetString()), text);
      Object const* target = links[i].target ? links[i].target->object : nullptr;
      // An id set as text leads to whatever has that id now. A URI set as text has no object until
      // `AddCopy` resolves it, so null is expected for it.
      if (isId && !target) target = node.object->ResolveId(text.c_str());
      ASSERT_EQ(references[i].GetHandle().GetObject(), target) << field << " " << text;
    }
  }

  void CheckTree(Node& root) {
    std::vector<Node*> const nodes = root.GetTree();
    std::vector<Object*> expected;
    for (Node* node : nodes) expected.push_back(node->object);
    struct : TraverseContext {
      orvaneTraverseResult Visit(Object* object) override {
        objects.push_back(object);
        return orvaneTraverseContinue;
      }
      std::vector<Object*> objects;
    } visitor;
    visitor.SetFollowURI(0);
    root.object->Traverse(&visitor);
    ASSERT_EQ(visitor.objects, expected);

    // Tries 14 of the 40 ids: 0, 3 and so on up to 39. The last node of the walk is asked, so the
    // search has to reach the rest of the tree from there. If objects share an id, either will do.
    for (int number = 0; number < 40; number += 3) {
      std::string const id = GetId(number);
      Node* found = FindNode(nodes.back()->object->ResolveId(id.c_str()));
      ASSERT_EQ(found != nullptr, root.HasInTree(id)) << id;
      ASSERT_TRUE(!found || (found->id == id && found->GetRoot() == &root));
    }
  }

  void CheckAll() {
    for (auto const& node : nodes_) {
      ASSERT_NO_FATAL_FAILURE(Check(*node));
      if (node->owner) continue;
      ASSERT_NO_FATAL_FAILURE(CheckTree(*node));
    }
  }

  void Step() {
    // Keeps the number of objects roughly between 5 and 150. A copy can double it to 300 at most;
    // the steps after that just delete until 150 or fewer are left.
    if (nodes_.size() < 5) return MakeRoot();
    if (nodes_.size() > 150) return Delete(PickNode());
    int const choice = Random(100);
    if (choice < 2) return MakeRoot();
    if (choice < 40) return MakeChild();
    if (choice < 60) return Move();
    if (choice < 70) return Rename();
    if (choice < 90) return Refer();
    if (choice < 93) return Copy();
    if (choice < 95) return DeleteChildren();
    Delete(PickNode());
  }

  std::mt19937 random_{static_cast<unsigned>(GTEST_FLAG_GET(random_seed))};
  std::vector<std::unique_ptr<Node>> nodes_;
  std::vector<Node*> renamed_;
  std::map<Node*, Node*> copies_;  // of the tree that is being copied
};

TEST_F(RandomTreeTest, BehavesLikeItsModel) {
  for (int step = 0; step < 1000; ++step) {
    SCOPED_TRACE(step);
    ASSERT_NO_FATAL_FAILURE(Step());
    // Compares after steps 0, 10, 20 and so on, 100 times in all. A difference may therefore come
    // from any of the ten steps since the last comparison.
    if (step % 10 > 0) continue;
    ASSERT_NO_FATAL_FAILURE(CheckAll());
  }
}

}  // namespace
}  // namespace orvane_api
