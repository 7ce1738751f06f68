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

/// What a caller's text means where it doesn't name a format.
enum class Meaning {
  kFile,       // of the format that the options or the extension tell
  kDocument,   // of the library's own format
  kReference,  // whatever a reference with this text leads to
};

std::u16string_view SkipWhiteSpace(std::u16string_view text) {
  return text.substr(std::min(text.find_first_not_of(u"\t\n\r "), text.size()));
}

bool IsXMLText(String const& text) { return SkipWhiteSpace(text.View()).starts_with(u'<'); }

/// The text of a document as a stream, which its reader deletes.
class TextSource : public MemoryStream {
 public:
  TextSource(String const& text, bool& isThere) : isThere_(isThere) {
    std::string const bytes = ToUtf8(SkipWhiteSpace(text.View()));  // none may stand before a declaration
    Write(bytes.data(), static_cast<int>(bytes.size()), 1, 0);
    Rewind();
    SetMode(GetMode() | kUtf8TextMode);
    isThere_ = true;
  }
  ~TextSource() override { isThere_ = false; }

 private:
  bool& isThere_;
};

/// A file that exists is meant as it is written, whatever its name would mean in a document, and so is a web
/// address.
String TakeLiterally(String const& uri) {
  std::error_code ignored;
  bool const isFile = std::filesystem::is_regular_file(ToUtf8(uri.View()), ignored);
  // Without a folder, these begin an element's id or a query.
  if (isFile && (uri.StartsWith("#") || uri.StartsWith("?"))) return EscapeLocator("./" + uri);
  return isFile || IsOnWeb(Pointer(uri)) ? EscapeLocator(uri) : uri;
}

/// Answers false for a folder, and for an element of no document.
bool NamesDocument(Pointer const& pointer) {
  return !pointer.GetFileName().IsEmpty() || !pointer.GetQuery().IsEmpty() || pointer.GetAdapterCount() > 1;
}

/// The format that the options or the extension tell; empty when nothing does.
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

  // An adapter may take what it is handed for its input, so it isn't shown what the caller has already.
  Array<Handle> loaded;
  PluginProcessData data(ORVANE_OP_ADAPTER_IMPORT);
  data.Set(kResultKey, &result);
  data.Set(kConfigurationKey, &options);
  data.Set(kDocumentsKey, &loaded);
  data.Set(kResolverKey, &resolver);
  Send(*chain.GetAdapter(), data);
  if (loaded.GetSize() == 0) return;
  documents.Add(loaded.GetSize(), loaded.GetData());
  if (loaded[0].GetFormat() == kSchemaFormat) return;  // classes lie nowhere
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
  // With several threads, each load has a resolver of its own, which stays with its document.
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
  String const text = TakeLiterally(uri);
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
  auto const discard = [&](TextSource* unread) {  // the load ended before it came to read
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

/// What a caller is given is his, even if it was loaded for a reference before: all that comes, or only the
/// first.
Result LoadForCaller(String const& uri, Meaning meaning, Configuration const* given, Array<Handle>& documents,
                     bool getsAll = true) {
  if (uri.IsEmpty()) return Result(kDocumentFailure, "Invalid uri");
  int const known = documents.GetSize();  // he may have deleted these by now
  Result result = IsXMLText(uri) ? LoadText(uri, given, documents) : LoadFrom(uri, meaning, given, documents);
  for (int i = known; i < documents.GetSize() && (getsAll || i == known); ++i) {
    // It may be an element, when the locator names one.
    if (Object* const target = documents[i].GetObject()) KeepDocument(target->GetRoot());
  }
  return result;
}

/// Some ways to nothing are only worth a warning to a reference, or not even that.
void ReportNothing(String const& uri, Result& result) {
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
  if (handles.GetSize() == 0) ReportNothing(uri, result);
  return result;
}

Result LoadDocument(String const& uri, Configuration const& options, Object*& document) {
  Array<Handle> handles;
  Result result = LoadForCaller(uri, Meaning::kDocument, &options, handles, false);
  document = handles.GetSize() > 0 ? handles[0].GetObject() : nullptr;
  if (!document) ReportNothing(uri, result);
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
