#pragma once

#include "orvane/core/export.h"
#include "orvane/core/string.h"

namespace orvane_api {

class EnumTable;

/// A value of one enumeration: an entry of the enumeration's table of texts, or a text outside it.
class ORVANE_EXPORT EnumBase {
 public:
  virtual ~EnumBase() = default;

  /// Returns 0 and changes nothing for a text outside the table; null and an empty `String` mean "unset".
  virtual int Set(char const* value);
  virtual int Set(String const& value);

  String const& ToString() const;

  /// Returns the field type for the next enumeration, by which its fields are registered.
  static int Init();

 protected:
  /// The index of an entry in the table. Constants made with it need no code at start-up.
  enum class Entry : int {};

  EnumBase() = default;
  constexpr EnumBase(EnumTable const& table, Entry entry)
      : table_(&table), position_(static_cast<int>(entry)) {}
  /// Keep a text outside the table as it is. Null and an empty `String` mean "unset".
  EnumBase(EnumTable const& table, char const* text);
  EnumBase(EnumTable const& table, String const& text);
  EnumBase(EnumBase const&) = default;
  EnumBase& operator=(EnumBase const&) = default;

  /// Both throw an `Exception` of code 2 for a text outside the table.
  void Assign(char const* text);
  void Assign(String const& text);

  /// Whether both are entries of the same text, or the same text outside their tables.
  bool Equals(EnumBase const& other) const;

 private:
  EnumTable const* table_ = nullptr;
  int position_ = -1;  // in the table; -1 for a text outside it
  String other_;       // a text outside the table
};

}  // namespace orvane_api
