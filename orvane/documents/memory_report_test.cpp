/*
 * Checks the memory report by reading it back as XML and adding it up again. `Report` produces the
 * text, and `Check` goes down the detail elements, compares each total with its parts and gathers
 * `Sums`, which are then held against the summary. Further tests cover the brief form, an empty
 * object, null arguments and a very deep tree.
 */
#include "orvane/documents/memory_report.h"

#include <gtest/gtest.h>

#include <map>

#include "orvane/core/memory_stream.h"
#include "orvane/documents/testing/markup.h"
#include "orvane/documents/testing/sample_document.h"

namespace orvane_api {
namespace {

std::string Report(Object* object, Configuration* options = nullptr) {
  MemoryStream stream;
  EXPECT_EQ(JoinMessages(MemoryUsageStats(object, &stream, options)), "");
  unsigned long length = 0;
  stream.GetLength(length);
  return {static_cast<char const*>(stream.GetBuffer()), length};
}

std::uint64_t GetNumber(Object const* element, char const* attribute) {
  return std::stoull(Markup::Get(element, attribute));
}

struct Sums {
  std::uint64_t objects = 0, records = 0;
  std::map<std::string, std::uint64_t> kinds;
};

/// Checks each total against the sum of the records below it.
void Check(Object const* record, Sums& sums) {
  ++sums.records;
  if (Markup::GetName(record) == "ClassData") ++sums.objects;
  // Objects land under "unset", which the summary doesn't list, so they don't disturb the kinds
  // that are compared later.
  sums.kinds[Markup::Get(record, "fieldType")] += GetNumber(record, "memoryAllocated");
  std::uint64_t allocated = GetNumber(record, "memoryAllocated"), used = GetNumber(record, "memoryUsed");
  EXPECT_GE(allocated, used);
  // A child's total already covers everything below it, so one level is enough: own memory of 40
  // and children with 100 and 60 must give a total of 200.
  for (Object const* child : Markup::GetChildren(record)) {
    allocated += GetNumber(child, "totalMemoryAllocated");
    used += GetNumber(child, "totalMemoryUsed");
    Check(child, sums);
  }
  EXPECT_EQ(GetNumber(record, "totalMemoryAllocated"), allocated);
  EXPECT_EQ(GetNumber(record, "totalMemoryUsed"), used);
}

TEST(MemoryReport, AddsUp) {
  Object* document = nullptr;
  ASSERT_TRUE(LoadDocument(kSampleDocument, Configuration(), document).Ok());
  std::unique_ptr<Object> const owned(document);
  // Give the report a namespace of its own, since the vocabulary has an element "ClassData", too.
  std::string text = Report(document);
  // The first " type=" belongs to the root element. " fieldType=" can't match, because another
  // letter follows its space.
  text.replace(text.find(" type="), 0, " xmlns=\"urn:report\"");
  Markup const report(text);
  ASSERT_EQ(Markup::GetName(report.GetRoot()), "ORVANEDebug");
  EXPECT_EQ(Markup::Get(report.GetRoot(), "type"), "memory");

  auto const details = Markup::GetChildren(report.GetRoot(), "ClassData");
  ASSERT_EQ(details.size(), 1);
  EXPECT_EQ(Markup::Get(details[0], "name"), "Document");
  Sums sums;
  Check(details[0], sums);
  EXPECT_EQ(sums.objects, 9);

  Object const* const summary = Markup::GetChildren(report.GetRoot(), "Summary").at(0);
  EXPECT_EQ(GetNumber(summary, "numberOfObjects"), sums.objects);
  EXPECT_EQ(GetNumber(summary, "memoryAllocated"), GetNumber(details[0], "totalMemoryAllocated"));
  EXPECT_EQ(GetNumber(summary, "memoryUsed"), GetNumber(details[0], "totalMemoryUsed"));
  Object const* const fields = Markup::GetChildren(summary, "Fields").at(0);
  // Objects and values together, as `Check` counts them.
  EXPECT_EQ(GetNumber(fields, "number"), sums.records);
  auto const kinds = Markup::GetChildren(fields, "Field");
  ASSERT_EQ(kinds.size(), 13);
  EXPECT_EQ(Markup::Get(kinds[0], "fieldType"), "string");
  for (Object const* kind : kinds) {
    // A kind that the document doesn't use gets 0 from the map, and its line in the summary must
    // say the same.
    EXPECT_EQ(GetNumber(kind, "totalMemAllocated"), sums.kinds[Markup::Get(kind, "fieldType")]);
  }
}

TEST(MemoryReport, LeavesOutTheDetailsWhenAsked) {
  Object* document = nullptr;
  ASSERT_TRUE(LoadDocument(kSampleDocument, Configuration(), document).Ok());
  std::unique_ptr<Object> const owned(document);
  Configuration options;
  options.Set("orvane/debug/memory_summary_only", "true");  // no effect: not in capitals
  std::string const all = Report(document, &options);
  options.Set("orvane/debug/memory_summary_only", "TRUE");
  std::string const summary = Report(document, &options);
  // Cut off where the brief report has its closing tag, the full report must be equal to it. So
  // the summary has to come before the details and be the same in both.
  EXPECT_EQ(all.substr(0, summary.find("</ORVANEDebug>")) + "</ORVANEDebug>", summary);
  EXPECT_NE(all.find("<ClassData"), all.npos);
}

TEST(MemoryReport, KnowsNoShareOfNothing) {
  Configuration const empty;
  std::string const report = Report(const_cast<Configuration*>(&empty));
  // Shares of zero bytes must not end in 0 divided by 0, which would print as "nan".
  EXPECT_NE(report.find("memoryWasted=\"0%\""), report.npos) << report;
  EXPECT_EQ(report.find("nan"), report.npos);
}

TEST(MemoryReport, RefusesMissingArguments) {
  Configuration object;
  MemoryStream stream;
  EXPECT_EQ(JoinMessages(MemoryUsageStats(nullptr, &stream, nullptr)), "!19 1:object");
  EXPECT_EQ(JoinMessages(MemoryUsageStats(&object, nullptr, nullptr)), "!19 2:stream");
}

TEST(MemoryReport, GoesDownAnyDepth) {
  Configuration root;
  Configuration* deepest = &root;
  // With the root this makes 100001 objects. A walk that called itself for each level could run
  // out of call stack here. `Check` is such a walk, so this test only searches the text.
  for (int depth = 0; depth < 100'000; ++depth) deepest = deepest->AddConfiguration();
  EXPECT_NE(Report(&root).find("numberOfObjects=\"100001\""), std::string::npos);
}

}  // namespace
}  // namespace orvane_api
