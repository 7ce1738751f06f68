#pragma once

#include "orvane/core/result.h"

namespace orvane60 {
class ORVANEDelta;
}

/// What `ORVANEDelta::Create` and `Apply` do. Every failure is in the result, with code 2 unless an argument
/// is missing (19); the work goes on behind each.
namespace orvane_api {

class Configuration;
class Object;

/// Writes the difference between two trees, normally documents, as a delta that belongs to the caller. It is
/// made also when the result holds errors, but for missing arguments. The trees are only read.
Result CreateDelta(Object* master, Object* modified, orvane60::ORVANEDelta*& delta, Configuration* options);

/// Carries a delta out on a tree, normally the master that it was made from. The delta is gone afterwards,
/// whatever the result.
Result ApplyDelta(orvane60::ORVANEDelta* delta, Object* target, Configuration* options);

}  // namespace orvane_api
