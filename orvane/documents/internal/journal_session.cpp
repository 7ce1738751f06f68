/*
 * Makes the texts that go into the journal, by writing to a stream in memory. Session options and
 * object markup have the prolog switched off, because an XML declaration may stand only at the
 * start of a file.
 */
#include "orvane/documents/internal/journal_session.h"

#include "orvane/core/internal/unicode.h"
#include "orvane/core/memory_stream.h"
#include "orvane/documents/internal/options.h"

namespace orvane_api {
namespace {

std::unique_ptr<Configuration> WithoutProlog(Configuration const* given) {
  // Changes a copy, so the caller's options keep their own prolog setting.
  std::unique_ptr<Configuration> options = CopyOptions(given);
  options->Set("adapters/ORVANE/export/prolog", "false");
  return options;
}

}  // namespace

JournalSession::JournalSession(std::string const& path, Configuration const* options)
    : options(WithoutProlog(options)), file(path) {}

std::string MakeJournalText(Configuration const* options, std::function<void(TextStream&)> const& write) {
  MemoryStream memory;
  TextStream text(&memory, options);
  write(text);
  // Text still held by the stream would be missing from the length below.
  text.Flush();
  unsigned long length = 0;
  memory.GetLength(length);
  return std::string(static_cast<char const*>(memory.GetBuffer()), length);
}

std::string GetJournalMarkup(Object* object) {
  String text;
  if (object) object->GetXML(text, WithoutProlog(nullptr).get());
  return ToUtf8(text.View());
}

}  // namespace orvane_api
