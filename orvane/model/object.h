#pragma once

#include "orvane/core/allocator.h"
#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/map.h"
#include "orvane/core/reference.h"
#include "orvane/core/result.h"
#include "orvane/core/selection.h"
#include "orvane/core/string.h"
#include "orvane/core/transf.h"
#include "orvane/core/vector.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/traverse_context.h"

namespace orvane_api {

class ClassData;
class Configuration;

/// An element field, as `Object::GetChildElementTypes` returns it.
struct FieldType {
  String name;
  short classValue;  ///< of the elements that the field takes
  int kind;
};

/// An element of a document, and the base of every generated class.
///
/// An object belongs to its owner and is deleted with it; only the root of a tree has no owner. Every value
/// can be reached by the name of its field; generated classes also have accessors. Only one thread at a time
/// may use a tree of objects.
class ORVANE_EXPORT Object : public Allocator {
 public:
  /// A copy has the same C++ type, but no class, owner or values. Assignment changes nothing. To copy an
  /// element, call `Copy`.
  Object(Object const& other);
  Object& operator=(Object const&) { return *this; }
  /// Removes the object from its owner, and deletes all objects below it. References to it lose their target
  /// and keep their text. Destructors of derived classes may use the objects below, but not the siblings,
  /// which may be deleted already.
  virtual ~Object();

  /// An opaque handle of the data that the library keeps for the object. Never dereference it.
  virtual ClassData* GetImplementation() const;

  // --- Class ---

  short Is() const;
  int Is(short const& classValue) const;
  int Is(String const& className) const;
  int IsSubClass(short const& classValue) const;
  int IsSubClass(String const& className) const;
  ClassDescriptor* GetClassDescriptor() const;
  String const& GetClassName() const;
  static String const& GetClassName(short const& classValue);
  int AttributesOwner() const;
  int BoundOwner() const;
  int DescriptionOwner() const;

  // --- Attributes and content ---
  // Each returns code 525 if the class has no field of that name. A field without a value gives its default.
  // If it has none, a `String` becomes empty, and other variables stay as they are, with a warning, or with
  // an error for a single `int`. They also stay when a number is read from a text field, like the "value" of
  // a `UserValue`. Arrays and maps are replaced, but a single reference by id is appended to the array.

  Result GetAttributeValue(String const& name, int& value) const;
  Result GetAttributeValue(String const& name, double& value) const;
  Result GetAttributeValue(String const& name, String& value) const;
  Result GetAttributeValue(String const& name, Array<int>& values) const;
  Result GetAttributeValue(String const& name, Array<double>& values) const;
  Result GetAttributeValue(String const& name, Array<Reference>& values) const;
  Result GetAttributeValue(String const& name, Reference& value) const;
  Result GetAttributeValue(String const& name, Transf& value) const;
  Result GetAttributeValue(String const& name, Vector& value) const;
  Result GetAttributeValues(Map<String, String>& values) const;
  /// Adds the attributes to those that the map holds.
  Result GetAttributeTypes(Map<String, int>& types) const;

  /// A number field takes the number at the beginning of a text, as in documents: 9 for "9,6", and 0 for
  /// "four". That is no error.
  Result SetAttributeValue(String const& name, String const& value);
  Result SetAttributeValue(String const& name, int value);
  Result SetAttributeValue(String const& name, double value);
  Result SetAttributeValue(String const& name, Array<int> const& values);
  Result SetAttributeValue(String const& name, Array<double> const& values);
  Result SetAttributeValue(String const& name, Array<Reference> const& values);
  Result SetAttributeValue(String const& name, Reference const& value);
  Result SetAttributeValue(String const& name, Transf const& value);
  Result SetAttributeValue(String const& name, Vector const& value);

  /// Appends to a list of references. With the flag 2, a reference that the list has already is an error.
  Result AddAttributeValue(String const& name, Reference const& value);
  Result AddAttributeValue(String const& name, Reference const& value, unsigned flags);
  Result ResetAttributeValue(String const& name);
  Result DeleteAttribute(String const& name);

  int HasField(String const& name, unsigned mask) const;
  int HasAttribute(String const& name, int& hasValue) const;
  int HasAttributeValue(String const& name, int& hasValue) const;

  /// These first find the targets of the references, for which they may load other documents.
  Result ResolveAttributeValue(String const& name, Array<Reference>& values, Configuration* options);
  Result ResolveAttributeValue(String const& name, Reference& value, Configuration* options);
  Result ResolveAttributeValue(String const& name, Configuration const& options, Array<Reference>& values);
  Result ResolveAttributeValue(String const& name, Configuration const& options, Reference& value);
  Result ResolveAttribute(String const& name, Array<Handle>& targets);

  Result GetContent(int& value) const;
  Result GetContent(double& value) const;
  Result GetContent(String& value) const;
  Result GetContent(Array<int>& values) const;
  Result GetContent(Array<double>& values) const;
  Result GetContent(Transf& value) const;
  Result GetContent(Vector& value) const;
  Result SetContent(int value);
  Result SetContent(double value);
  Result SetContent(String const& value);
  Result SetContent(Array<int> const& values);
  Result SetContent(Array<double> const& values);
  Result SetContent(Transf const& value);
  Result SetContent(Vector const& value);
  Result ResetContent();
  int HasContent() const;

