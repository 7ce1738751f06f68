#pragma once

#include <map>

#include "orvane/core/handle.h"
#include "orvane/core/internal/file_replacements.h"
#include "orvane/documents/internal/writing/reference_texts.h"

namespace orvane_api {

/// Saves data of other formats beside the documents that refer to it. Data whose place is known stays there.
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

  /// Must be called before the document is written.
  void SaveTargets(SavePlan::Document& document, Result& result);
  /// The written files. They take their places together with all others of the save.
  FileReplacements& GetFiles() { return files_; }
  /// Tells the resolver the places of the saved data.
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
