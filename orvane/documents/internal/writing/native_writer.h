#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/documents/internal/writing/class_form.h"
#include "orvane/documents/internal/writing/text_stream.h"
#include "orvane/documents/internal/writing/tree_survey.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

/// Whether an element is written with its id, by which references find it. Not every class has ids, and some
/// fields hold elements that are written without.
bool IsWrittenWithId(ClassData& element);

/// Writes one tree of objects as a document.
class NativeWriter {
 public:
  /// Appends the text of a reference that doesn't lead to an element of the same document. Returns false when
  /// no text leads to its target.
  using AppendReference =
      std::function<bool(ReferenceData const& reference, ExternalRep& value, TextBuffer& text)>;

  /// Writes the head of the document. Without `appendReference`, references are written with their own text.
  NativeWriter(Stream* stream, WriteOptions const& options, AppendReference appendReference = {});
  NativeWriter(NativeWriter const&) = delete;
  NativeWriter& operator=(NativeWriter const&) = delete;

  /// Throws `Exception` 258 when the stream refuses the text.
  void Write(Object* root, TreeSurvey const& survey, Result& result);

 private:
  /// A field to be written, and the index of its value in the object.
  struct Entry {
    int field;
    int value;  // kNoValue if the field's default is written
  };
  static constexpr int kNoValue = -1;

  /// An element whose end tag is still to come.
  struct Level {
    std::optional<ObjectAccessGuard> object;
    ClassForm* form = nullptr;
    String const* unprefixed = nullptr;  // the default namespace within the element
    TagForm const* tag = nullptr;
    std::size_t firstContent = 0;  // of this element, in `contents_`
    std::size_t content = 0;       // the one that is being written
    std::uint32_t nextChild = 0;   // of that one
  };

  /// Null for an object without a class.
  ClassForm* GetForm(ClassData& store) {
    auto const value = static_cast<std::uint16_t>(store.GetClassValue());
    return value < forms_.size() && forms_[value] ? forms_[value].get() : MakeForm(store);
  }
  ClassForm* MakeForm(ClassData& store);

  /// The field is the one that holds the object; null for the root.
  void StartElement(Object* object, FieldDescriptor* field);
  /// Writes the beginning of a start tag. A name without a prefix is in the namespace `unprefixed`, which the
  /// tag declares unless `around`, the default namespace around the element, is the same. Returns the default
  /// namespace within the element.
  String const* WriteName(std::string_view opening, String const* unprefixed, String const* around);
  void EndElement();
  /// Writes the element's texts up to its next child, and returns that child; null when there is none left.
  Object* WriteUpToChild(Level& level);

  /// Fills `fields_` with all that an object has to write, in the order of its form.
  void CollectFields(ClassData& store, ClassForm& form);
  void WriteId(StoredId id);
  void WriteField(ClassData& store, FieldForm const& form, Entry entry);
  /// Valid until the next call, or change of the object.
  std::string_view GetText(ClassData& store ORVANE_LENT, FieldForm const& form, Entry entry);
  void AppendReferences(ClassData& store, FieldData const& value);
  template <class Append>
  void AppendItem(Append append);
  void AppendId(ClassData& owner, StoredId id);
  void AppendListedId(ClassData& owner, FieldData const& value, StoredId id);
  void AppendURI(ReferenceData const& reference, ExternalRep& value);

  TextStream text_;
  XmlOutput& output_;
  AppendReference appendReference_;
  WriteOptions options_;
  bool hasReference_ = false;
  bool hasLoss_ = false;               // a reference won't lead to its target
  bool hidesIds_ = false;              // some elements of the document are written without theirs
  IdTable const* lossyIds_ = nullptr;  // those of the document, if elements have given up some of them
  Result result_;

  Object* documentRoot_ = nullptr;
  TagForm rootTag_;
  WrittenNamespaces namespaces_;
  VectorOf<std::unique_ptr<ClassForm>> forms_;  // by class value
  VectorOf<Entry> fields_;                      // of the element that is being started
  VectorOf<Entry> contents_;                    // of all elements that are open
  DequeOf<Level> levels_;                       // of which `depth_` are open; the others are reused
  std::size_t depth_ = 0;
  TextBuffer value_;
};

}  // namespace orvane_api
