#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/document_place.h"
#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/internal/objects/loaded_documents.h"
#include "orvane/model/object.h"

/// How much memory objects and their values take.
namespace orvane_api {

void ClassData::GetMemoryUsage(MemoryUsage& usage) const {
  AddBlock(usage, sizeof(Object), sizeof(Object));
  AddBlock(usage, sizeof *this, sizeof *this);
  id_.GetMemoryUsage(usage);
  std::size_t const records = extensionCount_ + valueCount_;
  if (values_)
    AddBlock(usage, (extensionCount_ + valueCapacity_) * sizeof(FieldData), records * sizeof(FieldData));

  if (GetExtension(kLink)) AddBlock(usage, sizeof(ObjectLink), sizeof(ObjectLink));
  if (auto* ids = GetIdTable()) ids->GetMemoryUsage(usage);
  if (auto* place = static_cast<DocumentPlace*>(GetExtension(kPlace))) place->GetMemoryUsage(usage);
  if (auto* documents = static_cast<LoadedDocuments*>(GetExtension(kLoadedDocuments))) {
    documents->GetMemoryUsage(usage);
  }
}

void FieldData::GetMemoryUsage(MemoryUsage& usage) const {
  if (!HasValue()) return;
  switch (GetValueForm()) {
    case ValueForm::kInts:
    case ValueForm::kDoubles:
      return slot_.numbers.GetMemoryUsage(usage);
    case ValueForm::kText:
      return slot_.text.GetMemoryUsage(usage);
    case ValueForm::kEnumeration:
      return GetEntry() ? void() : slot_.text.GetMemoryUsage(usage);
    case ValueForm::kIdRefs:
      slot_.ids.GetMemoryUsage(usage);
      [[fallthrough]];
    case ValueForm::kIdRef:
      for (StoredId const id : GetIds()) id.GetMemoryUsage(usage);
      return;
    case ValueForm::kUris:
      slot_.uris.GetMemoryUsage(usage);
      [[fallthrough]];
    case ValueForm::kUri:
      for (ExternalRep const* uri : GetURIs()) uri->GetMemoryUsage(usage);
      return;
    case ValueForm::kElement:
    case ValueForm::kElements:
      return slot_.elements.GetMemoryUsage(usage);
    case ValueForm::kNone:
    case ValueForm::kInt:
    case ValueForm::kDouble:
      return;
  }
}

}  // namespace orvane_api
