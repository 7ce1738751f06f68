#include "orvane/model/object.h"

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/object_services.h"
#include "orvane/model/internal/classes/class_table.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/model/internal/trees/copy.h"
#include "orvane/model/internal/trees/ownership.h"
#include "orvane/model/internal/trees/traversal.h"
#include "orvane/model/internal/trees/tree_ids.h"
#include "orvane/model/internal/trees/validation.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/values.h"
#include "orvane/model/link_node.h"

namespace orvane_api {

namespace {

String const& GetContentName() {
  static String const kName(u"Content");
  return kName;
}

Result GetFields(Object const* object, Array<FieldInfo>& fields, unsigned mask) {
  ClassDescriptor* objectClass = object->GetClassDescriptor();
  return objectClass ? objectClass->GetFields(fields, mask, 1) : Result(kUnknownName);
}

/// The result of saving and selecting before the documents layer has set its functions.
Result FailAsNotImplemented() { return Result(kNotImplemented); }

/// The class value that stands for every class made at run time.
constexpr short kRunTimeClass = -25;

bool GetIdOf(Object* object, Id& id) {
  ObjectAccessGuard const store(object);
  if (store->GetStoredId().IsEmpty()) return false;
  id = store->GetStoredId().ToId();
  return true;
}

bool GetVectorOf(Object* object, Vector& vector) {
  static String const kVectorField = GetURI(kMainNamespace) + ":VectorField";
  return object->Is(kVectorField) && object->GetContent(vector).Ok();
}

/// The value types belong to a lower layer, so they call these functions by pointers.
[[maybe_unused]] bool const isServing = [] {
  objectServices.getId = GetIdOf;
  objectServices.getVector = GetVectorOf;
  return true;
}();

/// Describes the class that all others derive from.
int DescribeObject(void* argument) {
  if (!argument) return 0;
  auto& registration = *static_cast<ClassRegistrationRecord*>(argument);
  registration.m_pDescriptor->SetName("Object");
  registration.m_pDescriptor->GetImplementation()->RegisterField("schemaLocation", kStringField, "xsi",
                                                                 false);
  registration.m_pClassId = &orvaneClassObject;
  return 1;
}
LinkNode const objectNode(DescribeObject, LinkNode::kClass);

}  // namespace

short orvaneClassObject = 0;

static ClassData* MakeStore(Object* object) {
  return IdleStores::IsOn() ? IdleStores::Make(object) : New<ClassData>(object);
}

Object::Object() : m_pImpl(MakeStore(this)) {}

Object::Object(Object const&) : Allocator(), m_pImpl(MakeStore(this)) {}

Object::~Object() {
  try {
    ClassData* const store = IdleStores::IsTicket(m_pImpl) ? IdleStores::Open(m_pImpl) : m_pImpl;
    bool const isKnownToJava = store->IsKnownToJava();
    store->Destroy();
    if (isKnownToJava) RedirectNextFree(GetJavaServices().freeBlock, this);
  } catch (...) {
    // The store can't be read back. The owner still lists this object's address, so its memory must stay.
    m_pImpl = IdleStores::Abandon(m_pImpl);
    RedirectNextFree([](void*) {}, this);
  }
}

int Object::InitData(short classValue) {
  if (classValue == 0) return 0;
  ObjectAccessGuard(this)->SetClassValue(classValue);
  return 1;
}

ClassData* Object::GetImplementation() const { return m_pImpl; }

// --- Class ---

short Object::Is() const { return ObjectAccessGuard(this)->GetClassValue(); }

int Object::Is(short const& classValue) const {
  if (classValue != kRunTimeClass) return Is() == classValue;
  ClassDescriptorImpl* objectClass = ObjectAccessGuard(this)->GetClass();
  return objectClass && objectClass->IsGeneric();
}

int Object::Is(String const& className) const {
  ClassDescriptor* other = className.IsEmpty() ? nullptr : ClassDescriptor::FindByName(className);
  return other && Is(other->GetClass());
}

int Object::IsSubClass(short const& classValue) const {
  ObjectAccessGuard store(this);
  ClassDescriptorImpl* objectClass = store->GetClass();
  return objectClass ? objectClass->IsSubClass(classValue) : store->GetClassValue() == classValue;
}

int Object::IsSubClass(String const& className) const {
  ClassDescriptor* other = className.IsEmpty() ? nullptr : ClassDescriptor::FindByName(className);
  return other && IsSubClass(other->GetClass());
}

ClassDescriptor* Object::GetClassDescriptor() const {
  ClassDescriptorImpl* objectClass = ObjectAccessGuard(this)->GetClass();
  return objectClass ? objectClass->GetDescriptor() : nullptr;
}

String const& Object::GetClassName() const {
  ClassDescriptorImpl* objectClass = ObjectAccessGuard(this)->GetClass();
  return objectClass ? objectClass->GetName() : String::EmptyString();
}

String const& Object::GetClassName(short const& classValue) {
  ClassDescriptor* objectClass = ClassDescriptor::FindByClass(classValue);
  return objectClass ? objectClass->GetName() : String::EmptyString();
}

int Object::AttributesOwner() const { return IsSubClass("AttribOwner"); }
int Object::BoundOwner() const { return IsSubClass("Entity3D"); }
int Object::DescriptionOwner() const { return IsSubClass("DescriptionObject"); }

// --- Attributes and content ---

Result Object::GetAttributeValue(String const& name, int& value) const {
  return GetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::GetAttributeValue(String const& name, double& value) const {
  return GetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::GetAttributeValue(String const& name, String& value) const {
  return GetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::GetAttributeValue(String const& name, Array<int>& values) const {
  return GetValue(*ObjectAccessGuard(this), name, values);
}

Result Object::GetAttributeValue(String const& name, Array<double>& values) const {
  return GetValue(*ObjectAccessGuard(this), name, values);
}

Result Object::GetAttributeValue(String const& name, Array<Reference>& values) const {
  return GetValue(*ObjectAccessGuard(this), name, values);
}

Result Object::GetAttributeValue(String const& name, Reference& value) const {
  return GetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::GetAttributeValue(String const& name, Transf& value) const {
  return GetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::GetAttributeValue(String const& name, Vector& value) const {
  return GetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::GetAttributeValues(Map<String, String>& values) const {
  return GetValues(*ObjectAccessGuard(this), values);
}

Result Object::GetAttributeTypes(Map<String, int>& types) const {
  Array<FieldInfo> fields;
  Result result = GetFields(this, fields, kAttributes);
  if (result.HasError()) return result;
  for (FieldInfo const& field : fields) types.Add(field.GetName(), field.GetType());
  return result;
}

Result Object::SetAttributeValue(String const& name, String const& value) {
  return SetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::SetAttributeValue(String const& name, int value) {
  return SetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::SetAttributeValue(String const& name, double value) {
  return SetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::SetAttributeValue(String const& name, Array<int> const& values) {
  return SetValue(*ObjectAccessGuard(this), name, values);
}

Result Object::SetAttributeValue(String const& name, Array<double> const& values) {
  return SetValue(*ObjectAccessGuard(this), name, values);
}

Result Object::SetAttributeValue(String const& name, Array<Reference> const& values) {
  return SetValue(*ObjectAccessGuard(this), name, values);
}

Result Object::SetAttributeValue(String const& name, Reference const& value) {
  return SetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::SetAttributeValue(String const& name, Transf const& value) {
  return SetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::SetAttributeValue(String const& name, Vector const& value) {
  return SetValue(*ObjectAccessGuard(this), name, value);
}

Result Object::AddAttributeValue(String const& name, Reference const& value) {
  return AddAttributeValue(name, value, 0);
}
Result Object::AddAttributeValue(String const& name, Reference const& value, unsigned flags) {
  return AddReference(*ObjectAccessGuard(this), name, value, flags);
}
Result Object::ResetAttributeValue(String const& name) { return ResetValue(*ObjectAccessGuard(this), name); }
Result Object::DeleteAttribute(String const& name) { return ResetAttributeValue(name); }

int Object::HasField(String const& name, unsigned mask) const {
  return orvane_api::HasField(*ObjectAccessGuard(this), name, mask);
}

int Object::HasAttribute(String const& name, int& hasValue) const {
  ClassDescriptor* objectClass = GetClassDescriptor();
  if (!objectClass || !objectClass->IsField(name, kAttributes | kContent)) return 0;
  hasValue = HasField(name, kAttributes | kContent);
  return 1;
}

int Object::HasAttributeValue(String const& name, int& hasValue) const {
  return HasValue(*ObjectAccessGuard(this), name, hasValue);
}

Result Object::ResolveAttributeValue(String const& name, Array<Reference>& values, Configuration* options) {
  return GetValue(*ObjectAccessGuard(this), name, values, true, options);
}

Result Object::ResolveAttributeValue(String const& name, Reference& value, Configuration* options) {
  Array<Reference> values;
  Result result = ResolveAttributeValue(name, values, options);
  if (values.GetSize() > 0) value = values[0];
  return result;
}

Result Object::ResolveAttributeValue(String const& name, Configuration const& options,
                                     Array<Reference>& values) {
  return ResolveAttributeValue(name, values, const_cast<Configuration*>(&options));
}

Result Object::ResolveAttributeValue(String const& name, Configuration const& options, Reference& value) {
  return ResolveAttributeValue(name, value, const_cast<Configuration*>(&options));
}

Result Object::ResolveAttribute(String const& name, Array<Handle>& targets) {
  targets.RemoveAll();
  Array<Reference> references;
  Result result = ResolveAttributeValue(name, references, nullptr);
  if (result.HasError()) return result;
  for (Reference const& reference : references) {
    Handle const& target = reference.GetHandle();
    if (target.GetData() || !target.GetFormat().IsEmpty()) targets.Add(target);
  }
  if (targets.GetSize() == 0 && result.NumberOfErrors() == 0) {
    result.AddError(kFailure, "Unable to resolve attribute: \"" + name + "\".");
  }
  return result;
}

Result Object::GetContent(int& value) const { return GetAttributeValue(GetContentName(), value); }

Result Object::GetContent(double& value) const { return GetAttributeValue(GetContentName(), value); }

Result Object::GetContent(String& value) const { return GetAttributeValue(GetContentName(), value); }

Result Object::GetContent(Array<int>& values) const { return GetAttributeValue(GetContentName(), values); }

Result Object::GetContent(Array<double>& values) const { return GetAttributeValue(GetContentName(), values); }

Result Object::GetContent(Transf& value) const { return GetAttributeValue(GetContentName(), value); }

Result Object::GetContent(Vector& value) const { return GetAttributeValue(GetContentName(), value); }

Result Object::SetContent(int value) { return SetAttributeValue(GetContentName(), value); }

Result Object::SetContent(double value) { return SetAttributeValue(GetContentName(), value); }

Result Object::SetContent(String const& value) { return SetAttributeValue(GetContentName(), value); }

Result Object::SetContent(Array<int> const& values) { return SetAttributeValue(GetContentName(), values); }

Result Object::SetContent(Array<double> const& values) { return SetAttributeValue(GetContentName(), values); }

Result Object::SetContent(Transf const& value) { return SetAttributeValue(GetContentName(), value); }

Result Object::SetContent(Vector const& value) { return SetAttributeValue(GetContentName(), value); }

Result Object::ResetContent() { return ResetAttributeValue(GetContentName()); }
int Object::HasContent() const { return HasField(GetContentName(), kAllFields); }

String Object::GetObjectDescription() const {
  String description;
  if (DescriptionOwner()) GetAttributeValue("Description", description);
  return description;
}

int Object::SetObjectDescription(String const& description) {
  if (!DescriptionOwner()) return 0;
  SetAttributeValue("Description", description);
  return 1;
}

// --- Children ---

Result Object::AddElement(String const& className, String const& field, Object*& child) {
  return orvane_api::AddElement(this, className, field, child);
}
Result Object::AddElement(short classValue, String const& field, Object*& child) {
  return orvane_api::AddElement(this, classValue, field, child);
}
Result Object::AddElement(Object* child) { return AddElement(child, String::EmptyString()); }
Result Object::AddElement(Object* child, String const& field) {
  return child ? child->SetOwner(this, field) : Result(kWrongArgument, "Element to add is NULL.");
}

Object* Object::AddChildElement(String const& classOrField, Result& result) {
  Object* child = nullptr;
  result = AddElement(classOrField, String::EmptyString(), child);
  if (result.HasError()) result = AddElement(String::EmptyString(), classOrField, child);
  return child;
}

Result Object::DeleteElement(Object* child) { return orvane_api::DeleteElement(child); }
Result Object::DeleteChildElement(Object* child) { return DeleteElement(child); }
Result Object::DeleteElements() { return orvane_api::DeleteElements(this); }
Result Object::DeleteElementsByClass(String const& className) {
  return orvane_api::DeleteElementsByClass(this, className);
}
Result Object::DeleteElementsByField(String const& field) {
  return orvane_api::DeleteElementsByField(this, field);
}

Result Object::GetElements(Array<Object*>& children) const {
  children.RemoveAll();
  orvane_api::GetElements(this, children);
  return Result();
}
Result Object::GetElementsByClass(String const& className, Array<Object*>& children) const {
  return orvane_api::GetElementsByClass(this, className, children);
}
Result Object::GetElementsByField(String const& field, Array<Object*>& children) const {
  return orvane_api::GetElementsByField(this, field, children);
}
Result Object::GetChildElements(Array<Object*>& children) const { return GetElements(children); }
Result Object::GetChildElements(String const& classOrField, Array<Object*>& children) const {
  Result result = GetElementsByClass(classOrField, children);
  return result.HasError() ? GetElementsByField(classOrField, children) : result;
}

Result Object::GetChildElementTypes(Array<FieldType>& types) const {
  Array<FieldInfo> fields;
  Result result = GetFields(this, fields, kElements);
  for (FieldInfo const& field : fields) types.Add({field.GetName(), field.GetClass(), field.GetType()});
  return result;
}

String Object::GetChildElementName(Object const* child) const {
  return orvane_api::GetChildElementName(this, child);
}
String Object::GetElementName() const { return orvane_api::GetElementName(this); }

// --- Place in the tree ---

Result Object::SetOwner(Object* owner) { return SetOwner(owner, String::EmptyString()); }
Result Object::SetOwner(Object* owner, String const& field) {
  return owner ? Attach(this, owner, field) : Detach(this, field);
}
Object* Object::GetOwner() const { return ObjectAccessGuard(this)->GetOwner(); }
Object* Object::GetRoot() const { return ObjectAccessGuard(this)->GetRoot(); }

Object* Object::GetDocument() const {
  ClassDescriptor* document = ClassDescriptor::FindByName("Document");
  auto* object = const_cast<Object*>(this);
  while (object && !(document && object->Is(document->GetClass()))) object = object->GetOwner();
  return object;
}

Object* Object::GetDocumentRoot() const {
  Object* root = GetRoot();
  return root->Is("Document") ? root : nullptr;
}

Object* Object::GetDocumentBase() const {
  auto* object = const_cast<Object*>(this);
  while (object && !IsDocument(object)) object = object->GetOwner();
  return object;
}

Object* Object::GetDocumentBaseRoot() const {
  Object* outermost = nullptr;
  for (auto* object = const_cast<Object*>(this); object; object = object->GetOwner()) {
    if (IsDocument(object)) outermost = object;
  }
  return outermost;
}

String Object::GetId() const { return ObjectAccessGuard(this)->GetStoredId().ToString(); }

int Object::SetId(String const& id) {
  ObjectAccessGuard(this)->SetId(StoredId::FromUTF16(id.View()));
  return 1;
}

Object* Object::ResolveId(String const& id) const {
  return ObjectAccessGuard(this)->ResolveId(*OwnId(StoredId::FromUTF16(id.View())));
}

Result Object::ResolveIdConflict(Object* other, int mode) {
  return other ? ResolveIdConflicts(this, other, mode) : Result(kWrongArgument);
}

orvaneTraverseResult Object::Traverse(TraverseContext* context) const {
  return orvane_api::Traverse(const_cast<Object*>(this), *context);
}

Result Object::Copy(Object*& copy, unsigned flags) const { return CopyObject(this, copy, flags); }

// --- Documents ---

Result Object::Select(String const& path, Selection& selection) const {
  if (path.IsEmpty()) return Result();
  auto select = GetDocumentServices().select;
  return select ? select(const_cast<Object*>(this), path, selection) : FailAsNotImplemented();
}

Result Object::SelectElements(String const& path, Array<Object*>& objects) const {
  objects.RemoveAll();
  Selection selection;
  Result result = Select(path, selection);
  if (!selection.Get(objects))
    result.AddError(kNothingSelected, ErrorSeverity::Warning, "No objects selected");
  return result;
}

Result Object::GetXML(String& text, Configuration* options) const {
  auto getXML = GetDocumentServices().getXML;
  return getXML ? getXML(const_cast<Object*>(this), text, options) : FailAsNotImplemented();
}

Result Object::Save(String const& uri, Configuration* options) const {
  auto save = GetDocumentServices().save;
  return save ? save(const_cast<Object*>(this), uri, options) : FailAsNotImplemented();
}

Result Object::Save(String const& uri, Configuration const& options) const {
  return Save(uri, const_cast<Configuration*>(&options));
}

Result Object::Validate() const { return Validate(nullptr); }
Result Object::Validate(Configuration* options) const { return ValidateObject(this, options); }

void* Object::GetUserPointer() const {
  return ObjectAccessGuard(this)->GetExtension(ClassData::kUserPointer);
}
void Object::SetUserPointer(void* pointer) {
  ObjectAccessGuard(this)->SetExtension(ClassData::kUserPointer, pointer);
}

}  // namespace orvane_api
