/*
 * Checks a document in two traversals. The first resolves the references of each object and
 * records its referrers; the second runs the object's own check and then the rules that fit its
 * class. The record has to be complete before the second one starts, since a rule may need
 * referrers that come later in the document than the object it judges. Errors of objects and
 * findings of rules go to one `Result`, which the caller gets back.
 */
#include "orvane/validation/validate.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

#include "orvane/core/internal/codes.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/document_services.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/attached_plugins.h"
#include "orvane/model/object.h"
#include "orvane/schema60/main.h"
#include "orvane/validation/internal/rules.h"

namespace orvane60 {
namespace validation {
namespace {

using orvane_api::ClassDescriptor;
using orvane_api::Configuration;
using orvane_api::orvaneTraverseContinue;
using orvane_api::orvaneTraverseResult;
using orvane_api::Result;
using orvane_api::TraverseContext;

/// Resolves references, so that the traversal goes on into their documents and rules find the targets.
class Resolver {
 public:
  // Settings are made on a configuration of its own, so the caller's stays as it is. Without
  // options, the active configuration says whether to load and which resolver is attached.
  explicit Resolver(Configuration* options) : options_(orvane_api::CopyOptions(nullptr)) {
    if (!options) options = orvane_api::ConfigurationRef::GetActiveConfiguration();
    // Only the exact word "false" turns loading off.
    staysWithinFile_ = orvane_api::GetOption(options, "validation/resolve_external") == "false";
    if (staysWithinFile_) options_->Set("adapters/ORVANE/references", "off");
    // The caller's resolver also decides here which files may be opened.
    if (orvane_api::URIResolver* const own = orvane_api::FindAttachedResolver(options))
      orvane_api::AttachResolver(*options_, own);
  }

  void ResolveAll(Object* object) {
    // Loading documents can move the values, so each is looked up again.
    ObjectAccessGuard const store(object);
    for (std::size_t value = 0; value < store->GetValues().size(); ++value) {
      if (!store->GetValues()[value].HoldsURIs()) continue;
      for (std::size_t i = 0; i < store->GetValues()[value].GetURIs().size(); ++i)
        Resolve(object, store->GetValues()[value].GetField(), *store->GetValues()[value].GetURIs()[i]);
    }
  }

 private:
  void Resolve(Object* object, orvane_api::FieldDescriptor* field, ExternalRep& reference) {
    // References that are resolved already keep their targets.
    if (reference.IsResolved() || field->GetType() == orvane_api::kExternalField) return;
    Result ignored;  // `Object::Validate` reports it
    orvane_api::ResolveReference(reference, object, field, options_.get(), staysWithinFile_, ignored);
  }

  bool staysWithinFile_;
  std::unique_ptr<Configuration> options_;
};

/// The first traversal: resolves all references, and records who refers to whom.
class ReferenceWalk : public TraverseContext {
 public:
  ReferenceWalk(Configuration* options, Referrers& referrers) : resolver_(options), referrers_(referrers) {}

  orvaneTraverseResult Visit(Object* object) override {
    // Resolving comes before `Add`, so that the record can see the targets.
    resolver_.ResolveAll(object);
    referrers_.Add(object);
    return orvaneTraverseContinue;
  }

 private:
  Resolver resolver_;
  Referrers& referrers_;
};

/// The rules that aren't excluded, by the classes of objects.
class RuleChoice {
 public:
  // Without options nothing is excluded; the active configuration isn't asked here. Names must
  // match as whole words and in case. A "*" among the words leaves `rules_` empty, so that objects
  // get just their own check.
  explicit RuleChoice(Configuration const* options) {
    String excluded;
    orvane_api::Array<String> words;
    if (options && options->Get("validation/rule/exclude", excluded)) excluded.Split(" ", words);
    auto const isExcluded = [&](std::u16string_view name) {
      return std::ranges::any_of(words, [=](String const& word) { return word.View() == name; });
    };
    if (isExcluded(u"*")) return;
    for (Rule const& rule : GetRules()) {
      ClassDescriptor* const ruleClass = ClassDescriptor::FindByName(String(rule.GetClassName()));
      // A rule is left out when its class isn't found. Each chosen rule has one `Loops`, which it
      // keeps for the whole traversal.
      if (ruleClass && !isExcluded(rule.name))
        rules_.push_back({&rule, ruleClass->GetClass(), Loops(rule.next)});
    }
  }

  struct Chosen {
    Rule const* rule;
    short classValue;
    Loops loops;
  };

  // Builds the list for a class when its first object comes, and reuses it after that. The
  // `optional` tells a list that isn't built yet from one that is empty. Rules for base classes
  // are included, in the order of `GetRules`. The pointers lead into `rules_`, which must not
  // change after the constructor.
  std::vector<Chosen*> const& GetRulesFor(Object const* object) {
    auto const classValue = static_cast<std::size_t>(object->Is());
    if (classValue >= ofClasses_.size()) ofClasses_.resize(classValue + 1);
    auto& chosen = ofClasses_[classValue];
    if (!chosen) {
      chosen.emplace();
      for (Chosen& each : rules_) {
        if (IsKindOf(object, each.classValue)) chosen->push_back(&each);
      }
    }
    return *chosen;
  }

 private:
  std::vector<Chosen> rules_;
  std::vector<std::optional<std::vector<Chosen*>>> ofClasses_;
};

/// The second traversal: checks each object against its class and, if that found no error, against the rules.
class CheckingWalk : public TraverseContext {
 public:
  /// The room for long texts in all findings together: see `Findings`.
  static constexpr std::size_t kRoom = 10'000'000;

  CheckingWalk(Configuration* options, Referrers const& referrers, Result& result)
      : options_(options),
        referrers_(referrers),
        rules_(options),
        result_(result),
        findings_(result, kRoom) {}

  orvaneTraverseResult Visit(Object* object) override {
    Result const own = object->Validate(options_);
    result_.Merge(own);
    if (own.HasError()) return orvaneTraverseContinue;
    decltype(Rule::concerns) asked = nullptr;
    bool isConcerned = true;
    for (RuleChoice::Chosen* chosen : rules_.GetRulesFor(object)) {
      Rule const& rule = *chosen->rule;
      // Neighbouring rules with the same `concerns` share one answer. For f, f, null, f it is
      // asked for the first and the last; a rule without the function always concerns the object.
      if (rule.concerns != asked) {
        asked = rule.concerns;
        isConcerned = !asked || asked(object);
      }
      if (isConcerned) rule.check({rule, object, referrers_, &chosen->loops, cache_, findings_});
    }
    return orvaneTraverseContinue;
  }

 private:
  Configuration* options_;
  Referrers const& referrers_;
  RuleChoice rules_;
  ResultCache cache_;
  Result& result_;
  // Writes to the same result as `Merge` above, which keeps an object's own messages ahead of its
  // rule findings.
  orvane_api::Findings findings_;
};

}  // namespace
}  // namespace validation

orvane_api::Result Validate(orvane_api::Object* document, orvane_api::Configuration* options) {
  using namespace validation;
  // Refused before anything is resolved or loaded.
  if (!document || !IsKindOf(document, orvaneClassDocumentBase))
    return Result(orvane_api::kNotImplemented, "Only orvane_api::DocumentBase derived objects supported.");
  Referrers referrers;
  ReferenceWalk references(options, referrers);
  document->Traverse(&references);
  referrers.Complete();
  Result result;
  CheckingWalk checks(options, referrers, result);
  document->Traverse(&checks);
  return result;
}

}  // namespace orvane60
