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

  /// Has members be read through an adapter that has their package open, for as long as that lives. Passes
  /// over any other adapter.
  void Use(Adapter* transport);
  /// The adapter of a member's package, which is opened at first; null for any other place.
  Adapter* Find(Pointer const& place);

 private:
  struct Package {
    std::unique_ptr<AdapterRef> chain;  // null when somebody else has opened it
    Adapter* adapter = nullptr;
  };

  Configuration* options_;
  std::map<String, Package> packages_;  // by place
};

}  // namespace orvane_api
