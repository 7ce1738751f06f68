/*
 * Tests the adapter from outside: a test writes small schemas to the fixture's folder, loads them
 * as classes, and mostly passes a document that uses them through a load and a save. Helpers build
 * the schema text, and the fixture keeps the last document and the messages of the latest load.
 * Each load replaces those messages, so they are checked before the next one. Registered classes
 * outlive a load, so loops over several schemas drop the document and then reset the classes
 * between cases.
 */
#include "orvane/schema_files/internal/schema_adapter.h"

#include <algorithm>

#include "orvane/core/testing/web_server.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/library.h"
#include "orvane/documents/testing/document_test.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/enum_base.h"
#include "orvane/model/internal/classes/field_descriptor.h"
#include "orvane/model/link_node.h"

namespace orvane_api {
namespace {

// Names f.xsd without a folder, so it is found beside the schema that holds the import; the
// fixture writes it there. LoadSchema puts this text before the definitions, because XML Schema
// wants imports and includes to come first.
constexpr char kImportFormat[] =
    "<xsd:import namespace='" ORVANE_SCHEMAS "ORVANESchema' schemaLocation='f.xsd'/>";

/// The part of the format's own schema that the tests extend.
constexpr char kFormat[] =
    "<xsd:element name='UserData' type='f:UserDataType'/><xsd:complexType name='UserDataType'/>"
    "<xsd:element name='Attribute' type='f:AttributeBase'/><xsd:complexType name='AttributeBase'/>";

/// With an empty `uri`, the schema has no namespace of its own.
std::string MakeSchema(std::string const& name, std::string const& definitions,
                       std::string const& uri = "http://example.org/m", std::string const& version = "1.0") {
  std::string head =
      "<xsd:schema xmlns:xsd='http://www.w3.org/2001/XMLSchema' elementFormDefault='qualified'";
  // The prefix m always stands for the schema's own namespace, whatever that is. In a file made
  // with the namespace that ends in /n, "m:Title" therefore means the Title of that file and not
  // one of the namespace that ends in /m.
  if (!uri.empty()) head += " targetNamespace='" + uri + "' xmlns:m='" + uri + "'";
  // The prefix f is declared only where the definitions use it, so schemas that have nothing to do
  // with the format stay free of its namespace. Definitions that use f also need an import of that
  // namespace, which the caller adds.
  bool const usesFormat = definitions.find("f:") != definitions.npos;
  if (usesFormat) head += " xmlns:f='" ORVANE_SCHEMAS "ORVANESchema'";
  // The name goes into SchemaInfo only and need not be that of the file on disk.
  return head + "><xsd:annotation><xsd:appinfo><SchemaInfo name='" + name + "' version='" + version +
         "'/></xsd:appinfo></xsd:annotation>" + definitions + "</xsd:schema>";
}

/// An element and its type, which extends the format's type of user data.
std::string Extend(std::string const& type, std::string const& content, std::string const& settings = "") {
  // Extend("Lid", ...) declares the element Lid with the type LidType. The substitution group lets
  // the element stand wherever a document takes UserData, which is why RoundTrip can place it
  // directly in its product. The element comes before the type, and several tests cut the text at
  // "<xsd:complexType" to put the two in different files. The content lands directly in the
  // extension, so a sequence in it has to precede any attributes.
  return "<xsd:element name='" + type + "' type='m:" + type + "Type' substitutionGroup='f:UserData'/>" +
         "<xsd:complexType name='" + type + "Type' " + settings +
         "><xsd:complexContent><xsd:extension base='f:UserDataType'>" + content +
         "</xsd:extension></xsd:complexContent></xsd:complexType>";
}

// Stands above crateNode because the statics of one file are initialised from top to bottom:
// DescribeCrate passes this number on and needs its final value.
int const colourKind = EnumBase::Init();

// Adds nothing to Object; the tests look at the registered description of the class and not at its
// instances.
struct Crate : Object {};

/// A class as libraries register them.
int DescribeCrate(void* argument) {
  // The null pointer ends the list of allowed values.
  static char const* const colours[] = {"unset", "red", nullptr};
  ClassDescriptor& crate = *static_cast<ClassRegistrationRecord*>(argument)->m_pDescriptor;
  // Only the part before the space is the version: the last test reads back "1.9".
  crate.SetVersion("1.9 crate.xsd");
  crate.SetName("Crate");
  crate.SetNamespace("http://example.org/m", "m");
  crate.SetBaseClass("Object");
  crate.SetMakeFunction([]() -> Object* { return new Crate; });
  // A schema that describes CrateType has to repeat these two fields with fitting types, or it is
  // refused as a conflict; the last test tries both outcomes.
  crate.RegisterField("size", kIntField);
  crate.RegisterField("colour", colourKind);
  crate.SetFieldAllowedValues("colour", colours);
  return 1;
}
// Announces the class to the library when the program starts, so Crate is there without a schema
// and belongs to no file that a test loads.
LinkNode const crateNode(DescribeCrate, LinkNode::kClass);

class SchemaAdapterTest : public DocumentTest {
 protected:
  // Stands in for the format's own schema, cut down to what the tests extend. It is written before
  // the test body runs, and a test that needs more of the format's types overwrites it.
  SchemaAdapterTest() { folder.Write("f.xsd", MakeSchema("f.xsd", kFormat, ORVANE_SCHEMAS "ORVANESchema")); }
  ~SchemaAdapterTest() override {
    // The document goes first, so that none of its objects is left when their classes are reset.
    document_.reset();
    ClassDescriptor::Reset();
  }

  /// Returns the names of the classes that a file adds.
  std::string LoadFile(std::string const& path) {
    // The handles are not destroyed when this array goes away, so the classes stay registered and
    // later steps of a test can use them. ClassesLastUntilTheirHandlesAreDestroyed shows the other
    // case.
    Array<Handle> classes;
    messages = JoinMessages(::orvane_api::Load(path.c_str(), classes, &options));
    std::string names;
    for (Handle const& handle : classes) {
      EXPECT_EQ(handle.GetFormat(), "XSD");
      String const& name = static_cast<ClassDescriptor*>(handle.GetData())->GetQualifiedName();
      // The names keep the order of the handles and are separated by spaces, so a test compares
      // which classes came back and in which order. A load without classes gives an empty string.
      names += (names.empty() ? "" : " ") + ToUtf8(name.View());
    }
    return names;
  }
  std::string LoadSchema(std::string const& definitions) {
    // Each call overwrites the same m.xsd, so a second call in one test loads a changed schema of
    // the same name.
    return LoadFile(folder.Write("m.xsd", MakeSchema("m.xsd", kImportFormat + definitions)));
  }
  /// The messages of a schema that is refused, without the last one, which only names the file.
  std::string Refuse(std::string const& definitions) {
    EXPECT_EQ(LoadSchema(definitions), "");
    // Load adds this message after that of the exception. The leading bar is what JoinMessages
    // puts between two messages, so removing the whole text leaves just the cause.
    std::string const last = "|!4 ORVANE Schema Adapter: Exception whilst loading stream m.xsd";
    EXPECT_TRUE(messages.ends_with(last)) << messages;
    // The minimum keeps the unsigned subtraction from wrapping when there are fewer characters
    // than in the expected ending: with 10 characters, 10 - 10 gives an empty text, and the
    // expectation above has already reported the mismatch.
    return messages.substr(0, messages.size() - std::min(last.size(), messages.size()));
  }

