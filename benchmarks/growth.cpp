// Work whose time per element must not grow with the size: each case is measured at two sizes.

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <ctime>
#include <functional>
#include <memory>
#include <thread>

#include "orvane/core/http_stream.h"
#include "orvane/core/memory_stream.h"
#include "orvane/core/storage.h"
#include "orvane/core/string_constant.h"
#include "orvane/schema60/delta.h"
#include "orvane/schema60/main.h"
#include "orvane/validation/validate.h"
#include "topic.h"

using orvane60::ProductRevisionView;
using orvane_api::Array;
using orvane_api::Configuration;
using orvane_api::Handle;
using orvane_api::Object;
using orvane_api::Reference;
using orvane_api::Result;
using orvane_api::String;

namespace {

// Work in step with the size keeps its time per element, while quadratic work takes eight times as
// much. The words "an eighth as many" in Print depend on this number.
constexpr int kGrowth = 8;

void Check(Result const& result) { Require(result.Ok(), "a case of growth"); }

// --- Documents ---

String Number(char const* before, int number) { return (before + std::to_string(number)).c_str(); }

/// Repeats the pattern `count` times, each time with the next number in place of "*".
std::string Repeat(int count, std::string_view pattern) {
  std::string text;
  for (int i = 0; i < count; ++i) {
    // Repeat(3, "i* ") gives "i0 i1 i2 ". Each "*" within one copy gets the same number, and a
    // pattern can't contain a literal asterisk.
    for (char const c : pattern) c == '*' ? text += std::to_string(i) : text += c;
  }
  return text;
}

// Puts the elements into a root element and loads them from memory. The cases quote attributes
// with single quotes, which spares escapes in the C++ strings.
Object* LoadElements(std::string const& elements, Configuration const& options = {}) {
  std::string const text =
      "<ORVANE xmlns='" ORVANE_SCHEMAS "ORVANESchema' schemaVersion='6'>" + elements + "</ORVANE>";
  Object* document = nullptr;
  Check(LoadDocument(text.c_str(), options, document));
  return document;
}

/// An assembly "top" that uses all other parts directly, with more elements in it and beside its graph.
Object* LoadAssembly(int parts, std::string const& inTop = "", std::string const& beside = "") {
  // The children of the graph alternate: i0, p0, i1, p1 and so on, with "top" last. The cases rely
  // on this order and on the ids "def", "graph" and "top".
  return LoadElements(
      "<ProductDef id='def'><InstanceGraph id='graph' rootRefs='top'>" +
      Repeat(parts, "<ProductInstance id='i*' partRef='#p*'/><ProductRevisionView id='p*'/>") +
      "<ProductRevisionView id='top' instanceRefs='" + Repeat(parts, "i* ") + "'>" + inTop +
      "</ProductRevisionView></InstanceGraph>" + beside + "</ProductDef>");
}

/// Adds a view with all occurrences of the assembly.
Object* AddProductView(Object* document) {
  Configuration options;
  options.Set("API/structure_conversion/occurrence_set", "product_view");
  Array<Object*> views;
  Check(CreateOccurrenceSet(document->ResolveId("top"), views, &options));
  // Puts the view into the ProductDef, so that a validation of the document reaches it.
  Check(views[0]->SetOwner(document->ResolveId("def")));
  return views[0];
}

// --- Cases ---

/// The part of a case that is measured, after its preparation.
using Work = std::function<void()>;

// Like the other cases, does its preparation at once and returns only the work to be timed. The
// document isn't deleted, so the returned function can use its pointer.
Work ValidateProductView(int size) {
  Object* const document = LoadAssembly(size);
  AddProductView(document);
  return [=] { orvane60::Validate(document, nullptr); };
}

// Value number i matches item number i of the one shared list. A search from the start for each
// value would pass half of the list on average.
Work ValidateListedValues(int size) {
  Object* const document = LoadElements(
      "<ProductDef><UserList id='l'>" + Repeat(size, "<Item value='*'/>") + "</UserList><UserData>" +
      Repeat(size, "<UserValue title='*' type='enum' value='*' dataRef='#l'/>") + "</UserData></ProductDef>");
  return [=] { orvane60::Validate(document, nullptr); };
}

// The list names the same instance i0 again and again, and only "top" is validated, so the time is
// that of handling the repeated references.
Work ValidateEqualReferences(int size) {
  Object* const document = LoadAssembly(1, "<Description/>");
  document->ResolveId("top")->SetAttributeValue("instanceRefs", String(Repeat(size, "i0 ").c_str()));
  return [=] { document->ResolveId("top")->Validate(); };
}

// The view lies beside the graph, and each of its occurrences refers to an instance in it. The
// link from the view to its structure has to be found through these references.
Work FindContext(int size) {
  std::string const view = "<ProductView id='view' rootRefs='" + Repeat(size, "o* ") + "'>" +
                           Repeat(size, "<Occurrence id='o*' instanceRefs='#i*'/>") + "</ProductView>";
  Object* const document = LoadAssembly(size, "", view);
  return [=] {
    Object* structure = nullptr;
    Check(GetContextStructure(document->ResolveId("view"), structure));
  };
}

// Puts an occurrence for each instance into "top" itself, so the conversion has to bring as many
// overrides together with the instances. The conversion is the timed part here, while
// ValidateProductView does it beforehand.
Work ConvertWithOverrides(int size) {
  Object* const document = LoadAssembly(size, Repeat(size, "<Occurrence id='o*' instanceRefs='#i*'/>"));
  return [=] { AddProductView(document); };
}

// The numbers all differ, so a search for a product with the same number would have to pass all
// those made before.
Work MakeProductsByNumber(int size) {
  Object* const document = LoadElements("<ProductDef/>");
  return [=] {
    for (int i = 0; i < size; ++i) {
      Object* view = nullptr;
      Check(CreateProduct(document, Number("", i), "A", view));
    }
  };
}

/// Each part was a root of its graph before.
Work PlaceParts(int size) {
  // The list of roots starts with size + 1 entries, so going through it for each part would show
  // as growth.
  Object* const document =
      LoadElements("<ProductDef><InstanceGraph rootRefs='top " + Repeat(size, "p* ") +
                   "'><ProductRevisionView id='top'/>" + Repeat(size, "<ProductRevisionView id='p*'/>") +
                   "</InstanceGraph></ProductDef>");
  return [=] {
    for (int i = 0; i < size; ++i) {
      Object* instance = nullptr;
      Check(
          CreateStructureInstance(document->ResolveId(Number("p", i)), document->ResolveId("top"), instance));
    }
  };
}

// All instances use one part and so share its arrangement. Both arrangements are made beforehand,
// and only setting them for the instances is timed.
Work SetArrangements(int size) {
  Object* const document =
      LoadElements("<ProductDef><InstanceGraph rootRefs='top'><ProductRevisionView id='part'/>" +
                   Repeat(size, "<ProductInstance id='i*' partRef='#part'/>") +
                   "<ProductRevisionView id='top' instanceRefs='" + Repeat(size, "i* ") +
                   "'/></InstanceGraph></ProductDef>");
  Object *whole = nullptr, *part = nullptr;
  Check(CreateArrangement("whole", document->ResolveId("top"), whole));
  Check(CreateArrangement("part", document->ResolveId("part"), part));
  return [=] {
    for (int i = 0; i < size; ++i) {
      Object* occurrence = nullptr;
      Check(SetInstanceArrangement(whole, document->ResolveId(Number("i", i)), part, occurrence));
    }
  };
}

// An unrelated object is made and deleted after each access. If that discarded what the graph
// remembers about its parts, each GetPart would start again from the beginning. The loop covers
// size + 1 parts, since "top" is one as well.
Work GetPartsWhileObjectsGo(int size) {
  auto* const graph = static_cast<orvane60::InstanceGraph*>(LoadAssembly(size)->ResolveId("graph"));
  return [=] {
    for (int i = 0; i < graph->NumberOfParts(); ++i) {
      Require(graph->GetPart(i), "GetPart");
      delete new orvane60::ProductDef;
    }
  };
}

/// The last URI has no target.
Work ResolveURIs(int size) {
  auto* const part = static_cast<ProductRevisionView*>(LoadAssembly(size)->ResolveId("top"));
  // Adds size + 1 URIs, from "#p0" on. With a size of 10'000 the last is "#p10000", while the
  // parts end at p9999.
  for (int i = 0; i <= size; ++i) Check(part->AddGeometryURI(Number("#p", i)));
  return [=] {
    // Stops before the URI without a target, since Check accepts only success.
    for (int i = 0; i < size; ++i) {
      Handle target;
      Check(part->ResolveGeometryURI(i, target, nullptr));
    }
  };
}

// The text holds an escaped space before the number, as in "a%207", so each URI needs its escape
// handled when it is added.
Work AddEscapedURIs(int size) {
  auto* const part = static_cast<ProductRevisionView*>(LoadAssembly(1)->ResolveId("top"));
  return [=] {
    for (int i = 0; i < size; ++i) Check(part->AddGeometryURI(Number("a%20", i)));
  };
}

Work AddUnique(char const* list, char const* id, int size) {
  Object* const document = LoadAssembly(1);
  // Resets the list first, so that the loop alone fills it.
  document->ResolveId("top")->ResetAttributeValue(list);
  return [=] {
    for (int i = 0; i < size; ++i) {
      // Each value is new to the list, so a search for an equal one never ends early. Apart from
      // number 0, the ids name no element of this small document.
      Check(document->ResolveId("top")->AddAttributeValue(list, Reference(Number(id, i)), 2));
    }
  };
}
Work AddUniqueIds(int size) { return AddUnique("instanceRefs", "i", size); }
Work AddUniqueURIs(int size) { return AddUnique("geometryRefs", "#i", size); }

Work GoThroughAdoptedText(int size) {
  // Shared ownership keeps the units alive as long as the returned function, whose text is made
  // from a bare pointer to them.
  auto const units = std::make_shared<std::u16string>(size, u'a');
  return [=] {
    String const text(units->c_str(), -1);
    // Asks for the length at each step too, so counting the units anew each time would also show
    // as growth.
    for (int i = 0; i < text.GetLength(); ++i) Require(text[i] == u'a', "an adopted text");
  };
}

Work AppendToWrittenText(int size) {
  return [=] {
    String text(u'a', size);
    // Writes through the pointer before the loop, because the case is about appending to a text
    // after such access. The text doubles in length, so copying it for each unit would make the
    // work quadratic.
    text.GetData()[0] = u'b';
    for (int i = 0; i < size; ++i) text += u'c';
  };
}

/// Starts a web server that sends `length` bytes, or the requested range of them, until the process ends.
String ServeOnWeb(std::size_t length) {
  // The port stays 0 in the address, so the system picks a free one, and getsockname then tells
  // which. Listening starts before the thread does, so a client can connect as soon as this
  // function returns.
  int const listener = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address = {};
  socklen_t size = sizeof address;
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  bind(listener, reinterpret_cast<sockaddr*>(&address), size);
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
  listen(listener, 4);
  std::thread([=] {
    // Closing in the loop header also covers the continue below.
    for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client)) {
      char request[4096] = "";
      std::size_t first = 0, last = length - 1;
      // Leaves the last byte of the buffer 0, so that the text searches below end.
      if (read(client, request, sizeof request - 1) <= 0) continue;
      // Without a range, or with an open end such as "bytes=100-", the defaults above remain for
      // what isn't given.
      if (char const* const range = std::strstr(request, "Range:"))
        std::sscanf(range, "Range: bytes=%zu-%zu", &first, &last);
      // Both ends belong to the range: 0-63 is 64 bytes.
      std::size_t const count = last + 1 - first;
      std::string answer = count == length ? "HTTP/1.0 200 OK" : "HTTP/1.0 206 Partial Content";
      answer += "\r\nContent-Length: " + std::to_string(count) + "\r\n\r\n";
      // Other requests, such as HEAD, get the length in the header but no contents.
      if (std::strncmp(request, "GET", 3) == 0) answer.append(count, 'a');
      // MSG_NOSIGNAL keeps a client that has gone from ending the whole process by a signal.
      send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
    }
  }).detach();
  return Number("http://127.0.0.1:", ntohs(address.sin_port));
}

