/*
 * Checks the text that the writer makes of small object trees, and the warnings that come with it.
 * `Make`, `Add` and `Set` build a tree and report a refused step as a test failure; the local
 * `Write` then surveys the tree, writes it into memory and returns the text for comparison. The
 * survey has to match the tree as it stands, so it is taken anew for each writing. Tests of losses
 * pass a `Result` of their own and count its entries, because warnings leave `Ok()` true. The
 * fixture registers a class for the length of one test.
 */
#include "orvane/documents/internal/writing/native_writer.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "orvane/core/memory_stream.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/testing/sample_document.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/generic_object.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/trees/ownership.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

using Tree = std::unique_ptr<Object>;

// The class must be registered, since the descriptor is used without a check. The caller owns the
// object, and with it the children that are added later.
Tree Make(char const* className) { return Tree(ClassDescriptor::FindByName(className)->MakeObject()); }

// The child belongs to `owner`, so the returned pointer is just for further calls while the tree
// lives. Returns null when the owner refuses the child. The check is an `EXPECT`, since an
// `ASSERT` can't be used in a function that returns a value.
Object* Add(Object* owner, char const* className, char const* id) {
  Object* child = nullptr;
  Result const result = owner->AddElement(className, "", child);
  EXPECT_TRUE(result.Ok()) << className << ": " << static_cast<char const*>(result.GetMessage());
  if (child) child->SetId(id);
  return child;
}

void Set(Object* object, char const* name, String const& value) {
  Result const result = object->SetAttributeValue(name, value);
  EXPECT_TRUE(result.Ok()) << name << ": " << static_cast<char const*>(result.GetMessage());
}

// Takes the length from the stream, so the text is complete without relying on a terminating zero
// in the buffer.
std::string GetText(MemoryStream const& stream) {
  unsigned long length = 0;
  stream.GetLength(length);
  return {static_cast<char const*>(stream.GetBuffer()), length};
}

/// Writes without the head of the document. The options are pairs of a name below "adapters/ORVANE/" and a
/// value.
std::string Write(Object* root, std::initializer_list<std::pair<char const*, char const*>> const& set = {},
                  Result* result = nullptr, NativeWriter::AppendReference appendReference = {}) {
  Configuration options;
  options.Set("adapters/ORVANE/export/prolog", "false");
  for (auto const& [name, value] : set) options.Set("adapters/ORVANE/" + String(name), value);
  MemoryStream stream;
  // Stands in when the caller passes no `result`, so that a failed writing still fails the test. A
  // caller that passes one has to check it itself, as the check below then sees an untouched
  // object.
  Result own;
  // The writer is a temporary that is gone at the end of this statement, before the stream is
  // read.
  NativeWriter(&stream, &options, std::move(appendReference))
      .Write(root, SurveyTree(root), result ? *result : own);
  EXPECT_TRUE(own.Ok());
  return GetText(stream);
}

// Keeps namespace declarations out of the root tag, so that expected strings show just the
// elements and attributes under test.
constexpr std::pair<char const*, char const*> kNoNamespaces = {"export/namespace_list", "false"};

TEST(NativeWriter, WritesADocumentByteByByte) {
  Tree const document = Make("Document");
  Set(document.get(), "name", "A & B");
  Set(document.get(), "date", "2024-03-09");
  Set(document.get(), "time", "07:05:00");
  Set(document.get(), "author", "Jo");
  Object* product = Add(document.get(), "ProductDef", "id2");
  Set(product, "Description", "1 < 2, 3 > 2");
  Set(Add(document.get(), "DocumentHeader", "id1"), "transferContext", "demo");
  Object* graph = Add(product, "InstanceGraph", "id3");
  Object* top = Add(graph, "ProductRevisionView", "id4");
  Object* instance = Add(graph, "ProductInstance", "id5");
  Object* part = Add(graph, "ProductRevisionView", "id6");
  // Names its target by id in a text, whereas `partRef` below is given the object itself. Both
  // kinds have to come out right in the same document.
  Set(graph, "rootRefs", "id4");
  Set(top, "instanceRefs", "id5");
  Set(top, "name", "top");
  // A quote would end the attribute, and a bare line break would be read back as a blank, so both
  // need escaping.
  Set(part, "name", "say \"hi\"\n");
  ASSERT_TRUE(instance->SetAttributeValue("partRef", Reference(part)).Ok());
  Object* transform = Add(instance, "Transform", "id7");
  Set(transform, "type", "translate");
  ASSERT_TRUE(transform->SetContent("1 2 3").Ok());
  Array<double> values;
  for (double value : {1, 2, 3, 1, 2, 3}) values.Add(value);
  ASSERT_TRUE(Add(part, "Bound", "")->SetAttributeValue("values", values).Ok());

  MemoryStream stream;
  Result result;
  // Goes past the local `Write`, which turns the head of the document off. Here the head is part
  // of the comparison.
  NativeWriter(&stream, nullptr).Write(document.get(), SurveyTree(document.get()), result);
  // Counts entries instead of asking `Ok()`, which would let warnings pass.
  EXPECT_EQ(result.NumberOfErrors(), 0);
  EXPECT_EQ(GetText(stream), kSampleDocument);
}

