#pragma once

#include <span>
#include <string_view>

#include "orvane/model/internal/trees/findings.h"
#include "orvane/validation/internal/loops.h"
#include "orvane/validation/internal/object_set.h"
#include "orvane/validation/internal/referrers.h"
#include "orvane/validation/internal/result_cache.h"

namespace orvane60::validation {

using Message = std::u16string_view;
struct Examination;

struct Rule {
  std::u16string_view name;  ///< the class that it applies to, "_" and a number
  void (*check)(Examination const&);
  // Parameters of the checks that several rules share.
  Message message = {};
  Step step = {};
  ReferringField back = ReferringField::kCount;
  short const* classValue = nullptr;
  Loops::Next next = nullptr;
  /// Whether the rule has anything to check in an object. Successive rules with the same function share a
  /// call.
  bool (*concerns)(Object*) = nullptr;

  std::u16string_view GetClassName() const { return name.substr(0, name.rfind(u'_')); }
};

/// One object under one rule.
struct Examination {
  Rule const& rule;
  Object* object;
  Referrers const& referrers;
  Loops* loops;  ///< by the rule's `next`, if it has one
  ResultCache& cache;
  orvane_api::Findings& findings;

  /// Calls `question` about an object, or returns the result of an earlier call.
  template <class Answer>
  Answer const& Ask(Answer (*question)(Examination const&, Object*), Object* about) const {
    return cache.Get(question, *this, about);
  }

  /// The message is made of all these texts.
  template <class... Texts>
  void Report(Texts const&... message) const {
    Tell(orvane_api::ErrorSeverity::Error, u"Error", message...);
  }
  template <class... Texts>
  void Warn(Texts const&... message) const {
    Tell(orvane_api::ErrorSeverity::Warning, u"Warning", message...);
  }
  /// The ids of all members that have one, with blanks between them, as far as a message has room.
  std::u16string JoinIds(ObjectSet const& objects) const;

 private:
  template <class... Texts>
  void Tell(orvane_api::ErrorSeverity severity, Message kind, Texts const&... message) const {
    String const id = object->GetId();
    Message const name = id.IsEmpty() ? u"(element has no id)" : id.View();
    findings.Add(severity, kind, u": failed Rule ", rule.name, u" on ", name, u": ", message...);
  }
};

/// All rules in the order in which they run.
std::span<Rule const> GetRules();

/// The objects that the instances of an assembly's view place.
ObjectSet GetInstancedObjects(Object* view);

/// Whether a user value has a type, a list or a reference. Nearly all have none, and then no rule can fail.
bool HasTypeOrList(Object* userValue);

// The checks that only one rule has.

void CheckDocumentChildren(Examination const&);
void CheckDocumentHeaders(Examination const&);
void CheckViewsOfInstance(Examination const&);
void CheckQuantityAndTransform(Examination const&);
void CheckGraphRoots(Examination const&);
void CheckParentOfPath(Examination const&);
void CheckRootOfPath(Examination const&);
void CheckThreadTargets(Examination const&);
void CheckThreadParents(Examination const&);
void CheckInstancedClass(Examination const&);
void CheckRevisionTexts(Examination const&);
void CheckDefaultView(Examination const&);
void CheckViewsOfRevision(Examination const&);
void CheckMasterOfView(Examination const&);
void CheckTransforms(Examination const&);

void CheckInstanceChain(Examination const&);
void CheckChildPaths(Examination const&);
void CheckViewRoots(Examination const&);
void CheckViewOrigin(Examination const&);
void CheckOccurrenceTree(Examination const&);

void CheckGeometrySets(Examination const&);
void CheckBoundValues(Examination const&);
void CheckDeterminations(Examination const&);
void CheckAssertedProperties(Examination const&);
void CheckUserList(Examination const&);
void CheckListOfType(Examination const&);
void CheckEnumeratedValue(Examination const&);
void CheckValueOfType(Examination const&);
void CheckReferenceOfType(Examination const&);

}  // namespace orvane60::validation
