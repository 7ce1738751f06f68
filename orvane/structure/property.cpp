/*
 * Finds the property of a given class that applies to an object, where the nearest level wins. The
 * levels run from an occurrence or instance through the revision view and the revision to the
 * structure. PropertySearch climbs them, and OnlyProperty notices when one level offers several
 * candidates. For an entity, ResolveProperty first asks the groups that set properties for it,
 * from the context up to the view, and then falls back to the properties of the context and the
 * levels above it.
 */
#include "orvane/structure/internal/levels.h"
#include "orvane/structure/resolve.h"

namespace orvane_api {
namespace {

bool IsUsage(Object const* object) {
  return IsKindOf(object, u"Occurrence") || IsKindOf(object, u"Instance");
}
bool IsRevisionView(Object const* object) { return IsKindOf(object, u"StructureRevisionView"); }

/// Collects the properties found at one level, where only one is allowed.
struct OnlyProperty {
  Object* property = nullptr;
  bool isOnly = true;

  // Adding p twice still counts as one, while adding p and then q clears isOnly for good.
  void Add(Object* found) {
    isOnly = isOnly && (!property || property == found);
    property = found;
  }
};

/// One search for a property of a kind. Each function returns null when there is none.
class PropertySearch {
 public:
  PropertySearch(Steps& steps, String const& name) : steps_(steps), name_(name) {}

  /// The object's own property, or else the one that it inherits from the levels above it.
  Object* Find(Object* object) {
    // Stops at the first level that has the property, so several candidates on a higher level
    // don't matter.
    for (; object; object = FindNext(object)) {
      if (Object* const own = FindOwn(object)) return own;
    }
    return nullptr;
  }

  /// The property that `context`, or a level above it up to the revision view, sets for an entity.
  Object* FindOfEntity(Object* entity, Object* context) {
    Object* level = context;
    for (; !IsRevisionView(level); level = FindNext(level)) {
      if (Object* const given = FindGiven(entity, level)) return given;
    }
    // The climb has ended at a revision view, and this must be the entity's owner. A context that
    // leads to another view fails here.
    steps_.Require(GetOwner(entity) == level, "context is not a valid context of object.");
    return FindGiven(entity, level);
  }

  Object* GetOwner(Object const* entity) {
    Object* const owner = entity->GetOwner();
    steps_.Require(IsRevisionView(owner), "object does not have a parent StructureRevisionView.");
    return owner;
  }

 private:
  /// The level above; null at the top.
  Object* FindNext(Object* object) {
    if (IsUsage(object)) return GetLevelAbove(steps_, object, {"StructureRevisionView", IsRevisionView});
    if (IsRevisionView(object)) {
      Target const revision = steps_.Resolve(object, u"revisionRef");
      // A missing reference just ends the climb, while one that leads to an object of another
      // class is an error. The same holds for the structure below.
      steps_.Require(!revision.isFound || IsKindOf(revision.object, u"StructureRevision"),
                     "Cannot find related StructureRevision of StructureRevisionView object.");
      return revision.object;
    }
    if (!IsKindOf(object, u"StructureRevision")) return nullptr;
    Target const structure = steps_.Resolve(object, u"masterRef");
    steps_.Require(!structure.isFound || IsKindOf(structure.object, u"Structure"),
                   "Cannot find related Structure of StructureRevision object.");
    return structure.object;
  }

  // A level can hold properties in its groups or refer to them. One that is reached both ways
  // counts once, but two different ones of this class fail.
  Object* FindOwn(Object* object) {
    OnlyProperty own;
    for (Object* const group : steps_.SelectChildren(object, "PropertyGroup")) {
      for (Object* const property : steps_.SelectChildren(group, name_)) own.Add(property);
    }
    for (Target const& referred : steps_.ResolveAll(object, u"propertyRefs")) {
      steps_.Require(IsKindOf(referred.object, u"Property"),
                     "propertyRefs attribute does not reference a Property.");
      // Properties of other classes may be referred to as well and are passed over.
      if (referred.object->Is(name_)) own.Add(referred.object);
    }
    return GetOnly(own, "object");
  }

  /// The property that the groups of `context` set for an entity.
  Object* FindGiven(Object const* entity, Object* context) {
    OnlyProperty given;
    for (Object* const group : steps_.SelectChildren(context, "EntityPropertyGroup")) {
      // A group speaks only for the entities it lists, so its properties don't count for others.
      if (!Contains(steps_.ResolveAll(group, u"entityRefs"), entity)) continue;
      for (Object* const property : steps_.SelectChildren(group, name_)) given.Add(property);
    }
    return GetOnly(given, "context");
  }

  Object* GetOnly(OnlyProperty const& finding, char const* holder) {
    if (!finding.isOnly) steps_.Fail(String(holder) + " has too many \"" + name_ + "\" properties.");
    return finding.property;
  }

  Steps& steps_;
  String const& name_;
};

bool HasProperties(Object const* object) {
  return IsUsage(object) || IsRevisionView(object) || IsKindOf(object, u"StructureRevision") ||
         IsKindOf(object, u"Structure");
}

/// Only classes derived directly from `Property` are kinds of properties.
void CheckKind(Steps& steps, String const& name) {
  ClassDescriptor* const kind = ClassDescriptor::FindByName(name);
  if (!kind) steps.Fail("\"" + name + "\" is not a valid element name.");
  ClassDescriptor const* const base = kind->GetBaseClass();
  if (!base || base->GetName() != u"Property")
    steps.Fail("\"" + name + "\" is not derived from \"Property\".");
}

}  // namespace

Result ResolveProperty(Object* object, String const& name, Object* context, Object*& property,
                       Configuration*) {
  return Steps::Run([&](Steps& steps) {
    bool const isEntity = Is(object, u"RepresentationEntity");
    bool const isContext = !context || IsUsage(context) || IsRevisionView(context);
    // The context matters for entities only, so with other objects any value passes and is
    // ignored.
    steps.CheckArguments({{"object", isEntity || HasProperties(object)},
                          {"name", !name.IsEmpty()},
                          {"context", !isEntity || isContext}});
    CheckKind(steps, name);
    PropertySearch search(steps, name);
    if (!isEntity) {
      property = search.Find(object);
      return;
    }
    Object* const place = context ? context : search.GetOwner(object);
    property = search.FindOfEntity(object, place);
    // Comes last, so a property that the view sets for the entity wins over a plain one of the
    // context, even though the context is nearer.
    if (!property) property = search.Find(place);
  });
}

}  // namespace orvane_api
