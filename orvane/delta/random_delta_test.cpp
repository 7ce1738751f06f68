// For any two documents A and B, the delta of both, saved, loaded and applied to A, gives B.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <random>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "orvane/core/string_constant.h"
#include "orvane/delta/testing/canonical_form.h"
#include "orvane/delta/testing/delta_documents.h"
#include "orvane/model/internal/objects/tree_walker.h"

namespace orvane_api {
namespace {

// --- What the documents are made of ---

struct AttributeModel {
  char const* name;
  enum Type { kText, kNumber, kId, kIds, kFragment, kFragments } type;
};
struct ElementModel {
  char const* name;
  bool hasId;
  std::vector<char const*> children;
  std::vector<AttributeModel> attributes;
  std::vector<char const*> singles = {};  // those of the children that come once
};

std::vector<ElementModel> const kModels = {
    {"ORVANE", false, {"ProductDef", "Option", "Text"}, {}},
    {"ProductDef",
     true,
     {"InstanceGraph", "UserData", "ApplicationRef", "UserList"},
     {{"name", AttributeModel::kText}}},
    {"InstanceGraph",
     true,
     {"ProductInstance", "ProductRevisionView", "Transform", "UserData"},
     {{"rootRefs", AttributeModel::kIds}}},
    {"ProductInstance",
     true,
     {"Transform", "UserData", "ApplicationRef"},
     {{"partRef", AttributeModel::kFragment}, {"quantity", AttributeModel::kNumber}},
     {"Transform"}},
    {"ProductRevisionView",
     true,
     {"UserData", "UserList", "ApplicationRef", "Representation"},
     {{"name", AttributeModel::kText}, {"instanceRefs", AttributeModel::kIds}}},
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
};

ElementModel const& GetModel(std::string const& name) {
  return *std::ranges::find(kModels, name, [](ElementModel const& model) { return std::string(model.name); });
}

// --- A document as the test sees it ---

struct Node {
  std::string name;
  std::string id;
  std::vector<std::pair<std::string, std::string>> attributes;
  std::string content;
  std::vector<std::unique_ptr<Node>> children;

  std::unique_ptr<Node> Copy() const {
    auto copy = std::make_unique<Node>(Node{name, id, attributes, content, {}});
    for (auto const& child : children) copy->children.push_back(child->Copy());
    return copy;
  }
  void Write(std::string& text) const {
    text += "<" + name;
    if (name == "ORVANE") text += " xmlns=\"" ORVANE_SCHEMAS "ORVANESchema\" schemaVersion=\"6\"";
    if (!id.empty()) text += " id=\"" + id + "\"";
    for (auto const& [attribute, value] : attributes) text += " " + attribute + "=\"" + value + "\"";
    text += ">" + content;
    for (auto const& child : children) child->Write(text);
    text += "</" + name + ">\n";
  }
};

class Generator {
 public:
  explicit Generator(unsigned seed) : random_(seed) {}

  std::unique_ptr<Node> MakeDocument() {
    auto document = std::make_unique<Node>(Node{"ORVANE", "", {}, "", {}});
    Grow(*document, 0);
    for (Node* node : GetAll(*document)) SetAttributes(*node);
    return document;
  }

  std::unique_ptr<Node> Change(Node const& document) {
    std::unique_ptr<Node> changed = document.Copy();
    for (int i = Roll(8); i >= 0; --i) ChangeOnce(*changed);
    return changed;
  }

  std::mt19937 GetRandom() const { return random_; }

