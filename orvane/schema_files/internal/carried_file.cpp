/*
 * Links the embedded schema files into a list as they are constructed, finds them by name and
 * keeps the parsed tree of each until ForgetRoots drops it.
 */
#include "orvane/schema_files/internal/carried_file.h"

#include <string>

#include "orvane/core/memory_stream.h"

namespace orvane_api {
namespace {

// Initialised at compile time, so the constructors of files in other translation units can run in
// any order.
constinit CarriedFile const* files = nullptr;

}  // namespace

CarriedFile::CarriedFile(std::string_view name, std::string_view text)
    : name_(name), text_(text), next_(files) {
  files = this;
}

CarriedFile const* CarriedFile::Find(std::string_view name) {
  CarriedFile const* found = files;
  while (found && found->name_ != name) found = found->next_;
  return found;
}

bool CarriedFile::IsIn(Stream& stream) const {
  unsigned long length = 0;
  if (!stream.Rewind() || !stream.GetLength(length) || length != text_.size()) return false;
  std::string text(length, '\0');
  int const read = stream.Read(text.data(), static_cast<int>(length), 1, 0);
  stream.Rewind();
  return read == static_cast<int>(length) && text == text_;
}

std::shared_ptr<SchemaElement const> CarriedFile::GetRoot(Result& result) const {
  if (root_) return root_;
  MemoryStream stream;
  stream.Write(text_.data(), static_cast<int>(text_.size()), 1, 0);
  stream.Rewind();
  return root_ = ReadSchemaFile(stream, result);
}

void CarriedFile::ForgetRoots() {
  // Drops only the list's own share: a tree still held elsewhere lives on, and the next GetRoot
  // parses anew.
  for (CarriedFile const* file = files; file; file = file->next_) file->root_.reset();
}

}  // namespace orvane_api