/// Reads in small pieces after everything has been fetched.
Work ReadFromWebAgain(int size) {
  constexpr int kPiece = 64;
  // For a size of 20'000, the server offers 1'280'000 bytes, exactly what readAll reads in pieces
  // of 64.
  auto const stream = std::make_shared<orvane_api::HTTPStream>(ServeOnWeb(size * kPiece), 0);
  // Starts from the beginning each time, so it serves both to fetch the contents beforehand and as
  // the work.
  auto const readAll = [=] {
    char piece[kPiece];
    stream->Seek(0);
    for (int i = 0; i < size; ++i) Require(stream->Read(piece, 1, kPiece, 0) == kPiece, "a web stream");
  };
  readAll();
  return readAll;
}

Work DeleteMembers(int size) {
  auto const file = std::make_shared<orvane_api::MemoryStream>();
  // The storage gets a bare pointer, so the file has to live as long as the storage is used.
  auto const storage = std::make_shared<orvane_api::Storage>(file.get());
  for (int i = 0; i < size; ++i) {
    orvane_api::MemoryStream contents;
    Check(storage->AddStream(Number("", i), &contents));
  }
  return [=] {
    for (int i = 0; i < size; ++i) Check(storage->DeleteStream(Number("", i)));
    Check(storage->Close());
    // Using file here also makes the function capture it. Without that, the stream would be gone
    // once the preparation returns, while the work still needs it.
    file->Seek(0);
  };
}

