/*
 * Makes revision views, along with the structure and the revision they belong to where these are
 * missing. The entry points check their arguments within Steps::Run and differ in what the caller
 * already has: a document and names, a structure, or a revision. Each then uses a temporary
 * ViewMaker, whose Make overloads start at the matching stage. Existing structures and revisions
 * are looked up and reused, while the view is new on each call. An option decides whether it goes
 * directly under the document or into an InstanceGraph.
 */
#include <cassert>
#include <optional>

#include "orvane/documents/internal/options.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/structure/create.h"
#include "orvane/structure/internal/kinds.h"
#include "orvane/structure/internal/long_lists.h"
#include "orvane/structure/internal/steps.h"
#include "orvane/structure/internal/structure_index.h"

namespace orvane_api {
namespace {

// CreateStructure reads the second option even when it makes a product, so the two families of
// entry points can place the same kind of view differently.
constexpr char kProductInGraph[] = "API/create_product/use_instance_graph";
constexpr char kStructureInGraph[] = "API/create_structure/use_instance_graph";

// --- Finding what the document has ---

/// Calls `decide` for each object that passes `isSought`, in the order of `Search`, until it returns a
/// result: the object to use, or null for none. The index has no order, so several candidates need a search.
template <class Test, class Decide>
Object* FindSought(Object* document, std::initializer_list<StructureIndex::Key> keys, Test isSought,
                   Decide decide) {
  auto const search = [&] {
    // Tells an undecided search from one that ended with null: while this is empty the search goes
    // on, and once it holds a null it stops.
    std::optional<Object*> answer;
    Search(document, [&](Object* object) {
      if (isSought(object)) answer = decide(object);
      return !answer;
    });
    return answer.value_or(nullptr);
  };
  auto found = StructureIndex::Find(document, keys);
  // A key can be coarser than the test: that of a structure is made from the id alone, without the
  // class.
  if (found) std::erase_if(*found, [&](Object const* object) { return !isSought(object); });
  if (!found || found->size() > 1) return search();
  Object* const answer = found->empty() ? nullptr : decide(found->front()).value_or(nullptr);
  // With assertions on, this repeats the lookup as a full search, so `decide` can run twice for an
  // object and must not change anything.
  assert(answer == search());
  return answer;
}

Object* FindStructure(Object* document, short structureClass, char16_t const* idAttribute, String const& id) {
  TextIs const hasId(idAttribute, id);
  return FindSought(
      document, {StructureIndex::OfStructure(id)},
      [&](Object const* object) { return object->Is(structureClass) && hasId(object); },
      [](Object* structure) { return std::optional(structure); });
}

/// A revision of this name without a structure ends the search: it may belong to any structure.
Object* FindRevision(Object* document, short revisionClass, String const& name, Object* structure) {
  TextIs const hasName(u"revision", name);
  return FindSought(
      document, {StructureIndex::OfRevision(name, structure), StructureIndex::OfRevision(name, nullptr)},
      [&](Object const* object) { return object->Is(revisionClass) && hasName(object); },
      [&](Object* revision) -> std::optional<Object*> {
        // A revision of another structure is passed over. One without a structure gives a null
        // that ends the search, and UseRevision then makes a new revision even if a fitting one
        // comes later. A masterRef that yields no target counts as none.
        Targets masters;
        ResolveTargets(revision, u"masterRef", masters);
        Object const* const master = masters.empty() ? nullptr : masters[0].object;
        if (master && master != structure) return std::nullopt;
        return master ? revision : nullptr;
      });
}

Object* FindChild(Object* owner, std::u16string_view className) {
  TreeWalker walker;
  walker.Enter(owner);
  Object* child = walker.Next();
  while (child && !IsKindOf(child, className)) child = walker.Next();
  return child;
}

// --- Making what is missing ---

/// Makes the view of a revision, and the revision and the structure if they are missing.
class ViewMaker {
 public:
  /// `kind` is the kind of structure as the caller names it, for messages, too.
  ViewMaker(Steps& steps, String const& kind, bool usesGraph)
      : steps_(steps), kind_(kind), usesGraph_(usesGraph) {}