  /// Operations that need not make sense.
  std::string MakeOperations() {
    constexpr char const* kOps[] = {"add",      "delete",   "remove",        "replace",
                                    "setOwner", "setOwner", "modifyUserData"};
    constexpr char const* kAttributes[] = {"name", "rootRefs", "partRef", "attributeRefs", "id", ""};
    std::string text;
    for (int i = Roll(6); i >= 0; --i) {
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
  int Roll(int sides) { return static_cast<int>(random_() % sides); }

  std::unique_ptr<Node> Make(std::string const& name) {
    auto node = std::make_unique<Node>(Node{name, "", {}, "", {}});
    if (GetModel(name).hasId && Roll(5) > 0) {
      node->id = (Roll(4) > 0 ? "id" : "part.") + std::to_string(++lastId_);
      ids_.push_back(node->id);
    }
    return node;
  }

  bool Takes(Node const& owner, std::string const& name) {
    ElementModel const& model = GetModel(owner.name);
    auto const isName = [&](auto const& other) { return name == other; };
    if (std::ranges::none_of(model.children, isName)) return false;
    return std::ranges::none_of(model.singles, isName) ||
           std::ranges::none_of(owner.children, [&](auto const& child) { return child->name == name; });
  }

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
    if (ids_.empty() || Roll(12) == 0) return "lost" + std::to_string(Roll(3));
    return ids_[Roll(static_cast<int>(ids_.size()))];
  }

  /// Some have ids that others have, too.
  std::string MakeElements() {
    std::string text;
    for (int i = Roll(3); i >= 0; --i) {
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
        return "#" + MakeReference();
      default:
        for (int i = Roll(4); i >= 0; --i) value += (value.empty() ? "" : " ") + MakeReference();
        return value;
    }
  }

  void SetAttributes(Node& node) {
    node.attributes.clear();
    for (AttributeModel const& attribute : GetModel(node.name).attributes) {
      if (Roll(4) > 0) node.attributes.emplace_back(attribute.name, MakeValue(attribute.type));
    }
    if (node.name != "Transform") return;
    constexpr char const* kTypes[] = {"translate", "scale"};
    constexpr char const* kContents[] = {"1 2 3", "2 2 2", "4 5 6"};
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
  Node& Choose(Node& document) {
    std::vector<Node*> const all = GetAll(document);
    return *all[Roll(static_cast<int>(all.size()))];
  }

  std::unique_ptr<Node> Take(Node& owner) {
    if (owner.children.empty()) return nullptr;
    auto const place = owner.children.begin() + Roll(static_cast<int>(owner.children.size()));
    std::unique_ptr<Node> taken = std::move(*place);
    owner.children.erase(place);
    return taken;
  }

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
        if (!node.id.empty()) node.id = "id" + std::to_string(++lastId_);
        break;
      case 7:
        if (node.name == "ProductRevisionView") Reclass(node);
        std::ranges::shuffle(node.children, random_);
        break;
    }
  }

  void Move(Node& document, Node& owner) {
    std::unique_ptr<Node> moved = Take(owner);
    if (!moved) return;
    std::vector<Node*> places;
    for (Node* place : GetAll(document)) {
      if (Takes(*place, moved->name)) places.push_back(place);
    }
    if (!places.empty()) places[Roll(static_cast<int>(places.size()))]->children.push_back(std::move(moved));
  }

  void Reclass(Node& node) {
    node.name = "StructureRevisionView";
    std::erase_if(node.children, [](auto const& child) { return child->name != "UserData"; });
    SetAttributes(node);
  }