// The function keeps its own copy of the expression, since the callers pass temporary strings.
Work Select(Object* document, std::string const& expression) {
  return [=] {
    orvane_api::Selection selection;
    Check(document->Select(expression.c_str(), selection));
  };
}
// For each instance, the very next sibling is a part already, so gathering all later siblings
// would be wasted work.
Work SelectSiblings(int size) {
  return Select(LoadAssembly(size), "count(//ProductInstance[following-sibling::ProductRevisionView])");
}
// Position 1 on this axis is the nearest former sibling. Only i8 comes right after p7, so the
// count is 1.
Work SelectFormerSiblings(int size) {
  return Select(LoadAssembly(size), "count(//ProductInstance[preceding-sibling::*[1][@id='p7']])");
}
// Only i5 has exactly five instances before it, i0 to i4.
Work SelectByCountOfSiblings(int size) {
  return Select(LoadAssembly(size),
                "count(//ProductInstance[count(preceding-sibling::ProductInstance) = 5])");
}
// From i0 to i7, p7 is still to come, and each of them leads to that same element, so the count is
// 1.
Work SelectLastSiblings(int size) {
  return Select(LoadAssembly(size), "count(//ProductInstance/following-sibling::*[@id='p7'][last()])");
}
// Each partRef is different, so every instance is selected, and a plain search compares it with
// all before it.
Work SelectDifferentOnes(int size) {
  return Select(LoadAssembly(size),
                "count(//ProductInstance[not(@partRef = preceding-sibling::ProductInstance/@partRef)])");
}
// Seen from i0, p0 has position 1, i1 position 2 and p7 position 15. From i7, p7 has position 1
// and is left out, so the instances i0 to i6 remain.
Work SelectByPlacesOfSiblings(int size) {
  return Select(LoadAssembly(size),
                "count(//ProductInstance[following-sibling::*[position() > 2][@id='p7']])");
}
// Only the last five instances have fewer than five after them.
Work SelectByCountOfLaterOnes(int size) {
  return Select(LoadAssembly(size), "count(//ProductInstance[count(following::ProductInstance) < 5])");
}
// The text of the parent is that of the whole graph, which is empty here, so nothing is selected.
// Gathering it for each instance would go through all elements each time.
Work SelectByTextAround(int size) {
  return Select(LoadAssembly(size), "count(//ProductInstance[contains(.., 'x')])");
}
/// Each level of predicates goes through the whole document.
Work SelectByNestedPredicates(int size) {
  std::string expression = "//ProductInstance";
  for (int i = 0; i < size; ++i) expression += "[../*";
  return Select(LoadAssembly(4), expression + std::string(size, ']'));
}

