#pragma once

#include <string_view>

namespace orvane_api {

/// A schema file that the library brings along, so that others can import it from anywhere. Instances and
/// their texts live as long as the library.
class CarriedFile {
 public:
  CarriedFile(std::string_view name, std::string_view text);
  CarriedFile(CarriedFile const&) = delete;
  CarriedFile& operator=(CarriedFile const&) = delete;

  /// Null when there is none of that name.
  static CarriedFile const* Find(std::string_view name);
  std::string_view GetText() const { return text_; }

 private:
  std::string_view const name_;
  std::string_view const text_;
  CarriedFile const* const next_;
};

}  // namespace orvane_api
