/*
 * Turns paths of instances into occurrence objects in two stages. `Planner` walks the views below
 * the roots and appends one entry for each path to an `OccurrenceTree`, a flat list in which a
 * parent comes before its children and `end` marks where its descendants stop. `ApplyConditions`
 * and `FindOverrides` work on this plan, and only then does `Maker` make objects from it by index.
 * `CreateOccurrenceSet` picks the roots and turns exceptions from the conversion into error
 * messages. The caller's array gets its objects in one step at the end.
 */
#include "orvane/structure/occurrences.h"

#include <algorithm>
#include <memory>

#include "orvane/core/exception.h"
#include "orvane/documents/configuration.h"
#include "orvane/structure/internal/occurrence_tree.h"
#include "orvane/structure/internal/steps.h"

namespace orvane_api {
namespace {

// --- Options ---

enum class Form { kList, kTree, kProductView };

struct Options {
  Form form = Form::kList;
  bool hasConditions = true;
  bool hasOverrides = true;
};

constexpr char kForm[] = "API/structure_conversion/occurrence_set";
constexpr char kOverrides[] = "API/structure_conversion/overrides";
constexpr char kProperties[] = "API/structure_conversion/occurrence_properties";

/// The index of the option's value in `words`. 0 if the option is missing or, with a warning, unknown.
std::size_t ReadOption(Configuration const* configuration, char const* key,
                       std::initializer_list<char const*> words, Result& warnings) {
  String value;
  if (!configuration || !configuration->Get(key, value)) return 0;
  auto const* const found = std::ranges::find_if(words, [&](char const* word) { return value == word; });
  if (found != words.end()) return found - words.begin();
  warnings.AddError(kWrongArgument, ErrorSeverity::Warning,
                    String("Unrecognised option: \"") + key + "/" + value + "\"");
  return 0;
}

Options ReadOptions(Configuration const* configuration, Result& warnings) {
  Options options;
  // The words have the order of the enumerators in `Form`, because the index is cast to one:
  // "tree" is at 1 and gives `kTree`. The first word is the default.
  options.form =
      static_cast<Form>(ReadOption(configuration, kForm, {"list", "tree", "product_view"}, warnings));
  enum : std::size_t { kAll, kNone, kStructure, kProperty };
  std::size_t const overrides =
      ReadOption(configuration, kOverrides, {"all", "none", "structure", "property"}, warnings);
  options.hasConditions = overrides == kAll || overrides == kStructure;
  options.hasOverrides = overrides == kAll || overrides == kProperty;
  if (ReadOption(configuration, kProperties, {"none", "all"}, warnings) == 1) {
    throw Exception(kNotImplemented, kProperties);
  }
  return options;
}

// --- The paths ---

/// Goes through a structure and plans an occurrence for each path of instances.
class Planner {
 public:
  /// A part that can't be found is reported in `result`, and doesn't end the call.
  Planner(OccurrenceTree& tree, Result& result) : tree_(tree), result_(result) {}

  // Plans everything below one root and returns when `open_` is empty again. The walk keeps its
  // path in `open_` instead of calling itself, so its depth doesn't load the call stack. A root of
  // another kind, or an instance that places no view, adds nothing.
  void Add(Object* root) {
    if (IsKindOf(root, u"Instance")) {
      if (Object* const view = FindPlacedView(root)) Enter(root, view, PlannedOccurrence::kNone);
    } else if (IsKindOf(root, u"StructureRevisionView")) {
      Enter(nullptr, root, PlannedOccurrence::kNone);
    }
    while (!open_.empty()) Advance();
  }

 private:
  /// An entry of a revision view's list: an instance and the view that it places, or no instance and another
  /// view, whose own entries then count as entries of the first.
  struct Entry {
    Object* instance;
    Object* view;
  };
  // A view is read once, and its entries serve every path that leads through it. `isOpen` is true
  // while the view is in `open_`, which is how a loop is noticed.
  struct View {
    VectorOf<Entry> entries;
    bool isRead = false;
    bool isOpen = false;
  };
  /// A view whose entries are being visited for an occurrence.
  struct Place {
    // Points into `views_`, which can grow while places are open, so that map must not move its
    // elements.
    View* view;
    std::size_t next;
    std::uint32_t occurrence;
    bool endsOccurrence;
  };

  // Appends the entry before those of its children. For V1 with i1 and i2 that both place V2,
  // which lists j, the entries are V1, i1, i1/j, i2, i2/j at 0 to 4, and their ends become 5, 3,
  // 3, 5, 5. An `end` stays 0 until `Advance` has gone through the view.
  void Enter(Object* instance, Object* view, std::uint32_t parent) {
    bool const isTop = parent == PlannedOccurrence::kNone;
    tree_.push_back({.instance = instance,
                     .view = view,
                     .parent = parent,
                     .end = 0,
                     .startsAtInstance = isTop ? instance != nullptr : tree_[parent].startsAtInstance,
                     .isLeftOut = false,
                     .override = nullptr});
    Open(view, static_cast<std::uint32_t>(tree_.size() - 1), true);
  }

