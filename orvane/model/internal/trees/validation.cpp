/*
 * Checks a single object and returns the errors and warnings about it; of its children it looks
 * only at the classes. `ValidateObject` adjusts the options and runs a `Validator`, which picks
 * the fields worth checking and sends each to the check for ids, children or URIs. Checks of
 * references first look for duplicates, then at each target. The findings all go into one result,
 * and one allowance for duplicate pairs serves all fields. `Run` moves the result out, so a
 * `Validator` is good for one run.
 */
#include "orvane/model/internal/trees/validation.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/trees/findings.h"

namespace orvane_api {

namespace {

/// The load flag with which the options decide whether a reference may load its document.
constexpr int kAsOptionsSay = 1;
/// The room for long texts in the findings about one object.
constexpr std::size_t kRoom = 100'000;

// Also false if there is no service or it doesn't find the option. Type checking, for instance, is
// on unless the option says "off".
bool IsOption(Configuration* options, char const* path, char const* expected) {
  String value;
  auto getOption = GetDocumentServices().getOption;
  return getOption && getOption(options, path, value) && value == expected;
}

bool IsEmpty(String const& id) { return id.IsEmpty(); }
bool IsEmpty(Handle const& target) { return !target.GetData() && target.GetFormat().IsEmpty(); }

struct Hash {
  std::size_t operator()(String const& id) const { return std::hash<std::u16string_view>()(id.View()); }
  // Leaves out the format. Targets that differ only there get the same hash, and the comparison of
  // the handles decides.
  std::size_t operator()(Handle const& target) const { return std::hash<void const*>()(target.GetData()); }
};

/// Calls the function for the indices `i` < `j` of each two equal items, ordered by `i`, then by `j`. When it
/// returns false, goes on with the next `i`. Empty items aren't equal to any.
template <class Item, class Function>
void ForEachEqualPair(std::vector<Item> const& items, Function function) {
  if (items.size() < 2) return;
  // Going backwards, this holds the closest later index of each item. For A B A A, `next` becomes
  // 2, 0, 3, 0, which gives the pairs (0, 2), (0, 3) and (2, 3).
  std::unordered_map<Item, std::size_t, Hash> nearest;
  std::vector<std::size_t> next(items.size());  // the index of the next equal item, or 0
  for (std::size_t i = items.size(); i-- > 0;) {
    // A new entry of the map starts as 0. That can mark the end, because index 0 never comes after
    // another one.
    if (!IsEmpty(items[i])) next[i] = std::exchange(nearest[items[i]], i);
  }
  for (std::size_t i = 0; i < items.size(); ++i) {
    std::size_t j = next[i];
    while (j > 0 && function(i, j)) j = next[j];
  }
}

class Validator {
 public:
  // Resolving references can change the object's store, hence the cast. The options are kept as a
  // pointer and have to outlive the validator.
  Validator(Object const* object, Configuration* options)
      : object_(const_cast<Object*>(object)),
        options_(options),
        className_(object->GetClassName()),
        checksTargets_(!IsOption(options, "validation/type_checking", "off")) {}

  Result Run() {
    ObjectAccessGuard store(object_);
    ClassDescriptorImpl* objectClass = store->GetClass();
    // Without a class there are no rules to check against, so the result is empty.
    if (!objectClass) return {};
    if (objectClass->GetDeprecated()) {
      Warn(u"<", className_, u"> id=\"", GetId(), u"\" is a deprecated element");
    }
    // The list of fields is complete before the first check, and each value is looked up only when
    // its turn comes, because checking URIs can change the store.
    for (FieldDescriptor* field : GetFieldsToCheck(*store, *objectClass))
      CheckField(field, *store->FindValue(field));
    return std::move(result_);
  }

