// Documents with every class and field of the vocabulary, written and read again.
#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <string>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/load.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/internal/classes/field_descriptor.h"
#include "orvane/schema60/main.h"

namespace orvane60 {
namespace {

using namespace orvane_api;

std::string ToBytes(String const& text) { return ToUtf8(text.View()); }

Array<FieldInfo> GetFields(Object const& object, unsigned mask) {
  Array<FieldInfo> fields;
  object.GetClassDescriptor()->GetFields(fields, mask, true);
  return fields;
}

/// A value that is not the field's default, and that is hard to write where the field allows it.
std::string MakeValue(FieldInfo const& field) {
  constexpr char kText[] = " a <b> & \"c\"\t\xC3\xA9 \xF0\x9F\x98\x80\r\n ]]> ";
  Array<String> allowed;
  if (field.GetEnumerationValues(allowed)) return ToBytes(allowed[allowed.GetSize() - 1]);
  switch (field.GetType()) {
    case kStringField:
      return kText;
    case kIdRefField:
      return "id7";
    case kIdRefsField:
      return "id7 part.1";
    case kUriField:
    case kUrisField:
      return "a%20b.xml#x1";
    case kExternalField:
      return field.GetName() == "load" ? "true" : "shape.xml";
    case kContentElementField:
      return field.GetClassString() == "String" ? kText : "1 -2 3";
  }
  std::string const item = field.GetDefaultValue() == "true"  ? "false"
                           : field.GetType() == kLogicalField ? "true"
                                                              : "7";
  std::string value = item;
  for (int i = 1; i < field.GetArrayLength(); ++i) value += " " + item;
  return value;
}

void SetAllValues(Object& object) {
  Array<FieldInfo> const fields = GetFields(object, kAttributes | kContent);
  // Backwards, so that a transform has its type before its content, which depends on it.
  for (int i = fields.GetSize() - 1; i >= 0; --i) {
    FieldInfo const& field = fields[i];
    if (field.GetName() == "id" || field.GetName() == "schemaVersion") continue;  // a save sets the version
    Result const result = object.SetAttributeValue(field.GetName(), String(MakeValue(field).c_str()));
    EXPECT_TRUE(result.Ok()) << ToBytes(object.GetClassName() + "." + field.GetName());
  }
}

/// An object of the class with a value in every field, and a child with every value in every field for
/// children.
std::unique_ptr<Object> MakeFullObject(ClassDescriptor const& objectClass) {
  std::unique_ptr<Object> object(objectClass.MakeObject());
  if (!object) return nullptr;
  SetAllValues(*object);
  for (FieldInfo const& field : GetFields(*object, kElements)) {
    if (!field.IsElement() || field.GetName().IsEmpty()) continue;  // the latter takes any class
    Object* child = nullptr;
    object->AddElement(String(), field.GetName(), child);
    if (!child) {
      ADD_FAILURE() << ToBytes(object->GetClassName() + "." + field.GetName());
      continue;
    }
    child->SetId("");  // some fields have their children written without
    SetAllValues(*child);
  }
  return object;
}

/// Everything that the object and those below it hold.
std::string Describe(Object const& object) {
  std::string text =
      "\n" + ToBytes(object.GetClassDescriptor()->GetQualifiedName() + " " + object.GetId()) + "{";
  for (FieldInfo const& field : GetFields(object, kAttributes | kContent)) {
    int hasValue = 0;
    String value;
    object.HasAttributeValue(field.GetName(), hasValue);
    object.GetAttributeValue(field.GetName(), value);
    if (hasValue) text += "\n" + ToBytes(field.GetName() + "=" + value);
  }
  for (FieldInfo const& field : GetFields(object, kElements)) {
    Array<Object*> children;
    if (field.IsElement()) object.GetElementsByField(field.GetName(), children);
    for (Object* child : children) text += "\n" + ToBytes(field.GetName()) + ":" + Describe(*child);
  }
  return text + "}";
}

TEST(RoundTrip, KeepsEveryFieldOfEveryClass) {
  Configuration options;
  options.Set("adapters/ORVANE/references", "off");  // their targets don't exist
  std::set<short> seen;                              // a class with a former name is listed twice
  for (int i = 0; i < ClassDescriptor::NumberOfClassDescriptors(); ++i) {
    std::unique_ptr<Object> const object = MakeFullObject(*ClassDescriptor::GetClassDescriptor(i));
    if (!object || !seen.insert(object->Is()).second) continue;
    String text;
    ASSERT_TRUE(object->GetXML(text, &options).Ok());
    Object* loaded = nullptr;
    Result const result = LoadDocument(text, options, loaded);
    std::unique_ptr<Object> const owned(loaded);
    ASSERT_TRUE(loaded) << ToBytes(text);
    bool const namesSchema = text.Find("schemaRef=") >= 0;  // it is always read, but missing here
    EXPECT_EQ(result.NumberOfErrors() > 0, namesSchema) << ToBytes(result.GetMessage());
    EXPECT_EQ(Describe(*loaded), Describe(*object));
  }
  EXPECT_GE(seen.size(), 881u);
}

}  // namespace
}  // namespace orvane60
