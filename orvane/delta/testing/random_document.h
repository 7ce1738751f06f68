/*
 * Makes random documents, changed copies of them and random delta operations as XML. The table of
 * models says which children and attributes an element may have, and the generator draws from it
 * with a seeded engine, so the same seed and calls repeat the same results in one build. The
 * generator remembers the ids it gave out and draws references from them; hence elements are made
 * first and attributes set afterwards. References may lead nowhere until DropLostReferences
 * removes them.
 */
#pragma once

#include <algorithm>
#include <memory>
#include <random>
#include <set>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "orvane/core/string_constant.h"

/// Random documents and operations.
namespace orvane_api {

// --- What the documents are made of ---

struct AttributeModel {
  char const* name;
  // Decides the form that MakeValue gives the attribute: kId is one bare id, kIds a list of one to
  // four separated by spaces, and kFragment an id after "#" or a reference to another document.
  enum Type { kText, kNumber, kId, kIds, kFragment, kFragments } type;
};
struct ElementModel {
  char const* name;
  bool hasId;
  std::vector<char const*> children;
  std::vector<AttributeModel> attributes;
  // Each name here must also be in the list of children, since Takes looks there first.
  std::vector<char const*> singles = {};  // children that can occur only once
  bool isUnknown = false;                 // no class describes it
};

// ORVANE must stay first, because MakeElements skips the first entry to avoid a nested root. Each
// name in a list of children needs an entry of its own, since GetModel looks it up.
// StructureRevisionView is in no such list, so Grow never adds one.
inline std::vector<ElementModel> const kModels = {
    {"ORVANE", false, {"ProductDef", "Option", "Text", "Mystery"}, {}},
    {"ProductDef",
     true,
     {"InstanceGraph", "UserData", "ApplicationRef", "UserList", "Mystery", "m:Plate"},
     {{"name", AttributeModel::kText}, {"attributeRefs", AttributeModel::kIds}}},
    {"InstanceGraph",
     true,
     {"ProductInstance", "ProductRevisionView", "Transform", "UserData"},
     {{"rootRefs", AttributeModel::kIds}}},
    {"ProductInstance",
     true,
     {"Transform", "UserData", "ApplicationRef", "Mystery"},
     {{"partRef", AttributeModel::kFragment}, {"quantity", AttributeModel::kNumber}},
     {"Transform"}},
    {"ProductRevisionView",
     true,
     {"UserData", "UserList", "ApplicationRef", "Representation", "m:Plate"},
     {{"name", AttributeModel::kText},
      {"attributeRefs", AttributeModel::kIds},
      {"instanceRefs", AttributeModel::kIds}}},
    {"StructureRevisionView", true, {"UserData"}, {{"name", AttributeModel::kText}}},
    {"Representation", true, {"Transform"}, {{"equivalentRef", AttributeModel::kId}}, {"Transform"}},
    {"Transform", true, {}, {}},
    {"UserData", true, {"UserValue"}, {{"type", AttributeModel::kText}}},
    {"UserValue",
     false,
     {},
     {{"title", AttributeModel::kText},
      {"value", AttributeModel::kText},
      {"dataRef", AttributeModel::kFragment}}},
    {"UserList", true, {"Item"}, {{"name", AttributeModel::kText}}},
    {"Item", false, {}, {{"value", AttributeModel::kText}, {"valueRef", AttributeModel::kFragment}}},
    {"Option", true, {"Value", "Default", "UserData"}, {{"name", AttributeModel::kText}}, {"Default"}},
    {"Value", false, {}, {{"v", AttributeModel::kText}, {"vRef", AttributeModel::kFragment}}},
    {"Default", false, {}, {{"v", AttributeModel::kText}, {"vRef", AttributeModel::kFragment}}},
    {"Text", true, {}, {{"name", AttributeModel::kText}}},
    {"ApplicationRef",
     false,
     {},
     {{"application", AttributeModel::kText},
      {"label", AttributeModel::kText},
      {"version", AttributeModel::kNumber}}},
    {"Mystery", true, {"UserData", "Mystery", "m:Plate"}, {{"x", AttributeModel::kText}}, {}, true},
    {"m:Plate", false, {"Mystery", "Transform"}, {{"name", AttributeModel::kText}}, {}, true},
};

// The name must be in the table: the result of the search is dereferenced without a check.
inline ElementModel const& GetModel(std::string const& name) {
  return *std::ranges::find(kModels, name, [](ElementModel const& model) { return std::string(model.name); });
}

// --- A document as the test sees it ---

struct Node {
  std::string name;
  std::string id;
  std::vector<std::pair<std::string, std::string>> attributes;
  std::string content;
  std::vector<std::unique_ptr<Node>> children;

