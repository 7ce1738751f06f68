/*
 * Turns text into documents and deltas for tests, and documents back into text. LoadDocumentOf and
 * LoadDeltaOf complete their argument to a whole document and pass it to LoadText. A load or write
 * that fails marks the running test as failed but does not stop it.
 */
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/string_constant.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/load.h"
#include "orvane/documents/testing/messages.h"
#include "orvane/documents/testing/sample_document.h"
#include "orvane/schema60/delta.h"

namespace orvane_api {

inline std::unique_ptr<Object> LoadText(std::string const& text,
                                        Configuration const& options = Configuration()) {
  // Stays null unless the load sets it, so after a failure the caller may get a null pointer.
  Object* document = nullptr;
  Result const result = LoadDocument(text.c_str(), options, document);
  EXPECT_TRUE(result.Ok()) << JoinMessages(result) << "\n" << text;
  return std::unique_ptr<Object>(document);
}

inline std::string WriteText(Object const& document) {
  String text;
  Result const result = document.GetXML(text, nullptr);
  EXPECT_TRUE(result.Ok()) << JoinMessages(result);
  return ToUtf8(text.View());
}

/// Options with which documents keep elements that no class describes.
inline Configuration const& KeepUnknown() {
  // Made once, at the first call; all callers share it.
  static Configuration const options = [] {
    Configuration made;
    made.Set("adapters/ORVANE/ignore_unknown_elements", "false");
    return made;
  }();
  return options;
}

/// A document with these elements.
inline std::unique_ptr<Object> LoadDocumentOf(std::string const& elements) {
  return LoadText(WrapElements(elements));
}

/// The caller owns the delta.
inline orvane60::ORVANEDelta* LoadDeltaOf(std::string const& operations) {
  // The operations go in as raw XML, so the caller escapes special characters. An empty string
  // makes a delta without operations.
  std::unique_ptr<Object> delta =
      LoadText("<ORVANEDelta xmlns=\"" ORVANE_SCHEMAS "ORVANESchema\" schemaVersion=\"6\">" + operations +
               "</ORVANEDelta>");
  return dynamic_cast<orvane60::ORVANEDelta*>(delta.release());
}

}  // namespace orvane_api
