#pragma once

#include <map>

#include "orvane/core/handle.h"
#include "orvane/core/internal/file_replacements.h"
#include "orvane/documents/internal/writing/reference_texts.h"

namespace orvane_api {

/// Saves the data of other formats that references lead to beside the documents that refer to it, unless it
/// is known to lie somewhere.
class ForeignSave {
 public:
  /// All must outlive the instance.
  ForeignSave(Adapter* transport, Configuration* options, URIResolver& resolver, SavePlan& plan,
              ReferenceTexts& texts)
      : transport_(transport),
        options_(options),
        resolver_(resolver),
        permission_(resolver, options),
        plan_(plan),
        texts_(texts) {}

  /// Must come before the document is written.
  void SaveTargets(SavePlan::Document& document, Result& result);
  /// The files that were written. They wait until all others are, too.
  FileReplacements& GetFiles() { return files_; }
  /// From now on the data is known as what lies there.
  void Register();

 private:
  void SaveTarget(SavePlan::Document& document, ReferenceData const& reference, Result& result);
  Pointer FindPlace(Handle const& document) const;

  Adapter* transport_;
  Configuration* options_;
  URIResolver& resolver_;
  Permission permission_;
  SavePlan& plan_;
  ReferenceTexts& texts_;
  FileReplacements files_;
  std::map<Handle, Pointer> places_;  // of what was saved here
};

}  // namespace orvane_api
