#pragma once

#include "orvane/core/export.h"

namespace orvane_api {

/// Registers a class or a plug-in with the library. A global instance is enough, also in a shared library
/// that is loaded later: the registries call its function when the class or plug-in is first needed, and
/// unregister it when the instance is destroyed.
class ORVANE_EXPORT LinkNode {
 public:
  enum Kind { kClass = 0, kPlugin = 1 };

  /// `registration` describes its class in a `ClassRegistrationRecord`, or its plug-in in a
  /// `PluginDescriptor`, and returns nonzero on success.
  LinkNode(int (*registration)(void*), int kind);
  /// A copy neither registers nor unregisters anything. Assignment changes nothing.
  LinkNode(LinkNode const& other)
      : next_(other.next_), registration_(other.registration_), kind_(other.kind_) {}
  LinkNode& operator=(LinkNode const&) { return *this; }
  virtual ~LinkNode();

  static LinkNode* GetHeadNode();
  LinkNode* GetNext() const { return next_; }
  int GetKind() const { return kind_; }
  int Call(void* argument);
  void SetObject(void* registered) { registered_ = registered; }

 private:
  friend class ClassRegistry;

  LinkNode* previous_ = nullptr;
  LinkNode* next_ = nullptr;
  int (*registration_)(void*);
  int kind_;
  void* registered_ = nullptr;
  bool isLinked_ = false;
  bool isPending_ = true;  // the registry hasn't called it yet
};

}  // namespace orvane_api
