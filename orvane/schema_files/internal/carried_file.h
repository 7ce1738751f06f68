#pragma once

#include <memory>
#include <string_view>

#include "orvane/schema_files/internal/schema_element.h"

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

  /// Whether a stream holds the same, as copies of the file do. The stream then starts anew.
  bool IsIn(Stream& stream) const;
  /// The text never changes, so it is parsed once. Null when that fails, as without memory. Calls come one at
  /// a time, since the adapter for schemas serves one thread.
  std::shared_ptr<SchemaElement const> GetRoot(Result& result) const;
  /// Gives back the memory of all roots that no schema uses.
  static void ForgetRoots();

 private:
  std::string_view const name_;
  std::string_view const text_;
  CarriedFile const* const next_;
  mutable std::shared_ptr<SchemaElement const> root_;
};

}  // namespace orvane_api
