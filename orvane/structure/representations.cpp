#include <algorithm>

#include "orvane/core/internal/memory.h"
#include "orvane/structure/internal/levels.h"
#include "orvane/structure/resolve.h"

namespace orvane_api {

/// The representations in the order in which they were added, each with its compounds.
class RepresentationsImpl : public Allocator {
 public:
  struct Entry {
    Object* representation;
    Array<Object*> compounds;
  };

  std::vector<Entry> const& GetAll() const { return entries_; }
  Entry const* Find(Object const* representation) const {
    auto const found = std::ranges::find(entries_, representation, &Entry::representation);
    return found == entries_.end() ? nullptr : &*found;
  }

  void Clear() { entries_.clear(); }
  void Add(Object* representation, Array<Object*> const& compounds) {
    entries_.push_back({representation, compounds});
  }
  void Remove(Object const* representation) {
    if (Entry const* const entry = Find(representation))
      entries_.erase(entries_.begin() + (entry - entries_.data()));
  }
  /// Changes nothing when the representation isn't there.
  void ReplaceCompound(Object const* representation, Object* former, Object* compound) {
    auto* const entry = const_cast<Entry*>(Find(representation));
    if (!entry) return;
    entry->compounds.RemoveAt(entry->compounds.Lookup(former));
    entry->compounds.Add(compound);
  }

 private:
  std::vector<Entry> entries_;
};

Representations::Representations() : impl_(New<RepresentationsImpl>()) {}
Representations::~Representations() { delete impl_; }

Result Representations::GetRepresentations(Array<Object*>& representations) const {
  representations.RemoveAll();
  for (auto const& entry : impl_->GetAll()) representations.Add(entry.representation);
  return Result();
}

Result Representations::GetCompoundReps(Object* representation, Array<Object*>& compoundReps) const {
  if (!representation) return Result(19, "representation");
  auto const* const entry = impl_->Find(representation);
  compoundReps = entry ? entry->compounds : Array<Object*>();
  return Result();
}

namespace {

bool IsProductView(Object const* object) { return Is(object, u"ProductRevisionView"); }

class Resolver {
 public:
  Resolver(Steps& steps, RepresentationsImpl& found) : steps_(steps), found_(found) {}

  void Resolve(Object* object) {
    found_.Clear();
    Array<Object*> const own = GetOwn(object);
    if (IsProductView(object)) return AddAll(own);
    if (own.GetSize() == 0) return Inherit(object);

    bool isInherited = false;
    auto const inheritOnce = [&] {
      if (!std::exchange(isInherited, true)) Inherit(object);
    };
    for (Object* const representation : own) {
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
        found_.ReplaceCompound(owner, base, compound);
      }
    }
    if (!isInherited) AddAll(own);  // in place of all that there was to take over
  }

 private:
  Array<Object*> GetOwn(Object* object) {
    Array<Object*> own;
    steps_.Take(object->GetElementsByClass("Representation", own));
    for (Target const& referred : steps_.ResolveAll(object, u"representationRefs")) {
      steps_.Require(Is(referred.object, u"Representation"),
                     "representationRefs attribute does not reference a Representation.");
      if (own.Lookup(referred.object) < 0) own.Add(referred.object);
    }
    return own;
  }

  Array<Object*> GetCompounds(Object const* representation) {
    Array<Object*> compounds;
    steps_.Take(representation->GetElementsByClass("CompoundRep", compounds));
    return compounds;
  }

  /// What a representation or a compound replaces, which is of the same class; null for nothing.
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

  void Add(Object* representation) { found_.Add(representation, GetCompounds(representation)); }
  void AddAll(Array<Object*> const& representations) {
    for (Object* const representation : representations) Add(representation);
  }

  Steps& steps_;
  RepresentationsImpl& found_;
};

}  // namespace

Result ResolveRepresentations(Object* object, Representations& reps, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"object", IsKindOf(object, u"Occurrence") || IsKindOf(object, u"Instance") ||
                                         IsProductView(object)}});
    Resolver(steps, *reps.GetImplementation()).Resolve(object);
  });
}

}  // namespace orvane_api
