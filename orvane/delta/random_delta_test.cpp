// For any two documents A and B, the delta of both, saved, loaded and applied to A, gives B.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <memory>
#include <random>
#include <regex>
#include <set>
#include <string>
#include <vector>

#include "orvane/core/testing/temporary_folder.h"
#include "orvane/delta/testing/canonical_form.h"
#include "orvane/delta/testing/delta_documents.h"
#include "orvane/delta/testing/random_document.h"
#include "orvane/model/internal/objects/tree_walker.h"

namespace orvane_api {
namespace {

// The defaults stand for the plain case: elements matched by ids, and a delta that goes through
// its text. Each test names just the fields in which it differs.
struct Mode {
  bool usesLabels = false;
  // When false, the very object that `Create` made is applied, without being written and read in
  // between.
  bool isSaved = true;
  // Also lets `Check` accept the errors about titles that occur twice.
  bool groupsUserData = false;
  bool hasUnknown = false;  // elements that no class describes
};

/// Applies the delta of two documents to the first, and compares that with the second.
void Check(std::string const& textOfA, std::string const& textOfB, Mode mode) {
  Configuration options;
  if (mode.usesLabels) options.Set("delta/compare/label/type", "element");
  if (mode.groupsUserData) options.Set("delta/create/modify/user_data", "single");
  std::unique_ptr<Object> const master = LoadText(textOfA, KeepUnknown());
  std::unique_ptr<Object> const modified = LoadText(textOfB, KeepUnknown());
  ASSERT_TRUE(master && modified);

  orvane60::ORVANEDelta* delta = nullptr;
  Result const created = orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, &options);
  for (int i = 0; i < created.NumberOfErrors(); ++i) {
    // Only grouping may report something: two changed values with one title in the same `UserData`
    // can't be told apart by that title.
    EXPECT_TRUE(mode.groupsUserData && created.GetError(i)->GetMessage().EndsWith("already exists."));
  }
  // Written even when the delta stays in memory, because the failure message below shows it. It
  // has to happen before `Apply`, so that it shows the delta as created.
  std::string const textOfDelta = WriteText(*delta);
  if (mode.isSaved) {
    // The old object goes before the new one is read, so nothing but the text can carry
    // information over.
    delete delta;
    delta = dynamic_cast<orvane60::ORVANEDelta*>(LoadText(textOfDelta).release());
    ASSERT_TRUE(delta);
  }
  Result const applied = delta->Apply(master.get(), &options);
  for (int i = 0; i < applied.NumberOfErrors(); ++i) {
    Error const& error = *applied.GetError(i);
    if (error.GetSeverity() == ErrorSeverity::Warning) continue;        // the document itself has no label
    EXPECT_EQ(ToUtf8(error.GetMessage().View()), "Invalid reference");  // some references lead nowhere
  }
  // Labels match elements whose ids differ, so ids can't be part of the comparison then.
  auto const ids = mode.usesLabels ? CanonicalForm::kHideIds : CanonicalForm::kKeepIds;
  // Both documents are written and read again first, so the comparison covers what a saved file
  // would say, not just the state in memory.
  EXPECT_EQ(CanonicalForm::Of(*LoadText(WriteText(*master), KeepUnknown()), ids),
            CanonicalForm::Of(*LoadText(WriteText(*modified), KeepUnknown()), ids))
      << textOfA << "---- B\n"
      << textOfB << "---- delta\n"
      << textOfDelta;
}

/// Runs `check` with the seed that the environment variable SEED names, else with as many as SEEDS says.
template <class Check>
void ForEachSeed(Check check, Generator::Extras const& extras = {}) {
  // SEED=17 runs seed 17 alone, SEEDS=1000 runs 1 to 1000, and without either it is 1 to 200. SEED
  // wins when both are set.
  char const* const only = std::getenv("SEED");
  char const* const count = std::getenv("SEEDS");
  unsigned const first = only ? std::atoi(only) : 1;
  unsigned const last = only ? first : count ? std::atoi(count) : 200;
  // Ends after the first seed that fails, which keeps the output to one pair of documents. The
  // test is needed here because a fatal assertion in `Check` leaves only `Check`.
  for (unsigned seed = first; seed <= last && !::testing::Test::HasFailure(); ++seed) {
    // Puts the seed into each failure message in the form in which the environment takes it, to
    // repeat that run alone.
    SCOPED_TRACE("SEED=" + std::to_string(seed));
    Generator generator(seed, extras);
    check(generator);
  }
}

// Makes B by changing A, so that the two have elements in common for the delta to match. Both go
// to `Check` as text, and it loads its own objects from that.
void CheckSeeds(Mode mode) {
  ForEachSeed(
      [&](Generator& generator) {
        std::unique_ptr<Node> const a = generator.MakeDocument();
        std::unique_ptr<Node> const b = generator.Change(*a);
        // With labels, ids may change, and then a reference that led nowhere could find a target.
        if (mode.usesLabels) generator.DropLostReferences(*b);
        std::string textOfA, textOfB;
        a->Write(textOfA);
        b->Write(textOfB);
        Check(textOfA, textOfB, mode);
      },
      {.hasUnknown = mode.hasUnknown});
}

TEST(RandomDeltaTest, GivesTheOtherDocumentByIds) { CheckSeeds({}); }
// A failure here as well as by ids points to creating or applying; a failure by ids alone points
// to writing or reading the delta.
TEST(RandomDeltaTest, GivesTheOtherDocumentInMemory) { CheckSeeds({.isSaved = false}); }
TEST(RandomDeltaTest, GivesTheOtherDocumentByLabels) { CheckSeeds({.usesLabels = true}); }
TEST(RandomDeltaTest, GivesTheOtherDocumentWithGroupedUserData) { CheckSeeds({.groupsUserData = true}); }

TEST(RandomDeltaTest, GivesTheOtherDocumentWithUnknownElements) { CheckSeeds({.hasUnknown = true}); }

TEST(RandomDeltaTest, GivesTheOtherPartOfADocument) {
  ForEachSeed([](Generator& generator) {
    std::unique_ptr<Node> const a = generator.MakeDocument();
    std::string id, textOfA, textOfB;
    std::unique_ptr<Node> const b = generator.ChangePart(*a, id);
    a->Write(textOfA);
    b->Write(textOfB);
    std::unique_ptr<Object> const document = LoadText(textOfA), other = LoadText(textOfB);
    // `ChangePart` sets the id of the part that it changed; an empty one means the whole document.
    // The part is looked up in both documents, since `Create` and `Apply` work on it instead of
    // the root.
    Object* const master = id.empty() ? document.get() : document->ResolveId(id.c_str());
    Object* const modified = id.empty() ? other.get() : other->ResolveId(id.c_str());
    // The seed is passed over if the change gave the part another class.
    if (master->GetClassName() != modified->GetClassName()) return;
    orvane60::ORVANEDelta* delta = nullptr;
    EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(master, modified, delta, nullptr)), "");
    std::string const textOfDelta = WriteText(*delta);
    delete delta;
    dynamic_cast<orvane60::ORVANEDelta&>(*LoadText(textOfDelta).release()).Apply(master, nullptr);
    // Compares just the two parts, as they are in memory.
    EXPECT_EQ(CanonicalForm::Of(*master), CanonicalForm::Of(*modified))
        << textOfA << "---- B\n"
        << textOfB << "---- delta for " << id << "\n"
        << textOfDelta;
  });
}

