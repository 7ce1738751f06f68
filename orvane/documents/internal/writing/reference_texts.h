#pragma once

#include "orvane/documents/internal/writing/save_plan.h"
#include "orvane/model/internal/encoding/value_text.h"

namespace orvane_api {

/// Names the targets of references in the documents that a save writes, so that a later load finds them.
class ReferenceTexts {
 public:
  /// In an excerpt, which stands by itself, a reference that leads nowhere keeps its text.
  ReferenceTexts(SavePlan& plan, bool isExcerpt) : plan_(plan), isExcerpt_(isExcerpt) {}

  /// Where data of another format lies, whatever the reference to it said before.
  void SetPlace(ReferenceData const& reference, Pointer const& place) { places_[reference] = place; }

  /// The references that follow are those of this document.
  void Begin(SavePlan::Document const& document);
  /// Appends the text of a reference; answers false when none leads to its target.
  bool Append(ReferenceData const& reference, ExternalRep& value, TextBuffer& text);
  /// Has the references say what was written for them, where their documents belong.
  void Store();

 private:
  struct Renamed {
    SavePlan::Document const* document;
    ReferenceData reference;
  };
  /// What a document is called, as seen from the current one.
  struct Name {
    Pointer pointer;
    TextBuffer text;  ///< The same as documents hold it.
    bool tellsFormat = false;
  };

  bool AppendText(ReferenceData const& reference, ExternalRep& value, TextBuffer& text);
  void AppendPlace(ReferenceData const& reference, ExternalRep const& value, TextBuffer& text);
  void AppendForeign(ReferenceData const& reference, Pointer const& place, String const& locator,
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
