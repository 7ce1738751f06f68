#include "orvane/model/internal/trees/copy.h"

#include <algorithm>
#include <memory>

#include "orvane/core/containers.h"
#include "orvane/core/internal/codes.h"
#include "orvane/model/generic_object.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/id_value.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/trees/ownership.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/target_format.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {

namespace {

class Copier {
 public:
  explicit Copier(unsigned flags) : flags_(flags) {}

  Result Run(Object const* source, Object*& copy) {
    copy = root_ = CopyAlone(source).release();
    if (!copy) return result_;
    Remember(source, copy);
    if (flags_ & Object::kCopyDeep) CopyBelow(const_cast<Object*>(source));
    ConnectReferences(source);
    IdTable* const ids = ObjectAccessGuard(root_)->GetIdTable();
    if (ids && !(flags_ & kCopyWithoutIds)) ids->RaiseHighestNumber(highestNamed_);
    return result_;
  }

 private:
  struct Pair {
    Object* source;
    Object* copy;
  };
  struct Place {
    Object* copy;
    FieldDescriptor* field;
  };

  void CopyBelow(Object* source) {
    // The pairs lead from the root to the object whose children are being copied.
    VectorOf<Pair> path = {{source, root_}};
    TreeWalker walker;
    walker.Enter(source);
    while (Object* child = walker.Next()) {
      while (path.back().source != walker.GetHolder()) path.pop_back();
      std::unique_ptr<Object> copy = CopyAlone(child);
      if (!copy || !AttachCopy(copy.get(), path.back().copy, walker.GetField())) continue;
      Remember(child, copy.get());
      path.push_back({child, copy.release()});
      walker.Enter(child);
    }
  }

  bool AttachCopy(Object* copy, Object* owner, FieldDescriptor* field) {
    bool const isLikeSource = !(flags_ & Object::kCopyAsElement);
    if (isLikeSource && AppendChild(copy, owner, field, UseIdTable(root_))) return true;
    Result attached = Attach(copy, owner, field->GetName(), Misfit::kError, false);
    result_.Merge(attached);
    if (!attached.HasError()) return true;
    while (!withReferences_.empty() && withReferences_.back().copy == copy) withReferences_.pop_back();
    return false;
  }

  std::unique_ptr<Object> CopyAlone(Object const* source) {
    ClassDescriptorImpl* copyClass = ChooseClass(source);
    std::unique_ptr<Object> copy(copyClass ? copyClass->MakeObject() : nullptr);
    if (!copy) {
      result_.AddError(kFailure, "Unable to create class: \"" + source->GetClassName() + "\".");
      return nullptr;
    }
    copy->SetUserPointer(source->GetUserPointer());
    ObjectAccessGuard from(source), to(copy.get());
    CopyId(*from, *to);
    // Goes by index, because resolving a reference can reallocate the values.
    for (std::size_t i = 0; i < from->GetValues().size(); ++i) {
      FieldData const& value = from->GetValues()[i];
      bool const isThere = keepsEmpty_ ? value.HasValue() : value.IsSet();
      if (isThere && !value.HoldsElements()) CopyValue(*from, value.GetField(), *to);
    }
    highestNamed_ = std::max(highestNamed_, GetHighestNamed(*to));
    return copy;
  }

  ClassDescriptorImpl* ChooseClass(Object const* source) {
    ClassDescriptorImpl* sourceClass = ObjectAccessGuard(source)->GetClass();
    if (!(flags_ & Object::kCopyAsElement) || !sourceClass) return sourceClass;
    String const name = source->GetElementName();
    ClassDescriptor* known = ClassDescriptor::FindByName(name);
    return known ? known->GetImplementation() : MakeElementClass(name, *sourceClass);
  }

  /// A class of the element's name, in which every attribute is a text.
  static ClassDescriptorImpl* MakeElementClass(String const& name, ClassDescriptorImpl& sourceClass) {
    ClassRegistry& registry = ClassRegistry::Get();
    ClassDescriptorImpl* made = registry.Create();
    made->SetName(name);
    if (sourceClass.IsForeign()) made->SetForeign();
    made->SetNamespace(sourceClass.GetNamespace(), sourceClass.GetNamespacePrefix());
    made->SetGenericMakeFunction(GenericObject::MakeFunction);
    made->SetBaseClass("Object");
    for (FieldDescriptor* field : sourceClass.GetAllFields()) {
      if (!field->IsElement()) made->RegisterField(field->GetName(), kStringField);
    }
    return registry.Register(made);
  }

  /// The copy's id counts as set by the caller, even if the library generated the original's id.
  void CopyId(ClassData& from, ClassData& to) const {
    if (flags_ & kCopyWithoutIds) return;
    ClassDescriptorImpl* sourceClass = from.GetClass();
    StoredId id = from.GetStoredId();
    if (id.IsEmpty() || !sourceClass->IsIdObject() || sourceClass->IsDocumentBase()) return;
    to.SetIdAlone(id.IsNumber() ? StoredId::FromNumber(id.GetNumber(), false) : id.Share());
  }