 private:
  /// The fields whose values need a check, in the order of the class.
  static std::vector<FieldDescriptor*> GetFieldsToCheck(ClassData const& store,
                                                        ClassDescriptorImpl& objectClass) {
    std::vector<FieldDescriptor*> fields;
    for (FieldData const& value : store.GetValues()) {
      bool const leadsToObjects = value.HoldsElements() || value.HoldsIds() || value.HoldsURIs();
      // A value that leads to no object matters only if its field is deprecated.
      if (value.HasValue() && (leadsToObjects || value.GetField()->GetDeprecated()) && value.IsSet())
        fields.push_back(value.GetField());
    }
    // Sorting searches the fields of the class for each comparison, which a single field can do
    // without.
    if (fields.size() < 2) return fields;
    auto const order = objectClass.GetAllFields();
    // Compares the positions that `find` returns, so the findings don't depend on the order in
    // which the values are stored.
    std::ranges::sort(fields, {}, [&](FieldDescriptor* field) { return std::ranges::find(order, field); });
    return fields;
  }

  void CheckField(FieldDescriptor* field, FieldData const& value) {
    if (field->GetDeprecated()) {
      Warn(u"<", className_, u"> id=\"", GetId(), u"\" uses deprecated field (", field->GetName(), u")");
    }
    // This reference may lead to a file of any kind.
    if (field->GetName() == "locationRef" && object_->Is("ExternalFile")) return;
    // Fields of other types are here only because they are deprecated, and need no more than the
    // warning above.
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
    // Keeps empty ids as well, so that an index means the same reference here and in
    // `value.GetIds()`.
    std::vector<String> ids;
    for (StoredId id : value.GetIds()) ids.push_back(id.ToString());
    ForEachEqualPair(ids, [&](std::size_t i, std::size_t) {
      Fail(u"Element id=", GetId(), u" has duplicate ids (", ids[i], u") in field ", field->GetName());
      return TakeFurtherPair();
    });
    for (std::size_t i = 0; i < ids.size(); ++i) {
      // An empty id names nothing, so it isn't reported as unresolved.
      if (!value.GetIds()[i].IsEmpty()) CheckId(field, ids[i]);
    }
  }

  void CheckId(FieldDescriptor* field, String const& id) {
    Object* target = object_->ResolveId(id);
    if (!target) {
      return Fail(u"Element id=", GetId(), u" has unresolved reference (", field->GetName(), u") to id=", id);
    }
    // Turning off type checking spares only the test of the class; a reference without a target is
    // still an error.
    if (!checksTargets_) return;
    short expected = field->GetClassValue();
    ClassDescriptorImpl* targetClass = ObjectAccessGuard(target)->GetClass();
    // With `kNoClass`, any class passes the first test, but the field can still refuse it in the
    // second.
    if ((expected == kNoClass || target->IsSubClass(expected)) && field->IsAllowedClass(targetClass)) return;
    FailForClass(field, *target, u"), id: ", id);
  }

  // --- Children ---

  void CheckChildren(FieldDescriptor* field, FieldData const& value) {
    for (Object* child : value.GetElements()) {
      // Applies even when type checking is off, which concerns only the targets of references.
      if (child->IsSubClass(field->GetClassValue())) continue;
      Fail(u"Element id=", GetId(), u" has wrong child type, id=", child->GetId());
    }
  }

  // --- References by URI ---

  void CheckURIs(FieldDescriptor* field) {
    // Resolving can load documents and change the store, so the value is looked up anew each time.
    ObjectAccessGuard store(object_);
    auto getReferences = [&] { return store->FindValue(field)->GetURIs(); };
    // Has one entry for each reference, an empty one if it isn't resolved, so the indices match
    // those of the references.
    std::vector<Handle> targets;
    // The size is read again each time, as loading a document may change the field.
    for (std::size_t i = 0; i < getReferences().size(); ++i)
      targets.push_back(Resolve(field, *getReferences()[i]));

    // Nothing below calls `resolve`, so from here on one look at the references is enough.
    auto references = getReferences();
    ForEachEqualPair(targets, [&](std::size_t i, std::size_t j) {
      Fail(u"Element id=", GetId(), u" has duplicate uri references ", references[i]->GetString(object_),
           u" and ", references[j]->GetString(object_), u" in field ", field->GetName());
      // The pair was reported before this is asked. Once the allowance is used up, the answer is
      // false and the search moves on to the next reference.
      return TakeFurtherPair();
    });
    for (std::size_t i = 0; i < targets.size(); ++i) CheckURI(field, *references[i], targets[i]);
  }

