/*
 * Builds a field from a vector and throws if the content can't be set. The owner is attached last,
 * so a failed field never reaches it.
 */
#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/schema60/internal/access.h"
#include "orvane/schema60/main.h"

namespace orvane60 {

VectorField::VectorField(orvane_api::Vector const& value) : VectorField() {
  orvane_api::Result const result = SetContent(value);
  if (result.HasError()) throw orvane_api::Exception(orvane_api::kFailure, result.GetMessage());
}

VectorField::VectorField(orvane_api::Vector const& value, orvane_api::Object* owner) : VectorField(value) {
  orvane_api::generated::AttachTo(*this, owner);
}

}  // namespace orvane60
