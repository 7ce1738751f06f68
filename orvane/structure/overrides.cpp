/*
 * Works on a flat occurrence tree in two passes. ApplyConditions marks what variant conditions
 * leave out, and FindOverrides then notes which override applies to a remaining occurrence; it
 * must run second, because it skips marked occurrences and looks up paths without them. Parents
 * stand before their children in the tree, so the first pass goes forward to inherit marks and the
 * second backward to let the nearest view win. TakeOverValues needs no tree: it copies the values
 * of one override into an occurrence object.
 */
#include <algorithm>
#include <memory>

#include "orvane/core/exception.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/trees/copy.h"
#include "orvane/model/internal/trees/tree_ids.h"
#include "orvane/structure/internal/occurrence_tree.h"
#include "orvane/structure/internal/steps.h"

namespace orvane_api {
namespace {

/// The user pointer of an occurrence that has got the values of an override.
void* const kOverrideMark = reinterpret_cast<void*>(1);

using Path = VectorOf<Object*>;

/// The instances to which an expression or an occurrence refers.
Path ReadPath(Object* object) {
  Path path;
  for (Target const& instance : ResolveOrThrow(object, u"instanceRefs")) {
    // A single unresolved instance fails the whole path, as a path with a gap would name a
    // different occurrence.
    if (!instance.object) throw Exception(kFailure, "Unexpected non Object reference.");
    path.push_back(instance.object);
  }
  return path;
}

// --- Conditions ---

/// The path along which an instance has an occurrence or, if negated, has none.
struct Condition {
  bool isNegated = false;
  bool hasPath = false;
  Path path;

  // With the path a, b, an occurrence of b under a stays and one of b under c is excluded; if
  // negated, the first is excluded and the second stays. A path that ends at another instance has
  // no effect.
  bool Excludes(OccurrenceTree const& tree, std::uint32_t index) const {
    if (!hasPath) return false;
    if (Names(tree, index)) return isNegated;
    return !isNegated && !path.empty() && path.back() == tree[index].instance;
  }

 private:
  /// Whether the path is that of the occurrence.
  bool Names(OccurrenceTree const& tree, std::uint32_t index) const {
    for (auto instance = path.rbegin(); instance != path.rend(); ++instance) {
      if (index == PlannedOccurrence::kNone || tree[index].instance != *instance) return false;
      index = tree[index].parent;
    }
    // The whole path has matched, but it must also start at the top, where the next level up is
    // missing or has no instance. Otherwise a, b would match x, a, b as well.
    return index == PlannedOccurrence::kNone || !tree[index].instance;
  }
};

Array<Object*> GetChildren(Object const* object, char const* field) {
  Array<Object*> children;
  ThrowIfFailed(object->GetElementsByField(field, children));
  return children;
}

// Reads the path from a PathIs directly under the condition or inside a Not; a later expression
// replaces the path of an earlier one. Without any, hasPath stays false and the condition excludes
// nothing.
Condition ReadCondition(Object const* variantCondition) {
  Condition condition;
  Object* pathExpression = nullptr;
  for (Object* const expression : GetChildren(variantCondition, "LogicalExpression")) {
    if (expression->GetElementName() == u"PathIs") pathExpression = expression;
    if (expression->GetElementName() != u"Not") continue;
    condition.isNegated = true;
    Array<Object*> const negated = GetChildren(expression, "LogicalExpression");
    auto const* const found =
        std::ranges::find_if(negated, [](Object const* each) { return each->GetElementName() == u"PathIs"; });
    if (found != negated.end()) pathExpression = *found;
  }
  condition.hasPath = pathExpression != nullptr;
  if (pathExpression) condition.path = ReadPath(pathExpression);
  return condition;
}

VectorOf<Condition> ReadConditions(Object const* instance) {
  VectorOf<Condition> conditions;
  for (Object const* each : GetChildren(instance, "VariantCondition"))
    conditions.push_back(ReadCondition(each));
  return conditions;
}

/// Caches what `read` returns for each object.
template <class Value>
class Known {
 public:
  explicit Known(Value (*read)(Object const*)) : read_(read) {}

