#pragma once

#include "orvane/core/containers.h"
#include "orvane/documents/internal/reference_data.h"
#include "orvane/documents/internal/writing/written_namespaces.h"

namespace orvane_api {

/// What a save has to know of a tree before it writes it.
struct TreeSurvey {
  /// A reference by URI that leads out of the document.
  struct Exit {
    ReferenceData reference;
    Object* document;  // of the target; null for data of other formats
  };

  NeededNamespaces namespaces;
  /// The first reference to each document, and all references to data of other formats.
  VectorOf<Exit> exits;
  bool hidesIds = false;  ///< Some elements are written without the id that they have.
};

/// Goes through the whole tree once. Gives an id to each reference's target without one: a load needs it.
TreeSurvey SurveyTree(Object* root);

}  // namespace orvane_api
