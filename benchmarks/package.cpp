// A document in a package, compared with the same one in a file by itself.

#include <zlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "topic.h"

using orvane_api::Array;
using orvane_api::Handle;
using orvane_api::Object;

namespace {

// Both the plain file and the package fill these slots, so a row can compare them by the same
// index. The first and third are seconds, the two memory figures are bytes.
enum Cost { kLoad, kLoadMemory, kSave, kSaveMemory, kCosts };

/// Loads one file and saves the document as another of the same format.
Costs<kCosts> MeasureFile(std::string const& path, std::string const& saved) {
  Initialise();
  Costs<kCosts> costs;
  double start = Seconds();
  Array<Handle> documents;
  Require(orvane_api::Load(path.c_str(), documents, nullptr).Ok(), "a load");
  costs[kLoad] = Seconds() - start;
  // The peak of a process never falls, so this must be read before the save. The later reading
  // covers the load and the save together.
  costs[kLoadMemory] = PeakMemory();
  start = Seconds();
  Require(documents[0].GetObject()->Save(saved.c_str(), nullptr).Ok(), "a save");
  costs[kSave] = Seconds() - start;
  costs[kSaveMemory] = PeakMemory();
  return costs;
}

Costs<1> MeasureDeflation(std::string const& path) {
  std::ifstream file(path, std::ios::binary);
  std::string const text{std::istreambuf_iterator<char>(file), {}};
  // compressBound gives the largest size that the deflated text can have, so compress can't run
  // out of room. The file is read and the buffer made before the clock starts.
  std::string deflated(compressBound(text.size()), '\0');
  uLongf size = deflated.size();
  double const start = Seconds();
  compress(reinterpret_cast<Bytef*>(deflated.data()), &size, reinterpret_cast<Bytef const*>(text.data()),
           text.size());
  return {Seconds() - start};
}

class PackageTopic : public Topic {
 public:
  void Measure(Documents const& documents) override {
    std::string const& plain = documents.one[0];
    std::string const package = documents.folder + "/package.vlb";
    if (!std::filesystem::exists(package)) {
      // Best serves here only to run the save in a child process. The returned zero is dropped
      // with the temporary object, and if the save fails, Measure throws. Later rounds find the
      // package in the folder and skip this step.
      Best<1>().Measure([&]() -> Costs<1> {
        Initialise();
        Require(Load(plain)->Save(package.c_str(), nullptr).Ok(), "a save");
        return {};
      });
    }
    plain_.Measure([&] { return MeasureFile(plain, documents.folder + "/saved.xml"); });
    package_.Measure([&] { return MeasureFile(package, documents.folder + "/saved.vlb"); });
    deflation_.Measure([&] { return MeasureDeflation(plain); });
  }

  void Print(Documents const&) const override {
    PrintRow("Load a document from a package", "s", package_[kLoad], "1.2",
             Yardstick{"from a file", plain_[kLoad]});
    // Saving to a package also deflates, so the yardstick adds zlib's time to that of the plain
    // save: 2 s and 0.5 s make 2.5 s, and a package saved in 2.75 s shows 1.10.
    PrintRow("Save it there", "s", package_[kSave], "1.2",
             Yardstick{"to a file, and zlib", plain_[kSave] + deflation_[0]});
    auto const printMemory = [&](char const* what, Cost cost) {
      PrintRow(what, "MB", package_[cost] / 1e6, "1.1", Yardstick{"with a file", plain_[cost] / 1e6});
    };
    printMemory("Memory at most during the load", kLoadMemory);
    printMemory("Memory at most during both", kSaveMemory);
  }

 private:
  Best<kCosts> plain_, package_;
  Best<1> deflation_;
};

}  // namespace

std::unique_ptr<Topic> MakePackage() { return std::make_unique<PackageTopic>(); }
