/*
 * Reads and writes the fields of objects for the accessors of generated classes. A call opens the
 * object's store through an `Access`, asks it for the field's key and passes both to the value,
 * child or reference functions of the model. The key is the descriptor when the object takes the
 * field, otherwise the name. Reads of references look at the stored entries directly, while
 * changes go through the model. References by URI are resolved by a document service, with a small
 * cache in each thread; references by id are looked up through the object's own store.
 */
#include "orvane/schema60/internal/access.h"

#include <algorithm>
#include <cstdint>

#include "orvane/core/containers.h"
#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/model/internal/objects/id_value.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/model/internal/trees/ownership.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/values.h"
#include "orvane/schema60/main.h"

namespace orvane_api::access {
namespace {

// For a size of 3, the indexes 0 to 2 pass while -1 and 3 fail; an empty list accepts none.
bool IsInside(int index, std::size_t size) { return index >= 0 && static_cast<std::size_t>(index) < size; }

}  // namespace

/// An object's store, opened for one field. If the object's class lacks the field, it is looked up by name,
/// for the right error: a newer class has lost the field, or the caller cast the object to a wrong class.
class Access {
 public:
  // Keeps a bare pointer to the name. The `String` is filled in `GetKeyByName`, so the usual path
  // through the descriptor doesn't pay for it.
  Access(Object const& object, Field const& field)
      : store_(&object), field_(field.GetDescriptor()), fieldName_(field.GetName()) {}

  ClassData* operator->() const ORVANE_LENT { return store_.Get(); }
  ClassData& operator*() const ORVANE_LENT { return *store_; }
  FieldKey GetKey() {
    // A stored value already proves that the object takes the field, which saves the comparison of
    // classes. Without a descriptor there is nothing to compare, so the name is used.
    if (field_ && (store_->FindValue(field_) || HasClassOf(*field_))) return field_;
    return GetKeyByName();
  }
  /// Callers may cast wrongly, so a child's class can differ from its C++ type.
  FieldKey GetKeyFor(Object const& child) {
    // This guard on the child is a temporary and ends with the statement, so the child isn't held
    // open while the key is looked up.
    ClassDescriptorImpl* const childClass = ObjectAccessGuard(&child)->GetClass();
    ClassDescriptorImpl* const fieldClass = field_ ? field_->GetFieldClass() : nullptr;
    // An unknown class on either side counts as no fit. A child that doesn't fit is attached by
    // name, which leaves the refusal and its wording to the model.
    bool const fits = childClass && fieldClass && childClass->IsSubClass(fieldClass->GetClassValue());
    return fits ? GetKey() : GetKeyByName();
  }
  FieldDescriptor* GetField() const { return field_; }
  /// Null unless the object holds a value.
  FieldData* GetValue() const ORVANE_LENT {
    // Null has three causes here: no descriptor, nothing stored, or a stored entry that has no
    // value.
    FieldData* value = field_ ? store_->FindValue(field_) : nullptr;
    return value && value->HasValue() ? value : nullptr;
  }

 private:
  FieldKey GetKeyByName() {
    // The name goes into a member and not into a local variable, so it lives as long as this
    // `Access`, whatever the key keeps of it.
    name_ = fieldName_;
    return name_;
  }
  bool HasClassOf(FieldDescriptor const& field) const {
    ClassDescriptorImpl* const objectClass = store_->GetClass();
    // An id field is accepted whatever the object's class. Otherwise that class must be the
    // field's owner or derive from it.
    return field.IsId() ||
           (objectClass && field.GetOwner() && objectClass->IsSubClass(field.GetOwner()->GetClassValue()));
  }

