/*
 * Plays scripted sequences of loading, changing and saving documents that refer to each other, and
 * checks which files exist afterwards, what they are called and where their references point. A
 * Worker turns lines of text into files, carries out steps on the documents it keeps by name, and
 * lists the folder in the same line format, so that both states can be compared as strings. Each
 * successful save is also read back and compared with the document in memory. Steps build on what
 * earlier ones left, while each case starts with a new Worker.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "orvane/core/testing/file_size_limit.h"
#include "orvane/documents/testing/document_test.h"

namespace orvane_api {
namespace {

/// Steps of a user, and the files before and after them.
struct Case {
  // Shown as the trace of a failure. Many of these texts continue the one above ("also above",
  // "until it is saved again"), so a case that is moved or inserted can change what its successors
  // say.
  char const* what;
  /// Each line names a file, its document and the files to which the document refers.
  std::vector<std::string> before;
  // One verb that Do knows and up to two words, split at white space, so neither paths nor names
  // can contain blanks. The order matters, since a step works on the documents in memory and the
  // files as the steps before it left them.
  std::vector<std::string> steps;
  // Has to be in the order in which List sorts, which is by character code: capitals come before
  // small letters and a dot before an underscore, so "lib.xml lib" stands before "lib_0.orvane
  // lib++". The comparison is exact, so a file that is left over and not named here fails the
  // case.
  std::vector<std::string> after;
};

/// Performs the steps of a user. "a/lib" is the document "lib" that references lead to from the document "a".
class Worker : public DocumentTest {
 public:
  // Needed only because the base class leaves it abstract. It lets the tests below create a Worker
  // as a plain local object, a new one for each case, instead of running as its fixture.
  void TestBody() override {}

  // Creates a file from a line such as "a.xml a lib.xml". It puts the text together itself and
  // saves no document, so a target may name a file that doesn't exist yet, and the order of the
  // lines in a case doesn't matter.
  void Write(std::string const& line) {
    std::istringstream words(line);
    std::string file, name, target;
    words >> file >> name;
    // The first target goes to id5 and the second to id6; words after that are ignored.
    std::vector<std::pair<std::string, std::string>> instances = {{"id5", ""}, {"id6", ""}};
    for (auto& instance : instances) {
      // When the words run out, the extraction fails and the instance keeps its empty reference.
      // "a.xml a lib.xml" thus gives id5 the value "lib.xml#ORVANE(ORVANE-doc/id100)" and leaves
      // id6 empty, which List skips again.
      if (words >> target) instance.second = target + "#ORVANE(ORVANE-doc/id100)";
    }
    std::string text = MakeDocument(instances);
    // The 12 is the length of name="id100", quotes included, and has to change together with that
    // text. If MakeDocument didn't write the attribute in just this form, find would return npos
    // and replace would throw std::out_of_range.
    text.replace(text.find("name=\"id100\""), 12, "name=\"" + name + "\"");
    // Lines such as "lib/b.xml b" name folders that nothing has created yet. Folders that exist
    // already are no error.
    std::filesystem::create_directories(std::filesystem::path(folder / file).parent_path());
    folder.Write(file, text);
  }

  // Carries out one step. The first word after the verb is mostly a key of documents_ or a path
  // for Find; for remove, rewrite and protect it is a file. A failed ASSERT or FAIL leaves only
  // this function, so the caller goes on with the next step, whereas an exception from Find ends
  // the whole test.
  void Do(std::string const& step) {
    std::istringstream words(step);
    std::string verb, first, second;
    words >> verb >> first >> second;
    if (verb == "load") {
      // The key is what later steps call the document; it doesn't have to equal the name inside
      // the file. After a slash, however, Find goes by the names inside the documents.
      documents_[first] = Load(folder / second);
    } else if (verb == "make") {
      // The document comes from text, not from a file in the folder, so its first save has to
      // choose files for it and for what it refers to. Both instances start empty, for "refer" to
      // fill.
      documents_[first] = Load(MakeDocument({{"id5", ""}, {"id6", ""}}));
      // Without this the document would keep the name id100, and neither Find nor the lists could
      // tell it from others that were made.
      SetName(documents_[first], first);
    } else if (verb == "refer") {
      Reference const target(Handle(Find(second)->ResolveId("id100")));
      // Fills id5 first and id6 after that: "refer a b" followed by "refer a c" leads from id5 to
      // b and from id6 to c. One more "refer a" would replace the target of id6.
      char const* const instance = GetTarget(Find(first), "id5") ? "id6" : "id5";
      Find(first)->ResolveId(instance)->SetAttributeValue("instanceTypeRef", target);
    } else if (verb == "change") {
      // The number of plus signs tells how often a document was changed, so a list shows which
      // state a file holds: "lib.xml lib+" beside "lib.orvane lib++" means that only the second
      // file got the latest change. The sign goes to the end because Find compares the beginning
      // of names.
      SetName(Find(first), GetName(Find(first)) + "+");
    } else if (verb == "save") {
      // Steps such as "save a copy/a.xml" name folders that may not exist yet, or that a "remove"
      // has taken away.
      std::filesystem::create_directories(std::filesystem::path(folder / second).parent_path());
      // An ASSERT, since there is nothing sensible to read back after a failed save. The step is
      // added to the message because the trace names only the case.
      ASSERT_TRUE(Find(first)->Save((folder / second).c_str(), &options).Ok()) << step;
      // Reads the result from the disk and follows its references, so a reference that leads to an
      // outdated or foreign file is noticed at the save that wrote it, even if a later save would
      // cover it up. Describe leaves out file names; those are checked by List at the end.
      Object* const read = Load(folder / second);
      EXPECT_EQ(Describe(read), Describe(Find(first))) << step;
      // What was read back isn't kept in documents_, so nothing else would release it. A failed
      // EXPECT above doesn't return, so this line is reached in that case, too.
      Delete(read);
    } else if (verb == "close") {
      // The key stays in the map with a null pointer, so that no deleted document can be found
      // under it. Find would return that null, so a "load" or "make" has to fill the key again
      // before another step uses it, as the cases that "make a" twice do.
      Delete(std::exchange(documents_[first], nullptr));
    } else if (verb == "fail") {  // to save
      // The limit is a local object of this branch, so it has to be created before the save and
      // ends with the step. Later steps and the final list are then free of it.
      FileSizeLimit const limit(1);
      // Here an error is the expected result: an empty text would mean that the save went through.
      // What the failed attempt left in the folder is judged by the list of the case.
      EXPECT_NE(Save(Find(first), folder / second), "");
    } else if (verb == "remove") {
      // Takes a single file as well as a whole folder, and doesn't mind if there is nothing to
      // remove. Open documents stay in memory, so a following save has to cope with files that
      // have vanished.
      std::filesystem::remove_all(folder / first);
    } else if (verb == "rewrite") {  // by another program
      // Goes past the open documents, which still hold what they loaded before. As only two words
      // are passed on, the new file refers to nothing: "rewrite lib.xml theirs" leaves "lib.xml
      // theirs".
      Write(first + " " + second);
    } else if (verb == "protect") {
      Protect(first);
    } else {
      // A mistyped verb would otherwise do nothing, and the case might pass without the step.
      FAIL() << step;
    }
  }

  // Describes the files in the format that Write takes. It searches their plain text and loads no
  // document, so it shows the references as they were written, relative paths included, and not
  // what the loader makes of them.
  std::vector<std::string> List() {
    std::vector<std::string> lines;
    for (auto const& entry : std::filesystem::recursive_directory_iterator(folder / "")) {
      // Folders are passed over, so an empty one that remains after a step doesn't show up in the
      // list.
      if (!entry.is_regular_file()) continue;
      std::string const file = entry.path().lexically_relative(folder / "").string();
      std::string const text = folder.Read(file);
      // Takes the first name attribute in the text, which has to be that of id100 for the list to
      // show what SetName and Write have set. The blank in front keeps longer attributes that end
      // in "name" from matching.
      std::string line = file + " " + GetValue(text, text.find(" name="));
      // The search goes on one character behind the last match, otherwise it would find the same
      // attribute forever. References are listed in the order in which they stand in the text.
      for (std::size_t at = 0; (at = text.find(" instanceTypeRef=", at + 1)) != text.npos;) {
        std::string const target = GetValue(text, at);
        // Keeps the file and drops the part that points into it:
        // "../lib.xml#ORVANE(ORVANE-doc/id100)" becomes "../lib.xml". An instance without a target
        // has an empty value and adds nothing.
        if (!target.empty()) line += " " + target.substr(0, target.find('#'));
      }
      lines.push_back(line);
    }
    // The order in which a directory iterator visits entries is unspecified, so without sorting
    // the comparison would depend on the file system.
    std::sort(lines.begin(), lines.end());
    return lines;
  }

 private:
  static std::string GetValue(std::string const& text, std::size_t attribute) {
    // Expects the position of an attribute and returns what stands between the next two quotes.
    // For the text ' name="lib"' and position 0, the value starts at 7, the closing quote is at
    // 10, and 3 characters are returned.
    std::size_t const start = text.find('"', attribute) + 1;
    return text.substr(start, text.find('"', start) - start);
  }
  // Reads the name from id100, the object to which references point, and so the counterpart of
  // SetName.
  static std::string GetName(Object* document) {
    String name;
    document->ResolveId("id100")->GetAttributeValue("name", name);
    return ToUtf8(name.View());
  }
  static void SetName(Object* document, std::string const& name) {
    document->ResolveId("id100")->SetAttributeValue("name", String(name.c_str()));
  }
  /// The document, and all others that references lead to from there.
  static std::vector<Object*> Reach(Object* document) {
    std::vector<Object*> reached = {document};
    // Goes breadth first by index, because the vector grows during the loop and push_back may
    // invalidate iterators. The document itself stays at position 0, and the rest follow in the
    // order of id5 before id6, on which both Find and Describe rely.
    for (std::size_t i = 0; i < reached.size(); ++i) {
      for (char const* instance : {"id5", "id6"}) {
        Object* const target = GetTarget(reached[i], instance);
        // A target is an object inside a document, so the roots are compared. Skipping those
        // already reached is what ends the loop when documents refer to each other: with a and b
        // in a circle, a adds b, b finds a in the list, and the result is a, b.
        if (target && std::ranges::count(reached, target->GetRoot()) == 0)
          reached.push_back(target->GetRoot());
      }
    }
    return reached;
  }
  // Accepts a key such as "a" or a path such as "a/lib". The part before the slash is looked up in
  // documents_, and an unknown key throws std::out_of_range. The part after it may lie several
  // references away: "all/part" also finds a part to which only top refers.
  Object* Find(std::string const& path) {
    std::size_t const slash = path.find('/');
    Object* const document = documents_.at(path.substr(0, slash));
    if (slash == path.npos) return document;
    for (Object* reached : Reach(document)) {
      // Compares only the beginning, so "a/lib" still finds the document after "change" has made
      // it "lib+" or "lib++". The first match in the order of Reach wins, starting with the
      // document itself, so no name in a case should begin with another one that is looked up
      // there.
      if (GetName(reached).starts_with(path.substr(slash + 1))) return reached;
    }
    throw std::out_of_range(path);
  }
  // Turns a document and all it reaches into text that doesn't depend on addresses or file names.
  // If a refers to b and c, and b refers to c, the result has the lines "a 1 2", "b 2" and "c".
  static std::string Describe(Object* document) {
    std::vector<Object*> const reached = Reach(document);
    std::string text;
    for (Object* each : reached) {
      text += GetName(each);
      for (char const* instance : {"id5", "id6"}) {
        // Targets are written as positions in the list, so sharing counts as well as names: if c
        // had been split into two files, the example would read "a 1 2", "b 3", "c", "c". The
        // search can't miss, since Reach has followed these same references.
        Object* const target = GetTarget(each, instance);
        if (target)
          text += " " + std::to_string(std::ranges::find(reached, target->GetRoot()) - reached.begin());
      }
      text += "\n";
    }
    return text;
  }

  /// Root can write to protected files, so a test that runs as root goes on as another user.
  void Protect(std::string const& file) {
    // Takes away the right to write for everybody, the owner included. Only the file is protected,
    // so new files can still be created beside it.
    chmod((folder / file).c_str(), 0444);
    // For an ordinary user the mode is enough. This also ends a second "protect" of a Worker that
    // has already given up root, which could no longer change owners.
    if (geteuid() != 0) return;
    constexpr uid_t kNobody = 65534;
    // Has to happen before the switch below, as changing owners takes the rights of root. Without
    // it the other user could neither create files in these folders nor write the files that
    // aren't protected.
    for (auto const& entry : std::filesystem::recursive_directory_iterator(folder / "")) {
      ASSERT_EQ(chown(entry.path().c_str(), kNobody, kNobody), 0);
    }
    ASSERT_EQ(chown((folder / "").c_str(), kNobody, kNobody), 0);
    // Changes only the effective user and leaves the real one as root, which is what allows the
    // destructor to return. The setting holds for the whole process, not just for this Worker.
    ASSERT_EQ(seteuid(kNobody), 0);
    isNobody_ = true;
  }

 public:
  // Goes back to root before the base class is destroyed and before the next case creates its
  // Worker. Otherwise all later tests in the process would run as the other user.
  ~Worker() override {
    if (isNobody_ && seteuid(0) != 0) ADD_FAILURE();
  }

 private:
  // The documents that steps call by key. A null pointer marks one that was closed. Documents
  // reached through references aren't entered here; Find looks them up anew each time.
  std::map<std::string, Object*> documents_;
  // Set only once the switch of users has succeeded, so the destructor doesn't try to become root
  // in a process that never was.
  bool isNobody_ = false;
};

// The expected names follow a pattern. A neighbour that needs a new file gets it beside the
// document that refers to it, under the stem of its former file: lib.xml leads to lib.orvane, and
// to lib_0.orvane if that name is taken. One that was made in memory is called after the referring
// file and instance, so b under id5 of a.xml goes to a_id5.orvane. Files that a step names keep
// the extension given there.
std::vector<Case> const kCases = {
    // --- In place ---
    {"a neighbour goes to its own file",
     {"a.xml a b.xml", "b.xml b"},
     {"load a a.xml", "change a/b", "save a a.xml"},
     {"a.xml a b.xml", "b.xml b+"}},
    {"in whatever folder that lies",
     {"a.xml a lib/b.xml", "lib/b.xml b ../../c.orvane", "c.orvane unused"},
     {"load a a.xml", "change a/b", "save a a.xml"},
     {"a.xml a lib/b.xml", "c.orvane unused", "lib/b.xml b+ ../../c.orvane"}},
    {"also above",
     {"sub/a.xml a ../b.orvane", "b.orvane b"},
     {"load a sub/a.xml", "change a/b", "save a sub/a.xml"},
     {"b.orvane b+", "sub/a.xml a ../b.orvane"}},
    {"also without an extension",
     {"a.xml a b", "b b"},
     {"load a a.xml", "change a/b", "save a a.xml"},
     {"a.xml a b", "b b+"}},
    {"two that refer to each other stay two",
     {"a.xml a b.xml", "b.xml b a.xml"},
     {"load a a.xml", "change a", "change a/b", "save a a.xml", "save a/b b.xml", "change a",
      "save a/b b.xml", "save a a.xml"},
     {"a.xml a++ b.xml", "b.xml b+ a.xml"}},
    {"what is far away is found behind what hasn't changed",
     {"a.xml a b.xml", "b.xml b c.xml", "c.xml c"},
     {"load a a.xml", "change a/c", "save a a.xml"},
     {"a.xml a b.xml", "b.xml b c.xml", "c.xml c+"}},

    // --- In a new place ---
    {"a variant leaves the original alone, and finds its files again",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "change a", "change a/lib", "save a variant.xml", "change a/lib", "save a variant.xml"},
     {"a.xml a lib.xml", "lib.orvane lib++", "lib.xml lib", "variant.xml a+ lib.orvane"}},
    {"whatever its neighbour's file is called",
     {"a.orvane a lib.orvane", "lib.orvane lib"},
     {"load a a.orvane", "change a/lib", "save a variant.orvane", "change a/lib", "save a variant.orvane"},
     {"a.orvane a lib.orvane", "lib.orvane lib", "lib_0.orvane lib++", "variant.orvane a lib_0.orvane"}},
    {"afterwards the original takes the changes, and the variant stays",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "change a/lib", "save a variant.xml", "change a/lib", "save a a.xml"},
     {"a.xml a lib.xml", "lib.orvane lib+", "lib.xml lib++", "variant.xml a lib.orvane"}},
    {"until it is saved again",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "change a/lib", "save a variant.xml", "save a a.xml", "change a/lib",
      "save a variant.xml"},
     {"a.xml a lib.xml", "lib.orvane lib++", "lib.xml lib+", "variant.xml a lib.orvane"}},
    {"whatever else was saved in between",
     {"a.xml a b.xml", "b.xml b a.xml"},
     {"load a a.xml", "change a", "save a variant.xml", "save a a.xml", "save a/b backup/b.xml",
      "save a/b b.xml", "change a/b", "save a variant.xml"},
     {"a.xml a+ b.xml", "b.orvane b+ variant.xml", "b.xml b a.xml", "backup/a.orvane a+ b.xml",
      "backup/b.xml b a.orvane", "variant.xml a+ b.orvane"}},
    {"what hasn't changed is shared",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "change a", "save a copy/a.xml"},
     {"a.xml a lib.xml", "copy/a.xml a+ ../lib.xml", "lib.xml lib"}},
    {"what leads to something new is new, too",
     {"a.xml a b.xml", "b.xml b c.xml", "c.xml c"},
     {"load a a.xml", "change a/c", "save a copy/a.xml"},
     {"a.xml a b.xml", "b.xml b c.xml", "c.xml c", "copy/a.xml a b.orvane", "copy/b.orvane b c.orvane",
      "copy/c.orvane c+"}},
    {"but only once in each folder",
     {"a.xml a b.xml c.xml", "b.xml b c.xml", "c.xml c"},
     {"load a a.xml", "change a/c", "save a/b copy/b.xml", "save a copy/a.xml"},
     {"a.xml a b.xml c.xml", "b.xml b c.xml", "c.xml c", "copy/a.xml a b.xml c.orvane",
      "copy/b.xml b c.orvane", "copy/c.orvane c+"}},
    {"unless somebody else has changed it there",
     {"a.xml a b.xml c.xml", "b.xml b c.xml", "c.xml c"},
     {"load a a.xml", "change a/c", "save a/b copy/b.xml", "rewrite copy/c.orvane theirs",
      "save a copy/a.xml"},
     {"a.xml a b.xml c.xml", "b.xml b c.xml", "c.xml c", "copy/a.xml a b.orvane c_0.orvane",
      "copy/b.orvane b c_0.orvane", "copy/b.xml b c.orvane", "copy/c.orvane theirs", "copy/c_0.orvane c+"}},
    {"nothing depends on a copy that is removed",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "change a/lib", "save a copy/a.xml", "save a a.xml", "remove copy"},
     {"a.xml a lib.xml", "lib.xml lib+"}},
    {"nor does anything that was made in memory",
     {},
     {"make a", "make b", "refer a b", "save a copy/a.xml", "save a a.xml", "remove copy", "change b",
      "save a a.xml"},
     {"a.xml a a_id5.orvane", "a_id5.orvane b+"}},
    {"also when it has come to what was loaded",
     {"a.xml a"},
     {"load a a.xml", "make b", "refer a b", "save a copy/a.xml", "save a a.xml", "remove copy"},
     {"a.xml a a_id5.orvane", "a_id5.orvane b"}},
    {"which finds its files again, too",
     {},
     {"make a", "make b", "refer a b", "save a one.xml", "change b", "save a two.xml", "change b",
      "save a one.xml"},
     {"one.xml a one_id5.orvane", "one_id5.orvane b++", "one_id5_0.orvane b+", "two.xml a one_id5_0.orvane"}},
    {"but what another document has placed is shared",
     {},
     {"make a", "make b", "make lib", "refer a lib", "refer b lib", "save a one/a.xml", "save b two/b.xml"},
     {"one/a.xml a a_id5.orvane", "one/a_id5.orvane lib", "two/b.xml b ../one/a_id5.orvane"}},

    // --- In the place of another document ---
    {"an export takes the files of the former one",
     {},
     {"make a", "make b", "make c", "refer a b", "refer b c", "refer c a", "save a out/a.xml", "close a",
      "close b", "close c", "make a", "make d", "make e", "refer a d", "refer d e", "refer e a",
      "save a out/a.xml"},
     {"out/a.xml a a_id5.orvane", "out/a_id5.orvane d a_id5_id5.orvane", "out/a_id5_id5.orvane e a.xml"}},
    {"also when the documents were saved elsewhere first",
     {},
     {"make a", "make b", "refer a b", "save a own/a.xml", "save a out/a.xml", "close a", "close b", "make a",
      "make b", "refer a b", "save a own/a.xml", "save a out/a.xml"},
     {"out/a.xml a a_id5.orvane", "out/a_id5.orvane b", "own/a.xml a a_id5.orvane", "own/a_id5.orvane b"}},
    {"but none in which a document still lies",
     {},
     {"make a", "make b", "refer a b", "save a a.xml", "make c", "make d", "refer c d", "save c a.xml"},
     {"a.xml c a_id5_0.orvane", "a_id5.orvane b", "a_id5_0.orvane d"}},
    {"nor any that the former one doesn't name",
     {"a.xml a", "a_id5.orvane other"},
     {"make a", "make b", "refer a b", "save a a.xml"},
     {"a.xml a a_id5_0.orvane", "a_id5.orvane other", "a_id5_0.orvane b"}},
    {"nor any that a variant has left, since another may share it",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "change a/lib", "save a one.xml", "close a", "load a one.xml", "save a two.xml",
      "close a", "load a a.xml", "change a/lib", "change a/lib", "save a one.xml"},
     {"a.xml a lib.xml", "lib.orvane lib+", "lib.xml lib", "lib_0.orvane lib++", "one.xml a lib_0.orvane",
      "two.xml a lib.orvane"}},

    // --- Neighbours that a caller saves ---
    {"a backup of all that is open can go again",
     {"asm/top.xml top ../parts/part.xml", "parts/part.xml part"},
     {"load top asm/top.xml", "change top/part", "save top copy/asm/top.xml",
      "save top/part copy/parts/part.xml", "save top asm/top.xml", "change top", "save top asm/top.xml",
      "remove copy"},
     {"asm/top.xml top+ ../parts/part.xml", "parts/part.xml part+"}},
    {"also when it had no folders",
     {"asm/top.xml top ../parts/part.xml", "parts/part.xml part"},
     {"load top asm/top.xml", "change top/part", "save top copy/top.xml", "save top/part copy/part.xml",
      "save top asm/top.xml", "change top/part", "save top asm/top.xml", "remove copy"},
     {"asm/top.xml top ../parts/part.xml", "parts/part.xml part++"}},
    {"also from a folder further up",
     {"all/top/asm/a.xml a ../parts/b.xml", "all/top/parts/b.xml b"},
     {"load a all/top/asm/a.xml", "save a/b all/parts/b.xml", "save a all/asm/a.xml", "change a/b",
      "save a all/top/asm/a.xml"},
     {"all/asm/a.xml a ../parts/b.xml", "all/parts/b.xml b", "all/top/asm/a.xml a ../parts/b.xml",
      "all/top/parts/b.xml b+"}},
    {"what was saved beside a copy is used, wherever else it was saved later",
     {"a.xml a b.xml", "b.xml b"},
     {"load a a.xml", "save a copy/a.xml", "change a/b", "save a/b copy/b.xml", "save a/b b2.xml",
      "save a copy/a.xml"},
     {"a.xml a b.xml", "b.xml b", "b2.xml b+", "copy/a.xml a b.xml", "copy/b.xml b+"}},
    {"also when the original of a part is gone",
     {"a.xml a b.xml", "b.xml b"},
     {"load a a.xml", "save a/b copy/b.xml", "save a copy/a.xml", "remove b.xml", "save a a.xml",
      "remove copy"},
     {"a.xml a b.orvane", "b.orvane b"}},
    {"also when its documents refer to each other",
     {"a.xml a b.xml", "b.xml b a.xml"},
     {"load a a.xml", "save a/b copy/b.xml", "save a copy/a.xml", "change a", "save a a.xml", "change a/b",
      "save a/b copy/b.xml", "save a copy/a.xml", "save a a.xml", "remove copy"},
     {"a.xml a+ b.xml", "b.xml b+ a.xml"}},
    {"also when each document is saved and backed up by itself",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "save a/lib copy/lib.xml", "save a a.xml", "save a copy/a.xml", "save a a.xml",
      "remove copy"},
     {"a.xml a lib.xml", "lib.xml lib"}},
    {"also when the assembly has got another name",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "save a/lib copy/lib.xml", "save a a_v2.xml", "save a copy/a_v2.xml", "save a a_v2.xml",
      "remove copy"},
     {"a.xml a lib.xml", "a_v2.xml a lib.xml", "lib.xml lib"}},
    {"and is repeated without touching the originals",
     {"a.xml a b.xml", "b.xml b"},
     {"load a a.xml", "save a copy/a.xml", "save a/b copy/b.xml", "change a/b", "save a a.xml", "change a/b",
      "save a copy/a.xml"},
     {"a.xml a b.xml", "b.xml b+", "copy/a.xml a b.xml", "copy/b.xml b++"}},
    {"though a part was handed out in between",
     {"v1/a.xml a b.xml", "v1/b.xml b"},
     {"load a v1/a.xml", "save a/b copy/b.xml", "save a copy/a.xml", "save a/b theirs/b.xml",
      "save a/b v1/b.xml", "save a v1/a.xml", "save a copy/a.xml", "remove theirs"},
     {"copy/a.xml a b.xml", "copy/b.xml b", "v1/a.xml a b.xml", "v1/b.xml b"}},
    {"and a part that has gone back to its library isn't led to the copy",
     {"lib/b.xml b c.xml", "lib/c.xml c", "work/a.xml a ../lib/b.xml ../lib/c.xml"},
     {"load a work/a.xml", "change a/c", "save a/b copy/b.xml", "save a copy/a.xml", "save a/b lib/b.xml",
      "save a copy/a.xml", "remove copy"},
     {"lib/b.xml b c.xml", "lib/c.xml c+", "work/a.xml a ../lib/b.xml ../lib/c.xml"}},
    {"whatever lies outside",
     {"asm/a.xml a ../lib/b.xml", "lib/b.xml b"},
     {"load a asm/a.xml", "save a copy/a.xml", "save a asm/a.xml", "change a/b", "save a copy/a.xml"},
     {"asm/a.xml a ../lib/b.xml", "copy/a.xml a b.orvane", "copy/b.orvane b+", "lib/b.xml b"}},
    {"or where a part went in between",
     {"a.xml a b.xml", "b.xml b"},
     {"load a a.xml", "save a copy/a.xml", "save a/b new/b.xml", "change a/b", "save a/b b.xml",
      "save a copy/a.xml"},
     {"a.xml a b.xml", "b.xml b+", "copy/a.xml a ../b.xml", "new/b.xml b"}},
    {"or what was handed out with another document",
     {"a.xml a lib.xml", "b.xml b", "lib.xml lib"},
     {"load a a.xml", "load b b.xml", "refer b a/lib", "save a copy/a.xml", "change a/lib",
      "save b theirs/b.xml", "change a/lib", "save a copy/a.xml"},
     {"a.xml a lib.xml", "b.xml b", "copy/a.xml a lib.orvane", "copy/lib.orvane lib++", "lib.xml lib",
      "theirs/b.xml b lib.orvane", "theirs/lib.orvane lib+"}},
    {"or which name it has got there",
     {"a.xml a b.xml", "b.xml b"},
     {"load a a.xml", "save a copy/a.xml", "save a/b b2.xml", "save a copy/a.xml"},
     {"a.xml a b.xml", "b.xml b", "b2.xml b", "copy/a.xml a ../b2.xml"}},
    {"and a variant of the copy goes with that",
     {"a.xml a b.xml", "b.xml b"},
     {"load a a.xml", "save a copy/a.xml", "save a/b copy/b.xml", "save a copy/variant.xml"},
     {"a.xml a b.xml", "b.xml b", "copy/a.xml a ../b.xml", "copy/b.xml b", "copy/variant.xml a b.xml"}},
    {"nor does a variant need it",
     {"a.xml a b.xml", "b.xml b"},
     {"load a a.xml", "change a/b", "save a/b copy/b.xml", "save a copy/a.xml", "save a variant.xml",
      "remove copy"},
     {"a.xml a b.xml", "b.orvane b+", "b.xml b", "variant.xml a b.orvane"}},
    {"not even when it was saved before all was copied",
     {"a.xml a b.xml", "b.xml b"},
     {"load a a.xml", "change a/b", "save a/b copy/b.xml", "save a variant.xml", "save a copy/a.xml",
      "save a variant.xml", "remove copy"},
     {"a.xml a b.xml", "b.orvane b+", "b.xml b", "variant.xml a b.orvane"}},
    {"and the original doesn't take its file, when both were saved before all was copied",
     {"a.xml a b.xml", "b.xml b"},
     {"load a a.xml", "change a/b", "save a variant.xml", "save a/b copy/b.xml", "save a a.xml",
      "save a copy/a.xml", "save a a.xml", "remove copy"},
     {"a.xml a b.xml", "b.orvane b+", "b.xml b+", "variant.xml a b.orvane"}},
    {"nor does a new version go back to what it never had",
     {"v1/a.xml a ../lib/b.xml", "lib/b.xml b"},
     {"load a v1/a.xml", "save a/b copy/b.xml", "save a v2/a.xml", "save a copy/a.xml", "change a/b",
      "save a v2/a.xml", "remove copy"},
     {"lib/b.xml b", "v1/a.xml a ../lib/b.xml", "v2/a.xml a b.orvane", "v2/b.orvane b+"}},
    {"and leaves the part to the original, once that was saved again",
     {"a.xml a old/b.xml", "old/b.xml b"},
     {"load a a.xml", "save a copy/a.xml", "save a/b new/b.xml", "save a a.xml", "save a variant.xml",
      "save a a.xml", "change a/b", "save a variant.xml", "remove copy"},
     {"a.xml a new/b.xml", "b.orvane b+", "new/b.xml b", "old/b.xml b", "variant.xml a b.orvane"}},
    {"nor another document that refers to the same",
     {"a.xml a lib.xml", "b.xml b", "lib.xml lib"},
     {"load a a.xml", "load b b.xml", "refer b a/lib", "save b b.xml", "save a copy/a.xml",
      "save a/lib copy/lib.xml", "save a a.xml", "change b", "save b b.xml", "remove copy"},
     {"a.xml a lib.xml", "b.xml b+ lib.xml", "lib.xml lib"}},
    {"and repeating a save changes nothing",
     {"a.xml a b.xml", "b.xml b c.xml", "c.xml c"},
     {"load a a.xml", "save a/c copy/c.xml", "save a/c c.xml", "save a copy/a.xml", "save a copy/a.xml"},
     {"a.xml a b.xml", "b.xml b c.xml", "c.xml c", "copy/a.xml a ../b.xml", "copy/c.xml c"}},
    {"a new version leaves the old one alone, and backups leave both",
     {"v1/a.xml a b.xml", "v1/b.xml b"},
     {"load a v1/a.xml", "save a v2/a.xml", "change a/b", "save a v2/a.xml", "save a/b v2/b.xml",
      "change a/b", "save a copy/a.xml", "save a/b copy/b.xml", "save a v2/a.xml", "remove copy"},
     {"v1/a.xml a b.xml", "v1/b.xml b", "v2/a.xml a b.xml", "v2/b.orvane b+", "v2/b.xml b++"}},
    {"also when a backup lies below the new version",
     {"v1/a.xml a b.xml", "v1/b.xml b"},
     {"load a v1/a.xml", "save a/b v2/b.xml", "save a v2/a.xml", "save a/b v2/copy/b.xml",
      "save a v2/copy/a.xml", "remove v1"},
     {"v2/a.xml a b.xml", "v2/b.xml b", "v2/copy/a.xml a b.xml", "v2/copy/b.xml b"}},
    {"also when it is called like that",
     {"v1/a.xml a b.xml", "v1/b.xml b"},
     {"load a v1/a.xml", "save a/b v2/b.xml", "save a v2/a.xml", "save a/b v2/v2/b.xml", "save a v2/v2/a.xml",
      "change a/b", "save a v2/a.xml"},
     {"v1/a.xml a b.xml", "v1/b.xml b", "v2/a.xml a b.xml", "v2/b.xml b+", "v2/v2/a.xml a b.xml",
      "v2/v2/b.xml b"}},
    {"also when a folder above got one by mistake",
     {"all/v1/a.xml a b.xml", "all/v1/b.xml b"},
     {"load a all/v1/a.xml", "save a/b copy/all/b.xml", "save a copy/all/a.xml", "save a/b copy/all/v1/b.xml",
      "save a copy/all/v1/a.xml"},
     {"all/v1/a.xml a b.xml", "all/v1/b.xml b", "copy/all/a.xml a b.xml", "copy/all/b.xml b",
      "copy/all/v1/a.xml a b.xml", "copy/all/v1/b.xml b"}},
    {"also when a backup was removed, and is made again",
     {"v1/a.xml a b.xml c.xml", "v1/b.xml b c.xml", "v1/c.xml c"},
     {"load a v1/a.xml", "save a/c copy/c.xml", "save a/b copy/b.xml", "remove copy", "save a/b v2/b.xml",
      "save a/b copy/b.xml", "save a v2/a.xml", "save a/c v2/c.xml", "save a/b v2/b.xml", "save a v2/a.xml",
      "remove copy"},
     {"v1/a.xml a b.xml c.xml", "v1/b.xml b c.xml", "v1/c.xml c", "v2/a.xml a b.xml c.xml",
      "v2/b.xml b c.xml", "v2/c.xml c"}},
    {"also when one copy lies above, and another in a folder that is called alike",
     {"all/v1/a.xml a b.xml", "all/v1/b.xml b"},
     {"load a all/v1/a.xml", "save a/b copy/v1/b.xml", "save a copy/v1/a.xml", "save a/b all/b.xml",
      "save a all/a.xml", "change a/b", "save a all/v1/a.xml", "remove copy"},
     {"all/a.xml a b.xml", "all/b.xml b", "all/v1/a.xml a b.xml", "all/v1/b.xml b+"}},
    {"who goes back to a copy finds its own files there",
     {"v1/a.xml a b.xml", "v1/b.xml b"},
     {"load a v1/a.xml", "save a/b v2/b.xml", "save a v2/a.xml", "save a v1/a.xml", "save a/b v2/b.xml",
      "save a v2/a.xml", "change a/b", "save a v2/a.xml"},
     {"v1/a.xml a b.xml", "v1/b.xml b", "v2/a.xml a b.xml", "v2/b.xml b+"}},
    {"a copy among the parts takes none of them",
     {"asm/a.xml a ../parts/b.xml", "parts/b.xml b"},
     {"load a asm/a.xml", "save a parts/a.xml", "save a a.xml", "change a/b", "save a asm/a.xml"},
     {"a.xml a parts/b.xml", "asm/a.xml a ../parts/b.xml", "parts/a.xml a b.xml", "parts/b.xml b+"}},
    {"a part goes by its new name",
     {"top.xml top part.xml", "part.xml part"},
     {"load top top.xml", "change top/part", "save top/part part_v2.xml", "save top top.xml"},
     {"part.xml part", "part_v2.xml part+", "top.xml top part_v2.xml"}},
    {"and back to the former one",
     {"top.xml top part.xml", "part.xml part"},
     {"load top top.xml", "save top/part part_v2.xml", "save top top.xml", "change top/part",
      "save top/part part.xml", "save top top.xml"},
     {"part.xml part+", "part_v2.xml part", "top.xml top part.xml"}},
    {"and wherever it goes next",
     {"top.xml top part.xml", "part.xml part"},
     {"load top top.xml", "save top/part part_v2.xml", "save top/part part.xml", "save top top.xml",
      "change top/part", "save top/part part_v2.xml", "save top top.xml"},
     {"part.xml part", "part_v2.xml part+", "top.xml top part_v2.xml"}},
    {"also when the assembly is new, and found it in a backup",
     {},
     {"make top", "make part", "refer top part", "save part part.xml", "save part copy/part.xml",
      "save top copy/top.xml", "save top top.xml", "save part part.xml", "save top top.xml", "remove copy"},
     {"part.xml part", "top.xml top part.xml"}},
    {"also for those that haven't changed",
     {"all.xml all top.xml", "part.xml part", "top.xml top part.xml"},
     {"load all all.xml", "change all/part", "save all/part part_v2.xml", "save all all.xml"},
     {"all.xml all top.xml", "part.xml part", "part_v2.xml part+", "top.xml top part_v2.xml"}},
    {"and though all was backed up since",
     {"top.xml top part.xml", "part.xml part"},
     {"load top top.xml", "change top/part", "save top/part part_v2.xml", "save top copy/top.xml",
      "save top/part copy/part_v2.xml", "save top top.xml", "remove copy"},
     {"part.xml part", "part_v2.xml part+", "top.xml top part_v2.xml"}},
    {"and though another has taken up the assembly since",
     {"all.xml all", "part.xml part", "top.xml top part.xml"},
     {"load all all.xml", "load top top.xml", "change top/part", "save top/part part_v2.xml", "change all",
      "save all all.xml", "refer all top", "save all all.xml"},
     {"all.xml all+ top.xml", "part.xml part", "part_v2.xml part+", "top.xml top part_v2.xml"}},
    {"and though the assembly was handed out before",
     {"top.xml top part.xml", "part.xml part"},
     {"load top top.xml", "save top theirs/top.xml", "change top/part", "save top/part new/part.xml",
      "save top top.xml"},
     {"new/part.xml part+", "part.xml part", "theirs/top.xml top ../part.xml", "top.xml top new/part.xml"}},
    {"and keeps the files that it refers to there",
     {"a.xml a b.xml", "b.xml b c.xml", "c.xml c"},
     {"load a a.xml", "change a/c", "save a/b new/b.xml", "change a/c", "save a a.xml"},
     {"a.xml a new/b.xml", "b.xml b c.xml", "c.xml c", "new/b.xml b c.orvane", "new/c.orvane c++"}},
    {"unless others refer to the former ones: then it does so, too, and goes on with that",
     {"a.xml a b.xml c.xml", "b.xml b c.xml", "c.xml c"},
     {"load a a.xml", "change a/c", "save a/b new/b.xml", "save a a.xml", "change a/c", "save a/b new/b.xml"},
     {"a.xml a new/b.xml c.xml", "b.xml b c.xml", "c.xml c++", "new/b.xml b ../c.xml", "new/c.orvane c+"}},
    {"also when nothing is left of the original",
     {"top.xml top part.xml", "part.xml part"},
     {"load top top.xml", "save top/part new/part.xml", "remove part.xml", "save top top.xml"},
     {"new/part.xml part", "top.xml top new/part.xml"}},

    // --- Files that were changed, removed or protected ---
    {"who comes second writes a new file",
     {"a.xml a lib.xml", "b.xml b lib.xml", "lib.xml lib"},
     {"load a a.xml", "load b b.xml", "change a/lib", "save a a.xml", "change b/lib", "change b/lib",
      "save b b.xml", "change b/lib", "save b b.xml"},
     {"a.xml a lib.xml", "b.xml b lib.orvane", "lib.orvane lib+++", "lib.xml lib+"}},
    {"also after another program",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "rewrite lib.xml theirs", "change a/lib", "save a a.xml", "change a/lib",
      "save a a.xml"},
     {"a.xml a lib.orvane", "lib.orvane lib++", "lib.xml theirs"}},
    {"what was removed comes back beside the document",
     {"a.xml a lib/lib.xml", "lib/lib.xml lib"},
     {"load a a.xml", "remove lib", "save a a.xml"},
     {"a.xml a lib.orvane", "lib.orvane lib"}},
    {"so does what another document has replaced",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "make b", "save b lib.xml", "save a a.xml"},
     {"a.xml a lib.orvane", "lib.orvane lib", "lib.xml b"}},
    {"what can't be written gets a new file",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "protect lib.xml", "change a/lib", "save a a.xml", "change a/lib", "save a a.xml"},
     {"a.xml a lib.orvane", "lib.orvane lib++", "lib.xml lib"}},
    {"or nothing changes",
     {"a.xml a lib.xml", "lib.xml lib"},
     {"load a a.xml", "change a", "change a/lib", "fail a a.xml"},
     {"a.xml a lib.xml", "lib.xml lib"}},
    {"names that differ only in case go to different files everywhere",
     {"a.xml a Lib.xml lib.xml", "Lib.xml Lib", "lib.xml lib"},
     {"load a a.xml", "change a/Lib", "change a/lib", "save a copy/a.xml"},
     {"Lib.xml Lib", "a.xml a Lib.xml lib.xml", "copy/Lib.orvane Lib+",
      "copy/a.xml a Lib.orvane lib_0.orvane", "copy/lib_0.orvane lib+", "lib.xml lib"}},
};

TEST(SavedFilesTest, ChangesWhatUsersExpect) {
  // The cases don't depend on each other, and a failed expectation doesn't stop the loop, so one
  // run reports all cases that differ.
  for (Case const& each : kCases) {
    // Stands before the Worker, which is therefore destroyed first, so a failure reported by its
    // destructor still carries the text of the case.
    SCOPED_TRACE(each.what);
    Worker worker;
    for (std::string const& line : each.before) worker.Write(line);
    // In the first case for a variant, lib is changed once before each of two saves to
    // variant.xml. The first save puts "lib+" into lib.orvane and leaves lib.xml alone; the second
    // has to find lib.orvane again and write "lib++" there, not start lib_0.orvane.
    for (std::string const& step : each.steps) worker.Do(step);
    EXPECT_EQ(worker.List(), each.after);
  }
}

// The change is made once and then saved to 50 other places, so by the time a.xml is saved, the
// document has long been written elsewhere. The save must still bring the change to lib.xml and
// not refer to a file in the backup.
TEST(SavedFilesTest, FindsTheOriginalAfterAnyNumberOfCopies) {
  Worker worker;
  for (char const* line : {"a.xml a lib.xml", "lib.xml lib"}) worker.Write(line);
  worker.Do("load a a.xml");
  worker.Do("change a/lib");
  for (int i = 0; i < 50; ++i) worker.Do("save a backup/" + std::to_string(i) + ".xml");
  worker.Do("save a a.xml");
  // Only after the last save, so that a reference from a.xml into the backup would still be valid
  // then, and shows in the list as a path to the removed folder.
  worker.Do("remove backup");
  EXPECT_EQ(worker.List(), (std::vector<std::string>{"a.xml a lib.xml", "lib.xml lib+"}));
}

// Covers the opposite situation: nothing is ever changed, and a caller saves both the assembly and
// its part, each time to a new folder. However many copies there are, lib.xml has to remain the
// file of the part.
TEST(SavedFilesTest, LeavesUnchangedOriginalsAloneAfterAnyNumberOfCopies) {
  Worker worker;
  for (char const* line : {"a.xml a lib.xml", "lib.xml lib"}) worker.Write(line);
  worker.Do("load a a.xml");
  for (int i = 0; i < 25; ++i) {
    std::string const folder = "backup/" + std::to_string(i);
    worker.Do("save a " + folder + "/a.xml");
    // Saved after the assembly, under the name that the part has beside the original, so each
    // backup folder ends up with a part of its own to which later saves could be drawn.
    worker.Do("save a/lib " + folder + "/lib.xml");
  }
  worker.Do("remove backup");
  // Makes a needless write visible. If the last save tried to write lib.xml although nothing has
  // changed, it would have to move to a new file such as lib.orvane, as the cases for protected
  // files expect, and the list would differ.
  worker.Do("protect lib.xml");
  worker.Do("save a a.xml");
  EXPECT_EQ(worker.List(), (std::vector<std::string>{"a.xml a lib.xml", "lib.xml lib"}));
}

}  // namespace
}  // namespace orvane_api
