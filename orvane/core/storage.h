#pragma once

#include <memory>

#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// A container file with named members, in any stream. Added members are deflated. Those that other programs
/// wrote are read as they are, also from nested storages, by names like "x/y/z". Names that differ only in
/// case are the same name.
///
/// Copies share one container. Once it is closed, through any of them, all copies return code 770. Only one
/// thread at a time may use a container and the streams of its members.
class ORVANE_EXPORT Storage {
 public:
  Storage();
  /// Opens the container; throws `Exception` 257 where `Open` returns an error.
  explicit Storage(Stream* stream);
  Storage(Storage const& other);
  Storage& operator=(Storage const& other);
  /// The last copy closes the container.
  virtual ~Storage();

  /// Opens the container in a stream, or creates one in an empty stream. The caller keeps the stream, which
  /// must outlive the container. Returns code 769 if the stream holds no container, or its mode doesn't fit.
  Result Open(Stream* stream);
  /// Writes all changes. Returns code 258 if the stream can't be written. The destructor writes them, too,
  /// but can't report a failure.
  Result Close();

  /// Adds a member with the data of `contents` from its position on. A name has at most 31 characters, and
  /// none of \ : and !. If the call fails, nothing is added.
  Result AddStream(String const& name, Stream* contents);
  /// Opens a member for reading, as a new stream that the caller owns. It stays valid when the container is
  /// closed, as long as the container's own stream exists. Fails if the member is damaged.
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
