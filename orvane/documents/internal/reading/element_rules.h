#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "orvane/core/internal/text_hash.h"
#include "orvane/core/result.h"
#include "orvane/documents/internal/reading/document_namespaces.h"
#include "orvane/documents/internal/reading/element_bounds.h"
#include "orvane/model/internal/objects/class_data.h"

namespace orvane_api {

/// An element whose class stands in for another one can lie in the fields of that, but in place of no element
/// that the parent's schema declares itself. Null when there is no such field.
FieldDescriptor* FindFieldByEquivalence(ClassDescriptorImpl& parentClass, ClassDescriptorImpl& elementClass);

/// What the reader does with the elements of one name below objects of one class.
struct ElementRule {
  enum Action : std::uint8_t {
    kMakeObject,  // of the class, a child in the field
    kMakeBound,   // the same, in the form of older documents
    kKeepText,    // for a field of the object around it
    kKeepBound,   // numbers of the bound around it
    kKeepSchema,  // with all that is in the element, as a text for the object around it
    kSkip,        // with all that is in the element
  };
  struct Attribute {
    std::u16string name;
    FieldDescriptor* field;
  };

  /// The field for an attribute; null when the class has none. Elements of one kind mostly have the same
  /// attributes in the same order, so this looks first what came in the same place last time.
  FieldDescriptor* FindAttribute(std::size_t place, std::u16string_view name) {
    bool isKnown = place < attributes.size() && EqualText(attributes[place].name, name);
    return isKnown ? attributes[place].field : FindOtherAttribute(place, name);
  }

  Action action = kSkip;
  ErrorSeverity complaint = ErrorSeverity::Unset;  // about an element that is skipped
  ElementName elementName = ElementName::kUnset;
  bool mayHaveId = false;
  bool namesSchema = false;       // an attribute of the object does
  bool hasOtherDefaults = false;  // what a save leaves out may mean something else by a document's schema
  std::uint16_t childFields = 0;  // how many fields for children the last such object needed
  ClassDescriptorImpl* objectClass = nullptr;
  FieldDescriptor* field = nullptr;    // of the object around it
  FieldDescriptor* content = nullptr;  // that takes the element's text
  std::vector<FieldDescriptor*> required;
  std::vector<Attribute> attributes;     // of the last such element
  BoundForm const* bound = nullptr;      // for kMakeBound
  BoundPart const* boundPart = nullptr;  // for kKeepBound

 private:
  FieldDescriptor* FindOtherAttribute(std::size_t place, std::u16string_view name);
};

/// Finds the rule for each element. Most elements of a document follow a few rules, so each rule is made once
/// and then found by one hash, until a class changes.
class ElementRules {
 public:
  struct Element {
    std::u16string_view name;  // without its prefix
    DocumentNamespace* space;  // null when nothing declares the prefix
    std::u16string_view qualifiedName;
  };

  /// Elements without a class are passed over, or else get classes made at run time.
  void SkipUnknown(bool skips) { skipsUnknown_ = skips; }
  /// The document has elements without a namespace: they belong to classes that have none either.
  void AdmitBareNames();

  /// The rule for the first element of a document. It skips what can't be one.
  ElementRule& FindForRoot(Element const& element);
  /// The rule for an element below an object of the class that another rule tells. Throws `Exception` when
  /// the classes contradict the document. Both answers stay valid as long as this instance.
  ElementRule& Find(ElementRule const& parentRule, Object* parent, Element const& element);

 private:
  struct Key {
    ClassDescriptorImpl* parentClass;
    DocumentNamespace const* space;
    std::u16string_view name;
    bool operator==(Key const& other) const {
      return parentClass == other.parentClass && space == other.space && EqualText(name, other.name);
    }
  };
  struct Hash {
    std::size_t operator()(Key const& key) const;
  };

  struct KnownRule {
    Key key;
    ElementRule* rule;
    KnownRule* next;  // that was asked for after this one the last time
  };

  void Forget();
  KnownRule& Look(Key const& key, Object* parent, Element const& element);

  /// A delta holds changes, and so elements of any kind.
  bool SkipsUnknown() const { return skipsUnknown_ && !isDelta_; }
  ElementRule Make(ClassDescriptorImpl& parentClass, Object* parent, Element const& element);
  ElementRule MakeForField(FieldDescriptor* field, ClassDescriptorImpl* objectClass, Element const& element);
  /// The class is null when the element has none.
  ElementRule MakeForRunTimeParent(ClassDescriptorImpl& parentClass, ClassDescriptorImpl* objectClass,
                                   Element const& element);
  ElementRule MakeForAnyField(FieldDescriptor* field, ClassDescriptorImpl* objectClass,
                              Element const& element);
  ElementRule MakeForUnknown(ClassDescriptorImpl& parentClass, ClassDescriptorImpl* objectClass,
                             Element const& element);

  /// Whether the element has no namespace but the format's, which every document has without a word.
  bool IsBare(Element const& element) const;
  FieldDescriptor* FindFieldByName(ClassDescriptorImpl& parentClass, Element const& element) const;
  /// The class that a field's children have.
  ClassDescriptorImpl* UseFieldClass(FieldDescriptor* field, Element const& element);
  /// The registered class of an element; null when there is none. One without a namespace is looked for by
  /// the further bits of `ClassRegistry::Search`.
  ClassDescriptorImpl* FindClass(Element const& element, unsigned searchOfBare) const;
  /// A new class for an element that has none; null when the document has got as many as it may.
  ClassDescriptorImpl* MakeClass(Element const& element, ClassDescriptorImpl* model = nullptr);

  bool skipsUnknown_ = true;
  bool admitsBareNames_ = false;
  bool isDelta_ = false;
  std::optional<int> freeClasses_;  // that the document may still have, once it has asked for one
  std::uint64_t changes_ = 0;       // of the classes, when the rules were made
  std::unordered_map<Key, KnownRule, Hash> rules_;
  KnownRule* last_ = nullptr;
  std::deque<ElementRule> all_;  // also those that no longer hold: elements that are open follow them
  std::deque<std::u16string> names_;
};

}  // namespace orvane_api
