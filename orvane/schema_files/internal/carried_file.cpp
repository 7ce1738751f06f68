#include "orvane/schema_files/internal/carried_file.h"

namespace orvane_api {
namespace {

constinit CarriedFile const* files = nullptr;

}  // namespace

CarriedFile::CarriedFile(std::string_view name, std::string_view text)
    : name_(name), text_(text), next_(files) {
  files = this;
}

CarriedFile const* CarriedFile::Find(std::string_view name) {
  CarriedFile const* found = files;
  while (found && found->name_ != name) found = found->next_;
  return found;
}

}  // namespace orvane_api
