/*
 * Saves a sample document while a journal runs, then parses the journal file and checks the calls
 * that it lists. The journal belongs to the whole process, so a test that starts one here must
 * also stop it, or the next start is refused. Tests in which the program dies or its file can't
 * grow do so in a forked child, and the parent reads what the child left in the shared temporary
 * folder.
 */
#include "orvane/documents/journal.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <thread>

#include "orvane/core/memory_stream.h"
#include "orvane/core/testing/temporary_folder.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"
#include "orvane/documents/testing/markup.h"
#include "orvane/documents/testing/sample_document.h"

namespace orvane_api {
namespace {

class JournalTest : public testing::Test {
 protected:
  // Only `EXPECT` works here: the `ASSERT` macros return from the function, which a constructor
  // doesn't allow.
  JournalTest() {
    Object* document = nullptr;
    EXPECT_TRUE(LoadDocument(kSampleDocument, Configuration(), document).Ok());
    document_.reset(document);
  }

  Result Start() const { return StartDebugSession(path_, nullptr); }
  bool Save(std::string const& name) const { return document_->Save((folder_ / name).c_str(), nullptr).Ok(); }
  /// The calls in the journal.
  std::vector<Object*> Read() {
    // The objects returned belong to this tree, so the next `Read` makes them invalid.
    journal_ = std::make_unique<Markup>(folder_.Read("journal.xml"));
    return Markup::GetChildren(journal_->GetRoot(), "Function");
  }
  /// The save deletes the stream.
  static bool SaveTo(Stream* stream, Object const& object) {
    return object.Save(MakeStreamLocator(*stream, "ORVANE"), nullptr).Ok();
  }
  static std::string GetUri(Object const* call) {
    return Markup::Get(Markup::GetChildren(call, "Param").at(0), "value");
  }
  static bool HasReturned(Object const* call) { return !Markup::GetChildren(call, "Returns").empty(); }

  /// Runs the step in a process of its own, which the step may end.
  template <class Step>
  static void InAnotherProcess(Step step) {
    pid_t const child = fork();
    ASSERT_GE(child, 0);
    if (child == 0) {
      step();
      // Skips destructors, so the child doesn't tear down the fixture that the parent still uses.
      _exit(0);
    }
    // The status isn't checked, because a step may end the child with a code of its own.
    int status;
    ASSERT_EQ(waitpid(child, &status, 0), child);
  }

