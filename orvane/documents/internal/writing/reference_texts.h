#pragma once

#include "orvane/documents/internal/writing/save_plan.h"
#include "orvane/model/internal/encoding/value_text.h"

namespace orvane_api {

/// Makes the texts with which the documents of a save refer to others, so that a later load finds these.
class ReferenceTexts {
 public:
  /// In an excerpt, a reference keeps its own text if no text leads to its target.
  ReferenceTexts(SavePlan& plan, bool isExcerpt) : plan_(plan), isExcerpt_(isExcerpt) {}

  /// Sets where a target of another format lies, instead of the place in the reference's text.
  void SetPlace(ReferenceData const& reference, Pointer const& place) { places_[reference] = place; }

  /// Has the next calls of `Append` take references of this document.
  void Begin(SavePlan::Document const& document);
  /// Appends the text of a reference; returns false when none leads to its target.
  bool Append(ReferenceData const& reference, ExternalRep& value, TextBuffer& text);
  /// Gives the references in memory the texts that were written, in documents that were saved to their home.
  void Store();

 private:
  struct Renamed {
    SavePlan::Document const* document;
    ReferenceData reference;
  };
  /// The text by which the current document refers to another one.
  struct Name {
    Pointer pointer;
    TextBuffer text;  ///< The same with its escapes.
    bool tellsFormat = false;
  };

  bool AppendText(ReferenceData const& reference, ExternalRep& value, TextBuffer& text);
  void AppendPlace(ReferenceData const& reference, ExternalRep const& value, TextBuffer& text);
  void AppendWithFormat(ReferenceData const& reference, Pointer const& place, String const& locator,
                        TextBuffer& text);
  bool AppendTarget(ReferenceData const& reference, Object* target, TextBuffer& text);
  Name const& GetName(SavePlan::Document const& document);

  SavePlan& plan_;
  bool isExcerpt_;
  SavePlan::Document const* current_ = nullptr;
  MapOf<SavePlan::Document const*, Name> names_;
  MapOf<ReferenceData, Pointer> places_;
  VectorOf<Renamed> renamed_;
};

}  // namespace orvane_api
