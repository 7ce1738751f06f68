/*
 * Keeps named members in a compound file that lives in a caller's stream. `Open` checks the
 * stream, builds the file object and puts it into a `Container` that copies of the storage share;
 * the other calls first check that its file is still there. New members go through `AddMember`,
 * which returns a stream that has to be closed before the member counts. `Close` commits the file
 * and drops it for all copies at once. Failures come back as result codes, and exceptions from the
 * compound file are turned into such codes on opening and closing.
 */
#include "orvane/core/storage.h"

#include <algorithm>
#include <string>
#include <utility>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/storage/compound_file.h"
#include "orvane/core/internal/storage/member_streams.h"
#include "orvane/core/internal/writing.h"

namespace orvane_api {
namespace {

enum Code {
  kExists = 256,
  kNoAccess = 257,
  kNotReadable = 259,
  kInvalid = 261,
  kIsOpen = 768,
  kNotOpened = 769,
  kIsClosed = 770,
};

/// Replaces a "/" in the name of an added member, which would otherwise lead into a nested storage.
constexpr char16_t kSlash = 2;

// "a/Part" is stored as one root member whose second character is code 2. `AppendNames` turns it
// back into "/".
std::u16string ToStoredName(String const& name) {
  std::u16string stored(name.View());
  std::ranges::replace(stored, u'/', kSlash);
  return stored;
}

/// Why a stream can't hold a container; null when it can.
char const* FindObstacle(Stream* stream) {
  if (!stream) return "Unable to read from input string";
  bool const reads = stream->GetMode() & kReadMode, writes = stream->GetMode() & kWriteMode;
  if (!reads && !writes) return "No open mode specified for input stream";
  unsigned long length = 0;
  // An empty stream needs write access because a container is created in it. One with data needs
  // read access even if the caller only wants to add members.
  if (!stream->GetLength(length)) return "Unable to open the give stream as a storage object";
  if (length == 0) return writes ? nullptr : "Attempted to create storage on stream without write-access";
  if (!reads) return "Attempted to open stream as storage without read-access";
  return stream->Rewind() ? nullptr : "Unable to rewind input stream to start";
}

std::optional<Directory::Id> FindMember(Directory const& directory, String const& name) {
  // The whole name as a root member wins over a path of the same spelling through nested storages.
  if (auto const found = directory.Find(Directory::kRoot, ToStoredName(name))) return found;
  std::u16string_view rest = name.View();
  std::optional<Directory::Id> place = Directory::kRoot;
  while (place && !rest.empty()) {
    // A stream in the middle of a path has no members, so the walk ends here.
    if (!directory.IsStorage(*place)) return std::nullopt;
    std::size_t const end = std::min(rest.find(u'/'), rest.size());
    place = directory.Find(*place, rest.substr(0, end));
    // Skips the part and its slash: "x/y/z" becomes "y/z", then "z". The last part has no slash,
    // and `min` keeps the prefix within the view, which `remove_prefix` requires.
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return place;
}

/// Appends the names of all members. Those of a storage come before those of its nested storages.
void AppendNames(Directory const& directory, Array<String>& names) {
  // A stack of storages still to list, each with its path up to and including the final slash,
  // such as "x/y/". It replaces recursion, so deep nesting can't exhaust the call stack.
  VectorOf<std::pair<Directory::Id, std::u16string>> open = {{Directory::kRoot, std::u16string()}};
  while (!open.empty()) {
    // Takes the entry by value, because `pop_back` destroys it and later pushes may move the
    // others.
    auto const [storage, prefix] = std::move(open.back());
    open.pop_back();
    VectorOf<Directory::Id> const children = directory.GetChildren(storage);
    for (Directory::Id const child : children) {
      std::u16string name = prefix + directory.GetName(child);
      std::ranges::replace(name, kSlash, u'/');
      if (!directory.IsStorage(child)) names.Add(String(name));
    }
    // Pushed in reverse, so that the first nested storage is on top and gets listed first.
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
      if (directory.IsStorage(*child)) open.emplace_back(*child, prefix + directory.GetName(*child) + u'/');
    }
  }
}

}  // namespace

struct Storage::Container {
  ~Container() {
    try {
      Close();
    } catch (std::bad_alloc const&) {
      // A destructor can't report that changes are lost.
    }
  }

  Result Close() {
    if (!file) return Result(kIsClosed, "The storage has already been closed");
    try {
      // The file is taken out before the commit. Even if writing fails, the container is closed,
      // and the destructor doesn't try a second time.
      std::exchange(file, nullptr)->Commit();
    } catch (Exception const& failure) {
      return Result(kWriteFailure, failure.GetMessage());
    }
    return Result();
  }

