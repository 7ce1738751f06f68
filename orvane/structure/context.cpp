#include <algorithm>
#include <optional>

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

/// Tells which revision view lists an instance first. The first question about a document searches it only up
/// to that view; whoever asks again will ask about many, so then it is read as a whole.
class ListingViews {
 public:
  /// Null when no view lists it.
  Object* Find(Object* document, Object const* instance) {
    auto const [place, isFirst] = known_.try_emplace(document);
    if (isFirst) return FindFirst(document, instance);
    std::optional<ByInstance>& views = place->second;
    if (!views) views = ReadAll(document);
    auto const found = views->find(instance);
    return found == views->end() ? nullptr : found->second;
  }

 private:
  using ByInstance = HashMapOf<Object const*, Object*>;

  static Object* FindFirst(Object* document, Object const* instance) {
    Object* found = nullptr;
    ForEachListed(document, [&](Object* view, Object const* listed) {
      if (listed == instance) found = view;
      return !found;
    });
    return found;
  }
  static ByInstance ReadAll(Object* document) {
    ByInstance views;
    ForEachListed(document, [&](Object* view, Object const* listed) {
      views.try_emplace(listed, view);
      return true;
    });
    return views;
  }

  HashMapOf<Object const*, std::optional<ByInstance>> known_;
};

/// Follows the references of objects up to their context structures. Documents may chain any number of
/// objects, so nothing here calls itself; and many may lead to the same ones, so each is followed once.
class ContextSearch {
 public:
  explicit ContextSearch(Steps& steps) : steps_(steps) {}

  /// When this fails, the structure is what the search had come to.
  void Run(Object* object, Object*& structure) {
    structure_ = &structure;
    while (object) {
      object = Follow(object);
      while (!object && !views_.empty()) object = CompareRoot();
    }
    Close(0);
  }

 private:
  /// A configuration view whose roots are being looked at.
  struct View {
    Targets roots;
    std::size_t next;
    std::size_t pathLength;  // of the objects up to this view
    Object* common;
  };

  /// The object to go on with; null once there is an answer, or a view whose roots come next.
  Object* Follow(Object* object) {
    auto const [known, isNew] = contexts_.try_emplace(object);
    if (!isNew) {
      RequireNoLoop(known->second.has_value());
      Answer(*known->second);
      return nullptr;
    }
    path_.push_back(object);
    if (IsKindOf(object, u"ConfigurationView")) return FollowView(object);
    if (IsKindOf(object, u"Occurrence")) return FollowOccurrence(object);
    if (!IsKindOf(object, u"Instance")) steps_.Fail("object", kWrongArgument);
    FindContextOfInstance(object);
    return nullptr;
  }

  Object* FollowView(Object* view) {
    if (Object* const primary = steps_.Resolve(view, u"primaryOccurrenceRef").object) return primary;
    Targets roots = steps_.ResolveAll(view, u"rootRefs");
    Answer(nullptr);
    views_.push_back({std::move(roots), 0, path_.size(), nullptr});
    return nullptr;
  }

  Object* FollowOccurrence(Object* occurrence) {
    Targets const instances = steps_.ResolveAll(occurrence, u"instanceRefs");
    if (instances.empty()) {
      FindContextOfOccurrence(occurrence);
      return nullptr;
    }
    Object* const top = instances.size() == 1 ? GetTop(occurrence) : occurrence;
    if (top != occurrence) return top;
    steps_.Require(instances[0].object,
                   "Could not get Instance via the instanceRefs attribute of the Occurrence.");
    return instances[0].object;
  }

  /// The last of an occurrence's parents, or itself.
  Object* GetTop(Object* occurrence) {
    VectorOf<Object*> passed;
    Object* top = nullptr;
    while (!top) {
      auto const [known, isNew] = tops_.try_emplace(occurrence, nullptr);
      RequireNoLoop(isNew || known->second);
      top = known->second;
      if (top) break;
      passed.push_back(occurrence);
      Object* const parent = steps_.Resolve(occurrence, u"parentRef").object;
      parent ? occurrence = parent : top = occurrence;
    }
    for (Object const* each : passed) tops_[each] = top;
    return top;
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
    if (views_.empty()) *structure_ = found;
  }

  /// Takes the answer for the root that was looked at, and answers the next one. Null when the view has no
  /// more: then what they share is the answer.
  Object* CompareRoot() {
    View& view = views_.back();
    if (view.next > 0) {
      if (!view.common) view.common = answer_;
      if (views_.size() == 1) *structure_ = view.common;
      steps_.Require(view.common == answer_,
                     "Occurrences referenced via the rootRefs attribute of the ConfigurationView have "
                     "inconsistent context.");
      Close(view.pathLength);
    }
    if (view.next < view.roots.size()) {
      Object* const root = view.roots[view.next++].object;
      steps_.Require(root, "Could not get Occurrence under the ConfigurationView.");
      return root;
    }
    answer_ = view.common;
    views_.pop_back();
    return nullptr;
  }

  /// All that the search passed since then have the answer that it came to.
  void Close(std::size_t pathLength) {
    for (; path_.size() > pathLength; path_.pop_back()) contexts_[path_.back()] = answer_;
  }

  void RequireNoLoop(bool isDone) { steps_.Require(isDone, "The references form a loop."); }

  Steps& steps_;
  ListingViews listings_;
  Object** structure_ = nullptr;
  Object* answer_ = nullptr;
  VectorOf<View> views_;
  VectorOf<Object*> path_;
  HashMapOf<Object const*, std::optional<Object*>> contexts_;  // none yet for those on the path
  HashMapOf<Object const*, Object*> tops_;                     // null for those that are passed
};

}  // namespace

Result GetContextStructure(Object* object, Object*& structure, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"object", object != nullptr}});
    ContextSearch(steps).Run(object, structure);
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
    ContextSearch search(steps);
    for (Object* const view : steps.SelectBelow(document, String(kind->configurationView))) {
      Object* context = nullptr;
      search.Run(view, context);
      if (context == structureRevisionView) views.Add(view);
    }
  });
}

}  // namespace orvane_api