// Each element has a name of its own. The option makes the loader keep them, and the load as a
// whole is timed.
Work LoadUnknownElements(int size) {
  std::string const elements = Repeat(size, "<x* a='1'/>");
  Configuration options;
  options.Set("adapters/ORVANE/ignore_unknown_elements", "false");
  return [=] { LoadElements(elements, options); };
}

/// The parser compares each attribute with all before it, which takes long beyond some thousands.
Work LoadManyAttributes(int size) {
  std::string const element = "<x " + Repeat(size, "a*='1' ") + "/>";
  Configuration options;
  options.Set("adapters/ORVANE/ignore_unknown_elements", "false");
  return [=] { LoadElements(element, options); };
}

// The ids differ only in their last digits, which would show a lookup that can't tell such ids
// apart quickly.
Work LoadSimilarIds(int size) {
  std::string const elements = "<ProductDef>" + Repeat(size, "<ProductView id='part*'/>") + "</ProductDef>";
  return [=] { LoadElements(elements); };
}

// Both versions have the same titles but other values, so every single value counts as a change.
// Making the delta and applying it are timed together.
Work CompareUserData(int size) {
  auto const load = [size](char const* value) {
    return LoadElements("<ProductDef id='def'><UserData>" +
                        Repeat(size, std::string("<UserValue title='*' value='") + value + "'/>") +
                        "</UserData></ProductDef>");
  };
  Object *const former = load("1"), *const later = load("2");
  return [=] {
    Configuration options;
    options.Set("delta/create/modify/user_data", "single");
    orvane60::ORVANEDelta* delta = nullptr;
    Check(orvane60::ORVANEDelta::Create(former, later, delta, &options));
    // Changes the former document, so the work can run only once after its preparation, as
    // MeasureCase does.
    Check(delta->Apply(former, nullptr));
  };
}

