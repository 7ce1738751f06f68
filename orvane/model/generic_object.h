#pragma once

#include "orvane/model/object.h"

namespace orvane_api {

class ClassDescriptorImpl;

/// An object of a class that was made at run time.
class ORVANE_EXPORT GenericObject : public Object {
 public:
  explicit GenericObject(ClassDescriptorImpl* objectClass);
  /// Throws `Exception` 2 when the owner refuses it.
  GenericObject(ClassDescriptorImpl* objectClass, Object* owner);

  /// Makes an object of a run-time class. Its C++ type is that of the nearest generated base class, or
  /// `GenericObject` if there is none.
  static Object* MakeFunction(ClassDescriptorImpl* objectClass);

 private:
  GenericObject(GenericObject const& other) = default;
  GenericObject& operator=(GenericObject const&) = default;
};

}  // namespace orvane_api