  void Make(Object* document, String const& id, String const& revision, Object*& view) {
    // Callers may name plants after their views: "Plant" stands for `WorkArea`.
    String const className = kind_ == u"Plant" ? String(FindKind(u"Plant")->structure) : kind_;
    // All classes are looked up before anything is made, so that a failing lookup leaves the
    // document unchanged.
    ClassDescriptor const& structureClass = steps_.FindClass(className);
    ClassDescriptor const& revisionClass = steps_.FindClass(className + "Revision");
    ClassDescriptor const& viewClass = FindViewClass(className);

    char16_t const* const idAttribute = className == u"Product" ? u"productId" : u"catalogueId";
    Object* structure = FindStructure(document, structureClass.GetClass(), idAttribute, id);
    if (!structure) {
      std::unique_ptr<Object> made = steps_.Make(structureClass, kind_);
      steps_.SetText(made.get(), idAttribute, id);
      structure = steps_.Attach(std::move(made), document);
      // Nothing can refer to a structure made just now, so its revision is made without a search.
      MakeView(document, MakeRevision(document, revisionClass, revision, structure), viewClass, view);
      return;
    }
    MakeView(document, UseRevision(document, revisionClass, revision, structure), viewClass, view);
  }

  // `kind_` is the class of an existing structure here, so "Plant" needs no translation.
  void Make(Object* structure, String const& revision, Object*& view) {
    Object* const document = steps_.GetDocument(structure);
    ClassDescriptor const& revisionClass = steps_.FindClass(kind_ + "Revision");
    ClassDescriptor const& viewClass = FindViewClass(kind_);
    MakeView(document, UseRevision(document, revisionClass, revision, structure), viewClass, view);
  }

  // The structure only leads to the document here, and the revision is used as given.
  void Make(Object* structure, Object* revision, Object*& view) {
    Object* const document = steps_.GetDocument(structure);
    MakeView(document, revision, FindViewClass(kind_), view);
  }

 private:
  // A known kind names its view class itself, as that needn't follow the name of the structure.
  // Any other structure class X gets XRevisionView.
  ClassDescriptor const& FindViewClass(String const& structureClass) {
    Kind const* const kind = FindKindOfStructure(structureClass.View());
    return steps_.FindClass(kind ? String(kind->view) : structureClass + "RevisionView");
  }

  Object* MakeRevision(Object* document, ClassDescriptor const& revisionClass, String const& name,
                       Object* structure) {
    std::unique_ptr<Object> made = steps_.Make(revisionClass, kind_, "Revision");
    steps_.SetText(made.get(), u"revision", name);
    steps_.Attach(made.get(), document);
    // If this fails, `made` deletes the revision, as one without a structure ends all searches for its name.
    steps_.AddReference(made.get(), u"masterRef", structure);
    return made.release();
  }

  Object* UseRevision(Object* document, ClassDescriptor const& revisionClass, String const& name,
                      Object* structure) {
    Object* const found = FindRevision(document, revisionClass.GetClass(), name, structure);
    return found ? found : MakeRevision(document, revisionClass, name, structure);
  }

  // Clears the caller's pointer first, so that it doesn't keep an old object if making the view
  // fails. Keep comes last, when the view has its owner and its references.
  void MakeView(Object* document, Object* revision, ClassDescriptor const& viewClass, Object*& view) {
    view = nullptr;
    Output made(view, steps_.Make(viewClass, kind_, "RevisionView"));
    Object* const owner = usesGraph_ ? UseInstanceGraph(document) : document;
    steps_.Attach(view, owner);
    steps_.AddReference(view, u"revisionRef", revision);
    if (usesGraph_) steps_.AddReference(owner, u"rootRefs", view);
    made.Keep();
  }

