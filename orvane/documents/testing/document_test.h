/*
 * Gives tests a small product document as text and a fixture that loads, resolves and saves such
 * documents. Load and Resolve replace `messages` with those of their own call, so a test reads
 * them before the next one, while Save returns its messages directly. The fixture owns what it
 * loads, and the raw pointers it hands out hold until Delete or the end of the test. Helpers that
 * take an instance's id dereference the result of ResolveId at once, so the id must exist in the
 * document.
 */
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/core/testing/temporary_folder.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/load.h"
#include "orvane/documents/testing/messages.h"
#include "orvane/documents/testing/sample_document.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// A document of instances, each with its id and the part that it refers to, and of parts.
inline std::string MakeDocument(std::vector<std::pair<std::string, std::string>> const& instances,
                                std::vector<std::string> const& parts = {"id100"}) {
  std::string text = "\n<ProductDef id=\"id1\">\n<InstanceGraph id=\"id2\">";
  for (auto const& [id, part] : instances) {
    text += "\n<ProductInstance id=\"" + id + "\" instanceTypeRef=\"" + part + "\"></ProductInstance>";
  }
  for (std::string const& part : parts) {
    text += "\n<ProductRevisionView id=\"" + part + "\" name=\"" + part + "\"></ProductRevisionView>";
  }
  return WrapElements(text + "</InstanceGraph></ProductDef>");
}

class DocumentTest : public ::testing::Test {
 protected:
  Object* Load(std::string const& uri) {
    Object* document = nullptr;
    Result result = LoadDocument(uri.c_str(), options, document);
    messages = JoinMessages(result);
    // The pointer alone decides: a document that arrives together with errors is owned as well.
    if (document) Own(document);
    return document;
  }
  /// Deletes the document in the end.
  void Own(Object* document) { loaded_.emplace_back(document); }
  // Finds the owner by address and destroys the document with it. An address that isn't owned here
  // changes nothing.
  void Delete(Object* document) {
    std::erase_if(loaded_, [&](auto const& owned) { return owned.get() == document; });
  }
  std::string Save(Object* document, std::string const& path) {
    return JoinMessages(document->Save(path.c_str(), &options));
  }
  static Object* GetTarget(Object* document, char const* instance) {
    Reference reference;
    document->ResolveId(instance)->GetAttributeValue("instanceTypeRef", reference);
    return reference.GetHandle().GetObject();
  }
  static std::string GetText(Object* document, char const* instance) {
    String text;
    document->ResolveId(instance)->GetAttributeValue("instanceTypeRef", text);
    return ToUtf8(text.View());
  }
  Object* LoadFromItsFolder(char const* name) {
    std::filesystem::path const before = std::filesystem::current_path();
    // The working directory belongs to the whole process, so it is put back before the return.
    std::filesystem::current_path(folder / "");
    Object* document = Load(name);
    std::filesystem::current_path(before);
    return document;
  }
  Object* Resolve(Object* document, char const* instance) {
    Reference reference;
    Result result =
        document->ResolveId(instance)->ResolveAttributeValue("instanceTypeRef", reference, &options);
    messages = JoinMessages(result);
    return reference.GetHandle().GetObject();
  }

  TemporaryFolder folder;
  Configuration options;
  std::string messages;

 private:
  // Declared last and therefore destroyed first: the documents go while the options and the folder
  // still exist.
  std::vector<std::unique_ptr<Object>> loaded_;
};

}  // namespace orvane_api
