#include <memory>

#include "orvane/core/memory_stream.h"
#include "orvane/documents/internal/document_services.h"
#include "orvane/documents/internal/journaled_call.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"

/// `Object::GetXML`: saves the object to memory and returns the text.
namespace orvane_api {
namespace {

/// Passes all bytes on to `text`. A save that writes deletes its stream in the end: `isThere` is false then.
class TextSink : public Stream {
 public:
  TextSink(MemoryStream& text, bool& isThere) : text_(text), isThere_(isThere) { isThere_ = true; }
  ~TextSink() override { isThere_ = false; }

  int Flush() override { return 1; }
  int Close() override { return 1; }

 protected:
  int ReadBytes(void*, int) override { return -1; }
  int WriteBytes(void const* buffer, int n) override { return text_.Write(buffer, n, 1, 0); }
  int PeekByte(char*) override { return 0; }

 private:
  MemoryStream& text_;
  bool& isThere_;
};

}  // namespace

Result GetXMLOfObject(Object* object, String& text, Configuration* given) {
  std::unique_ptr<Configuration> const options = CopyOptions(given);
  String format;
  if (options->Get("format", format)) options->Set("format", kNativeFormat);
  options->Set("adapters/ORVANE/export/mode", "xml_only");

  MemoryStream written;
  bool isThere = false;
  auto const discard = [&](TextSink* unwritten) {  // for a save that failed before it wrote
    if (isThere) delete unwritten;
  };
  std::unique_ptr<TextSink, decltype(discard)> const sink(new TextSink(written, isThere), discard);
  JournalPause const isNoCallOfTheCaller;
  Result result = object->Save(MakeStreamLocator(*sink, kNativeFormat), options.get());
  if (!result.Ok()) return result;
  unsigned long length = 0;
  written.GetLength(length);
  text.SetUTF8(static_cast<char const*>(written.GetBuffer()), static_cast<int>(length));
  return result;
}

}  // namespace orvane_api