  void Open(Object* object, std::uint32_t occurrence, bool endsOccurrence) {
    View& view = views_[object];
    // Opening a view again is fine once it has been closed, as with V2 under i1 and then under i2.
    // A view that is still open lies on the present path, and following it would never end.
    if (view.isOpen) throw Exception(kFailure, "The references form a loop.");
    if (!view.isRead) Read(object, view);
    view.isOpen = true;
    open_.push_back({&view, 0, occurrence, endsOccurrence});
  }

  void Advance() {
    Place& place = open_.back();
    if (place.next < place.view->entries.size()) {
      Entry const& entry = place.view->entries[place.next++];
      // Both calls may grow `open_` and so move the element that `place` refers to. That's why
      // `next` has been advanced already and nothing uses `place` after them.
      if (entry.instance) return Enter(entry.instance, entry.view, place.occurrence);
      return Open(entry.view, place.occurrence, false);
    }
    place.view->isOpen = false;
    // The descendants have been appended by now, so the size of the tree is the index after the
    // last one. A view nested in another without an instance adds to the same occurrence, and
    // leaves `end` to the outer view.
    if (place.endsOccurrence) tree_[place.occurrence].end = static_cast<std::uint32_t>(tree_.size());
    open_.pop_back();
  }

  void Read(Object* object, View& view) {
    view.isRead = true;
    Targets listed;
    ResolveTargets(object, u"instanceRefs", listed);
    for (Target const& target : listed) {
      if (IsKindOf(target.object, u"Instance")) {
        if (Object* const placed = FindPlacedView(target.object))
          view.entries.push_back({target.object, placed});
      } else if (IsKindOf(target.object, u"StructureRevisionView")) {
        view.entries.push_back({nullptr, target.object});
      }
    }
  }

  // Only the first target counts. A part that is found but is of another kind gives null without
  // an error here, and `Read` then leaves the instance out.
  Object* FindPlacedView(Object* instance) {
    Targets parts;
    Result const result = ResolveTargets(instance, u"partRef", parts);
    if (result.HasError()) result_.Merge(result);
    Object* const part = parts.empty() ? nullptr : parts[0].object;
    return IsKindOf(part, u"StructureRevisionView") ? part : nullptr;
  }

  OccurrenceTree& tree_;
  Result& result_;
  HashMapOf<Object const*, View> views_;
  VectorOf<Place> open_;
};

// --- The objects ---

ClassDescriptor const& FindClass(char const* name) {
  ClassDescriptor const* const found = ClassDescriptor::FindByName(name);
  if (!found) throw Exception(kFailure, String::Format("Unable to find \"%s\" ClassDescriptor.", name));
  return *found;
}

std::unique_ptr<Object> MakeObject(ClassDescriptor const& objectClass) {
  std::unique_ptr<Object> made(objectClass.MakeObject());
  if (!made)
    throw Exception(kFailure, "Could not make an object of the class \"" + objectClass.GetName() + "\".");
  return made;
}

void Refer(Object* object, char16_t const* attribute, Object* target) {
  ThrowIfFailed(AddReference(object, attribute, target));
}

/// Makes the planned occurrences. The destructor deletes those that the caller hasn't received.
class Maker {
 public:
  Maker(OccurrenceTree const& tree, Form form)
      : tree_(tree),
        form_(form),
        occurrenceClass_(FindClass("Occurrence")),
        productViewClass_(FindClass("ProductView")),
        made_(tree.size()) {}
  Maker(Maker const&) = delete;
  Maker& operator=(Maker const&) = delete;
  ~Maker() {
    for (Object* const occurrence : made_) delete occurrence;
  }

  // Goes by index, so a parent is made before its children look for it. In a tree, everything
  // below a left-out occurrence must be left out too, since `ConnectWithParent` needs the parent.
  void Make(Array<Object*>& output) {
    if (form_ == Form::kProductView) productView_ = MakeObject(productViewClass_);
    Array<Object*> tops;
    for (std::uint32_t i = 0; i < tree_.size(); ++i) {
      // Below a root that is an instance, even a list has a tree.
      bool const isListed = form_ == Form::kList && !tree_[i].startsAtInstance;
      if (tree_[i].isLeftOut || (isListed && !IsLeaf(i))) continue;
      MakeOccurrence(i);
      if (isListed || tree_[i].parent == PlannedOccurrence::kNone) {
        tops.Add(made_[i]);
      } else {
        ConnectWithParent(i);
      }
    }
    if (productView_) FinishProductView(tops);
    // Until the output has the objects, the destructor still has to delete them; afterwards both
    // owners let go. In a tree only the tops are returned, and the others are reached through
    // them. A product view is returned even if it has no occurrences.
    output.Add(tops.GetSize(), tops.GetData());
    made_.clear();
    productView_.release();
  }

