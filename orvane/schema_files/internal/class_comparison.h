#pragma once

#include "orvane/model/internal/classes/class_descriptor_impl.h"

namespace orvane_api {

/// Whether a schema describes a registered class as it is.
bool IsSameClass(ClassDescriptorImpl& registered, ClassDescriptorImpl& described);

/// Whether a new description leaves a class all the fields that the program's accessors rely on, and their
/// kinds.
bool KeepsFields(ClassDescriptorImpl& registered, ClassDescriptorImpl& described);

}  // namespace orvane_api
