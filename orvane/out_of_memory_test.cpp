// Refuses each of the library's requests for memory in turn. That replaces `operator new` in the whole
// process, so these tests have a program of their own.
#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>
#include <atomic>
#include <cstdlib>
#include <functional>
#include <memory>
#include <new>
#include <optional>
#include <string>
#include <vector>

#include "orvane/core/testing/temporary_folder.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"
#include "orvane/model/internal/classes/field_descriptor.h"
#include "orvane/model/internal/idle/idle_stores.h"
#include "orvane/model/internal/objects/field_data.h"
#include "orvane/model/link_node.h"
#include "orvane/orvane.h"
#include "orvane/schema60/delta.h"
#include "orvane/schema60/main.h"

// The XML parser leaks memory when a request is refused.
extern "C" int __lsan_is_turned_off() { return 1; }

namespace {

/// Refuses memory from some request on, once or for ever.
class Shortage {
 public:
  // With kOneRequest, the code that handles the refusal gets memory again; with kForEver, it has
  // to manage without any until End.
  enum Length { kOneRequest, kForEver };

  // Requests count from zero: with request 2, two are served and the third is refused. The switch
  // comes last, after the count and the length are in place.
  static void Begin(int request, Length length) {
    countdown_ = request;
    length_ = length;
    isOn_ = true;
  }
  /// Returns whether there was a request to refuse.
  static bool End() {
    // Switching off first lets the test's own checks allocate again. The countdown falls below
    // zero just when the chosen request was reached, so a step that makes three requests gives
    // true for 0, 1 and 2, and false for 3.
    isOn_ = false;
    return countdown_ < 0;
  }
  static void* Allocate(std::size_t size) {
    // While the shortage is off, the first operand ends the test and the countdown stays as it is.
    // From request 1, the countdown goes 1, 0, -1: the second call finds 0, lowers it to -1 and is
    // refused. A third call leaves -2, so it is refused only with kForEver.
    if (isOn_ && countdown_-- <= 0 && (length_ == kForEver || countdown_ == -1)) return nullptr;
    return std::malloc(size);
  }

 private:
  static inline bool isOn_ = false;
  static inline int countdown_ = 0;
  static inline Length length_ = kOneRequest;
};

// The allocator that the library is started with. It obeys the same Shortage as operator new, and
// also counts the blocks that are still held, so that a test can tell whether a step gave back all
// it took. Blocks from operator new are not in this count.
struct Memory : orvane_api::AllocatorBase, orvane_api::DeAllocatorBase {
  void* allocate(std::size_t size) override {
    void* const block = Shortage::Allocate(size);
    // A refused request yields no block and must not be counted, or the balance would never return
    // to its former value.
    blocks += block != nullptr;
    return block;
  }
  void deallocate(void* block) override {
    // Null may be passed here and was never counted, so it must not lower the balance.
    blocks -= block != nullptr;
    std::free(block);
  }

  std::atomic<int> blocks = 0;
} memory;

}  // namespace

// If these were inlined, the compiler would take them for mismatched allocation functions.
[[gnu::noinline]] void* operator new(std::size_t size) {
  // The throwing form has to turn a refusal into bad_alloc, since callers of plain new don't test
  // for null. The nothrow form below hands the null on.
  if (void* block = Shortage::Allocate(size)) return block;
  throw std::bad_alloc();
}
[[gnu::noinline]] void* operator new(std::size_t size, std::nothrow_t const&) noexcept {
  return Shortage::Allocate(size);
}
// Both forms of delete have to use free, because the replaced operator new gets its blocks from
// malloc.
[[gnu::noinline]] void operator delete(void* block) noexcept { std::free(block); }
[[gnu::noinline]] void operator delete(void* block, std::size_t) noexcept { std::free(block); }

namespace orvane_api {
namespace {

// Goes into b.xml. Its "wheel" is the target of the partRef of id5 in kDocument, which makes the
// two files neighbours.
constexpr char kNeighbour[] =
    R"(<ORVANE xmlns="http://www.orvane.example/Schemas/ORVANESchema" schemaVersion="6">
<ProductDef id="id1"><InstanceGraph id="id2">
<ProductRevisionView id="wheel" name="Wheel"/></InstanceGraph></ProductDef></ORVANE>)";

// Holds one example of many things a load has to build: references within the file and into b.xml,
// text with an entity, user data, and an element from a foreign namespace, x:Box, with a child
// that has an id.
constexpr char kDocument[] =
    R"(<ORVANE xmlns="http://www.orvane.example/Schemas/ORVANESchema" schemaVersion="6">
<Header id="id1" transferContext="demo"/>
<ProductDef id="id2"><Description>A &amp; B</Description>
<InstanceGraph id="id3" rootRefs="id4">
<ProductInstance id="id5" partRef="b.xml#wheel" quantity="2"><Transform id="id7" type="translate">1 2 3</Transform></ProductInstance>
<ProductInstance id="id8" partRef="#part.6"/>
<ProductRevisionView id="id4" name="top" instanceRefs="id5 id8" type="assembly"/>
<ProductRevisionView id="part.6" materialRef="id9" type="solid"><Bound values="1 2 3 4 5 6"/>
<UserData id="id10"><UserValue title="mass of all its parts together" type="real" value="1.5"/></UserData>
<Representation id="id11" location="b.qj" format="QJ"/>
</ProductRevisionView></InstanceGraph></ProductDef>
<Material id="id9" diffuse="0.1 0.2 0.3" ambient="1 1 1"/>
<x:Box xmlns:x="urn:x" x:a="1" colour="red"><x:Lid id="id12">text</x:Lid></x:Box>
</ORVANE>)";

