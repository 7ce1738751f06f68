// Deltas that add each kind of child to each class of the vocabulary.
#include <gtest/gtest.h>

#include <memory>
#include <set>

#include "orvane/delta/testing/canonical_form.h"
#include "orvane/delta/testing/delta_documents.h"

namespace orvane_api {
namespace {

Array<FieldInfo> GetFields(Object const& object, unsigned mask) {
  Array<FieldInfo> fields;
  object.GetClassDescriptor()->GetFields(fields, mask, true);
  return fields;
}

// Sets the attributes and the content: to the last allowed value of an enumeration, otherwise to
// 7. References and the id are skipped, since 7 would name no element.
void SetValues(Object& object) {
  Array<FieldInfo> fields = GetFields(object, kAttributes | kContent);
  fields.Reverse();  // the type of a transform says what its content means
  for (FieldInfo const& field : fields) {
    if (field.IsReference() || field.GetName() == "id") continue;
    Array<String> allowed;
    field.GetEnumerationValues(allowed);
    object.SetAttributeValue(field.GetName(),
                             allowed.GetSize() > 0 ? allowed[allowed.GetSize() - 1] : String("7"));
  }
}

TEST(VocabularyDeltaTest, AddsEveryChildToEveryClass) {
  std::string refused;
  std::set<FieldDescriptor const*> tested;  // classes inherit most of their fields
  for (int i = 0; i < ClassDescriptor::NumberOfClassDescriptors(); ++i) {
    ClassDescriptor const& ownerClass = *ClassDescriptor::GetClassDescriptor(i);
    std::unique_ptr<Object> const master(ownerClass.MakeObject());
    if (!master || master->IsSubClass("DocumentBase") || master->IsSubClass("DeltaOperation")) continue;
    for (FieldInfo const& field : GetFields(*master, kElements)) {
      if (!field.IsElement() || field.GetName().IsEmpty()) continue;
      // The insertion fails for a field already met in an earlier class, so each field is tested
      // only in the first class that has it.
      if (!tested.insert(field.GetDescriptor()).second) continue;
      // Both start alike and only "after" gets the child, so the delta has just this addition to
      // describe.
      std::unique_ptr<Object> const before(ownerClass.MakeObject()), after(ownerClass.MakeObject());
      Object* child = nullptr;
      after->AddElement(String(), field.GetName(), child);
      if (!child) continue;
      SetValues(*child);
      // Elements below the child show whether a delta carries nested content, too.
      for (FieldInfo const& inner : GetFields(*child, kElements)) {
        Object* grandchild = nullptr;
        if (inner.IsElement() && !inner.GetName().IsEmpty())
          child->AddElement(String(), inner.GetName(), grandchild);
        if (grandchild) SetValues(*grandchild);
      }
      std::string const name = ToUtf8((ownerClass.GetName() + "." + field.GetName()).View());
      SCOPED_TRACE(name);
      orvane60::ORVANEDelta* delta = nullptr;
      Result const created = orvane60::ORVANEDelta::Create(before.get(), after.get(), delta, nullptr);
      // Refusals are collected, not reported at once: the comparison at the end then fails both
      // when a new one appears and when the expected one disappears.
      if (created.HasError()) {
        refused += name + ": " + JoinMessages(created);
        delete delta;
        continue;
      }
      // The delta is written and loaded again before it is applied, so the test covers its text
      // form as well.
      std::string const text = WriteText(*delta);
      delete delta;
      Result const applied =
          static_cast<orvane60::ORVANEDelta*>(LoadText(text).release())->Apply(before.get(), nullptr);
      EXPECT_EQ(JoinMessages(applied), "");
      // The delta was applied to "before" itself, which must now match "after", with ids compared
      // as well.
      EXPECT_EQ(CanonicalForm::Of(*before), CanonicalForm::Of(*after)) << text;
    }
  }
  // In an operation, both the name and the class of this element mean something else.
  EXPECT_EQ(refused, "Locator.Note: !2 Cannot add child of type: Ann3DText to parent of type: DeltaAdd.");
}

}  // namespace
}  // namespace orvane_api