  Value const& operator()(Object const* object) {
    auto const found = values_.find(object);
    return found == values_.end() ? values_.emplace(object, read_(object)).first->second : found->second;
  }

 private:
  Value (*read_)(Object const*);
  HashMapOf<Object const*, Value> values_;
};

}  // namespace

VectorOf<Object*> GetPath(OccurrenceTree const& tree, std::uint32_t index) {
  Path path;
  // Collects from the occurrence upwards until one has no instance, so the result must be reversed
  // to run from the top down.
  for (; index != PlannedOccurrence::kNone && tree[index].instance; index = tree[index].parent) {
    path.push_back(tree[index].instance);
  }
  std::ranges::reverse(path);
  return path;
}

// One forward pass is enough, since the parent's mark is final before its children are reached.
// The conditions of an instance are read once, however often it occurs.
void ApplyConditions(OccurrenceTree& tree) {
  Known<VectorOf<Condition>> getConditions(ReadConditions);
  for (std::uint32_t i = 0; i < tree.size(); ++i) {
    PlannedOccurrence& occurrence = tree[i];
    if (occurrence.startsAtInstance || !occurrence.instance) continue;
    auto const excludes = [&](Condition const& condition) { return condition.Excludes(tree, i); };
    // A mark passes from parent to child. The parent is used as an index without a check, so
    // whatever gets past the test above must have one.
    occurrence.isLeftOut = std::ranges::any_of(getConditions(occurrence.instance), excludes) ||
                           tree[occurrence.parent].isLeftOut;
  }
}

// --- Overrides ---

namespace {

/// An occurrence that a revision view holds. Its values replace those of the one at `path` below the view.
struct Override {
  Object* occurrence;
  Path path;
};

// Takes the view's own Occurrence children first and then those it refers to. One that is both, or
// is referred to twice, fails instead of counting twice.
VectorOf<Override> ReadOverrides(Object const* view) {
  VectorOf<Override> overrides;
  HashSetOf<Object const*> known;
  auto const add = [&](Object* occurrence) {
    known.insert(occurrence);
    if (occurrence) overrides.push_back({occurrence, ReadPath(occurrence)});
  };
  for (Object* const own : GetChildren(view, "Occurrence")) add(own);
  for (Target const& referred : ResolveOrThrow(const_cast<Object*>(view), u"occurrenceRefs")) {
    if (known.contains(referred.object)) {
      throw Exception(kFailure, "Duplicate Occurrence overrides: id=\"" + view->GetId() + "\"");
    }
    add(referred.object);
  }
  return overrides;
}

/// Finds a planned occurrence by the path of instances that leads to it from another one.
class Paths {
 public:
  explicit Paths(OccurrenceTree& tree) : tree_(tree) {}

  PlannedOccurrence& Find(std::uint32_t index, Path const& path) {
    if (path.empty()) throw Exception(kFailure, "Unable to find Occurrence.");
    for (Object const* const instance : path) {
      ByInstance const& children = GetChildren(index);
      auto const child = children.find(instance);
      if (child == children.end()) throw Exception(kFailure, "Unable to find Occurrence.");
      index = child->second;
    }
    return tree_[index];
  }

 private:
  /// The first child for each instance.
  using ByInstance = HashMapOf<Object const*, std::uint32_t>;

  // Lists the children of an occurrence once and keeps them. Left-out children are missing, so a
  // path through one fails in Find, and marks must not change after the first lookup.
  ByInstance const& GetChildren(std::uint32_t index) {
    auto const [known, isNew] = known_.try_emplace(index);
    ByInstance& children = known->second;
    if (!isNew) return children;
    // An occurrence is followed by all below it, and `end` is the index after the last of them. If
    // child 5 ends at 7, the loop goes from 5 to 7 and passes over 6, a grandchild.
    for (std::uint32_t child = index + 1; child < tree_[index].end; child = tree_[child].end) {
      if (!tree_[child].isLeftOut) children.try_emplace(tree_[child].instance, child);
    }
    return children;
  }

