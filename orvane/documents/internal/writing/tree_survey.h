#pragma once

#include "orvane/core/containers.h"
#include "orvane/documents/internal/reference_data.h"
#include "orvane/documents/internal/writing/written_namespaces.h"

namespace orvane_api {

/// What has to be known of a tree before it is written.
struct TreeSurvey {
  /// A reference by URI that leads out of the document.
  struct Exit {
    ReferenceData reference;
    Object* document;  // that it leads to; null for data of other formats
  };

  NeededNamespaces namespaces;
  /// The first that leads to each document, and all to other data.
  VectorOf<Exit> exits;
  bool hidesIds = false;  ///< Some elements are written without the id that they have.
};

/// Passes through the whole tree once, and gives an id to everything that references lead to, since nothing
/// is found without one.
TreeSurvey SurveyTree(Object* root);

}  // namespace orvane_api
