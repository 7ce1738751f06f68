#include "orvane/documents/internal/xerces_parser.h"

#include <xercesc/framework/XMLElementDecl.hpp>
#include <xercesc/internal/XMLScanner.hpp>
#include <xercesc/parsers/SAXParser.hpp>
#include <xercesc/sax/HandlerBase.hpp>
#include <xercesc/util/SecurityManager.hpp>
#include <xercesc/util/XMLResourceIdentifier.hpp>
#include <xercesc/util/XMLUni.hpp>
#include <xercesc/validators/DTD/DTDEntityDecl.hpp>

#include "orvane/core/exception.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/parser_platform.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/stream_source.h"
#include "orvane/model/link_node.h"
#include "orvane/xpath/internal/select.h"

namespace orvane_parser {
namespace {

using orvane_api::Array;
using orvane_api::Configuration;
using orvane_api::ErrorSeverity;
using orvane_api::Exception;
using orvane_api::GetOption;
using orvane_api::Handle;
using orvane_api::Object;
using orvane_api::Parser;
using orvane_api::PluginDescriptor;
using orvane_api::PluginProcessData;
using orvane_api::Result;
using orvane_api::Stream;
using orvane_api::String;

/// As much text, in units, as entities may add to each block that is read of a document.
constexpr XMLSize_t kMostExpandedText = 2'000'000;
constexpr XMLSize_t kShortEntity = 50;  // shorter ones count as much

/// Hands what the scanner finds straight to the reader, without the views that SAX puts between them: every
/// element takes this way. A reader is a `Parser` or a `MarkupReceiver`.
template <class Reader>
class Scanner : public xercesc::SAXParser {
 public:
  Scanner(Reader& reader, Result& result) : reader_(reader), result_(result) {
    // The parser reports nothing without these, and everything to the functions below with them.
    setDocumentHandler(&silent_);
    setDTDHandler(&silent_);
    setEntityResolver(&silent_);
    setErrorHandler(&silent_);
    setValidationScheme(Val_Never);
    setLoadExternalDTD(false);
  }

  void Validate() {
    setValidationScheme(Val_Always);
    setDoNamespaces(true);
    setDoSchema(true);
  }

  // --- Content ---

  void startElement(xercesc::XMLElementDecl const& element, unsigned, XMLCh const* prefix,
                    xercesc::RefVectorOf<xercesc::XMLAttr> const& attributes, XMLSize_t count, bool isEmpty,
                    bool) override {
    names_.clear();
    values_.clear();
    for (XMLSize_t i = 0; i < count; ++i) {
      xercesc::XMLAttr const* attribute = attributes.elementAt(i);
      names_.emplace_back(attribute->getQName());
      values_.emplace_back(attribute->getValue());
      if (hasDefaults_ && !attribute->getSpecified()) CountExpansion(values_.back().size());
    }
    std::u16string_view name = GetName(element, prefix);
    reader_.StartElement(name, names_, values_, result_);
    if (isEmpty) reader_.EndElement(name, result_);
  }
  void endElement(xercesc::XMLElementDecl const& element, unsigned, bool, XMLCh const* prefix) override {
    reader_.EndElement(GetName(element, prefix), result_);
  }
  void docCharacters(XMLCh const* text, XMLSize_t length, bool) override {
    reader_.Characters({text, length}, result_);
  }
  void ignorableWhitespace(XMLCh const*, XMLSize_t, bool) override {}

  // --- What documents must not do ---

  void error(unsigned, XMLCh const*, xercesc::XMLErrorReporter::ErrTypes type, XMLCh const* text,
             XMLCh const*, XMLCh const*, XMLFileLoc, XMLFileLoc) override {
    if (type != xercesc::XMLErrorReporter::ErrType_Warning)
      throw Exception(4, "XML Parser error: " + String(text));
  }

  void doctypeDecl(xercesc::DTDElementDecl const&, XMLCh const*, XMLCh const* place, bool,
                   bool isExternal) override {
    if (!isExternal) return;
    result_.AddError(4, ErrorSeverity::Warning, "External DTD is not read: \"" + String(place) + "\".");
    // A parser that must validate would read it all the same. This one goes on to validate when it meets a
    // schema.
    if (getDoSchema()) GetScanner().setValidationScheme(xercesc::XMLScanner::Val_Auto);
  }

  xercesc::InputSource* resolveEntity(xercesc::XMLResourceIdentifier* resource) override {
    if (resource->getResourceIdentifierType() != xercesc::XMLResourceIdentifier::ExternalEntity)
      return nullptr;
    throw Exception(4, "External entity refused: \"" + String(resource->getSystemId()) + "\".");
  }

  /// References to parameter entities, which only the definitions of document types need, can't be limited:
  /// those entities stay empty.
  void entityDecl(xercesc::DTDEntityDecl const& entity, bool isParameter, bool) override {
    if (isParameter) {
      const_cast<xercesc::DTDEntityDecl&>(entity).setValue(u"");
      result_.AddError(4, "Parameter entity refused: \"" + String(entity.getName()) + "\".");
      return;
    }
    longestEntity_ = std::max({kShortEntity, longestEntity_, entity.getValueLen()});
    AllowExpansion();
  }

  void attDef(xercesc::DTDElementDecl const&, xercesc::DTDAttDef const&, bool) override {
    hasDefaults_ = true;
  }

