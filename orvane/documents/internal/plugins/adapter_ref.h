#pragma once

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/documents/adapter.h"

namespace orvane_api {

/// The chain of adapters that reads or writes a locator's document. It exists as long as the instance.
class AdapterRef {
 public:
  /// Builds the chain on top of the adapter `below`, which it doesn't own and which may be null. Adapters
  /// that are attached to the configuration take precedence over new ones.
  AdapterRef(Pointer const& pointer, Adapter* below, Configuration* configuration = nullptr);
  /// One adapter for a format.
  AdapterRef(String const& format, Adapter* below);
  AdapterRef(AdapterRef const&) = delete;
  AdapterRef& operator=(AdapterRef const&) = delete;
  ~AdapterRef();

  /// The highest adapter; null when the chain couldn't be built. The result tells why.
  Adapter* GetAdapter() const { return IsValid() ? chain_.back().adapter : nullptr; }
  Adapter* operator->() const { return GetAdapter(); }
  bool IsValid() const { return !chain_.empty(); }
  Result const& GetResult() const { return result_; }

 private:
  struct Step {
    Adapter* adapter;
    bool isOwn;
  };

  /// An empty chain. The other constructors delegate to it, so that the destructor runs when they throw.
  explicit AdapterRef(Adapter* below);

  void Build(Pointer const& pointer, Configuration* configuration);
  void Add(Adapter* adapter, String const& context, bool isOwn);
  /// The adapter on which the next one will stand.
  Adapter* GetTop() const { return chain_.empty() ? below_ : chain_.back().adapter; }
  void Release();

  VectorOf<Step> chain_;  // the lowest first
  Adapter* below_;
  Adapter* formerlyAbove_;  // the one that stood on `below_` before this chain
  Result result_;
};

}  // namespace orvane_api
