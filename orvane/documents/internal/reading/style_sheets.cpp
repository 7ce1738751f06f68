/*
 * Runs a document through a chain of XSLT steps, where the output of each step is the input of the
 * next. For a step, ReadStyleSheet fetches the text of the sheet, and Apply compiles it, has
 * TreeReader build a SourceTree from the document and lets the processor write into a new
 * MemoryStream. Files that a sheet names are opened through SheetResolver. Apply reports failures
 * by throwing an Exception, which ApplyStyleSheets turns into an error in the result and a null
 * return.
 */
#include "orvane/documents/internal/reading/style_sheets.h"

#include <algorithm>
#include <optional>
#include <sstream>
#include <string>
#include <utility>
#include <vector>
#include <xalanc/XalanSourceTree/XalanSourceTreeContentHandler.hpp>
#include <xalanc/XalanSourceTree/XalanSourceTreeDOMSupport.hpp>
#include <xalanc/XalanSourceTree/XalanSourceTreeDocument.hpp>
#include <xalanc/XalanSourceTree/XalanSourceTreeParserLiaison.hpp>
#include <xalanc/XalanTransformer/XalanSourceTreeWrapperParsedSource.hpp>
#include <xalanc/XalanTransformer/XalanTransformer.hpp>
#include <xercesc/framework/XMLElementDecl.hpp>
#include <xercesc/internal/VecAttributesImpl.hpp>
#include <xercesc/util/XMLEntityResolver.hpp>
#include <xercesc/util/XMLResourceIdentifier.hpp>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/parser_platform.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/reading/limited_parser.h"
#include "orvane/documents/internal/reading/parser_files.h"
#include "orvane/documents/internal/reading/stream_source.h"

namespace orvane_parser {

using namespace orvane_api;

namespace {

// --- The document ---

/// Builds the tree that the XSLT processor works on.
class TreeReader : public LimitedParser {
 public:
  // The last argument tells the builder not to gather text itself, since FinishText does that. The
  // builder keeps a pointer to the tree, which must outlive this reader.
  TreeReader(xalanc::XalanSourceTreeDocument& tree, Result& result)
      : LimitedParser(result), builder_(*xercesc::XMLPlatformUtils::fgMemoryManager, &tree, false) {
    // Without this, elements would arrive without their namespace URIs, and templates that match
    // names in a namespace wouldn't find them.
    setDoNamespaces(true);
  }

 private:
  void startDocument() override {
    SAXParser::startDocument();
    builder_.startDocument();
  }
  void endDocument() override { builder_.endDocument(); }

  void startElement(xercesc::XMLElementDecl const& element, unsigned uri, XMLCh const* prefix,
                    xercesc::RefVectorOf<xercesc::XMLAttr> const& attributes, XMLSize_t count, bool isEmpty,
                    bool isRoot) override {
    CheckDefaults(attributes, count);
    // Text before the tag has to become a node first, or it would end up inside the new element.
    FinishText();
    // The scanner reuses the vector, which can hold more entries than this tag has attributes, so
    // `count` sets the limit. The vector stays the scanner's property.
    attributes_.setVector(&attributes, count, &getScanner());
    XMLCh const* const name = GetName(element, prefix).data();
    builder_.startElement(getURIText(uri), element.getBaseName(), name, attributes_);
    // For a tag such as "<a/>" the parser sends no separate end, so the element is closed here.
    if (isEmpty) endElement(element, uri, isRoot, prefix);
  }
  void endElement(xercesc::XMLElementDecl const& element, unsigned uri, bool, XMLCh const* prefix) override {
    // Text still waiting belongs to this element as its last child, so it is added before the
    // element closes.
    FinishText();
    builder_.endElement(getURIText(uri), element.getBaseName(), GetName(element, prefix).data());
  }
  // The CDATA flag is ignored, so "a<![CDATA[b]]>c" becomes a single text node "abc", as XPath
  // expects.
  void docCharacters(XMLCh const* text, XMLSize_t length, bool) override { text_.append(text, length); }
  // White space between elements stays in the tree, so that the style sheet decides whether to
  // strip it.
  void ignorableWhitespace(XMLCh const* text, XMLSize_t length, bool) override { text_.append(text, length); }
  void docComment(XMLCh const* text) override {
    FinishText();
    builder_.comment(text, xercesc::XMLString::stringLen(text));
  }
  void docPI(XMLCh const* target, XMLCh const* data) override {
    FinishText();
    builder_.processingInstruction(target, data);
  }

  /// Adds a text as one node, though it may come in several pieces.
  void FinishText() {
    // The check keeps tags that follow each other directly from getting an empty text node between
    // them.
    if (!text_.empty()) builder_.characters(text_.data(), text_.size());
    text_.clear();
  }