TEST(NativeWriter, WritesAllNumbersThatATypeSetAfterwardsWouldLeaveOut) {
  Tree const transform = Make("Transform");
  ASSERT_TRUE(transform->SetContent("0 1 0 0 -1 0 0 0 0 0 1 0 5 6 7 1").Ok());
  // The order matters: the sixteen numbers are there before the type changes to one that goes with
  // three, as in "1 2 3" above. The text must keep the sixteen, and it then carries no `type`.
  Set(transform.get(), "type", "translate");
  EXPECT_EQ(Write(transform.get(), {kNoNamespaces}),
            "<Transform>0 1 0 0 -1 0 0 0 0 0 1 0 5 6 7 1</Transform>");
}

TEST(NativeWriter, WritesWhatDiffersFromItsDefaultOrIsRequired) {
  struct {
    char const* className;
    std::vector<std::pair<char const*, char const*>> values;
    char const* expected;
    std::pair<char const*, char const*> option = kNoNamespaces;
  } const cases[] = {
      {"Bound", {{"type", "box"}, {"name", "b"}}, "<Bound name=\"b\"></Bound>"},
      {"Bound", {{"type", "sphere"}}, "<Bound type=\"sphere\"></Bound>"},
      {"Application", {{"name", "a"}}, "<Application version=\"\" name=\"a\"></Application>"},
      {"Representation", {{"location", "a.qj"}}, "<Representation location=\"a.qj\"></Representation>"},
      {"Representation",
       {{"location", "a.qj"}, {"load", "true"}},
       "<Representation location=\"a.qj\" load=\"true\"></Representation>"},
  };
  // Each case starts from a new object, so no value leaks into the next. "box" is the default type
  // of a Bound and disappears, while "sphere" is written; the version of an Application is
  // required, and is written even though nobody set it.
  for (auto const& each : cases) {
    Tree const object = Make(each.className);
    for (auto const& [name, value] : each.values) Set(object.get(), name, value);
    EXPECT_EQ(Write(object.get(), {kNoNamespaces}), each.expected);
  }
}

TEST(NativeWriter, WritesEmptyAttributesThatCountAsSet) {
  Configuration active;
  active.Set("adapters/ORVANE/empty_attributes", "treat_as_set");
  // Has to be in force before the name is set, and `active` must outlive it, which the order of
  // declaration ensures.
  ConfigurationRef const scope(&active);
  Tree const bound = Make("Bound");
  Set(bound.get(), "name", "");
  // The active configuration alone doesn't bring the attribute into the text: the writer goes by
  // the options it is given, and these first lack the setting.
  EXPECT_EQ(Write(bound.get(), {kNoNamespaces}), "<Bound></Bound>");
  EXPECT_EQ(Write(bound.get(), {kNoNamespaces, {"empty_attributes", "treat_as_set"}}),
            "<Bound name=\"\"></Bound>");
}

