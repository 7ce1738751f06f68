#include "orvane/model/internal/values/target_format.h"

#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/external_rep.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/text_values.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {
namespace {

using namespace std::string_view_literals;

/// The classes of elements that have the format of a file, or take it from their owner.
enum class Keeper { kNone, kRepresentation, kCompoundRep, kExternalFile, kLocatorRef };

Keeper GetKeeper(Object* object) {
  ClassDescriptorImpl* objectClass = object ? ObjectAccessGuard(object)->GetClass() : nullptr;
  if (!objectClass || !objectClass->IsInFormatNamespace()) return Keeper::kNone;
  std::u16string_view const name = objectClass->GetName().View();
  if (name == u"Representation"sv) return Keeper::kRepresentation;
  if (name == u"CompoundRep"sv) return Keeper::kCompoundRep;
  if (name == u"ExternalFile"sv) return Keeper::kExternalFile;
  if (name == u"LocatorRef"sv) return Keeper::kLocatorRef;
  return Keeper::kNone;
}

Object* GetOwnerOf(Object* object) { return ObjectAccessGuard(object)->GetOwner(); }

String GetFormatAttribute(Object* object) {
  String format;
  GetValue(*ObjectAccessGuard(object), String(u"format"), format);
  return format;
}

void SetFormatAttribute(Object* object, String const& format) {
  SetText(*ObjectAccessGuard(object), String(u"format"), format.View(), {.markChanged = false});
}

bool IsSomeFormat(String const& format) { return !format.IsEmpty() && format != ExternalRep::kNoFormat; }

/// The format of a compound or, if it has none, of the representation around it.
String GetFormatOfCompound(Object* compound) {
  String format = GetFormatAttribute(compound);
  Object* representation = IsSomeFormat(format) ? nullptr : GetOwnerOf(compound);
  return representation ? GetFormatAttribute(representation) : format;
}

/// Whether the compounds below a representation have different formats.
bool HasMixedCompounds(Object* representation) {
  String first;
  int count = 0;
  ObjectAccessGuard store(representation);
  for (FieldData const& value : store->GetValues()) {
    if (!value.HoldsElements()) continue;
    for (Object* child : value.GetElements()) {
      if (GetKeeper(child) != Keeper::kCompoundRep) continue;
      String const format = GetFormatAttribute(child);
      if (count++ == 0) first = format;
      if (format != first) return true;
    }
  }
  return false;
}

/// Whether an element has neither a format nor a file, so that it takes the format of its "baseRef".
bool LacksFormat(Object* element) {
  return !IsSomeFormat(GetFormatAttribute(element)) && !GetExternalReference(*ObjectAccessGuard(element));
}

void TellKeepers(Object* owner, String const& format) {
  Keeper const keeper = GetKeeper(owner);
  if (keeper != Keeper::kRepresentation && keeper != Keeper::kCompoundRep) return;
  SetFormatAttribute(owner, format);
  Object* representation = keeper == Keeper::kCompoundRep ? GetOwnerOf(owner) : nullptr;
  if (!representation) return;
  SetFormatAttribute(representation,
                     HasMixedCompounds(representation) ? String(ExternalRep::kNoFormat) : format);
}

}  // namespace

bool LeadsToFile(FieldDescriptor const* field) {
  return field && (field->GetType() == kExternalField || field->GetName() == u"locationRef");
}

String FindFileFormat(Object* element, Object** related) {
  switch (GetKeeper(element)) {
    case Keeper::kNone:
      return String();
    case Keeper::kRepresentation:
    case Keeper::kExternalFile:
      return GetFormatAttribute(element);
    case Keeper::kCompoundRep:
      return GetFormatOfCompound(element);
    case Keeper::kLocatorRef:
      break;
  }
  Object* const located = GetOwnerOf(element);
  if (!located || ObjectAccessGuard(located)->GetClass()->GetName() == u"EntityMaterial") return String();
  if (related) *related = located;
  return GetKeeper(located) == Keeper::kCompoundRep ? GetFormatOfCompound(located)
                                                    : GetFormatAttribute(located);
}

String GetTargetFormat(ExternalRep const& value) {
  String const format = value.GetFormat();
  return format.IsEmpty() && value.GetObject() ? String(ExternalRep::kNativeFormat) : format;
}

void SetTargetObject(ExternalRep& value, Object* owner, Object* target, bool keepText) {
  static String const kNative(ExternalRep::kNativeFormat);
  Keeper const keeper = GetKeeper(target);
  if (keeper != Keeper::kRepresentation && keeper != Keeper::kCompoundRep) {
    value.SetFormat(kNative);
  } else if (value.GetFormat().IsEmpty()) {
    value.SetFormat(GetFormatAttribute(target));
  }
  value.SetObject(target, owner->GetRoot() != target->GetRoot(), keepText);
  HoldTarget(owner, target);
}

void SetTargetObject(ExternalRep& value, Object* owner, FieldDescriptor const* field, Object* target,
                     bool keepText) {
  SetTargetObject(value, owner, target, keepText);
  bool const isBase = field->GetName() == u"baseRef";
  if (!LeadsToFile(field) && !(isBase && LacksFormat(owner))) return;
  String const format = value.GetFormat();
  if (!format.IsEmpty()) TellKeepers(owner, format);
}

}  // namespace orvane_api
