#include "orvane/model/internal/values/target_format.h"

#include "orvane/model/internal/objects/external_rep.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/text_values.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {
namespace {

using namespace std::string_view_literals;

constexpr char16_t kNativeFormat[] = u"ORVANE";
constexpr char16_t kNoFormat[] = u"unset";

/// The elements that know the format of what they refer to, or of what lies below them.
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

bool IsSomeFormat(String const& format) { return !format.IsEmpty() && format != kNoFormat; }

/// The format of a compound, or of the representation around it.
String GetFormatOfCompound(Object* compound) {
  String format = GetFormatAttribute(compound);
  Object* representation = IsSomeFormat(format) ? nullptr : GetOwnerOf(compound);
  return representation ? GetFormatAttribute(representation) : format;
}

/// Whether the compounds below a representation disagree about their format.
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

void TellKeepers(Object* owner, String const& format) {
  Keeper const keeper = GetKeeper(owner);
  if (keeper != Keeper::kRepresentation && keeper != Keeper::kCompoundRep) return;
  SetFormatAttribute(owner, format);
  Object* representation = keeper == Keeper::kCompoundRep ? GetOwnerOf(owner) : nullptr;
  if (!representation) return;
  SetFormatAttribute(representation, HasMixedCompounds(representation) ? String(kNoFormat) : format);
}

}  // namespace

String FindTargetFormat(Object* owner, Object** related) {
  switch (GetKeeper(owner)) {
    case Keeper::kNone:
      return String();
    case Keeper::kRepresentation:
    case Keeper::kExternalFile:
      return GetFormatAttribute(owner);
    case Keeper::kCompoundRep:
      return GetFormatOfCompound(owner);
    case Keeper::kLocatorRef:
      break;
  }
  Object* const located = GetOwnerOf(owner);
  if (!located || ObjectAccessGuard(located)->GetClass()->GetName() == u"EntityMaterial") return String();
  if (related) *related = located;
  return GetKeeper(located) == Keeper::kCompoundRep ? GetFormatOfCompound(located)
                                                    : GetFormatAttribute(located);
}

String GetTargetFormat(ExternalRep& value, Object* owner) {
  String const told = FindTargetFormat(owner);
  if (!told.IsEmpty()) value.SetFormat(told);
  if (value.GetFormat().IsEmpty() && value.GetObject()) value.SetFormat(kNativeFormat);
  return value.GetFormat();
}

void SetTargetObject(ExternalRep& value, Object* owner, Object* target, bool keepText) {
  static String const kNative(kNativeFormat);
  auto const setFormat = [&](String const& format) {
    if (format.IsEmpty()) return;
    value.SetFormat(format);
    TellKeepers(owner, format);
  };
  Keeper const keeper = GetKeeper(target);
  if (keeper != Keeper::kRepresentation && keeper != Keeper::kCompoundRep) {
    setFormat(kNative);
  } else if (value.GetFormat().IsEmpty()) {
    setFormat(GetFormatAttribute(target));
  }
  value.SetObject(target, owner->GetRoot() != target->GetRoot(), keepText);
}

}  // namespace orvane_api
