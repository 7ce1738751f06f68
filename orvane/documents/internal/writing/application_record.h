#pragma once

#include "orvane/model/object.h"

namespace orvane_api {

/// Has a document's header name this library among the applications that made it, for as long as the instance
/// lives. A record that the document holds already is brought up to date, and stays.
class ApplicationRecord {
 public:
  explicit ApplicationRecord(Object* document);
  ApplicationRecord(ApplicationRecord const&) = delete;
  ApplicationRecord& operator=(ApplicationRecord const&) = delete;
  ~ApplicationRecord();

 private:
  Object* added_ = nullptr;  // what has to go again
};

}  // namespace orvane_api
