#pragma once

#include <concepts>
#include <string>
#include <string_view>

#include "orvane/core/stream.h"
#include "orvane/core/string.h"
#include "orvane/documents/internal/writing/write_options.h"
#include "orvane/documents/internal/writing/xml_output.h"

namespace orvane_api {

/// Writes an XML text piece by piece: the caller pairs start and end tags. Each call may throw `Exception`
/// 258, when the stream refuses the bytes.
class TextStream {
 public:
  /// Writes the head of the document, unless the options leave it out. Without a stream nothing is written.
  TextStream(Stream* stream, WriteOptions const& options);
  TextStream(TextStream const&) = delete;
  TextStream& operator=(TextStream const&) = delete;
  /// Flushes the text, but can't report a failure: `Flush` does.
  ~TextStream();

  /// Writes the text as it is, and everything before it, to the stream. Returns 0 when there is nothing to
  /// write or no stream, else 1.
  int Write(char const* text);
  void WriteText(String const& text);
  void Flush() { output_.Flush(); }

  /// Begins a start tag, on a new line except for the root.
  void StartElement(String const& name) { StartElement({}, name); }
  void StartElement(String const& prefix, String const& name);
  void StartRoot(String const& name);
  void EndElement(String const& prefix, String const& name);
  void EndElement(String const& name) { EndElement({}, name); }
  void CloseStartTag() { output_.Write('>'); }

  // With `close`, the start tag ends behind the attribute.

  void WriteNamespace(String const& prefix, String const& uri);
  void WriteAttribute(String const& value, String const& name, bool close = false);
  /// Writes the value as it is: it must be escaped.
  void WriteAttribute(char const* value, String const& name, bool close = false);
  void WriteAttribute(std::same_as<bool> auto value, String const& name, bool close = false) {
    WritePlain(value ? "true" : "false", name, close);
  }
  void WriteAttribute(int value, String const& name, bool close = false) {
    WritePlain(std::to_string(value), name, close);
  }

  /// For `NativeWriter`, which has most of its markup prepared.
  XmlOutput& GetOutput() { return output_; }

 private:
  void WriteHead(WriteOptions const& options);
  void WriteRaw(std::string_view text);
  void WriteName(String const& prefix, String const& name);
  /// For a value that needs no escaping.
  void WritePlain(std::string_view value, String const& name, bool close);
  void StartAttribute(String const& name);
  void EndAttribute(bool close);

  Stream* stream_;
  bool filtersControls_;
  XmlOutput output_;
};

}  // namespace orvane_api
