#pragma once

#include <memory>
#include <string_view>

#include "orvane/schema_files/internal/schema_element.h"

namespace orvane_api {

/// A schema file embedded in the library, so that others can import it from anywhere. Instances and their
/// texts live as long as the library.
class CarriedFile {
 public:
  CarriedFile(std::string_view name, std::string_view text);
  CarriedFile(CarriedFile const&) = delete;
  CarriedFile& operator=(CarriedFile const&) = delete;

  /// Null when there is none of that name.
  static CarriedFile const* Find(std::string_view name);
  std::string_view GetText() const { return text_; }

  /// Whether a stream has the same content, as copies of the file do. Rewinds the stream afterwards.
  bool IsIn(Stream& stream) const;
  /// The root element, parsed on the first call. Null when that fails, as without memory. Not thread-safe, as
  /// the schema adapter serves one thread at a time.
  std::shared_ptr<SchemaElement const> GetRoot(Result& result) const;
  /// Frees all roots that no schema uses.
  static void ForgetRoots();

 private:
  std::string_view const name_;
  std::string_view const text_;
  CarriedFile const* const next_;
  mutable std::shared_ptr<SchemaElement const> root_;
};

}  // namespace orvane_api
