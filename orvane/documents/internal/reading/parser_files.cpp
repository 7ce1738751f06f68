/*
 * Resolves a name that the XML parser asks for against the URL of the asking file, turns the
 * outcome into a path, and has a resolver open it. Going the other way, `GetAddress` makes a URL
 * from a path, so that names inside the file can be resolved in turn. `OpenNamed` copies the whole
 * file into memory, because the source that it returns outlives the stream. A refusal or a failed
 * opening comes back as null, while a failed read throws.
 */
#include "orvane/documents/internal/reading/parser_files.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <string_view>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/util/XMLURL.hpp>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/attached_plugins.h"
#include "orvane/documents/internal/plugins/permission.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"

namespace orvane_parser {
namespace {

using orvane_api::Configuration;
using orvane_api::Exception;
using orvane_api::kFailure;
using orvane_api::Pointer;
using orvane_api::Result;
using orvane_api::Stream;
using orvane_api::String;
using orvane_api::URIResolver;

/// A resolver that is attached to the options themselves takes precedence over that of the load or save.
URIResolver* FindResolver(Configuration* options) {
  URIResolver* const own = orvane_api::FindAttachedResolver(options);
  return own || !options ? own : orvane_api::FindAttachedResolver(options->GetRoot());
}

String GetLocation(String const& address) {
  std::string const text = orvane_api::ToUtf8(address.View());
  std::string_view rest = text;
  if (!rest.starts_with("file:")) return address;
  rest.remove_prefix(5);
  if (rest.starts_with("//")) rest.remove_prefix(2);
  std::string path;
  for (std::size_t i = 0; i < rest.size(); ++i) {
    unsigned byte = 0;
    bool const isEscaped = rest[i] == '%' && i + 2 < rest.size() &&
                           std::from_chars(&rest[i + 1], &rest[i + 3], byte, 16).ptr == &rest[i + 3];
    path += isEscaped ? static_cast<char>(byte) : rest[i];
    if (isEscaped) i += 2;
  }
  return path.c_str();
}

/// The URL that a name means in the file with the URL `address`, which may be empty.
String Join(String const& address, XMLCh const* name) {
  try {
    if (!address.IsEmpty()) return xercesc::XMLURL(static_cast<char16_t const*>(address), name).getURLText();
  } catch (xercesc::XMLException const&) {
    // `address` is no valid URL.
  }
  return name;
}

// Its null stream is what Xerces takes for a failed opening; the name is kept for the message.
class MissingSource : public xercesc::InputSource {
 public:
  explicit MissingSource(XMLCh const* name) : InputSource(name) {}
  xercesc::BinInputStream* makeStream() const override { return nullptr; }
};

}  // namespace

String GetAddress(String const& location) {
  Pointer const pointer(location);
  if (!IsFile(pointer)) return location;
  std::string address = "file://";
  for (char byte : orvane_api::ToUtf8(GetFilePath(MakeAbsolute(pointer)).View())) {
    // Where `char` is signed, the bytes of a UTF-8 sequence would be negative and count as less
    // than a space without the cast. "%", "#" and "?" are escaped because they have a meaning of
    // their own in a URL.
    bool const isPlain = static_cast<unsigned char>(byte) > ' ' &&
                         std::string_view("%#?").find(byte) == std::string_view::npos;
    char escaped[4];
    std::snprintf(escaped, sizeof escaped, "%%%02X", static_cast<unsigned char>(byte));
    address += isPlain ? std::string(1, byte) : escaped;
  }
  return address.c_str();
}

std::string ReadAll(Stream& stream) {
  std::string text;
  char block[16384];
  while (true) {
    // A block may be shorter than asked for before the end is reached, so only a count of 0 ends
    // the loop.
    int const count = stream.Read(block, sizeof block, 1, 0);
    if (count < 0) throw Exception(kFailure, "Unable to read from stream: \"" + stream.GetName() + "\".");
    if (count == 0) return text;
    text.append(block, count);
  }
}

std::unique_ptr<xercesc::InputSource> MakeMissingSource(XMLCh const* name) {
  return std::make_unique<MissingSource>(name);
}

ParserFiles::ParserFiles(Configuration* options) : resolver_(FindResolver(options)), options_(options) {}

std::unique_ptr<Stream> ParserFiles::Open(String const& location, Result& result) const {
  return Open(location, orvane_api::kReadMode, result);
}

// The request holds the addresses of the parameters and of `stream`, so it must not outlive this
// call. `location` is a copy, so a resolver that changes it leaves the caller's string alone. The
// stream stays null unless the resolver sets it.
std::unique_ptr<Stream> ParserFiles::Open(String location, unsigned mode, Result& result) const {
  Stream* stream = nullptr;
  orvane_api::PluginProcessData request(URIResolver::kOpen);
  request.Set(orvane_api::kResultKey, &result);
  request.Set(orvane_api::kConfigurationKey, options_ ? options_->GetRoot() : nullptr);
  request.Set(orvane_api::kModeKey, &mode);
  request.Set(orvane_api::kStreamKey, &stream);
  request.Set(orvane_api::kPathKey, &location);
  try {
    Send(*resolver_.Get(), request);
  } catch (Exception const& exception) {  // thrown when a web server refuses
    result.AddError(exception.GetCode(), exception.GetMessage());
  }
  return std::unique_ptr<Stream>(stream);
}

std::unique_ptr<xercesc::InputSource> ParserFiles::OpenNamed(XMLCh const* name, String const& namer) const {
  String const address = Join(namer, name);
  String const location = GetLocation(address);
  Result ignored;
  orvane_api::Permission const permission(*resolver_.Get(), options_);
  auto const getPlace = [&] { return Pointer(location); };
  // Permission comes before the opening, so a refused file is not touched. The messages end in
  // `ignored`; the caller learns of a refusal by the null alone.
  if (!permission.MayOpen(Pointer(namer), {}, getPlace, ignored)) return nullptr;
  std::unique_ptr<Stream> const stream =
      Open(location, orvane_api::kReadMode | orvane_api::kRegularFileMode, ignored);
  if (!stream) return nullptr;
  std::string const text = ReadAll(*stream);
  // The source adopts this buffer and frees it with `delete[]`, so it must be allocated as an
  // array.
  auto bytes = std::make_unique<XMLByte[]>(text.size() + 1);
  std::ranges::copy(text, bytes.get());
  return std::make_unique<xercesc::MemBufInputSource>(
      bytes.release(), text.size(), static_cast<XMLCh const*>(static_cast<char16_t const*>(address)), true);
}

}  // namespace orvane_parser
