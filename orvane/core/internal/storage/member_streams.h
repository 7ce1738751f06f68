#pragma once

#include <memory>

#include "orvane/core/internal/storage/compound_file.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"

namespace orvane_api {

class Storage;

/// Opens a member of a container, deflated or not. Checks all of it first, and returns null if it is damaged.
std::unique_ptr<Stream> OpenMember(std::shared_ptr<CompoundFile const> file, CompoundFile::Id member);

/// Returns a stream that writes and deflates a new member. `Close` completes the member, and returns whether
/// that succeeded; without `Close`, nothing is added to the container.
std::unique_ptr<Stream> MakeMember(std::shared_ptr<CompoundFile> file, std::u16string_view name);

/// The same for a `Storage`. Returns null on failure, with the errors of `Storage::AddStream` in `result`.
std::unique_ptr<Stream> AddMember(Storage& storage, String const& name, Result& result);

}  // namespace orvane_api
