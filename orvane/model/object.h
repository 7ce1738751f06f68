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

/// What `Object::GetChildElementTypes` tells of an element field.
struct FieldType {
  String name;
  short classValue;  ///< of the elements that the field takes
  int kind;
};

/// An element of a document, and the base of every generated class.
///
/// An object belongs to its owner, up to the document's root, and is deleted with it. Every value can be
/// reached by the name of its field; the generated classes offer the same values through members of their
/// own. One thread at a time uses a tree of objects.
class ORVANE_EXPORT Object : public Allocator {
 public:
  /// A copy is an object of the same C++ type without class, owner or values; assignment changes nothing.
  /// `Copy` copies an element.
  Object(Object const& other);
  Object& operator=(Object const&) { return *this; }
  /// Takes the object out of its owner and destroys it with everything below it. References to it lose their
  /// target and keep their text. Destructors of derived classes may use what lies below the object, not what
  /// lies beside it: that may be about to go as well.
  virtual ~Object();

  /// Stands for what the library keeps of the object; nothing can be read there.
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
  // Each answers code 525 for a name that the class doesn't have. Reading a field without a value leaves the
  // variable as it is, with a warning, or an error for a single `int`; a `String` becomes empty. A text, like
  // the "value" of a `UserValue`, is no value for a number.
  // Arrays and maps are replaced; only the reference of a field for a single id goes behind what is there.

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

  /// Like in documents, a text stands for a number as far as it is one: "9,6" for 9, "four" for 0. That is no
  /// error.
  Result SetAttributeValue(String const& name, String const& value);
  Result SetAttributeValue(String const& name, int value);
  Result SetAttributeValue(String const& name, double value);
  Result SetAttributeValue(String const& name, Array<int> const& values);
  Result SetAttributeValue(String const& name, Array<double> const& values);
  Result SetAttributeValue(String const& name, Array<Reference> const& values);
  Result SetAttributeValue(String const& name, Reference const& value);
  Result SetAttributeValue(String const& name, Transf const& value);
  Result SetAttributeValue(String const& name, Vector const& value);

  /// Appends to a list of references; the flag 2 refuses one that the list holds already.
  Result AddAttributeValue(String const& name, Reference const& value);
  Result AddAttributeValue(String const& name, Reference const& value, unsigned flags);
  Result ResetAttributeValue(String const& name);
  Result DeleteAttribute(String const& name);

  int HasField(String const& name, unsigned mask) const;
  int HasAttribute(String const& name, int& hasValue) const;
  int HasAttributeValue(String const& name, int& hasValue) const;

  /// Reading references this way finds their targets first, also in documents that have to be loaded.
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

  /// Makes a child of a class, or of the class of an element field, and attaches it.
  Result AddElement(String const& className, String const& field, Object*& child);
  Result AddElement(short classValue, String const& field, Object*& child);
  /// Attaches an object without owner, in the first field that takes it or in the one named.
  Result AddElement(Object* child);
  Result AddElement(Object* child, String const& field);
  Object* AddChildElement(String const& classOrField, Result& result);

  Result DeleteElement(Object* child);
  Result DeleteChildElement(Object* child);
  Result DeleteElements();
  Result DeleteElementsByClass(String const& className);
  Result DeleteElementsByField(String const& field);

  /// Replaces what the array holds; the others append to it.
  Result GetElements(Array<Object*>& children) const;
  Result GetElementsByClass(String const& className, Array<Object*>& children) const;
  Result GetElementsByField(String const& field, Array<Object*>& children) const;
  Result GetChildElements(Array<Object*>& children) const;
  Result GetChildElements(String const& classOrField, Array<Object*>& children) const;
  Result GetChildElementTypes(Array<FieldType>& types) const;
  String GetChildElementName(Object const* child) const;
  String GetElementName() const;

  // --- Place in the tree ---

  /// Attaches the object, which must have no owner, or takes it out of its owner when given null.
  Result SetOwner(Object* owner);
  Result SetOwner(Object* owner, String const& field);
  Object* GetOwner() const;
  Object* GetRoot() const;
  Object* GetDocument() const;
  Object* GetDocumentBase() const;
  Object* GetDocumentBaseRoot() const;
  Object* GetDocumentRoot() const;

  String GetId() const;
  /// References by URI follow. Those by id, like "instanceRefs" and "materialRef", keep the former id and
  /// lead nowhere, of which a save warns: take them out first, and set them again. Any text is taken:
  /// `ResolveId` tells whether another element has it, which would make the next load fail. A save leaves an
  /// id with a blank out of lists like "instanceRefs".
  int SetId(String const& id);
  /// The object of the same tree that has the id; null when none has.
  Object* ResolveId(String const& id) const;
  /// Gives new ids to the objects of this tree whose ids the other tree has too. Without a mode, an id that
  /// the library didn't give itself is an error.
  Result ResolveIdConflict(Object* other, int mode);

  orvaneTraverseResult Traverse(TraverseContext* context) const;

  enum CopyFlags : unsigned { kCopyAsElement = 2, kCopyDeep = 4, kCopyReferenceTexts = 8 };
  /// Makes a copy without owner, the caller's own. It is made also when the result holds errors. As an
  /// element, a document is copied without its children, which are errors then: leave `kCopyAsElement` out
  /// for it. To attach the copy beside the original, first give it ids of its own: call its
  /// `ResolveIdConflict` with the new owner and the mode 1.
  Result Copy(Object*& copy, unsigned flags) const;

  // --- Documents ---

  /// Evaluates an XPath 1.0 expression from this object. Names without a prefix mean elements of the format.
  /// Each element that it finds gives an object and an empty text, each attribute its element and its value.
  /// A number, a text or a logical, like that of "count(//*)", gives a text alone. Code 2 for what is no
  /// expression.
  Result Select(String const& path, Selection& selection) const;
  /// The objects alone; a warning 526 when there are none. Replaces what the array holds.
  Result SelectElements(String const& path, Array<Object*>& objects) const;
  Result GetXML(String& text, Configuration* options) const;
  /// Saves the object's whole document. Under its own name, everything that has changed goes back to the file
  /// that it came from. Under a new name, no other file is touched: what has changed is written beside it,
  /// and belongs to the new document from then on.
  Result Save(String const& uri, Configuration* options) const;
  Result Save(String const& uri, Configuration const& options) const;

  /// Checks that this object's references lead to objects of the classes that their fields take. Missing
  /// attributes and words that aren't allowed are found by a load alone.
  Result Validate() const;
  Result Validate(Configuration* options) const;

  /// A pointer that the library keeps for the caller and copies with the object.
  void* GetUserPointer() const;
  void SetUserPointer(void* pointer);

 protected:
  Object();
  /// Tells the class; each constructor of a class's chain calls it, so the last one counts.
  int InitData(short classValue);

 private:
  friend class ObjectAccessGuard;

  ClassData* m_pImpl;
};

/// The class value of `Object` itself.
extern ORVANE_EXPORT short orvaneClassObject;

}  // namespace orvane_api