  /// Loads a document with these elements in an element that takes user data, saves it, and returns their
  /// text.
  std::string RoundTrip(std::string const& elements) {
    // The product takes id1, so the elements of the tests count from id2, and references in them
    // can point to "id1" as a target that exists.
    std::string const head = "<ProductDef id=\"id1\">";
    Object* document = nullptr;
    // Declares ns1 for the second namespace because that is the prefix under which saved text
    // shows it. Tests can thus use one string both as input and as the expected output.
    String const text = ("<ORVANE xmlns='" ORVANE_SCHEMAS
                         "ORVANESchema' xmlns:m='http://example.org/m' xmlns:ns1='http://example.org/n' "
                         "schemaVersion='6'>" +
                         head + elements + "</ProductDef></ORVANE>")
                            .c_str();
    messages = JoinMessages(LoadDocument(text, options, document));
    // Takes ownership and deletes the document of an earlier round trip. It stays alive after the
    // call, so that tests can look up objects by their id.
    document_.reset(document);
    if (!document) return "";
    String saved;
    document->GetXML(saved, &options);
    std::string written = ToUtf8(saved.View());
    // Cuts out what lies between the start and end tags of the product. This works because the
    // head is written exactly as the library saves it, with double quotes.
    written = written.substr(written.find(head) + head.size());
    written = written.substr(0, written.find("</ProductDef>"));
    // Line breaks are dropped so that expected texts can be written as one line. Other white space
    // stays and is compared.
    std::erase(written, '\n');
    return written;
  }

