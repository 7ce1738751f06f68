// Loads the input as a document, from a text or from a file. What the library saves must load as the same
// tree, and its validation must not crash.
//
// The last byte of the input is a digit whose bits choose the options. "0", or the line feed that ends a
// file, stands for a text without options.
#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <optional>
#include <random>
#include <set>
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
#include "orvane/schema60/delta.h"
#include "orvane/validation/validate.h"

namespace orvane_api {
namespace {

using Tree = std::unique_ptr<Object>;

std::string ToBytes(String const& text) { return ToUtf8(text.View()); }

/// Opens only the files of one folder, whatever other files or web addresses a document refers to.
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
constexpr unsigned kMakesClasses = 2;

/// Each bit above `kAsFile` chooses one option.
void SetOptions(Configuration& options, unsigned choice) {
  struct {
    char const* path;
    char const* value;
  } const choices[] = {
      {"ignore_unknown_elements", "false"}, {"import/multiple_sub_elements", "none"},
      {"validation/load_save", "minimal"},  {"references", "off"},
      {"export/line_break", "80"},          {"char_filter", "true"},
  };
  for (auto const& [path, value] : choices) {
    choice >>= 1;
    if (choice & 1) options.Set("adapters/ORVANE/" + String(path), value);
  }
}

/// The value of a field; for references, the ids of their targets.
std::string DescribeValue(Object* object, String const& field, String const& text, Configuration& options) {
  Array<Reference> references;
  object->ResolveAttributeValue(field, references, &options);
  std::string value;
  for (Reference const& reference : references) {
    Object* const target = reference.GetHandle().GetObject();
    value += (value.empty() ? "" : " ") +
             ToBytes(target ? target->GetId() : Pointer(reference.GetString()).GetLocatorString());
  }
  return references.GetSize() > 0 ? value : ToBytes(text);
}

/// Describes the whole tree. Children are sorted by name: only those of the same name have an order.
std::string Describe(Object& root, Configuration& options) {
  std::string text;
  std::vector<Object*> open = {&root};
  while (!open.empty()) {
    Object* const object = open.back();
    open.pop_back();
    text += ToBytes(object->GetClassName()) + "\n";

    std::set<std::string> lines;
    Map<String, String> values;
    object->GetAttributeValues(values);
    for (int i = 0; i < values.GetSize(); ++i) {
      String const& name = values.GetKey(i);
      if (values.GetValue(i).IsEmpty()) continue;  // an empty value counts as none
      lines.insert("  " + ToBytes(name) + "=" + DescribeValue(object, name, values.GetValue(i), options) +
                   "\n");
    }
    for (std::string const& line : lines) text += line;

    Array<Object*> children;
    object->GetElements(children);
    std::stable_sort(children.begin(), children.end(),
                     [](Object* a, Object* b) { return a->GetElementName() < b->GetElementName(); });
    text += "  " + std::to_string(children.GetSize()) + " children\n";
    open.insert(open.end(), children.begin(), children.end());
  }
  return text;
}

void Expect(bool condition, std::string const& first = {}, std::string const& second = {}) {
  if (condition) return;
  std::fprintf(stderr, "--- before:\n%s\n--- after:\n%s\n", first.c_str(), second.c_str());
  std::abort();
}

/// Loads and saves documents as texts or as files of one folder. That also has a document "b.xml", to which
/// they can refer.
class Store {
 public:
  Store(unsigned choice, std::string const& neighbour) : isOnDisk_(choice & kAsFile) {
    SetOptions(options, choice);
    folder_.Write("b.xml", neighbour);
  }

  Tree Load(std::string const& bytes, char const* name) {
    resolver_.emplace(folder_);  // a new one, which doesn't know the documents that were loaded before
    options.Set("uri_resolver/instance", "", &*resolver_);
    String uri;
    if (isOnDisk_) {
      uri = folder_.Write(name, bytes).c_str();
    } else {
      uri.Set(bytes.data(), static_cast<int>(bytes.size()), String::kLocalCodePage);
      if (!uri.View().starts_with(u'<')) return nullptr;  // it would be taken for a path
    }
    Object* document = nullptr;
    result_ = LoadDocument(uri, options, document);
    return Tree(document);
  }

  /// Whether the last load had a message that begins like this.
  bool HasComplained(char const* message) const {
    for (int i = 0; i < result_.NumberOfErrors(); ++i) {
      if (result_.GetError(i)->GetMessage().StartsWith(message)) return true;
    }
    return false;
  }

  std::string Save(Object& document, char const* name) {
    String text;
    Result const result =
        isOnDisk_ ? document.Save((folder_ / name).c_str(), &options) : document.GetXML(text, &options);
    Expect(result.Ok(), ToBytes(result.GetMessage()));
    return isOnDisk_ ? folder_.Read(name) : ToBytes(text);
  }

  Configuration options;

 private:
  bool const isOnDisk_;
  TemporaryFolder const folder_;
  std::optional<FolderResolver> resolver_;
  Result result_;
};

void Test(std::string const& bytes, unsigned choice) {
  // The document is going to be saved as "c.xml", so a reference to that file would get another target.
  if (bytes.find("c.xml") != bytes.npos) return;
  Store store(choice, bytes);
  Tree const document = store.Load(bytes, "a.xml");
  if (!document) return;
  // A prefix that isn't declared is lost. Without it, an element has another meaning.
  bool const isWhole = !store.HasComplained("No namespace for element");
  std::string const first = store.Save(*document, "c.xml");
  std::string const before = Describe(*document, store.options);
  ClassDescriptor::Reset();  // another process wouldn't have the classes that were made for this document
  Tree const loaded = store.Load(first, "c.xml");
  // If it is a file, the error may also be in "a.xml", to which it may refer.
  bool const isWellFormed = choice & kAsFile || !store.HasComplained("XML Parser error");
  Expect(loaded && isWellFormed, first);
  std::string const second = store.Save(*loaded, "c.xml");
  std::string const after = Describe(*loaded, store.options);
  {
    ConfigurationRef const active(&store.options);  // references are resolved with these options
    orvane60::Validate(loaded.get(), nullptr);
  }
  // The classes that are made for a document depend on the order of its elements.
  if (!isWhole || choice & kMakesClasses) return;
  Expect(before == after, before, after);
  // A delta always has such classes, and the order of attributes depends on them.
  Expect(first == second || dynamic_cast<orvane60::ORVANEDelta*>(loaded.get()), first, second);
}

/// Where the element that begins at `start` ends, roughly.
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
  if (size == 0) return 0;
  unsigned const choice = data[size - 1] == '\n' ? 0 : data[size - 1] ^ '0';
  orvane_api::Test({reinterpret_cast<char const*>(data), size - 1}, choice);
  orvane_api::ClassDescriptor::Reset();
  return 0;
}

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t most);

/// Changes of single bytes hardly ever give another document, so every second change copies or removes an
/// element.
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