  // Copies the whole subtree, since the children are owned and cannot be shared between two
  // documents.
  std::unique_ptr<Node> Copy() const {
    auto copy = std::make_unique<Node>(Node{name, id, attributes, content, {}});
    for (auto const& child : children) copy->children.push_back(child->Copy());
    return copy;
  }
  // Values and content are written as they are, so they must already be escaped, like "&lt;x&gt;"
  // in MakeValue. The root declares the prefix that m:Plate needs.
  void Write(std::string& text) const {
    text += "<" + name;
    if (name == "ORVANE")
      text += " xmlns=\"" ORVANE_SCHEMAS "ORVANESchema\" xmlns:m=\"urn:m\" schemaVersion=\"6\"";
    if (!id.empty()) text += " id=\"" + id + "\"";
    for (auto const& [attribute, value] : attributes) text += " " + attribute + "=\"" + value + "\"";
    text += ">" + content;
    for (auto const& child : children) child->Write(text);
    text += "</" + name + ">\n";
  }
};

class Generator {
 public:
  /// Optional content of the documents.
  struct Extras {
    bool hasUnknown = false;                 // elements that no class describes
    std::vector<std::string> outsides = {};  // references to other documents
  };

  Generator(unsigned seed, Extras extras) : random_(seed), extras_(std::move(extras)) {}

  std::unique_ptr<Node> MakeDocument() {
    auto document = std::make_unique<Node>(Node{"ORVANE", "", {}, "", {}});
    Grow(*document, 0);
    // Attributes come after the whole tree has grown, so that references can lead to elements
    // before and after their own.
    for (Node* node : GetAll(*document)) SetAttributes(*node);
    return document;
  }

  std::unique_ptr<Node> Change(Node const& document) {
    std::unique_ptr<Node> changed = document.Copy();
    // Roll(8) gives 0 to 7, and the loop includes 0, so there are one to eight changes. They apply
    // to the copy, and the given document stays as it is.
    for (int i = Roll(8); i >= 0; --i) ChangeOnce(*changed);
    return changed;
  }

  /// Returns a copy in which one element and its descendants differ, and the id of that element.
  std::unique_ptr<Node> ChangePart(Node const& document, std::string& id) {
    std::unique_ptr<Node> changed = document.Copy();
    // The reference stays valid during the changes: they are made within this part, which can lose
    // descendants but not itself. The id is empty if the chosen element has none.
    Node& part = Choose(*changed);
    id = part.id;
    for (int i = Roll(8); i >= 0; --i) ChangeOnce(part);
    // A change can choose the part itself and give it a new id, so the old one is restored for the
    // caller.
    part.id = id;
    return changed;
  }

  // Returns a copy of the engine, so numbers drawn from it do not advance the generator.
  std::mt19937 GetRandom() const { return random_; }

  /// Operations that need not make sense.
  std::string MakeOperations() {
    // An operation listed twice comes up twice as often, here in two of seven draws.
    constexpr char const* kOps[] = {"add",      "delete",   "remove",        "replace",
                                    "setOwner", "setOwner", "modifyUserData"};
    constexpr char const* kAttributes[] = {"name", "rootRefs", "partRef", "attributeRefs", "id", ""};
    std::string text;
    for (int i = Roll(6); i >= 0; --i) {
      // Targets come from the ids given out so far; before a document is made, they are all lost
      // ones.
      std::string const target = "'#" + MakeReference() + "'";
      switch (Roll(5)) {
        case 0:
          text += "<Delete targetRefs=" + target + "/>";
          break;
        case 1:
          text += "<Replace targetRef=" + target + ">" + MakeElements() + "</Replace>";
          break;
        case 2:
          text += (Roll(2) > 0 ? "<Add parentRef=" : "<Add siblingRef=") + target + ">" + MakeElements() +
                  "</Add>";
          break;
        // Takes the rolls 3 and 4, so two of five operations are a Modify. Its operation,
        // attribute and values are drawn independently and need not fit together.
        default:
          text += "<Modify targetRef=" + target + " op='" + kOps[Roll(7)] + "' attributeName='" +
                  kAttributes[Roll(6)] + "' values='" + MakeReference() + "' valueRefs='#" + MakeReference() +
                  "'>" + (Roll(2) > 0 ? MakeElements() : "") + "</Modify>";
      }
    }
    return text;
  }

