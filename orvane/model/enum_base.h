#pragma once

#include "orvane/core/string.h"

namespace orvane_api {

/// A value of one enumeration: an entry of the enumeration's table of texts, or a text outside it.
class ORVANE_EXPORT EnumBase {
 public:
  virtual ~EnumBase() = default;

  /// Answers 0 and changes nothing for a text outside the table; null means "unset".
  virtual int Set(char const* value) = 0;
  virtual int Set(String const& value) = 0;

  String const& ToString() const;

  /// Hands out the kind of the next enumeration: the type by which its fields are registered.
  static int Init();

 protected:
  EnumBase() = default;
  EnumBase(EnumBase const&) = default;
  EnumBase& operator=(EnumBase const&) = default;
};

}  // namespace orvane_api
