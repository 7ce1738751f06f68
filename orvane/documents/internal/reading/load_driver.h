#pragma once

#include "orvane/core/array.h"
#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

class Configuration;
class DocumentSchemas;
class ExternalRep;
class FieldDescriptor;
class Object;

/// One reference by URI that was met while a document was read: the value of a field, or one of its list.
struct ReferenceData {
  Object* owner;
  FieldDescriptor* field;
  int index;

  /// Its value, for which the owner's store stays open. Null when it has gone since.
  class Value {
   public:
    explicit Value(ReferenceData const& reference);
    explicit operator bool() const { return value_; }
    ExternalRep& operator*() const { return *value_; }
    ExternalRep* operator->() const { return value_; }

   private:
    ObjectAccessGuard owner_;
    ExternalRep* value_;
  };
  Value FindValue() const { return Value(*this); }
  auto operator<=>(ReferenceData const&) const = default;
};
using ReferenceList = VectorOf<ReferenceData>;

/// Deletes documents that were read, unless somebody takes them.
class UnclaimedDocuments {
 public:
  explicit UnclaimedDocuments(Array<Object*>& documents) : documents_(&documents) {}
  UnclaimedDocuments(UnclaimedDocuments const&) = delete;
  UnclaimedDocuments& operator=(UnclaimedDocuments const&) = delete;
  ~UnclaimedDocuments();

  void Release() { documents_ = nullptr; }

 private:
  Array<Object*>* documents_;
};

/// The bit in a stream's mode that says: the bytes are UTF-8, whatever encoding the document declares.
inline constexpr unsigned kUtf8TextMode = 0x100000;

/// Whether something was left out, because it can't be read or no class has a place for it.
bool TellsOfLoss(Error const& error);

/// Reads the documents of a stream and appends them to `roots`; they are the caller's own, also those that
/// were begun when an error ended the reading. Their references are recorded in the order of the text, to be
/// resolved once everything is there. The schemas that they bring along stay unread when `schemas` is null.
/// Answers whether the documents have all that the stream has: of some flaws, like ids that come twice,
/// nothing gets lost. Throws `Exception` 2 when the reader itself fails.
bool LoadStream(Stream* stream, Configuration* configuration, Array<Object*>& roots,
                ReferenceList& references, Result& result, DocumentSchemas const* schemas = nullptr);

}  // namespace orvane_api
