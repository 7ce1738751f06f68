/*
 * A `FILE*` serves as the stream here, and the methods that need an open one return 0 without it.
 * `Open` turns the mode into the text for `fopen`. `ReadBytes`, `WriteBytes` and `PeekByte` then
 * go through `Begin`, which remembers the direction of the last transfer. Measuring the length
 * moves the same file position that reading and writing use, and so has to restore it.
 */
#include "orvane/core/internal/file_stream_impl.h"

#include <sys/stat.h>
#include <unistd.h>

#include "orvane/core/internal/unicode.h"

namespace orvane_api {
namespace {

// Null when the mode neither reads nor writes.
char const* OpeningText(unsigned int mode) {
  // Appending takes precedence: `kWriteMode` and `kCreateMode` then make no difference.
  if (mode & kAppendMode) return mode & kReadMode ? "ab+" : "ab";
  switch (mode & (kReadMode | kWriteMode)) {
    case kReadMode:
      return "rb";
    case kWriteMode:
      return "wb";
    case kReadMode | kWriteMode:
      // "wb+" empties the file or makes a new one, while "rb+" needs one that exists.
      return mode & kCreateMode ? "wb+" : "rb+";
    default:
      return nullptr;
  }
}

bool IsDirectory(std::FILE* file) {
  struct stat status;
  return fstat(fileno(file), &status) == 0 && S_ISDIR(status.st_mode);
}

}  // namespace

FileStreamImpl::~FileStreamImpl() {
  if (file_) std::fclose(file_);
}

std::FILE* FileStreamImpl::OpenFile() {
  char const* const text = OpeningText(GetMode());
  std::string const path = ToUtf8(GetName().View());
  if (!text || path.empty()) return nullptr;
  std::FILE* const file = std::fopen(path.c_str(), text);
  // A directory can be opened for reading, and would pass for an empty file.
  if (file && IsDirectory(file)) {
    std::fclose(file);
    return nullptr;
  }
  return file;
}

int FileStreamImpl::Open() {
  if (file_) return 0;
  last_ = Transfer::kNone;
  file_ = OpenFile();
  return file_ != nullptr;
}

int FileStreamImpl::Close() {
  if (!file_) return 0;
  // `file_` becomes null first, because the `FILE` mustn't be used again even if `fclose` fails.
  return std::fclose(std::exchange(file_, nullptr)) == 0;
}

// The C library requires a seek between reading and writing.
void FileStreamImpl::Begin(Transfer next) {
  if (last_ != next && last_ != Transfer::kNone) fseeko(file_, 0, SEEK_CUR);
  last_ = next;
}

int FileStreamImpl::ReadBytes(void* buffer, int n) {
  if (!file_ || n < 1) return 0;
  Begin(Transfer::kRead);
  // An end or error met earlier would otherwise still be set, and could pass for the result of
  // this read.
  std::clearerr(file_);
  int const count = static_cast<int>(std::fread(buffer, 1, n, file_));
  // A read error mustn't look like the end of the file.
  return count == 0 && std::ferror(file_) ? -1 : count;
}

int FileStreamImpl::WriteBytes(void const* buffer, int n) {
  if (!file_) return 0;
  if (n < 1) return 1;
  Begin(Transfer::kWrite);
  return std::fwrite(buffer, 1, n, file_) == static_cast<std::size_t>(n);
}

int FileStreamImpl::PeekByte(char* out) {
  if (!file_) return 0;
  Begin(Transfer::kRead);
  int const byte = std::getc(file_);
  if (byte == EOF) return 0;
  *out = byte;
  return std::ungetc(byte, file_) != EOF;
}

int FileStreamImpl::Seek(unsigned long long position) {
  return file_ && fseeko(file_, position, SEEK_SET) == 0;
}

int FileStreamImpl::Tell(unsigned long long& position) {
  off_t const offset = file_ ? ftello(file_) : -1;
  if (offset < 0) return 0;
  position = offset;
  return 1;
}

int FileStreamImpl::GetLength(unsigned long long& length) {
  unsigned long long position, end;
  // `Tell` comes first, as it also fails without a file, before `fseeko` could get a null one.
  if (!Tell(position) || fseeko(file_, 0, SEEK_END) != 0 || !Tell(end) || !Seek(position)) return 0;
  length = end;
  return 1;
}

int FileStreamImpl::SetLength(unsigned long long length) {
  unsigned long long current;
  // `ftruncate` bypasses the C library's buffer, so that has to be written out before.
  if (!GetLength(current) || !Flush() || ftruncate(fileno(file_), length) != 0) return 0;
  // Growing from 100 to 300 bytes moves the position to 300; shrinking leaves it where it was.
  return current >= length || Seek(length);
}

int FileStreamImpl::Flush() { return file_ && std::fflush(file_) == 0; }

}  // namespace orvane_api
