#pragma once

#include <string>
#include <unordered_map>

#include "orvane/core/string.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// By what other ids the references of a delta lead to their targets, once these lie in the document that it
/// is applied to.
class IdChanges {
 public:
  void Add(String const& former, String const& id) { changes_[std::u16string(former.View())] = id; }

  /// The text of a reference, or of several, with the ids that they have now.
  String Translate(String const& text) const;
  /// Has the references of an element follow.
  void Apply(Object* element) const;

 private:
  std::unordered_map<std::u16string, String> changes_;
};

}  // namespace orvane_api
