/*
 * Finds the adapter for a package member, opening each package on first need and keeping it for
 * later members.
 */
#include "orvane/documents/internal/references/open_packages.h"

#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/package_adapter.h"

namespace orvane_api {

Adapter* OpenPackages::Find(Pointer const& place) {
  if (!IsInPackage(place)) return nullptr;
  Pointer const file = GetPackage(place);
  Package& package = packages_[file.GetString()];
  // An adapter from `Use` or an earlier call is taken as it is. If opening gave null, the next
  // call tries again.
  if (!package.adapter) {
    package.chain = std::make_unique<AdapterRef>(file, nullptr, options_);
    package.adapter = package.chain->GetAdapter();
  }
  return package.adapter;
}

void OpenPackages::Use(Adapter* transport) {
  PackageAdapter* const package = PackageAdapter::Cast(transport);
  if (!package) return;
  Pointer place;
  package->ConstructPointer(place);
  // Leaves `chain` alone, so the instance doesn't own this adapter.
  packages_[place.GetString()].adapter = package;
}

}  // namespace orvane_api
