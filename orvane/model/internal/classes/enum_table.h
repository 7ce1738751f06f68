#pragma once

#include <atomic>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "orvane/core/array.h"
#include "orvane/core/containers.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// The texts that an enumeration field takes, in order. A table never changes.
class ValueTable {
 public:
  ValueTable() = default;
  explicit ValueTable(Array<String> texts);
  /// Makes a table that all fields with these texts share.
  static std::shared_ptr<ValueTable const> MakeShared(Array<String> texts);

  Array<String> const& GetTexts() const { return texts_; }
  /// The position of a text, or -1. One hash.
  int Find(std::u16string_view text) const;

 private:
  Array<String> texts_;
  VectorOf<int> slots_;  // positions, -1 for an empty slot; a power of two
};

/// The texts of one generated enumeration, "unset" first, as constant data. They serve its values, its
/// constants and the fields that take them.
class EnumTable {
 public:
  /// `kind` is the variable that holds the kind of the enumeration's fields.
  constexpr EnumTable(char const* name, std::span<char const* const> texts, int const* kind)
      : name_(name), texts_(texts), kind_(kind) {}

  /// The name of the XML Schema type: "BoundingType".
  char const* GetName() const { return name_; }
  int GetKind() const { return *kind_; }

  /// The position of a text, or -1.
  int Find(char const* text) const;

  /// Each text once as a `String`, made on first use. They live as long as the library, so a value may keep
  /// the address of its text.
  ValueTable const& GetValues() const;

 private:
  char const* name_;
  std::span<char const* const> texts_;
  int const* kind_;
  mutable std::atomic<ValueTable const*> values_ = nullptr;
};

}  // namespace orvane_api
