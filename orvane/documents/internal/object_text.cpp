#include <optional>

#include "orvane/core/memory_stream.h"
#include "orvane/documents/internal/journaled_call.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/object_services.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"

/// `Object::GetXML`: the text of an object is what saving it to memory gives.
namespace orvane_api {
namespace {

/// Leaves what was written to it as a text. Whoever writes a document deletes the stream in the end.
class TextSink : public MemoryStream {
 public:
  explicit TextSink(std::optional<String>& text) : text_(text) {}
  ~TextSink() override {
    unsigned long length = 0;
    GetLength(length);
    text_.emplace();
    if (length > 0) text_->SetUTF8(static_cast<char const*>(GetBuffer()), static_cast<int>(length));
  }

 private:
  std::optional<String>& text_;
};

}  // namespace

Result GetXMLOfObject(Object* object, String& text, Configuration* given) {
  std::unique_ptr<Configuration> const options = CopyOptions(given);
  String format;
  if (options->Get("format", format)) options->Set("format", kNativeFormat);
  options->Set("adapters/ORVANE/export/mode", "xml_only");

  std::optional<String> written;
  auto* stream = new TextSink(written);
  JournalPause const isNoCallOfTheCaller;
  Result result = object->Save(MakeStreamLocator(*stream, kNativeFormat), options.get());
  if (!written) delete stream;  // the save failed before it came to write
  if (result.Ok()) text = *written;
  return result;
}

}  // namespace orvane_api