/// Starts the library with one request refused, and then again.
enum class Start { kComplete, kRefused, kWrong };
// Judges one start. If no request was refused, the start must have succeeded. Otherwise its status
// doesn't matter, but a second start, now with memory, must give a library that can load a
// document.
Start TryToStart(int request, Shortage::Length length) {
  Shortage::Begin(request, length);
  int const status = Initialise(0, nullptr, &memory, &memory);
  if (!Shortage::End()) return status == kLibraryReady ? Start::kComplete : Start::kWrong;

  int const later = Initialise(0, nullptr, nullptr, nullptr);
  // A parser that stays unusable is accepted only after a lasting shortage, and only if the second
  // start says so. After a single refusal, the same answer counts as wrong.
  if (later == kParserFailed && length == Shortage::kForEver) return Start::kRefused;
  Object* document = nullptr;
  bool const works = later == kLibraryReady && LoadDocument("<ORVANE/>", Configuration(), document).Ok();
  return works ? Start::kRefused : Start::kWrong;
}

/// Runs before the other tests, which start the library for the rest of the process.
TEST(OutOfMemoryStartTest, StartsOrSaysThatItDoesNot) {
  // Each attempt runs in a child process, because a start changes the state of the whole process
  // and every attempt needs a library that was not started yet.
  for (Shortage::Length const length : {Shortage::kOneRequest, Shortage::kForEver}) {
    int status = 0;
    // kComplete is 0, the same as the initial status, so the first round needs its own condition.
    // The step grows with the number: up to 20 every request is tried, then 22, 24 and so on, and
    // from 40 every third. This limits the number of forks.
    for (int request = 0; request == 0 || status != static_cast<int>(Start::kComplete);
         request += 1 + request / 20) {
      pid_t const child = fork();
      // _exit ends the child without running the exit handlers or flushing the buffers that it
      // inherited from the test program.
      if (child == 0) _exit(static_cast<int>(TryToStart(request, length)));
      ASSERT_EQ(waitpid(child, &status, 0), child);
      ASSERT_TRUE(WIFEXITED(status)) << request;
      // The assignment replaces the raw wait status by the exit code, which is the Start value
      // that the loop condition compares.
      ASSERT_NE(status = WEXITSTATUS(status), static_cast<int>(Start::kWrong)) << request;
    }
  }
}

// Each test runs once for either length of shortage. Most follow one pattern: work out the
// expected result with memory, then let TryEachRequest repeat the step and compare what each round
// leaves behind.
class OutOfMemoryTest : public testing::TestWithParam<Shortage::Length> {
 protected:
  // The library gets the counting allocator here, so its requests can be refused in every test of
  // the suite.
  static void SetUpTestSuite() { ASSERT_EQ(Initialise(0, nullptr, &memory, &memory), kLibraryReady); }

  OutOfMemoryTest() {
    folder_.Write("a.xml", kDocument);
    folder_.Write("b.xml", kNeighbour);
  }

  /// Returns null when the load fails.
  std::unique_ptr<Object> Load() const {
    Configuration options;
    // Keeps x:Box and its child in the loaded document, so that they are part of what the tests
    // compare.
    options.Set("adapters/ORVANE/ignore_unknown_elements", "false");
    Object* document = nullptr;
    Result const result = LoadDocument(path_, options, document);
    // Takes the document before the result is looked at, so that whatever a failed load has handed
    // out is deleted.
    std::unique_ptr<Object> loaded(document);
    return result.Ok() ? std::move(loaded) : nullptr;
  }

  // Gives the text by which the tests compare whole documents. It must run outside a shortage, as
  // it expects the conversion to succeed.
  static std::string Write(Object const& document) {
    String text;
    EXPECT_TRUE(document.GetXML(text, nullptr).Ok());
    char const* bytes = text;
    return bytes ? WithoutTime(bytes) : "";
  }