  xalanc::XalanSourceTreeContentHandler builder_;
  xercesc::VecAttributesImpl attributes_;
  std::u16string text_;
};

/// A document in the form that the XSLT processor takes.
class SourceTree {
 public:
  SourceTree(Stream& stream, Result& result)
      : memory_(*xercesc::XMLPlatformUtils::fgMemoryManager),
        liaison_(support_, memory_),
        tree_(memory_, false, Tree::eDefaultNamesStringPoolBlockSize,
              Tree::eDefaultNamesStringPoolBucketCount, Tree::eDefaultNamesStringPoolBucketSize,
              Tree::eDefaultValuesStringPoolBlockSize, GetBucketCount(stream)),
        parsed_(&tree_, liaison_, support_, xalanc::XalanDOMString(memory_), memory_) {
    // The two objects need each other: the liaison took the support in its constructor, so the way
    // back can be set only now.
    support_.setParserLiaison(&liaison_);
    StreamSource source(stream, {});
    // Refusals may be noted in `result` without an exception, so the caller must check it before
    // using the tree.
    TreeReader(tree_, result).Read(source);
  }

  xalanc::XalanParsedSource const& Get() const { return parsed_; }

 private:
  using Tree = xalanc::XalanSourceTreeDocument;

  /// The tree keeps each value of an attribute once, in a hash table of a fixed size. With the default size,
  /// a search would take longer the larger the document is.
  static Tree::bucket_count_type GetBucketCount(Stream const& stream) {
    constexpr unsigned long kBytesPerValue = 64;
    // Stays 0 if the stream doesn't set a length, which selects the default count. A document of
    // 6,400,000 bytes asks for 100,000 buckets.
    unsigned long length = 0;
    stream.GetLength(length);
    return std::max<unsigned long>(Tree::eDefaultValuesStringPoolBucketCount, length / kBytesPerValue);
  }

  // The order of these members matters: the later ones are constructed with references to earlier
  // ones, and are destroyed before them.
  xercesc::MemoryManager& memory_;
  xalanc::XalanSourceTreeDOMSupport support_;
  xalanc::XalanSourceTreeParserLiaison liaison_;
  Tree tree_;
  xalanc::XalanSourceTreeWrapperParsedSource parsed_;
};

// --- Style sheets ---

/// Opens the files that style sheets include, and those that they read while they run.
class SheetResolver : public xercesc::XMLEntityResolver {
 public:
  SheetResolver(ParserFiles const& files, String const& address) : files_(files) { Remember(address); }

  xercesc::InputSource* resolveEntity(xercesc::XMLResourceIdentifier* resource) override {
    XMLCh const* const name = resource->getSystemId();
    std::unique_ptr<xercesc::InputSource> source;
    // A known base URI is that of the file that names the other, so no other folder is tried.
    if (resource->getBaseURI()) {
      source = Open(name, resource->getBaseURI());
    } else {
      // For the XSLT function "document", the processor doesn't tell which file has the name: try all
      // folders.
      for (std::size_t i = 0; !source && i < folders_.size(); ++i) source = Open(name, folders_[i]);
    }
    // A null would make the processor open the name by itself, past `files_`. The processor takes
    // ownership of the source.
    return source ? source.release() : MakeMissingSource(name).release();
  }

 private:
  std::unique_ptr<xercesc::InputSource> Open(XMLCh const* name, String const& sheet) {
    std::unique_ptr<xercesc::InputSource> source = files_.OpenNamed(name, sheet);
    // `sheet` may refer to an element of `folders_`, which can move when Remember adds one, so it
    // mustn't be used after this call.
    if (source) Remember(source->getSystemId());
    return source;
  }

  void Remember(String const& address) {
    // Keeps the last slash: "a/b/main.xsl" gives "a/b/". Without any slash, rfind gives npos,
    // adding 1 makes that 0, and the folder is empty.
    String const folder(address.View().substr(0, address.View().rfind(u'/') + 1));
    if (std::ranges::find(folders_, folder) == folders_.end()) folders_.push_back(folder);
  }