 private:
  bool IsLeaf(std::uint32_t index) const {
    // Jumps over each left-out child with all its descendants. An occurrence at 4 with the end 7,
    // whose only child at 5 is left out and also ends at 7, is a leaf.
    std::uint32_t child = index + 1;
    while (child < tree_[index].end && tree_[child].isLeftOut) child = tree_[child].end;
    return child == tree_[index].end;
  }

  void MakeOccurrence(std::uint32_t index) {
    PlannedOccurrence const& planned = tree_[index];
    // Stored at once, so that the destructor finds it if a later step throws.
    Object* const occurrence = made_[index] = MakeObject(occurrenceClass_).release();
    Refer(occurrence, u"partRef", planned.view);
    // Comes after `partRef`, so that an override can name another part. The path is added last and
    // is the whole one from the root, even if the override has only the end of it.
    if (planned.override) TakeOverValues(occurrence, planned.override);
    if (productView_) ThrowIfFailed(productView_->AddElement(occurrence, "Occurrence"));
    for (Object* const instance : GetPath(tree_, index)) Refer(occurrence, u"instanceRefs", instance);
  }

  void ConnectWithParent(std::uint32_t index) {
    Object* const parent = made_[tree_[index].parent];
    Refer(made_[index], u"parentRef", parent);
    Refer(parent, u"occurrenceRefs", made_[index]);
  }

  /// Makes `tops` the roots of the product view, and returns only this view in their place.
  void FinishProductView(Array<Object*>& tops) {
    for (Object* const top : tops) Refer(productView_.get(), u"rootRefs", top);
    ThrowIfFailed(productView_->SetAttributeValue("default", String("true")));
    tops.RemoveAll();
    tops.Add(productView_.get());
  }

  OccurrenceTree const& tree_;
  Form form_;
  ClassDescriptor const& occurrenceClass_;
  ClassDescriptor const& productViewClass_;
  std::unique_ptr<Object> productView_;
  VectorOf<Object*> made_;  // null for those that aren't made
};

void Convert(VectorOf<Object*> const& roots, Configuration const* configuration, Array<Object*>& output,
             Result& result) {
  Options const options = ReadOptions(configuration, result);
  OccurrenceTree tree;
  Planner planner(tree, result);
  for (Object* const root : roots) planner.Add(root);
  if (options.hasConditions) ApplyConditions(tree);
  if (options.hasOverrides) FindOverrides(tree);
  Maker(tree, options.form).Make(output);
}

/// Finds the roots of an instance graph. Returns a failure that ends the call; `messages` gets the others.
Result FindRoots(Object* graph, Configuration* configuration, VectorOf<Object*>& roots, Result& messages) {
  Array<Reference> references;
  messages = graph->ResolveAttributeValue("rootRefs", references, configuration);
  if (messages.HasError()) return messages;
  for (Reference const& reference : references) {
    if (Object* const root = reference.GetHandle().GetObject()) {
      roots.push_back(root);
    } else {
      messages.AddError(kFailure,
                        "InstanceGraph has unresolved root reference to: \"" + reference.GetString() + "\"");
    }
  }
  Targets rootInstance;
  Result const found = ResolveTargets(graph, u"rootInstanceRef", rootInstance);
  for (Target const& target : rootInstance) {
    // Without this check, a root instance that `rootRefs` names too would be converted twice.
    bool const isNew = target.object && std::ranges::find(roots, target.object) == roots.end();
    if (isNew) roots.push_back(target.object);
  }
  return found;
}

}  // namespace

Result CreateOccurrenceSet(Object* instanceStructure, Array<Object*>& occurrences,
                           Configuration* configuration) {
  if (!instanceStructure) return Result(kWrongArgument, "instanceStructure");
  Result result;
  VectorOf<Object*> roots;
  if (IsKindOf(instanceStructure, u"InstanceGraph")) {
    Result const failure = FindRoots(instanceStructure, configuration, roots, result);
    if (failure.HasError()) return failure;
  } else if (IsKindOf(instanceStructure, u"StructureRevisionView")) {
    roots.push_back(instanceStructure);
  } else {
    return Result(
        kWrongArgument,
        "\"instanceStructure\" must either be a <InstanceGraph> or derived from <StructureRevisionView>");
  }

  try {
    Result conversion;
    // The messages in `conversion` are merged only if nothing is thrown. After a failure, `result`
    // has those of `FindRoots` and the one of the exception.
    Convert(roots, configuration, occurrences, conversion);
    result.Merge(conversion);
  } catch (Exception const& failure) {
    result.AddError(failure.GetCode(), failure.GetMessage());
  }
  return result;
}

}  // namespace orvane_api
