#pragma once

#include <map>
#include <memory>

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"

namespace orvane_api {

/// Packages that stay open while several of their members are read.
class OpenPackages {
 public:
  explicit OpenPackages(Configuration* options) : options_(options) {}

  /// Reads members through `transport` if that is the adapter of an open package, which must outlive the
  /// instance. Ignores any other adapter.
  void Use(Adapter* transport);
  /// The adapter of a member's package, which the first call opens. Null for a place outside packages.
  Adapter* Find(Pointer const& place);

 private:
  struct Package {
    std::unique_ptr<AdapterRef> chain;  // null for an adapter from `Use`
    Adapter* adapter = nullptr;
  };

  Configuration* options_;
  std::map<String, Package> packages_;  // by place
};

}  // namespace orvane_api