TEST(NativeWriter, DeclaresTheNamespacesThatTheTreeUses) {
  // A declaration ends with a line break, so the closing bracket of the root tag starts a new
  // line.
  constexpr char kFormat[] = " xmlns=\"http://www.orvane.example/Schemas/ORVANESchema\"\n";
  Tree const graph = Make("InstanceGraph");
  EXPECT_EQ(Write(graph.get()), "<InstanceGraph" + std::string(kFormat) + "></InstanceGraph>");

  // This attribute is in the namespace of the xsi prefix. Its use on a child is enough for the
  // root to declare the prefix, which the text before didn't have.
  Set(Add(graph.get(), "ProductRevisionView", "id1"), "schemaLocation", "a b.xsd");
  EXPECT_EQ(Write(graph.get()), "<InstanceGraph" + std::string(kFormat) +
                                    " xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\"\n>\n"
                                    "<ProductRevisionView id=\"id1\" xsi:schemaLocation=\"a b.xsd\">"
                                    "</ProductRevisionView></InstanceGraph>");

  Tree const document = Make("Document");
  Add(document.get(), "orvane_cl:UserClass", "id1");
  std::string const text = Write(document.get());
  // Looks for fragments, as the rest of the root tag isn't the point here. The prefix must be
  // declared, and stand in both the start and the end tag.
  EXPECT_NE(text.find(" xmlns:orvane_cl=\"http://www.orvane.example/"), text.npos) << text;
  EXPECT_NE(text.find("\n<orvane_cl:UserClass id=\"id1\""), text.npos) << text;
  EXPECT_NE(text.find("</orvane_cl:UserClass></ORVANE>"), text.npos) << text;
}

/// Has a class made at run time, with a text and any children. The destructor removes the class.
class RunTimeClassTest : public ::testing::Test {
 protected:
  RunTimeClassTest() {
    // The descriptor gets its names and fields first and is registered last; `class_` is what the
    // registry returns. `GenericObject` provides the instances, as there is no C++ class behind
    // this one.
    ClassDescriptorImpl* made = ClassRegistry::Get().Create();
    made->SetName("Extra");
    made->SetNamespace("urn:extra", "");
    made->SetGenericMakeFunction(GenericObject::MakeFunction);
    // Appears in the text as `value`, with a small first letter, which is also how the test sets
    // it.
    made->RegisterField("Value", kStringField);
    made->RegisterField("InstanceGraph", kElementField);
    // Elements in this field are written without their id. That holds for the element itself, not
    // for those within it.
    made->ChangeField("InstanceGraph",
                      [](FieldDescriptor& field) { return field.SetDefault("suppressId=true"); });
    made->RegisterField("", kElementsField);
    class_ = ClassRegistry::Get().Register(made);
  }
  // The trees are local to the test bodies, so they are destroyed before their class goes.
  ~RunTimeClassTest() override { ClassDescriptor::Reset(); }

  ClassDescriptorImpl* class_;
};

TEST_F(RunTimeClassTest, WritesItsElements) {
  Tree const root(class_->MakeObject());
  Set(root.get(), "value", "1");
  Add(root.get(), "ProductDef", "id1");
  // The root's own namespace has no prefix and becomes the default one. The child is from another
  // namespace, so it needs a prefix, and ns1 is made up for it.
  EXPECT_EQ(Write(root.get()),
            "<Extra xmlns:ns1=\"http://www.orvane.example/Schemas/ORVANESchema\"\n xmlns=\"urn:extra\"\n"
            " value=\"1\">\n<ns1:ProductDef id=\"id1\"></ns1:ProductDef></Extra>");
}

TEST_F(RunTimeClassTest, LeavesOutIdsWhereTheFieldSaysSo) {
  Tree const root(class_->MakeObject());
  // `release` hands the graph over to `root`, which deletes it from then on.
  Object* graph = Make("InstanceGraph").release();
  ASSERT_TRUE(root->AddElement(graph, "InstanceGraph").Ok());
  Add(graph, "ProductInstance", "id2");
  EXPECT_EQ(
      Write(root.get(), {kNoNamespaces}),
      "<Extra>\n<InstanceGraph>\n<ProductInstance id=\"id2\"></ProductInstance></InstanceGraph></Extra>");
}

