/*
 * Keeps a document's locator in a counted object that hangs on its class data as an extension.
 * `SetPlace` makes that object at first use; until then `GetPlace` answers an empty string and
 * `SharePlace` null.
 */
#include "orvane/model/internal/document_place.h"

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/object_access_guard.h"

namespace orvane_api {
namespace {

DocumentPlace* FindPlace(ClassData& document) {
  return static_cast<DocumentPlace*>(document.GetExtension(ClassData::kPlace));
}

}  // namespace

bool IsDocument(Object* object) {
  // Without binding the class, which takes memory: the object may be about to go.
  auto* const objectClass = ClassDescriptorImpl::FromValue(ObjectAccessGuard(object)->GetClassValue());
  return objectClass && objectClass->IsDocumentBase();
}

DocumentPlace* SharePlace(Object* document) {
  DocumentPlace* place = FindPlace(*ObjectAccessGuard(document));
  return place ? place->Share() : nullptr;
}

String const& GetPlace(Object* document) {
  DocumentPlace* place = FindPlace(*ObjectAccessGuard(document));
  return place ? place->GetLocator() : String::EmptyString();
}

// Changes an existing place instead of replacing it, so whoever holds a use from `SharePlace` sees
// the new locator too.
void SetPlace(Object* document, String const& locator) {
  ObjectAccessGuard store(document);
  DocumentPlace* place = FindPlace(*store);
  if (!place) store->SetExtension(ClassData::kPlace, place = New<DocumentPlace>());
  place->SetLocator(locator);
  store->SetUnsaved(false);
}

}  // namespace orvane_api