// Replaces each occurrence in one pass. `from` must not be empty, or the loop would find it at
// every position and never end.
std::string Replace(std::string text, std::string const& from, std::string const& to) {
  // Goes on behind the inserted text, as `to` may contain `from`. With "a" to "aa", "ba" becomes
  // "baa", `at` moves from 1 to 3, and the search ends. Starting again at 1 would never finish.
  for (std::size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) {
    text.replace(at, from.size(), to);
  }
  return text;
}

/// Two versions in different folders, each with a library beside it, and one that both share.
TEST(RandomDeltaTest, GivesTheOtherDocumentBesideOthers) {
  TemporaryFolder folder;
  for (char const* name : {"old", "new/version", "common", "deltas"}) {
    std::filesystem::create_directories(folder / name);
  }
  std::string const library = WrapElements("<Text id='a'/><Text id='a.b'/>");
  folder.Write("old/lib.xml", library);
  folder.Write("common/lib.xml", library);
  // Only the library beside B has the element "new", so a reference to it finds its target from
  // one of the two folders only.
  folder.Write("new/version/lib.xml", Replace(library, "<Text id='a'/>", "<Text id='a'/><Text id='new'/>"));

  Configuration options;
  // Takes a path or, in `getForm`, the text of a document. It reads `options` by reference, so a
  // setting changed later applies to later loads.
  auto const load = [&](std::string const& place) {
    Object* document = nullptr;
    LoadDocument(place.c_str(), options, document);  // some references lead nowhere
    return std::unique_ptr<Object>(document);
  };
  auto const check = [&](Generator& generator) {
    std::unique_ptr<Node> const a = generator.MakeDocument();
    std::string textOfA, textOfB;
    a->Write(textOfA);
    generator.Change(*a)->Write(textOfB);
    // Undoes the "off" that the seed before has left in the shared options.
    options.Set("adapters/ORVANE/references", "");
    std::unique_ptr<Object> const master = load(folder.Write("old/a.xml", textOfA));
    textOfB = Replace(textOfB, "../shared", "../../shared");
    std::unique_ptr<Object> const modified = load(folder.Write("new/version/b.xml", textOfB));

    orvane60::ORVANEDelta* delta = nullptr;
    EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, nullptr)), "");
    std::string const textOfDelta = WriteText(*delta);
    delete delta;
    char const* const places[] = {"old/delta.xml", "new/version/delta.xml", "deltas/delta.xml"};
    // The text is complete before the folder is drawn, so its references must work from any of the
    // three places.
    std::string const place = folder.Write(places[generator.GetRandom()() % 3], textOfDelta);
    dynamic_cast<orvane60::ORVANEDelta&>(*load(place).release()).Apply(master.get(), nullptr);

    options.Set("adapters/ORVANE/references", "off");
    auto const getForm = [&](Object const& document) {
      std::string text = Replace(WriteText(document), "../../shared", "../shared");
      text = Replace(text, "#ORVANE(ORVANE-doc)", "");  // most fields mean the whole document without it
      return CanonicalForm::Of(*load(text), CanonicalForm::kHideIds);
    };
    EXPECT_EQ(getForm(*master), getForm(*modified)) << textOfA << "---- B\n"
                                                    << textOfB << "---- delta in " << place << "\n"
                                                    << textOfDelta;
  };
  // The targets cover the cases that matter: present beside both documents, present beside B only
  // ("lib.xml#new"), and in a file that doesn't exist.
  ForEachSeed(check, {.outsides = {"lib.xml#a", "lib.xml#a", "lib.xml#a.b", "lib.xml#new",
                                   "lib.xml#ORVANE(ORVANE-doc)", "../common/lib.xml#a", "missing.xml#a"}});
}