  ParserFiles const& files_;
  std::vector<String> folders_;  // of all files so far, that of the style sheet itself first
};

/// Without such a handler, the processor accepts files that are cut short.
class ThrowingHandler : public xercesc::HandlerBase {
 public:
  // Warnings aren't overridden, and the base class ignores them, so they don't stop a step.
  void error(xercesc::SAXParseException const& exception) override { throw exception; }
  void fatalError(xercesc::SAXParseException const& exception) override { throw exception; }
};

struct StyleSheet {
  std::string text;
  String address;  // empty for one that the caller gave as a stream
};

std::optional<StyleSheet> ReadStyleSheet(Configuration const& step, ParserFiles const& files,
                                         Result& result) {
  // A user pointer takes precedence over the value, which isn't looked at then.
  if (auto* const given = static_cast<Stream*>(step.GetUserPointer())) {
    // Every document of a load needs the stream, so return it to its start.
    unsigned long start = 0;
    // The position is where the caller left the stream, which needn't be 0.
    bool const isKnown = given->Tell(start);
    std::string text = ReadAll(*given);
    if (isKnown) given->Seek(start);
    return StyleSheet{std::move(text), String()};
  }
  String const location = step.GetValue();
  Result opened;
  std::unique_ptr<Stream> const stream = files.Open(location, opened);
  // Covers an opening that failed without giving a reason. After it, an Ok `opened` implies a
  // stream, on which the dereference below relies.
  if (!stream && opened.Ok()) opened.AddError(kFailure, "CompileStylesheet failed: " + location);
  result.Merge(opened);
  if (!opened.Ok()) return std::nullopt;
  return StyleSheet{ReadAll(*stream), GetAddress(location)};
}

::CallbackSizeType Write(char const* text, ::CallbackSizeType length, void* stream) {
  // `stream` is the target that Apply passes to the transformation. Returning the full length
  // tells the processor that everything was taken.
  static_cast<MemoryStream*>(stream)->Write(text, static_cast<int>(length), 1, 0);
  return length;
}

/// Transforms a document with one style sheet.
std::unique_ptr<MemoryStream> Apply(StyleSheet const& sheet, Stream& document, ParserFiles const& files,
                                    Result& result) {
  // The processor keeps pointers to the resolver and the handler, so they are declared before it
  // and destroyed after it.
  SheetResolver resolver(files, sheet.address);
  ThrowingHandler errors;
  xalanc::XalanTransformer processor(*xercesc::XMLPlatformUtils::fgMemoryManager);
  processor.setXMLEntityResolver(&resolver);
  processor.setErrorHandler(&errors);
  // Otherwise the processor would print its warnings to the standard error stream.
  processor.setWarningStream(nullptr);

  std::istringstream text(sheet.text);
  xalanc::XSLTInputSource source(&text);
  // Relative names in the sheet's includes are resolved against this address.
  if (!sheet.address.IsEmpty()) source.setSystemId(static_cast<char16_t const*>(sheet.address));
  xalanc::XalanCompiledStylesheet const* compiled = nullptr;  // owned by the processor
  // Compiling comes before the document is read, so a broken style sheet is reported first.
  if (processor.compileStylesheet(source, compiled) != 0) {
    throw Exception(kFailure, String("CompileStylesheet failed: ") + processor.getLastError());
  }

  std::unique_ptr<SourceTree> tree;
  // A result of its own separates the document's errors from what `result` holds already.
  // Exceptions are added to it too, so both kinds of failure get the same prefix below.
  Result refused;
  try {
    tree = std::make_unique<SourceTree>(document, refused);
  } catch (Exception const& exception) {
    refused.AddError(exception.GetCode(), exception.GetMessage());
  }
  if (!refused.Ok()) throw Exception(kFailure, "ParseSource failed: " + refused.GetMessage());
  result.Merge(refused);

  auto made = std::make_unique<MemoryStream>();
  if (processor.transform(tree->Get(), compiled, made.get(), Write) != 0) {
    throw Exception(kFailure, String("Transform failed: ") + processor.getLastError());
  }
  // The next step, or the caller, reads from the current position, which is at the end after
  // writing.
  made->Rewind();
  return made;
}

}  // namespace

std::unique_ptr<MemoryStream> ApplyStyleSheets(Configuration& option, Stream& document, Result& result) {
  Array<Configuration*> children;
  option.GetConfigurations(children);
  std::vector<Configuration*> steps(children.begin(), children.end());
  // This has to precede the check for emptiness, so that an option with nothing but a resolver
  // counts as invalid.
  std::erase_if(steps, [](Configuration* child) { return child->GetName() == "uri_resolver"; });
  if (steps.empty()) {
    result.AddError(kFailure, "Invalid XSLT configuration options");
    return nullptr;
  }
  // Must come before any object of the parser is made, as the global memory manager that they use
  // is set up here.
  if (!InitialisePlatform()) {
    result.AddError(kNoParser, "Unable to initialise parser.");
    return nullptr;
  }
  try {
    ParserFiles const files(&option);
    std::unique_ptr<MemoryStream> made;
    for (Configuration const* step : steps) {
      std::optional<StyleSheet> const sheet = ReadStyleSheet(*step, files, result);
      // The reason is in `result` already; the output of earlier steps is dropped.
      if (!sheet) return nullptr;
      // With two steps, the first reads `document` and the second the output of the first. That
      // output lives until Apply has returned, since the assignment replaces it only then.
      made = Apply(*sheet, made ? *made : document, files, result);
    }
    return made;
  } catch (Exception const& exception) {
    result.AddError(exception.GetCode(), exception.GetMessage());
  }
  return nullptr;
}

}  // namespace orvane_parser
