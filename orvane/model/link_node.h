#pragma once

#include "orvane/core/export.h"

namespace orvane_api {

/// Announces a class or a plug-in to the library. A global instance is enough: the registries call its
/// function when somebody first needs what it registers, also when its library is loaded late, and take that
/// away again when the instance goes.
class ORVANE_EXPORT LinkNode {
 public:
  enum Kind { kClass = 0, kPlugin = 1 };

  /// `registration` answers nonzero when it described its class (given a `ClassRegistrationRecord`) or its
  /// plug-in (given a `PluginDescriptor`).
  LinkNode(int (*registration)(void*), int kind);
  /// A copy announces nothing and takes nothing away; assignment changes nothing.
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
