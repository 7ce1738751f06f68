#pragma once

#include <memory>

#include "orvane/documents/uri_resolver.h"

namespace orvane_api {

/// The resolver that a load or save uses: the given one, else a new one. Without "multithreading" it also
/// serves whatever the same thread loads and saves on the way, so that no document is read twice.
class URIResolverRef {
 public:
  explicit URIResolverRef(URIResolver* given);
  URIResolverRef(URIResolverRef const&) = delete;
  URIResolverRef& operator=(URIResolverRef const&) = delete;
  ~URIResolverRef();

  URIResolver* Get() const { return resolver_; }
  URIResolver* operator->() const { return resolver_; }

  /// The one that serves this thread now, or null.
  static URIResolver* GetURIResolver();

 private:
  std::unique_ptr<URIResolver> own_;
  URIResolver* resolver_;
  URIResolver* outer_;
};

}  // namespace orvane_api
