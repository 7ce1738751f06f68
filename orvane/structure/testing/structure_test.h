#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <regex>
#include <string>
#include <vector>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/load.h"
#include "orvane/documents/testing/messages.h"
#include "orvane/documents/testing/sample_document.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// Documents of these tests are written as their elements alone: `Load` adds the rest.
class StructureTest : public ::testing::Test {
 protected:
  /// Replaces the document, and returns it.
  Object* Load(std::string const& elements) {
    Object* loaded = nullptr;
    Result const result = LoadDocument(WrapElements(elements).c_str(), Configuration(), loaded);
    EXPECT_TRUE(result.Ok()) << JoinMessages(result);
    document.reset(loaded);
    return loaded;
  }
  Object* Get(char const* id) { return document->ResolveId(id); }

  /// An element with all below it, as short as it can be written.
  static std::string Print(Object const* object) {
    if (!object) return "null";
    Configuration options;
    options.Set("adapters/ORVANE/export/prolog", "false");
    String text;
    object->GetXML(text, &options);
    std::string const xml = std::regex_replace(ToUtf8(text.View()), std::regex("\n| xmlns=\"[^\"]*\""), "");
    return std::regex_replace(xml, std::regex("(<\\w[^<>]*)></\\w+>"), "$1/>");
  }
  /// All elements of the document.
  std::string PrintAll() const {
    std::string const text = Print(document.get());
    std::size_t const start = text.find('>') + 1;
    return text.substr(start, text.rfind('<') - start);
  }
  /// The classes of all elements below an object.
  static std::string PrintClasses(Object const* object) {
    std::string classes;
    std::string const text = Print(object);
    std::regex const tag("<(\\w+)");
    for (std::sregex_iterator each(++text.begin(), text.end(), tag), end; each != end; ++each) {
      classes += (classes.empty() ? "" : " ") + each->str(1);
    }
    return classes;
  }
  static std::string Ids(Array<Object*> const& objects) {
    std::string ids;
    for (Object const* object : objects) ids += (ids.empty() ? "" : " ") + ToUtf8(object->GetId().View());
    return ids;
  }

  std::unique_ptr<Object> document;
  Configuration options;
};

}  // namespace orvane_api
