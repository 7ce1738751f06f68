#include "orvane/documents/internal/reading/limited_parser.h"

#include <algorithm>
#include <xercesc/framework/XMLElementDecl.hpp>
#include <xercesc/internal/XMLScanner.hpp>
#include <xercesc/util/XMLResourceIdentifier.hpp>
#include <xercesc/util/XMLUni.hpp>
#include <xercesc/validators/DTD/DTDEntityDecl.hpp>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/documents/internal/reading/stream_source.h"

namespace orvane_parser {
namespace {

using orvane_api::ErrorSeverity;
using orvane_api::Exception;
using orvane_api::kDocumentFailure;
using orvane_api::String;

/// The most text, in UTF-16 units, that entities may add to each block of a document.
constexpr XMLSize_t kMostExpandedText = 2'000'000;
constexpr XMLSize_t kShortEntity = 50;  // shorter ones count as if they had this length

}  // namespace

LimitedParser::LimitedParser(orvane_api::Result& result) : result_(result) {
  // Without these handlers the parser reports nothing. With them, it calls the overridden functions below.
  setDocumentHandler(&emptyHandler_);
  setDTDHandler(&emptyHandler_);
  setEntityResolver(&emptyHandler_);
  setErrorHandler(&emptyHandler_);
  setValidationScheme(Val_Never);
  setLoadExternalDTD(false);
}

void LimitedParser::Validate(orvane_api::Configuration* options) {
  schemas_.emplace(options);
  setValidationScheme(Val_Always);
  setDoNamespaces(true);
  setDoSchema(true);
}

void LimitedParser::Read(StreamSource& source) {
  if (getValidationScheme() == Val_Never && !source.MayHaveDocumentType()) {
    useScanner(xercesc::XMLUni::fgWFXMLScanner);  // faster, but knows no document types
  }
  source.OnRead([this] { AllowExpansion(); });
  parse(source);
}

void LimitedParser::error(unsigned, XMLCh const*, xercesc::XMLErrorReporter::ErrTypes type, XMLCh const* text,
                          XMLCh const*, XMLCh const*, XMLFileLoc line, XMLFileLoc column) {
  if (type == xercesc::XMLErrorReporter::ErrType_Warning) return;
  std::string const place = " (line " + std::to_string(line) + ", column " + std::to_string(column) + ")";
  throw Exception(kDocumentFailure, "XML Parser error: " + String(text) + place.c_str());
}

void LimitedParser::doctypeDecl(xercesc::DTDElementDecl const&, XMLCh const*, XMLCh const* place, bool,
                                bool isExternal) {
  if (!isExternal) return;
  result_.AddError(kDocumentFailure, ErrorSeverity::Warning,
                   "External DTD is not read: \"" + String(place) + "\".");
  // `Val_Always` would read the DTD all the same. `Val_Auto` validates once the parser has met a schema.
  if (getDoSchema()) GetScanner().setValidationScheme(xercesc::XMLScanner::Val_Auto);
}

xercesc::InputSource* LimitedParser::resolveEntity(xercesc::XMLResourceIdentifier* resource) {
  XMLCh const* const name = resource->getSystemId();
  if (resource->getResourceIdentifierType() == xercesc::XMLResourceIdentifier::ExternalEntity)
    throw Exception(kDocumentFailure, "External entity refused: \"" + String(name) + "\".");
  // The document has no URL, so the names of files in it are relative to the working folder.
  String const base = resource->getBaseURI();
  auto schema =
      schemas_ ? schemas_->OpenNamed(name, base.IsEmpty() ? GetAddress("document") : base) : nullptr;
  return schema ? schema.release() : MakeMissingSource(name).release();
}

/// Parameter entities are made empty, since the parser can't limit references to them. Only definitions of
/// document types need them.
void LimitedParser::entityDecl(xercesc::DTDEntityDecl const& entity, bool isParameter, bool) {
  if (isParameter) {
    const_cast<xercesc::DTDEntityDecl&>(entity).setValue(u"");
    result_.AddError(kDocumentFailure, "Parameter entity refused: \"" + String(entity.getName()) + "\".");
    return;
  }
  longestEntity_ = std::max({kShortEntity, longestEntity_, entity.getValueLen()});
  AllowExpansion();
}

void LimitedParser::attDef(xercesc::DTDElementDecl const&, xercesc::DTDAttDef const&, bool) {
  hasDefaults_ = true;
}

/// To be called for each block that is read. The parser limits the number of references, including "&amp;"
/// and the like. Each reference adds at most the longest text that was declared.
void LimitedParser::AllowExpansion() {
  defaultTextLength_ = 0;
  if (longestEntity_ == 0) return;
  limit_.setEntityExpansionLimit(kMostExpandedText / longestEntity_);
  GetScanner().setSecurityManager(&limit_);  // counts from 0 again
}

/// Default attributes from the document type can add as much text as entities, so they are limited, too.
void LimitedParser::CheckDefaults(xercesc::RefVectorOf<xercesc::XMLAttr> const& attributes, XMLSize_t count) {
  if (!hasDefaults_) return;
  for (XMLSize_t i = 0; i < count; ++i) {
    xercesc::XMLAttr const* const attribute = attributes.elementAt(i);
    if (attribute->getSpecified()) continue;
    defaultTextLength_ +=
        std::max<XMLSize_t>(kShortEntity, xercesc::XMLString::stringLen(attribute->getValue()));
    if (defaultTextLength_ > kMostExpandedText)
      throw Exception(kDocumentFailure, "XML Parser error: too many attributes by default");
  }
}

std::u16string_view LimitedParser::GetName(xercesc::XMLElementDecl const& element, XMLCh const* prefix) {
  if (!getDoNamespaces()) return element.getFullName();
  if (!prefix || !*prefix) return element.getBaseName();
  name_.assign(prefix).append(u":").append(element.getBaseName());
  return name_;
}

}  // namespace orvane_parser