  String GetObjectDescription() const;
  int SetObjectDescription(String const& description);

  // --- Children ---

  /// Creates a child of the given class or, if that is empty, of the field's class, and attaches it.
  Result AddElement(String const& className, String const& field, Object*& child);
  Result AddElement(short classValue, String const& field, Object*& child);
  /// Attaches an object without owner to the given field, or else to the first field that takes it.
  Result AddElement(Object* child);
  Result AddElement(Object* child, String const& field);
  Object* AddChildElement(String const& classOrField, Result& result);

  Result DeleteElement(Object* child);
  Result DeleteChildElement(Object* child);
  Result DeleteElements();
  Result DeleteElementsByClass(String const& className);
  Result DeleteElementsByField(String const& field);

  /// `GetElements`, and `GetChildElements` without a name, clear the array first. The others append to it.
  Result GetElements(Array<Object*>& children) const;
  Result GetElementsByClass(String const& className, Array<Object*>& children) const;
  Result GetElementsByField(String const& field, Array<Object*>& children) const;
  Result GetChildElements(Array<Object*>& children) const;
  Result GetChildElements(String const& classOrField, Array<Object*>& children) const;
  Result GetChildElementTypes(Array<FieldType>& types) const;
  String GetChildElementName(Object const* child) const;
  String GetElementName() const;

  // --- Place in the tree ---

  /// Attaches the object, which must have no owner, to `owner`. Null detaches it from its present owner.
  Result SetOwner(Object* owner);
  Result SetOwner(Object* owner, String const& field);
  Object* GetOwner() const;
  Object* GetRoot() const;
  Object* GetDocument() const;
  Object* GetDocumentBase() const;
  Object* GetDocumentBaseRoot() const;
  Object* GetDocumentRoot() const;

  String GetId() const;
  /// References by URI keep their target, and get the new id in the next save. References by id, like
  /// "instanceRefs" and "materialRef", keep the former id and lose their target, of which a save warns:
  /// remove them first, and set them again afterwards. Any text is accepted, but a load of a document with
  /// duplicate ids fails: check with `ResolveId` first. Lists like "instanceRefs" are saved without ids that
  /// contain a blank.
  int SetId(String const& id);
  /// The object of the same tree that has the id; null when none has.
  Object* ResolveId(String const& id) const;
  /// Gives new ids to those objects of this tree whose ids occur in the tree of `other`, too. With `mode` 0,
  /// such an id is an error unless the library generated it.
  Result ResolveIdConflict(Object* other, int mode);

  orvaneTraverseResult Traverse(TraverseContext* context) const;

  enum CopyFlags : unsigned { kCopyAsElement = 2, kCopyDeep = 4, kCopyReferenceTexts = 8 };
  /// Makes a copy without owner, which the caller must delete. There can be a copy even if the result has
  /// errors. Don't use `kCopyAsElement` for a document: each child is an error then, and is left out. Before
  /// you attach a copy to the tree of the original, call the copy's `ResolveIdConflict` with the new owner
  /// and the mode 1, which gives it ids of its own.
  Result Copy(Object*& copy, unsigned flags) const;

  // --- Documents ---

  /// Evaluates an XPath 1.0 expression from this object. Names without a prefix mean elements of the format.
  /// An element is selected as an object with an empty text, an attribute as its element with the attribute's
  /// value. An element that holds only a value, like "Description", has no object of its own: it is selected
  /// as its owner, with the value. A number, string or boolean, like the result of "count(//*)", is selected
  /// as a text without an object. Returns code 2 for an invalid expression.
  Result Select(String const& path, Selection& selection) const;
  /// Selects only objects, for "//Description" the owners. Clears the array first. Returns a warning 526 when
  /// there are none.
  Result SelectElements(String const& path, Array<Object*>& objects) const;
  Result GetXML(String& text, Configuration* options) const;
  /// Saves the object's whole document, and the changed documents that it refers to. Under its own name, each
  /// goes to the file that it came from. Under a new name, no other existing file changes: the others go to
  /// new files beside it, which belong to the new document from then on.
  Result Save(String const& uri, Configuration* options) const;
  Result Save(String const& uri, Configuration const& options) const;

  /// Checks that this object's references lead to objects of the classes that their fields take. Missing
  /// attributes and invalid enumeration values are reported only when a document is loaded.
  Result Validate() const;
  Result Validate(Configuration* options) const;

  /// A pointer that the library keeps for the caller and copies with the object.
  void* GetUserPointer() const;
  void SetUserPointer(void* pointer);

 protected:
  Object();
  /// Sets the class. The constructor of each class from the base down calls this, so the last call counts.
  int InitData(short classValue);

 private:
  friend class ObjectAccessGuard;

  ClassData* m_pImpl;
};

/// The class value of `Object` itself.
extern ORVANE_EXPORT short orvaneClassObject;

}  // namespace orvane_api
