#pragma once

#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/documents/internal/locators.h"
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

/// Asks a resolver which references may be followed. The library's own allows nearly everything, so only one
/// that a caller wrote is asked.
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

  /// Whether a file may be opened because another one names it. Everything that documents make the library
  /// open goes through here: other documents, schemas with all that these import, and what style sheets read.
  /// `namer` is the place of the one that names it, `getPlace` answers that of the other. What comes from the
  /// web opens no local files, unless a caller's resolver allows it; the result says so.
  template <class GetPlace>
  bool MayOpen(Pointer const& namer, ReferenceSite site, GetPlace getPlace, Result& result) const {
    if (isAsked_) return Ask(URIResolver::kMayLoad, site, getPlace(), result);
    return !IsOnWeb(namer) || StaysOnWeb(getPlace(), result);
  }

 private:
  bool Ask(URIResolver::Operation question, ReferenceSite site, Pointer pointer, Result& result) const;
  static bool StaysOnWeb(Pointer const& place, Result& result);

  URIResolver& resolver_;
  Configuration* options_;
  bool isAsked_;
};

}  // namespace orvane_api
