#pragma once

#include <optional>

#include "orvane/core/containers.h"
#include "orvane/core/pointer.h"
#include "orvane/core/string.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// By what names two versions of a document find others. A name is the text of a reference without the
/// locator of an element.
class DocumentNames {
 public:
  DocumentNames(Object* master, Object* modified);

  /// Whether the master calls the one document as the modified version calls the other: each version may have
  /// its own beside it. All are given by their roots.
  bool AreSame(Object* ofMaster, Object* ofModified);
  /// The name by which the master finds a document of the modified version, or rather the one that lies there
  /// for itself. Empty for a document that lies nowhere.
  String const& GetForMaster(Object* ofModified);

 private:
  using Names = HashMapOf<Object*, String>;

  struct Version {
    Object* root;
    Pointer place;
    Names names = {};
    std::optional<AdapterRef> chain = {};  // to the version; made for the first member of its package

    String const& GetName(Object* document);
    /// Whether there is a document that references would find by the name.
    bool Finds(String const& name);
  };

  Version master_;
  Version modified_;
  Names forMaster_;
};

}  // namespace orvane_api
