/*
 * Describes a small set of classes to the library through constant tables and registers them as
 * one module. Including this header is enough: `testModule` and the two `LinkNode` objects are
 * built during static initialisation. The tables tie a class name to its number, its `Make`
 * function, its fields and a writable array of places, and objects are then made by name or by
 * number. The variables are `inline`, so all files of a test program share one set.
 */
#pragma once

#include "orvane/core/testing/print_text.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/classes/class_table.h"
#include "orvane/model/link_node.h"
#include "orvane/model/object.h"

/// Classes for the tests of the model: shelves are documents, which hold boxes with items.
namespace orvane_api::test {

/// A class like those that the schema compiler generates.
template <short& classValue>
class TestObject : public Object {
 public:
  // The template parameter is a reference, so the number is read when an object is made and not
  // when the class is compiled. It also makes each alias below a type of its own.
  TestObject() { InitData(classValue); }
  static Object* Make() { return new TestObject; }
};

// These start at zero and are not const, since the class tables pass on their addresses.
inline short classShelf, classBox, classCrate, classItem, classTool, classLid, classNote;

using Shelf = TestObject<classShelf>;  // a document
using Box = TestObject<classBox>;
using Crate = TestObject<classCrate>;  // a box
using Item = TestObject<classItem>;
using Tool = TestObject<classTool>;  // an item
using Lid = TestObject<classLid>;
using Note = TestObject<classNote>;  // has no id

inline constexpr NamespaceTable kTestNamespace = {"/Schemas/Test", "test"};

// One place for each field in the table of the same class, 14 for a box for example. A field added
// to a table needs a larger array here. `Tool` and `Lid` have no fields of their own and so no
// array.
inline FieldPlace shelfPlaces[2], boxPlaces[14], cratePlaces[2], itemPlaces[2], notePlaces[2];

inline constexpr FieldTable kShelfFields[] = {
    {.name = "title", .kind = kStringField},
    {.name = "Box", .kind = kElementsField, .classes = "Box", .classNamespace = &kTestNamespace},
};
// The fields with children come in the same order as in the model of the random tree test, which
// expects walks to follow it. A change here has to be made there too. `Lid` is a `kElementField`
// and takes one child; the `kElementsField` entries take several.
inline constexpr FieldTable kBoxFields[] = {
    {.name = "name", .kind = kStringField},
    {.name = "size", .kind = kIntField, .defaultText = "3"},
    {.name = "weight", .kind = kDoubleField},
    {.name = "mainRef", .kind = kIdRefField, .classes = "Item", .classNamespace = &kTestNamespace},
    {.name = "itemRefs", .kind = kIdRefsField, .classes = "Item", .classNamespace = &kTestNamespace},
    {.name = "linkRef", .kind = kUriField, .classes = "Item", .classNamespace = &kTestNamespace},
    {.name = "linkRefs", .kind = kUrisField, .classes = "Item", .classNamespace = &kTestNamespace},
    {.name = "oldName", .kind = kStringField, .isDeprecated = true},
    {.name = "Lid", .kind = kElementField, .classes = "Lid", .classNamespace = &kTestNamespace},
    {.name = "Item", .kind = kElementsField, .classes = "Item", .classNamespace = &kTestNamespace},
    {.name = "Spare", .kind = kElementsField, .classes = "Item", .classNamespace = &kTestNamespace},
    {.name = "Box", .kind = kElementsField, .classes = "Box", .classNamespace = &kTestNamespace},
    {.name = "Note", .kind = kElementsField, .classes = "Note", .classNamespace = &kTestNamespace},
    {.name = "Shelf", .kind = kElementsField, .classes = "Shelf", .classNamespace = &kTestNamespace},
};
// The field without a name accepts any `Object`, so a crate can hold children that fit none of its
// named fields, such as a second lid.
inline constexpr FieldTable kCrateFields[] = {
    {.name = "Tool", .kind = kElementsField, .classes = "Tool", .classNamespace = &kTestNamespace},
    {.name = "", .kind = kElementsField, .classes = "Object"},
};
inline constexpr FieldTable kItemFields[] = {
    {.name = "name", .kind = kStringField},
    {.name = "Content", .kind = kStringField},
};
inline constexpr FieldTable kNoteFields[] = {
    {.name = "text", .kind = kStringField},
    {.name = "Note", .kind = kElementsField, .classes = "Note", .classNamespace = &kTestNamespace},
};
// `Crate` and `Tool` have their bases in this table. `IdObject` and `DocumentBase` belong to the
// main namespace and are described at the end of this header if nothing else does so. `Note` names
// no base, which is why it has no id of its own.
inline constexpr ClassTable kTestClasses[] = {
    {.name = "Shelf",
     .base = "DocumentBase",
     .baseNamespace = &kMainNamespace,
     .classValue = &classShelf,
     .make = Shelf::Make,
     .fields = kShelfFields,
     .places = shelfPlaces},
    {.name = "Box",
     .base = "IdObject",
     .baseNamespace = &kMainNamespace,
     .classValue = &classBox,
     .make = Box::Make,
     .fields = kBoxFields,
     .places = boxPlaces},
    {.name = "Crate",
     .base = "Box",
     .baseNamespace = &kTestNamespace,
     .equivalent = "Box",
     .classValue = &classCrate,
     .make = Crate::Make,
     .fields = kCrateFields,
     .places = cratePlaces},
    {.name = "Item",
     .base = "IdObject",
     .baseNamespace = &kMainNamespace,
     .classValue = &classItem,
     .make = Item::Make,
     .fields = kItemFields,
     .places = itemPlaces},
    {.name = "Tool",
     .base = "Item",
     .baseNamespace = &kTestNamespace,
     .classValue = &classTool,
     .make = Tool::Make},
    {.name = "Lid",
     .base = "IdObject",
     .baseNamespace = &kMainNamespace,
     .classValue = &classLid,
     .make = Lid::Make},
    {.name = "Note",
     .classValue = &classNote,
     .make = Note::Make,
     .fields = kNoteFields,
     .places = notePlaces},
};
inline constexpr ModuleTable kTestModule = {
    .version = "6.0 Test.xsd", .classNamespace = &kTestNamespace, .classes = kTestClasses};
inline ModuleNode const testModule(kTestModule);

/// The classes of the format that the model finds by name. Registered only if nothing else describes them.
template <char const* const& name, char const* const& base>
int DescribeFormatClass(void* argument) {
  // Comes before any change to the record, so an existing description stays as it is. The result
  // is 0 in that case and 1 if the class was described here.
  if (ClassDescriptor::FindByName(name)) return 0;
  ClassDescriptor* described = static_cast<ClassRegistrationRecord*>(argument)->m_pDescriptor;
  described->SetName(name);
  described->SetNamespace(GetURI(kMainNamespace), "");
  described->SetBaseClass(base);
  return 1;
}
// Variables, because a string literal can't be a template argument, while a reference to a
// constant with static storage can.
inline constexpr char const* kObject = "Object";
inline constexpr char const* kIdObject = "IdObject";
inline constexpr char const* kDocumentBase = "DocumentBase";
// Together the two nodes give the chain `DocumentBase`, `IdObject`, `Object`, on which the bases
// in `kTestClasses` rest.
inline LinkNode const idObjectNode(DescribeFormatClass<kIdObject, kObject>, LinkNode::kClass);
inline LinkNode const documentBaseNode(DescribeFormatClass<kDocumentBase, kIdObject>, LinkNode::kClass);

}  // namespace orvane_api::test