TEST(NativeWriter, BreaksListsOfReferencesIntoLines) {
  Tree const graph = Make("InstanceGraph");
  // Set before the name but written after it: the order of the text comes from the class, not from
  // the calls.
  Set(graph.get(), "rootRefs", "id10 id11 id12 id13 id14 id15");
  Set(graph.get(), "name", "a name of several words");
  // The name is longer than 20 characters and stays whole, as breaks are for lists of references.
  // The line is already too long at "id10", so a break follows. Then four items of five
  // characters, blank included, fill exactly 20, and "id15" moves on to the next line.
  EXPECT_EQ(Write(graph.get(), {kNoNamespaces, {"export/line_break", "20"}}),
            "<InstanceGraph name=\"a name of several words\" rootRefs=\"id10\n id11 id12 id13 id14\n id15\">"
            "</InstanceGraph>");
}

TEST(NativeWriter, NamesTheTargetsOfReferences) {
  Tree const graph = Make("InstanceGraph"), other = Make("InstanceGraph");
  Object* instance = Add(graph.get(), "ProductInstance", "id1");
  Object* part = Add(graph.get(), "ProductRevisionView", "id2");
  Object* distant = Add(other.get(), "ProductRevisionView", "id3");
  // Writes `instance` alone, so the first closing bracket ends its start tag, and the cut yields
  // just the reference. Without a `partRef`, the whole text is returned, so that a failure shows
  // what was written.
  auto writeReference = [&](Object* target, NativeWriter::AppendReference appendReference = {}) {
    EXPECT_TRUE(instance->SetAttributeValue("partRef", Reference(target)).Ok());
    std::string const text = Write(instance, {kNoNamespaces}, nullptr, std::move(appendReference));
    std::size_t const start = text.find("partRef");
    return start == text.npos ? text : text.substr(start, text.find('>') - start);
  };
  EXPECT_EQ(writeReference(part), "partRef=\"#id2\"");
  // The reference was made while the id was still "id2". The text must follow the target's id at
  // the time of writing.
  part->SetId("new");
  EXPECT_EQ(writeReference(part), "partRef=\"#new\"");
  part->SetId("newer");
  // Called for its effect on the object: after writing, the attribute reads as the text that went
  // into the file.
  Write(instance, {});
  String reference;
  EXPECT_TRUE(instance->GetAttributeValue("partRef", reference).Ok());
  EXPECT_EQ(reference, "#newer") << "as the file says";
  // The target is in another tree, so the writer asks the callback, whose text goes between the
  // quotes as it is.
  EXPECT_EQ(writeReference(distant,
                           [&](ReferenceData const& reference, ExternalRep& value, TextBuffer& text) {
                             EXPECT_EQ(reference.owner, instance);
                             EXPECT_EQ(reference.field->GetName(), "partRef");
                             EXPECT_EQ(value.GetObject(), distant);
                             text += "other.xml#id3";
                             return true;
                           }),
            "partRef=\"other.xml#id3\"");
}

TEST(NativeWriter, GivesAnIdToElementsThatAreReferredTo) {
  Tree const graph = Make("InstanceGraph");
  Object* instance = Add(graph.get(), "ProductInstance", "id5");
  Object* part = Add(graph.get(), "ProductRevisionView", "");
  ASSERT_TRUE(instance->SetAttributeValue("partRef", Reference(part)).Ok());
  // The reference comes before its target in the text, so the new id must be settled by the time
  // the first of the two is written, and must be the same in both.
  EXPECT_EQ(Write(graph.get(), {kNoNamespaces}),
            "<InstanceGraph>\n<ProductInstance id=\"id5\" partRef=\"#id7\"></ProductInstance>\n"
            "<ProductRevisionView id=\"id7\"></ProductRevisionView></InstanceGraph>");
}

