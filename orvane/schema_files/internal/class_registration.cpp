#include "orvane/schema_files/internal/class_registration.h"

#include <algorithm>
#include <mutex>

#include "orvane/core/exception.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/classes/class_version.h"
#include "orvane/schema_files/internal/class_comparison.h"

namespace orvane_api {

void ReleaseClass::operator()(ClassDescriptorImpl* released) const {
  ClassDescriptorNameMap::Get().Release(released);
}

void ClassRegistration::Add(DescribedClass described, SchemaElement const& type) {
  ClassDescriptorNameMap& registry = ClassDescriptorNameMap::Get();
  std::lock_guard const lock(registry.GetMutex());
  ClassDescriptorImpl* const known = registry.FindNamesake(*described);
  if (!known && mode_ == Mode::kTest)
    throw Exception(520, "Unable to find existing ClassDescriptor: " + described->GetName());
  bool const isNewer =
      !known || CompareVersions(described->GetVersion().View(), known->GetVersion().View()) > 0;
  bool const isOfProgram = known && !known->IsFromDocument();
  bool const addsFields = known && (isOfProgram ? mode_ == Mode::kDocument : !isNewer);
  bool const isRight = !known || (mode_ == Mode::kTest ? IsSameClass(*known, *described)
                                                       : !isNewer || addsFields || known->IsGeneric() ||
                                                             KeepsFields(*known, *described));
  if (!isRight) {
    throw Exception(520, "<complexType name=\"" + type.Get(u"name") +
                             "\"> conflicts with an existing ClassDescriptor name=\"" + known->GetName() +
                             "\"");
  }

  if (known && mode_ != Mode::kDocument) known->SetFromDocument(false);
  if (addsFields) {
    if (known->AddFields(*described)) classes_.push_back(registry.Share(*known));
  } else if (isNewer) {
    described->SetFromDocument(mode_ == Mode::kDocument);
    classes_.push_back(registry.Register(described.release()));
  }
}

void ClassRegistration::Check() const {
  for (ClassDescriptorImpl* checked : classes_) {
    auto const isMissing = [&](String const& name) { return !expected_.contains(name); };
    auto const report = [&](String const& reference) {
      throw Exception(520, "ClassDescriptor name=\"" + checked->GetName() + "\" has " + reference + "\"");
    };
    if (!checked->GetBaseClass() && isMissing(checked->GetBaseClassName()))
      report("an unresolved reference to Base ClassDescriptor: \"" + checked->GetBaseClassName());
    String const& replaced = checked->GetEquivalenceClassName();
    if (!replaced.IsEmpty() && !checked->GetEquivalenceClass() && isMissing(replaced)) {
      report("an unresolved reference to Equivalence ClassDescripor: \"" + replaced);
    }
    for (FieldDescriptor* field : checked->GetOwnFields()) {
      if (!field->IsElement() || field->GetClassValue() != -999) continue;
      if (!isMissing(field->GetClassName())) continue;
      report("an element field (\"" + field->GetName() +
             "\") that has an unresolved ClassDescriptor reference to \"" + field->GetClassName());
    }
  }
}

}  // namespace orvane_api
