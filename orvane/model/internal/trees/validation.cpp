#include "orvane/model/internal/trees/validation.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/services.h"

namespace orvane_api {

namespace {

constexpr int kFinding = 515;
constexpr short kAnyClass = -999;

bool IsOption(Configuration* options, char const* path, char const* expected) {
  String value;
  auto getOption = GetDocumentServices().getOption;
  return getOption && getOption(options, path, value) && value == expected;
}

/// Calls the function for each two positions with equal items, in the order of the first and then of the
/// second.
template <class Item, class Hash, class Function>
void ForEachEqualPair(std::vector<Item> const& items, Hash hash, Function function) {
  if (items.size() < 2) return;
  std::unordered_multimap<std::size_t, std::size_t> later;
  for (std::size_t i = 0; i < items.size(); ++i) later.emplace(hash(items[i]), i);
  std::vector<std::size_t> equal;
  for (std::size_t i = 0; i < items.size(); ++i) {
    equal.clear();
    auto [first, last] = later.equal_range(hash(items[i]));
    for (auto entry = first; entry != last; ++entry) {
      if (entry->second > i && items[entry->second] == items[i]) equal.push_back(entry->second);
    }
    std::sort(equal.begin(), equal.end());
    for (std::size_t j : equal) function(i, j);
  }
}

class Validator {
 public:
  Validator(Object const* object, Configuration* options)
      : object_(const_cast<Object*>(object)),
        options_(options),
        className_(object->GetClassName()),
        checksTargets_(!IsOption(options, "validation/type_checking", "off")) {}

  Result Run() {
    ObjectAccessGuard store(object_);
    ClassDescriptorImpl* objectClass = store->GetClass();
    if (!objectClass) return result_;
    if (objectClass->GetDeprecated()) {
      Warn("<" + className_ + "> id=\"" + GetId() + "\" is a deprecated element");
    }
    for (FieldDescriptor* field : GetFieldsToCheck(*store, *objectClass))
      CheckField(field, *store->FindValue(field));
    return result_;
  }

 private:
  /// Those with values about which there is something to say, in the order of the class.
  static std::vector<FieldDescriptor*> GetFieldsToCheck(ClassData const& store,
                                                        ClassDescriptorImpl& objectClass) {
    std::vector<FieldDescriptor*> fields;
    for (FieldData const& value : store.GetValues()) {
      bool const leadsToObjects = value.HoldsElements() || value.HoldsIds() || value.HoldsURIs();
      if (value.HasValue() && (leadsToObjects || value.GetField()->GetDeprecated()) && value.IsSet())
        fields.push_back(value.GetField());
    }
    if (fields.size() < 2) return fields;
    auto const order = objectClass.GetAllFields();
    std::ranges::sort(fields, {}, [&](FieldDescriptor* field) { return std::ranges::find(order, field); });
    return fields;
  }

  void CheckField(FieldDescriptor* field, FieldData const& value) {
    if (field->GetDeprecated()) {
      Warn("<" + className_ + "> id=\"" + GetId() + "\" uses deprecated field (" + field->GetName() + ")");
    }
    if (field->GetName() == "locationRef" && object_->Is("ExternalFile")) return;
    switch (field->GetType()) {
      case kIdRefField:
      case kIdRefsField:
        return CheckIds(field, value);
      case kElementField:
      case kElementsField:
        return CheckChildren(field, value);
      case kUriField:
      case kUrisField:
        return CheckURIs(field);
    }
  }

  // --- References by id ---

  void CheckIds(FieldDescriptor* field, FieldData const& value) {
    std::vector<String> ids;
    for (StoredId id : value.GetIds()) ids.push_back(id.ToString());
    // Each target without an id gets a hash of its own: they count as different.
    auto const getHash = [](String const& id) {
      return id.IsEmpty() ? std::hash<void const*>()(&id) : std::hash<std::u16string_view>()(id.View());
    };
    ForEachEqualPair(ids, getHash, [&](std::size_t i, std::size_t) {
      Fail("Element id=" + GetId() + " has duplicate ids (" + ids[i] + ") in field " + field->GetName());
    });
    for (std::size_t i = 0; i < ids.size(); ++i) {
      if (!value.GetIds()[i].IsEmpty()) CheckId(field, ids[i]);
    }
  }

  void CheckId(FieldDescriptor* field, String const& id) {
    Object* target = object_->ResolveId(id);
    if (!target) {
      return Fail("Element id=" + GetId() + " has unresolved reference (" + field->GetName() +
                  ") to id=" + id);
    }
    if (!checksTargets_) return;
    short expected = field->GetClassValue();
    ClassDescriptorImpl* targetClass = ObjectAccessGuard(target)->GetClass();
    if ((expected == kAnyClass || target->IsSubClass(expected)) && field->IsAllowedClass(targetClass)) return;
    Fail(DescribeReference(field) + " of the wrong type (" + target->GetClassName() + "), id: " + id + ".");
  }