  Handle Resolve(FieldDescriptor* field, ExternalRep& reference) {
    Result result;
    // Without this service, only references that are already resolved get a target.
    if (auto resolve = GetDocumentServices().resolve)
      resolve(reference, object_, field, options_, kAsOptionsSay, result);
    Handle target;
    if (result.HasError()) {
      // Passes on why the resolution failed. The target stays empty, so `CheckURI` can add its own
      // finding about the same reference.
      result_.Merge(result);
    } else if (reference.IsResolved()) {
      reference.GetHandle(0, target);
    }
    return target;
  }

  void CheckURI(FieldDescriptor* field, ExternalRep const& reference, Handle const& target) {
    String const text = reference.GetString(object_);
    if (IsEmpty(target)) {
      // A schema gives classes, no target. If it can't be read, the resolution has said so.
      if (ObjectAccessGuard(object_)->GetClass()->HoldsSchemas()) return;
      // "#item" points into the same document and must exist there, so it is an error.
      // "second.xml#item" depends on another document and gives a warning.
      auto const severity = text.StartsWith("#") ? ErrorSeverity::Error : ErrorSeverity::Warning;
      return findings_.Add(severity, u"<", className_, u"> id=\"", GetId(), u"\" has unresolved reference (",
                           field->GetName(), u") to URI: ", text);
    }
    // Doesn't end the check, so the same reference can also be reported for its class.
    if (!reference.IsConsistent()) {
      Fail(u"<", className_, u"> id=\"", GetId(), u"\" has invalid reference (", field->GetName(),
           u") to local URI: ", text, u".");
    }
    short expected = field->GetClassValue();
    // Only an object has a class to compare; any other target is accepted. Unlike in `CheckId`,
    // `kNoClass` ends the check before the field is asked.
    if (!checksTargets_ || expected == kNoClass || !target.IsObject()) return;
    ClassDescriptorImpl* targetClass = GetReferredClass(target.GetObject());
    if (targetClass && targetClass->IsSubClass(expected) && field->IsAllowedClass(targetClass)) return;
    FailForClass(field, *target.GetObject(), u") to URI: ", text);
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
    // If "type" is empty or names no known class, the target is judged by its own class.
    return named ? named->GetImplementation() : targetClass;
  }

  // --- Findings ---

  String const& GetId() {
    // Asked for only when there is something to report, and then kept for the other findings.
    if (!id_) id_ = object_->GetId();
    return *id_;
  }
  // `kind` closes the bracket and introduces the reference, so one sentence serves both callers:
  // "(Tool), id: b." or "(Tool) to URI: #b."
  void FailForClass(FieldDescriptor* field, Object const& target, char16_t const* kind,
                    String const& reference) {
    Fail(u"<", className_, u"> id=\"", GetId(), u"\" has reference (", field->GetName(),
         u") of the wrong type (", target.GetClassName(), kind, reference, u".");
  }
  template <class... Texts>
  void Warn(Texts const&... message) {
    findings_.Add(ErrorSeverity::Warning, message...);
  }
  template <class... Texts>
  void Fail(Texts const&... message) {
    findings_.Add(ErrorSeverity::Error, message...);
  }
  /// Limits the findings: many equal references make far more pairs. Each is still reported in one pair.
  bool TakeFurtherPair() { return furtherPairs_ > 0 && furtherPairs_--; }

  Object* object_;
  Configuration* options_;
  String const& className_;
  bool checksTargets_;
  std::optional<String> id_;  // set by the first finding
  Result result_;
  // Writes into `result_`, so it has to be declared after it to be constructed later.
  Findings findings_{result_, kRoom};
  // Shared by all fields of the object. A field with 1,000 equal references has 499,500 pairs, far
  // too many to report.
  int furtherPairs_ = 1'000;
};

}  // namespace

Result ValidateObject(Object const* object, Configuration* options) {
  if (IsOption(options, "validation/resolve_external", "false")) {
    // Has to come before `Run`, which hands the same options to `resolve`. The setting isn't
    // undone, so it stays in the caller's options.
    GetDocumentServices().setOption(options, "adapters/ORVANE/references", "off");
  }
  return Validator(object, options).Run();
}

}  // namespace orvane_api
