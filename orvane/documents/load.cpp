#include "orvane/documents/load.h"

#include <algorithm>
#include <filesystem>
#include <memory>

#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/memory_stream.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/attached_plugins.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"
#include "orvane/documents/internal/reading/load_driver.h"
#include "orvane/documents/internal/references/document_uses.h"
#include "orvane/documents/internal/references/reference_resolver.h"
#include "orvane/documents/library.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/external_rep.h"

namespace orvane_api {
namespace {

/// What a caller's locator means if it names no format.
enum class Meaning {
  kFile,       // a file of the format that the options or its extension tell
  kDocument,   // a document of the library's own format
  kReference,  // the targets of a reference with this text
};

/// Also skips a byte order mark, with which some programs begin their texts.
std::u16string_view SkipWhiteSpace(std::u16string_view text) {
  return text.substr(std::min(text.find_first_not_of(u"\ufeff\t\n\r "), text.size()));
}

bool IsXMLText(String const& text) { return SkipWhiteSpace(text.View()).starts_with(u'<'); }

/// The text of a document as a stream, which its reader deletes.
class TextSource : public MemoryStream {
 public:
  TextSource(String const& text, bool& isThere) : isThere_(isThere) {
    std::string const bytes = ToUtf8(SkipWhiteSpace(text.View()));  // XML allows none before its declaration
    Write(bytes.data(), static_cast<int>(bytes.size()), 1, 0);
    Rewind();
    SetMode(GetMode() | kUtf8TextMode);
    isThere_ = true;
  }
  ~TextSource() override { isThere_ = false; }

