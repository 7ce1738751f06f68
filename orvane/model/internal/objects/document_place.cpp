#include "orvane/model/internal/objects/document_place.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

void DocumentPlace::ForgetNeighbours() {
  for (auto const& [link, file] : neighbours_) link->Release();
  neighbours_.clear();
}

void DocumentPlace::Set(String locator, String const& path) {
  OccupiedFile* const file = path.IsEmpty() ? nullptr : OccupiedFile::Enter(path);
  ForgetNeighbours();
  locator_ = std::move(locator);
  if (file_) file_->Leave();
  file_ = file;
  time_ = GetNextTime();
}

bool DocumentPlace::HasRenamedNeighbours() const {
  return std::ranges::any_of(neighbours_, [this](auto const& neighbour) {
    Object* const document = neighbour.first->GetObject();
    DocumentPlace const* const place = document ? GetPlaceRecord(document->GetRoot()) : nullptr;
    return place && place->lastNaming_ > time_;
  });
}

String* DocumentPlace::AddNeighbour(Object* document) {
  auto const release = [](ObjectLink* link) { link->Release(); };
  std::unique_ptr<ObjectLink, decltype(release)> link(ObjectAccessGuard(document)->ShareLink(), release);
  auto const [entry, isNew] = neighbours_.try_emplace(link.get());
  if (!isNew) return nullptr;
  link.release();
  return &entry->second;
}

bool IsDocument(Object* object) {
  // Without binding the class, which takes memory: the object may be about to go.
  auto* const objectClass = ClassDescriptorImpl::FromValue(ObjectAccessGuard(object)->GetClassValue());
  return objectClass && objectClass->IsDocumentBase();
}

DocumentPlace* GetPlaceRecord(Object* document) {
  return static_cast<DocumentPlace*>(ObjectAccessGuard(document)->GetExtension(ClassData::kPlace));
}

DocumentPlace* SharePlace(Object* document) {
  DocumentPlace* place = GetPlaceRecord(document);
  return place ? place->Share() : nullptr;
}

String const& GetPlace(Object* document) {
  DocumentPlace* place = GetPlaceRecord(document);
  return place ? place->GetLocator() : String::EmptyString();
}

void SetPlace(Object* document, String const& locator, String const& path) {
  ObjectAccessGuard store(document);
  DocumentPlace* place = GetPlaceRecord(document);
  if (!place) store->SetExtension(ClassData::kPlace, place = New<DocumentPlace>());
  place->Set(locator, path);
  store->SetUnsaved(false);
}

void ForgetPlace(Object* document) {
  DocumentPlace* const place = GetPlaceRecord(document);
  if (!place) return;
  ObjectAccessGuard(document)->SetExtension(ClassData::kPlace, nullptr);
  place->Leave();
}

}  // namespace orvane_api
