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

/// What a load or a save does about references that lead to other documents: the option
/// "adapters/ORVANE/references".
enum class ReferencesMode {
  kOff,
  kTranslate,  ///< Only their texts change, and tell whole places.
  kFollow,     ///< The documents are loaded or saved as well.
};
ReferencesMode GetReferencesMode(Configuration const* options);

/// Finds the targets of references. Documents that these lead to are loaded, and the references in them
/// resolved in their turn, one document after the other: the way through them may have any length.
class ReferenceResolver {
 public:
  /// What was read from one place.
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
  /// Destroys the documents that were loaded for a caller's locator, unless he gets them.
  ~ReferenceResolver();
  void GiveDocumentsAway() { unclaimed_.RemoveAll(); }

  /// The packages that are open for the whole load.
  OpenPackages& GetPackages() { return packages_; }
  /// Hands over what was read, for `ResolveFiles`.
  void Add(LoadedFile file) { files_.push_back(std::move(file)); }
  /// Resolves the references of all files that were handed over, and of those that are loaded on the way.
  void ResolveFiles(Result& result);

  /// Resolves the references of one file, which may also have been read before. Documents that are loaded for
  /// them wait for `ResolveFiles`.
  void Resolve(LoadedFile& file, ReferencesMode mode);
  /// Resolves one reference by itself; for a locator that a caller gave there is neither owner nor field.
  /// Documents that are loaded for it wait for `ResolveFiles`.
  void Resolve(ExternalRep& value, Object* owner, FieldDescriptor* field, ReferencesMode mode,
               Result& result);

  /// Resolves a reference that stays within its file: in its own document first, then in the others. Answers
  /// false for one that leads elsewhere. An id that nothing has is no error.
  static bool ResolveWithinFile(ExternalRep& value, Object* ownDocument, Array<Object*> const& documents);

 private:
  /// What the references with one document in their addresses lead to.
  struct Destination {
    enum State { kUnknown, kPlaced, kLoaded, kWithoutFormat, kUnreachable };
    State state = kUnknown;
    Pointer place;
    Array<Handle> documents;
  };

  /// A file whose references are being resolved. It asks for each destination once.
  struct Referrer {
    Pointer place;  // empty for documents that came from nowhere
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