  static void DropLostReferences(Node& document) {
    std::set<std::string> ids;
    for (Node const* node : GetAll(document)) ids.insert(node->id);
    for (Node* node : GetAll(document)) {
      for (AttributeModel const& attribute : GetModel(node->name).attributes) {
        if (attribute.type == AttributeModel::kText || attribute.type == AttributeModel::kNumber) continue;
        // One lost id removes the whole attribute: "id1 lost0" goes even if id1 exists. A leading
        // "#" is cut off before the lookup, so "#id3" is looked up as "id3".
        std::erase_if(node->attributes, [&](auto const& each) {
          std::istringstream list(each.second);
          std::string id;
          bool isLost = false;
          while (list >> id) isLost |= !ids.contains(id.substr(id[0] == '#'));
          return each.first == attribute.name && isLost;
        });
      }
    }
  }

 private:
  // Returns 0 to sides - 1; sides must be greater than zero.
  int Roll(int sides) { return static_cast<int>(random_() % sides); }

  std::unique_ptr<Node> Make(std::string const& name) {
    auto node = std::make_unique<Node>(Node{name, "", {}, "", {}});
    // Four of five elements that can have an id get one. Both prefixes share one counter, so a
    // number is not used twice, as in "id3" and "part.4".
    if (GetModel(name).hasId && Roll(5) > 0) {
      node->id = (Roll(4) > 0 ? "id" : "part.") + std::to_string(++lastId_);
      ids_.push_back(node->id);
    }
    return node;
  }

  // Whether the owner can get one more child of this name: its model must list the name, an
  // unknown element must be allowed, and a single child must not be there yet.
  bool Takes(Node const& owner, std::string const& name) {
    ElementModel const& model = GetModel(owner.name);
    if (GetModel(name).isUnknown && !extras_.hasUnknown) return false;
    auto const isName = [&](auto const& other) { return name == other; };
    if (std::ranges::none_of(model.children, isName)) return false;
    return std::ranges::none_of(model.singles, isName) ||
           std::ranges::none_of(owner.children, [&](auto const& child) { return child->name == name; });
  }

  // Tries one to five children near the root and one to three from depth 3 on; a try that Takes
  // refuses adds nothing. Recursion ends beyond depth 5, so a caller limits the size by the depth
  // it starts with: 0 allows six levels below the owner, 4 only two.
  void Grow(Node& owner, int depth) {
    std::vector<char const*> const& names = GetModel(owner.name).children;
    if (names.empty() || depth > 5) return;
    for (int i = Roll(depth < 3 ? 5 : 3); i >= 0; --i) {
      std::string const name = names[Roll(static_cast<int>(names.size()))];
      if (!Takes(owner, name)) continue;
      owner.children.push_back(Make(name));
      Grow(*owner.children.back(), depth + 1);
    }
  }

  std::string MakeReference() {
    // About one in twelve references is lost on purpose. The ids given out begin with "id" or
    // "part.", so "lost0" to "lost2" match none of them.
    if (ids_.empty() || Roll(12) == 0) return "lost" + std::to_string(Roll(3));
    return ids_[Roll(static_cast<int>(ids_.size()))];
  }

  /// Some elements get ids that others have, too.
  std::string MakeElements() {
    std::string text;
    for (int i = Roll(3); i >= 0; --i) {
      // Takes is not asked about this outermost element, so it can be an unknown one even if the
      // extras exclude them.
      std::unique_ptr<Node> const node = Make(kModels[1 + Roll(static_cast<int>(kModels.size()) - 1)].name);
      Grow(*node, 4);
      for (Node* each : GetAll(*node)) {
        SetAttributes(*each);
        if (!each->id.empty() && Roll(3) == 0) each->id = MakeReference();
      }
      node->Write(text);
    }
    return text;
  }

