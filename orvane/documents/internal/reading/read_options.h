#pragma once

#include <utility>
#include <vector>

#include "orvane/core/string.h"
#include "orvane/model/internal/trees/ownership.h"

namespace orvane_api {

class Configuration;

/// The options of a load that affect every element.
struct ReadOptions {
  explicit ReadOptions(Configuration const* configuration);

  /// Skips elements that no class describes; otherwise classes are made for them.
  bool skipsUnknown = true;
  /// An empty attribute has an empty value, not none.
  bool keepsEmptyAttributes = false;
  /// Reports duplicate ids and missing attributes.
  bool validates = true;
  /// What happens to a second child where only one is allowed.
  Misfit misfit = Misfit::kError;
  /// Prefixes that documents needn't declare, and their URIs.
  std::vector<std::pair<String, String>> namespaces;
};

}  // namespace orvane_api
