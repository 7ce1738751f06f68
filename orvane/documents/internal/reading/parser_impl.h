#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/documents/internal/reading/document_namespaces.h"
#include "orvane/documents/internal/reading/element_rules.h"
#include "orvane/documents/internal/reading/markup_text.h"
#include "orvane/documents/internal/reading/read_options.h"
#include "orvane/documents/internal/reference_data.h"
#include "orvane/documents/parser.h"
#include "orvane/model/internal/trees/ownership.h"
#include "orvane/model/internal/values/text_values.h"
#include "orvane/model/object.h"

namespace orvane_api {

class DocumentSchemas;

/// Builds the objects of a document from its tags and texts.
///
/// This code runs for every element of every document. `ElementRules` finds what an element means; everything
/// else that the code needs is a member here.
class ParserImpl : public Allocator {
 public:
  using Texts = Parser::Texts;

  ParserImpl() = default;
  ParserImpl(ParserImpl const&) = delete;
  ParserImpl& operator=(ParserImpl const&) = delete;

  /// Must be called before the first tag. Roots and references are appended to the lists when they are read.
  /// `schemas` may be null.
  void Begin(ReadOptions const& options, Array<Object*>& roots, ReferenceList& references,
             DocumentSchemas const* schemas);

  void StartElement(std::u16string_view name, Texts names, Texts values, Result& result);
  void Characters(std::u16string_view text);
  void EndElement(Result& result);
  /// Must be called after the last tag, even if an error ended the reading.
  void End();

  /// The last value of an attribute "id", which tells where in the document an error lies.
  std::u16string const& GetLastId() const { return lastId_; }
  /// How many errors only tell that a schema can't be read, or that the program has another version of it.
  /// For content that is lost because of that, there are further errors.
  int GetSchemaErrorCount() const { return schemaErrors_; }
  /// Whether values may have lost a part of their texts without an error, since the document's schema may
  /// give them another type.
  bool HasReducedValues() const { return hasReducedValues_; }

 private:
  /// An element whose end tag is still to come.
  struct OpenElement {
    Object* object;  // the parent's, if the element only holds a value
    ElementRule* rule;
    std::size_t textStart;
    std::uint32_t attributes;
  };
  using Text = TextOf<char16_t>;
  /// The joined texts of a content element that occurs more than once, until the parent's end tag.
  struct JoinedContent {
    Object* object;
    FieldDescriptor* field;
    Text text;
  };

  void DeclareNamespaces(Texts names, Texts values, Result& result);
  ElementRules::Element Identify(std::u16string_view name, Result& result);
  void StartRoot(ElementRules::Element const& element, Texts names, Texts values, Result& result);
  void StartObject(ElementRule& rule, Texts names, Texts values, Result& result);
  /// Returns false when the parent has no room for the object, and the options make that a warning.
  bool AttachObject(Object* object, ElementRule const& rule, Texts names, Texts values, Result& result);
  void Skip(std::u16string_view name, ErrorSeverity complaint, Result& result);
  void ReadSchema(Result& result);
  void ReadNamedSchema(Object* object, Result& result);
  void CountSchemaErrors(int first, Result const& result);

  void ReadAttributes(ClassData& object, ElementRule& rule, Texts names, Texts values, Result& result);
  void ReadValue(ClassData& object, FieldDescriptor* field, std::u16string_view text, Result& result);
  void NoteReducedValue(ClassData& object, FieldDescriptor* field, std::u16string_view text);
  void ReadId(ClassData& object, ElementRule const& rule, std::u16string_view text, Result& result);
  /// For an attribute whose name no field has.
  void ReadOtherAttribute(ClassData& object, ElementRule& rule, std::u16string_view name,
                          std::u16string_view text, Result& result);
  void ReadNewAttribute(ClassData& object, ElementRule& rule, std::u16string_view name,
                        std::u16string_view text, Result& result);
  bool HasRequiredAttributes(ClassData const& object, ElementRule const& rule) const;

  void ReadText(OpenElement const& element, std::u16string_view text, Result& result);
  void ReadContent(ClassData& object, ElementRule const& rule, std::u16string_view text, Result& result);
  void ReadContentElement(ClassData& object, FieldDescriptor* field, std::u16string_view text,
                          Result& result);
  Text& UseJoinedText(ClassData& object, FieldDescriptor* field);
  void ReadJoinedContents(Object* object, Result& result);

  ReadOptions options_{nullptr};
  Array<Object*>* roots_ = nullptr;
  int firstRoot_ = 0;  // of this load
  ReferenceList* references_ = nullptr;
  DocumentSchemas const* schemas_ = nullptr;
  int schemaErrors_ = 0;
  bool hasOtherSchema_ = false;  // the program's classes come from another version of a schema
  bool hasReducedValues_ = false;

  DocumentNamespaces namespaces_;
  ElementRules rules_;
  VectorOf<OpenElement> open_;                         // from the root inwards; empty outside of roots
  int skipped_ = 0;                                    // the depth within a skipped element
  ErrorSeverity belowSkipped_ = ErrorSeverity::Unset;  // of the messages about elements in the skipped one
  MarkupText schemaMarkup_;                            // a skipped element that is kept as a text
  Text text_;                                          // of the open elements, one behind the other
  VectorOf<JoinedContent> joinedContents_;             // of the innermost objects last

  IdTable* ids_ = nullptr;  // of the root
  std::u16string lastId_;
  RecentTexts recentTexts_;
  TextOptions textOptions_;
  VectorOf<Object*> withoutId_;                 // get an id once all ids of the document are known
  VectorOf<std::unique_ptr<Object>> replaced_;  // children that a later one has replaced
};

}  // namespace orvane_api