  // Two writings of the same document may differ in this attribute, which would spoil the
  // comparison. Only the first one is cut out.
  static std::string WithoutTime(std::string text) {
    std::size_t const time = text.find(" time=");
    // The search string has six characters, so time + 6 is the opening quote and time + 7 the
    // first character of the value. For ' time="x"' at position 0, the closing quote is at 8 and
    // nine characters go.
    return time == text.npos ? text : text.erase(time, text.find('"', time + 7) + 1 - time);
  }

  /// Repeats `step`, each time with the next of its requests for memory refused, until all were. `check` gets
  /// the result of `step`: whether it claims to have succeeded.
  static void TryEachRequest(std::function<void()> const& prepare, std::function<bool()> const& step,
                             std::function<void(bool)> const& check) {
    // A step that makes N requests takes N + 1 rounds, the last of which meets no refusal. Since
    // the step runs anew each time, prepare must restore the state it starts from.
    for (int request = 0;; ++request) {
      SCOPED_TRACE(request);
      // Runs before the shortage begins, as check runs after it has ended, so neither can meet a
      // refusal.
      prepare();
      bool hasSucceeded = false;
      Shortage::Begin(request, GetParam());
      // A refusal may surface as a bad_alloc or as the library's own Exception. Both leave
      // hasSucceeded false, the same as a step that reports an error.
      try {
        hasSucceeded = step();
      } catch (std::bad_alloc const&) {
      } catch (Exception const&) {
      }
      bool const wasRefused = Shortage::End();
      check(hasSucceeded);
      // Ends at the first request that goes wrong, instead of repeating the failure for all later
      // ones. It also catches an ASSERT in prepare, which leaves only that lambda.
      if (HasFailure()) return;
      if (wasRefused) continue;
      // Without a refusal there is no excuse for failing, so a step that never works can't pass
      // unnoticed.
      EXPECT_TRUE(hasSucceeded);
      return;
    }
  }

  TemporaryFolder const folder_;
  // Has to be declared after folder_, from which it is initialised.
  String const path_ = (folder_ / "a.xml").c_str();
};

TEST_P(OutOfMemoryTest, CollectionsKeepWhatTheyHold) {
  using Texts = std::vector<std::string>;
  auto const getTexts = [](Array<String> const& array) {
    Texts texts;
    for (String const& text : array) texts.emplace_back(text);
    return texts;
  };
  // Made once in advance, so that the refused requests are those of the change and not those for
  // its arguments.
  String const more[] = {"d", "e", "f", "g", "h"};
  std::function<void(Array<String>&)> const changes[] = {
      [&](Array<String>& array) { array.Add(more[0]); },
      [&](Array<String>& array) { array.Add(5, more); },
      [&](Array<String>& array) { array.InsertAt(1, more[0]); },
      [&](Array<String>& array) { array.SetAt(1, more[0]); },
  };
  for (auto const& change : changes) {
    Array<String> array;
    Texts after;
    auto const prepare = [&] {
      // The 3 adds no elements: after the three calls of Add, the array is expected to hold
      // exactly a, b and c.
      array = Array<String>(3);
      for (char const* text : {"a", "b", "c"}) array.Add(text);
    };
    prepare();
    change(array);
    // The expected content comes from a run with enough memory. The test thus checks that a change
    // happens wholly or not at all, not what the change should do.
    after = getTexts(array);
    // The changes return nothing, so getting past the call without an exception counts as success.
    TryEachRequest(
        prepare, [&] { return change(array), true; },
        [&](bool hasSucceeded) {
          EXPECT_EQ(getTexts(array), hasSucceeded ? after : Texts({"a", "b", "c"}));
        });
  }

  Map<String, String> map, other;
  other.Add("x", "y");
  auto const fill = [&] {
    map = Map<String, String>();
    for (char const* key : {"b", "d", "c"}) map.Add(key, key);
  };
  std::function<void()> const mapChanges[] = {[&] { map.Add("a", "a"); }, [&] { map = other; }};
  for (auto const& change : mapChanges) {
    TryEachRequest(
        fill, [&] { return change(), true; },
        [&](bool hasSucceeded) {
          // After a successful assignment from other, the map holds only x, so the checks below
          // fit failed changes alone.
          if (hasSucceeded) return;
          EXPECT_EQ(map.GetSize(), 3);
          String value;
          for (char const* key : {"b", "c", "d"}) {
            EXPECT_TRUE(map.Lookup(key, value)) << key;
            EXPECT_EQ(value, key);
          }
          // A failed Add must not leave the new key behind, even if the old entries are intact.
          EXPECT_FALSE(map.Lookup("a", value));
        });
  }
}

