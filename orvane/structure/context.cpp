#include <algorithm>
#include <optional>

#include "orvane/structure/internal/kinds.h"
#include "orvane/structure/internal/steps.h"
#include "orvane/structure/query.h"

namespace orvane_api {
namespace {

/// Calls `use` for each instance that a revision view lists, until it returns false. An entry without a
/// target ends the search, too.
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

/// Finds the first revision view that lists an instance. The first call for a document searches it only up to
/// that view. A second call means that many will follow, so it indexes the whole document.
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

/// Follows references from objects up to their context structures. Not recursive, as documents may chain any
/// number of objects. Stores each result, as many objects may lead to the same ones.
class ContextSearch {
 public:
  explicit ContextSearch(Steps& steps) : steps_(steps) {}

  /// After a failure, `structure` is the last result that the search had found.
  void Run(Object* object, Object*& structure) {
    structure_ = &structure;
    while (object) {
      object = Follow(object);
      while (!object && !views_.empty()) object = CompareRoot();
    }
    Close(0);
  }

 private:
  /// A configuration view whose root occurrences are being compared.
  struct View {
    Targets roots;
    std::size_t next;
    std::size_t pathLength;  // of `path_` up to this view
    Object* common;
  };

  /// Returns the object to go on with. Null when the answer is known, or when the roots of a view come next.
  Object* Follow(Object* object) {
    steps_.DropWarnings();  // of the references that led here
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

  /// The topmost parent of an occurrence, or the occurrence itself.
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
    if (Object* const view = document ? listings_.Find(document, instance) : nullptr) return Answer(view);
    Answer(steps_.ResolvePlaced(instance));
    steps_.Require(answer_,
                   "Could not get StructureRevisionView via the instancedRef attribute of the Instance.");
  }

  void Answer(Object* found) {
    answer_ = found;
    if (views_.empty()) *structure_ = found;
  }

  /// Compares the context of the last root with that of the roots before it, and returns the next root. Null
  /// when the view has no more: the answer is then the context that its roots share.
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

  /// Stores the answer for the objects that the search has passed since `path_` had this length.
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
  HashMapOf<Object const*, std::optional<Object*>> contexts_;  // no value for those on `path_`
  HashMapOf<Object const*, Object*> tops_;                     // null while they are being passed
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
