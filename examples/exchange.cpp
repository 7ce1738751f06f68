// Two people have changed their copies of one document. One writes what he changed as a delta, and sends
// that; the other applies it to his copy, and keeps his own changes.
#include <orvane/orvane.h>
#include <orvane/schema60/delta.h>

#include <iostream>
#include <memory>
#include <string_view>

namespace {

using orvane60::ORVANEDelta;
using orvane_api::Configuration;
using orvane_api::Object;

/// Prints errors and warnings, and answers whether the call did what it was asked to.
bool Check(orvane_api::Result const& result) {
  for (int i = 0; i < result.NumberOfErrors(); ++i) {
    char const* const message = result.GetError(i)->GetMessage();  // null for an empty one
    std::cerr << (message ? message : "unknown error") << '\n';
  }
  return result.Ok();
}

std::unique_ptr<Object> Load(char const* file) {
  Object* document = nullptr;
  bool const isLoaded = Check(orvane_api::LoadDocument(file, Configuration(), document));
  std::unique_ptr<Object> loaded(document);
  return isLoaded ? std::move(loaded) : nullptr;
}

bool WriteDelta(char const* original, char const* changed, char const* file) {
  std::unique_ptr<Object> const before = Load(original), after = Load(changed);
  if (!before || !after) return false;
  // The other copy can have further values: so ours are found by their titles there, not by their places.
  Configuration options;
  options.Set("delta/create/modify/user_data", "single");
  ORVANEDelta* made = nullptr;
  bool const isMade = Check(ORVANEDelta::Create(before.get(), after.get(), made, &options));
  std::unique_ptr<ORVANEDelta> const delta(made);
  return isMade && Check(delta->Save(file, nullptr));
}

bool ApplyDelta(char const* file, char const* copy, char const* result) {
  std::unique_ptr<Object> const document = Load(copy);
  std::unique_ptr<Object> loaded = Load(file);
  auto* const delta = dynamic_cast<ORVANEDelta*>(loaded.get());
  if (!document || !delta) return false;
  (void)loaded.release();  // `Apply` deletes it, whatever the result
  return Check(delta->Apply(document.get(), nullptr)) && Check(document->Save(result, nullptr));
}

}  // namespace

int main(int argc, char** argv) {
  std::string_view const task = argc == 5 ? argv[1] : "";
  if (task != "write" && task != "apply") {
    std::cerr << "usage: exchange write ORIGINAL CHANGED DELTA\n       exchange apply DELTA COPY RESULT\n";
    return 2;
  }
  if (int const status = orvane_api::Initialise(0, nullptr, nullptr, nullptr)) {
    std::cerr << "the library did not start: code " << status << '\n';
    return 1;
  }
  bool const done = (task == "write" ? WriteDelta : ApplyDelta)(argv[2], argv[3], argv[4]);
  orvane_api::Terminate();
  return done ? 0 : 1;
}