TEST_P(OutOfMemoryTest, LoadsAreWholeOrFail) {
  std::string const whole = Write(*Load());
  std::unique_ptr<Object> document;
  auto const forget = [&] {
    // The document goes first, since its objects for unknown elements belong to the classes that
    // Reset removes. Without Reset, only the first rounds would make the requests that creating
    // these classes takes.
    document.reset();
    ClassDescriptor::Reset();  // removes the classes that were made for unknown elements
  };
  TryEachRequest(
      forget, [&] { return (document = Load()) != nullptr; },
      [&](bool) {
        // Load gives null on failure, so a document that exists claims to be complete and must be
        // written exactly like the one loaded with memory.
        if (document) {
          EXPECT_EQ(Write(*document), whole);
        }
      });
}

TEST_P(OutOfMemoryTest, SavesAreWholeOrFail) {
  std::unique_ptr<Object> const document = Load();
  document->SetAttributeValue("name", String("new"));
  Reference wheel;
  document->ResolveId("id5")->GetAttributeValue("partRef", wheel);
  // The reference leads to the object in b.xml. Changing that one too gives the save two documents
  // to write.
  wheel.GetHandle().GetObject()->SetAttributeValue("name", String("new"));
  auto const prepare = [&] {  // without its file, the neighbour is written each time
    folder_.Write("a.xml", kDocument);
    for (char const* file : {"b.xml", "b.orvane"}) std::filesystem::remove(folder_ / file);
  };
  prepare();
  ASSERT_TRUE(document->Save(path_, nullptr).Ok());
  std::string const whole = WithoutTime(folder_.Read("a.xml"));
  std::string const neighbour = WithoutTime(folder_.Read("b.orvane"));
  // Makes sure that the save did write the neighbour; otherwise the comparisons below would prove
  // nothing about it.
  ASSERT_NE(neighbour, "");
  TryEachRequest(
      prepare, [&] { return document->Save(path_, nullptr).Ok(); },
      [&](bool hasSucceeded) {
        // kDocument has no time attribute, so an untouched file still equals it. Once a.xml
        // differs, both files must be complete, even if the save reported failure. A failed save
        // that left a.xml alone may have written b.orvane already.
        std::string const written = WithoutTime(folder_.Read("a.xml"));
        // After a save has written the files, it still notes their states, which may fail by itself.
        if (hasSucceeded || written != kDocument) {
          EXPECT_EQ(written, whole);
          EXPECT_EQ(WithoutTime(folder_.Read("b.orvane")), neighbour);
        }
      });
}

TEST_P(OutOfMemoryTest, PackagesAreWholeOrFail) {
  std::unique_ptr<Object> const document = Load();
  auto const save = [&] { return document->Save((folder_ / "a.vlb").c_str(), nullptr).Ok(); };
  ASSERT_TRUE(save());
  // Every round starts from this former package, so a failed save can be recognised by unchanged
  // bytes.
  std::string const before = folder_.Read("a.vlb");
  document->SetAttributeValue("name", String("new"));
  std::string const whole = Write(*document);
  TryEachRequest([&] { folder_.Write("a.vlb", before); }, save,
                 [&](bool hasSucceeded) {
                   // A save that failed may still have replaced the package. In that case the file
                   // must be as good as after a success, so it goes through the same check.
                   if (!hasSucceeded && folder_.Read("a.vlb") == before) return;
                   Array<Handle> read;
                   // Needs the namespace, because the fixture's own Load hides this function.
                   ASSERT_TRUE(orvane_api::Load((folder_ / "a.vlb").c_str(), read, nullptr).Ok());
                   std::unique_ptr<Object> const owner(read[0].GetObject());
                   EXPECT_EQ(Write(*owner), whole);
                 });
}

TEST_P(OutOfMemoryTest, TextsAreWholeOrFail) {
  std::unique_ptr<Object> const document = Load();
  std::string const whole = Write(*document);
  String text;
  // A failed call must leave the caller's string as it was, which "former" shows.
  TryEachRequest([&] { text = "former"; }, [&] { return document->GetXML(text, nullptr).Ok(); },
                 [&](bool hasSucceeded) {
                   char const* const bytes = text;
                   EXPECT_EQ(WithoutTime(bytes), hasSucceeded ? whole : "former");
                 });
}

TEST_P(OutOfMemoryTest, JournalsAreWhole) {
  Configuration object;  // small, since the journal is what counts
  std::string start;
  auto const startJournal = [&] {
    StopDebugSession();
    ASSERT_TRUE(StartDebugSession((folder_ / "journal.xml").c_str(), nullptr).Ok());
    start = folder_.Read("journal.xml");
    // Cuts off the closing tag, since new entries go before it. What remains must still open the
    // file after the save.
    start.resize(start.rfind("</"));
  };
  auto const save = [&] {
    auto* const stream = new MemoryStream;  // the save deletes it
    return object.Save(MakeStreamLocator(*stream, "ORVANE"), nullptr).Ok();
  };
  // The result of the save is ignored: an entry may be missing, but the earlier part must be kept
  // and the root element closed.
  TryEachRequest(startJournal, save, [&](bool) {
    std::string const journal = folder_.Read("journal.xml");
    EXPECT_TRUE(journal.starts_with(start));
    EXPECT_TRUE(journal.ends_with("</ORVANEDebug>"));
  });
  // The session belongs to the library and not to the test, so the one from the last round would
  // otherwise stay open for the tests that follow.
  StopDebugSession();
}