  void CopyValue(ClassData& from, FieldDescriptor* field, ClassData& to) {
    if (field->IsReference() && !(flags_ & Object::kCopyReferenceTexts)) {
      Array<Reference> resolved;
      GetValue(from, field, resolved, true);
    }
    FieldData const& value = *from.FindValue(field);
    // A word that the enumeration lacks is set as a text, which adds a warning for the copy, too.
    bool const isForeignWord = value.GetValueForm() == ValueForm::kEnumeration && !value.GetEntry();
    bool const isOfOther = from.GetClass() != to.GetClass() && field != FieldDescriptor::GetSchemaField();
    if (field->HasDefault() || isForeignWord || isOfOther) {
      return CopyText(from, field, to);
    }

    FieldData* copy = to.GetOrAddValue(field);
    copy->Copy(value);
    if (copy->HoldsIds()) {
      bool isNamed = !(flags_ & kCopyWithoutIds);
      if (isNamed) {
        for (StoredId& id : copy->EditIds()) isNamed &= NameTarget(id);
      }
      if (!isNamed) withReferences_.push_back({to.GetObject(), field});
    } else if (copy->HoldsURIs()) {
      if (flags_ & Object::kCopyReferenceTexts) {
        for (ExternalRep* reference : copy->GetURIs()) reference->DropTarget();
      } else {
        withReferences_.push_back({to.GetObject(), field});
      }
    }
  }

  void CopyText(ClassData& from, FieldDescriptor* field, ClassData& to) {
    String text;
    GetValue(from, field, text);
    bool const isValue = text.IsEmpty() ? keepsEmpty_ : !field->IsImplied(text.View());
    if (isValue) result_.Merge(SetValue(to, field->GetName(), text));
  }

  /// Replaces a link to an object by the object's id. In the copied tree, the id then leads to the copy of
  /// that object, if there is one. Returns false when the object has no id yet.
  static bool NameTarget(StoredId& id) {
    if (!id.IsLink()) return true;
    StoredId const value = IdValue(id)->Share();
    if (value.IsEmpty()) return false;
    id.Replace(value);
    return true;
  }

  /// Redirects references from their targets to the copies of these, where there are any.
  void ConnectReferences(Object const* source) {
    Object const* const sourceRoot = source->GetRoot();
    for (Place const& place : withReferences_) {
      ObjectAccessGuard copy(place.copy);
      if (copy->FindValue(place.field)->HoldsIds()) {
        ConnectIds(*copy, place.field, source);
      } else {
        ConnectURIs(*copy, place.field, sourceRoot, source == sourceRoot);
      }
    }
  }

  void ConnectIds(ClassData& copy, FieldDescriptor* field, Object const* source) {
    for (std::size_t i = 0; i < copy.FindValue(field)->GetIds().size(); ++i) {
      StoredId const named = copy.FindValue(field)->GetIds()[i];
      Object* target = named.GetObject();
      if (flags_ & kCopyWithoutIds) {
        if (!target) target = ObjectAccessGuard(source)->ResolveId(named);
        if (Object* const copied = FindCopy(target)) target = copied;
      } else {
        target = FindCopy(target);
      }
      if (!target) continue;
      // This can reallocate the values, so they are looked up again.
      StoredId const id = StoredId::FromLink(ObjectAccessGuard(target)->ShareLink());
      copy.FindValue(field)->EditIds()[i].Replace(id);
    }
  }

  void ConnectURIs(ClassData& copy, FieldDescriptor* field, Object const* sourceRoot, bool isWhole) {
    for (ExternalRep* reference : copy.FindValue(field)->GetURIs()) {
      Object* const target = reference->GetObject();
      // The text then names a missing element of the copy, not one of the original document.
      if (!target && isWhole && !reference->GetFragment(sourceRoot).IsUnset()) reference->DropTarget();
      if (!target) continue;
      Object* const copied = target->GetRoot() == sourceRoot ? FindNamedCopy(target) : nullptr;
      copied ? SetTargetObject(*reference, copy.GetObject(), copied) : HoldTarget(root_, target);
    }
  }

  Object* FindNamedCopy(Object const* source) const {
    ObjectAccessGuard const store(source);
    StoredId const id = store->GetStoredId();
    bool const hasName = !id.IsEmpty() && !(flags_ & kCopyWithoutIds);
    return hasName ? ObjectAccessGuard(root_)->ResolveId(id) : FindCopy(source);
  }

  /// Remembers copies that `ConnectReferences` can't find by their ids.
  void Remember(Object const* source, Object* copy) {
    ObjectAccessGuard store(source);
    bool const isNameless = store->GetStoredId().IsEmpty() && store->GetExtension(ClassData::kLink);
    if (isNameless || (flags_ & kCopyWithoutIds)) copies_[source] = copy;
  }
  /// The copy that `Remember` got for an object, or null.
  Object* FindCopy(Object const* source) const {
    auto const found = copies_.find(source);
    return found == copies_.end() ? nullptr : found->second;
  }

  unsigned flags_;
  bool const keepsEmpty_ = KeepsEmptyAttributes();
  Object* root_ = nullptr;
  Result result_;
  std::uint32_t highestNamed_ = 0;
  VectorOf<Place> withReferences_;
  HashMapOf<Object const*, Object*> copies_;  // of objects that have no ids to be found by
};

}  // namespace

Result CopyObject(Object const* source, Object*& copy, unsigned flags) {
  return Copier(flags).Run(source, copy);
}

}  // namespace orvane_api
