#pragma once

#include <memory>

#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// One file that holds many: named members, laid over any stream. What is added is deflated; members that
/// other programs wrote are read as they are, also those in storages within the storage, by names like
/// "x/y/z". Names that differ only in case are one name.
///
/// Copies share one container. Once it is closed, through any of them, each answers code 770. One thread at a
/// time uses a container and what it handed out.
class ORVANE_EXPORT Storage {
 public:
  Storage();
  /// Opens the container; throws `Exception` 257 where `Open` answers an error.
  explicit Storage(Stream* stream);
  Storage(Storage const& other);
  Storage& operator=(Storage const& other);
  /// The last copy closes the container.
  virtual ~Storage();

  /// Opens the container in a stream, or begins one in an empty stream. The stream stays the caller's and
  /// must outlive the container. Code 769 for one that holds none, or doesn't allow what is needed.
  Result Open(Stream* stream);
  /// Writes out what has changed: without it, an added member may be lost. Code 258 when the stream refuses
  /// that.
  Result Close();

  /// Adds what the stream holds from its position on. A name has at most 31 characters, and none of \ : and
  /// !. Nothing is left behind when it fails.
  Result AddStream(String const& name, Stream* contents);
  /// Hands out a member to read, as a new stream that is the caller's. It stays valid when the container is
  /// closed, but not without the stream below. A damaged member is refused.
  Result GetStream(String const& name, Stream*& stream);
  /// Appends the names of all members.
  Result GetStreamNames(Array<String>& names);
  Result DeleteStream(String const& name);

 private:
  friend std::unique_ptr<Stream> AddMember(Storage& storage, String const& name, Result& result);
  struct Container;

  std::shared_ptr<Container> container_;
};

}  // namespace orvane_api
