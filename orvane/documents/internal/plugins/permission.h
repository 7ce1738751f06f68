#pragma once

#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/documents/uri_resolver.h"

namespace orvane_api {

class Configuration;
class FieldDescriptor;
class Object;

/// Where a reference stands; a locator that a caller gave stands nowhere.
struct ReferenceSite {
  Object* owner = nullptr;
  FieldDescriptor* field = nullptr;
};

/// Asks a resolver which references may be followed. The library's own allows everything, so only one that a
/// caller wrote is asked.
class Permission {
 public:
  Permission(URIResolver& resolver, Configuration* options);

  bool IsAsked() const { return isAsked_; }
  /// `getPointer` answers where the reference leads.
  template <class GetPointer>
  bool IsGiven(URIResolver::Operation question, ReferenceSite site, GetPointer getPointer,
               Result& result) const {
    return !isAsked_ || Ask(question, site, getPointer(), result);
  }

 private:
  bool Ask(URIResolver::Operation question, ReferenceSite site, Pointer pointer, Result& result) const;

  URIResolver& resolver_;
  Configuration* options_;
  bool isAsked_;
};

}  // namespace orvane_api
