#pragma once

#include <optional>

#include "orvane/core/containers.h"
#include "orvane/core/pointer.h"
#include "orvane/core/string.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// The names by which two versions of a document refer to other documents. A name is the text of a reference
/// without the locator of an element.
class DocumentNames {
 public:
  DocumentNames(Object* master, Object* modified);

  /// Whether the versions refer to these two documents by the same name: each version may have its own copy
  /// beside it. All documents are given by their roots.
  bool AreSame(Object* ofMaster, Object* ofModified);
  /// The name by which the master refers to a document of the modified version, or to its own copy of that,
  /// if there is one. Empty for a document without a location.
  String const& GetForMaster(Object* ofModified);

 private:
  using Names = HashMapOf<Object*, String>;

  struct Version {
    Object* root;
    Pointer place;
    Names names = {};
    std::optional<AdapterRef> chain = {};  // the version's adapters; made when its package is first searched

    String const& GetName(Object* document);
    /// Whether a reference with this name would find a document.
    bool Finds(String const& name);
  };

  Version master_;
  Version modified_;
  Names forMaster_;
};

}  // namespace orvane_api
