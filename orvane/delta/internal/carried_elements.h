#pragma once

#include <functional>
#include <memory>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/delta/internal/loose_elements.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/object.h"

/// What operations carry: elements that stand in a delta until they come below an owner in the target.
/// Nothing but its name tells what such an element is, so one that isn't named after its class, like the
/// "Item" of a list, is a general one with texts for attributes until then.
namespace orvane_api {

/// A copy without children, whose references are texts. Null when there can be none.
std::unique_ptr<Object> CopyAlone(Object const* element, Result& result);
/// Appends such a copy to an operation, or to the copy of the element's owner there. Null when a delta can't
/// hold the element.
Object* AppendCopy(Object* element, FieldDescriptor* field, Object* owner, Object* delta, Result& result);

/// Where an element lies, and how it is called there.
struct Place {
  explicit Place(Object* element);
  /// Attaches an element without an owner as it is.
  Result Take(Object* element) const;

  Object* owner;
  FieldDescriptor* field;
  ElementName name;
};

/// Puts elements without an owner into their places in a document.
class ElementPlacer {
 public:
  /// Gives the text that a field of references has in the document.
  using TranslateReferences = std::function<String(FieldDescriptor const& field, String const& text)>;
  ElementPlacer(LooseElements& loose, TranslateReferences translate)
      : loose_(loose), translate_(std::move(translate)) {}

  /// Attaches a new element below the owner, in the field that its element name means, and answers what
  /// stands there then. Null when the owner refuses it.
  Object* Place(Object* element, String const& name, Object* owner, Result& result);
  /// The same for an element that stays what it is.
  bool Move(Object* element, String const& name, Object* owner, Result& result);
  /// The element that took the place of one that had to be made anew; any other itself.
  Object* GetPlaced(Object* element) const;

 private:
  /// An element of which only the name tells where it goes.
  struct Task {
    Object* element;
    String name;
    Object* owner;
  };
  /// Where it goes, or what was made of it.
  struct Placement {
    Object* element;
    Object* owner;
    FieldDescriptor* field;  // null for the first that takes the element
  };

  static FieldDescriptor* ChooseField(Object* element, String const& name, Object* owner);
  Placement Choose(Task const& task, Result& result);
  Object* Rebuild(Object* element, ClassDescriptorImpl& elementClass, Result& result);
  bool Attach(Placement const& placement, Result& result);

  LooseElements& loose_;
  TranslateReferences translate_;
  HashMapOf<Object*, Object*> rebuilt_;
};

}  // namespace orvane_api
