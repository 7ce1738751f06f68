#pragma once

#include <string>
#include <vector>

#include "orvane/documents/internal/reading/document_namespaces.h"
#include "orvane/documents/parser.h"

namespace orvane_api {

/// Builds the text of an element from the tags and texts that the parser reports.
class MarkupText {
 public:
  using Texts = Parser::Texts;

  void StartElement(std::u16string_view name, Texts names, Texts values);
  void Characters(std::u16string_view text);
  void EndElement();
  bool IsOpen() const { return !open_.empty(); }
  bool IsEmpty() const { return text_.empty(); }

  /// Returns the text, and is empty then. The text declares the namespaces that it uses from the elements
  /// around it, so that it can stand anywhere.
  String Take(DocumentNamespaces const& namespaces);

 private:
  std::u16string text_;
  std::vector<std::u16string> open_;  // the names of the elements, the innermost last
  std::size_t endOfName_ = 0;         // of the outermost element, in `text_`
};

}  // namespace orvane_api
