#pragma once

#include <utility>
#include <vector>

#include "orvane/core/string.h"
#include "orvane/model/internal/trees/ownership.h"

namespace orvane_api {

class Configuration;

/// How documents are read: the options of a load that count for every element.
struct ReadOptions {
  explicit ReadOptions(Configuration const* configuration);

  /// Else elements that no class describes become objects of classes made for them.
  bool skipsUnknown = true;
  /// An empty attribute has an empty value, not none.
  bool keepsEmptyAttributes = false;
  /// Ids that come twice and missing attributes are reported.
  bool validates = true;
  /// What becomes of a second child where there is room for one.
  Misfit misfit = Misfit::kError;
  /// Prefixes that documents needn't declare, and their URIs.
  std::vector<std::pair<String, String>> namespaces;
};

}  // namespace orvane_api
