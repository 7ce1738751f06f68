/*
 * Feeds a text in memory to the Xerces SAX parser and counts its start tags, without building a
 * document. The Xerces platform must be initialised before the call. Each call has its own parser
 * and handler, so several threads can count at once.
 */
#include "parser_alone.h"

#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/parsers/SAXParser.hpp>
#include <xercesc/sax/AttributeList.hpp>
#include <xercesc/sax/HandlerBase.hpp>

namespace {

struct Counter : xercesc::HandlerBase {
  void startElement(XMLCh const*, xercesc::AttributeList& attributes) override {
    ++elements;
    for (XMLSize_t i = 0; i < attributes.getLength(); ++i) units += attributes.getValue(i)[0];
  }
  void characters(XMLCh const*, XMLSize_t length) override { units += length; }

  std::size_t elements = 0, units = 0;
};

}  // namespace

std::size_t CountElements(std::string const& xml) {
  xercesc::MemBufInputSource const source(reinterpret_cast<XMLByte const*>(xml.data()), xml.size(),
                                          "document");
  Counter counter;
  xercesc::SAXParser parser;
  parser.setDocumentHandler(&counter);
  // HandlerBase throws on a fatal error, so a malformed text doesn't end in a low count.
  parser.setErrorHandler(&counter);
  parser.parse(source);
  return counter.elements;
}
