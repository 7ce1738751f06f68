/*
 * Tests the native adapter on real files in a temporary folder. SetPlace builds a chain for a
 * place, and Send runs one operation through it and returns the messages as text, so an empty
 * string means that nothing was reported. One resolver and one set of options serve all operations
 * of a test, which lets a later import find what an earlier one loaded. Documents outlive the
 * chain that loaded them, so tests delete them with DestroyAll.
 */
#include "orvane/documents/internal/native_adapter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/pointer.h"
#include "orvane/core/string_constant.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/core/testing/temporary_folder.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/library.h"
#include "orvane/documents/load.h"
#include "orvane/documents/uri_resolver.h"

namespace orvane_adapter {

using namespace orvane_api;

namespace {

using ::testing::EndsWith;
using ::testing::HasSubstr;
using ::testing::Not;

// The unset date and the empty author are what an export fills in, while the time is valid and has
// to stay. The one element has an id to search for.
constexpr char kDocument[] =
    "<ORVANE xmlns=\"" ORVANE_SCHEMAS
    "ORVANESchema\" schemaVersion=\"6\" date=\"unset\" time=\"07:05:00\" author=\"\">"
    "<ProductDef id=\"id1\"></ProductDef></ORVANE>";

/// A chain of the native adapter and one below it that opens the place.
class NativeAdapterTest : public ::testing::Test {
 protected:
  void SetPlace(std::string const& path) {
    Pointer pointer(path.c_str());
    pointer.EnsureFormat("ORVANE");
    chain_.reset();
    chain_ = std::make_unique<AdapterRef>(pointer, nullptr);
  }
  /// Returns what the operation reports.
  std::string Send(int operation, Array<Handle>& documents,
                   std::vector<std::pair<int, void*>> const& more = {}) {
    // Each message becomes a line with code, slash, severity and text, such as "2/3 Cannot open
    // file: ...". The request is given addresses, so what they point to must live until Process
    // returns.
    Result result;
    PluginProcessData data(operation);
    data.Set(kResultKey, &result);
    data.Set(kConfigurationKey, &options);
    data.Set(kDocumentsKey, &documents);
    data.Set(kResolverKey, &resolver);
    for (auto const& [key, value] : more) data.Set(key, value);
    (*chain_)->Process(&data);
    std::string messages;
    for (int i = 0; i < result.NumberOfErrors(); ++i) {
      Error const& error = *result.GetError(i);
      messages += std::to_string(error.GetCode()) + "/" +
                  std::to_string(static_cast<int>(error.GetSeverity())) + " " +
                  ToUtf8(error.GetMessage().View()) + "\n";
    }
    return messages;
  }
  void DestroyAll(Array<Handle>& documents) {
    EXPECT_EQ(Send(ORVANE_OP_ADAPTER_DESTROY, documents), "");
    // The handles would otherwise lead to deleted objects.
    documents.RemoveAll();
  }

  TemporaryFolder folder;
  Configuration options;
  URIResolver resolver;

 private:
  // Declared last and so destroyed first, while the resolver, the options and the folder still
  // exist.
  std::unique_ptr<AdapterRef> chain_;
};

TEST_F(NativeAdapterTest, ImportsWhatIsLoadedAndLoadsAnew) {
  SetPlace(folder.Write("a.xml", kDocument));
  Array<Handle> documents;
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_IMPORT, documents), "");
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_IMPORT, documents), "");
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_LOAD, documents), "");
  ASSERT_EQ(documents.GetSize(), 3);
  EXPECT_EQ(documents[0], documents[1]);
  EXPECT_NE(documents[0].GetObject(), documents[2].GetObject());
  // The first two handles share one object, which must not be deleted twice.
  documents.RemoveAt(1);
  DestroyAll(documents);
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_IMPORT, documents), "");  // a deleted document is read again
  ASSERT_EQ(documents.GetSize(), 1);
  EXPECT_TRUE(documents[0].GetObject()->ResolveId("id1"));
  DestroyAll(documents);
}

TEST_F(NativeAdapterTest, LocatesElements) {
  SetPlace(folder.Write("a.xml", kDocument));
  Array<Handle> documents;
  Send(ORVANE_OP_ADAPTER_LOAD, documents);
  ASSERT_EQ(documents.GetSize(), 1);
  Object* element = documents[0].GetObject()->ResolveId("id1");
  int data = 0;
  // Neither handle is the document itself: the element leads to its root, and the plain data has
  // no object and is skipped. So a locator finds one target at most, although two handles are
  // searched.
  Handle const handles[] = {Handle(element),
                            Handle(&data, "QJ")};  // data that isn't an object has no elements
  Array<Handle> elements(2, handles);
  for (auto [text, expected] : {std::pair<char const*, Object*>{"id1", element},
                                {"id=id1", element},
                                {"", documents[0].GetObject()},
                                {"id7", nullptr}}) {
    String locator = text;
    Array<Handle> found;
    EXPECT_EQ(Send(ORVANE_OP_ADAPTER_LOCATE, elements, {{kLocatorKey, &locator}, {kTargetsKey, &found}}), "");
    EXPECT_EQ(found.GetSize(), expected ? 1 : 0) << text;
    EXPECT_EQ(found.GetSize() == 1 ? found[0].GetObject() : nullptr, expected) << text;
  }
  // The element has an owner, so the operation leaves it alone and its document still finds it.
  Send(ORVANE_OP_ADAPTER_DESTROY, elements);  // belongs to its document
  EXPECT_EQ(documents[0].GetObject()->ResolveId("id1"), element);
  DestroyAll(documents);
}

