// Two people have changed their copies of one document. The sender writes his changes as a delta, and the
// receiver applies it to his copy. Where both have changed the same value, the receiver's value stays, and
// the program prints that. Elements that the delta deletes are lost even if the receiver has changed them.
// But elements without ids are found by their positions, so they are deleted only if they are still the same.
//
// Then both must go on from the result: new elements can have other ids in the sender's copy.
#include <orvane/orvane.h>
#include <orvane/schema60/delta.h>

#include <filesystem>
#include <iostream>
#include <memory>
#include <set>
#include <string_view>

namespace {

using orvane60::DeltaDelete;
using orvane60::DeltaModify;
using orvane60::ORVANEDelta;
using orvane_api::Array;
using orvane_api::Configuration;
using orvane_api::Object;
using orvane_api::String;

/// Writes a text in UTF-8. Its own conversion writes characters beyond U+FFFF as two surrogates.
std::ostream& operator<<(std::ostream& out, String const& text) {
  return out << std::filesystem::path(text.View()).string();
}

/// Prints errors and warnings, and returns whether the call succeeded.
bool Check(orvane_api::Result const& result) {
  for (int i = 0; i < result.NumberOfErrors(); ++i) std::cerr << result.GetError(i)->GetMessage() << '\n';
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
  // The other copy can have more values, so the delta finds values by their titles, not by their positions.
  Configuration options;
  options.Set("delta/create/modify/user_data", "single");
  ORVANEDelta* made = nullptr;
  bool const isMade = Check(ORVANEDelta::Create(before.get(), after.get(), made, &options));
  std::unique_ptr<ORVANEDelta> const delta(made);
  return isMade && Check(delta->Save(file, nullptr));
}

/// The element that an operation names, by its id or by an XPath.
Object* Find(Object& document, String const& target) {
  String const locator = orvane_api::Pointer(target).GetLocatorString();
  Array<Object*> found;
  if (Object* const element = document.ResolveId(locator)) return element;
  document.SelectElements(locator, found);
  return found.GetSize() > 0 ? found[0] : nullptr;
}

/// The value of an attribute, or the content if the name is empty.
String GetValue(Object* element, String const& name) {
  String value;
  if (element) name.IsEmpty() ? element->GetContent(value) : element->GetAttributeValue(name, value);
  return value;
}

/// The value of the element's `UserValue` that has the same title and type as `like`.
String GetUserValue(Object* element, Object* like) {
  Array<Object*> values;
  if (element) element->SelectElements("UserData/UserValue", values);
  for (Object* each : values) {
    bool const isMeant = GetValue(each, "title") == GetValue(like, "title") &&
                         GetValue(each->GetOwner(), "type") == GetValue(like->GetOwner(), "type");
    if (isMeant) return GetValue(each, "value");
  }
  return String();
}

/// The words of `text` that `other` doesn't have.
String Subtract(String const& text, String const& other) {
  Array<String> words, others;
  text.Split(" ", words);
  other.Split(" ", others);
  std::set<String> const known(others.begin(), others.end());
  String left;
  for (String const& word : words) left += known.count(word) ? "" : word + " ";
  return left;
}

/// Whether the copy can take a value from the delta. A value that was changed in the copy stays.
bool CanTake(String const& name, String const& before, String const& ours, String const& theirs) {
  if (ours == before) return true;
  if (!(ours == theirs))
    std::cout << name << " stays \"" << ours << "\", and doesn't become \"" << theirs << "\"\n";
  return false;
}

/// Removes from a change the values that the copy can't take.
void Fit(DeltaModify* change, Object& original, Object& copy) {
  String const target = change->GetTargetURI(), name = change->GetAttributeName();
  Object *const before = Find(original, target), *const ours = Find(copy, target);
  if (!ours || change->GetOp() == orvane60::eDeltaModifyOpTypeSetOwner) return;

  Array<Object*> userValues;
  change->SelectElements("UserData/UserValue", userValues);
  for (Object* each : userValues) {
    String const value = target + " " + GetValue(each, "title");
    if (!CanTake(value, GetUserValue(before, each), GetUserValue(ours, each), GetValue(each, "value")))
      delete each;
  }
  if (userValues.GetSize() > 0) return;

  String const was = GetValue(before, name), is = GetValue(ours, name);
  String const theirs = name.IsEmpty() ? GetValue(change, name) : change->GetValues();
  if (!name.EndsWith("Refs")) {
    if (!CanTake(target + " " + name, was, is, theirs)) delete change;
  } else if (!(is == was)) {  // a list: remove what they removed, and add what they added
    Check(ours->SetAttributeValue(name, Subtract(is, Subtract(was, theirs))));
    change->SetOp(orvane60::eDeltaModifyOpTypeAdd);
    change->SetValues(Subtract(theirs, was));
  }
}

/// Drops the deletion of an element without an id if the copy has another or a changed one in its place.
void Fit(DeltaDelete* deletion, Object& original, Object& copy) {
  String const target = deletion->GetTargetURI(0);
  Object *const before = Find(original, target), *const ours = Find(copy, target);
  if (!before || !ours || !before->GetId().IsEmpty()) return;
  String was, is;
  if (!Check(before->GetXML(was, nullptr)) || !Check(ours->GetXML(is, nullptr)) || is == was) return;
  std::cout << target << " stays: it isn't what was deleted, or has changed\n";
  delete deletion;
}

bool ApplyDelta(char const* original, char const* file, char const* copy, char const* result) {
  std::unique_ptr<Object> const before = Load(original), document = Load(copy);
  std::unique_ptr<Object> loaded = Load(file);
  auto* const delta = dynamic_cast<ORVANEDelta*>(loaded.get());
  if (!before || !document || !delta) return false;
  Array<DeltaModify*> changes;
  delta->GetModifies(changes);
  for (DeltaModify* each : changes) Fit(each, *before, *document);
  Array<DeltaDelete*> deletions;
  delta->GetDeletes(deletions);
  for (DeltaDelete* each : deletions) Fit(each, *before, *document);
  (void)loaded.release();  // `Apply` deletes it, whatever the result
  // An element without a place in the copy, like a second position, is an error. All others are applied.
  bool const isWhole = Check(delta->Apply(document.get(), nullptr));
  return Check(document->Save(result, nullptr)) && isWhole;
}

}  // namespace

int main(int argc, char** argv) {
  std::string_view const task = argc > 1 ? argv[1] : "";
  bool const isWritten = task == "write" && argc == 5;
  if (!isWritten && !(task == "apply" && argc == 6)) {
    std::cerr << "usage: exchange write ORIGINAL CHANGED DELTA\n"
                 "       exchange apply ORIGINAL DELTA COPY RESULT\n";
    return 2;
  }
  if (int const status = orvane_api::Initialise(0, nullptr, nullptr, nullptr)) {
    std::cerr << "the library did not start: code " << status << '\n';
    return 1;
  }
  bool const done =
      isWritten ? WriteDelta(argv[2], argv[3], argv[4]) : ApplyDelta(argv[2], argv[3], argv[4], argv[5]);
  orvane_api::Terminate();
  return done ? 0 : 1;
}