  std::string MakeValue(AttributeModel::Type type) {
    constexpr char const* kWords[] = {"a", "b c", "&lt;x&gt;", "0", "#id3"};
    std::string value;
    switch (type) {
      case AttributeModel::kText:
        return kWords[Roll(5)];
      case AttributeModel::kNumber:
        return std::to_string(Roll(3) + 2) + ".5";
      case AttributeModel::kId:
        return MakeReference();
      case AttributeModel::kFragment:
        // If there are references to other documents, about half of the fragments use one.
        if (!extras_.outsides.empty() && Roll(2) > 0) {
          return extras_.outsides[Roll(static_cast<int>(extras_.outsides.size()))];
        }
        return "#" + MakeReference();
      default:
        for (int i = Roll(4); i >= 0; --i) value += (value.empty() ? "" : " ") + MakeReference();
        return value;
    }
  }

  // Replaces all attributes, so it also serves to change an element that already has some. Each
  // attribute of the model is present in about three of four cases.
  void SetAttributes(Node& node) {
    node.attributes.clear();
    for (AttributeModel const& attribute : GetModel(node.name).attributes) {
      if (Roll(4) > 0) node.attributes.emplace_back(attribute.name, MakeValue(attribute.type));
    }
    if (node.name != "Transform") return;
    constexpr char const* kTypes[] = {"translate", "scale"};
    constexpr char const* kContents[] = {"1 2 3", "2 2 2", "4 5 6"};
    // The type and the content of a Transform are set in each call, not left to chance like the
    // attributes above.
    node.attributes.emplace_back("type", kTypes[Roll(2)]);
    node.content = kContents[Roll(3)];
  }

  static void Collect(Node& node, std::vector<Node*>& all) {
    all.push_back(&node);
    for (auto const& child : node.children) Collect(*child, all);
  }
  static std::vector<Node*> GetAll(Node& document) {
    std::vector<Node*> all;
    Collect(document, all);
    return all;
  }
  // The given node itself can be chosen, too, not only its descendants.
  Node& Choose(Node& document) {
    std::vector<Node*> const all = GetAll(document);
    return *all[Roll(static_cast<int>(all.size()))];
  }

  std::unique_ptr<Node> Take(Node& owner) {
    if (owner.children.empty()) return nullptr;
    auto const place = owner.children.begin() + Roll(static_cast<int>(owner.children.size()));
    // The child is moved out first, because erasing its place would destroy it.
    std::unique_ptr<Node> taken = std::move(*place);
    owner.children.erase(place);
    return taken;
  }

  // Makes one random change at or below the given node. Some rolls have no effect, for example
  // taking a child from an element without children.
  void ChangeOnce(Node& document) {
    Node& node = Choose(document);
    switch (Roll(8)) {
      case 0:
      case 1:
        if (node.name != "ORVANE") SetAttributes(node);
        break;
      case 2:
        Take(node);
        break;
      case 3: {
        std::size_t const before = node.children.size();
        Grow(node, 3);
        // Grow appends, so the children from the old size on are new; the older ones keep their
        // attributes.
        for (std::size_t i = before; i < node.children.size(); ++i) {
          for (Node* added : GetAll(*node.children[i])) SetAttributes(*added);
        }
        break;
      }
      case 4:
      case 5:
        Move(document, node);
        break;
      case 6:
        // References to the old id are not updated, and the new id is not added to those that
        // references are drawn from.
        if (!node.id.empty()) node.id = "id" + std::to_string(++lastId_);
        break;
      case 7:
        if (node.name == "ProductRevisionView") Reclass(node);
        std::ranges::shuffle(node.children, random_);
        break;
    }
  }

  void Move(Node& document, Node& owner) {
    // The child is detached before places are collected, so it cannot end up below itself. Its old
    // owner can be chosen again. If no element takes it, it is destroyed with its descendants.
    std::unique_ptr<Node> moved = Take(owner);
    if (!moved) return;
    std::vector<Node*> places;
    for (Node* place : GetAll(document)) {
      if (Takes(*place, moved->name)) places.push_back(place);
    }
    if (!places.empty()) places[Roll(static_cast<int>(places.size()))]->children.push_back(std::move(moved));
  }

  // Only UserData fits the new class, so other children are erased. The id stays, and the
  // attributes are drawn anew from the model of the new name.
  void Reclass(Node& node) {
    node.name = "StructureRevisionView";
    std::erase_if(node.children, [](auto const& child) { return child->name != "UserData"; });
    SetAttributes(node);
  }

  std::mt19937 random_;
  Extras extras_;
  // Ids of removed or renamed elements stay here, so later references can lead to elements that no
  // longer exist.
  std::vector<std::string> ids_;
  int lastId_ = 0;
};

}  // namespace orvane_api
