#pragma once

#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/handle.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// What a path selection found, in order.
struct ORVANE_EXPORT SelectionData {
  SelectionData() = default;
  /// A handle that isn't an object handle gives a null object.
  SelectionData(Array<String> const& strings, Array<Handle> const& handles);

  Array<String> strings;
  Array<Object*> objects;
};

/// The result of a path selection over a tree of objects: strings and objects.
class ORVANE_EXPORT Selection {
 public:
  /// Nothing selected.
  Selection() = default;
  explicit Selection(SelectionData const& data) : data_(data) {}

  /// Both give the first string or object. If there is none, they return 0 and don't change the argument.
  int Get(String& text) const;
  int Get(Object*& object) const;
  /// Both append all strings or objects, and return 0 if there are none.
  int Get(Array<String>& strings) const;
  int Get(Array<Object*>& objects) const;

 private:
  SelectionData data_;
};

}  // namespace orvane_api