  OccurrenceTree& tree_;
  HashMapOf<std::uint32_t, ByInstance> known_;
};

}  // namespace

void FindOverrides(OccurrenceTree& tree) {
  Known<VectorOf<Override>> getOverrides(ReadOverrides);
  Paths paths(tree);
  // Counts down so that deeper views come first: for occurrence 7 below a view at 5, itself below
  // one at 2, the override from 5 is set and the one from 2 finds the place taken. Testing before
  // the decrement lets the unsigned index stop at 0, also for an empty tree.
  for (auto i = static_cast<std::uint32_t>(tree.size()); i-- > 0;) {
    if (tree[i].isLeftOut || tree[i].startsAtInstance) continue;
    for (Override const& override : getOverrides(tree[i].view)) {
      PlannedOccurrence& target = paths.Find(i, override.path);
      if (!target.override) target.override = override.occurrence;
    }
  }
}

// --- Their values ---

namespace {

/// Whether a field describes the occurrence's own place, so that overrides don't replace it.
bool BelongsToPlace(String const& field) {
  return field == u"id" || field == u"instanceRefs" || field == u"parentRef" || field == u"occurrenceRefs";
}

bool HasOwnValue(Object const& object, FieldInfo const& field) {
  ObjectAccessGuard const store(&object);
  FieldData const* const value = store->FindValue(field.GetDescriptor());
  return value && value->IsSet();
}

void Require(Result const& result) {
  if (result.HasError()) throw Exception(kFailure, result.GetMessage());
}

void MoveChildren(Object* from, Object* to, String const& field) {
  Array<Object*> children;
  Require(from->GetElementsByField(field, children));
  Require(to->DeleteElementsByField(field));
  for (Object* const child : children) {
    Require(child->SetOwner(nullptr));
    // Between its two owners the child would leak on a failure, so `moved` holds it until
    // AddElement has succeeded.
    std::unique_ptr<Object> moved(child);
    Require(to->AddElement(child, field));
    moved.release();
  }
}

void CopyReferences(Object* from, Object* to, String const& field) {
  Array<Reference> references;
  Require(from->ResolveAttributeValue(field, references, nullptr));
  Require(to->SetAttributeValue(field, references));
}

void CopyText(Object const* from, Object* to, String const& field) {
  String text;
  Require(from->GetAttributeValue(field, text));
  Require(to->SetAttributeValue(field, text));
}

}  // namespace

// Only fields that the override sets replace those of the occurrence. Children are moved out of a
// temporary copy, so the override keeps its own.
void TakeOverValues(Object* occurrence, Object const* override) {
  Object* made = nullptr;
  Result const result = CopyObject(override, made, Object::kCopyDeep | kCopyWithoutIds);
  // Takes the copy before the result is checked, so that an object left behind by a failed copy is
  // deleted, too.
  std::unique_ptr<Object> const copy(made);
  Require(result);

  Array<FieldInfo> fields;
  copy->GetClassDescriptor()->GetFields(fields, kAllFields, 1);
  for (FieldInfo const& field : fields) {
    String const& name = field.GetName();
    if (BelongsToPlace(name) || !HasOwnValue(*copy, field)) continue;
    if (field.IsElement()) {
      MoveChildren(copy.get(), occurrence, name);
    } else if (field.IsReference()) {
      CopyReferences(copy.get(), occurrence, name);
    } else {
      CopyText(copy.get(), occurrence, name);
    }
  }
  // The copy was made without ids, so the objects moved in get theirs now, under their final
  // owner.
  ForEachInTree(occurrence, [&](Object* each) {
    if (each != occurrence) EnsureId(each, occurrence);
  });
  occurrence->SetUserPointer(kOverrideMark);
}

}  // namespace orvane_api