  // Finds the graph in the definition that fits the kind and makes only what is missing. `kind_`
  // can be a caller's name such as "Plant" or a structure class such as "WorkArea", so both
  // lookups are tried.
  Object* UseInstanceGraph(Object* document) {
    Kind const* const viewKind = FindKind(kind_.View());
    Kind const* const kind = viewKind ? viewKind : FindKindOfStructure(kind_.View());
    if (!kind || kind->definition.empty()) {
      steps_.Fail("Cannot put " + kind_ + "RevisionViews under an InstanceGraph.");
    }
    if (Object* const definition = FindChild(document, kind->definition)) {
      Object* const graph = FindChild(definition, u"InstanceGraph");
      return graph ? graph : steps_.Attach(MakeOf("InstanceGraph", "a"), definition);
    }
    // Both are made before either is attached, so a failure to make the graph leaves no empty
    // definition in the document.
    std::unique_ptr<Object> definition = MakeOf(String(kind->definition), "a");
    std::unique_ptr<Object> graph = MakeOf("InstanceGraph", "an");
    return steps_.Attach(std::move(graph), steps_.Attach(std::move(definition), document));
  }

  std::unique_ptr<Object> MakeOf(String const& className, char const* article) {
    return steps_.Make(steps_.FindClass(className), className, "", article);
  }

  Steps& steps_;
  // Refers to the caller's string, which can be a temporary such as the one made from "Product".
  // That lives until the end of the full expression, so a ViewMaker must be made and used in one
  // statement.
  String const& kind_;
  bool usesGraph_;
};

}  // namespace

// --- Products ---

Result CreateProduct(Object* document, String const& productId, String const& revision,
                     Object*& productRevisionView, Configuration* configuration) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"document", Is(document, u"Document")},
                          {"productId", !productId.IsEmpty()},
                          {"revision", !revision.IsEmpty()}});
    ViewMaker(steps, "Product", IsOn(configuration, kProductInGraph))
        .Make(document, productId, revision, productRevisionView);
  });
}

// The product is known, so only its revision is looked up or, if missing, made.
Result CreateProduct(Object* product, String const& revision, Object*& productRevisionView,
                     Configuration* configuration) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"revision", !revision.IsEmpty()}, {"product", Is(product, u"Product")}});
    ViewMaker(steps, "Product", IsOn(configuration, kProductInGraph))
        .Make(product, revision, productRevisionView);
  });
}

// Makes only a view. The product is needed all the same, as Make gets the document through it, so
// a revision whose masterRef leads nowhere fails.
Result CreateProduct(Object* productRevision, Object*& productRevisionView, Configuration* configuration) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"productRevision", Is(productRevision, u"ProductRevision")}});
    Object* const product = steps.Read(productRevision, u"masterRef").object;
    steps.Require(product, "Could not get the Product.");
    ViewMaker(steps, "Product", IsOn(configuration, kProductInGraph))
        .Make(product, productRevision, productRevisionView);
  });
}

// --- Structures of every kind ---

Result CreateStructure(Object* document, String const& subClass, String const& structureId,
                       String const& revision, Object*& revisionView, Configuration* configuration) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"document", Is(document, u"Document")},
                          {"subClass", !subClass.IsEmpty()},
                          {"structureId", !structureId.IsEmpty()},
                          {"revision", !revision.IsEmpty()}});
    // `subClass` is passed on as the caller wrote it, so the kind given for messages stays "Plant"
    // even where a WorkArea is made.
    ViewMaker(steps, subClass, IsOn(configuration, kStructureInGraph))
        .Make(document, structureId, revision, revisionView);
  });
}

Result CreateStructure(Object* structure, String const& revision, Object*& revisionView,
                       Configuration* configuration) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments(
        {{"revision", !revision.IsEmpty()}, {"structure", IsKindOf(structure, u"Structure")}});
    // The kind comes from the object's own class, so the classes of the revision and the view
    // follow from the structure.
    ViewMaker(steps, structure->GetClassName(), IsOn(configuration, kStructureInGraph))
        .Make(structure, revision, revisionView);
  });
}

Result CreateStructure(Object* structureRevision, Object*& revisionView, Configuration* configuration) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"structureRevision", IsKindOf(structureRevision, u"StructureRevision")}});
    // The structure is read for two reasons: its class selects the class of the view, and it leads
    // to the document.
    Object* const structure = steps.Read(structureRevision, u"masterRef").object;
    steps.Require(structure, "Could not get the Structure.");
    ViewMaker(steps, structure->GetClassName(), IsOn(configuration, kStructureInGraph))
        .Make(structure, structureRevision, revisionView);
  });
}

}  // namespace orvane_api
