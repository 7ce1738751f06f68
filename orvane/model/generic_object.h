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

  /// Makes an object of a run-time class: of the nearest generated class that it derives from, else a generic
  /// one.
  static Object* MakeFunction(ClassDescriptorImpl* objectClass);

 private:
  GenericObject(GenericObject const& other) = default;
  GenericObject& operator=(GenericObject const&) = default;
};

}  // namespace orvane_api
