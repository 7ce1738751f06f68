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
/// This is the road that every element of every document takes. What an element means is looked up in
/// `ElementRules`; all else that the road needs stands in this state.
class ParserImpl : public Allocator {
 public:
  using Texts = Parser::Texts;

  ParserImpl() = default;
  ParserImpl(ParserImpl const&) = delete;
  ParserImpl& operator=(ParserImpl const&) = delete;

  /// Must come before the first tag. Roots and references are appended to the lists as they are met. The
  /// schemas may be null.
  void Begin(ReadOptions const& options, Array<Object*>& roots, ReferenceList& references,
             DocumentSchemas const* schemas);

  void StartElement(std::u16string_view name, Texts names, Texts values, Result& result);
  void Characters(std::u16string_view text);
  void EndElement(Result& result);
  /// Must come after the last tag, also when an error ended the reading.
  void End();

  /// The last value of an attribute "id", which tells where in the document an error lies.
  std::u16string const& GetLastId() const { return lastId_; }
  /// How many errors only say that a schema can't be read, or that the program has another version of it.
  /// What can't be kept then has its own.
  int GetSchemaErrorCount() const { return schemaErrors_; }
  /// Whether values were kept as less than their texts say, without a word, since such a schema may know more
  /// of them.
  bool HasReducedValues() const { return hasReducedValues_; }

 private:
  /// An element whose end tag is still to come.
  struct OpenElement {
    Object* object;  // for an element that only holds a value, the one around it
    ElementRule* rule;
    std::size_t textStart;
    std::uint32_t attributes;
  };
  using Text = TextOf<char16_t>;
  /// The value of a content element that came more than once, until the object around it ends.
  struct JoinedContent {
    Object* object;
    FieldDescriptor* field;
    Text text;
  };

  void DeclareNamespaces(Texts names, Texts values, Result& result);
  ElementRules::Element Identify(std::u16string_view name, Result& result);
  void StartRoot(ElementRules::Element const& element, Texts names, Texts values, Result& result);
  void StartObject(ElementRule& rule, Texts names, Texts values, Result& result);
  /// Answers false when the object's owner has no room for it, and the options let that pass.
  bool AttachObject(Object* object, ElementRule const& rule, Texts names, Texts values, Result& result);
  void Skip(std::u16string_view name, ErrorSeverity complaint, Result& result);
  void ReadSchema(Result& result);
  void ReadNamedSchema(Object* object, Result& result);
  void CountSchemaErrors(int first, Result const& result);

  void ReadAttributes(ClassData& object, ElementRule& rule, Texts names, Texts values, Result& result);
  void ReadValue(ClassData& object, FieldDescriptor* field, std::u16string_view text, Result& result);
  void CheckWhole(ClassData& object, FieldDescriptor* field, std::u16string_view text);
  void ReadId(ClassData& object, ElementRule const& rule, std::u16string_view text, Result& result);
  /// For a name that no field has.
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
  bool hasOtherSchema_ = false;  // the program has classes by another version of one
  bool hasReducedValues_ = false;

  DocumentNamespaces namespaces_;
  ElementRules rules_;
  VectorOf<OpenElement> open_;  // from the root inwards; empty outside of roots
  int skipped_ = 0;             // how deep the reading is in an element that is passed over
  ErrorSeverity belowSkipped_ = ErrorSeverity::Unset;  // what is said of the elements in that one
  MarkupText schema_;                                  // that is passed over, but kept
  Text text_;                                          // of the open elements, one behind the other
  VectorOf<JoinedContent> joinedContents_;             // of the innermost objects last

  IdTable* ids_ = nullptr;  // of the root
  std::u16string lastId_;
  RecentTexts recentTexts_;
  TextOptions textOptions_;
  VectorOf<Object*> withoutId_;                 // that get an id once all of the document's own are known
  VectorOf<std::unique_ptr<Object>> replaced_;  // that had to make room for another child
};

}  // namespace orvane_api
