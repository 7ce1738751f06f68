#pragma once

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/enum_base.h"
#include "orvane/model/internal/classes/class_table.h"
#include "orvane/model/internal/trees/open_children.h"
#include "orvane/model/object.h"

namespace orvane60 {
class IdObject;
}

/// Implements the accessors of generated classes, once for each kind of field. A generated class has one of
/// the objects below for each of its fields, and each accessor is one call of that object.
namespace orvane_api::access {

/// A field of a generated class.
class Field {
 public:
  constexpr Field(FieldTable const& table, FieldPlace const& place) : table_(table), place_(place) {}

  int Has(Object const& object) const;
  Result Unset(Object& object) const;

 protected:
  /// Null when a newer version of the class no longer has the field.
  FieldDescriptor* GetDescriptor() const { return place_.load(std::memory_order_relaxed); }
  char const* GetName() const { return table_.name; }

 private:
  friend class Access;

  FieldTable const& table_;
  FieldPlace const& place_;
};

/// A single number; a logical is an `int`.
template <class Value>
class Number : public Field {
 public:
  using Field::Field;
  Value Get(Object const& object) const;
  Result Set(Object& object, Value value) const;
};

class Text : public Field {
 public:
  using Field::Field;
  String Get(Object const& object) const;
  Result Set(Object& object, String const& text) const;
};

/// A value that callers pass and get as an object: an array of numbers, a vector or a transform.
template <class Value>
class Compound : public Field {
 public:
  using Field::Field;
  Result Get(Object const& object, Value& value) const;
  Result Set(Object& object, Value const& value) const;
};

/// A fixed number of values, in a buffer of the caller's that holds `count` of them.
template <class Value>
class Buffer : public Field {
 public:
  using Field::Field;
  Result Get(Object const& object, Value* values, int count) const;
  Result Set(Object& object, Value const* values, int count) const;
};

template <class Value>
class Enumeration : public Text {
 public:
  using Text::Text;
  Value Get(Object const& object) const { return Value(Text::Get(object)); }
  Result Set(Object& object, Value const& value) const { return Text::Set(object, value.ToString()); }
};

/// A field that holds children: a single one, or a list.
class Elements : public Field {
 public:
  using Field::Field;

 protected:
  OpenChildren GetAll(Object const& object) const { return OpenChildren(object, GetDescriptor()); }
  Object* GetAt(Object const& object, int index) const;
  Result Attach(Object& object, Object* child) const;
  /// Null when the child can't be made or the field can't take it.
  Object* Make(Object& object) const;
  void DeleteAt(Object& object, int index) const;
  static void Delete(Object& object, Object* child);
  void DeleteAll(Object& object) const;
  static Result Refuse(Object const& object, char const* childName);
};

template <class T>
class Child : public Elements {
 public:
  using Elements::Elements;
  T* Add(Object& object) const { return GetAt(object, 0) ? nullptr : static_cast<T*>(Make(object)); }
  T* Get(Object const& object) const { return static_cast<T*>(GetAt(object, 0)); }
  Result Set(Object& object, T* child) const { return Attach(object, child); }
  void Delete(Object& object) const { DeleteAll(object); }
};

template <class T>
class Children : public Elements {
 public:
  using Elements::DeleteAll;
  using Elements::Elements;
  Result Add(Object& object, T* child) const { return Attach(object, child); }
  T* Add(Object& object) const { return static_cast<T*>(Make(object)); }
  T* Get(Object const& object, int index) const { return static_cast<T*>(GetAt(object, index)); }
  void Get(Object const& object, Array<T*>& children) const {
    children.RemoveAll();
    for (Object* child : GetAll(object)) children.Add(static_cast<T*>(child));
  }
  int Count(Object const& object) const { return GetAll(object).GetSize(); }
  /// Throws `Exception` 16 for an index outside the list.
  void Delete(Object& object, int index) const { DeleteAt(object, index); }
  void Delete(Object& object, T* child) const { Elements::Delete(object, child); }

  // For a list in which most objects have only one child.

