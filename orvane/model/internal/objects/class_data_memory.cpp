/*
 * Adds up what one object takes: the object, its store, its id, the common block of extensions and
 * values, and those extensions that are counted here.
 */
#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/internal/objects/loaded_documents.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/object.h"

/// How much memory objects and their values take.
namespace orvane_api {

void ClassData::GetMemoryUsage(MemoryUsage& usage) const {
  AddBlock(usage, sizeof(Object), sizeof(Object));
  AddBlock(usage, sizeof *this, sizeof *this);
  id_.GetMemoryUsage(usage);
  // The block is counted by its capacity and by its records in use: 2 extensions and 3 values with
  // room for 4 give 6 records taken, 5 of them used.
  std::size_t const records = extensionCount_ + valueCount_;
  if (values_)
    AddBlock(usage, (extensionCount_ + valueCapacity_) * sizeof(FieldData), records * sizeof(FieldData));

  if (GetExtension(kLink)) AddBlock(usage, sizeof(ObjectLink), sizeof(ObjectLink));
  if (auto* ids = GetIdTable()) ids->GetMemoryUsage(usage);
  if (auto* copies = static_cast<SavedCopies*>(GetExtension(kSavedCopies))) copies->GetMemoryUsage(usage);
  if (auto* documents = static_cast<LoadedDocuments*>(GetExtension(kLoadedDocuments))) {
    documents->GetMemoryUsage(usage);
  }
}

}  // namespace orvane_api
