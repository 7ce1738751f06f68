// The check of whole documents.

#include "orvane/validation/validate.h"
#include "topic.h"

namespace {

// kOwnValidate is the user time of the process, while the other two are elapsed time.
enum Cost { kLoad, kValidate, kOwnValidate, kCosts };

Costs<kCosts> MeasureValidation(std::string const& path, std::string const& warmUp) {
  Initialise();
  // Keeps the costs of a first load out of kLoad.
  delete Load(warmUp);
  Costs<kCosts> costs;
  double start = Seconds();
  orvane_api::Object* const document = Load(path);
  costs[kLoad] = Seconds() - start;

  start = Seconds();
  double const ownStart = OwnSeconds();
  // A run that finds no error counts as failed, so the documents must contain at least one.
  Require(orvane60::Validate(document, nullptr).NumberOfErrors() > 0, "a validation");
  costs[kValidate] = Seconds() - start;
  costs[kOwnValidate] = OwnSeconds() - ownStart;
  return costs;
}

class Validation : public Topic {
 public:
  void Measure(Documents const& documents) override {
    one_.Measure([&] { return MeasureValidation(documents.one[0], documents.warmUp); });
    large_.Measure([&] { return MeasureValidation(documents.large, documents.warmUp); });
  }

  void Print(Documents const& documents) const override {
    PrintRow("Validate a document", "s", one_[kValidate], "1", Yardstick{"load it", one_[kLoad]});
    // Dividing by the elements makes the two sizes comparable: 0.5 s for 1,000,000 elements are
    // 0.5 µs each. A ratio near 1 means that the time grows in proportion to the document.
    PrintRow("Validate an element of ten times the document, the program's own time", "µs",
             large_[kOwnValidate] / documents.largeElements * 1e6, "1.1",
             Yardstick{"of the document", one_[kOwnValidate] / documents.elements * 1e6});
  }

 private:
  Best<kCosts> one_, large_;
};

}  // namespace

std::unique_ptr<Topic> MakeValidation() { return std::make_unique<Validation>(); }
