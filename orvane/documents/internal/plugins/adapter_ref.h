#pragma once

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/documents/adapter.h"

namespace orvane_api {

/// The chain of adapters through which a locator's document is reached, for as long as the instance lives.
class AdapterRef {
 public:
  /// Builds the chain on top of the adapter below, which stays its owner's, or on its own when that is null.
  /// Adapters that the configuration carries go before new ones.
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

  /// An empty chain. The others build on it, so that the destructor ends what they began when one fails.
  explicit AdapterRef(Adapter* below);

  void Build(Pointer const& pointer, Configuration* configuration);
  void Add(Adapter* adapter, String const& context, bool isOwn);
  /// The adapter on which the next one will stand.
  Adapter* GetTop() const { return chain_.empty() ? below_ : chain_.back().adapter; }
  void Release();

  VectorOf<Step> chain_;  // the lowest first
  Adapter* below_;
  Adapter* formerlyAbove_;  // what stood on the adapter below
  Result result_;
};

}  // namespace orvane_api
