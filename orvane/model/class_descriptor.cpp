/*
 * Gives callers access to the classes of the schemas. The static look-ups ask the registry and
 * turn the implementation that it finds into the descriptor that callers hold; the other methods
 * mostly pass their call on to that implementation. What is decided here is which fields callers
 * see: FindShownField and GetFields both put the shared load and location fields in place of
 * external ones, and they have to agree. Changes of a field go through ChangeField, whose result
 * tells whether the field was there and took the value.
 */
#include "orvane/model/class_descriptor.h"

#include "orvane/core/internal/codes.h"
#include "orvane/model/internal/classes/class_descriptor_impl.h"
#include "orvane/model/internal/classes/class_registry.h"

namespace orvane_api {
namespace {

ClassDescriptor* GetDescriptor(ClassDescriptorImpl* found) {
  return found ? found->GetDescriptor() : nullptr;
}

bool HasExternalReference(ClassDescriptorImpl& described) {
  // Inherited fields count as well, so a derived class shows load and location if one of its bases
  // has an external field.
  for (FieldDescriptor const* field : described.GetAllFields()) {
    if (field->GetType() == kExternalField) return true;
  }
  return false;
}

/// The field that callers get for a name. All classes share the id field, and the fields "load" and
/// "location", which callers get in place of a class's own field for an external document.
FieldDescriptor* FindShownField(ClassDescriptorImpl& described, String const& name, unsigned mask) {
  FieldDescriptor* const id = FieldDescriptor::GetIdField();
  // The shared id is returned whatever the mask is, just as GetFields lists it whatever the mask
  // is. A class for which IsDocumentBase holds doesn't show it.
  if (name == id->GetName() && described.IsIdObject() && !described.IsDocumentBase()) return id;

  FieldDescriptor* found = described.FindField(name.View(), mask);
  // Two finds are held back: the id, because the test above has already decided about it, and an
  // external field, because a shared field takes its place. An ordinary field that happens to be
  // called "location" is returned as it is.
  if (found && found != id && found->GetType() != kExternalField) return found;
  // The shared fields count as attributes. With kElements alone, "load" is not found even if the
  // class has an external field.
  if (!(mask & kAttributes) || !HasExternalReference(described)) return nullptr;
  for (FieldDescriptor* shown : {FieldDescriptor::GetLoadField(), FieldDescriptor::GetLocationField()}) {
    if (name == shown->GetName()) return shown;
  }
  return nullptr;
}

}  // namespace

// --- Registry ---

ClassDescriptor* ClassDescriptor::FindByName(String const& name) {
  return ::orvane_api::GetDescriptor(ClassRegistry::Get().Find(name));
}

ClassDescriptor* ClassDescriptor::FindByClass(short classValue) {
  return ::orvane_api::GetDescriptor(ClassRegistry::Get().FindByClass(classValue));
}

ClassDescriptor* ClassDescriptor::GetClassDescriptor(int index) {
  return ::orvane_api::GetDescriptor(ClassRegistry::Get().GetAt(index));
}

int ClassDescriptor::NumberOfClassDescriptors() { return ClassRegistry::Get().GetCount(); }

Result ClassDescriptor::Reset() { return ClassRegistry::Get().Reset(); }
Result ClassDescriptor::Reset(String const& uriOrName) { return ClassRegistry::Get().Reset(uriOrName); }

// --- Class ---

short const& ClassDescriptor::GetClass() const { return impl_->GetClassValue(); }
String const& ClassDescriptor::GetName() const { return impl_->GetName(); }
String const& ClassDescriptor::GetOutputName() const { return impl_->GetOutputName(); }
String const& ClassDescriptor::GetQualifiedName() const { return impl_->GetQualifiedName(); }
String const& ClassDescriptor::GetVersion() const { return impl_->GetVersion(); }
String const& ClassDescriptor::GetNamespace() const { return impl_->GetNamespace(); }
String const& ClassDescriptor::GetNamespacePrefix() const { return impl_->GetNamespacePrefix(); }
int ClassDescriptor::GetIsAbstract() const { return impl_->GetIsAbstract(); }
int ClassDescriptor::GetDeprecated() const { return impl_->GetDeprecated(); }
String const& ClassDescriptor::GetBaseClass() const { return impl_->GetBaseClassName(); }
String const& ClassDescriptor::GetEquivalenceClass() const { return impl_->GetEquivalenceClassName(); }

// The const overload returns the name of the base, this one its descriptor. Calls on an object
// that isn't const get here, so whoever wants the name needs a const reference. The same goes for
// GetEquivalenceClass.
ClassDescriptor const* ClassDescriptor::GetBaseClass() {
  return ::orvane_api::GetDescriptor(impl_->GetBaseClass());
}

ClassDescriptor const* ClassDescriptor::GetEquivalenceClass() {
  return ::orvane_api::GetDescriptor(impl_->GetEquivalenceClass());
}

int ClassDescriptor::GetConcreteClasses(Array<ClassDescriptor*>& classes) const {
  // The 0 also steers the recursion below: it tells the calling round that this class is concrete
  // and still has to be added.
  if (!impl_->GetIsAbstract()) return 0;
  int count = NumberOfClassDescriptors();
  for (int index = 0; index < count; ++index) {
    ClassDescriptor* derived = GetClassDescriptor(index);
    if (!derived || derived->impl_->GetBaseClass() != impl_) continue;
    // An abstract child adds its own nearest concrete classes; a concrete one is added itself and
    // not searched further. If abstract A has the abstract child B, and B the concrete child C,
    // the call for A appends C. The result is 1 even if nothing was appended.
    if (!derived->GetConcreteClasses(classes)) classes.Add(derived);
  }
  return 1;
}

Object* ClassDescriptor::MakeObject() const { return impl_->MakeObject(); }

// --- Fields ---

Result ClassDescriptor::GetField(String const& name, FieldInfo& field, unsigned mask) {
  FieldDescriptor* found = FindShownField(*impl_, name, mask);
  if (found) {
    field = FieldInfo(found);
    return Result();
  }
  // The empty name is tested after the search, because a field of elements may have an empty name
  // and must be found by it. On both failures the output field is unchanged.
  if (name.IsEmpty()) return Result(kFailure, "empty field name");
  return Result(kFailure, name + " is not a field of: " + GetName() + ".");
}

Result ClassDescriptor::GetFields(Array<FieldInfo>& fields, unsigned mask, int inherited) {
  if (impl_->IsIdObject() && !impl_->IsDocumentBase()) fields.Add(FieldDescriptor::GetIdField());
  // However many external fields the mask admits, load and location are listed once, in the place
  // of the first of them.
  bool showsReference = false;
  for (FieldDescriptor* field : inherited ? impl_->GetAllFields() : impl_->GetOwnFields()) {
    if (!field->Admits(mask)) continue;
    if (field->GetType() != kExternalField) {
      fields.Add(field);
    } else if (!showsReference) {
      fields.Add(FieldDescriptor::GetLoadField());
      fields.Add(FieldDescriptor::GetLocationField());
      showsReference = true;
    }
    // With kContent alone, the list ends after the first field that fits. A combined mask such as
    // kContent | kAttributes goes through all fields.
    if (mask == kContent) break;
  }
  return Result();
}

int ClassDescriptor::IsField(String const& name, unsigned mask) const {
  return FindShownField(*impl_, name, mask) != nullptr;
}

int ClassDescriptor::HasContent() const { return impl_->GetContentField() != nullptr; }

// --- Description ---

void ClassDescriptor::SetVersion(String const& versionAndSchemaFile) {
  impl_->SetVersion(versionAndSchemaFile);
}
void ClassDescriptor::SetName(String const& name) { impl_->SetName(name); }
void ClassDescriptor::SetOutputName(String const& name) { impl_->SetOutputName(name); }
void ClassDescriptor::SetSchemaName(String const&) {}  // ignored: only classes from schema files need it
void ClassDescriptor::SetMakeFunction(Object* (*make)()) { impl_->SetMakeFunction(make); }
void ClassDescriptor::SetDeprecated(int deprecated) { impl_->SetDeprecated(deprecated != 0); }

int ClassDescriptor::SetNamespace(String const& uri, String const& prefix) {
  impl_->SetNamespace(uri, prefix);
  return 1;
}

int ClassDescriptor::SetBaseClass(String const& name) {
  impl_->SetBaseClass(name);
  return 1;
}

int ClassDescriptor::SetEquivalenceClass(String const& name) {
  impl_->SetEquivalenceClass(name);
  return 1;
}

int ClassDescriptor::SetIsAbstract(int isAbstract) {
  impl_->SetIsAbstract(isAbstract != 0);
  return 1;
}

Result ClassDescriptor::SetProperty(String const& name, String const& value) {
  return SetProperty(name, value, nullptr);
}

Result ClassDescriptor::SetProperty(String const& name, String const& value, void* pointer) {
  // This property uses pointer and ignores value; the next one does the reverse.
  if (name == "legacy_class_value") {
    impl_->SetFormerClassValue(static_cast<short*>(pointer));
  } else if (name == "attributeUseOptional") {
    impl_->AddOptionalAttribute(value);
  } else {
    return Result(kNotImplemented);
  }
  return Result();
}

Result ClassDescriptor::GetProperty(String const&, String&) { return Result(kNotImplemented); }
Result ClassDescriptor::GetProperty(String const&, String&, void*&) { return Result(kNotImplemented); }

int ClassDescriptor::RegisterField(String const& name, int kind) {
  return impl_->RegisterField(name, kind) != nullptr;
}

int ClassDescriptor::SetFieldClass(String const& field, String const& classes, int searchAllNamespaces) {
  return impl_->ChangeField(field, [&](FieldDescriptor& changed) {
    // A space marks a list: "rt:Cat rt:Dog" sets the allowed classes, "rt:Cat" a single class. For
    // a list, searchAllNamespaces is ignored.
    return classes.Find(" ") >= 0 ? changed.SetAllowedClasses(classes)
                                  : changed.SetClass(classes, searchAllNamespaces != 0);
  });
}

int ClassDescriptor::SetFieldDefault(String const& field, String const& value) {
  return impl_->ChangeField(field, [&](FieldDescriptor& changed) { return changed.SetDefault(value); });
}

int ClassDescriptor::SetFieldAllowedValues(String const& field, char const* const* values) {
  Array<String> allowed;
  // The values end with a null pointer: {"soft", "firm", nullptr} gives two texts. If values
  // itself is null, the list is empty.
  for (; values && *values; ++values) allowed.Add(*values);
  return impl_->ChangeField(field,
                            [&](FieldDescriptor& changed) { return changed.SetAllowedValues(allowed); });
}

int ClassDescriptor::SetFieldLength(String const& field, int length) {
  return impl_->ChangeField(field, [&](FieldDescriptor& changed) { return changed.SetLength(length); });
}

int ClassDescriptor::SetFieldRequired(String const& field, int required) {
  return impl_->ChangeField(field, [&](FieldDescriptor& changed) {
    // Nothing is refused here, so the function returns true and a 0 can come from ChangeField
    // alone.
    changed.SetRequired(required != 0);
    return true;
  });
}

int ClassDescriptor::SetFieldDeprecated(String const& field, int deprecated) {
  return impl_->ChangeField(field, [&](FieldDescriptor& changed) {
    changed.SetDeprecated(deprecated != 0);
    return true;
  });
}

}  // namespace orvane_api