TEST_P(OutOfMemoryTest, DeltasLoseNoElement) {
  // Adds a view, moves the Transform id7 from id5 to id8, and moves the user data id10 into the
  // new view. Each move takes an element from one owner to another, which is where it could get
  // lost.
  constexpr char kMoves[] = R"(<ORVANEDelta xmlns="http://www.orvane.example/Schemas/ORVANESchema">
<Add parentRef="#id3"><ProductRevisionView id="new"/></Add>
<Modify op="setOwner" targetRef="#id7" valueRefs="#id8"/>
<Modify op="setOwner" targetRef="#id10" valueRefs="#new"/></ORVANEDelta>)";
  std::unique_ptr<Object> document;
  Object* delta = nullptr;
  auto const prepare = [&] {
    document = Load();
    ASSERT_TRUE(LoadDocument(kMoves, Configuration(), delta).Ok());
  };
  auto const apply = [&] {
    return static_cast<orvane60::ORVANEDelta*>(delta)->Apply(document.get(), nullptr).Ok();
  };
  // A delta may be applied in part, so neither success nor a return to the old state is asked for.
  // The elements that existed before must still be found; "new" is left out, as it may not have
  // been added.
  TryEachRequest(prepare, apply, [&](bool) {
    for (char const* id : {"id4", "id5", "id7", "id8", "id10"}) EXPECT_TRUE(document->ResolveId(id)) << id;
  });
}

/// As long as it lives, objects leave memory after each access.
struct EveryObjectLeaves {
  EveryObjectLeaves() { IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}}); }
  ~EveryObjectLeaves() { IdleStores::Stop(); }
};

TEST_P(OutOfMemoryTest, IdleObjectsComeBackWholeOrLater) {
  // Declared before the document, so that the document is destroyed first, while the stores still
  // run.
  EveryObjectLeaves const leaving;
  std::unique_ptr<Object> const document = Load();
  std::string const whole = Write(*document);
  // All rounds use the same document. If an object can't come back during the shortage, it must do
  // so when Write reaches it afterwards, with nothing missing.
  TryEachRequest([] {}, [&] { return document->ResolveId("part.6")->GetId() == "part.6"; },
                 [&](bool) { EXPECT_EQ(Write(*document), whole); });
}

TEST_P(OutOfMemoryTest, DocumentsCanBeDeletedWhetherTheirObjectsLeaveOrStay) {
  for (bool const theyLeave : {false, true}) {
    // Outside the document's scope for the same reason as above: the stores must outlast it.
    std::optional<EveryObjectLeaves> leaving;
    if (theyLeave) leaving.emplace();
    std::unique_ptr<Object> document;
    // Deleting has no way to report an error, so it must succeed even when requests are refused.
    // Each round needs a new document, because the step uses up the last.
    TryEachRequest([&] { document = Load(); },
                   [&] {
                     document.reset();
                     return true;
                   },
                   [](bool hasSucceeded) { EXPECT_TRUE(hasSucceeded); });
  }
}