  ObjectAccessGuard store_;
  FieldDescriptor* field_;
  char const* fieldName_;
  String name_;
};

// --- Values ---

int Field::Has(Object const& object) const {
  Access access(object, *this);
  return HasField(*access, access.GetKey(), kAttributes);
}

Result Field::Unset(Object& object) const {
  Access access(object, *this);
  return ResetValue(*access, access.GetKey());
}

// A newer version of a class may store a field's values in another form than the accessor expects.

static bool ReadNumber(FieldData const& data, int& value) {
  // On a mismatch `value` stays untouched and false sends `Number::Get` to the general conversion.
  if (data.GetValueForm() != ValueForm::kInt) return false;
  value = data.GetInt();
  return true;
}
static bool ReadNumber(FieldData const& data, double& value) {
  // The type of `value` picks the overload. An integer in storage is not converted here but left
  // to the general path as well.
  if (data.GetValueForm() != ValueForm::kDouble) return false;
  value = data.GetDouble();
  return true;
}

template <class Value>
Value Number<Value>::Get(Object const& object) const {
  Access access(object, *this);
  // This 0 is what callers get for a field with neither a value nor a default.
  Value value = 0;
  FieldData const* data = access.GetValue();
  // The short path: a number in the expected form needs neither a key nor a conversion.
  if (data && ReadNumber(*data, value)) return value;
  // The general read is needed for a value in another form or for a default. In the remaining case
  // it is skipped, as it could add nothing to the 0. Its result is dropped, because the return
  // type has no room for it.
  if (data || (access.GetField() && access.GetField()->HasDefault())) {
    GetValue(*access, access.GetKey(), value);
  }
  return value;
}

String Text::Get(Object const& object) const {
  Access access(object, *this);
  String text;
  GetValue(*access, access.GetKey(), text);
  return text;
}

template <class Value>
Result Compound<Value>::Get(Object const& object, Value& value) const {
  Access access(object, *this);
  return GetValue(*access, access.GetKey(), value);
}

/// A missing transform is an error, not a warning like any other missing value.
template <>
Result Compound<Transf>::Get(Object const& object, Transf& value) const {
  Access access(object, *this);
  Result const result = GetValue(*access, access.GetKey(), value);
  // Success together with messages is a warning: the read went through but gave no transform. That
  // case becomes a failure that names the field; other results pass unchanged.
  bool const isMissing = result.Ok() && result.NumberOfErrors() > 0;
  return isMissing ? Result(kFailure, String(GetName()) + " has not been set.") : result;
}

template <class Value>
Result Buffer<Value>::Get(Object const& object, Value* values, int count) const {
  Access access(object, *this);
  Array<Value> found;
  Result result = GetValue(*access, access.GetKey(), found);
  // The smaller of the two sizes protects the caller's buffer when more values are stored and the
  // source when fewer are. If nothing was found, the buffer keeps its contents, so callers must
  // look at the result.
  std::copy_n(found.begin(), std::min(found.GetSize(), count), values);
  return result;
}

namespace {

template <class Value>
Result SetValue(Object& object, Field const& field, Value const& value) {
  Access access(object, field);
  // The first argument is now the `ClassData` behind the object, so this call goes to the model's
  // overload and not back to this template.
  return SetValue(*access, access.GetKey(), value);
}

}  // namespace

Result Text::Set(Object& object, String const& text) const { return SetValue(object, *this, text); }

template <class Value>
Result Number<Value>::Set(Object& object, Value value) const {
  return SetValue(object, *this, value);
}

template <class Value>
Result Compound<Value>::Set(Object& object, Value const& value) const {
  return SetValue(object, *this, value);
}

template <class Value>
Result Buffer<Value>::Set(Object& object, Value const* values, int count) const {
  // A null pointer is allowed: the tests pass one to `SetAmbient`, get code 0 and find the field
  // unset.
  return SetValue(object, *this, Array<Value>(count, values));
}

// The bodies of these templates stand in this file only, so a type that a generated class uses
// must be listed here or the program won't link. The special `Compound<Transf>::Get` has to come
// before its instantiation.
template class Number<int>;
template class Number<double>;
template class Compound<Array<int>>;
template class Compound<Array<double>>;
template class Compound<Vector>;
template class Compound<Transf>;
template class Buffer<int>;
template class Buffer<double>;

// --- Children ---

Object* Elements::GetAt(Object const& object, int index) const { return GetAll(object).GetAt(index); }

Result Elements::Attach(Object& object, Object* child) const {
  // This check must come first, since `GetKeyFor` below dereferences the child.
  if (!child) return Result(kFailure);
  Access access(object, *this);
  // The qualification is needed: inside the class, the member `Attach` hides the function of the
  // same name.
  return orvane_api::Attach(child, &object, access.GetKeyFor(*child));
}

Object* Elements::Make(Object& object) const {
  Access access(object, *this);
  // Starts as null because the result of `AddElement` is dropped; the pointer is the caller's only
  // sign of failure.
  Object* child = nullptr;
  AddElement(&object, String(), access.GetKey(), child);
  return child;
}

void Elements::Delete(Object& object, Object* child) { object.DeleteElement(child); }

void Elements::DeleteAt(Object& object, int index) const {
  Object* child = GetAt(object, index);
  // `GetAt` gives null on both sides of the range, for -1 as for an index equal to the count, so
  // one test covers both.
  if (!child) throw Exception(Exception::kOutOfRange);
  Delete(object, child);
}

void Elements::DeleteAll(Object& object) const {
  Access access(object, *this);
  DeleteElementsByField(&object, access.GetKey());
}

Result Elements::Refuse(Object const& object, char const* childName) {
  // The child's name comes from the caller and not from the child, so a `ZQRep` is reported as an
  // `InternalRep`. The cast hands the format a plain C string.
  return Result(kFailure, String::Format("Cannot add child of type: %s to parent of type: %s.", childName,
                                         static_cast<char const*>(object.GetClassName())));
}

// --- References by URI ---

namespace {

/// The stored references of a field; none when it has no value.
std::span<ExternalRep* const> GetURIs(Access const& access ORVANE_LENT) {
  FieldData const* value = access.GetValue();
  // The span is a view into the object's storage, so take it again after anything that may change
  // the list. A value in another form looks like an empty list.
  return value && value->HoldsURIs() ? value->GetURIs() : std::span<ExternalRep* const>();
}

/// The target of a reference as far as it is known; empty before it is resolved.
void GetTarget(ExternalRep const& uri, Handle& handle) {
  // Clearing matters because the handle belongs to the caller and may still hold an earlier
  // target.
  if (!uri.GetHandle(0, handle)) handle.Clear();
}

}  // namespace

Result Uri::Get(Object const& object, Handle& handle) const {
  Access access(object, *this);
  // A stored reference counts as success even before it is resolved; the caller then gets an empty
  // handle and no error.
  if (auto const uris = GetURIs(access); !uris.empty()) {
    GetTarget(*uris[0], handle);
    return Result();
  }
  handle.Clear();
  Reference reference;
  // With no stored entry, this read serves only for its messages about the missing value;
  // `reference` is thrown away.
  return GetValue(*access, access.GetKey(), reference);
}

String Uri::Get(Object const& object) const {
  Access access(object, *this);
  String text;
  GetValue(*access, access.GetKey(), text);
  return text;
}

Result Uri::Set(Object& object, Handle const& handle) const {
  return SetValue(object, *this, Reference(handle));
}
Result Uri::Set(Object& object, String const& uri) const { return SetValue(object, *this, uri); }

Result Uri::Resolve(Object& object, Handle& handle, Configuration* configuration) const {
  Access access(object, *this);
  // A known target is returned at once, without using the configuration.
  if (auto const uris = GetURIs(access); !uris.empty() && uris[0]->IsResolved()) {
    GetTarget(*uris[0], handle);
    return Result();
  }
  Reference reference;
  Result result = GetValue(*access, access.GetKey(), reference, true, configuration);
  // Assigned even when the read failed, so the caller's old target doesn't survive an error.
  handle = reference.GetHandle();
  return result;
}

namespace {

Result AddReference(Object& object, Field const& field, Reference const& reference) {
  Access access(object, field);
  return AddReference(*access, access.GetKey(), reference);
}

/// The messages of reading a list, and the error for an index outside it.
Result OutOfRange(Access& access) {
  Array<Reference> references;
  // Reading comes first, so its messages stand before the 16. In the tests an unset list therefore
  // reports 7, while a list of three reports 16 for index 3.
  Result result = GetValue(*access, access.GetKey(), references);
  result.AddError(Exception::kOutOfRange);
  return result;
}

}  // namespace

Result Uris::Add(Object& object, Reference const& reference) const {
  return AddReference(object, *this, reference);
}

Result Uris::Get(Object const& object, int index, Handle& handle) const {
  Access access(object, *this);
  auto const uris = GetURIs(access);
  // The handle is left as it was for an index outside, unlike in `Uri::Get`, which clears it when
  // there is no value.
  if (!IsInside(index, uris.size())) return OutOfRange(access);
  GetTarget(*uris[index], handle);
  return Result();
}

String Uris::Get(Object const& object, int index) const {
  Access access(object, *this);
  auto const uris = GetURIs(access);
  if (!IsInside(index, uris.size())) throw Exception(Exception::kOutOfRange);
  return uris[index]->GetString(&object);
}

Result Uris::Set(Object& object, int index, Reference const& reference) const {
  Access access(object, *this);
  if (!IsInside(index, GetURIs(access).size())) return OutOfRange(access);
  return SetReferenceAt(*access, access.GetKey(), index, reference);
}

Result Uris::SetOnly(Object& object, Reference const& reference) const {
  return SetValue(object, *this, reference);
}

Result Uris::Delete(Object& object, int index) const {
  Access access(object, *this);
  if (!IsInside(index, GetURIs(access).size())) return OutOfRange(access);
  return RemoveReferenceAt(*access, access.GetKey(), index);
}

int Uris::Count(Object const& object) const {
  // The temporary `Access` lives until the end of the full expression, so the size is read while
  // the store is still open.
  return static_cast<int>(GetURIs(Access(object, *this)).size());
}

namespace {

using Indexes = VectorOf<std::uint32_t>;

/// The references of a list that have no target yet. Callers resolve one entry after the other, so each
/// thread caches some lists in which these are few.
Indexes FindOpen(Object const& object, std::span<ExternalRep* const> uris) {
  constexpr std::size_t kFew = 8;
  struct Known {
    // The object and the span are compared but not followed through an entry, so an entry may
    // outlive the object it was made for.
    Object const* object;
    std::span<ExternalRep* const> uris;
    Generation::Stamp stamp;
    std::size_t count;
    std::uint32_t open[kFew];
  };
  // An unused entry has a null object and so matches no list.
  static thread_local Known lists[4];
  static thread_local unsigned next = 0;

  // Taken before the references are examined and stored with the result. A cached entry therefore
  // counts only while `targets` gives out an equal stamp.
  Generation::Stamp const stamp = ObjectLink::targets.Take();
  auto const isThis = [&](Known const& list) {
    return list.stamp == stamp && list.object == &object && list.uris.data() == uris.data() &&
           list.uris.size() == uris.size();
  };
  Indexes open;
  // Cached indexes pass through this test as well, so references that were resolved since then
  // drop out. If 0, 1 and 2 were open and all got targets, a matching entry yields an empty list
  // after three checks.
  auto const addOpen = [&](std::uint32_t index) {
    if (!uris[index]->IsResolved()) open.push_back(index);
  };
  // A hit costs at most eight checks, however long the list is.
  if (auto const list = std::ranges::find_if(lists, isThis); list != std::end(lists)) {
    std::for_each_n(list->open, list->count, addOpen);
    return open;
  }
  for (std::uint32_t i = 0; i < uris.size(); ++i) addOpen(i);
  // A list with nine or more open references is not cached and is scanned again on the next call.
  // `Keep` is asked only when the entry would fit.
  if (open.size() <= kFew && ObjectLink::targets.Keep(stamp)) {
    // The four entries are reused in turn: the fifth list stored takes the place of the first.
    // Only the first `count` indexes of an entry mean anything.
    Known& list = lists[next++ % std::size(lists)] = {&object, uris, stamp, open.size(), {}};
    std::ranges::copy(open, list.open);
  }
  return open;
}

}  // namespace

Result Uris::Resolve(Object& object, int index, Handle& handle, Configuration* configuration) const {
  Access const access(object, *this);
  Result result;
  // Each call resolves all references of the list that it can.
  for (std::uint32_t const open : FindOpen(object, GetURIs(access))) {
    ExternalRep& uri = *GetURIs(access)[open];  // loading documents may have moved the list
    auto const resolve = GetDocumentServices().resolve;
    // Without a service the references stay open, and `Get` below returns an empty handle for
    // them. Messages of several entries gather in the one result.
    if (resolve) resolve(uri, &object, access.GetField(), configuration, 0, result);
  }
  // An error from any entry, even one other than `index`, ends the call with the handle untouched.
  // Otherwise `Get` checks the index and fills the handle.
  if (!result.HasError()) result.Merge(Get(object, index, handle));
  return result;
}

// --- References by id ---

namespace {

std::span<StoredId const> GetIds(Access const& access ORVANE_LENT) {
  FieldData const* value = access.GetValue();
  return value && value->HoldsIds() ? value->GetIds() : std::span<StoredId const>();
}

/// The target of a reference, which lies in the same tree; null when no object there has the id.
orvane60::IdObject* Find(Access const& access, StoredId id) {
  return static_cast<orvane60::IdObject*>(FindTarget(*access, id));
}

}  // namespace

String IdRef::Get(Object const& object) const {
  Access access(object, *this);
  auto const ids = GetIds(access);
  return ids.empty() ? String() : ids[0].ToString();
}

// A warning still counts as success, so an id that no object has is accepted with 1.
int IdRef::Set(Object& object, String const& id) const { return SetValue(object, *this, id).Ok(); }

int IdRef::Set(Object& object, orvane60::IdObject* target) const {
  if (target) return SetValue(object, *this, Reference(Handle(target))).Ok();
  // A null target means removal and reports success whatever `Unset` returns.
  Unset(object);
  return 1;
}

orvane60::IdObject* IdRef::Resolve(Object& object) const {
  Access access(object, *this);
  auto const ids = GetIds(access);
  // Null covers both an unset reference and an id that isn't found.
  return ids.empty() ? nullptr : Find(access, ids[0]);
}

int IdRefs::Add(Object& object, Reference const& reference) const {
  return AddReference(object, *this, reference).Ok();
}
int IdRefs::Add(Object& object, orvane60::IdObject* target) const {
  return Add(object, Reference(Handle(target)));
}

String IdRefs::Get(Object const& object, int index) const {
  Access access(object, *this);
  auto const ids = GetIds(access);
  if (!IsInside(index, ids.size())) throw Exception(Exception::kOutOfRange);
  return ids[index].ToString();
}

void IdRefs::Get(Object const& object, Array<String>& ids) const {
  Access access(object, *this);
  // Appends without emptying the array first, unlike `Children::Get`.
  for (StoredId id : GetIds(access)) ids.Add(id.ToString());
}

int IdRefs::Set(Object& object, int index, Reference const& reference) const {
  Access access(object, *this);
  // The index isn't checked here; `SetReferenceAt` refuses a wrong one and the caller sees 0.
  return SetReferenceAt(*access, access.GetKey(), index, reference).Ok();
}
int IdRefs::Set(Object& object, int index, orvane60::IdObject* target) const {
  return Set(object, index, Reference(Handle(target)));
}

int IdRefs::Count(Object const& object) const {
  return static_cast<int>(GetIds(Access(object, *this)).size());
}

void IdRefs::Remove(Object& object, int index) const {
  Access access(object, *this);
  if (!IsInside(index, GetIds(access).size())) throw Exception(Exception::kOutOfRange);
  RemoveReferenceAt(*access, access.GetKey(), index);
}

void IdRefs::Remove(Object& object, String const& id) const {
  Access access(object, *this);
  auto const ids = GetIds(access);
  // The text is converted once, before the search, and `wanted` holds the id until the function
  // returns.
  OwnId const wanted(StoredId::FromUTF16(id.View()));
  auto const found = std::ranges::find_if(ids, [&](StoredId each) { return IdValue(each)->Equals(*wanted); });
  // Removes the first match and leaves later duplicates; an id that isn't in the list changes
  // nothing.
  if (found != ids.end()) RemoveReferenceAt(*access, access.GetKey(), static_cast<int>(found - ids.begin()));
}

void IdRefs::Remove(Object& object, orvane60::IdObject* target) const {
  Access access(object, *this);
  RemoveReferenceTo(*access, access.GetKey(), target);
}

orvane60::IdObject* IdRefs::Resolve(Object& object, int index) const {
  Access access(object, *this);
  auto const ids = GetIds(access);
  // An index outside gives null here, where `Get` throws for it.
  return IsInside(index, ids.size()) ? Find(access, ids[index]) : nullptr;
}

void IdRefs::Resolve(Object& object, Array<orvane60::IdObject*>& targets) const {
  Access access(object, *this);
  // An id without an object adds a null, so the targets keep the same order and number as the ids.
  for (StoredId id : GetIds(access)) targets.Add(Find(access, id));
}

}  // namespace orvane_api::access

void orvane_api::generated::AttachTo(Object& object, Object* owner) {
  if (!owner) return;
  Result const result = object.SetOwner(owner);
  // The message of the refusal is kept, but its code is replaced by `kFailure`.
  if (result.HasError()) throw Exception(kFailure, result.GetMessage());
}