  /// Refuses a second child. `name` is what the message calls it.
  Result SetOnly(Object& object, T* child, char const* name) const {
    return Count(object) == 0 ? Attach(object, child) : Refuse(object, name);
  }
  /// Does nothing unless there is exactly one child.
  void DeleteOnly(Object& object) const {
    if (Count(object) == 1) DeleteAt(object, 0);
  }
};

/// A reference by URI.
class Uri : public Field {
 public:
  using Field::Field;
  Result Get(Object const& object, Handle& handle) const;
  String Get(Object const& object) const;
  Result Set(Object& object, Handle const& handle) const;
  Result Set(Object& object, String const& uri) const;
  Result Delete(Object& object) const { return Unset(object); }
  Result Resolve(Object& object, Handle& handle, Configuration* configuration) const;
};

/// References by URI. An index outside the list gives error 16, or the exception 16 where there is no
/// `Result`.
class Uris : public Field {
 public:
  using Field::Field;
  Result Add(Object& object, Reference const& reference) const;
  Result Get(Object const& object, int index, Handle& handle) const;
  String Get(Object const& object, int index) const;
  Result Set(Object& object, int index, Reference const& reference) const;
  /// Makes this the only reference in the list; a refused one changes nothing.
  Result SetOnly(Object& object, Reference const& reference) const;
  Result Delete(Object& object, int index) const;
  Result DeleteAll(Object& object) const { return Unset(object); }
  int Count(Object const& object) const;
  Result Resolve(Object& object, int index, Handle& handle, Configuration* configuration) const;
};

/// A reference by id. Functions that return an `int` return 1 for success and 0 for failure.
class IdRef : public Field {
 public:
  using Field::Field;
  String Get(Object const& object) const;
  int Set(Object& object, String const& id) const;
  int Set(Object& object, orvane60::IdObject* target) const;
  void Remove(Object& object) const { Unset(object); }
  orvane60::IdObject* Resolve(Object& object) const;
};

/// References by id. Functions that can't return a failure throw `Exception` 16 for an index outside.
class IdRefs : public Field {
 public:
  using Field::Field;
  int Add(Object& object, Reference const& reference) const;
  int Add(Object& object, orvane60::IdObject* target) const;
  String Get(Object const& object, int index) const;
  void Get(Object const& object, Array<String>& ids) const;
  int Set(Object& object, int index, Reference const& reference) const;
  int Set(Object& object, int index, orvane60::IdObject* target) const;
  int Count(Object const& object) const;
  void Remove(Object& object, String const& id) const;
  void Remove(Object& object, int index) const;
  void Remove(Object& object, orvane60::IdObject* target) const;
  void RemoveAll(Object& object) const { Unset(object); }
  orvane60::IdObject* Resolve(Object& object, int index) const;
  void Resolve(Object& object, Array<orvane60::IdObject*>& targets) const;
};

/// The reference to a document that holds the object's data: its URI, the data loaded from there, and whether
/// to load it with the object. Data in a format other than the library's own is passed by pointers.
class ExternalReference : public Field {
 public:
  using Field::Field;
  /// Both append to the array.
  Result Get(Object const& object, Array<Handle>& handles) const;
  Result Resolve(Object& object, Array<Handle>& handles, Configuration* configuration) const;
  Result Set(Object& object, Reference const& reference) const;
  Result Set(Object& object, String const& uri) const;
  Result Delete(Object& object) const;
  int Has(Object const& object) const;
  String GetURI(Object const& object) const;
  int GetLoad(Object const& object) const;
  void SetLoad(Object& object, int load) const;

  int Count(Object const& object) const;
  /// Null for an index outside the list.
  void* GetData(Object const& object, int index) const;
  void AddData(Object& object, void* data) const;
  void SetData(Object& object, int count, void* const* data) const;
  /// Hands the handles over to the caller and keeps the URI.
  void Detach(Object& object, Array<Handle>& handles) const;
};

}  // namespace orvane_api::access

/// What the generated sources use.
namespace orvane_api::generated {

namespace access = orvane_api::access;
using orvane_api::ClassTable;
using orvane_api::EnumTable;
using orvane_api::FieldPlace;
using orvane_api::FieldTable;
using orvane_api::kMainNamespace;
using orvane_api::ModuleNode;
using orvane_api::ModuleTable;
using orvane_api::NamespaceTable;
using enum orvane_api::FieldKind;

/// The value of a class's variable until the class is registered.
inline constexpr short kUnregisteredClass = -999;

template <class T>
Object* Make() {
  return New<T>();
}

/// Gives a new object to an owner, if there is one. Throws `Exception` 2 when the owner refuses it.
void AttachTo(Object& object, Object* owner);

}  // namespace orvane_api::generated
