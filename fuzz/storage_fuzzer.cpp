// Opens the input as a container, and reads, deletes and adds members. A member that was added without an
// error must still be there when the container is opened again.
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>

#include "orvane/core/memory_stream.h"
#include "orvane/core/storage.h"

namespace orvane_api {
namespace {

/// Reads a member. Returns false if it is damaged.
bool Read(Storage& storage, String const& name, std::string* bytes = nullptr) {
  Stream* opened = nullptr;
  if (!storage.GetStream(name, opened).Ok()) return false;
  std::unique_ptr<Stream> const stream(opened);
  char piece[4096];
  for (int read; (read = stream->Read(piece, sizeof piece, 1, 0)) > 0;) {
    if (bytes) bytes->append(piece, read);
  }
  return true;
}

void Test(std::string bytes) {
  MemoryStream file(bytes.data(), static_cast<int>(bytes.size()), static_cast<int>(bytes.size()));
  Storage storage;
  if (!storage.Open(&file).Ok()) return;
  Array<String> names;
  storage.GetStreamNames(names);
  for (String const& name : names) Read(storage, name);
  if (names.GetSize() > 0) storage.DeleteStream(names[0]);

  std::string added(5000, 'x');
  MemoryStream contents(added.data(), 5000, 5000);
  bool const isAdded = storage.AddStream("new", &contents).Ok();
  if (!storage.Close().Ok() || !isAdded) return;
  std::string found;
  if (!storage.Open(&file).Ok() || !Read(storage, "new", &found) || found != added) std::abort();
}

}  // namespace
}  // namespace orvane_api

extern "C" int LLVMFuzzerTestOneInput(std::uint8_t const* data, std::size_t size) {
  orvane_api::Test({reinterpret_cast<char const*>(data), size});
  return 0;
}