  std::mt19937 random_;
  std::vector<std::string> ids_;
  int lastId_ = 0;
};

struct Mode {
  bool usesLabels = false;
  bool isSaved = true;
  bool groupsUserData = false;
};

/// Applies the delta of two documents to the first, and compares that with the second.
void Check(std::string const& textOfA, std::string const& textOfB, Mode mode) {
  Configuration options;
  if (mode.usesLabels) options.Set("delta/compare/label/type", "element");
  if (mode.groupsUserData) options.Set("delta/create/modify/user_data", "single");
  std::unique_ptr<Object> const master = LoadText(textOfA);
  std::unique_ptr<Object> const modified = LoadText(textOfB);
  ASSERT_TRUE(master && modified);

  orvane60::ORVANEDelta* delta = nullptr;
  Result const created = orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, &options);
  for (int i = 0; i < created.NumberOfErrors(); ++i) {
    EXPECT_TRUE(mode.groupsUserData && created.GetError(i)->GetMessage().EndsWith("already exists."));
  }
  std::string const textOfDelta = WriteText(*delta);
  if (mode.isSaved) {
    delete delta;
    delta = dynamic_cast<orvane60::ORVANEDelta*>(LoadText(textOfDelta).release());
    ASSERT_TRUE(delta);
  }
  Result const applied = delta->Apply(master.get(), &options);
  for (int i = 0; i < applied.NumberOfErrors(); ++i) {
    Error const& error = *applied.GetError(i);
    if (error.GetSeverity() == ErrorSeverity::Warning) continue;        // the document itself has no label
    EXPECT_EQ(ToUtf8(error.GetMessage().View()), "Invalid reference");  // some lead nowhere
  }
  auto const ids = mode.usesLabels ? CanonicalForm::kHideIds : CanonicalForm::kKeepIds;
  EXPECT_EQ(CanonicalForm::Of(*LoadText(WriteText(*master)), ids),
            CanonicalForm::Of(*LoadText(WriteText(*modified)), ids))
      << textOfA << "---- B\n"
      << textOfB << "---- delta\n"
      << textOfDelta;
}

/// One seed when the environment names it in SEED, else as many as SEEDS says there.
template <class Check>
void ForEachSeed(Check check) {
  char const* const only = std::getenv("SEED");
  char const* const count = std::getenv("SEEDS");
  unsigned const first = only ? std::atoi(only) : 1;
  unsigned const last = only ? first : count ? std::atoi(count) : 200;
  for (unsigned seed = first; seed <= last && !::testing::Test::HasFailure(); ++seed) {
    SCOPED_TRACE("SEED=" + std::to_string(seed));
    Generator generator(seed);
    check(generator);
  }
}

void CheckSeeds(Mode mode) {
  ForEachSeed([&](Generator& generator) {
    std::unique_ptr<Node> const a = generator.MakeDocument();
    std::unique_ptr<Node> const b = generator.Change(*a);
    // Without ids to go by, a text that leads nowhere can come to lead somewhere.
    if (mode.usesLabels) generator.DropLostReferences(*b);
    std::string textOfA, textOfB;
    a->Write(textOfA);
    b->Write(textOfB);
    Check(textOfA, textOfB, mode);
  });
}

TEST(RandomDeltaTest, GivesTheOtherDocumentByIds) { CheckSeeds({}); }
TEST(RandomDeltaTest, GivesTheOtherDocumentInMemory) { CheckSeeds({.isSaved = false}); }
TEST(RandomDeltaTest, GivesTheOtherDocumentByLabels) { CheckSeeds({.usesLabels = true}); }
TEST(RandomDeltaTest, GivesTheOtherDocumentWithGroupedUserData) { CheckSeeds({.groupsUserData = true}); }

/// Changes a document as a program does: objects get ids from the library, and references lead to objects.
void ChangeObjects(Object& document, std::mt19937 random) {
  auto const roll = [&](int sides) { return static_cast<int>(random() % sides); };
  for (int i = roll(8); i >= 0; --i) {
    std::vector<Object*> all;
    ForEachInTree(&document, [&](Object* element) { all.push_back(element); });
    auto const choose = [&] { return all[roll(static_cast<int>(all.size()))]; };
    Object* const element = choose();
    if (element == &document) continue;
    Object* made = nullptr;
    switch (roll(5)) {
      case 0:
        delete element;
        break;
      case 1: {
        Object* const owner = element->GetOwner();
        element->SetOwner(nullptr);
        if (element->SetOwner(choose()).HasError()) element->SetOwner(owner);
        if (!element->GetOwner()) delete element;
        break;
      }
      case 2:
        element->SetAttributeValue("name", String("new"));
        element->SetAttributeValue("dataRef", Reference(Handle(choose())));
        element->AddAttributeValue("instanceRefs", Reference(Handle(choose())));
        break;
      default:
        element->AddElement("UserData", String(), made);
        if (made) made->AddElement("UserValue", String(), made);
        if (made) made->SetAttributeValue("dataRef", Reference(Handle(choose())));
    }
  }
}

TEST(RandomDeltaTest, GivesTheOtherDocumentThatAProgramMade) {
  ForEachSeed([](Generator& generator) {
    std::string text;
    generator.MakeDocument()->Write(text);
    std::unique_ptr<Object> const master = LoadText(text);
    Object* copy = nullptr;
    master->Copy(copy, Object::kCopyDeep);
    std::unique_ptr<Object> const modified(copy);
    ChangeObjects(*modified, generator.GetRandom());

    orvane60::ORVANEDelta* delta = nullptr;
    EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, nullptr)), "");
    std::string const textOfDelta = WriteText(*delta);
    delete delta;
    delta = static_cast<orvane60::ORVANEDelta*>(LoadText(textOfDelta).release());
    delta->Apply(master.get(), nullptr);
    EXPECT_EQ(CanonicalForm::Of(*LoadText(WriteText(*master)), CanonicalForm::kHideIds),
              CanonicalForm::Of(*LoadText(WriteText(*modified)), CanonicalForm::kHideIds))
        << text << "---- B\n"
        << WriteText(*modified) << "---- delta\n"
        << textOfDelta;
  });
}

TEST(RandomDeltaTest, LeavesDocumentsWholeWhateverADeltaSays) {
  ForEachSeed([](Generator& generator) {
    std::string text;
    generator.MakeDocument()->Write(text);
    std::unique_ptr<Object> const document = LoadText(text);
    std::string const operations = generator.MakeOperations();
    SCOPED_TRACE(text + "---- delta\n" + operations);
    Object* delta = nullptr;  // its ids may come twice
    LoadDocument(
        ("<ORVANEDelta xmlns=\"" ORVANE_SCHEMAS "ORVANESchema\">" + operations + "</ORVANEDelta>").c_str(),
        Configuration(), delta);
    ASSERT_TRUE(delta);
    static_cast<orvane60::ORVANEDelta*>(delta)->Apply(document.get(), nullptr);
    EXPECT_TRUE(LoadText(WriteText(*document)));
  });
}

}  // namespace
}  // namespace orvane_api