  // --- Children ---

  void CheckChildren(FieldDescriptor* field, FieldData const& value) {
    short const expected = field->GetClassValue();
    auto const isTopology = [&](Object* child) {
      ClassDescriptor* const representation = ClassDescriptor::FindByName("InternalRep");
      return representation && representation->GetClass() == expected && child->Is("FacetTopology");
    };
    for (Object* child : value.GetElements()) {
      if (child->IsSubClass(expected) || isTopology(child)) continue;
      Fail("Element id=" + GetId() + " has wrong child type, id=" + child->GetId());
    }
  }

  // --- References by URI ---

  void CheckURIs(FieldDescriptor* field) {
    // Resolving can load documents and change the store, so the value is looked up anew each time.
    ObjectAccessGuard store(object_);
    auto getReferences = [&] { return store->FindValue(field)->GetURIs(); };
    std::vector<Handle> targets;
    for (std::size_t i = 0; i < getReferences().size(); ++i)
      targets.push_back(Resolve(field, *getReferences()[i]));

    auto references = getReferences();
    // Each that has no target gets a hash of its own: they count as different.
    auto const getHash = [](Handle const& target) {
      return std::hash<void const*>()(IsEmpty(target) ? &target : target.GetData());
    };
    ForEachEqualPair(targets, getHash, [&](std::size_t i, std::size_t j) {
      Fail("Element id=" + GetId() + " has duplicate uri references " + references[i]->GetString() + " and " +
           references[j]->GetString() + " in field " + field->GetName());
    });
    for (std::size_t i = 0; i < targets.size(); ++i) CheckURI(field, *references[i], targets[i]);
  }

  Handle Resolve(FieldDescriptor* field, ExternalRep& reference) {
    Result result;
    if (auto resolve = GetDocumentServices().resolve) resolve(reference, object_, field, options_, 1, result);
    Handle target;
    if (result.HasError()) {
      result_.Merge(result);
    } else if (reference.IsResolved()) {
      reference.GetHandle(0, target);
    }
    return target;
  }

  void CheckURI(FieldDescriptor* field, ExternalRep const& reference, Handle const& target) {
    String const text = reference.GetString();
    if (IsEmpty(target)) {
      bool isLocal = text.StartsWith("#");
      String const message = DescribeUnresolved(field) + " to URI: " + text;
      return isLocal ? Fail(message) : Warn(message);
    }
    if (!reference.IsConsistent()) {
      Fail("<" + className_ + "> id=\"" + GetId() + "\" has invalid reference (" + field->GetName() +
           ") to local URI: " + text + ".");
    }
    short expected = field->GetClassValue();
    if (!checksTargets_ || expected == kAnyClass || !target.IsObject()) return;
    ClassDescriptorImpl* targetClass = GetReferredClass(target.GetObject());
    if (targetClass && targetClass->IsSubClass(expected) && field->IsAllowedClass(targetClass)) return;
    Fail(DescribeReference(field) + " of the wrong type (" + target.GetObject()->GetClassName() +
         ") to URI: " + text + ".");
  }

  /// The class of a target; an "ExternalReference" stands for an object of the class that its "type" names.
  static ClassDescriptorImpl* GetReferredClass(Object* target) {
    ClassDescriptorImpl* targetClass = ObjectAccessGuard(target)->GetClass();
    if (!targetClass || !(targetClass->GetName() == "ExternalReference") ||
        !targetClass->IsInFormatNamespace()) {
      return targetClass;
    }
    String type;
    target->GetAttributeValue("type", type);
    ClassDescriptor* named = type.IsEmpty() ? nullptr : ClassDescriptor::FindByName(type);
    return named ? named->GetImplementation() : targetClass;
  }

  static bool IsEmpty(Handle const& handle) { return !handle.GetData() && handle.GetFormat().IsEmpty(); }

  // --- Findings ---

  String GetId() const { return object_->GetId(); }

  String DescribeReference(FieldDescriptor* field) const {
    return "<" + className_ + "> id=\"" + GetId() + "\" has reference (" + field->GetName() + ")";
  }
  String DescribeUnresolved(FieldDescriptor* field) const {
    return "<" + className_ + "> id=\"" + GetId() + "\" has unresolved reference (" + field->GetName() + ")";
  }
  void Warn(String const& message) { result_.AddError(kFinding, ErrorSeverity::Warning, message); }
  void Fail(String const& message) { result_.AddError(kFinding, message); }

  Object* object_;
  Configuration* options_;
  String const& className_;
  bool checksTargets_;
  Result result_;
};

}  // namespace

Result ValidateObject(Object const* object, Configuration* options) {
  if (IsOption(options, "validation/resolve_external", "false")) {
    GetDocumentServices().setOption(options, "adapters/ORVANE/references", "off");
  }
  return Validator(object, options).Run();
}

}  // namespace orvane_api