  // Declared before `path_`, whose initialiser uses it.
  TemporaryFolder const folder_;
  String const path_ = (folder_ / "journal.xml").c_str();
  std::unique_ptr<Object> document_;
  std::unique_ptr<Markup> journal_;
};

TEST_F(JournalTest, NamesWhatCallersCall) {
  ASSERT_EQ(JoinMessages(Start()), "");
  EXPECT_TRUE(Save("a&b.xml"));
  String text;
  EXPECT_TRUE(document_->GetXML(text, nullptr).Ok());  // saves, too, but isn't a caller's `Save`
  Configuration options;
  options.Set("format", "NONE");
  EXPECT_FALSE(document_->ResolveId("id3")->Save("none/c.xml", &options).Ok());
  ASSERT_EQ(JoinMessages(StopDebugSession()), "");
  // Comes after the stop, so the journal must not list it.
  EXPECT_TRUE(Save("later.xml"));

  auto const calls = Read();
  Object const* const root = journal_->GetRoot();
  EXPECT_EQ(Markup::Get(root, "type"), "journal");
  Object const* const session = Markup::GetChildren(root, "Session").at(0);
  EXPECT_EQ(Markup::Get(session, "multiThreading"), "false");
  std::vector<std::string> plugins;
  for (Object const* plugin : Markup::GetChildren(Markup::GetChildren(session, "Plugins").at(0))) {
    plugins.push_back(Markup::GetName(plugin) + " " + Markup::Get(plugin, "name"));
    EXPECT_FALSE(Markup::GetChildren(plugin, "Property").empty());
  }
  // Counts single entries instead of comparing the list, so other plug-ins may be registered as
  // well.
  EXPECT_EQ(std::ranges::count(plugins, "Adapter ORVANE"), 1);
  EXPECT_EQ(std::ranges::count(plugins, "Parser Xerces"), 1);

  // Of the four saves above, the one inside `GetXML` and the one after the stop are missing.
  ASSERT_EQ(calls.size(), 2);
  EXPECT_EQ(Markup::Get(calls[0], "name"), "Save");
  EXPECT_TRUE(Markup::Get(calls[0], "context").ends_with("ORVANESchema:Document"));
  EXPECT_EQ(Markup::Get(calls[0], "contextId"), "");
  EXPECT_EQ(GetUri(calls[0]), folder_ / "a&b.xml");
  Object const* const saved = Markup::GetChildren(calls[0], "Returns").at(0);
  EXPECT_EQ(Markup::Get(saved, "hasError"), "false");
  EXPECT_TRUE(Markup::GetChildren(saved).empty());

  // Here the call was made on an element with an id; the document above has none, which gives an
  // empty text.
  EXPECT_EQ(Markup::Get(calls[1], "contextId"), "id3");
  EXPECT_EQ(Markup::GetChildren(Markup::GetChildren(calls[1], "Param").at(1)).size(), 1);  // the options
  Object const* const failed = Markup::GetChildren(calls[1], "Returns").at(0);
  EXPECT_EQ(Markup::Get(failed, "hasError"), "true");
  EXPECT_EQ(Markup::Get(Markup::GetChildren(failed, "Error").at(0), "severity"), "warning");
}

TEST_F(JournalTest, RefusesASecondOne) {
  EXPECT_EQ(JoinMessages(StopDebugSession()), "!2 Session Debug has not been started.");
  EXPECT_EQ(JoinMessages(StartDebugSession("", nullptr)), "!2 Empty filename.");
  // With an empty name the path is that of the folder itself, which can't be opened for writing.
  EXPECT_EQ(JoinMessages(StartDebugSession((folder_ / "").c_str(), nullptr)),
            "!2 Unable to open debug session file.");
  // This device opens but fails each write for lack of space, so a start must also notice that its
  // first text didn't get through.
  EXPECT_EQ(JoinMessages(StartDebugSession("/dev/full", nullptr)), "!2 Unable to open debug session file.");
  ASSERT_EQ(JoinMessages(Start()), "");
  EXPECT_TRUE(Save("a.xml"));
  EXPECT_EQ(JoinMessages(Start()), "!2 Session Debug has already been started.");
  EXPECT_EQ(JoinMessages(StopDebugSession()), "");
  // The refused start must not have emptied the file: the call saved before it is still there.
  EXPECT_EQ(Read().size(), 1);
}

/// Ends the process when somebody writes to it.
class DeadlyStream : public MemoryStream {
 protected:
  // Runs in the middle of `Save`, after the call was noted and before its `Returns` could be.
  int WriteBytes(void const*, int) override { _exit(1); }
};

TEST_F(JournalTest, IsWholeWhenTheProgramDies) {
  // Nothing stops the journal here, so the file must already have its end tag when the child
  // exits.
  InAnotherProcess([&] {
    Start();
    Save("a.xml");
  });
  EXPECT_EQ(Read().size(), 1);

  // Uses the same path again. The new journal replaces the old one, hence two calls below and not
  // three.
  InAnotherProcess([&] {
    Start();
    Save("a.xml");
    SaveTo(new DeadlyStream, *document_);
  });
  auto const calls = Read();
  ASSERT_EQ(calls.size(), 2);
  EXPECT_TRUE(HasReturned(calls[0]));
  EXPECT_FALSE(HasReturned(calls[1]));
}

TEST_F(JournalTest, EndsWhenItsDiskIsFull) {
  // Differs from 0, which the child returns when a check fails.
  int const wasFine = 3;
  int status = 0;
  pid_t const child = fork();
  ASSERT_GE(child, 0);
  if (child == 0) {
    // By default this signal ends a process that writes past its limit. Ignored, it lets the write
    // fail with an error instead.
    signal(SIGXFSZ, SIG_IGN);
    bool isFine = Start().Ok();
    isFine = isFine && SaveTo(new MemoryStream, *document_);
    // Leaves 100 bytes beyond the present size, too few for another call. The size is measured
    // because the description of the process varies in length.
    rlim_t const size = folder_.Read("journal.xml").size() + 100;
    rlimit const limit = {size, size};
    setrlimit(RLIMIT_FSIZE, &limit);
    // The save itself still succeeds, as its target is in memory; only the journal hits the limit,
    // and `StopDebugSession` tells of it.
    isFine = isFine && SaveTo(new MemoryStream, *document_);
    isFine = isFine && JoinMessages(StopDebugSession()) == "!258 Failure writing out to stream";
    _exit(isFine ? wasFine : 0);
  }
  ASSERT_EQ(waitpid(child, &status, 0), child);
  EXPECT_EQ(WEXITSTATUS(status), wasFine);
  // The call that didn't fit has left no broken markup behind: the file parses and lists the first
  // call alone.
  EXPECT_EQ(Read().size(), 1);
}

TEST_F(JournalTest, KeepsTheCallsOfThreadsApart) {
  ASSERT_EQ(JoinMessages(Start()), "");
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([] {
      Configuration object;
      // Each thread saves an object of its own, so the journal is what they share. 4 threads with
      // 25 rounds give the 100 calls expected below.
      for (int round = 0; round < 25; ++round) SaveTo(new MemoryStream, object);
    });
  }
  for (std::thread& thread : threads) thread.join();
  ASSERT_EQ(JoinMessages(StopDebugSession()), "");
  auto const calls = Read();
  EXPECT_EQ(calls.size(), 100);
  for (Object const* call : calls) EXPECT_TRUE(HasReturned(call));
}

}  // namespace
}  // namespace orvane_api