TEST_F(NativeAdapterTest, StampsWhatItExports) {
  SetPlace(folder.Write("a.xml", kDocument));
  Array<Handle> documents;
  Send(ORVANE_OP_ADAPTER_LOAD, documents);
  // Save must leave author and date as they are; only the export below adds them.
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_SAVE, documents), "");
  EXPECT_THAT(folder.Read("a.xml"), Not(HasSubstr("ORVANE Adapter")));
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_EXPORT, documents), "");
  std::string const text = folder.Read("a.xml");
  EXPECT_THAT(text, HasSubstr("author=\"ORVANE Adapter\""));
  EXPECT_THAT(text, HasSubstr("time=\"07:05:00\""));
  EXPECT_THAT(text, ::testing::ContainsRegex("date=\"[0-9]{4}-[0-9]{2}-[0-9]{2}\""));
  DestroyAll(documents);
}

TEST_F(NativeAdapterTest, NamesTheLibraryInTheHeaderWhenAsked) {
  SetPlace(folder.Write("a.xml", kDocument));
  Array<Handle> documents;
  Send(ORVANE_OP_ADAPTER_LOAD, documents);
  options.Set("adapters/ORVANE/export/orvane_sdk_version", "true");
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_SAVE, documents), "");
  EXPECT_THAT(folder.Read("a.xml"), HasSubstr("name=\"Orvane SDK\""));
  // The header goes into the text alone: the document in memory must not gain one.
  Array<Object*> headers;
  documents[0].GetObject()->GetElementsByField("Header", headers);
  EXPECT_EQ(headers.GetSize(), 0);
  DestroyAll(documents);
}

TEST_F(NativeAdapterTest, ReportsEachFault) {
  Array<Handle> documents;
  SetPlace(folder / "none.xml");
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_LOAD, documents), "2/3 Cannot open file: " + folder / "none.xml" + "\n");
  SetPlace(folder.Write("other.xml", "<other/>"));
  EXPECT_THAT(Send(ORVANE_OP_ADAPTER_LOAD, documents), EndsWith("\n4/3 No suitable root element found\n"));
  EXPECT_EQ(documents.GetSize(), 0);

  // Lacks the bit for handles, so the adapter refuses before it looks at any document.
  unsigned mode = 0x10002;
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_GET, documents, {{kModeKey, &mode}}),
            "522/3 ORVANE Adapter: can only \"GET\" Handles (ORVANE_ADAPTER_GET_MODE_HANDLE).\n");
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_INITALISE, documents),
            "6/2 ORVANE::ORVANE_OP_ADAPTER_INITALISE not implemented.\n");

  SetPlace(folder.Write("a.xml", kDocument));
  Send(ORVANE_OP_ADAPTER_LOAD, documents);
  // On Linux, /dev/full can be opened, but writing to it fails as if the disk were full. The link
  // gives the device a name with the extension of a document.
  std::filesystem::create_symlink("/dev/full", folder / "full.xml");
  SetPlace(folder / "full.xml");
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_SAVE, documents),
            "4/3 ORVANE Adapter: Exception whilst saving stream full.xml: Failure writing out to stream\n");
  SetPlace(folder / "none/a.xml");
  EXPECT_EQ(Send(ORVANE_OP_ADAPTER_SAVE, documents), "2/3 Cannot open file: " + folder / "none/a.xml" + "\n");
  Result result;
  // Outside a chain the adapter has no context. The loaded document matters too, since Save
  // returns without a message when it has no object.
  NativeAdapter alone;
  PluginProcessData data(ORVANE_OP_ADAPTER_SAVE);
  data.Set(kResultKey, &result);
  data.Set(kDocumentsKey, &documents);
  alone.Process(&data);
  EXPECT_EQ(result.GetMessage(), String("ORVANE Adapter: invalid context."));
  DestroyAll(documents);
}

TEST_F(NativeAdapterTest, KeepsTheTextThatNoStyleSheetCanChange) {
  SetPlace(folder.Write("a.xml", kDocument));
  Array<Handle> documents;
  Send(ORVANE_OP_ADAPTER_LOAD, documents);
  // No such style sheet exists, so the save has to report something, yet the file must still hold
  // the document's text.
  options.Set("adapters/ORVANE/export/transform", "none.xsl");
  EXPECT_NE(Send(ORVANE_OP_ADAPTER_SAVE, documents), "");
  EXPECT_THAT(folder.Read("a.xml"), HasSubstr("<ProductDef id=\"id1\">"));
  DestroyAll(documents);
}

}  // namespace
}  // namespace orvane_adapter
