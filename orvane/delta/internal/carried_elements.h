#pragma once

#include <functional>
#include <memory>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/delta/internal/loose_elements.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/object.h"

/// The elements that operations carry: they lie in the delta until they are attached to an owner in the
/// target. A delta tells their classes only by the element names. So an element that isn't named after its
/// class, like the "Item" of a list, is a generic one with texts for attributes until then.
namespace orvane_api {

/// Returns a copy without children, whose references are texts. Null when the element can't be copied.
std::unique_ptr<Object> CopyAlone(Object const* element, Result& result);
/// Appends such a copy to an operation, or to the copy of the element's owner there. Null when a delta can't
/// hold the element.
Object* AppendCopy(Object* element, FieldDescriptor* field, Object* owner, Object* delta, Result& result);

/// Where an element lies, and its name there.
struct Place {
  explicit Place(Object* element);
  /// Attaches an element that has no owner. Its id stays as it is.
  Result Take(Object* element) const;

  Object* owner;
  FieldDescriptor* field;
  ElementName name;
};

/// Puts elements without an owner into their places in a document.
class ElementPlacer {
 public:
  /// Returns the text that a reference field has in the document.
  using TranslateReferences = std::function<String(FieldDescriptor const& field, String const& text)>;
  ElementPlacer(LooseElements& loose, TranslateReferences translate)
      : loose_(loose), translate_(std::move(translate)) {}

  /// Attaches a new element to `owner`, in the field that `name` selects. Returns the attached element, which
  /// may be a rebuilt one. Null when the owner refuses it.
  Object* Place(Object* element, String const& name, Object* owner, Result& result);
  /// The same for a moved element, which is never rebuilt.
  bool Move(Object* element, String const& name, Object* owner, Result& result);
  /// The element that was rebuilt from this one; the element itself if none was.
  Object* GetPlaced(Object* element) const;

 private:
  /// An element to place, in the field that its name selects.
  struct Task {
    Object* element;
    String name;
    Object* owner;
  };
  /// The place that was chosen for an element, or for the one that was rebuilt from it.
  struct Placement {
    Object* element;
    Object* owner;
    FieldDescriptor* field;  // null for the first field that takes the element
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