/// A failed change leaves the document either unchanged or completely changed, and usable.
TEST_P(OutOfMemoryTest, ChangesHappenOrNot) {
  struct Change {
    char const* name;
    std::function<bool(Object&)> make;
  } const changes[] = {
      {"text", [](Object& document) { return document.SetAttributeValue("name", String(u'x', 100)).Ok(); }},
      {"numbers",
       [](Object& document) {
         double const values[] = {1, 2, 3, 4, 5, 7};
         return document.ResolveId("id9")->SetAttributeValue("diffuse", Array<double>(3, values)).Ok();
       }},
      {"id", [](Object& document) { return document.ResolveId("id4")->SetId("another.id") != 0; }},
      {"reference by id",
       [](Object& document) {
         // id5 is already in the list, and the later check that the text changes means that the
         // second mention is kept.
         return document.ResolveId("id4")->AddAttributeValue("instanceRefs", Reference("id5")).Ok();
       }},
      {"reference by URI",
       [](Object& document) {
         // b.xml has no such id, so the change must work for a reference that leads nowhere.
         return document.ResolveId("id5")->SetAttributeValue("partRef", Reference("b.xml#none")).Ok();
       }},
      {"reference to an object",
       [](Object& document) {
         return document.ResolveId("id5")
             ->SetAttributeValue("partRef", Reference(Handle(document.ResolveId("id4"))))
             .Ok();
       }},
      {"new child",
       [](Object& document) {
         Object* child = nullptr;
         return document.ResolveId("id3")->AddElement("ProductRevisionView", "", child).Ok();
       }},
      {"subtree that goes",
       [](Object& document) {
         // part.6 is the target of the partRef of id8, so the subtree that goes is one that is
         // still referred to.
         return document.ResolveId("id3")->DeleteElement(document.ResolveId("part.6")).Ok();
       }},
      {"copied subtree",
       [](Object& document) {
         Object* copy = nullptr;
         Result result = document.ResolveId("part.6")->Copy(copy, Object::kCopyDeep);
         // Holds the copy until the document has it, so the early returns below delete it.
         std::unique_ptr<Object> owned(copy);
         // The copy repeats the ids of part.6 and the elements in it, which are still in the
         // document, so they have to be settled before it is added.
         if (!result.Ok() || !copy->ResolveIdConflict(&document, 1).Ok()) return false;
         if (!document.ResolveId("id3")->AddElement(copy).Ok()) return false;
         // From here on the tree owns the copy; without the release it would be deleted twice.
         owned.release();
         return true;
       }},
  };
  for (Change const& change : changes) {
    SCOPED_TRACE(change.name);
    std::unique_ptr<Object> document = Load();
    std::string const before = Write(*document);
    ASSERT_TRUE(change.make(*document));
    std::string const after = Write(*document);
    // If the change didn't show in the text, the check couldn't tell a completed change from one
    // that didn't happen.
    ASSERT_NE(before, after);
    TryEachRequest([&] { document = Load(); }, [&] { return change.make(*document); },
                   [&](bool hasSucceeded) {
                     // Each round works on a freshly loaded document, so any id that the library
                     // makes up must come out the same as in the run with memory.
                     EXPECT_EQ(Write(*document), hasSucceeded ? after : before);
                     // None of the changes renames or removes these four, so they must be found
                     // whatever the outcome. This also shows that the lookup by id still works.
                     for (char const* id : {"id1", "id2", "id3", "id9"})
                       EXPECT_TRUE(document->ResolveId(id)) << id;
                   });
  }
}

TEST_P(OutOfMemoryTest, ListsThatAreNotCopiedLeaveNothing) {
  FieldDescriptor field(nullptr, "userDataRefs", kUrisField, "", false);
  OwnValue references(&field);
  for (int i = 0; i < 3; ++i) references.UseURIList().Append(New<ExternalRep>());
  // The source list is complete by now, so its blocks are part of the balance that each round must
  // return to.
  int const blocks = memory.blocks;
  auto const copy = [&] {
    // Destroyed when the lambda ends, also by an exception. Elements that a broken-off copy had
    // already made would then show as a higher count.
    OwnValue copied(&field);
    copied.Copy(references);
    return copied.GetURIs().size() == 3;
  };
  TryEachRequest([] {}, copy, [&](bool) { EXPECT_EQ(memory.blocks, blocks); });
}

void ExpectToBeFoundByIds(Object& object) {
  String const id = object.GetId();
  // Compares the object itself and not just whether something is found, so an entry that leads to
  // another object with the same id fails too. Objects without an id are passed over, but their
  // children are still visited.
  EXPECT_TRUE(id.IsEmpty() || object.ResolveId(id) == &object) << static_cast<char const*>(id);
  Array<Object*> children;
  object.GetElements(children);
  for (Object* child : children) ExpectToBeFoundByIds(*child);
}

/// With one of these numbers of instances, the table of ids is full, so the change makes it grow.
TEST_P(OutOfMemoryTest, ObjectsAreFoundByTheIdsThatTheyHave) {
  std::unique_ptr<Object> structure, detached;
  Object *graph = nullptr, *view = nullptr, *instance = nullptr;
  auto const build = [&](int instances) {
    // A graph that the last round cut off has no owner but detached, so resetting structure alone
    // wouldn't delete it.
    detached.reset();
    structure.reset(ClassDescriptor::FindByName("ProductDef")->MakeObject());
    ASSERT_TRUE(structure->AddElement("InstanceGraph", "", graph).Ok());
    ASSERT_TRUE(graph->AddElement("ProductRevisionView", "", view).Ok());
    // Takes away the view's id, so that the first two changes have to enter one in the table: the
    // first sets it, the second needs it for the reference.
    view->SetId("");
    while (instances-- > 0) ASSERT_TRUE(graph->AddElement("ProductInstance", "", instance).Ok());
  };
  struct Change {
    char const* name;
    std::function<bool()> make;
  } const changes[] = {
      {"id", [&] { return view->SetId("new") != 0; }},
      {"id for a reference", [&] { return instance->SetAttributeValue("partRef", Reference(view)).Ok(); }},
      {"tree of its own", [&] { return graph->SetOwner(nullptr).Ok(); }},
  };
  for (Change const& change : changes) {
    for (int instances = 9; instances < 15; ++instances) {
      SCOPED_TRACE(testing::Message() << change.name << " among " << instances);
      TryEachRequest([&] { build(instances); }, change.make,
                     [&](bool) {
                       // After the third change nobody owns the graph, so it is taken over here.
                       // If the change failed, the graph still belongs to structure and must not
                       // be deleted separately.
                       if (!graph->GetOwner()) detached.reset(graph);
                       ExpectToBeFoundByIds(*graph);
                       ExpectToBeFoundByIds(*structure);
                     });
    }
  }
}

