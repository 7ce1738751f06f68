#pragma once

#include "orvane/core/result.h"

namespace orvane_api {

class Configuration;
class Object;

/// Checks one object against its class: deprecated elements and fields, references, and the classes of its
/// children. Every finding has the code 515. Resolves references by URI, which may load documents.
Result ValidateObject(Object const* object, Configuration* options);

}  // namespace orvane_api