  std::unique_ptr<Object> document_;
};

TEST_F(SchemaAdapterTest, DocumentsHoldElementsOfNewTypes) {
  // One class comes back for the element and its type together, under the name of the element.
  EXPECT_EQ(
      LoadSchema(Extend("CoatingData", "<xsd:attribute name='thickness' type='xsd:double' default='0.1'/>")),
      "http://example.org/m:CoatingData");
  EXPECT_EQ(messages, "");
  // The first element sets the attribute and the second leaves it out. The second must be saved
  // without it: a default is not written into the document.
  std::string const element = "<m:CoatingData id=\"id2\" thickness=\"0.2\"></m:CoatingData>";
  EXPECT_EQ(RoundTrip(element + "<m:CoatingData id=\"id3\"></m:CoatingData>"),
            element + "<m:CoatingData id=\"id3\"></m:CoatingData>");
  EXPECT_EQ(messages, "");
  double thickness = 0;
  // The value that was not saved can still be read: id3 has no thickness in the text and answers
  // with the default 0.1 of the schema.
  document_->ResolveId("id3")->GetAttributeValue("thickness", thickness);
  EXPECT_EQ(thickness, 0.1);
}

TEST_F(SchemaAdapterTest, EachTypeOfAttributeHasItsField) {
  // Each row gives the type of an attribute, its name and a value that must come back unchanged.
  // The rows with references use names that end in "Ref" or "Refs", because the adapter refuses
  // other names for them. The string holds two spaces to show that white space is not collapsed.
  struct {
    char const* type;
    char const* name;
    char const* value;
  } const cases[] = {
      {"xsd:string", "a", "x  y"},        {"xsd:boolean", "a", "true"},   {"xsd:positiveInteger", "a", "7"},
      {"xsd:float", "a", "0.5"},          {"xsd:anyURI", "aRef", "#id1"}, {"xsd:IDREF", "aRef", "id1"},
      {"xsd:IDREFS", "aRefs", "id1 id2"}, {"m:Colour", "a", "red"},       {"m:Colours", "a", "red green"},
      {"m:Place", "a", "1 2 3"},          {"m:Either", "a", "none"},      {"f:VectorType", "a", "1 2 3"},
      {"f:anyURIType", "aRef", "#id1"},
  };
  // Covers the ways to build a simple type: Colour lists its values, Colours is a list of them,
  // Place is a list of numbers fixed to three, and Either is a union whose value "none" belongs to
  // neither of its members.
  std::string const types =
      "<xsd:simpleType name='Colour'><xsd:restriction base='xsd:NMTOKEN'><xsd:enumeration value='red'/>"
      "<xsd:enumeration value='green'/></xsd:restriction></xsd:simpleType>"
      "<xsd:simpleType name='Colours'><xsd:list itemType='m:Colour'/></xsd:simpleType>"
      "<xsd:simpleType name='Numbers'><xsd:list itemType='xsd:double'/></xsd:simpleType>"
      "<xsd:simpleType name='Place'><xsd:restriction base='m:Numbers'><xsd:length "
      "value='3'/></xsd:restriction>"
      "</xsd:simpleType><xsd:simpleType name='Either'><xsd:union memberTypes='m:Colour "
      "xsd:double'/></xsd:simpleType>";
  // Replaces the fixture's f.xsd before the first schema is loaded, since two rows use simple
  // types of the format. These have no content here, so only their qualified names tell the
  // adapter what they are.
  folder.Write("f.xsd", MakeSchema("f.xsd",
                                   std::string(kFormat) + "<xsd:simpleType name='VectorType'/>"
                                                          "<xsd:simpleType name='anyURIType'/>",
                                   ORVANE_SCHEMAS "ORVANESchema"));
  for (auto const& [type, name, value] : cases) {
    SCOPED_TRACE(type);
    LoadSchema(types +
               Extend("Data", std::string("<xsd:attribute name='") + name + "' type='" + type + "'/>"));
    EXPECT_EQ(messages, "");
    std::string const element = std::string("<m:Data id=\"id2\" ") + name + "=\"" + value + "\"></m:Data>";
    EXPECT_EQ(RoundTrip(element), element);
    EXPECT_EQ(messages, "");
    // The next row defines m:Data again with another attribute, so the object and the class of
    // this row have to go first, in this order.
    document_.reset();
    ClassDescriptor::Reset();
  }
  // The schema itself loads; the value is judged when a document uses it. "pink" is not among red
  // and green, and the message comes from the load of the document in RoundTrip.
  LoadSchema(types + Extend("Data", "<xsd:attribute name='a' type='m:Colour'/>"));
  RoundTrip("<m:Data id=\"id2\" a=\"pink\"></m:Data>");
  EXPECT_EQ(messages, "523 \"pink\" is not an allowed value of the enum: \"a\".");
}

// Each row gives the content of a sequence and a document that fits it. An element can repeat
// because of itself or because of what surrounds it: the Item with maxOccurs 1 occurs twice since
// its choice is unbounded, and the one in the group since the group may occur twice. Where Item
// stands both before and after Note, the two Items are written together in front of it.
TEST_F(SchemaAdapterTest, EachPlaceOfAnElementHasItsField) {
  // ItemType does not extend the format's user data, so its elements are written without an id,
  // unlike those made by Extend.
  std::string const item = "<xsd:element name='Item' type='m:ItemType'/><xsd:complexType name='ItemType'/>";
  struct {
    char const* particles;
    char const* content;
  } const cases[] = {
      {"<xsd:element name='Note' type='xsd:string'/>", "<m:Note>x</m:Note>"},
      {"<xsd:element name='IsNew' type='xsd:boolean'/>", "<m:IsNew>true</m:IsNew>"},
      {"<xsd:element name='Note' type='xsd:string' maxOccurs='3'/>", "<m:Note>x</m:Note><m:Note>y</m:Note>"},
      {"<xsd:element ref='m:Item'/>", "<m:Item></m:Item>"},
      {"<xsd:element ref='m:Remark'/>", "<m:Remark>x</m:Remark>"},
      {"<xsd:element ref='m:Item'/><xsd:element name='Note' type='xsd:string'/><xsd:element ref='m:Item'/>",
       "<m:Item></m:Item><m:Item></m:Item><m:Note>x</m:Note>"},
      {"<xsd:choice maxOccurs='unbounded'><xsd:element ref='m:Item' maxOccurs='1'/></xsd:choice>",
       "<m:Item></m:Item><m:Item></m:Item>"},
      {"<xsd:group ref='m:Items' maxOccurs='2'/><xsd:element name='Note' type='xsd:string'/>",
       "<m:Item></m:Item><m:Item></m:Item><m:Note>x</m:Note>"},
      {"<xsd:any/>", "<m:Item></m:Item><UserData id=\"id3\"></UserData>"},
  };
  // Remark is a global element of a simple type, so a reference to it must give plain text, just
  // as a local element with such a type does.
  std::string const groups =
      "<xsd:element name='Remark' type='xsd:string'/>"
      "<xsd:group name='Items'><xsd:sequence><xsd:element ref='m:Item'/></xsd:sequence></xsd:group>";
  for (auto const& [particles, content] : cases) {
    SCOPED_TRACE(particles);
    LoadSchema(item + groups + Extend("Data", std::string("<xsd:sequence>") + particles + "</xsd:sequence>"));
    EXPECT_EQ(messages, "");
    std::string const element = std::string("<m:Data id=\"id2\">") + content + "</m:Data>";
    EXPECT_EQ(RoundTrip(element), element);
    EXPECT_EQ(messages, "");
    document_.reset();
    ClassDescriptor::Reset();
  }
}

TEST_F(SchemaAdapterTest, ElementsMayShareAType) {
  // Three ways to have no type of one's own: RushOrder names the type of Order, Memo names one of
  // the imported file, and LateOrder names none and takes over that of the head of its
  // substitution group.
  std::string const more =
      "<xsd:element name='RushOrder' type='m:OrderType' substitutionGroup='f:UserData'/>"
      "<xsd:element name='Memo' type='f:UserDataType' substitutionGroup='f:UserData'/>"  // of another file
      "<xsd:element name='LateOrder' substitutionGroup='m:RushOrder'/>";  // has the type of RushOrder
  // Box comes first in the schema although it refers to elements declared after it, so the order
  // of declarations must not matter.
  std::string const box = Extend("Box",
                                 "<xsd:sequence><xsd:element ref='m:Order' minOccurs='0'/>"
                                 "<xsd:element ref='m:RushOrder' maxOccurs='unbounded'/></xsd:sequence>");
  // Every element gets a class of its own, also where the type is shared, and the names come back
  // in the order in which the elements are declared.
  EXPECT_EQ(LoadSchema(box + Extend("Order", "<xsd:attribute name='number' type='xsd:int'/>") + more),
            "http://example.org/m:Box http://example.org/m:Order http://example.org/m:RushOrder "
            "http://example.org/m:Memo http://example.org/m:LateOrder");
  EXPECT_EQ(messages, "");
  // LateOrder stands in the Box where the schema names only RushOrder, which its substitution
  // group allows. It must keep its own name when it is saved.
  std::string const elements =
      "<m:RushOrder id=\"id2\" number=\"7\"></m:RushOrder><m:Memo id=\"id3\"></m:Memo>"
      "<m:Box id=\"id4\"><m:Order id=\"id5\" number=\"1\"></m:Order>"
      "<m:RushOrder id=\"id6\" number=\"2\"></m:RushOrder><m:LateOrder id=\"id7\" number=\"3\"></m:LateOrder>"
      "</m:Box>";
  EXPECT_EQ(RoundTrip(elements), elements);
  EXPECT_EQ(messages, "");
}

TEST_F(SchemaAdapterTest, TypesMayBeNamedLikeElementsOfOthers) {
  // A simple type whose name is that of the element Label plus "Type". The first case uses it for
  // Label and the second for Name, so both a fitting and a different name are tried.
  std::string const text =
      "<xsd:simpleType name='LabelType'><xsd:restriction base='xsd:string'><xsd:maxLength value='9'/>"
      "</xsd:restriction></xsd:simpleType>";
  // The element Address has HomeType, while AddressType belongs to no global element. Both have a
  // size, one a number and one a string, so if the classes were mixed up, the Home with size
  // "large" would not survive the round trip.
  std::string const address =
      "<xsd:element name='Address' type='m:HomeType' substitutionGroup='f:UserData'/>"
      "<xsd:complexType name='HomeType'><xsd:complexContent><xsd:extension base='f:UserDataType'>"
      "<xsd:attribute name='size' type='xsd:int'/></xsd:extension></xsd:complexContent></xsd:complexType>"
      "<xsd:complexType name='AddressType'><xsd:attribute name='size' type='xsd:string'/></xsd:complexType>";
  auto const contain = [](std::string const& name, std::string const& type) {
    return Extend("Box", "<xsd:sequence><xsd:element name='" + name + "' type='m:" + type +
                             "' maxOccurs='9'/></xsd:sequence>");
  };
  std::string const kind = "<xsd:attribute name='kind' type='xsd:string' use='required'/>";
  std::string derived = Extend("Lid", kind);
  // Makes Lid extend BoxType. The 20 characters are "base='f:UserDataType" without the closing
  // quote, which stays in place. Lid remains in the substitution group of UserData and can still
  // stand beside a Box in the document.
  derived.replace(derived.find("base='f:UserDataType"), 20, "base='m:BoxType");
  for (auto const& [definitions, elements] : {
           std::pair{text + contain("Label", "LabelType"),
                     "<m:Box id=\"id2\"><m:Label>a</m:Label><m:Label>b</m:Label></m:Box>"},
           {text + contain("Name", "LabelType"),
            "<m:Box id=\"id2\"><m:Name>a</m:Name><m:Name>b</m:Name></m:Box>"},
           {address + contain("Home", "AddressType"),
            "<m:Address id=\"id2\" size=\"5\"></m:Address><m:Box id=\"id3\"><m:Home "
            "size=\"large\"></m:Home></m:Box>"},
           {"<xsd:complexType name='BoltBase'><xsd:attribute name='size' type='xsd:int'/></xsd:complexType>"
            "<xsd:complexType name='BoltType'><xsd:attribute name='size' "
            "type='xsd:string'/></xsd:complexType>" +
                contain("Bolt", "BoltType"),
            "<m:Box id=\"id2\"><m:Bolt size=\"large\"></m:Bolt></m:Box>"},
           {Extend("Box",
                   "<xsd:sequence><xsd:element name='UserData' type='f:UserDataType'/></xsd:sequence>"),
            "<m:Box id=\"id2\"><m:UserData id=\"id3\"></m:UserData></m:Box>"},
           {Extend("Box", kind) + derived,  // the derived type declares the attribute again
            "<m:Box id=\"id2\" kind=\"a\"></m:Box><m:Lid id=\"id3\" kind=\"b\"></m:Lid>"},
       }) {
    // The names of the classes are not compared here; what counts is that each element finds the
    // right type again, which the round trip shows.
    LoadSchema(definitions);
    EXPECT_EQ(messages, "");
    EXPECT_EQ(RoundTrip(elements), elements);
    EXPECT_EQ(messages, "");
    document_.reset();
    ClassDescriptor::Reset();
  }
}

TEST_F(SchemaAdapterTest, ElementsMayHaveTypesOfFilesThatDoNotKnowThem) {
  std::string const schema = Extend("Coat", "<xsd:attribute name='depth' type='xsd:int'/>");
  // Splits the text into the element, before this position, and its type, from here on.
  std::size_t const type = schema.find("<xsd:complexType");
  std::string const types =
      folder.Write("types.xsd", MakeSchema("types.xsd", kImportFormat + schema.substr(type)));
  // Registers the type while no element for it is known. The next load then adds the element from
  // another file to a type that already has its class.
  LoadFile(types);
  LoadSchema("<xsd:include schemaLocation='types.xsd'/>" + schema.substr(0, type));
  EXPECT_EQ(messages, "");
  std::string const element = "<m:Coat id=\"id2\" depth=\"7\"></m:Coat>";
  EXPECT_EQ(RoundTrip(element), element);
  EXPECT_EQ(messages, "");
}

TEST_F(SchemaAdapterTest, ElementsMayComeBeforeTheFileWithTheirType) {
  std::string const schema = Extend("Coat", "<xsd:attribute name='depth' type='xsd:int'/>");
  std::size_t const type = schema.find("<xsd:complexType");
  // The two files include each other, so the loader has to cope with a cycle. Their namespace is
  // the same, which is what an include requires.
  auto const write = [&](std::string const& name, std::string const& other, std::string const& definitions) {
    std::string const include = "<xsd:include schemaLocation='" + other + "'/>";
    return folder.Write(name, MakeSchema(name, kImportFormat + include + definitions));
  };
  std::string const elements = write("elements.xsd", "types.xsd", schema.substr(0, type));
  std::string const types = write("types.xsd", "elements.xsd", schema.substr(type));
  std::string const element = "<m:Coat id=\"id2\" depth=\"7\"></m:Coat>";
  // In the first round only types.xsd is loaded, and the element is reached through its include.
  // In the second, elements.xsd is loaded before it, and the result must be the same.
  for (bool const isKnown : {false, true}) {
    if (isKnown) LoadFile(elements);
    LoadFile(types);
    EXPECT_EQ(messages, "");
    EXPECT_EQ(RoundTrip(element), element);
    EXPECT_EQ(messages, "");
    document_.reset();
    ClassDescriptor::Reset();
  }
}

TEST_F(SchemaAdapterTest, TypesOfOneFileMayBeNamedLikeElementsOfAnother) {
  // PropertyType has a number as its value and no element of that name in this file. The element
  // Property of the other file has GeneralType, whose value is a string. A class named just
  // Property could belong to either.
  std::string const types =
      "<xsd:complexType name='PropertyType'><xsd:attribute name='value' type='xsd:int'/></xsd:complexType>" +
      Extend("Sheet", "<xsd:sequence><xsd:element name='Cell' type='m:PropertyType'/></xsd:sequence>");
  std::string const elements =
      "<xsd:include schemaLocation='types.xsd'/>"
      "<xsd:element name='Property' type='m:GeneralType' substitutionGroup='f:UserData'/>"
      "<xsd:complexType name='GeneralType'><xsd:complexContent><xsd:extension base='f:UserDataType'>"
      "<xsd:attribute name='value' "
      "type='xsd:string'/></xsd:extension></xsd:complexContent></xsd:complexType>" +
      Extend("Row",
             "<xsd:sequence><xsd:element name='Entry' type='m:PropertyType'/>"
             "<xsd:element ref='m:Property'/></xsd:sequence>");
  // Holds both kinds: the words "long" and "wide" fit only the element Property, while the values
  // of Cell and Entry are the numbers of PropertyType.
  std::string const document =
      "<m:Property id=\"id2\" value=\"long\"></m:Property><m:Sheet id=\"id3\"><m:Cell value=\"5\"></m:Cell>"
      "</m:Sheet><m:Row id=\"id4\"><m:Entry value=\"7\"></m:Entry>"
      "<m:Property id=\"id5\" value=\"wide\"></m:Property></m:Row>";
  std::string const includeElements = "<xsd:include schemaLocation='elements.xsd'/>";
  using Files = std::vector<char const*>;
  // Each row gives an include to add to types.xsd and the files to load in turn. In the first two
  // rows types.xsd knows nothing of the element Property when it is loaded, and the second loads
  // it again afterwards. In the last two the files include each other and are loaded in both
  // orders.
  for (auto const& [included, loaded] : {std::pair{std::string(), Files{"types.xsd", "elements.xsd"}},
                                         {std::string(), {"types.xsd", "elements.xsd", "types.xsd"}},
                                         {includeElements, {"types.xsd", "elements.xsd"}},
                                         {includeElements, {"elements.xsd", "types.xsd"}}}) {
    SCOPED_TRACE(included + loaded[0]);
    folder.Write("types.xsd", MakeSchema("types.xsd", kImportFormat + included + types));
    folder.Write("elements.xsd", MakeSchema("elements.xsd", kImportFormat + elements));
    for (char const* file : loaded) {
      LoadFile(folder / file);
      // Checked inside the loop because the next load replaces the messages.
      EXPECT_EQ(messages, "");
    }
    EXPECT_EQ(RoundTrip(document), document);
    EXPECT_EQ(messages, "");
    document_.reset();
    ClassDescriptor::Reset();
  }
}

TEST_F(SchemaAdapterTest, ElementsWhoseTypesAreNotLoadedAreReported) {
  std::string const schema = Extend("Coat", "<xsd:attribute name='depth' type='xsd:int'/>");
  std::size_t const type = schema.find("<xsd:complexType");
  folder.Write("types.xsd", MakeSchema("types.xsd", kImportFormat + schema.substr(type)));
  // The type is in a file that is included, or cannot be found at all. Both give the same report,
  // since an include makes a type known but does not load its class; a separate load of types.xsd
  // would be needed, as in ElementsMayHaveTypesOfFilesThatDoNotKnowThem.
  for (char const* include : {"<xsd:include schemaLocation='types.xsd'/>", ""}) {
    EXPECT_EQ(LoadSchema(include + schema.substr(0, type) + "<xsd:element name='Hat' type='m:HatType'/>" +
                         "<xsd:element name='Jacket' type='m:CoatType'/>"),
              "");
    // CoatType is named once although Coat and Jacket both use it. The text lacks the message
    // about an exception: the load reports the elements but is not refused.
    EXPECT_EQ(messages,
              "520 Documents can't hold elements of types that are not loaded: "
              "\"http://example.org/m:CoatType\" \"http://example.org/m:HatType\"");
  }
}

TEST_F(SchemaAdapterTest, ClassesHaveThePrefixOfTheirSchema) {
  std::string schema = MakeSchema("m.xsd",
                                  "<xsd:element name='Title' type='xsd:string'/><xsd:complexType name='Book'>"
                                  "<xsd:sequence><xsd:element ref='Title' maxOccurs='9'/></xsd:sequence>"
                                  "</xsd:complexType>");
  // The first space follows "<xsd:schema", so this adds a default namespace equal to that of m.
  // References without a prefix, such as 'Title', then resolve to the schema's own namespace.
  schema.insert(schema.find(' '), " xmlns='http://example.org/m'");
  LoadFile(folder.Write("m.xsd", schema));
  EXPECT_EQ(messages, "");
  // The namespace is now declared twice, once as the default and once for m. The class must be
  // found by the prefix and not by the empty one.
  EXPECT_TRUE(ClassDescriptor::FindByName("m:Book"));
}

TEST_F(SchemaAdapterTest, ElementsKeepTheNamespacesOfOtherSchemas) {
  // In this file m stands for the namespace that ends in /n, so Title and both types belong to
  // that namespace.
  LoadFile(folder.Write(
      "n.xsd", MakeSchema("n.xsd",
                          "<xsd:element name='Title' type='xsd:string'/>"
                          "<xsd:complexType name='BookType'><xsd:sequence>"
                          "<xsd:element ref='m:Title' maxOccurs='9'/></xsd:sequence></xsd:complexType>"
                          "<xsd:complexType name='NoteType'><xsd:attribute name='text' "
                          "type='xsd:string'/></xsd:complexType>",
                          "http://example.org/n")));
  // Guide inherits Title from a type of the other schema, while Note is declared here with a type
  // from there. The namespace of an element must follow its declaration, so Title belongs to n and
  // Note to m.
  LoadSchema(
      "<xsd:import namespace='http://example.org/n' schemaLocation='n.xsd'/>"
      "<xsd:element name='Guide' type='m:GuideType'/><xsd:complexType name='GuideType'><xsd:complexContent>"
      "<xsd:extension xmlns:n='http://example.org/n' base='n:BookType'><xsd:sequence><xsd:element "
      "ref='m:Note'/>"
      "</xsd:sequence></xsd:extension></xsd:complexContent></xsd:complexType>"
      "<xsd:element xmlns:n='http://example.org/n' name='Note' type='n:NoteType'/>");
  EXPECT_EQ(messages, "");
  Object* const guide =
      Load(folder.Write("a.xml",
                        "<m:Guide xmlns:m='http://example.org/m' xmlns:n='http://example.org/n'>"
                        "<n:Title>a</n:Title><m:Note text='b'/></m:Guide>"));
  EXPECT_EQ(messages, "");
  EXPECT_EQ(Save(guide, folder / "b.xml"), "");
  std::string const saved = folder.Read("b.xml");
  // The input calls the namespace n and the saved file calls it ns1, so the prefix is chosen on
  // saving and only the namespace is kept.
  for (char const* part :
       {"xmlns:ns1=\"http://example.org/n\"", "<ns1:Title>a</ns1:Title>", "<m:Note text=\"b\">"})
    EXPECT_NE(saved.find(part), std::string::npos) << saved;
}

TEST_F(SchemaAdapterTest, ElementsBelongToTheSchemaThatDeclaresThem) {
  std::string const lid = Extend("Lid", "<xsd:attribute name='size' type='xsd:int'/>");
  std::string const jar = Extend("Jar",
                                 "<xsd:sequence><xsd:element name='Label' type='xsd:string'/>"
                                 "<xsd:element name='Spoon' type='m:LidType'/></xsd:sequence>");
  std::string const file =
      folder.Write("n.xsd", MakeSchema("n.xsd", kImportFormat + lid + jar, "http://example.org/n"));
  EXPECT_EQ(LoadFile(file), "http://example.org/n:Lid http://example.org/n:Jar");

  // Two children are called Lid: a local element, which belongs to m since local elements are
  // qualified, and a reference to the global one of n. They differ in namespace alone and must not
  // be taken for each other.
  std::string const cup = Extend("Cup",
                                 "<xsd:sequence xmlns:n='http://example.org/n'>"
                                 "<xsd:element name='Lid' type='n:LidType'/><xsd:element ref='n:Lid'/>"
                                 "<xsd:element name='Cap' type='n:LidType'/>"
                                 "<xsd:element name='UserData' type='f:UserDataType'/></xsd:sequence>");
  // Pot adds nothing to JarType. The Label and the Spoon it inherits stay in the namespace of the
  // schema that declared them, though Pot itself belongs to m.
  std::string const pot =
      "<xsd:element name='Pot' type='m:PotType' substitutionGroup='f:UserData'/>"
      "<xsd:complexType name='PotType'><xsd:complexContent>"
      "<xsd:extension xmlns:n='http://example.org/n' "
      "base='n:JarType'/></xsd:complexContent></xsd:complexType>";
  LoadSchema("<xsd:import namespace='http://example.org/n' schemaLocation='n.xsd'/>" + cup + pot);
  EXPECT_EQ(messages, "");
  // The sizes 1 to 4 differ, so a value that ends up in the wrong element shows in the comparison.
  std::string const elements =
      "<m:Cup id=\"id2\"><m:Lid id=\"id3\" size=\"1\"></m:Lid><ns1:Lid id=\"id4\" size=\"2\"></ns1:Lid>"
      "<m:Cap id=\"id5\" size=\"3\"></m:Cap><m:UserData id=\"id6\"></m:UserData></m:Cup>"
      "<m:Pot id=\"id7\"><ns1:Label>x</ns1:Label><ns1:Spoon id=\"id8\" size=\"4\"></ns1:Spoon></m:Pot>";
  EXPECT_EQ(RoundTrip(elements), elements);
  EXPECT_EQ(messages, "");
  // These were written as m:Lid, ns1:Lid, m:Cap and ns1:Spoon, but all have LidType and must
  // therefore be objects of its class.
  for (char const* id : {"id3", "id4", "id5", "id8"})
    EXPECT_TRUE(document_->ResolveId(id)->IsSubClass("http://example.org/n:Lid")) << id;
}

TEST_F(SchemaAdapterTest, AttributesOfXmlSchemaAreNotThoseOfTheElement) {
  // The schema's own attribute has the same local name as the type attribute that XML Schema
  // allows on every element of a document.
  LoadSchema(Extend("Data", "<xsd:attribute name='type' type='xsd:string'/>"));
  std::string const declaration = " xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance'";
  // Only the first element carries both attributes. The second shows that its plain type "b" is
  // not taken for the name of a type and that nothing is added on saving.
  std::string const saved = RoundTrip("<m:Data id='id2' type='a' xsi:type='m:DataType'" + declaration +
                                      "/><m:Data id='id3' type='b'/>");
  EXPECT_EQ(messages, "");
  EXPECT_EQ(saved,
            "<m:Data id=\"id2\" type=\"a\" xsi:type=\"m:DataType\"></m:Data>"
            "<m:Data id=\"id3\" type=\"b\"></m:Data>");
}

/// A type with groups that are nested very deeply.
std::string ExtendByDeepGroups(std::string const& kind) {
  // The group G0 refers to G1 and so on up to G19, each from within 60 sequences. This makes a
  // chain of 1200 nested sequences with no cycle in it, so the check for circular definitions does
  // not apply and a limit on depth has to stop it.
  constexpr int kGroups = 20, kDepth = 60;
  std::string definitions = Extend("A", "<xsd:" + kind + " ref='m:G0'/>");
  std::string inner, outer;
  for (int i = 0; i < kDepth; ++i) {
    inner += "<xsd:sequence>";
    outer += "</xsd:sequence>";
  }
  for (int i = 0; i < kGroups; ++i) {
    // The last group refers to nothing, which keeps the chain finite.
    std::string const next =
        i + 1 < kGroups ? "<xsd:" + kind + " ref='m:G" + std::to_string(i + 1) + "'/>" : "";
    definitions += "<xsd:" + kind + " name='G" + std::to_string(i) + "'>" + inner + next + outer;
    definitions += "</xsd:" + kind + ">";
  }
  return definitions;
}

TEST_F(SchemaAdapterTest, WhatCannotBeAClassIsRefused) {
  // Each row has one thing that the adapter can't turn into a class and the message for it. Simple
  // types and groups that refer to themselves come with a type A that uses them, while an element
  // or complex type is enough on its own. The two deep chains end in the same message, although
  // one is built from groups and the other from attribute groups.
  struct {
    std::string definitions;
    char const* message;
  } const cases[] = {
      {"<xsd:attribute name='a' type='xsd:string'/>", "!520 Global attributes are not supported"},
      {"<xsd:import namespace='urn:x' schemaLocation=''/>", "!520 Unable to get schema location."},
      {Extend("A", "<xsd:attribute name='A' type='xsd:string'/>"),
       "!525 <attribute name=\"A\"> must start with a lowercase character."},
      {Extend("A", "<xsd:attribute name='a' type='xsd:IDREF'/>"),
       "!520 Incorrectly named attribute: \"a\". Names of attributes of type IDREF/URI must end in 'Ref'"},
      {Extend("A", "<xsd:attribute name='a' type='m:B'/>"),
       "!520 Unable to find definition of: <simpleType name=\"http://example.org/m:B\">."},
      {Extend("A", "<xsd:attribute name='a' type='xsd:QName'/>"),
       "!520 Unsupported type: \"http://www.w3.org/2001/XMLSchema:QName\""},
      {Extend("A", "<xsd:sequence><xsd:element name='b' type='xsd:string'/></xsd:sequence>"),
       "!520 <element name=\"b\"/> must start with an uppercase character."},
      {Extend("A", "", "mixed='true'"),
       "!520 Mixed content mode is not supported. <complexType name=\"AType\" mixed=\"true\">"},
      {"<xsd:simpleType name='S'><xsd:restriction base='m:S'/></xsd:simpleType>" +
           Extend("A", "<xsd:attribute name='a' type='m:S'/>"),
       "!520 Circular definition of: <simpleType name=\"http://example.org/m:S\">."},
      {"<xsd:group name='G'><xsd:group ref='m:G'/></xsd:group>" + Extend("A", "<xsd:group ref='m:G'/>"),
       "!520 Circular definition of: <group name=\"http://example.org/m:G\">."},
      {"<xsd:attributeGroup name='G'><xsd:attributeGroup ref='m:G'/></xsd:attributeGroup>" +
           Extend("A", "<xsd:attributeGroup ref='m:G'/>"),
       "!520 Circular definition of: <attributeGroup name=\"http://example.org/m:G\">."},
      {"<xsd:element name='E' type='m:T' substitutionGroup='m:E'/><xsd:complexType name='T'/>",
       "!520 Circular definition of: <element name=\"http://example.org/m:E\">."},
      {"<xsd:complexType name='T'><xsd:complexContent><xsd:extension base='m:T'/></xsd:complexContent>"
       "</xsd:complexType>",
       "!520 Circular definition of: <complexType name=\"http://example.org/m:T\">."},
      {ExtendByDeepGroups("group"),
       "!520 Too many definitions lead to: <sequence name=\"http://example.org/m:\">."},
      {ExtendByDeepGroups("attributeGroup"),
       "!520 Too many definitions lead to: <sequence name=\"http://example.org/m:\">."},
  };
  for (auto const& [definitions, message] : cases) {
    EXPECT_EQ(Refuse(definitions), message);
    // Needed even though the load was refused: most rows define A again, and nothing of the row
    // before may take part in the next.
    ClassDescriptor::Reset();
  }
}

TEST_F(SchemaAdapterTest, DocumentsOfAnotherFormatKeepTheOrderOfTheirSchema) {
  // Has no namespace and does not extend the format, so its classes come from elements and types
  // alone. BOX holds itself through a reference, and its repeated group of ITEMs is declared
  // before that reference.
  std::string const definitions =
      "<xsd:element name='BOX' type='BOXType'/><xsd:element name='ITEM' type='ITEMType'/>"
      "<xsd:group name='ITEMS'><xsd:choice><xsd:element ref='ITEM'/></xsd:choice></xsd:group>"
      "<xsd:complexType name='BOXType'><xsd:sequence><xsd:group maxOccurs='unbounded' ref='ITEMS'/>"
      "<xsd:element maxOccurs='unbounded' ref='BOX'/></xsd:sequence></xsd:complexType>"
      "<xsd:complexType name='ITEMType'><xsd:attribute use='required' name='name'><xsd:simpleType>"
      "<xsd:restriction base='xsd:string'/></xsd:simpleType></xsd:attribute></xsd:complexType>";
  EXPECT_EQ(LoadFile(folder.Write("box.xsd", MakeSchema("box.xsd", definitions, ""))), "BOX ITEM");
  // The inner BOX comes first here, against the order of the schema, and this is still read
  // without a message.
  Object* document = Load(folder.Write("a.xml", "<BOX><BOX/><ITEM name='a'/><ITEM name='b'/></BOX>"));
  EXPECT_EQ(messages, "");
  EXPECT_EQ(Save(document, folder / "b.xml"), "");
  std::string const saved = folder.Read("b.xml");
  // Saving follows the schema: even the second ITEM must stand before the inner BOX. The search
  // for "<BOX></BOX>" finds just the inner one, as the outer one has content.
  EXPECT_LT(saved.find("\"b\""), saved.find("<BOX></BOX>")) << saved;
}

TEST_F(SchemaAdapterTest, TypesMayBeNamedLikeThoseOfTheLibrary) {
  auto const describe = [](std::string const& name, std::string const& content) {
    return "<xsd:element name='" + name + "' type='" + name + "Type'/><xsd:complexType name='" + name +
           "Type'>" + content + "</xsd:complexType>";
  };
  std::string const note = "<xsd:attribute name='note' type='xsd:string'/>";
  // Point and Object are names that the library may use for classes of its own. Dot is not named
  // in Plan and gets into it through xsd:any.
  std::string const definitions =
      describe(
          "Plan",
          "<xsd:sequence><xsd:element ref='Point'/><xsd:element ref='Object'/><xsd:any/></xsd:sequence>") +
      describe("Point", note) + describe("Object", note) +
      describe("Dot", "<xsd:complexContent><xsd:extension base='PointType'/></xsd:complexContent>");
  // The element Object can't give its name to its class, since that is the base class of
  // everything here, so the class takes the name of the type. The others keep the names of their
  // elements.
  EXPECT_EQ(LoadFile(folder.Write("plan.xsd", MakeSchema("plan.xsd", definitions, ""))),
            "Plan Point ObjectType Dot");
  EXPECT_EQ(messages, "");
  Object* const document =
      Load(folder.Write("a.xml", "<Plan><Point note='a'/><Object note='b'/><Dot note='c'/></Plan>"));
  EXPECT_EQ(messages, "");
  EXPECT_EQ(Save(document, folder / "b.xml"), "");
  // Whatever the class is called, the element is written under the name it has in the schema.
  for (char const* note : {"<Point note=\"a\">", "<Object note=\"b\">", "<Dot note=\"c\">"})
    EXPECT_NE(folder.Read("b.xml").find(note), std::string::npos) << folder.Read("b.xml");
}

TEST_F(SchemaAdapterTest, DocumentsWithoutANamespaceMayBeNamedLikeElementsOfTheFormat) {
  LoadFile(
      folder.Write("m.xsd", MakeSchema("m.xsd",
                                       "<xsd:element name='Product' type='ProductType'/>"
                                       "<xsd:complexType name='ProductType'>"
                                       "<xsd:attribute name='price' type='xsd:double'/></xsd:complexType>",
                                       "")));
  // The root has neither prefix nor default namespace, so it can be matched only with the element
  // of the schema without a namespace.
  Object* const product = Load(folder.Write("a.xml", "<Product price='1.5'/>"));
  EXPECT_EQ(messages, "");
  EXPECT_EQ(Save(product, folder / "b.xml"), "");
  EXPECT_NE(folder.Read("b.xml").find("<Product price=\"1.5\">"), std::string::npos) << folder.Read("b.xml");
}

TEST_F(SchemaAdapterTest, ElementsWithoutANamespaceAreFoundAgain) {
  std::string definitions = Extend("Box",
                                   "<xsd:sequence><xsd:element name='Label' type='xsd:string'/>"
                                   "</xsd:sequence>");
  // Without a namespace the prefix m is not declared. The first "m:Box" is the reference to the
  // type, and taking away its two leading characters makes it "BoxType".
  definitions.replace(definitions.find("m:Box"), 2, "");
  LoadFile(folder.Write("m.xsd", MakeSchema("m.xsd", kImportFormat + definitions, "")));
  EXPECT_EQ(messages, "");
  // The surrounding document has the format's namespace as its default. Box must leave it with an
  // empty xmlns, UserValue has to return to it, and Label needs no declaration since it inherits
  // that of Box. The UserData after Box is in the default namespace again.
  std::string const elements = "<Box xmlns=\"\" id=\"id2\"><UserValue xmlns=\"" ORVANE_SCHEMAS
                               "ORVANESchema\" title=\"a\" value=\"b\"></UserValue><Label>x</Label></Box>"
                               "<UserData id=\"id3\"></UserData>";
  EXPECT_EQ(RoundTrip(elements), elements);
  EXPECT_EQ(messages, "");
}

TEST_F(SchemaAdapterTest, ElementsAreFoundWhateverTheirClassIsCalled) {
  std::string definitions = Extend("Box", "<xsd:attribute name='size' type='xsd:int'/>");
  // Goes in front of the content of the type, where an annotation belongs. Its text gives the
  // class of the type a name that no element has.
  definitions.insert(definitions.rfind("<xsd:complexContent>"),
                     "<xsd:annotation><xsd:appinfo "
                     "source='ORVANESchemaGenerator'>sdkname=Gadget</xsd:appinfo></xsd:annotation>");
  // The type now has a class under the given name, and the element Box gets a second one. In the
  // other tests one class serves both.
  EXPECT_EQ(LoadSchema(definitions), "http://example.org/m:Gadget http://example.org/m:Box");
  std::string const element = "<m:Box id=\"id2\" size=\"7\"></m:Box>";
  EXPECT_EQ(RoundTrip(element), element);
  EXPECT_EQ(messages, "");
  Object* const root = Load(folder.Write("a.xml", "<m:Box xmlns:m='http://example.org/m' size='7'/>"));
  EXPECT_EQ(messages, "");
  ASSERT_TRUE(root);
  // The object made for the element Box is also one of the class of its type, while the element
  // keeps its own name when it is saved.
  EXPECT_TRUE(root->IsSubClass("http://example.org/m:Gadget"));
  EXPECT_EQ(Save(root, folder / "b.xml"), "");
  EXPECT_NE(folder.Read("b.xml").find("<m:Box "), std::string::npos) << folder.Read("b.xml");
}

TEST_F(SchemaAdapterTest, ImportedFilesAreReadOnceWhateverTheirNames) {
  std::string const import = "<xsd:import namespace='http://example.org/n' schemaLocation='sub/n.xsd'/>";
  // Seen from sub, the first path leads back to m.xsd by a detour, and the file being imported
  // calls itself "other name". The loader has to recognise a file by where it really is, neither
  // by the text of the path nor by the name in SchemaInfo.
  std::string const back =
      "<xsd:import namespace='http://example.org/m' schemaLocation='../sub/../m.xsd'/>"
      "<xsd:include schemaLocation='common.xsd'/>";
  std::filesystem::create_directory(folder / "sub");
  folder.Write("sub/n.xsd", MakeSchema("other name", back, "http://example.org/n"));
  // common.xsd has no namespace of its own, and takes that of the file that includes it.
  folder.Write("sub/common.xsd", MakeSchema("common.xsd",
                                            "<xsd:simpleType name='Colour'><xsd:restriction base="
                                            "'xsd:NMTOKEN'><xsd:enumeration value='red'/></xsd:restriction>"
                                            "</xsd:simpleType>",
                                            ""));
  // Looks for Colour in the namespace of n.xsd, which works only if common.xsd has taken that over
  // from the file that includes it.
  std::string const use =
      Extend("Data", "<xsd:attribute xmlns:x='http://example.org/n' name='a' type='x:Colour'/>");
  // Only the class of m.xsd comes back; files that are imported help to resolve names but return
  // no classes.
  EXPECT_EQ(LoadSchema(import + use), "http://example.org/m:Data");
  EXPECT_EQ(messages, "");
}

TEST_F(SchemaAdapterTest, FilesWithoutANamespaceArePartOfThoseThatIncludeThem) {
  folder.Write("dots.xsd",
               MakeSchema("dots.xsd",
                          "<xsd:element name='Dot' type='DotType'/><xsd:complexType name='DotType'>"
                          "<xsd:attribute name='size' type='xsd:int' default='4'/></xsd:complexType>",
                          ""));
  std::string const use = "<xsd:sequence><xsd:element ref='m:Dot' maxOccurs='9'/></xsd:sequence>";
  // Both classes belong to the namespace of m.xsd, and that of the included file comes first. An
  // include of a file without a namespace thus acts as if its text stood in m.xsd, unlike an
  // import.
  EXPECT_EQ(LoadSchema("<xsd:include schemaLocation='dots.xsd'/>" + Extend("Data", use)),
            "http://example.org/m:Dot http://example.org/m:Data");
  EXPECT_EQ(messages, "");
  // The second Dot has no size, must be saved without one and must still answer with the default 4
  // below.
  std::string const element = "<m:Data id=\"id2\"><m:Dot size=\"7\"></m:Dot><m:Dot></m:Dot></m:Data>";
  EXPECT_EQ(RoundTrip(element), element);
  EXPECT_EQ(messages, "");
  Array<Object*> dots;
  document_->ResolveId("id2")->GetElements(dots);
  // Stops the test here if the count is wrong, because the loop below reads two entries.
  ASSERT_EQ(dots.GetSize(), 2);
  int sizes[2] = {};
  for (int i = 0; i < 2; ++i) dots[i]->GetAttributeValue("size", sizes[i]);
  EXPECT_EQ(sizes[0], 7);
  EXPECT_EQ(sizes[1], 4);
}

TEST_F(SchemaAdapterTest, FilesUseTheElementsOfThoseLoadedBefore) {
  auto const use = [](std::string const& type, std::string const& uri, std::string const& element) {
    return Extend(type, "<xsd:sequence><xsd:element xmlns:x='" + uri + "' ref='x:" + element +
                            "' minOccurs='0'/></xsd:sequence>");
  };
  // Cup refers to the element Lid of the other schema, and Cap takes both its type and its
  // substitution group from there. Both depend on a file that is imported but not loaded by
  // itself.
  std::string const cup = "<xsd:import namespace='http://example.org/n' schemaLocation='n.xsd'/>" +
                          use("Cup", "http://example.org/n", "Lid") +
                          "<xsd:element xmlns:x='http://example.org/n' name='Cap' type='x:LidType' "
                          "substitutionGroup='x:Lid'/>";
  auto const writeLid = [&](std::string const& definitions) {
    return folder.Write("n.xsd", MakeSchema("n.xsd", kImportFormat + definitions, "http://example.org/n"));
  };
  writeLid(Extend("Lid", ""));
  // The file of Lid does not import this one, so it could have been loaded first. An unresolved
  // class is therefore an error here.
  EXPECT_EQ(Refuse(cup),
            "!520 ClassDescriptor name=\"Cup\" has an element field (\"Lid\") that has an unresolved "
            "ClassDescriptor reference to \"http://example.org/n:Lid\"");
  ClassDescriptor::Reset();

  // Of two that import each other one must come first.
  std::string const lid = writeLid("<xsd:import namespace='http://example.org/m' schemaLocation='m.xsd'/>" +
                                   use("Lid", "http://example.org/m", "Cup"));
  // Now the files import each other and no order would satisfy both. Cup and Cap are accepted
  // while Lid is still open, and the load of the other file afterwards completes them.
  EXPECT_EQ(LoadSchema(cup), "http://example.org/m:Cup http://example.org/m:Cap");
  EXPECT_EQ(messages, "");
  EXPECT_EQ(LoadFile(lid), "http://example.org/n:Lid");
  EXPECT_EQ(messages, "");
  // Puts a Cup into a Lid that lies in a Cup, and another into a Cap. Cap was made before LidType
  // had a class, so id6 is found only if the content of that type reached Cap later.
  RoundTrip(
      "<m:Cup id='id2'><n:Lid xmlns:n='http://example.org/n' id='id3'><m:Cup id='id4'/></n:Lid></m:Cup>"
      "<m:Cap id='id5'><m:Cup id='id6'/></m:Cap>");
  EXPECT_EQ(messages, "");
  EXPECT_TRUE(document_->ResolveId("id4"));
  EXPECT_TRUE(document_->ResolveId("id6"));
}

TEST_F(SchemaAdapterTest, MissingFilesAreLookedForWhereTheOptionSays) {
  std::string const import = "<xsd:include schemaLocation='n.xsd'/>";
  EXPECT_EQ(LoadSchema(import + Extend("Data", "")), "");
  // A missing file ends the load with this message alone. The one about an exception is absent
  // because Load returns when it gets no schema, so Refuse would not fit here.
  EXPECT_EQ(messages, "!520 Unable to load schema: \"n.xsd\".");
  EXPECT_EQ(LoadFile(folder / "none.xsd"), "");
  EXPECT_EQ(messages, "!520 Unable to load schema: \"none.xsd\".");

  std::filesystem::create_directory(folder / "context");
  folder.Write("context/n.xsd", MakeSchema("n.xsd", ""));
  // The include itself is unchanged; the loader now finds n.xsd in this folder after it has failed
  // to find it beside m.xsd.
  options.Set("adapters/XSD/import/schema_context", (folder / "context").c_str());
  EXPECT_EQ(LoadSchema(import + Extend("Data", "")), "http://example.org/m:Data");
  EXPECT_EQ(messages, "");
}

TEST_F(SchemaAdapterTest, TheFormatsOwnFilesNeedNotLieOnAServer) {
  // Refers to the format's schema by a relative path, which would lead to the same server as
  // m.xsd.
  std::string const schema = MakeSchema("m.xsd", "<xsd:import namespace='" ORVANE_SCHEMAS
                                                 "ORVANESchema' schemaLocation='ORVANESchema.xsd'/>" +
                                                     Extend("Data", ""));
  WebServer server([&](std::string const& request) {
    // The spaces on both sides match the complete path in the request line. Every other request,
    // also one for the format's schema, gets a 404, so the load can succeed only if that file
    // comes from elsewhere.
    if (request.find(" /m.xsd ") == request.npos) return std::string("HTTP/1.1 404 Not Found\r\n\r\n");
    // Any method but GET gets the header with the true length and no body, as HTTP wants for HEAD.
    return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(schema.size()) + "\r\n\r\n" +
           (request.starts_with("GET") ? schema : "");
  });
  EXPECT_EQ(LoadFile(server.GetUrl("/m.xsd")), "http://example.org/m:Data");
  EXPECT_EQ(messages, "");
}

TEST_F(SchemaAdapterTest, ClassesLastUntilTheirHandlesAreDestroyed) {
  // Loads without LoadFile, because the test needs the handles themselves.
  Array<Handle> classes;
  folder.Write("m.xsd", MakeSchema("m.xsd", kImportFormat + Extend("Data", "")));
  ::orvane_api::Load((folder / "m.xsd").c_str(), classes, &options);
  ASSERT_EQ(classes.GetSize(), 1);
  EXPECT_TRUE(ClassDescriptor::FindByName("http://example.org/m:Data"));
  // Goes through the adapter's destroy operation and gives back the one use that the handle holds.
  // No object and no other handle uses the class, so it must be gone afterwards.
  classes[0].Destroy();
  EXPECT_FALSE(ClassDescriptor::FindByName("http://example.org/m:Data"));
}

TEST_F(SchemaAdapterTest, LivingObjectsKeepTheirValuesWhenTheirClassChanges) {
  LoadSchema(
      Extend("Data", "<xsd:attribute name='a' type='xsd:int'/><xsd:attribute name='b' type='xsd:string'/>"));
  // The object made here stays in document_ during the second load, so the classes are
  // deliberately not reset in between.
  RoundTrip("<m:Data id='id2' a='7' b='x'/>");
  // Swaps the types of the two attributes: the number 7 can become a string, but the string "x"
  // can't become a number.
  std::string const changed = kImportFormat + Extend("Data",
                                                     "<xsd:attribute name='a' type='xsd:string'/>"
                                                     "<xsd:attribute name='b' type='xsd:int'/>");
  // The same file name and namespace with the higher version 1.1 in place of the default 1.0.
  LoadFile(folder.Write("m.xsd", MakeSchema("m.xsd", changed, "http://example.org/m", "1.1")));
  EXPECT_EQ(messages, "");
  Object* const data = document_->ResolveId("id2");
  String a;
  data->GetAttributeValue("a", a);
  EXPECT_EQ(a, "7");
  data->SetAttributeValue("a", "new");
  // Returns the start tag of the element without its last character, since the text is cut just
  // before "></m:Data". This is why the expected strings have no closing bracket.
  auto const save = [&] {
    String text;
    document_->GetXML(text, &options);
    std::string const written = ToUtf8(text.View());
    return written.substr(written.find("<m:Data"), written.find("></m:Data") - written.find("<m:Data"));
  };
  EXPECT_EQ(save(), "<m:Data id=\"id2\" a=\"new\" b=\"x\"");  // "x" can't be read as a number
  // A value that fits the new type replaces the text that was kept from before.
  data->SetAttributeValue("b", 3);
  EXPECT_EQ(save(), "<m:Data id=\"id2\" a=\"new\" b=\"3\"");
}

TEST_F(SchemaAdapterTest, SchemasAddToTheClassesOfLibrariesAlone) {
  // Describes the type of Crate, the class that DescribeCrate registers, with the given
  // attributes. The namespace and the name are the same, so the adapter meets a class that did not
  // come from a schema.
  auto const load = [&](std::string const& version, std::string const& attributes) {
    std::string const types =
        "<xsd:simpleType name='Colour'><xsd:restriction base='xsd:string'><xsd:enumeration value='green'/>"
        "</xsd:restriction></xsd:simpleType><xsd:complexType name='CrateType'>" +
        attributes + "</xsd:complexType>";
    LoadFile(folder.Write("m.xsd", MakeSchema("m.xsd", types, "http://example.org/m", version)));
    return messages;
  };
  std::string const size = "<xsd:attribute name='size' type='xsd:int'/>";
  std::string const colour = "<xsd:attribute name='colour' type='m:Colour'/>";
  std::string const conflict =
      "!520 <complexType name=\"CrateType\"> conflicts with an existing ClassDescriptor name=\"Crate\"|"
      "!4 ORVANE Schema Adapter: Exception whilst loading stream m.xsd";
  // The first schema leaves out colour and the second makes size a string. A schema may add to the
  // class of a library but neither drop nor change its fields, so both are refused.
  EXPECT_EQ(load("1.10", size), conflict);
  EXPECT_EQ(load("1.10", "<xsd:attribute name='size' type='xsd:string'/>" + colour), conflict);
  ClassDescriptor* const crate = ClassDescriptor::FindByName("http://example.org/m:Crate");
  // A refused schema must leave the class as it was, including its version.
  EXPECT_EQ(crate->GetVersion(), "1.9");

  // Both known fields fit and weight is new. The version 1.10 is taken over although it would be
  // less than 1.9 if both were read as decimal numbers.
  EXPECT_EQ(load("1.10", size + colour + "<xsd:attribute name='weight' type='xsd:int'/>"), "");
  // The pointer from before the load is still used: the class is changed in place and not replaced
  // by a new one.
  EXPECT_EQ(crate->GetVersion(), "1.10");
  EXPECT_TRUE(crate->IsField("weight", kAttributes));
  FieldInfo field;
  crate->GetField("colour", field, kAttributes);
  // The field keeps the kind that the library gave it, although the schema describes it by its own
  // type Colour, which allows only green.
  EXPECT_EQ(field.GetType(), colourKind);
}

}  // namespace
}  // namespace orvane_api
