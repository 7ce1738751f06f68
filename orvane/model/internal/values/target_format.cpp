/*
 * Keeps the "format" attribute of elements in step with the format of what they refer to, and
 * finds that format again. Setting a target first settles the reference's own format and then
 * links the object; the overload with a field may then pass the format outward, from the owner to
 * a compound's representation. Lookups walk the same chain of owners, from a locator to its owner
 * and from a compound to its representation.
 */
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
enum class FormatHolder { kNone, kRepresentation, kCompoundRep, kExternalFile, kLocatorRef };

// Null, an object without a class, and a class outside the format namespace all give `kNone`, even
// if the class name matches.
FormatHolder GetFormatHolder(Object* object) {
  ClassDescriptorImpl* objectClass = object ? ObjectAccessGuard(object)->GetClass() : nullptr;
  if (!objectClass || !objectClass->IsInFormatNamespace()) return FormatHolder::kNone;
  std::u16string_view const name = objectClass->GetName().View();
  if (name == u"Representation"sv) return FormatHolder::kRepresentation;
  if (name == u"CompoundRep"sv) return FormatHolder::kCompoundRep;
  if (name == u"ExternalFile"sv) return FormatHolder::kExternalFile;
  if (name == u"LocatorRef"sv) return FormatHolder::kLocatorRef;
  return FormatHolder::kNone;
}

Object* GetOwnerOf(Object* object) { return ObjectAccessGuard(object)->GetOwner(); }

String GetFormatAttribute(Object* object) {
  String format;
  GetValue(*ObjectAccessGuard(object), String(u"format"), format);
  return format;
}

// Writing through `SetText` also updates the format of the element's external reference, if it has
// one. An empty format removes the attribute.
void SetFormatAttribute(Object* object, String const& format) {
  SetText(*ObjectAccessGuard(object), String(u"format"), format.View(), {.markChanged = false});
}

// `kNoFormat` counts as no format, because it is what a representation with mixed compounds gets.
bool IsSomeFormat(String const& format) { return !format.IsEmpty() && format != ExternalRep::kNoFormat; }

/// The format of a compound or, if it has none, of the representation around it.
String GetFormatOfCompound(Object* compound) {
  String format = GetFormatAttribute(compound);
  // Null here means that the compound has a format of its own or has no owner; either way its own
  // text is returned.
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
      if (GetFormatHolder(child) != FormatHolder::kCompoundRep) continue;
      String const format = GetFormatAttribute(child);
      // The count, not an empty `first`, marks the start, so a compound without a format is
      // compared too: "" followed by "A" is mixed.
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

void SetFormatOfHolders(Object* owner, String const& format) {
  FormatHolder const holder = GetFormatHolder(owner);
  if (holder != FormatHolder::kRepresentation && holder != FormatHolder::kCompoundRep) return;
  // Must come before `HasMixedCompounds`, which reads this attribute back. If one of two compounds
  // with "A" becomes "B", the representation gets `kNoFormat`; an only compound hands it "B".
  SetFormatAttribute(owner, format);
  Object* representation = holder == FormatHolder::kCompoundRep ? GetOwnerOf(owner) : nullptr;
  if (!representation) return;
  SetFormatAttribute(representation,
                     HasMixedCompounds(representation) ? String(ExternalRep::kNoFormat) : format);
}

}  // namespace

bool LeadsToFile(FieldDescriptor const* field) {
  return field && (field->GetType() == kExternalField || field->GetName() == u"locationRef");
}

String FindFileFormat(Object* element, Object** related) {
  switch (GetFormatHolder(element)) {
    case FormatHolder::kNone:
      return String();
    case FormatHolder::kRepresentation:
    case FormatHolder::kExternalFile:
      return GetFormatAttribute(element);
    case FormatHolder::kCompoundRep:
      return GetFormatOfCompound(element);
    case FormatHolder::kLocatorRef:
      break;
  }
  // Only a locator gets here. In the other cases `related` keeps what the caller put there.
  Object* const located = GetOwnerOf(element);
  if (!located || ObjectAccessGuard(located)->GetClass()->GetName() == u"EntityMaterial") return String();
  if (related) *related = located;
  return GetFormatHolder(located) == FormatHolder::kCompoundRep ? GetFormatOfCompound(located)
                                                                : GetFormatAttribute(located);
}

String GetTargetFormat(ExternalRep const& value) {
  String const format = value.GetFormat();
  // A format that is set wins; an object in memory without one counts as native.
  return format.IsEmpty() && value.GetObject() ? String(ExternalRep::kNativeFormat) : format;
}

void SetTargetObject(ExternalRep& value, Object* owner, Object* target, bool keepText) {
  static String const kNative(ExternalRep::kNativeFormat);
  // A target that is no shape is native whatever the reference said before, while a shape's format
  // only fills an empty one. Neither `owner` nor `target` may be null, since their roots are
  // compared below.
  FormatHolder const holder = GetFormatHolder(target);
  if (holder != FormatHolder::kRepresentation && holder != FormatHolder::kCompoundRep) {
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
  // An empty format is held back, as `SetText` would take it for a removal of the attribute.
  if (!format.IsEmpty()) SetFormatOfHolders(owner, format);
}

}  // namespace orvane_api
