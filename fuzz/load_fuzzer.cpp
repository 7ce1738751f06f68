// Loads whatever it is given as a document, from a text or from a file. What the library writes of the tree
// must read as the same tree.
//
// The last byte of the input chooses how, by the bits of a digit: "0", or the line feed that ends a file, for
// a text without options.
#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/pointer.h"
#include "orvane/core/testing/temporary_folder.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/load.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

using Tree = std::unique_ptr<Object>;

std::string ToBytes(String const& text) { return ToUtf8(text.View()); }

/// Opens the files of one folder; nothing else that a document names, here or on the web.
class FolderResolver : public URIResolver {
 public:
  explicit FolderResolver(TemporaryFolder const& folder) : folder_(folder / "") {}

  void Process(PluginProcessData* data) override {
    if (data->operation != kOpen || IsInFolder(Pointer(*data->Get<String>(kPathKey))))
      URIResolver::Process(data);
  }

 private:
  bool IsInFolder(Pointer const& place) const {
    std::filesystem::path const path = ToBytes(place.GetFullPath());
    return place.GetScheme().IsEmpty() && place.GetQuery().IsEmpty() && path.parent_path() / "" == folder_;
  }

  std::filesystem::path const folder_;
};

constexpr unsigned kAsFile = 1;

/// The bits behind `kAsFile` choose one option each.
void SetOptions(Configuration& options, unsigned choice) {
  struct {
    char const* path;
    char const* value;
  } const choices[] = {
      {"ignore_unknown_elements", "false"},
      {"import/multiple_sub_elements", "none"},
      {"empty_attributes", "treat_as_set"},
      {"validation/load_save", "minimal"},
      {"references", "off"},
      {"export/line_break", "80"},
      {"char_filter", "true"},
  };
  for (auto const& [path, value] : choices) {
    choice >>= 1;
    if (choice & 1) options.Set("adapters/ORVANE/" + String(path), value);
  }
}

/// The value of a field: for references, what they lead to.
std::string DescribeValue(Object* object, String const& field, String const& text, Configuration& options) {
  Array<Reference> references;
  object->ResolveAttributeValue(field, references, &options);
  std::string value;
  for (Reference const& reference : references) {
    Object* const target = reference.GetHandle().GetObject();
    value += " " + ToBytes(target ? target->GetClassName() + " " + target->GetId() : reference.GetString());
  }
  return references.GetSize() > 0 ? value : ToBytes(text);
}

/// All that the tree holds.
std::string Describe(Object* root, Configuration& options) {
  std::string text;
  std::vector<Object*> open = {root};
  while (!open.empty()) {
    Object* const object = open.back();
    open.pop_back();
    Array<FieldType> fields;
    object->GetChildElementTypes(fields);
    Array<Object*> children;
    for (FieldType const& field : fields) object->GetElementsByField(field.name, children);
    open.insert(open.end(), children.begin(), children.end());

    text += ToBytes(object->GetClassName()) + " with " + std::to_string(children.GetSize()) + " children\n";
    Map<String, String> values;
    object->GetAttributeValues(values);
    for (int i = 0; i < values.GetSize(); ++i) {
      String const& name = values.GetKey(i);
      text += "  " + ToBytes(name) + "=" + DescribeValue(object, name, values.GetValue(i), options) + "\n";
    }
  }
  return text;
}

Tree Load(String const& uri, Configuration const& options) {
  Object* document = nullptr;
  LoadDocument(uri, options, document);
  return Tree(document);
}

void ExpectEqual(std::string const& first, std::string const& second) {
  if (first == second) return;
  std::fprintf(stderr, "--- written:\n%s\n--- after another load:\n%s\n", first.c_str(), second.c_str());
  std::abort();
}

void TestText(std::string const& bytes, Configuration& options) {
  String text;
  text.Set(bytes.data(), static_cast<int>(bytes.size()), String::kLocalCodePage);
  if (!text.View().starts_with(u'<')) return;  // it would be taken for a path
  Tree const document = Load(text, options);
  if (!document) return;
  String saved, savedAgain;
  if (!document->GetXML(saved, &options).Ok()) std::abort();
  Tree const loaded = Load(saved, options);
  if (!loaded || !loaded->GetXML(savedAgain, &options).Ok()) std::abort();
  ExpectEqual(ToBytes(saved), ToBytes(savedAgain));
  ExpectEqual(Describe(document.get(), options), Describe(loaded.get(), options));
}

/// The document can refer to itself by its own name and, as "b.xml", to a second copy.
void TestFile(std::string const& bytes, TemporaryFolder const& folder, Configuration& options) {
  folder.Write("a.xml", bytes);
  std::filesystem::create_symlink("a.xml", folder / "b.xml");
  Tree const document = Load((folder / "a.xml").c_str(), options);
  if (!document) return;
  if (!document->Save((folder / "c.xml").c_str(), &options).Ok()) std::abort();
  FolderResolver resolver(folder);  // which doesn't know that document
  options.Set("uri_resolver/instance", "", &resolver);
  Tree const loaded = Load((folder / "c.xml").c_str(), options);
  if (!loaded || !loaded->Save((folder / "d.xml").c_str(), &options).Ok()) std::abort();
  ExpectEqual(folder.Read("c.xml"), folder.Read("d.xml"));
}

/// Where the element that begins at `start` ends, more or less.
std::size_t FindEndOfElement(std::string const& text, std::size_t start) {
  int depth = 0;
  for (std::size_t tag = start; tag != text.npos; tag = text.find('<', tag + 1)) {
    std::size_t const end = text.find('>', tag);
    if (end == text.npos) break;
    if (text[tag + 1] == '/') {
      --depth;
    } else if (text[end - 1] != '/') {
      ++depth;
    }
    if (depth <= 0) return end + 1;
  }
  return text.size();
}

}  // namespace
}  // namespace orvane_api

extern "C" int LLVMFuzzerTestOneInput(std::uint8_t const* data, std::size_t size) {
  using namespace orvane_api;
  if (size == 0) return 0;
  std::string const bytes(reinterpret_cast<char const*>(data), size - 1);
  unsigned const choice = data[size - 1] == '\n' ? 0 : data[size - 1] ^ '0';
  TemporaryFolder const folder;
  FolderResolver resolver(folder);
  Configuration options;
  options.Set("uri_resolver/instance", "", &resolver);
  SetOptions(options, choice);
  if (choice & kAsFile) {
    TestFile(bytes, folder, options);
  } else {
    TestText(bytes, options);
  }
  ClassDescriptor::Reset();
  return 0;
}

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t most);

/// Hardly any change of single bytes makes another document: every second one copies or removes an element.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t most,
                                               unsigned seed) {
  std::minstd_rand random(seed);
  std::string text(reinterpret_cast<char const*>(data), size);
  auto findTag = [&] { return text.find('<', random() % (text.size() + 1)); };
  std::size_t const start = findTag();
  if (random() % 2 == 0 || start == text.npos) return LLVMFuzzerMutate(data, size, most);

  std::string const element = text.substr(start, orvane_api::FindEndOfElement(text, start) - start);
  if (random() % 4 == 0) text.erase(start, element.size());
  std::size_t const place = findTag();
  if (place != text.npos) text.insert(place, element);
  text.resize(std::min(text.size(), most));
  std::copy(text.begin(), text.end(), data);
  return text.size();
}
