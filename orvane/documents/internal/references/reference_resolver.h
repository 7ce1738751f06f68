#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "orvane/core/array.h"
#include "orvane/core/containers.h"
#include "orvane/core/handle.h"
#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/internal/plugins/permission.h"
#include "orvane/documents/internal/reference_data.h"
#include "orvane/documents/internal/references/open_packages.h"
#include "orvane/documents/internal/references/reference_address.h"

namespace orvane_api {

class ExternalRep;

/// How a load or a save treats references to other documents: the option "adapters/ORVANE/references".
enum class ReferencesMode {
  kOff,
  kTranslate,  ///< Only their texts change: they get absolute places.
  kFollow,     ///< The documents are loaded or saved as well.
};
ReferencesMode GetReferencesMode(Configuration const* options);

/// Finds the targets of references, and loads their documents. The references in these are resolved as well:
/// without recursion, so that a chain of documents may have any length.
class ReferenceResolver {
 public:
  /// The documents that were read from one place, and their references.
  struct LoadedFile {
    Pointer place;
    Array<Object*> documents;
    ReferenceList references;
    Result result;
  };

  /// Both must outlive the instance.
  ReferenceResolver(Configuration* options, URIResolver& resolver);
  ReferenceResolver(ReferenceResolver const&) = delete;
  ReferenceResolver& operator=(ReferenceResolver const&) = delete;
  /// Destroys the documents that were loaded for a caller's locator, except after `GiveDocumentsAway`.
  ~ReferenceResolver();
  void GiveDocumentsAway() { unclaimed_.RemoveAll(); }

  /// The packages that are open for the whole load.
  OpenPackages& GetPackages() { return packages_; }
  /// Adds a file for `ResolveFiles`.
  void Add(LoadedFile file) { files_.push_back(std::move(file)); }
  /// Resolves the references of all added files, and of those that are loaded for them.
  void ResolveFiles(Result& result);

  /// Resolves the references of one file, even long after its load. The references in documents that this
  /// loads wait for `ResolveFiles`.
  void Resolve(LoadedFile& file, ReferencesMode mode);
  /// The same for a single reference. For a locator that a caller gave, `owner` and `field` are null.
  void Resolve(ExternalRep& value, Object* owner, FieldDescriptor* field, ReferencesMode mode,
               Result& result);

  /// Resolves a reference that stays within its file: in its own document first, then in the others. Returns
  /// false for one that leads elsewhere. An id that nothing has is no error.
  static bool ResolveWithinFile(ExternalRep& value, Object* ownDocument, Array<Object*> const& documents);

 private:
  /// The documents to which all references with the same `ReferenceAddress` lead.
  struct Destination {
    enum State { kUnknown, kPlaced, kLoaded, kWithoutFormat, kUnreachable };
    State state = kUnknown;
    Pointer place;
    Array<Handle> documents;
  };

  /// A file whose references are being resolved. Each destination is looked up only once.
  struct Referrer {
    Pointer place;  // empty for documents that lie nowhere yet
    std::optional<AdapterRef> chain;
    MapOf<ReferenceAddress, Destination> destinations;
  };

  void ResolveFile(LoadedFile& file);
  void ResolveOutside(ExternalRep& value, ReferenceSite site, Referrer& referrer, ReferencesMode mode,
                      Result& result);
  Destination::State FindPlace(ExternalRep& value, ReferenceSite site, Pointer pointer, Referrer& referrer,
                               Pointer& place, Result& result);
  void LoadDocuments(Destination& destination, ReferenceSite site, Result& result);
  void SetTargets(ExternalRep& value, ReferenceSite site, Array<Handle> const& documents,
                  Pointer const& place, String const& locator, Result& result);

  Adapter* GetTransport(Referrer& referrer) const;
  void SubstituteFormats(Pointer& pointer) const;

  Configuration* options_;
  URIResolver& resolver_;
  ReferencesMode mode_;
  Permission permission_;
  VectorOf<std::pair<String, String>> substitutes_;
  DequeOf<LoadedFile> files_;
  OpenPackages packages_;
  Array<Handle> unclaimed_;  // loaded for a caller's locator
};

}  // namespace orvane_api
