#pragma once

#include <memory>

#include "orvane/core/internal/storage/compound_file.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"

namespace orvane_api {

class Storage;

/// Opens a member of a container, deflated or not. Null when it is damaged: all of it is tried first.
std::unique_ptr<Stream> OpenMember(std::shared_ptr<CompoundFile const> file, CompoundFile::Id member);

/// A new member, deflated as it is written. `Close` adds it to the container and answers whether that went
/// well; without `Close` nothing is left of it.
std::unique_ptr<Stream> MakeMember(std::shared_ptr<CompoundFile> file, std::u16string_view name);

/// The same for a storage, which answers the errors of `Storage::AddStream`; null then.
std::unique_ptr<Stream> AddMember(Storage& storage, String const& name, Result& result);

}  // namespace orvane_api
