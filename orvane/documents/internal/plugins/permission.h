#pragma once

#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/uri_resolver.h"

namespace orvane_api {

class Configuration;
class FieldDescriptor;
class Object;

/// The element that has a reference, and the field; both null for a locator that a caller gave.
struct ReferenceSite {
  Object* owner = nullptr;
  FieldDescriptor* field = nullptr;
};

/// Tells which files may be opened and which references followed. The library's own resolver never refuses,
/// so only a resolver class of a caller is asked.
class Permission {
 public:
  Permission(URIResolver& resolver, Configuration* options);

  bool HasCallersResolver() const { return hasCallersResolver_; }
  /// `getPointer` returns where the reference leads.
  template <class GetPointer>
  bool IsGiven(URIResolver::Operation question, ReferenceSite site, GetPointer getPointer,
               Result& result) const {
    return !hasCallersResolver_ || Ask(question, site, getPointer(), result);
  }

  /// Whether a file may be opened because another file names it. This must be checked for every file that
  /// documents make the library open: other documents, schemas and their imports, and what style sheets read.
  /// `namer` is the place of the file that names the other, `getPlace` returns that of the other. A file from
  /// the web can't open local ones unless a caller's resolver allows it; `result` gets a warning.
  template <class GetPlace>
  bool MayOpen(Pointer const& namer, ReferenceSite site, GetPlace getPlace, Result& result) const {
    if (hasCallersResolver_) return Ask(URIResolver::kMayLoad, site, getPlace(), result);
    return !IsOnWeb(namer) || StaysOnWeb(getPlace(), result);
  }

 private:
  bool Ask(URIResolver::Operation question, ReferenceSite site, Pointer pointer, Result& result) const;
  static bool StaysOnWeb(Pointer const& place, Result& result);

  URIResolver& resolver_;
  Configuration* options_;
  bool hasCallersResolver_;
};

}  // namespace orvane_api
