#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "orvane/structure/internal/kinds.h"
#include "orvane/structure/internal/steps.h"
#include "orvane/structure/query.h"

namespace orvane_api {
namespace {

/// Calls the function for each instance that a revision view lists, until it answers false. An entry that
/// leads nowhere ends the search as well.
template <class Use>
void ForEachListed(Object* document, Use use) {
  Targets listed;
  Search(document, [&](Object* view) {
    if (!IsKindOf(view, u"StructureRevisionView")) return true;
    if (ResolveTargets(view, u"instanceRefs", listed).HasError()) return false;
    return std::ranges::all_of(listed,
                               [&](Target const& entry) { return entry.object && use(view, entry.object); });
  });
}

/// Tells which revision view lists an instance first; null when none does.
class ListingViews {
 public:
  virtual ~ListingViews() = default;
  virtual Object* Find(Object* document, Object const* instance) {
    Object* found = nullptr;
    ForEachListed(document, [&](Object* view, Object const* listed) {
      if (listed == instance) found = view;
      return !found;
    });
    return found;
  }
};

/// The same for many instances, with one search of each document.
class KnownListingViews : public ListingViews {
 public:
  Object* Find(Object* document, Object const* instance) override {
    auto const [place, isNew] = views_.try_emplace(document);
    auto& views = place->second;
    if (isNew) {
      ForEachListed(document, [&](Object* view, Object const* listed) {
        views.try_emplace(listed, view);
        return true;
      });
    }
    auto const found = views.find(instance);
    return found == views.end() ? nullptr : found->second;
  }

 private:
  std::unordered_map<Object const*, std::unordered_map<Object const*, Object*>> views_;
};

/// Follows the references of an object up to its context structure. Documents may chain any number of
/// objects, so nothing here calls itself.
class ContextSearch {
 public:
  ContextSearch(Steps& steps, ListingViews& listings, Object*& structure)
      : steps_(steps), listings_(listings), structure_(structure) {}

  void Run(Object* object) {
    while (object) {
      object = Follow(object);
      while (!object && !views_.empty()) object = CompareRoot();
    }
  }

 private:
  /// A configuration view whose roots are being looked at.
  struct View {
    Object const* object;
    Targets roots;
    std::size_t next;
    std::size_t pathLength;  // of the objects up to this view
    Object* common;
  };

  /// The object to go on with; null once there is an answer, or a view whose roots come next.
  Object* Follow(Object* object) {
    Enter(object);
    if (IsKindOf(object, u"ConfigurationView")) return FollowView(object);
    if (IsKindOf(object, u"Occurrence")) return FollowOccurrence(object);
    if (!IsKindOf(object, u"Instance")) steps_.Fail("object", 19);
    FindContextOfInstance(object);
    return nullptr;
  }

  Object* FollowView(Object* view) {
    if (auto const known = answers_.find(view); known != answers_.end()) {
      Answer(known->second);
      return nullptr;
    }
    if (Object* const primary = steps_.Resolve(view, u"primaryOccurrenceRef").object) return primary;
    Targets roots = steps_.ResolveAll(view, u"rootRefs");
    Answer(nullptr);
    views_.push_back({view, std::move(roots), 0, path_.size(), nullptr});
    return nullptr;
  }

  Object* FollowOccurrence(Object* occurrence) {
    Targets const instances = steps_.ResolveAll(occurrence, u"instanceRefs");
    if (instances.empty()) {
      FindContextOfOccurrence(occurrence);
      return nullptr;
    }
    if (instances.size() == 1) {
      if (Object* const parent = steps_.Resolve(occurrence, u"parentRef").object) return GetTop(parent);
    }
    steps_.Require(instances[0].object,
                   "Could not get Instance via the instanceRefs attribute of the Occurrence.");
    return instances[0].object;
  }

  Object* GetTop(Object* occurrence) {
    while (Object* const parent = steps_.Resolve(occurrence, u"parentRef").object) {
      Enter(occurrence);
      occurrence = parent;
    }
    return occurrence;
  }

  void FindContextOfOccurrence(Object* occurrence) {
    if (Object* const part = steps_.Resolve(occurrence, u"partRef").object) return Answer(part);
    Object* const instanced = steps_.Resolve(occurrence, u"instancedRef").object;
    Answer(instanced);
    steps_.Require(IsKindOf(instanced, u"StructureRevisionView"),
                   "Could not get StructureRevisionView via the instancedRef attribute of the Occurrence.");
  }

  void FindContextOfInstance(Object* instance) {
    Object* const document = instance->GetDocument();
    if (Object* const view = document ? listings_.Find(document, instance) : nullptr) {
      steps_.Forget();
      return Answer(view);
    }
    Answer(steps_.ResolvePlaced(instance));
    steps_.Require(answer_,
                   "Could not get StructureRevisionView via the instancedRef attribute of the Instance.");
  }

  void Answer(Object* found) {
    answer_ = found;
    if (views_.empty()) structure_ = found;
  }

  /// Takes the answer for the root that was looked at, and answers the next one. Null when the view has no
  /// more: then what they share is the answer.
  Object* CompareRoot() {
    View& view = views_.back();
    if (view.next > 0) {
      if (!view.common) view.common = answer_;
      if (views_.size() == 1) structure_ = view.common;
      steps_.Require(view.common == answer_,
                     "Occurrences referenced via the rootRefs attribute of the ConfigurationView have "
                     "inconsistent context.");
      ReturnTo(view);
    }
    if (view.next < view.roots.size()) {
      Object* const root = view.roots[view.next++].object;
      steps_.Require(root, "Could not get Occurrence under the ConfigurationView.");
      return root;
    }
    answer_ = answers_[view.object] = view.common;
    views_.pop_back();
    return nullptr;
  }

  void Enter(Object* object) {
    steps_.Require(isOnPath_.insert(object).second, "The references form a loop.");
    path_.push_back(object);
  }
  void ReturnTo(View const& view) {
    for (; path_.size() > view.pathLength; path_.pop_back()) isOnPath_.erase(path_.back());
  }

  Steps& steps_;
  ListingViews& listings_;
  Object*& structure_;
  Object* answer_ = nullptr;
  std::vector<View> views_;
  std::unordered_map<Object const*, Object*> answers_;  // for views, which others may name again and again
  std::vector<Object*> path_;
  std::unordered_set<Object const*> isOnPath_;
};

}  // namespace

Result GetContextStructure(Object* object, Object*& structure, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"object", object != nullptr}});
    ListingViews listings;
    ContextSearch(steps, listings, structure).Run(object);
  });
}

Result GetStructureViews(Object* structureRevisionView, Array<Object*>& views, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments(
        {{"structureRevisionView", IsKindOf(structureRevisionView, u"StructureRevisionView")}});
    Kind const* const kind = FindKindOfView(structureRevisionView);
    if (!kind || kind->configurationView.empty()) {
      steps.Fail("Occurrences of a " + structureRevisionView->GetClassName() +
                 " cannot exist under a ConfigurationView.");
    }
    Object* const document = steps.GetDocument(structureRevisionView);
    KnownListingViews listings;
    for (Object* const view : steps.SelectBelow(document, String(kind->configurationView))) {
      Object* context = nullptr;
      ContextSearch(steps, listings, context).Run(view);
      if (context == structureRevisionView) views.Add(view);
    }
  });
}

}  // namespace orvane_api