/// Changes a document as a program does: objects get ids from the library, and references lead to objects.
void ChangeObjects(Object& document, std::mt19937 random) {
  auto const roll = [&](int sides) { return static_cast<int>(random() % sides); };
  // Makes one to eight rounds: a roll of 0 still gives one, a roll of 7 gives eight.
  for (int i = roll(8); i >= 0; --i) {
    // Collected anew in each round, because the one before may have deleted elements, and a kept
    // list would hold dangling pointers.
    std::vector<Object*> all;
    ForEachInTree(&document, [&](Object* element) { all.push_back(element); });
    auto const choose = [&] { return all[roll(static_cast<int>(all.size()))]; };
    Object* const element = choose();
    // The document itself must stay, so such a round changes nothing.
    if (element == &document) continue;
    Object* made = nullptr;
    // Rolls 3 and 4 both end in the default case, so new user data comes up about twice as often
    // as each other change.
    switch (roll(5)) {
      case 0:
        delete element;
        break;
      case 1: {
        Object* const owner = element->GetOwner();
        Object* const place = choose();
        if (place == &document) break;  // it writes some children by names that it can't read
        // `place` is drawn from the whole tree and may be the element itself or lie below it. If
        // the new owner refuses, the element goes back to the old one, and if that fails too, it
        // is deleted, as no tree would own it any more.
        element->SetOwner(nullptr);
        if (element->SetOwner(place).HasError()) element->SetOwner(owner);
        if (!element->GetOwner()) delete element;
        break;
      }
      case 2:
        element->SetAttributeValue("name", String("new"));
        // Each call of `choose` draws afresh, so the two references may lead to different
        // elements, or back to this one.
        element->SetAttributeValue("dataRef", Reference(Handle(choose())));
        element->AddAttributeValue("instanceRefs", Reference(Handle(choose())));
        break;
      default:
        element->AddElement("UserData", String(), made);
        // `made` is both the owner and the result: after this line it means the new `UserValue`,
        // so the reference below goes to the value and not to the `UserData`. The checks for null
        // skip the rest when a step made nothing.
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
    // Starting from a deep copy, the two trees differ only by what `ChangeObjects` does.
    master->Copy(copy, Object::kCopyDeep);
    std::unique_ptr<Object> const modified(copy);
    ChangeObjects(*modified, generator.GetRandom());

    orvane60::ORVANEDelta* delta = nullptr;
    EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, nullptr)), "");
    std::string const textOfDelta = WriteText(*delta);
    delete delta;
    delta = static_cast<orvane60::ORVANEDelta*>(LoadText(textOfDelta).release());
    delta->Apply(master.get(), nullptr);
    // Ids are hidden because those of new objects come from the library and needn't be the same
    // after the delta is applied.
    EXPECT_EQ(CanonicalForm::Of(*LoadText(WriteText(*master)), CanonicalForm::kHideIds),
              CanonicalForm::Of(*LoadText(WriteText(*modified)), CanonicalForm::kHideIds))
        << text << "---- B\n"
        << WriteText(*modified) << "---- delta\n"
        << textOfDelta;
  });
}

