/*
 * Collects the representations that apply to an object, each with its compounds, and hands them
 * out again. `Resolver` climbs from an occurrence or an instance until a level has own
 * representations without a base or the revision view is reached, and the levels below then
 * replace single entries on the way back. Representations and compounds are both kept in a
 * `Sequence`, which preserves their order and finds them by pointer. The results are built in
 * place in the caller's `Representations`, so a run that fails midway has already changed them.
 */
#include <variant>

#include "orvane/core/internal/memory.h"
#include "orvane/structure/internal/levels.h"
#include "orvane/structure/resolve.h"

namespace orvane_api {

namespace {

/// Objects in the order in which they were added, each with a value. They are found by a map. When an object
/// was added twice, the first counts.
template <class Value>
class Sequence {
 public:
  Value& Add(Object* object) {
    // The index must be taken before the entry is appended. The returned reference holds only
    // until the next `Add` to the same sequence, which may move the entries.
    places_.emplace(object, entries_.size());
    return entries_.emplace_back(object).value;
  }
  /// Null for an object that isn't there.
  Value* Find(Object const* object) {
    auto const place = places_.lower_bound(object);
    return IsAt(place, object) ? &entries_[place->second].value : nullptr;
  }
  /// Returns whether the object was there.
  bool Remove(Object const* object) {
    auto const place = places_.lower_bound(object);
    if (!IsAt(place, object)) return false;
    // The entry is blanked, not erased, so that the indices in the map stay right for those behind
    // it. Removing X from X Y Z and adding K leaves null Y Z K, which is copied as Y Z K.
    entries_[place->second] = Entry(nullptr);
    places_.erase(place);
    return true;
  }
  void CopyTo(Array<Object*>& objects) const {
    objects.RemoveAll();
    for (Entry const& entry : entries_) {
      if (entry.object) objects.Add(entry.object);
    }
  }

 private:
  struct Entry {
    explicit Entry(Object* object) : object(object) {}
    Object* object;  // null for one that was removed
    Value value;
  };

  using Places = MultimapOf<Object const*, std::size_t>;

  // For a missing object, `lower_bound` gives the next greater key or the end, so both must be
  // ruled out.
  bool IsAt(Places::iterator place, Object const* object) const {
    return place != places_.end() && place->first == object;
  }

  VectorOf<Entry> entries_;
  Places places_;
};

using Compounds = Sequence<std::monostate>;

}  // namespace

class RepresentationsImpl : public Allocator {
 public:
  Sequence<Compounds> all;
};

Representations::Representations() : impl_(New<RepresentationsImpl>()) {}
Representations::~Representations() { delete impl_; }

Result Representations::GetRepresentations(Array<Object*>& representations) const {
  impl_->all.CopyTo(representations);
  return Result();
}

Result Representations::GetCompoundReps(Object* representation, Array<Object*>& compoundReps) const {
  if (!representation) return Result(kWrongArgument, "representation");
  Compounds const* const compounds = impl_->all.Find(representation);
  // A representation that isn't among the results gives an empty array and no error, just like one
  // without compounds.
  compounds ? compounds->CopyTo(compoundReps) : compoundReps.RemoveAll();
  return Result();
}

namespace {

bool IsProductView(Object const* object) { return Is(object, u"ProductRevisionView"); }

class Resolver {
 public:
  Resolver(Steps& steps, Sequence<Compounds>& found) : steps_(steps), found_(found) {}

  void Resolve(Object* object) {
    // Inheriting comes back to this line for the level above and clears the results again, so it
    // must happen before this level adds anything.
    found_ = {};
    Array<Object*> const own = GetOwn(object);
    if (IsProductView(object)) return AddAll(own);
    if (own.GetSize() == 0) return Inherit(object);

    bool isInherited = false;
    auto const inheritOnce = [&] {
      if (!std::exchange(isInherited, true)) Inherit(object);
    };
    for (Object* const representation : own) {
      // One own "baseRef" is enough to bring in the inherited ones; own representations without
      // one, even earlier ones, are then left out. The new one goes to the end, not to the place
      // of its base.
      if (Object* const base = GetBase(representation, u"Representation")) {
        inheritOnce();
        found_.Remove(base);
        Add(representation);
        continue;
      }
      for (Object* const compound : GetCompounds(representation)) {
        Object* const base = GetBase(compound, u"CompoundRep");
        if (!base) continue;
        Object const* const owner = base->GetOwner();
        steps_.Require(Is(owner, u"Representation"), "object does not have a parent Representation.");
        inheritOnce();
        // The inherited owner stays and only its compound changes: with x1 and x2 in X, an m1
        // based on x1 gives x2 m1. If the owner isn't among the results, the compound is dropped.
        if (Compounds* const compounds = found_.Find(owner)) {
          // `Remove` takes out one entry per call, but an object may have been added more than
          // once.
          while (compounds->Remove(base))
            ;
          compounds->Add(compound);
        }
      }
    }
    if (!isInherited) AddAll(own);  // they replace all inherited ones
  }

 private:
  Array<Object*> GetOwn(Object* object) {
    Array<Object*> children, own;
    steps_.Check(object->GetElementsByClass("Representation", children));
    FoundObjects found;
    for (Object* const child : children) found.Add(child);
    for (Target const& referred : steps_.ResolveAll(object, u"representationRefs")) {
      steps_.Require(Is(referred.object, u"Representation"),
                     "representationRefs attribute does not reference a Representation.");
      found.Add(referred.object);
    }
    found.MoveTo(own);
    return own;
  }

  Array<Object*> GetCompounds(Object const* representation) {
    Array<Object*> compounds;
    steps_.Check(representation->GetElementsByClass("CompoundRep", compounds));
    return compounds;
  }

  /// The representation or compound that `object` replaces, which must be of the given class; null for none.
  Object* GetBase(Object* object, char16_t const* className) {
    Target const base = steps_.Resolve(object, u"baseRef");
    if (base.isFound && !Is(base.object, className)) {
      steps_.Fail("baseRef attribute does not reference a " + String(className) + ".");
    }
    return base.object;
  }

  void Inherit(Object* usage) {
    Resolve(GetLevelAbove(steps_, usage, {"ProductRevisionView", IsProductView}));
  }

  void Add(Object* representation) {
    Compounds& compounds = found_.Add(representation);
    for (Object* const compound : GetCompounds(representation)) compounds.Add(compound);
  }
  void AddAll(Array<Object*> const& representations) {
    for (Object* const representation : representations) Add(representation);
  }

  Steps& steps_;
  Sequence<Compounds>& found_;
};

}  // namespace

Result ResolveRepresentations(Object* object, Representations& reps, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"object", IsKindOf(object, u"Occurrence") || IsKindOf(object, u"Instance") ||
                                         IsProductView(object)}});
    Resolver(steps, reps.GetImplementation()->all).Resolve(object);
  });
}

}  // namespace orvane_api
