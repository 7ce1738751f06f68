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

/// Finds a field of the parent by its class: one that `elementClass` names as its equivalence class, directly
/// or through others, and can therefore replace. Passes over fields whose schema declares the elements
/// itself: these can't be replaced. Null when there is none.
FieldDescriptor* FindFieldByEquivalence(ClassDescriptorImpl& parentClass, ClassDescriptorImpl& elementClass);

/// What the reader does with the elements of one name below objects of one class.
struct ElementRule {
  enum Action : std::uint8_t {
    kMakeObject,  // make an object of `objectClass`, as a child in `field`
    kMakeBound,   // the same for a bound in the form of older documents
    kKeepText,    // store the text in a field of the parent
    kKeepBound,   // store the numbers in the parent, which is a bound
    kKeepSchema,  // store the element, with all that is in it, as a text in the parent
    kSkip,        // skip the element, with all that is in it
  };
  struct Attribute {
    std::u16string name;
    FieldDescriptor* field;
  };

  /// The field for an attribute; null when the class has none. Elements of one kind mostly have the same
  /// attributes in the same order, so this first tries the one that had this place in the last such element.
  FieldDescriptor* FindAttribute(std::size_t place, std::u16string_view name) {
    bool isKnown = place < attributes.size() && EqualText(attributes[place].name, name);
    return isKnown ? attributes[place].field : FindOtherAttribute(place, name);
  }

  Action action = kSkip;
  ErrorSeverity complaint = ErrorSeverity::Unset;  // about an element that is skipped
  ElementName elementName = ElementName::kUnset;
  bool mayHaveId = false;
  bool namesSchema = false;       // an attribute of the object names a schema
  std::uint16_t childFields = 0;  // how many fields for children the last such object needed
  ClassDescriptorImpl* objectClass = nullptr;
  FieldDescriptor* field = nullptr;    // of the parent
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

  /// Whether elements without a class are skipped, or get classes made at run time.
  void SkipUnknown(bool skips) { skipsUnknown_ = skips; }
  /// To be called for a document whose elements have no namespace: they may belong to classes without one.
  void AdmitBareNames();

  /// The rule for the root element of a document: `kSkip` if it can't be one.
  ElementRule& FindForRoot(Element const& element);
  /// The rule for an element below `parent`, which has the rule `parentRule`. Throws `Exception` when the
  /// classes contradict the document. Both functions return a rule that lives as long as this instance.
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
    KnownRule* next;  // the rule that followed this one the last time
  };

  void Forget();
  KnownRule& Look(Key const& key, Object* parent, Element const& element);

  /// A delta may have elements of any kind, so none of them is skipped.
  bool SkipsUnknown() const { return skipsUnknown_ && !isDelta_; }
  ElementRule Make(ClassDescriptorImpl& parentClass, Object* parent, Element const& element);
  ElementRule MakeForField(FieldDescriptor* field, ClassDescriptorImpl* objectClass, Element const& element);
  /// `objectClass` is null when the element has no class.
  ElementRule MakeForRunTimeParent(ClassDescriptorImpl& parentClass, ClassDescriptorImpl* objectClass,
                                   Element const& element);
  ElementRule MakeForAnyField(FieldDescriptor* field, ClassDescriptorImpl* objectClass,
                              Element const& element);
  ElementRule MakeForUnknown(ClassDescriptorImpl& parentClass, ClassDescriptorImpl* objectClass,
                             Element const& element);

  /// Whether the element has no namespace, or only the format's, which every document has by default.
  bool IsBare(Element const& element) const;
  FieldDescriptor* FindFieldByName(ClassDescriptorImpl& parentClass, Element const& element) const;
  /// The class of a field's children. A field made at run time may get one now.
  ClassDescriptorImpl* UseFieldClass(FieldDescriptor* field, Element const& element);
  /// The registered class of an element; null when there is none. `searchOfBare` has further bits of
  /// `ClassRegistry::Search` for an element without a namespace.
  ClassDescriptorImpl* FindClass(Element const& element, unsigned searchOfBare) const;
  /// A new class for an element that has none; null when the document has reached its limit.
  ClassDescriptorImpl* MakeClass(Element const& element, ClassDescriptorImpl* model = nullptr);

  bool skipsUnknown_ = true;
  bool admitsBareNames_ = false;
  bool isDelta_ = false;
  std::optional<int> freeClasses_;  // how many new classes the document may still get; set by the first one
  std::uint64_t changes_ = 0;       // `ClassValues::changes` when the rules were made
  std::unordered_map<Key, KnownRule, Hash> rules_;
  KnownRule* last_ = nullptr;
  std::deque<ElementRule> all_;  // also outdated ones, which open elements still use
  std::deque<std::u16string> names_;
};

}  // namespace orvane_api