TEST_P(OutOfMemoryTest, ReferencesFollowNewIds) {
  // Loaded from the same file, so every id in the document clashes with one in here.
  std::unique_ptr<Object> const other = Load();
  std::unique_ptr<Object> document;
  std::vector<Handle> instances;
  Object *top = nullptr, *part = nullptr;
  auto const prepare = [&] {
    document = Load();
    top = document->ResolveId("id4");
    part = document->ResolveId("part.6");
    // Handles to the objects, taken before the ids change, so they can be compared with what the
    // references lead to later.
    instances = {document->ResolveId("id5"), document->ResolveId("id8")};
  };
  // Whether or not the call succeeds, an object with a new id and a reference with the old one
  // must not remain. That would make one of the lookups below miss its target.
  TryEachRequest(
      prepare, [&] { return document->ResolveIdConflict(other.get(), 1).Ok(); },
      [&](bool) {
        Array<Handle> targets;
        EXPECT_TRUE(top->ResolveAttribute("instanceRefs", targets).Ok());
        EXPECT_TRUE(std::equal(targets.begin(), targets.end(), instances.begin(), instances.end()));
        EXPECT_TRUE(instances[1]->ResolveAttribute("partRef", targets).Ok());
        // targets held two entries before this lookup, and now exactly one is expected. Any other
        // number gives null, which never equals part, so an empty array is not indexed.
        EXPECT_EQ(targets.GetSize() == 1 ? targets[0].GetObject() : nullptr, part);
      });
}

/// A program's own class. It gets a new name each time, so that the library doesn't know it yet.
class Gauge : public Object {
 public:
  // Uses the same static variable whose address Describe puts into the registration; this ties the
  // objects to the described class.
  Gauge() { InitData(classValue_); }

  // Reads name at the time it is called, so Rename has to come before the node that announces this
  // function.
  static int Describe(void* argument) {
    auto& registration = *static_cast<ClassRegistrationRecord*>(argument);
    registration.m_pDescriptor->SetName(name);
    registration.m_pDescriptor->SetBaseClass("Object");
    registration.m_pDescriptor->RegisterField("pressure", kDoubleField);
    registration.m_pClassId = &classValue_;
    return 1;
  }
  static void Rename() {
    static int number = 0;
    name = String::Format("Gauge%d", ++number);
  }

  static inline String name;

 private:
  static inline short classValue_ = 0;
};

TEST_P(OutOfMemoryTest, ClassesAreRegisteredOnceThereIsMemory) {
  std::optional<LinkNode> node;
  auto const announce = [&] {
    // The former node goes before the name changes, so that it can't describe its class under the
    // new one.
    node.reset();
    Gauge::Rename();
    node.emplace(Gauge::Describe, LinkNode::kClass);
  };
  // A registration that broke off must not count as done: the same lookup has to find the class
  // once there is memory.
  TryEachRequest(
      announce, [&] { return ClassDescriptor::FindByName(Gauge::name) != nullptr; },
      [&](bool) { EXPECT_TRUE(ClassDescriptor::FindByName(Gauge::name)); });
}

TEST_P(OutOfMemoryTest, ValuesOutlastChangesOfTheirFields) {
  // Declared before gauge, so that the object is destroyed before the node of its class. prepare
  // resets them in the same order.
  std::optional<LinkNode> node;
  std::optional<Gauge> gauge;
  auto const prepare = [&] {
    gauge.reset();
    node.reset();
    Gauge::Rename();
    node.emplace(Gauge::Describe, LinkNode::kClass);
    gauge.emplace();
    // The value is stored while the field still has its first length and is read only after the
    // change, so reading has to deal with a value in the earlier form.
    ASSERT_TRUE(gauge->SetAttributeValue("pressure", 1.5).Ok());
    ASSERT_TRUE(gauge->GetClassDescriptor()->SetFieldLength("pressure", 0));
  };
  auto const read = [&] {
    Array<double> values;
    return gauge->GetAttributeValue("pressure", values).Ok() && values.Lookup(1.5) == 0;
  };
  // A refused read may fail, but it must not lose the value: the second read has to find 1.5 at
  // position 0.
  TryEachRequest(prepare, read, [&](bool) { EXPECT_TRUE(read()); });
}

