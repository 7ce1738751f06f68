/*
 * Turns XML from a stream into calls on a reader, either the plug-in's own `Parser` base or a
 * `MarkupReceiver`. `Process` picks the work by operation, and a load passes through `Import`,
 * which may run style sheets first, and then `Parse`. There a `Scanner` collects markup in
 * `WaitingMarkup` and hands it on in batches, so the reader's calls lag behind the scan. What is
 * thrown during the scan or a selection becomes an error in the shared `Result`.
 */
#include "orvane/documents/internal/reading/xerces_parser.h"

#include <xercesc/framework/XMLElementDecl.hpp>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/writing.h"
#include "orvane/core/parser_platform.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/reading/limited_parser.h"
#include "orvane/documents/internal/reading/stream_source.h"
#include "orvane/documents/internal/reading/style_sheets.h"
#include "orvane/documents/internal/reading/waiting_markup.h"
#include "orvane/model/link_node.h"
#include "orvane/xpath/internal/select.h"

namespace orvane_parser {
namespace {

using orvane_api::Array;
using orvane_api::Configuration;
using orvane_api::Exception;
using orvane_api::GetOption;
using orvane_api::Handle;
using orvane_api::kDocumentFailure;
using orvane_api::kFailure;
using orvane_api::kNoParser;
using orvane_api::kWrongArgument;
using orvane_api::MemoryStream;
using orvane_api::Object;
using orvane_api::Parser;
using orvane_api::PluginDescriptor;
using orvane_api::PluginProcessData;
using orvane_api::Result;
using orvane_api::Stream;
using orvane_api::String;

/// Gets tags and texts directly from the scanner, without the wrapper objects of SAX, since this code runs
/// for every element. `Reader` is `Parser` or `MarkupReceiver`.
template <class Reader>
class Scanner : public LimitedParser {
 public:
  Scanner(Reader& reader, Result& result) : LimitedParser(result), reader_(reader), result_(result) {}

  void Read(StreamSource& source) {
    try {
      LimitedParser::Read(source);
    } catch (...) {
      // Batches lag behind the scan, so markup from before the error may still be waiting here.
      // The reader gets it first, and `Parse` then records the error that is thrown on.
      markup_.HandTo(reader_, result_);  // the markup before the error
      throw;
    }
    // The last batch is usually too small for `IsMuch`, and would be lost without this call.
    markup_.HandTo(reader_, result_);
  }

 private:
  using Kind = WaitingMarkup::Kind;

  // Attributes are queued before their tag, and directly rather than through `Add`, so that no
  // batch can end between an attribute and its tag. The scanner reports an empty element with this
  // call alone, so its end tag is made here: `<a x="1"/>` queues the name x, the value 1, the
  // start tag a and the end tag a.
  void startElement(xercesc::XMLElementDecl const& element, unsigned, XMLCh const* prefix,
                    xercesc::RefVectorOf<xercesc::XMLAttr> const& attributes, XMLSize_t count, bool isEmpty,
                    bool) override {
    CheckDefaults(attributes, count);
    for (XMLSize_t i = 0; i < count; ++i) {
      xercesc::XMLAttr const* attribute = attributes.elementAt(i);
      markup_.Add(Kind::kAttributeName, attribute->getQName());
      markup_.Add(Kind::kAttributeValue, attribute->getValue());
    }
    std::u16string_view name = GetName(element, prefix);
    Add(Kind::kStartTag, name);
    if (isEmpty) Add(Kind::kEndTag, name);
  }
  void endElement(xercesc::XMLElementDecl const& element, unsigned, bool, XMLCh const* prefix) override {
    Add(Kind::kEndTag, GetName(element, prefix));
  }
  void docCharacters(XMLCh const* text, XMLSize_t length, bool) override { Add(Kind::kText, {text, length}); }
  // Whitespace that the scanner itself classes as ignorable never reaches the reader. Blanks that
  // it reports as characters do, as ordinary text.
  void ignorableWhitespace(XMLCh const*, XMLSize_t, bool) override {}

  // Hands over only after a whole tag or text, which keeps the parts of a start tag in one batch.
  void Add(Kind kind, std::u16string_view text) {
    markup_.Add(kind, text);
    if (markup_.IsMuch()) markup_.HandTo(reader_, result_);
  }

