/*
 * Parses a text into a tree of elements that tests can search by element name and attribute. The
 * object owns the tree, so pointers from GetRoot and GetChildren end with it.
 */
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/load.h"
#include "orvane/documents/testing/messages.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// An XML text of any vocabulary, as the library's own parser reads it.
class Markup {
 public:
  explicit Markup(std::string const& text) {
    Configuration options;
    options.Set("adapters/ORVANE/ignore_unknown_elements", "false");
    options.Set("adapters/ORVANE/references", "off");
    Object* root = nullptr;
    String bytes;
    bytes.SetUTF8(text.data(), static_cast<int>(text.size()));
    Result const result = LoadDocument(bytes, options, root);
    // A failure is reported with the messages and the text but doesn't stop the test, so GetRoot
    // may return null afterwards.
    EXPECT_TRUE(root && result.Ok()) << JoinMessages(result) << "\n" << text;
    root_.reset(root);
  }
  ~Markup() {
    // The tree must go before the reset. Left to the member's own destructor, it would be deleted
    // after it.
    root_.reset();
    ClassDescriptor::Reset();
  }

  Object* GetRoot() const { return root_.get(); }

  static std::string GetName(Object const* element) { return ToUtf8(element->GetElementName().View()); }
  /// Empty for an attribute that isn't there.
  static std::string Get(Object const* element, char const* attribute) {
    String value;
    element->GetAttributeValue(attribute, value);
    return ToUtf8(value.View());
  }
  static std::vector<Object*> GetChildren(Object const* element, std::string const& name = {}) {
    Array<Object*> all;
    element->GetElements(all);
    std::vector<Object*> found;
    for (Object* child : all) {
      // An empty name accepts every child; any other must match exactly. The order of GetElements
      // is kept.
      if (name.empty() || GetName(child) == name) found.push_back(child);
    }
    return found;
  }

 private:
  std::unique_ptr<Object> root_;
};

}  // namespace orvane_api