/// All elements that no operation deletes or replaces, neither alone nor with an owner.
std::set<Object*> GetLasting(Object& document, std::string const& operations) {
  std::set<Object*> gone, lasting;
  // Captures the id without its "#": `<Delete targetRefs='#x'/>` gives "x". It expects the
  // attribute right behind the name, in single quotes and with one reference, since the capture
  // runs up to the closing quote.
  std::regex const removal("<(?:Delete targetRefs|Replace targetRef)='#([^']*)'");
  for (std::sregex_iterator found(operations.begin(), operations.end(), removal), end; found != end;
       ++found) {
    // Should an id lead to nothing, the null in `gone` does no harm: the walk below stops at a
    // null owner before it looks there.
    gone.insert(document.ResolveId((*found)[1].str().c_str()));
  }
  ForEachInTree(&document, [&](Object* element) {
    // Climbs until it meets a removed element or runs out of owners. If "x" is deleted and holds
    // "y", the walk from "y" stops at "x", so "y" isn't lasting; an element that gets to null is.
    Object* owner = element;
    while (owner && !gone.contains(owner)) owner = owner->GetOwner();
    // Left out even if no operation touches them, because a merge replaces values with the same
    // title, which the pattern above doesn't see.
    bool const isMerged = element->Is(orvane60::orvaneClassUserValue);  // by "modifyUserData"
    if (!owner && !isMerged) lasting.insert(element);
  });
  return lasting;
}

TEST(RandomDeltaTest, LeavesDocumentsWholeWhateverADeltaSays) {
  ForEachSeed([](Generator& generator) {
    std::string text;
    generator.MakeDocument()->Write(text);
    std::unique_ptr<Object> const document = LoadText(text);
    std::string const operations = generator.MakeOperations();
    SCOPED_TRACE(text + "---- delta\n" + operations);
    Object* delta = nullptr;  // the load may report ids that occur twice
    LoadDocument(
        ("<ORVANEDelta xmlns=\"" ORVANE_SCHEMAS "ORVANESchema\">" + operations + "</ORVANEDelta>").c_str(),
        Configuration(), delta);
    ASSERT_TRUE(delta);
    // Has to come before `Apply`, while the ids still lead to the elements that the operations
    // mean.
    std::set<Object*> lasting = GetLasting(*document, operations);
    // The result is ignored on purpose: random operations may well fail, and the test asks only
    // what state they leave behind.
    static_cast<orvane60::ORVANEDelta*>(delta)->Apply(document.get(), nullptr);
    EXPECT_TRUE(LoadText(WriteText(*document)));
    // Compares addresses without following them, so an element that was wrongly deleted is just
    // never erased. What remains in the set was lost from the tree.
    ForEachInTree(document.get(), [&](Object* element) { lasting.erase(element); });
    EXPECT_TRUE(lasting.empty());
  });
}

}  // namespace
}  // namespace orvane_api