  Reader& reader_;
  Result& result_;
  WaitingMarkup markup_;
};

template <class Reader>
void Parse(Reader& reader, Stream& stream, Configuration* options, Result& result) {
  // Has to succeed before the source and the scanner are made, since Xerces needs its platform for
  // its objects.
  if (!InitialisePlatform()) {
    result.AddError(kNoParser, "Unable to initialise parser.");
    return;
  }
  try {
    bool blanksControls = GetOption(options, "adapters/ORVANE/char_filter") == "true";
    // Declared before the scanner, so it outlives the scanner that reads from it.
    StreamSource source(stream, {.blanksControls = blanksControls});
    Scanner<Reader> scanner(reader, result);
    // Has to come before `Read`, which scans the whole source in one call.
    if (GetOption(options, "parsers/validate") == "true") scanner.Validate(options);
    scanner.Read(source);
  } catch (Exception const& exception) {
    // Keeps the code and message, so an `Exception` from the reader's own functions reaches the
    // caller as it was thrown.
    result.AddError(exception.GetCode(), exception.GetMessage());
  } catch (...) {
    result.AddError(kDocumentFailure, "Unexpected throw");
  }
}

/// The option with the style sheets for a document; null when there is none.
Configuration* FindTransform(Configuration const* options, char const* path) {
  String ignored;
  return options ? options->Get(path, ignored) : nullptr;
}

// With style sheets the reader sees only their output, never the stream itself. If they return
// nothing, nothing is parsed, and the result holds whatever `ApplyStyleSheets` put there.
void Import(Parser& reader, Stream& stream, Configuration* options, Result& result) {
  Configuration* const transform = FindTransform(options, "adapters/ORVANE/import/transform");
  if (!transform) return Parse(reader, stream, options, result);
  std::unique_ptr<Stream> const made = ApplyStyleSheets(*transform, stream, result);
  if (made) Parse(reader, *made, options, result);
}

/// Replaces a written document with the output of the style sheets. If they fail, the document stays.
void TransformExport(Stream& stream, Configuration const* options, Result& result) {
  Configuration* const transform = FindTransform(options, "adapters/ORVANE/export/transform");
  // On import, missing style sheets mean a plain load. Here they are an error, because this
  // operation has nothing else to do.
  if (!transform) return result.AddError(kFailure, "Missing XSLT configuration options");
  std::unique_ptr<MemoryStream> const made = ApplyStyleSheets(*transform, stream, result);
  // Comes before the check, so a document that stays is also left at its start.
  stream.Rewind();
  if (!made) return;
  // Cuts the old text only once the new one exists. Without the cut, 60 bytes written over 100
  // would leave the last 40 of the old document behind.
  stream.SetLength(0);
  if (!CopyStream(*made, stream)) orvane_api::FailToWrite();
}

void Select(PluginProcessData const& data, Result& result) {
  String const method =
      GetOption(data.Get<Configuration>(orvane_api::kConfigurationKey), "parser/xpath/method", "standard");
  // An absent option counts as "standard". Any text other than the two names is an error, and
  // nothing is selected.
  bool const onlyNodes = method == "original";
  if (!onlyNodes && !(method == "standard")) {
    result.AddError(kWrongArgument, "Invalid xpath method specified.");
    return;
  }
  auto* const context = data.Get<Object>(Parser::kContextKey);
  auto* const expression = data.Get<String>(Parser::kExpressionKey);
  auto* const objects = data.Get<Array<Handle>>(Parser::kObjectsKey);
  auto* const texts = data.Get<Array<String>>(Parser::kTextsKey);
  // An incomplete call ends silently, without an error in the result.
  if (!context || !expression || !objects || !texts) return;
  try {
    orvane_xpath::Select(context, *expression, onlyNodes, *objects, *texts);
  } catch (Exception const& exception) {
    result.AddError(exception.GetCode(), exception.GetMessage());
  } catch (...) {
    result.AddError(kFailure, "Unknown Selection exception.");
  }
}

// --- Registration ---

PluginDescriptor* xercesPlugin = nullptr;

// Returns 0 without a descriptor to fill, and 1 once the plug-in is described.
int Register(void* argument) {
  auto* plugin = static_cast<PluginDescriptor*>(argument);
  if (!plugin) return 0;
  plugin->SetType(orvane_api::kParserPlugin);
  plugin->SetName("Xerces");
  plugin->SetBase(orvane_api::Parser::GetStaticPluginDescriptor());
  plugin->SetInstanceFunction([]() -> void* { return orvane_api::New<Xerces>(); });
  plugin->SetPropertiesFunction(
      [](PluginDescriptor*, Configuration* properties) { properties->Set("THREADING", "MULTIPLE"); });
  // `GetPluginDescriptor` returns this for every instance, and null before the registration has
  // run.
  xercesPlugin = plugin;
  return 1;
}
// Its construction during static initialisation passes `Register` on; nothing else here refers to
// that function.
orvane_api::LinkNode const xercesNode(Register, orvane_api::LinkNode::kPlugin);

}  // namespace

PluginDescriptor* Xerces::GetPluginDescriptor() const { return xercesPlugin; }

// Any of the three pointers may be null. Each case checks those it can't do without and otherwise
// does nothing, while the options may be missing throughout.
void Xerces::Process(PluginProcessData* data) {
  auto* const result = data->Get<Result>(orvane_api::kResultKey);
  auto* const stream = data->Get<Stream>(kSourceKey);
  auto* const options = data->Get<Configuration>(orvane_api::kConfigurationKey);
  switch (data->operation) {
    case kParse:
      if (result && stream) Import(*this, *stream, options, *result);
      break;
    case kTransformExport:
      if (result && stream) TransformExport(*stream, options, *result);
      break;
    case kSelect:
      if (result) Select(*data, *result);
      break;
    case kForgetSelection:  // nothing is cached
      break;
    default:
      Parser::Process(data);
  }
}

// Goes past `Import` and passes no options, so neither style sheets nor validation are asked for.
void ReadMarkup(Stream& stream, MarkupReceiver& receiver, Result& result) {
  Parse(receiver, stream, nullptr, result);
}

}  // namespace orvane_parser
