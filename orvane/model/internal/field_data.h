#pragma once

#include <cstdint>
#include <span>

#include "orvane/core/result.h"
#include "orvane/model/internal/element_list.h"
#include "orvane/model/internal/external_rep.h"
#include "orvane/model/internal/field_descriptor.h"
#include "orvane/model/internal/stored_id.h"
#include "orvane/model/internal/stored_text.h"

namespace orvane_api {

class ClassData;

/// One value of an object: the field that it belongs to and a slot that the field's `Storage` says how to read. A
/// record whose value was taken away stays, since a field that was set and reset differs from one never set.
class FieldData {
 public:
  explicit FieldData(FieldDescriptor* field);

  FieldDescriptor* GetField() const;
  Storage GetStorage() const { return GetField()->GetStorage(); }
  bool HasValue() const;
  /// Holds more than an empty text, id or list, or belongs to a field with a default.
  bool IsSet() const;

  // Each of these is for the storage that it names, while there is a value.
  int GetInt() const;
  double GetDouble() const;
  std::span<int const> GetInts() const;        // one number included
  std::span<double const> GetDoubles() const;  // one number included
  StoredText const& GetText() const;           // enumerations included
  std::span<StoredId const> GetIds() const;    // one id included
  ElementList& GetElements();                  // lists only
  Object* GetElement() const;                  // of a single child, or the first of a list; null for none
  std::span<ExternalRep* const> GetURIs() const;

  /// Lets go of the value and all that it owns, children excepted: those are the tree's affair.
  void Clear();

 private:
  std::uintptr_t field_;  // the lowest bit tells that there is a value
  std::uint64_t slot_;
};
static_assert(sizeof(FieldData) == 16);

}  // namespace orvane_api
