#pragma once

#include "orvane/model/object.h"

namespace orvane_api {

/// While an instance lives, the document's header names this library among the applications that made it. An
/// entry that was there before is updated, and stays.
class ApplicationRecord {
 public:
  explicit ApplicationRecord(Object* document);
  ApplicationRecord(ApplicationRecord const&) = delete;
  ApplicationRecord& operator=(ApplicationRecord const&) = delete;
  ~ApplicationRecord();

 private:
  Object* added_ = nullptr;  // that the destructor deletes
};

}  // namespace orvane_api
