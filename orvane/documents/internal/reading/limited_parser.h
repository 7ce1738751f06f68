#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <xercesc/parsers/SAXParser.hpp>
#include <xercesc/sax/HandlerBase.hpp>
#include <xercesc/util/SecurityManager.hpp>

#include "orvane/core/result.h"
#include "orvane/documents/internal/reading/parser_files.h"

namespace orvane_parser {

class StreamSource;

/// Reads untrusted documents: it opens nothing outside of the stream, except schemas if it is told to
/// validate. An external entity ends the reading, an external DTD is skipped with a warning, and entities can
/// expand only to a limited length.
class LimitedParser : public xercesc::SAXParser {
 public:
  /// `result` takes the errors that don't end the reading.
  explicit LimitedParser(orvane_api::Result& result);

  /// Has the document validated against the schemas that it names. The resolver of the options opens them.
  void Validate(orvane_api::Configuration* options);
  /// Throws `Exception` 4 for a document that isn't well-formed or valid.
  void Read(StreamSource& source);

 protected:
  /// To be called for the attributes of each element.
  void CheckDefaults(xercesc::RefVectorOf<xercesc::XMLAttr> const& attributes, XMLSize_t count);
  /// The name as the document writes it, with a 0 behind it. When the parser processes namespaces, it has
  /// only the name's parts.
  std::u16string_view GetName(xercesc::XMLElementDecl const& element, XMLCh const* prefix);

 private:
  void error(unsigned code, XMLCh const* domain, xercesc::XMLErrorReporter::ErrTypes type, XMLCh const* text,
             XMLCh const* systemId, XMLCh const* publicId, XMLFileLoc line, XMLFileLoc column) override;
  void doctypeDecl(xercesc::DTDElementDecl const& element, XMLCh const* publicId, XMLCh const* place,
                   bool hasInternal, bool isExternal) override;
  xercesc::InputSource* resolveEntity(xercesc::XMLResourceIdentifier* resource) override;
  void entityDecl(xercesc::DTDEntityDecl const& entity, bool isParameter, bool isIgnored) override;
  void attDef(xercesc::DTDElementDecl const& element, xercesc::DTDAttDef const& attribute,
              bool isIgnored) override;

  void AllowExpansion();
  /// Accepts other settings during a parse, unlike the parser.
  xercesc::XMLScanner& GetScanner() { return const_cast<xercesc::XMLScanner&>(getScanner()); }

  orvane_api::Result& result_;
  std::optional<ParserFiles> schemas_;
  std::u16string name_;
  XMLSize_t longestEntity_ = 0;  // none was declared
  bool hasDefaults_ = false;
  XMLSize_t defaultTextLength_ = 0;  // of default attributes in the block that is being read
  xercesc::SecurityManager limit_;
  xercesc::HandlerBase emptyHandler_;
};

}  // namespace orvane_parser