TEST(NativeWriter, WarnsOfWhatTheTextCannotHold) {
  Tree const graph = Make("InstanceGraph");
  Object* instance = Add(graph.get(), "ProductInstance", "id1");
  Set(instance, "partRef", "a.xml#id2");
  Result none;
  // A reference that is itself a text naming another file loses nothing, so there is no warning.
  Write(graph.get(), {{"export/mode", "xml_only"}}, &none);
  EXPECT_EQ(none.NumberOfErrors(), 0);

  // The first half of a surrogate pair without its second has no valid UTF-8 form, and is replaced
  // by U+FFFD.
  char16_t const half[] = {'a', 0xd83d, 0};
  Set(instance, "name", half);
  ASSERT_TRUE(
      instance->SetAttributeValue("partRef", Reference(Add(graph.get(), "ProductRevisionView", "id2"))).Ok());
  // Just `instance` is written, so its target in the same graph lies outside the text and counts
  // as external. That warning comes first, although the name stands earlier in the tag.
  Result result;
  EXPECT_EQ(Write(instance, {kNoNamespaces, {"export/mode", "xml_only"}}, &result),
            "<ProductInstance id=\"id1\" name=\"a\ufffd\" partRef=\"#id2\"></ProductInstance>");
  ASSERT_EQ(result.NumberOfErrors(), 2);
  EXPECT_TRUE(result.Ok());
  EXPECT_EQ(result.GetError(0)->GetCode(), 520);
  EXPECT_EQ(result.GetError(0)->GetMessage(), "Object contains an external reference.");
  EXPECT_EQ(result.GetError(1)->GetCode(), 520);
}

TEST(NativeWriter, LeavesOutIdsThatWouldBeSeveralInAList) {
  Tree const graph = Make("InstanceGraph");
  Object* const view = Add(graph.get(), "ProductRevisionView", "id3");
  // "a b" in a list would read as two ids, "a" and "b". It is added first, so the test also shows
  // that dropping it leaves no blank before "id2".
  for (char const* id : {"a b", "id2"}) {
    Object* const instance = Add(graph.get(), "ProductInstance", id);
    ASSERT_TRUE(view->AddAttributeValue("instanceRefs", Reference(instance)).Ok());
  }
  // Holds a single reference, where a blank separates nothing, so the same id is kept.
  Set(view, "materialRef", "a b");
  Result result;
  EXPECT_EQ(
      Write(view, {kNoNamespaces}, &result),
      "<ProductRevisionView id=\"id3\" instanceRefs=\"id2\" materialRef=\"a b\"></ProductRevisionView>");
  ASSERT_EQ(result.NumberOfErrors(), 1);
  EXPECT_EQ(result.GetError(0)->GetCode(), 520);
  EXPECT_EQ(result.GetError(0)->GetMessage(),
            "\"instanceRefs\" of \"id3\": the id \"a b\" has a blank, and can't stand in a list.");
}

/// A field holds objects of any class derived from its own, but the format has no elements for some of these.
TEST(NativeWriter, WarnsOnceOfEachClassThatIsLost) {
  Tree const graph = Make("InstanceGraph");
  // Two plates, but one warning: it is given per class, not per object. The view added below keeps
  // its class, and causes none.
  for (char const* id : {"id1", "id2"}) Add(graph.get(), "Plate", id);
  Add(graph.get(), "ProductRevisionView", "id3");
  Result result;
  Write(graph.get(), {}, &result);
  ASSERT_EQ(result.NumberOfErrors(), 1);
  EXPECT_TRUE(result.Ok());
  EXPECT_EQ(result.GetError(0)->GetMessage(),
            "Each Plate is written as <StructureRevisionView>, without its class.");
}

TEST(NativeWriter, WritesTreesOfAnyDepth) {
  // Deep enough that a writer calling itself for each level would risk running out of stack. The
  // open elements are kept in `levels_` instead.
  constexpr int kDepth = 100'000;
  Tree const root = Make("Bound");
  FieldDescriptor* field = ObjectAccessGuard(root.get())->GetClass()->FindExactField(u"Bound", kElements);
  Object* last = root.get();
  for (int i = 0; i < kDepth; ++i) {
    Object* child = Make("Bound").release();
    AppendChild(child, last, field, UseIdTable(root.get()));
    last = child;
  }
  // Each element adds 16 characters, including the line break before it. The root has no such
  // break, so the 100,001 elements give 100,001 * 16 - 1 = 1,600,015. Comparing sizes keeps a
  // failure from printing the whole text.
  constexpr std::size_t kLineSize = std::string_view("\n<Bound></Bound>").size();
  EXPECT_EQ(Write(root.get(), {kNoNamespaces}).size(), (kDepth + 1) * kLineSize - 1);
}

}  // namespace
}  // namespace orvane_api