// All elements share the label "l" and differ by version, so the label alone can't tell which
// belong together. The names differ between the documents, which gives each pair a change.
Work CompareLabelVersions(int size) {
  auto const load = [size](char const* name) {
    return LoadElements("<ProductDef>" +
                        Repeat(size, std::string("<ProductView name='") + name +
                                         "'><ApplicationRef label='l' version='*'/></ProductView>") +
                        "</ProductDef>");
  };
  Object *const former = load("1"), *const later = load("2");
  return [=] {
    Configuration options;
    options.Set("delta/compare/label/type", "element");
    orvane60::ORVANEDelta* delta = nullptr;
    Check(orvane60::ORVANEDelta::Create(former, later, delta, &options));
    Check(delta->Apply(former, nullptr));
  };
}

// The size is that of the smaller measurement; the larger one takes kGrowth times as many. It
// should be large enough for the clock to notice, yet leave the larger run bearable if the work
// were quadratic.
struct Case {
  char const* name;
  int size;
  Work (*prepare)(int size);
};
// The position in this table is also the index in small_ and large_, and sets the order of the
// printed rows.
constexpr Case kCases[] = {
    {"Validate a flat product view, a part", 5'000, ValidateProductView},
    {"Validate values that share a list, a value", 5'000, ValidateListedValues},
    {"Validate equal references, one", 1'000, ValidateEqualReferences},
    {"Find the context of a view, an occurrence", 2'000, FindContext},
    {"Convert an assembly with overrides, a part", 10'000, ConvertWithOverrides},
    {"Make a product by its number", 5'000, MakeProductsByNumber},
    {"Place a part that was a root", 20'000, PlaceParts},
    {"Set the arrangement of an instance", 5'000, SetArrangements},
    {"Get a part while other objects go", 10'000, GetPartsWhileObjectsGo},
    {"Resolve a reference of a list", 10'000, ResolveURIs},
    {"Add an escaped reference to a list", 10'000, AddEscapedURIs},
    {"Add an id to a list that takes each once", 10'000, AddUniqueIds},
    {"Add a reference by URI to such a list", 10'000, AddUniqueURIs},
    {"Look at a unit of an adopted text", 50'000, GoThroughAdoptedText},
    {"Append a unit to a text that was written to", 50'000, AppendToWrittenText},
    {"Read a piece of a web stream again", 20'000, ReadFromWebAgain},
    {"Delete a member of a storage", 5'000, DeleteMembers},
    {"Select by later siblings, an element", 5'000, SelectSiblings},
    {"Select by former siblings, an element", 5'000, SelectFormerSiblings},
    {"Select by the count of former siblings, an element", 20'000, SelectByCountOfSiblings},
    {"Select the last of later siblings, an element", 20'000, SelectLastSiblings},
    {"Select those unlike former siblings, an element", 5'000, SelectDifferentOnes},
    {"Select by places among later siblings, an element", 20'000, SelectByPlacesOfSiblings},
    {"Select by the count of later elements, an element", 20'000, SelectByCountOfLaterOnes},
    {"Select by the text around, an element", 20'000, SelectByTextAround},
    {"Select by predicates within predicates, a level", 5, SelectByNestedPredicates},
    {"Keep an unknown element", 1'000, LoadUnknownElements},
    {"Keep an attribute of one of them", 500, LoadManyAttributes},
    {"Load an element with an id like others", 20'000, LoadSimilarIds},
    {"Compare and apply grouped user data, a value", 5'000, CompareUserData},
    {"Compare and apply versions of one label, an element", 2'000, CompareLabelVersions},
};

/// The processor time for each element, without the preparation of the case.
Costs<1> MeasureCase(Case const& measured, int size) {
  // The clock counts all threads of the process, so that of the web server too. Freeing what the
  // work holds comes after the clock is read. For example, 0.05 s for 5'000 elements is 10 µs
  // each.
  Initialise();
  Work const work = measured.prepare(size);
  std::clock_t const start = std::clock();
  work();
  return {static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / size * 1e6};
}

class Growth : public Topic {
 public:
  void Measure(Documents const&) override {
    for (std::size_t i = 0; i < std::size(kCases); ++i) {
      Case const& each = kCases[i];
      small_[i].Measure([&] { return MeasureCase(each, each.size); });
      large_[i].Measure([&] { return MeasureCase(each, kGrowth * each.size); });
    }
  }

  // A quadratic case would show a ratio near 8, such as 80 µs against 10 µs.
  void Print(Documents const&) const override {
    for (std::size_t i = 0; i < std::size(kCases); ++i) {
      PrintRow(kCases[i].name, "µs", large_[i][0], "about 1",
               Yardstick{"among an eighth as many", small_[i][0]});
    }
  }

 private:
  // Sized by the table, so a new case needs only its entry there.
  Best<1> small_[std::size(kCases)], large_[std::size(kCases)];
};

}  // namespace

std::unique_ptr<Topic> MakeGrowth() { return std::make_unique<Growth>(); }
