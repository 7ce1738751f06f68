/*
 * Checks how `Pointer` takes a text apart, prints it again, and keeps parts, adapters and text in
 * step when they change. Tables pair an input with its expected results, and a loop runs each case
 * through the public methods. Parsing and printing are checked against each other, since a printed
 * text has to give the same pointer again. Adapter chains are compared through a helper that
 * writes them as one line of text.
 */
#include "orvane/core/pointer.h"

#include <gtest/gtest.h>

#include <string>

#include "orvane/core/testing/print_text.h"

namespace orvane_api {
namespace {

/// All adapters as "type=control", with a blank between them.
String GetChain(Pointer const& pointer) {
  String chain;
  for (int i = 0; i < pointer.GetAdapterCount(); ++i) {
    // No adapters give an empty text, and an adapter without a control string ends in "=", as in
    // "ORVANE=".
    if (i > 0) chain += u' ';
    chain += pointer.GetAdapterType(i) + "=" + pointer.GetControlString(i);
  }
  return chain;
}

// Scheme, port and query have no field here, so only the printed text covers them.
struct PartsCase {
  char const* text;
  char const* host;
  char const* path;
  char const* file;
  char const* extension;
  char const* fragment;
  char const* printed;  // the text itself where null
};

TEST(PointerTest, SplitsATextAndPrintsWhatParsesBack) {
  // Backslashes become slashes, and a ".." removes the folder before it, but stays where there is
  // none: "/a/b/../c/./d" gives "/a/c/d", while "/../a" is kept. A last dot with nothing behind it
  // belongs to the file, so "notes." has no extension, but ".config" is all extension. The last
  // "#" starts the fragment unless a "." or "/" follows: "a#b#c" has the fragment "c",
  // "my#file.xml" none.
  PartsCase const cases[] = {
      {"", "", "", "", "", "", nullptr},
      {"x.xml#id23", "", "", "x", "xml", "id23", nullptr},
      {"/x.xml", "", "/", "x", "xml", "", nullptr},
      {"/data/x", "", "/data", "x", "", "", nullptr},
      {"C:\\dir\\x.xml", "", "C:/dir", "x", "xml", "", "C:/dir/x.xml"},
      {"C:file.xml", "", "C:file.xml", "", "", "", nullptr},
      {"file:///C:/dir/x.xml", "", "C:/dir", "x", "xml", "", nullptr},
      {"file:///dir/x.xml", "", "/dir", "x", "xml", "", nullptr},
      {"file:///x.xml", "", "/", "x", "xml", "", nullptr},
      {"file:x.xml", "", "", "x", "xml", "", nullptr},
      {"http://host:8080/d/x.xml", "host", "/d", "x", "xml", "", nullptr},
      {"http://host:8080/", "host", "", "", "", "", nullptr},
      {"http://host", "host", "", "", "", "", "http://host/"},
      {"http://host/x.php?a=b/c#id1", "host", "", "x", "php", "id1", nullptr},
      {"http://host/parts/?id=5", "host", "/parts", "", "", "", nullptr},
      {"//server/share/x.xml", "server", "/share", "x", "xml", "", nullptr},
      {"\\\\server\\share\\x.xml", "", "//server/share", "x", "xml", "", "////server/share/x.xml"},
      {"d/a:b.xml", "", "d", "a:b", "xml", "", nullptr},
      {"..", "", "..", "", "", "", nullptr},
      {"lib//x.xml", "", "lib", "x", "xml", "", "lib/x.xml"},
      {"lib/notes.", "", "lib", "notes.", "", "", nullptr},
      {"lib/.config", "", "lib", "", "config", "", nullptr},
      // Dots
      {"/a/b/../c/./d/x.xml", "", "/a/c/d", "x", "xml", "", "/a/c/d/x.xml"},
      {"/../a/x.xml", "", "/../a", "x", "xml", "", nullptr},
      {"/a/../x.xml", "", "/", "x", "xml", "", "/x.xml"},
      {"lib/../x.xml", "", "", "x", "xml", "", "x.xml"},
      {"../../x.xml", "", "../..", "x", "xml", "", nullptr},
      {"C:/../x.xml", "", "C:/..", "x", "xml", "", nullptr},
      // Which "#" starts the fragment
      {"dir/my#file.xml", "", "dir", "my#file", "xml", "", nullptr},
      {"/C#/file", "", "/C#", "file", "", "", nullptr},
      {"a#b#c", "", "", "a#b", "", "c", nullptr},
      {"x.xml#", "", "", "x", "xml#", "", nullptr},
      {"#part.1", "", "", "", "", "part.1", nullptr},
  };
  for (PartsCase const& expected : cases) {
    SCOPED_TRACE(expected.text);
    String printed = expected.printed ? expected.printed : expected.text;
    // The second pointer is parsed from the normalised text and must have the same parts.
    // "lib//x.xml" prints as "lib/x.xml", and both give the folder "lib".
    for (Pointer const& pointer : {Pointer(expected.text), Pointer(printed)}) {
      EXPECT_EQ(pointer.GetHost(), expected.host);
      EXPECT_EQ(pointer.GetPath(), expected.path);
      EXPECT_EQ(pointer.GetFile(), expected.file);
      EXPECT_EQ(pointer.GetExtension(), expected.extension);
      EXPECT_EQ(pointer.GetFragment(), expected.fragment);
      EXPECT_EQ(pointer.GetString(), printed);
    }
  }
}

struct ChainCase {
  char const* text;
  char const* chain;
  char const* printed;
};

TEST(PointerTest, ReadsTheAdaptersOfAFragment) {
  // A plain id is a chain of one ORVANE adapter and prints in the short form. A locator with a "."
  // or "/" keeps the long form: in "x.xml#part.1" the "#" would count as part of the file name.
  // The type "qZV" is read as ORVANE. An id behind "qZVDef/" becomes an adapter of its own, though
  // no "-doc" announces it. An adapter of another type stays in the text if ORVANE follows it,
  // even when that one has no control string.
  ChainCase const cases[] = {
      {"#id23", "ORVANE=id23", "#id23"},
      {"x.xml#ORVANE(ORVANE-doc/id5)", "ORVANE=id5", "x.xml#id5"},
      {"x.xml#ORVANE(ORVANE-doc/part.1)", "ORVANE=part.1", "x.xml#ORVANE(ORVANE-doc/part.1)"},
      {"x.xml#ORVANE(ORVANE-doc/a-docked.1)", "ORVANE=a-docked.1", "x.xml#ORVANE(ORVANE-doc/a-docked.1)"},
      {"#ORVANE(ORVANE-doc/a/b)", "ORVANE=a/b", "#ORVANE(ORVANE-doc/a/b)"},
      {"#orvane(VLB-doc/RootDef/ORVANE-doc/id5)", "VLB=RootDef ORVANE=id5",
       "#ORVANE(VLB-doc/RootDef/ORVANE-doc/id5)"},
      {"#ORVANE(STREAM-doc/0000012345/ORVANE-doc)",
       "STREAM=0000012345 ORVANE=", "#ORVANE(STREAM-doc/0000012345/ORVANE-doc)"},
      {"file.xml#ORVANE(STREAM-doc/x#y/ORVANE-doc)",
       "STREAM=x#y ORVANE=", "file.xml#ORVANE(STREAM-doc/x#y/ORVANE-doc)"},
      {"#ORVANE(STREAM-doc)", "STREAM=", ""},
      {"x.xml#qZV(qZV-doc/part.1)", "ORVANE=part.1", "x.xml#ORVANE(ORVANE-doc/part.1)"},
      {"x.vlb#qZV(VLB-doc/a/qZVDef/id5)", "VLB=a/qZVDef ORVANE=id5",
       "x.vlb#ORVANE(VLB-doc/a/qZVDef/ORVANE-doc/id5)"},
  };
  for (ChainCase const& expected : cases) {
    SCOPED_TRACE(expected.text);
    Pointer pointer(expected.text);
    EXPECT_EQ(GetChain(pointer), expected.chain);
    EXPECT_EQ(pointer.GetString(), expected.printed);
  }
}

TEST(PointerTest, RefusesAChainThatIsNotClosed) {
  // Starts with a file and an adapter of its own, so that anything left over from the old text
  // shows.
  Pointer pointer("y.xml#id1");
  Result result = pointer.Parse("x.xml#ORVANE(ORVANE-doc");
  EXPECT_EQ(result.GetCode(), 517);
  EXPECT_EQ(result.GetMessage(), "Orvane Pointer error, missing \")\":x.xml#ORVANE(ORVANE-doc");
  // The failed call has already replaced the parts and dropped the old adapter, but `GetString`
  // still returns the text from before. A caller must look at the result before using either.
  EXPECT_EQ(pointer.GetFile(), "x");
  EXPECT_FALSE(pointer.HasPtrFragment());
  EXPECT_EQ(pointer.GetString(), "y.xml#id1");
}

TEST(PointerTest, DerivesThePathsFromTheParts) {
  struct {
    char const *text, *base, *full, *absolute, *net;
    bool isRelative;
  } const cases[] = {
      {"x.xml", "", "x.xml", "x.xml", "", true},
      {"/x.xml", "/", "/x.xml", "/x.xml", "/", false},
      {"d/x.xml", "d", "d/x.xml", "d/x.xml", "d", true},
      {"C:/x.xml", "C:", "C:/x.xml", "C:/x.xml", "C:", false},
      {"file:///d/x.xml", "/d", "/d/x.xml", "file:/d/x.xml", "file:///d", false},
      {"file:///C:/x.xml", "C:", "C:/x.xml", "file:C:/x.xml", "file:///C:", false},
      {"http://host/x.xml", "//host/", "//host/x.xml", "http://host/x.xml", "http://host/", false},
  };
  for (auto const& expected : cases) {
    SCOPED_TRACE(expected.text);
    Pointer pointer(expected.text);
    EXPECT_EQ(pointer.GetBasePath(), expected.base);
    EXPECT_EQ(pointer.GetFullPath(), expected.full);
    EXPECT_EQ(pointer.GetAbsolutePath(), expected.absolute);
    EXPECT_EQ(pointer.GetNetPath(), expected.net);
    // Compares an int with a bool, so `IsRelative` has to return exactly 1, not just a value other
    // than 0.
    EXPECT_EQ(pointer.IsRelative(), expected.isRelative);
    // The getters above have filled their caches, so this fails if `SetFileName` leaves an old
    // full path behind. The new name has no dot, which must also clear the extension "xml".
    pointer.SetFileName("y");
    EXPECT_TRUE(pointer.GetFullPath().EndsWith("y"));
    EXPECT_TRUE(pointer.GetExtension().IsEmpty());
  }
}

TEST(PointerTest, ChangesTheChainAndItsText) {
  Pointer pointer("x.vlb");
  pointer.Add("qZV", "id5");
  EXPECT_EQ(pointer.GetString(), "x.vlb#id5");
  pointer.Insert(0, "VLB", "RootDef");
  EXPECT_EQ(pointer.GetString(), "x.vlb#ORVANE(VLB-doc/RootDef/ORVANE-doc/id5)");
  // Goes to the last adapter, which is ORVANE at index 1. It therefore survives the removal of
  // index 0, and its "." keeps the text in the long form.
  pointer.SetLocatorString("part.7");
  pointer.Remove(0);
  EXPECT_EQ(pointer.GetString(), "x.vlb#ORVANE(ORVANE-doc/part.7)");
  // A locator that looks like a chain must be printed inside a real one, or parsing would read it
  // as adapters.
  pointer.SetLocatorString("ORVANE(7)");
  EXPECT_EQ(GetChain(Pointer(pointer.GetString())), "ORVANE=ORVANE(7)");
  pointer.SetLocatorString("part.7");

  // One adapter is left, so -1 and 1 lie just outside. `Insert` would append at 1, which equals
  // the count, so it gets the doubled index, -2 or 2.
  for (int outside : {-1, 1}) {
    pointer.Remove(outside);
    pointer.SetAdapterType(outside, "X");
    pointer.SetControlString(outside, "X");
    pointer.Insert(outside * 2, "X", "X");
    EXPECT_TRUE(pointer.GetAdapterType(outside).IsEmpty());
    EXPECT_TRUE(pointer.GetControlString(outside).IsEmpty());
  }
  EXPECT_EQ(GetChain(pointer), "ORVANE=part.7");

  pointer.SetFragment("#id.8");
  EXPECT_EQ(pointer.GetLocatorString(), "id.8");
  // `SetFragment` takes "id.8" whole, but a text ending in "#id.8" would parse as a file name. The
  // round trip shows that the text holds the long form.
  EXPECT_EQ(Pointer(pointer.GetString()).GetLocatorString(), "id.8");
  pointer.Reset();
  EXPECT_EQ(pointer.GetPort(), 80);
  EXPECT_FALSE(pointer.IsValid());
}

TEST(PointerTest, EnsuresTheFormatOfTheDocument) {
  // A last adapter of the wanted format keeps its locator. One of another format stays if it has a
  // control string, and ORVANE is added behind it: "VLB=RootDef" becomes "VLB=RootDef ORVANE=".
  // With an empty control string it gives way to the new format, or disappears for "unset".
  struct {
    char const *text, *format, *chain;
  } const cases[] = {
      {"x.xml", "ORVANE", "ORVANE="},
      {"x.xml", "unset", ""},
      {"x.xml#id5", "ORVANE", "ORVANE=id5"},
      {"x.vlb#ORVANE(VLB-doc/RootDef)", "ORVANE", "VLB=RootDef ORVANE="},
      {"#ORVANE(VLB-doc)", "ORVANE", "ORVANE="},
      {"#ORVANE(VLB-doc)", "unset", ""},
      {"#ORVANE(VLB-doc/a)", "", "VLB=a"},
  };
  for (auto const& expected : cases) {
    SCOPED_TRACE(expected.text);
    Pointer pointer(expected.text);
    pointer.EnsureFormat(expected.format);
    EXPECT_EQ(GetChain(pointer), expected.chain);
  }
}

TEST(PointerTest, IsEqualForElementsOfOneDocument) {
  // Only the last control string is left out, so VLB adapters with "a" and "b" in front of ORVANE
  // make a difference. The number of adapters counts too: "x.xml" has none and "x.xml#id1" has
  // one. No scheme equals "file:".
  struct {
    char const *a, *b;
    bool areEqual;
  } const cases[] = {
      {"x.xml#id1", "x.xml#id2", true},
      {"x.xml", "file:x.xml", true},
      {"/x.xml", "file:///x.xml", true},
      {"x.xml", "./x.xml", true},
      {"lib/x.xml", "./lib/x.xml", true},
      {"x.xml", "X.xml", false},
      {"x.xml", "x.xml#id1", false},
      {"/x.xml", "x.xml", false},
      {"http://h/x.xml", "http://h:81/x.xml", false},
      {"x.vlb#ORVANE(VLB-doc/a/ORVANE-doc)", "x.vlb#ORVANE(VLB-doc/b/ORVANE-doc)", false},
  };
  for (auto const& expected : cases) {
    EXPECT_EQ(Pointer(expected.a) != Pointer(expected.b), !expected.areEqual)
        << expected.a << " " << expected.b;
  }
}

// The flags are sums: 7 is `kSpaces`, `kHashes` and `kPercents` together, 8 is `kLocator` alone.
struct EscapeCase {
  char const* text;
  char const* escaped;
  unsigned long escapes;
};

TEST(PointerTest, EscapesAndUnescapes) {
  // Percents must be escaped too if the way back is to be exact: "%23" becomes "%2523", which
  // unescapes to "%23" and not to "#". With `kLocator` the place decides: the first "?" and the
  // "#" of the fragment stay, while a "/" or another "?" behind the first becomes "%2f" or "%3f".
  EscapeCase const cases[] = {
      {"a b#c%d", "a%20b%23c%25d", 7},
      {"%23", "%2523", 4},
      {"a b#c", "a b%23c", 2},
      {"x.xml?a/b", "x.xml?a%2fb", 8},
      {"x.xml#id%1", "x.xml#id%251", 8},
      {"a b%.xml?x/y?z:@,$ #id 1", "a%20b%25.xml?x%2fy%3fz%3a%40%2c%24%20#id%201", 8},
      {"my#file.xml", "my%23file.xml", 8},
      {"a\nb.xml#\a", "a%0ab.xml#%07", 8},
  };
  for (EscapeCase const& expected : cases) {
    String text(expected.text);
    // Input and output are the same string, so both functions must cope with overwriting what they
    // read.
    Pointer::EscapeString(text, text, expected.escapes);
    EXPECT_EQ(text, expected.escaped);
    Pointer::UnescapeString(text, text, expected.escapes);
    EXPECT_EQ(text, expected.text);
  }
}

TEST(PointerTest, UnescapesWhatOthersWrote) {
  // Escaped bytes that form UTF-8 become one character: "%C3%A9" is U+00E9. A lone "%E9" is no
  // complete sequence and stands for the character with that number. A "%" without two hex digits
  // stays, and so does "%00".
  struct {
    char const* text;
    char16_t const* unescaped;
  } const cases[] = {
      {"%41%42c", u"ABc"},
      {"ab%", u"ab%"},
      {"%41%", u"A%"},
      {"%C3%A9%c3%a9x", u"\u00E9\u00E9x"},
      {"%F0%9F%94%A9", u"\U0001F529"},
      {"%E9", u"\u00E9"},
      {"100%zz%00", u"100%zz%00"},
  };
  for (auto const& expected : cases) {
    String text;
    Pointer::UnescapeString(expected.text, text, Pointer::kLocator);
    EXPECT_EQ(text, String(expected.unescaped)) << expected.text;
  }
  String text;
  // Only "%20" is converted under `kSpaces`; "%41" stays although it is a valid escape.
  Pointer::UnescapeString("%41%20%2", text, Pointer::kSpaces);
  EXPECT_EQ(text, "%41 %2");
}

TEST(PointerRefTest, HoldsAPointer) {
  PointerRef empty, parsed(u"x.xml#id5");
  // A default `PointerRef` already owns an empty pointer, so `Get()` can be used at once.
  EXPECT_TRUE(empty.Get()->GetString().IsEmpty());
  EXPECT_EQ(parsed.Get()->GetLocatorString(), "id5");
}

}  // namespace
}  // namespace orvane_api