  std::shared_ptr<CompoundFile> file;  // null once it is closed
  // The stream's mode at the time of opening, which decides what later calls may do.
  unsigned int mode = 0;
  // Names added by `AddStream`, in order. They answer `GetStreamNames` when the container can't be
  // read.
  Array<String> added;
};

Storage::Storage() = default;

Storage::Storage(Stream* stream) {
  Result const result = Open(stream);
  if (!result.Ok()) throw Exception(kNoAccess, result.GetMessage());
}

Storage::Storage(Storage const& other) = default;
Storage& Storage::operator=(Storage const& other) = default;
Storage::~Storage() = default;

Result Storage::Open(Stream* stream) {
  if (container_ && container_->file) return Result(kIsOpen, "The storage is already open");
  try {
    if (char const* const obstacle = FindObstacle(stream)) return Result(kNotOpened, obstacle);
    auto opened = std::make_shared<Container>();
    opened->file = std::make_shared<CompoundFile>(*stream);
    opened->mode = stream->GetMode();
    // Only now does this storage change, so a failed `Open` leaves it as it was. Copies that
    // shared an earlier, closed container keep that one and stay closed.
    container_ = std::move(opened);
  } catch (Exception const& failure) {
    return Result(kNotOpened, failure.GetMessage());
  }
  return Result();
}

// A storage that was never opened borrows an empty container to give the same answer as a closed
// one.
Result Storage::Close() { return container_ ? container_->Close() : Container().Close(); }

// Starts a member and returns the stream to write it to, or null with the reason added to
// `result`. The member appears in the container once its stream is closed; one that is destroyed
// before that leaves nothing.
std::unique_ptr<Stream> AddMember(Storage& storage, String const& name, Result& result) {
  auto const refuse = [&](int code, String const& message) {
    result.AddError(code, message);
    return nullptr;
  };
  auto* const container = storage.container_.get();
  if (!container || !container->file) return refuse(kIsClosed, "");
  if (!(container->mode & kWriteMode))
    return refuse(kWriteFailure, "The storage stream has not been opened with write access");
  if (name.GetLength() > static_cast<int>(Directory::kLongestName))
    return refuse(kInvalid, "Stream name must be 31 characters or less: " + name);
  if (container->file->GetDirectory().Find(Directory::kRoot, ToStoredName(name)))
    return refuse(kExists, "A stream with the given name already exists in the storage");
  // A "/" isn't refused here, since the stored name replaces it.
  if (name.IsEmpty() || name.View().find_first_of(u"\\:!") != std::u16string_view::npos)
    return refuse(kInvalid, "The given name 'strName' is invalid");
  auto member = MakeMember(container->file, ToStoredName(name));
  member->SetName(name);
  return member;
}

Result Storage::AddStream(String const& name, Stream* contents) {
  if (!contents) return Result(kInvalid, "The given input stream is invalid");
  if (!container_ || !container_->file) return Result(kIsClosed);
  if (!(contents->GetMode() & kReadMode))
    return Result(kNotReadable, "There is no read access to given stream");
  Result result;
  std::unique_ptr<Stream> const member = AddMember(*this, name, result);
  if (!member) return result;
  // If copying or closing fails, `member` is destroyed without having been closed, so no part of
  // it remains.
  if (!CopyStream(*contents, *member) || !member->Close()) return Result(kFailure);
  container_->added.Add(name);
  return result;
}

Result Storage::GetStream(String const& name, Stream*& stream) {
  // Cleared first, so the caller has a null pointer after every failure below.
  stream = nullptr;
  if (!container_ || !container_->file) return Result(kIsClosed);
  if (!(container_->mode & kReadMode))
    return Result(kFailure, "The given storage has not been opened with read access");
  auto const member = FindMember(container_->file->GetDirectory(), name);
  if (!member || container_->file->GetDirectory().IsStorage(*member))
    return Result(kFailure, "Unable to find '" + name + "' stream in storage");
  std::unique_ptr<Stream> opened = OpenMember(container_->file, *member);
  if (!opened) return Result(kFailure);
  // The stream gets the name as the caller spelled it, which may differ in case from the stored
  // one.
  opened->SetName(name);
  stream = opened.release();
  return Result();
}

Result Storage::GetStreamNames(Array<String>& names) {
  if (!container_ || !container_->file) return Result(kIsClosed);
  if (container_->mode & kReadMode) {
    AppendNames(container_->file->GetDirectory(), names);
  } else {
    names.Add(container_->added.GetSize(), container_->added.GetData());
  }
  return Result();
}

Result Storage::DeleteStream(String const& name) {
  if (!container_ || !container_->file) return Result(kIsClosed);
  if (!(container_->mode & kWriteMode))
    return Result(kWriteFailure, "The storage stream has not been opened with write access");
  if (name.GetLength() > static_cast<int>(Directory::kLongestName))
    return Result(kInvalid, "Stream name must be 31 characters or less: " + name);
  // Looks only at the root: "x/y" means a root member added under that name, not a member y of a
  // nested storage x.
  auto const member = container_->file->GetDirectory().Find(Directory::kRoot, ToStoredName(name));
  if (!member) return Result(kInvalid);
  container_->file->Remove(*member);
  return Result();
}

}  // namespace orvane_api