  /// To be called for each block that is read. The parser counts all references, also "&amp;" and its like,
  /// and each adds at most the longest text that was declared.
  void AllowExpansion() {
    defaults_ = 0;
    if (longestEntity_ == 0) return;
    limit_.setEntityExpansionLimit(kMostExpandedText / longestEntity_);
    GetScanner().setSecurityManager(&limit_);  // counts from 0 again
  }

 private:
  /// Attributes that the document type gives to every element of a name can be as many as references.
  void CountExpansion(std::size_t length) {
    defaults_ += std::max(kShortEntity, length);
    if (defaults_ > kMostExpandedText) throw Exception(4, "XML Parser error: too many attributes by default");
  }

  /// Takes other settings while it parses, which the parser itself refuses.
  xercesc::XMLScanner& GetScanner() { return const_cast<xercesc::XMLScanner&>(getScanner()); }

  /// The name as the document writes it. While namespaces are processed the parser keeps it in parts.
  std::u16string_view GetName(xercesc::XMLElementDecl const& element, XMLCh const* prefix) {
    if (!getDoNamespaces()) return element.getFullName();
    if (!prefix || !*prefix) return element.getBaseName();
    name_.assign(prefix).append(u":").append(element.getBaseName());
    return name_;
  }

  Reader& reader_;
  Result& result_;
  std::vector<std::u16string_view> names_;
  std::vector<std::u16string_view> values_;
  std::u16string name_;
  XMLSize_t longestEntity_ = 0;  // none was declared
  bool hasDefaults_ = false;
  XMLSize_t defaults_ = 0;  // in the block that is being read
  xercesc::SecurityManager limit_;
  xercesc::HandlerBase silent_;
};

template <class Reader>
void Parse(Reader& reader, Stream& stream, Configuration const* options, Result& result) {
  if (!InitialisePlatform()) {
    result.AddError(82, "Unable to initialise parser.");
    return;
  }
  try {
    bool blanksControls = GetOption(options, "adapters/ORVANE/char_filter") == "true";
    StreamSource source(stream, {.blanksControls = blanksControls});
    Scanner<Reader> scanner(reader, result);
    if (GetOption(options, "parsers/validate") == "true") {
      scanner.Validate();
    } else if (!source.MayHaveDocumentType()) {
      scanner.useScanner(xercesc::XMLUni::fgWFXMLScanner);  // faster, but knows no document types
    }
    source.OnRead([&] { scanner.AllowExpansion(); });
    scanner.parse(source);
  } catch (Exception const& exception) {
    result.AddError(exception.GetCode(), exception.GetMessage());
  } catch (...) {
    result.AddError(4, "Unexpected throw");
  }
}

void Select(PluginProcessData const& data, Result& result) {
  String const method = GetOption(data.Get<Configuration>(1), "parser/xpath/method", "standard");
  bool const onlyNodes = method == "original";
  if (!onlyNodes && !(method == "standard")) {
    result.AddError(19, "Invalid xpath method specified.");
    return;
  }
  auto* const context = data.Get<Object>(Parser::kContextKey);
  auto* const expression = data.Get<String>(Parser::kExpressionKey);
  auto* const objects = data.Get<Array<Handle>>(Parser::kObjectsKey);
  auto* const texts = data.Get<Array<String>>(Parser::kTextsKey);
  if (!context || !expression || !objects || !texts) return;
  try {
    orvane_xpath::Select(context, *expression, onlyNodes, *objects, *texts);
  } catch (Exception const& exception) {
    result.AddError(exception.GetCode(), exception.GetMessage());
  } catch (...) {
    result.AddError(2, "Unknown Selection exception.");
  }
}

// --- Registration ---

PluginDescriptor* xercesPlugin = nullptr;

int Register(void* argument) {
  auto* plugin = static_cast<PluginDescriptor*>(argument);
  if (!plugin) return 0;
  plugin->SetType(orvane_api::kParserPlugin);
  plugin->SetName("Xerces");
  plugin->SetBase(orvane_api::Parser::GetStaticPluginDescriptor());
  plugin->SetInstanceFunction([]() -> void* { return orvane_api::New<Xerces>(); });
  plugin->SetPropertiesFunction(
      [](PluginDescriptor*, Configuration* properties) { properties->Set("THREADING", "MULTIPLE"); });
  xercesPlugin = plugin;
  return 1;
}
orvane_api::LinkNode const xercesNode(Register, orvane_api::LinkNode::kPlugin);

}  // namespace

PluginDescriptor* Xerces::GetPluginDescriptor() const { return xercesPlugin; }

void Xerces::Process(PluginProcessData* data) {
  auto* const result = data->Get<Result>(0);
  auto* const stream = data->Get<Stream>(kSourceKey);
  switch (data->operation) {
    case kParse:
      if (result && stream) Parse<orvane_api::Parser>(*this, *stream, data->Get<Configuration>(1), *result);
      break;
    case kSelect:
      if (result) Select(*data, *result);
      break;
    case kForgetSelection:  // nothing is kept
      break;
    default:
      Parser::Process(data);
  }
}

void ReadMarkup(Stream& stream, MarkupReceiver& receiver, Result& result) {
  Parse(receiver, stream, nullptr, result);
}

}  // namespace orvane_parser
