#pragma once

#include <cstdint>
#include <span>

#include "orvane/core/allocator.h"
#include "orvane/core/result.h"
#include "orvane/core/transf.h"
#include "orvane/core/vector.h"
#include "orvane/model/internal/class_descriptor_impl.h"
#include "orvane/model/internal/field_data.h"

namespace orvane_api {

class Configuration;
class IdTable;
struct SideRecord;
class TraverseContext;

/// The store behind an object: its class, its place in the tree, its id and its values. A document has millions, so
/// it holds nothing that most objects don't need; the rest lies in a side record.
class ClassData : public Allocator {
 public:
  explicit ClassData(Object* object);
  ~ClassData();

  // --- Class ---

  /// Binds the class on first use, which gives documents their stamps; null when no class has the object's value.
  ClassDescriptorImpl* GetClass();
  short GetClassValue() const;
  void SetClassValue(short value);

  // --- Values by field: the road of generated accessors, reader and writer ---

  /// The values in the order in which their fields first got one.
  std::span<FieldData> GetValues();
  FieldData* FindValue(FieldDescriptor const* field);
  /// The record of a field, made when there is none.
  FieldData& GetOrAddValue(FieldDescriptor* field);

  /// Each answers false when the field has neither value nor default, or no value of this form.
  bool GetValue(FieldDescriptor* field, int& value);
  bool GetValue(FieldDescriptor* field, double& value);
  bool GetValue(FieldDescriptor* field, String& value);
  bool GetValue(FieldDescriptor* field, Array<int>& values);
  bool GetValue(FieldDescriptor* field, Array<double>& values);
  bool GetValue(FieldDescriptor* field, Transf& value);
  bool GetValue(FieldDescriptor* field, Vector& value);

  // --- Values by name: what `Object` offers; a given field saves the look-up ---

  template <class Value>
  Result GetAttributeValue(String const& name, Value& value, FieldDescriptor* field = nullptr);
  template <class Value>
  Result SetAttributeValue(String const& name, Value const& value, FieldDescriptor* field = nullptr);

  // --- Tree ---

  Object* GetObject() const { return object_; }
  Object* GetOwner() const { return owner_; }
  Object* GetRoot() const;

 private:
  Object* owner_ = nullptr;
  Object* object_;
  FieldData* values_ = nullptr;
  SideRecord* side_ = nullptr;
  StoredId id_;
  std::int16_t class_;
  std::uint16_t elementName_ = 0;
  std::uint16_t valueCount_ = 0;
  std::uint16_t valueCapacity_ = 0;
  std::uint32_t flags_ = 0;
  std::uint32_t position_ = 0;  // in the owner's list
};
static_assert(sizeof(ClassData) == 56);

}  // namespace orvane_api