TEST_P(OutOfMemoryTest, ResolversKnowDocumentsWhollyOrNotAtAll) {
  Pointer const place(path_);
  std::unique_ptr<URIResolver> resolver;
  std::unique_ptr<Object> document, replacement;
  auto const prepare = [&] {
    resolver = std::make_unique<URIResolver>();
    document = std::make_unique<orvane60::Document>();
    replacement = std::make_unique<orvane60::Document>();
  };
  // Asks the resolver in both directions, from the place to objects and from each document to its
  // place. The two answers must agree, so an entry made in only one direction is noticed.
  auto const countPlaces = [&] {
    Array<Handle> found;
    resolver->FindObjects(place, found);
    Pointer known;
    int const count = resolver->FindPointer(Handle(document.get()), known) +
                      resolver->FindPointer(Handle(replacement.get()), known);
    EXPECT_EQ(found.GetSize(), count);
    return count;
  };
  auto const add = [&] { return resolver->RegisterObject(Handle(document.get()), place).Ok() != 0; };
  TryEachRequest(prepare, add, [&](bool hasSucceeded) {
    // The flag is compared as a number: one place after success, none after failure.
    EXPECT_EQ(countPlaces(), hasSucceeded);
    // Deleting a registered document must also remove it from the resolver, so the count falls
    // from 1 to 0.
    document.reset();
    EXPECT_EQ(countPlaces(), 0);
  });
  TryEachRequest(
      [&] {
        prepare();
        add();
      },
      [&] { return resolver->ReplaceObject(Handle(document.get()), Handle(replacement.get())) != 0; },
      [&](bool) { EXPECT_EQ(countPlaces(), 1); });
}

/// The library caches products and their places in assemblies for later calls.
TEST_P(OutOfMemoryTest, StructuresAreFoundAgain) {
  Configuration options;
  options.Set("API/create_product/use_instance_graph", "true");
  std::unique_ptr<Object> document;
  Object *assembly = nullptr, *part = nullptr;
  auto const makeProduct = [&](char const* id, char const* revision, Object*& view) {
    return CreateProduct(document.get(), id, revision, view, &options).Ok() != 0;
  };
  auto const build = [&] {
    document = std::make_unique<orvane60::Document>();
    makeProduct("assembly", "A", assembly);
    // Makes the products "0" to "69". part is overwritten each time and ends as the view of "69".
    for (int i = 0; i < 70; ++i) makeProduct(std::to_string(i).c_str(), "A", part);
  };
  auto const count = [&](char const* path) {
    Array<Object*> found;
    document->SelectElements(path, found);
    return found.GetSize();
  };
  Object* made = nullptr;
  TryEachRequest(
      build, [&] { return makeProduct("7", "B", made); },
      [&](bool) {
        // Repeats the call with memory. It must complete or reuse what the first attempt left, and
        // not add a second revision B.
        EXPECT_TRUE(makeProduct("7", "B", made));
        // build has already made product 7 with revision A, so revision B has to join it instead
        // of starting another product.
        EXPECT_EQ(count("//Product[@productId='7']"), 1);
        EXPECT_EQ(count("//ProductRevision[@revision='B']"), 1);
      });
  auto const place = [&] { return CreateStructureInstance(part, assembly, made).Ok() != 0; };
  TryEachRequest(build, place, [&](bool) {
    EXPECT_TRUE(place());
    Array<Reference> roots;
    // build makes 71 views, the assembly and 70 parts. The placed part is no longer a root, which
    // leaves 70, even though place ran twice.
    part->GetOwner()->GetAttributeValue("rootRefs", roots);
    EXPECT_EQ(roots.GetSize(), 70);
  });
}

TEST_P(OutOfMemoryTest, PointerRefsHoldAPointer) {
  auto const make = [] {
    // The constructor must either throw or give an object with a pointer. The expectation stands
    // inside the step because the object is gone when check runs.
    PointerRef pointer(String("a.xml#id5"));
    EXPECT_NE(pointer.Get(), nullptr);
    return true;
  };
  TryEachRequest([] {}, make, [](bool) {});
}

// The prefix is empty, so the tests differ only in the ending that the lambda gives them.
INSTANTIATE_TEST_SUITE_P(, OutOfMemoryTest, testing::Values(Shortage::kOneRequest, Shortage::kForEver),
                         [](auto const& info) {
                           return info.param == Shortage::kForEver ? "ForEver" : "Once";
                         });

}  // namespace
}  // namespace orvane_api
