#include "orvane/model/internal/classes/field_order.h"

#include <algorithm>

namespace orvane_api {

namespace {

/// Whether one field has replaced the other, which may still have values though it has left its class.
bool HaveSameRole(FieldDescriptor const& a, FieldDescriptor const& b) {
  return a.IsElement() == b.IsElement() && a.IsContent() == b.IsContent() &&
         (a.GetType() == kContentElementField) == (b.GetType() == kContentElementField) &&
         a.GetOutputName() == b.GetOutputName();
}

}  // namespace

FieldOrder::FieldOrder(ClassDescriptorImpl& objectClass) {
  if (objectClass.IsDocumentBase()) {
    if (FieldDescriptor* header = objectClass.FindExactField(u"Header", kElements)) fields_.push_back(header);
  }
  // Schemas come first, because elements behind them may be of their types.
  if (objectClass.HoldsSchemas()) fields_.push_back(FieldDescriptor::GetSchemaField());
  AddFields(&objectClass);
}

void FieldOrder::AddFields(ClassDescriptorImpl* declaring) {
  if (!declaring) return;
  AddFields(declaring->GetBaseClass());
  for (FieldDescriptor* field : declaring->GetOwnFields()) {
    bool const isHeader = !fields_.empty() && fields_[0] == field;
    if (!isHeader) fields_.push_back(field);
  }
}

int FieldOrder::Search(FieldDescriptor* field) {
  auto found = std::ranges::find(fields_, field);
  if (found == fields_.end()) {
    found =
        std::ranges::find_if(fields_, [&](FieldDescriptor* other) { return HaveSameRole(*field, *other); });
  }
  auto const index = static_cast<int>(found - fields_.begin());
  if (found == fields_.end()) fields_.push_back(field);
  return index;
}

}  // namespace orvane_api
