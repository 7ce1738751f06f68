// The memory that the report finds in a document, and the time that the report takes.

#include <cstdlib>
#include <filesystem>

#include "topic.h"

namespace {

// These index a Costs array, and kFigures gives its length. kGained, kReported, kSaved and
// kDetailed are bytes, the others seconds. Best keeps the lowest value of each figure separately,
// so a printed ratio can combine two rounds.
enum Figure { kGained, kReported, kSave, kSaved, kSummary, kDetails, kDetailed, kFigures };

double ReportTo(orvane_api::Stream& stream, orvane_api::Object* document, char const* summaryOnly) {
  // The options are set before the clock starts, so the time covers the report alone. "TRUE" asks
  // for the summary, an empty text for the details.
  orvane_api::Configuration options;
  options.Set("orvane/debug/memory_summary_only", summaryOnly);
  double const start = Seconds();
  Require(orvane_api::MemoryUsageStats(document, &stream, &options).Ok(), "a report");
  return Seconds() - start;
}

double GetTotal(orvane_api::MemoryStream const& report) {
  // Reads the number behind the first memoryAllocated attribute. atof stops at the closing quote,
  // so memoryAllocated="2048" gives 2048.
  std::string const text(static_cast<char const*>(report.GetBuffer()));
  std::string const before = "memoryAllocated=\"";
  return std::atof(text.c_str() + text.find(before) + before.size());
}

Costs<kFigures> MeasureReport(std::string const& path, std::string const& warmUp) {
  Initialise();
  // What this first load leaves allocated is already in memoryBefore, so it isn't charged to the
  // document.
  delete Load(warmUp);
  Costs<kFigures> figures;
  double const memoryBefore = Memory();
  orvane_api::Object* const document = Load(path);
  figures[kGained] = Memory() - memoryBefore;

  orvane_api::MemoryStream summary;
  figures[kSummary] = ReportTo(summary, document, "TRUE");
  figures[kReported] = GetTotal(summary);

  std::string const written = path + ".report";
  orvane_api::FileStream details(written.c_str(), orvane_api::kWriteMode);
  figures[kDetails] = ReportTo(details, document, "");
  // Closed before its size is taken, as output still in a buffer would be missing from the size.
  details.Close();
  figures[kDetailed] = std::filesystem::file_size(written);
  std::filesystem::remove(written);

  double const start = Seconds();
  Require(document->Save((path + ".saved").c_str(), nullptr).Ok(), "a save");
  figures[kSave] = Seconds() - start;
  figures[kSaved] = std::filesystem::file_size(path + ".saved");
  return figures;
}

class MemoryReport : public Topic {
 public:
  void Measure(Documents const& documents) override {
    one_.Measure([&] { return MeasureReport(documents.one[0], documents.warmUp); });
    large_.Measure([&] { return MeasureReport(documents.large, documents.warmUp); });
  }

  void Print(Documents const&) const override {
    auto const printTotal = [](char const* what, Best<kFigures> const& figures) {
      PrintRow(what, "MB", figures[kReported] / 1e6, "0.9 to 1.1",
               Yardstick{"gained by loading it", figures[kGained] / 1e6});
    };
    printTotal("Memory that the report finds in a document", one_);
    printTotal("In ten times the document", large_);
    PrintRow("Sum up a document's memory", "s", one_[kSummary], "0.5", Yardstick{"save it", one_[kSave]});
    // Seconds per byte times 1e9 are milliseconds per megabyte: 0.02 s for 10,000,000 bytes make 2
    // ms.
    PrintRow("Write a megabyte of details", "ms", one_[kDetails] / one_[kDetailed] * 1e9, "1",
             Yardstick{"of the document", one_[kSave] / one_[kSaved] * 1e9});
  }

 private:
  Best<kFigures> one_, large_;
};

}  // namespace

std::unique_ptr<Topic> MakeMemoryReport() { return std::make_unique<MemoryReport>(); }
