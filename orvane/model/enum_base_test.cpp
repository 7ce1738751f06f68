/*
 * Checks EnumBase through a small subclass that opens up its protected constructors, Assign and
 * Equals. Two tables hold the text "red" at different places, which tells a comparison by text
 * from one by index. The cases cover entries, kept texts, refused changes, concurrent reads and
 * the numbers that Init gives out.
 */
#include "orvane/model/enum_base.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "orvane/core/exception.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/model/internal/classes/enum_table.h"

namespace orvane_api {
namespace {

int colourKind = EnumBase::Init();
constexpr char const* kColours[] = {"unset", "red", "dark,red"};
// Takes the address of colourKind, not its value, so the table can be constant-initialised
// although that number is only set at start-up.
constinit EnumTable const kColourTable("Colour", kColours, &colourKind);
constexpr char const* kSignals[] = {"unset", "green", "red"};
constinit EnumTable const kSignalTable("Signal", kSignals, &colourKind);

/// An enumeration like those that the schema compiler generates.
class eColour : public EnumBase {
 public:
  explicit eColour(EnumTable const& table = kColourTable) : EnumBase(table, Entry(0)) {}
  constexpr explicit eColour(int entry) : EnumBase(kColourTable, Entry(entry)) {}
  explicit eColour(char const* text, EnumTable const& table = kColourTable) : EnumBase(table, text) {}
  explicit eColour(String const& text) : EnumBase(kColourTable, text) {}
  using EnumBase::Assign;
  using EnumBase::Equals;
};

// Compiles only while the constructor from an entry stays constexpr.
constinit eColour eColourRed(1);

TEST(EnumBaseTest, TextsOfTheTableAreEntries) {
  for (char const* text : {"unset", "red", "dark,red"}) {
    EXPECT_EQ(eColour(text).ToString(), text);
    EXPECT_TRUE(eColour(text).Equals(eColour(String(text))));
    EXPECT_EQ(&eColour(text).ToString(), &eColour(String(text)).ToString()) << "one text serves all";
  }
  EXPECT_EQ(eColour().ToString(), "unset");
  EXPECT_EQ(eColour(static_cast<char const*>(nullptr)).ToString(), "unset");
  EXPECT_EQ(eColour(String()).ToString(), "unset");
  EXPECT_TRUE(eColour("red").Equals(eColourRed));
  // "red" is entry 1 of kColourTable but entry 2 of kSignalTable.
  EXPECT_TRUE(eColour("red").Equals(eColour("red", kSignalTable))) << "the texts count, not their places";
}

TEST(EnumBaseTest, OtherTextsAreKept) {
  // The empty literal isn't null, so it is kept under a negative index and differs from the unset
  // entry 0.
  for (char const* text : {"Red", "red ", "dark, red", "", "unse", "r\u00f6d"}) {
    eColour other(text);
    EXPECT_EQ(other.ToString(), String(text));
    EXPECT_TRUE(other.Equals(eColour(text)));
    EXPECT_FALSE(other.Equals(eColour("blue")));
    EXPECT_FALSE(other.Equals(eColour()));
  }
  eColour copy = eColour("blue");
  EXPECT_EQ(copy.ToString(), "blue");
}

TEST(EnumBaseTest, SetRefusesOtherTexts) {
  eColour colour("red");
  EXPECT_EQ(colour.Set("blue"), 0);
  EXPECT_EQ(colour.Set(""), 0);
  EXPECT_EQ(colour.ToString(), "red");
  EXPECT_EQ(colour.Set(String("dark,red")), 1);
  EXPECT_EQ(colour.ToString(), "dark,red");
  // Unlike the empty literal above, an empty String means unset and is accepted.
  EXPECT_EQ(colour.Set(String()), 1);
  EXPECT_EQ(colour.ToString(), "unset");

  try {
    colour.Assign("blue");
    FAIL() << "blue is no colour";
  } catch (Exception const& refusal) {
    EXPECT_EQ(refusal.GetCode(), 2);
    EXPECT_EQ(refusal.GetMessage(), "blue is not a valid eColour");
  }
}

TEST(EnumBaseTest, ThreadsShareConstants) {
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([] {
      for (int round = 0; round < 1000; ++round) ASSERT_EQ(eColourRed.ToString(), u"red");
    });
  }
  // Destroying a thread that is still joinable would end the program.
  for (std::thread& thread : threads) thread.join();
}

TEST(EnumBaseTest, KindsAreDistinctAndAbovePlainOnes) {
  EXPECT_GT(colourKind, 10000);
  int kind = EnumBase::Init();
  // Holds only while nothing else calls Init between these two calls.
  EXPECT_EQ(EnumBase::Init(), kind + 1);
}

}  // namespace
}  // namespace orvane_api
