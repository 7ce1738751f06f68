#pragma once

#include <utility>

#include "orvane/core/internal/file_replacements.h"
#include "orvane/documents/internal/plugins/adapter_record.h"

namespace orvane_api {

/// While an instance lives, the files that a transport writes don't take their places at once, but wait in
/// `files`. With `areNew`, they mustn't replace any.
class WaitingFiles {
 public:
  WaitingFiles(Adapter* transport, FileReplacements& files, bool areNew)
      : record_(transport ? AdapterRecord::Of(*transport) : none_),
        formerFiles_(std::exchange(record_.replacements, &files)),
        wereNew_(std::exchange(record_.opensNewFiles, areNew)) {}
  WaitingFiles(WaitingFiles const&) = delete;
  WaitingFiles& operator=(WaitingFiles const&) = delete;
  ~WaitingFiles() {
    record_.replacements = formerFiles_;
    record_.opensNewFiles = wereNew_;
  }

 private:
  AdapterRecord none_;
  AdapterRecord& record_;
  FileReplacements* formerFiles_;
  bool wereNew_;
};

}  // namespace orvane_api
