/*
 * Brings the described classes of one schema into the registry. `Add` looks for a namesake, lets
 * `Compare` refuse, warn or reconcile, and then registers the new class, extends the known one or
 * leaves it alone; the mode decides how much a schema may change. `Check` belongs after the last
 * `Add`, because a class may refer to one that is added later. It goes through the classes that
 * `Add` has collected.
 */
#include "orvane/schema_files/internal/class_registration.h"

#include <algorithm>
#include <mutex>

#include "orvane/core/exception.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/classes/class_version.h"
#include "orvane/schema_files/internal/class_comparison.h"

namespace orvane_api {

void ReleaseClass::operator()(ClassDescriptorImpl* released) const { ClassRegistry::Get().Release(released); }

/// A process never frees the fields that documents describe, and with groups of attributes a short text can
/// describe very many. So no document may take more than half of the fields that are left.
ClassRegistration::ClassRegistration(Mode mode, Result& result) : mode_(mode), result_(result) {
  constexpr std::ptrdiff_t kMostFields = 200'000;
  auto const known = static_cast<std::ptrdiff_t>(ClassRegistry::Get().CountFieldsOfDocuments());
  // With 50,000 fields of documents known, this one may add 75,000; with 125,000 known, 37,500.
  freeFields_ = (kMostFields - known) / 2;
}

void ClassRegistration::Add(DescribedClass described, SchemaElement const& type) {
  ClassRegistry& registry = ClassRegistry::Get();
  // Held from the search to the registration, so that no other holder of the mutex can bring in a
  // namesake in between.
  std::lock_guard const lock(registry.GetMutex());
  ClassDescriptorImpl* const known = registry.FindNamesake(*described);
  if (!known && mode_ == Mode::kTest)
    throw RefuseSchema("Unable to find existing ClassDescriptor: " + described->GetName());
  // Counting comes before `Compare`, which may change the known class: a document that exceeds its
  // share is refused before this class is touched.
  if (mode_ == Mode::kDocument) CountFields(known, *described);
  bool const isNewer =
      !known || CompareVersions(described->GetVersion().View(), known->GetVersion().View()) > 0;
  if (known) Compare(*known, *described, isNewer, type);

  // Read before the next line clears the mark, since the choice below depends on where the class
  // came from until now.
  bool const isOfDocuments = known && known->IsFromDocument();
  if (known && mode_ != Mode::kDocument) known->SetFromDocument(false);
  // A document can replace a class of documents with a newer version, but not one of the program:
  // there, even a newer version can at most add fields.
  if (isNewer && (!known || isOfDocuments || mode_ != Mode::kDocument)) {
    described->SetFromDocument(mode_ == Mode::kDocument);
    classes_.push_back(registry.Register(described.release()));
  } else if ((isOfDocuments || mode_ == Mode::kDocument) && known->AddFields(*described)) {
    classes_.push_back(registry.Share(*known));
  }
}

void ClassRegistration::CountFields(ClassDescriptorImpl* known, ClassDescriptorImpl& described) {
  // Fields that the known class already has cost nothing: of 12 described fields, 10 of them
  // known, 2 are counted. The remainder carries over to the document's next class.
  freeFields_ -= std::ranges::count_if(described.GetOwnFields(), [&](FieldDescriptor const* field) {
    return !known || !FindOwnField(*known, *field);
  });
  if (freeFields_ < 0) throw RefuseSchema("The schema of a document has too many fields.");
}

void ClassRegistration::Compare(ClassDescriptorImpl& known, ClassDescriptorImpl& described, bool isNewer,
                                SchemaElement const& type) {
  String const conflict = Show("complexType", {{"name", type.Get(u"name")}}) +
                          " conflicts with an existing ClassDescriptor name=\"" + known.GetName() + "\"";
  if (mode_ != Mode::kTest && known.IsFromDocument()) {
    // Where one has whole numbers and the other real ones, both get real ones. Other fields that differ
    // become texts, which the program can't read as numbers.
    if (mode_ != Mode::kDocument && !AgreeOnValues(known, described))
      result_.AddError(kUnfitContent, ErrorSeverity::Warning, conflict);
    if (!known.IsForeign()) Reconcile(known, described);
    return;
  }
  if (mode_ != Mode::kDocument) {
    // For the program's schemas, a version that isn't newer passes because `Add` then leaves the
    // known class as it is. A newer one would replace it, so it must keep the fields unless the
    // known class is generic.
    bool const isRight = mode_ == Mode::kTest
                             ? IsSameClass(known, described)
                             : !isNewer || known.IsGeneric() || KeepsFields(known, described);
    if (!isRight) throw RefuseSchema(conflict);
  } else if (!AgreeOnValues(known, described)) {
    NoteOtherDefaults(known, described);
    result_.AddError(kUnfitContent, ErrorSeverity::Warning, conflict);
  }
}

void ClassRegistration::Check() const {
  for (ClassDescriptorImpl* checked : classes_) {
    auto const isMissing = [&](String const& name) { return !expected_.contains(name); };
    auto const report = [&](String const& reference) {
      // Adds the closing quotation mark, which is why the texts passed in below end with an open
      // one.
      throw RefuseSchema("ClassDescriptor name=\"" + checked->GetName() + "\" has " + reference + "\"");
    };
    if (!checked->GetBaseClass() && isMissing(checked->GetBaseClassName()))
      report("an unresolved reference to Base ClassDescriptor: \"" + checked->GetBaseClassName());
    String const& replaced = checked->GetEquivalenceClassName();
    if (!replaced.IsEmpty() && !checked->GetEquivalenceClass() && isMissing(replaced)) {
      report("an unresolved reference to Equivalence ClassDescripor: \"" + replaced);
    }
    for (FieldDescriptor* field : checked->GetOwnFields()) {
      if (!field->IsElement() || field->GetClassValue() != kNoClass) continue;
      if (!isMissing(field->GetClassName())) continue;
      report("an element field (\"" + field->GetName() +
             "\") that has an unresolved ClassDescriptor reference to \"" + field->GetClassName());
    }
  }
  String types;
  // The set holds each name once and sorted, so one warning covers all the types.
  for (String const& type : missing_) types += " \"" + type + "\"";
  if (types.IsEmpty()) return;
  result_.AddError(kUnfitContent, ErrorSeverity::Warning,
                   "Documents can't hold elements of types that are not loaded:" + types);
}

}  // namespace orvane_api
