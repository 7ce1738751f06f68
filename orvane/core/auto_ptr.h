#pragma once

#include "orvane/core/export.h"

namespace orvane_api {

/// Deletes the object that it holds.
template <class T>
class ORVANE_EXPORT AutoPtr {
 public:
  explicit AutoPtr(T* object = nullptr) : object_(object) {}
  AutoPtr(AutoPtr const&) = delete;
  AutoPtr& operator=(AutoPtr const&) = delete;
  virtual ~AutoPtr() { delete object_; }

  /// The held pointer itself. Assigning to it replaces the owned object without deleting the old one.
  virtual T*& Get() { return object_; }

 private:
  T* object_;
};

}  // namespace orvane_api
