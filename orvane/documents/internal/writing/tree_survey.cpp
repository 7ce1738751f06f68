/*
 * Walks a tree with a stack of its own and gathers what a save needs: the namespaces, the
 * references that lead out of the document, and whether some ids stay unwritten. What holds for a
 * whole class is worked out at its first object and then looked up. Targets of references wait in
 * batches, so the rest of them must be looked at before the survey is handed over. The walk also
 * changes the model: nameless targets get an id on the way.
 */
#include "orvane/documents/internal/writing/tree_survey.h"

#include <algorithm>
#include <cstdint>
#include <unordered_set>
#include <utility>

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/trees/tree_ids.h"

namespace orvane_api {
namespace {

class Surveyor {
  // `kUnknown` must stay zero: the entries by which `classes_` grows count as classes not looked
  // at yet.
  enum class ClassState : std::uint8_t { kUnknown, kHasIds, kHasNoIds };

 public:
  explicit Surveyor(Object* root) : documentRoot_(ObjectAccessGuard(root)->GetRoot()) {
    location_ = ObjectAccessGuard(root)->GetClass()->FindExactField(u"schemaLocation", kAttributes);
  }

  /// Looks at each object once and at nothing else, since there may be millions.
  TreeSurvey Run(Object* root) {
    VectorOf<Object*> open = {root};  // the next one last
    while (!open.empty()) {
      ObjectAccessGuard store(open.back());
      open.pop_back();
      if (store->IsNamelessTarget()) GenerateId(store->GetObject(), documentRoot_);
      AddClass(*store);
      for (FieldData const& value : store->GetValues()) {
        if (!value.HasValue()) continue;
        FieldDescriptor* const field = value.GetField();
        ValueForm const storage = field->GetValueForm();
        if (storage == ValueForm::kElement || storage == ValueForm::kElements) {
          std::size_t const first = open.size();
          for (Object* child : value.GetElements()) open.push_back(child);
          // The stack is taken from its end. Children a, b, c of one field are therefore turned to
          // c, b, a, so that a is looked at first.
          std::reverse(open.begin() + first, open.end());
          survey_.hidesIds = survey_.hidesIds || field->GetSuppressId();
          continue;
        }
        if (field == location_ || field->IsQualified()) AddNamespaceOf(field);
        if (storage == ValueForm::kUri || storage == ValueForm::kUris)
          AddReferences(store->GetObject(), value);
      }
    }
    // The last batch is seldom full, so it has to be worked off here, or its exits would be lost.
    LookAtTargets();
    // The result is moved out, so an instance is good for one run.
    return std::move(survey_);
  }

 private:
  void AddNamespace(Namespace* space) {
    // Some elements have no namespace.
    if (space && !space->GetURI().IsEmpty()) survey_.namespaces.ofElements.insert(space);
  }

  void AddClass(ClassData& store) {
    auto const value = static_cast<std::uint16_t>(store.GetClassValue());
    if (value >= classes_.size()) classes_.resize(value + 1);
    // This reference would dangle if `classes_` grew. Nothing below resizes it.
    ClassState& state = classes_[value];
    if (state == ClassState::kUnknown) {
      ClassDescriptorImpl* objectClass = store.GetClass();
      state = objectClass && objectClass->IsIdObject() ? ClassState::kHasIds : ClassState::kHasNoIds;
      if (objectClass) AddElementNamespaces(*objectClass);
    }
    // The class's state is shared, but ids belong to objects, so this is asked for each object of
    // a class without ids.
    if (state == ClassState::kHasNoIds && !store.GetStoredId().IsEmpty()) survey_.hidesIds = true;
  }

  /// Adds the namespace of a class, and those of the bases whose schemas declare some of its elements.
  void AddElementNamespaces(ClassDescriptorImpl& objectClass) {
    AddNamespace(Namespace::FindByURI(objectClass.GetNamespace()));
    for (FieldDescriptor const* field : objectClass.GetAllFields()) {
      bool const isDeclared = field->DeclaresElements() || field->GetType() == kContentElementField ||
                              (field->IsElement() && field->GetOwner()->IsGeneric());
      if (isDeclared && field->GetOwner() != &objectClass)
        AddNamespace(Namespace::FindByURI(field->GetOwner()->GetNamespace()));
    }
  }

  void AddNamespaceOf(FieldDescriptor* field) {
    if (field == location_) {
      // This attribute's namespace is found by its prefix and joins those of the elements, so it
      // isn't listed as a qualified attribute.
      AddNamespace(Namespace::FindByPrefix(field->GetNamespacePrefix().View()));
    } else if (qualified_.insert(field).second) {
      survey_.namespaces.ofAttributes.push_back(field);
    }
  }

  void AddReferences(Object* owner, FieldData const& value) {
    for (int index = 0; ExternalRep const* uri : value.GetURIs()) {
      // The index counts URIs that give no exit, too: when only the third one leads out, its
      // reference has index 2.
      ReferenceData const reference{owner, value.GetField(), index++};
      Handle first;
      if (Object* target = uri->GetObject()) {
        targets_.push_back({reference, target});
      } else if (uri->GetHandle(0, first) && !first.IsObject()) {
        // It is added at once, while targets that are objects wait for their batch. The exits are
        // thus not strictly in the order of the references.
        survey_.exits.push_back({reference, nullptr});
      }
    }
    // This is checked once for a whole field, so a long list of URIs can make a batch larger than
    // 512.
    if (targets_.size() >= 512) LookAtTargets();
  }

  /// Targets are scattered in memory. Read one right after the other, their cache misses overlap.
  void LookAtTargets() {
    for (auto const& [reference, target] : targets_) {
      ObjectAccessGuard store(target);
      Object* const document = store->GetRoot();
      if (document == documentRoot_) continue;
      // This comes before the check for known documents, since each target needs an id, not only
      // the first one in its document.
      if (store->IsNamelessTarget()) GenerateId(target, document);
      // For targets in documents A, A, B, A, the second A is caught by `recent_` without a lookup
      // and the last one by `reached_`. Two exits result.
      if (document == recent_ || !reached_.insert(document).second) continue;
      recent_ = document;
      survey_.exits.push_back({reference, document});
    }
    targets_.clear();
  }

  Object* const documentRoot_;
  FieldDescriptor* location_;
  VectorOf<ClassState> classes_;  // by class value
  std::unordered_set<FieldDescriptor*> qualified_;
  std::unordered_set<Object*> reached_;
  Object* recent_ = nullptr;  // many references in a row lead to one document
  VectorOf<std::pair<ReferenceData, Object*>> targets_;
  TreeSurvey survey_;
};

}  // namespace

TreeSurvey SurveyTree(Object* root) { return Surveyor(root).Run(root); }

}  // namespace orvane_api
