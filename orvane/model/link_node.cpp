#include "orvane/model/link_node.h"

#include <mutex>

#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/services.h"

namespace orvane_api {
namespace {

// `constinit`, because global nodes in other files may be constructed before this file is initialised.
constinit LinkNode* head = nullptr;
constinit LinkNode* tail = nullptr;

}  // namespace

LinkNode::LinkNode(int (*registration)(void*), int kind)
    : registration_(registration), kind_(kind), isLinked_(true) {
  {
    std::lock_guard lock(ClassRegistry::Get().GetMutex());
    previous_ = tail;
    (tail ? tail->next_ : head) = this;
    tail = this;
  }
  if (kind_ == kClass) {
    ClassRegistry::Get().Announce(*this);
  } else if (auto add = GetDocumentServices().addPlugin) {
    add(*this);
  }
}

LinkNode::~LinkNode() {
  if (!isLinked_) return;
  {
    std::lock_guard lock(ClassRegistry::Get().GetMutex());
    (previous_ ? previous_->next_ : head) = next_;
    (next_ ? next_->previous_ : tail) = previous_;
  }
  if (!registered_) return;
  if (kind_ == kClass) {
    ClassRegistry::Get().Withdraw(*this);
  } else if (auto remove = GetDocumentServices().removePlugin) {
    remove(registered_);
  }
}

LinkNode* LinkNode::GetHeadNode() { return head; }

int LinkNode::Call(void* argument) { return registration_ ? registration_(argument) : 0; }

}  // namespace orvane_api
