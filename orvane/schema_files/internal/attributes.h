#pragma once

#include "orvane/model/internal/classes/class_descriptor_impl.h"
#include "orvane/schema_files/internal/simple_types.h"

namespace orvane_api {

/// Gives a class the attributes that its type declares, by itself or by a group.
void AddAttributes(ClassDescriptorImpl& made, SchemaElement const& type, SchemaDefinitions const& definitions,
                   SimpleTypes& types);

}  // namespace orvane_api