 private:
  bool& isThere_;
};

/// Escapes the path of an existing file, and an "http:" URL, so that no character in it has the special
/// meaning that it has in a locator.
String EscapePathOrAddress(String const& uri) {
  std::error_code ignored;
  bool const isFile = std::filesystem::is_regular_file(ToUtf8(uri.View()), ignored);
  // At the start of a locator, "#" begins an element's id and "?" a query.
  if (isFile && (uri.StartsWith("#") || uri.StartsWith("?"))) return EscapeLocator("./" + uri);
  return isFile || IsOnWeb(Pointer(uri)) ? EscapeLocator(uri) : uri;
}

/// False for a folder, and for an element's id without a document.
bool NamesDocument(Pointer const& pointer) {
  return !pointer.GetFileName().IsEmpty() || !pointer.GetQuery().IsEmpty() || pointer.GetAdapterCount() > 1;
}

/// The format that the options or the file's extension tell; empty if neither does.
String FindFormat(Pointer const& pointer, Configuration const& options) {
  String format;
  if (options.Get("format", format)) return format;
  String const extension = GetExtension(pointer);
  if (PluginRegistry::FindFormat(extension, format)) return format;
  if (PluginRegistry::CallCallback(kAdapterPlugin, pointer.GetString())) {
    PluginRegistry::FindFormat(extension, format);
  }
  return format;
}

void ImportFile(Pointer pointer, Configuration& options, URIResolver& resolver, Array<Handle>& documents,
                Result& result) {
  String const format = FindFormat(pointer, options);
  if (format.IsEmpty()) {
    return result.AddError(kFailure, "No adapter found for \"" + pointer.GetString() + "\".");
  }
  pointer.EnsureFormat(format);
  AdapterRef const chain(pointer, nullptr, &options);
  result.Merge(chain.GetResult());
  if (!chain.IsValid())
    return result.AddError(kDocumentFailure, "Unable to load: \"" + pointer.GetString() + "\"");

  // Adapters may read the array as input, so they get an empty one, not the caller's.
  Array<Handle> loaded;
  PluginProcessData data(ORVANE_OP_ADAPTER_IMPORT);
  data.Set(kResultKey, &result);
  data.Set(kConfigurationKey, &options);
  data.Set(kDocumentsKey, &loaded);
  data.Set(kResolverKey, &resolver);
  Send(*chain.GetAdapter(), data);
  if (loaded.GetSize() == 0) return;
  documents.Add(loaded.GetSize(), loaded.GetData());
  if (loaded[0].GetFormat() == kSchemaFormat) return;  // a schema gives classes, no document
  chain->ConstructPointer(pointer);
  resolver.RegisterObject(loaded[0], pointer);
}

void FollowReference(String const& text, String const& format, ReferenceResolver& references,
                     Array<Handle>& documents, Result& result) {
  ExternalRep value;
  value.SetString(text, true);
  if (!format.IsEmpty()) value.SetFormat(format);
  references.Resolve(value, nullptr, nullptr, ReferencesMode::kFollow, result);
  references.ResolveFiles(result);
  value.TakeHandles(documents);
}

Result LoadFrom(String const& uri, Meaning meaning, Configuration const* given, Array<Handle>& documents) {
  std::unique_ptr<Configuration> const options = CopyOptions(given);
  // With several threads, each load has a resolver of its own, which the loaded document owns from then on.
  URIResolver* const attached = FindAttachedResolver(options.get());
  std::unique_ptr<URIResolver> own;
  if (!attached && Multithreading()) {
    own.reset(static_cast<URIResolver*>(PluginRegistry::FindInstance(kURIResolverPlugin, String())));
  }
  URIResolverRef const resolver(attached ? attached : own.get());
  AttachResolver(*options, resolver.Get());

  Result result;
  ReferenceResolver references(options.get(), *resolver.Get());
  int const known = documents.GetSize();
  String const text = EscapePathOrAddress(uri);
  String location;
  Pointer::UnescapeString(text, location, Pointer::kLocator);
  Pointer const pointer(location);
  if (meaning == Meaning::kFile && pointer.GetFormat().IsEmpty()) {
    ImportFile(pointer, *options, *resolver.Get(), documents, result);
  } else if (meaning != Meaning::kReference && !NamesDocument(pointer)) {
    result.AddError(kDocumentFailure, "Unable to load: \"" + uri + "\"");
  } else {
    String const format = meaning == Meaning::kDocument ? kNativeFormat : "";
    FollowReference(text, format, references, documents, result);
  }

  Object* const single = documents.GetSize() == known + 1 ? documents[known].GetObject() : nullptr;
  if (own && single) {
    AttachResolver(*single, own.get());
    own.release();
  }
  if (documents.GetSize() > known) references.GiveDocumentsAway();
  return result;
}

/// Loads the documents of a text, from a stream in memory.
Result LoadText(String const& text, Configuration const* given, Array<Handle>& documents) {
  bool isThere = false;
  auto const discard = [&](TextSource* unread) {  // the load ended before a reader deleted the stream
    if (isThere) delete unread;
  };
  std::unique_ptr<TextSource, decltype(discard)> const source(new TextSource(text, isThere), discard);
  String format = GetOption(given, "format");
  if (format.IsEmpty()) format = kNativeFormat;
  int const known = documents.GetSize();
  try {
    return LoadFrom(MakeStreamLocator(*source, format), Meaning::kFile, given, documents);
  } catch (...) {
    for (; documents.GetSize() > known; documents.RemoveAt(known)) DestroyUnclaimed(documents[known]);
    throw;
  }
}

/// Loads documents and makes the caller their owner, even if they were loaded for a reference before. With
/// `getsAll` false, he owns only the first.
Result LoadForCaller(String const& uri, Meaning meaning, Configuration const* given, Array<Handle>& documents,
                     bool getsAll = true) {
  if (uri.IsEmpty()) return Result(kDocumentFailure, "Invalid uri");
  int const known = documents.GetSize();  // the caller may have deleted these
  Result result = IsXMLText(uri) ? LoadText(uri, given, documents) : LoadFrom(uri, meaning, given, documents);
  for (int i = known; i < documents.GetSize() && (getsAll || i == known); ++i) {
    // The target is an element if the locator names one.
    if (Object* const target = documents[i].GetObject()) GiveToCaller(target->GetRoot());
  }
  return result;
}

/// Adds an error if there is none yet: a reference that leads nowhere gets a warning, or not even that.
void ReportNotLoaded(String const& uri, Result& result) {
  if (result.Ok()) result.AddError(kDocumentFailure, "Unable to load: \"" + uri + "\"");
}

}  // namespace

Result Load(String const& uri, Array<Handle>& documents, Configuration* options) {
  return LoadForCaller(uri, Meaning::kFile, options, documents);
}

Result Load(String const& uri, Configuration const& options, Array<Handle>& documents) {
  return Load(uri, documents, const_cast<Configuration*>(&options));
}

Result LoadMultipleDocument(String const& uri, Configuration const& options, Array<Object*>& documents) {
  Array<Handle> handles;
  Result result = LoadForCaller(uri, Meaning::kDocument, &options, handles);
  for (Handle const& handle : handles) {
    if (handle.GetObject()) documents.Add(handle.GetObject());
  }
  if (handles.GetSize() == 0) ReportNotLoaded(uri, result);
  return result;
}

Result LoadDocument(String const& uri, Configuration const& options, Object*& document) {
  Array<Handle> handles;
  Result result = LoadForCaller(uri, Meaning::kDocument, &options, handles, false);
  document = handles.GetSize() > 0 ? handles[0].GetObject() : nullptr;
  if (!document) ReportNotLoaded(uri, result);
  if (handles.GetSize() > 1) {
    result.AddError(kDocumentFailure,
                    "More than one DocumentBase element in the document - the first has been loaded");
  }
  return result;
}

Result ResolveURI(String const& uri, Array<Handle>& targets) {
  return LoadForCaller(uri, Meaning::kReference, nullptr, targets);
}

}  // namespace orvane_api
