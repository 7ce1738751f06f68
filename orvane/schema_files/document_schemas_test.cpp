/*
 * Tests how documents that bring or name their own XML schema are loaded, saved and validated
 * while other schemas are known to the same process. MakeSchema describes an element <m:Data>,
 * MakeDocument puts such an element and the schema into a document, and the tests load the text,
 * look at `messages`, save, and search the saved file. Class descriptors are shared by the whole
 * process, so the order of the loads is what many tests vary. ForgetClasses drops the descriptors,
 * after which a document has to get along with what its file says. Save returns its messages, and
 * an empty text means that it had nothing to report.
 */
#include "orvane/documents/testing/document_test.h"
#include "orvane/model/class_descriptor.h"

namespace orvane_api {
namespace {

/// Returns the schema of an element <m:Data> with one attribute. The element may replace <UserData>.
std::string MakeSchema(std::string const& attribute, std::string const& version = "1.0",
                       std::string const& type = "int") {
  // The arguments are pasted between quotes without escaping, and callers use that to add more:
  // the type `int" default="7` becomes type="xsd:int" default="7". Several tests also insert text
  // before the first <xsd:element or <xsd:attribute, so the order of the parts matters.
  return "<xsd:schema xmlns:xsd=\"http://www.w3.org/2001/XMLSchema\" xmlns:m=\"http://example.org/m\" "
         "xmlns:f=\"" ORVANE_SCHEMAS
         "ORVANESchema\" targetNamespace=\"http://example.org/m\" "
         "elementFormDefault=\"qualified\">\n"
         "<xsd:annotation><xsd:appinfo><SchemaInfo name=\"m.xsd\" version=\"" +
         version +
         "\"></SchemaInfo></xsd:appinfo></xsd:annotation>"
         "<xsd:import namespace=\"" ORVANE_SCHEMAS
         "ORVANESchema\" schemaLocation=\"ORVANESchema.xsd\"></xsd:import>"
         "<xsd:element name=\"Data\" type=\"m:DataType\" substitutionGroup=\"f:UserData\"></xsd:element>"
         "<xsd:complexType name=\"DataType\"><xsd:complexContent><xsd:extension base=\"f:UserDataType\">"
         "<xsd:attribute name=\"" +
         attribute + "\" type=\"xsd:" + type +
         "\"></xsd:attribute>"
         "</xsd:extension></xsd:complexContent></xsd:complexType></xsd:schema>";
}

/// A document with `schema` in its header, and with an element <m:Data>.
std::string MakeDocument(std::string const& schema, std::string const& attribute,
                         std::string const& value = "7") {
  // The caller passes a whole <Schema> element, or nothing for a document without one. The id
  // "id3" of <m:Data> is the one that GetNumber and the tests look up, and "id4" is left for the
  // schema element.
  return "<ORVANE xmlns=\"" ORVANE_SCHEMAS
         "ORVANESchema\" xmlns:m=\"http://example.org/m\" schemaVersion=\"6\" "
         "date=\"2024-03-09\" time=\"07:05:00\" author=\"Jo\"><Header id=\"id1\">" +
         schema + "</Header><ProductDef id=\"id2\"><m:Data id=\"id3\" " + attribute + "=\"" + value +
         "\"></m:Data></ProductDef></ORVANE>";
}

class DocumentSchemasTest : public DocumentTest {
 protected:
  // Descriptors outlive a test, so without this the next one would start with the classes of this
  // one.
  ~DocumentSchemasTest() override { ForgetClasses(); }

  /// Simulates a new process.
  void ForgetClasses() { ClassDescriptor::Reset(); }
  // Returns 0 also when there is no element "id3", which is why the tests look for another number,
  // such as 7.
  int GetNumber(Object* document, char const* attribute) {
    int number = 0;
    Object* const data = document->ResolveId("id3");
    if (data) data->GetAttributeValue(attribute, number);
    return number;
  }
};

TEST_F(DocumentSchemasTest, EmbeddedSchemasStayWithTheDocument) {
  std::string const schema = MakeSchema("size");
  std::string const text = MakeDocument("<Schema id=\"id4\">" + schema + "</Schema>", "size");
  Object* document = Load(folder.Write("a.xml", text));
  EXPECT_EQ(messages, "");
  EXPECT_EQ(GetNumber(document, "size"), 7);
  // The schema inside <Schema> doesn't show up as child elements of it.
  Array<Object*> children;
  document->ResolveId("id4")->GetElements(children);
  EXPECT_EQ(children.GetSize(), 0);

  EXPECT_EQ(Save(document, folder / "b.xml"), "");
  // The whole schema is searched as one piece, so it must be written back character by character.
  EXPECT_NE(folder.Read("b.xml").find(schema), std::string::npos) << folder.Read("b.xml");
  Object* copy = nullptr;
  // A deep copy has to take the schema along, or c.xml could not be read on its own below.
  document->Copy(copy, Object::kCopyDeep);
  EXPECT_EQ(Save(copy, folder / "c.xml"), "");
  delete copy;
  for (char const* name : {"b.xml", "c.xml"}) {
    // With the classes of the first load still there, the files would load even if their schema
    // had been lost.
    ForgetClasses();
    document = Load(folder / name);
    EXPECT_EQ(messages, "") << name;
    EXPECT_EQ(GetNumber(document, "size"), 7);
  }
}

TEST_F(DocumentSchemasTest, PrefixesMayBeDeclaredAroundASchema) {
  std::string schema = MakeSchema("size");
  std::string text = MakeDocument("<Schema id=\"id4\">" + schema + "</Schema>", "size");
  std::string const declaration = " xmlns:xsd=\"http://www.w3.org/2001/XMLSchema\"";
  // Moves the declaration of xsd from <xsd:schema> up to the root element. The schema is then no
  // longer complete by itself, and its prefix must be looked up in the elements around it.
  text.erase(text.find(declaration), declaration.size());
  text.insert(text.find(" schemaVersion"), declaration);
  Object* document = Load(folder.Write("a.xml", text));
  EXPECT_EQ(messages, "");
  EXPECT_EQ(Save(document, folder / "b.xml"), "");
  // From here on, b.xml alone must supply the class, so the saved schema has to be readable with
  // its prefixes.
  ForgetClasses();
  EXPECT_EQ(GetNumber(Load(folder / "b.xml"), "size"), 7);
  EXPECT_EQ(messages, "");
}

TEST_F(DocumentSchemasTest, NamedSchemasLieBesideTheDocument) {
  folder.Write("m.xsd", MakeSchema("size"));
  std::string const text = MakeDocument("<Schema id=\"id4\" schemaRef=\"m.xsd\"></Schema>", "size");
  folder.Write("a.xml", text);
  // The schema of a document must be found even with this option off.
  options.Set("adapters/ORVANE/references", "off");
  Object* document = Load(folder / "a.xml");
  EXPECT_EQ(messages, "");
  EXPECT_EQ(GetNumber(document, "size"), 7);
  EXPECT_EQ(document->ResolveId("id4")->Validate(nullptr).NumberOfErrors(), 0);
  EXPECT_EQ(Save(document, folder / "b.xml"), "");
  ForgetClasses();
  options.Set("adapters/ORVANE/references", "");
  EXPECT_EQ(GetNumber(Load(folder / "b.xml"), "size"), 7);
  EXPECT_EQ(messages, "");

  // The schema file stays where it is when the document is saved elsewhere, also for the second save there.
  std::filesystem::create_directory(folder / "sub");
  // From the folder "sub" the file is reached as "../m.xsd", so the save has to adapt the
  // reference. The second round would show a reference that is adapted twice.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(Save(document, folder / "sub/c.xml"), "");
  ForgetClasses();
  EXPECT_EQ(GetNumber(Load(folder / "sub/c.xml"), "size"), 7);
  EXPECT_EQ(messages, "");

  std::filesystem::remove(folder / "m.xsd");
  // The schema file is gone, but the class from the load before is still registered, so the values
  // can be read and written.
  EXPECT_EQ(Save(Load(folder / "a.xml"), folder / "a.xml"), "") << "nothing is lost: the class is there";
  std::string const other = MakeDocument("<Schema id=\"id4\" schemaRef=\"m.xsd\"></Schema>", "size", "M6");
  // The registered class has "size" as an int, which can't hold "M6". Saving over the file would
  // lose the text, so the save must report something.
  EXPECT_NE(Save(Load(folder.Write("d.xml", other)), folder / "d.xml"), "") << "the class has a number there";
  ForgetClasses();
  document = Load(folder / "a.xml");
  // The first 40 characters take in the whole first message, the separator and the code of the
  // second one. The text of the second message is left open.
  EXPECT_EQ(messages.substr(0, 40), "!520 Unable to load schema: \"m.xsd\".|520") << messages;
  EXPECT_EQ(document->ResolveId("id4")->Validate(nullptr).NumberOfErrors(), 1);
}

TEST_F(DocumentSchemasTest, ValidationFindsTheSchemaThatASavedDocumentNames) {
  folder.Write("m.xsd", MakeSchema("size"));
  std::filesystem::create_directory(folder / "sub");
  Object* const document =
      Load(folder.Write("a.xml", MakeDocument("<Schema id=\"id4\" schemaRef=\"m.xsd\"></Schema>", "size")));
  EXPECT_EQ(Save(document, folder / "sub/a.xml"), "");
  EXPECT_NE(folder.Read("sub/a.xml").find("\"../m.xsd\""), std::string::npos);
  // The document was read in one folder and saved to another. The object in memory must still lead
  // to m.xsd, not just the file that was written.
  EXPECT_EQ(JoinMessages(document->ResolveId("id4")->Validate(nullptr)), "");
}

TEST_F(DocumentSchemasTest, ProgramsMayNameASchema) {
  folder.Write("m.xsd", MakeSchema("size"));
  Object* const document = Load(folder.Write("a.xml", MakeDocument("<Schema id=\"id4\"/>", "size")));
  Object* const schema = document->ResolveId("id4");
  // The name is set only after the load, so m.xsd had no part in reading a.xml. Validation must
  // still find it in the folder of the document.
  schema->SetAttributeValue("schemaRef", "m.xsd");
  EXPECT_EQ(JoinMessages(schema->Validate(nullptr)), "");
  EXPECT_EQ(Save(document, folder / "b.xml"), "");
}

TEST_F(DocumentSchemasTest, NoDocumentTakesAllClassesOfTheProcess) {
  // Numbers the copies from 0: two copies with the start "a" and the end ";" give "a0;a1;".
  auto const repeat = [](int count, std::string const& start, std::string const& end) {
    std::string elements;
    for (int i = 0; i < count; ++i) elements += start + std::to_string(i) + end;
    return elements;
  };
  auto const addTypes = [&](int count, std::string const& content = "") {
    std::string schema = MakeSchema("size");
    std::string const types =
        repeat(count, "<xsd:complexType name=\"T", "\">" + content + "</xsd:complexType>");
    // The new types go before the last closing tag, next to DataType, so the schema has one type
    // more than `count`.
    return "<Schema>" + schema.insert(schema.rfind("</xsd:schema>"), types) + "</Schema>";
  };
  Load(folder.Write("a.xml", MakeDocument(addTypes(30000), "size")));
  // 30000 types and DataType make the 30001 in the message.
  EXPECT_TRUE(messages.starts_with("!520 The schema of a document has too many types: 30001|")) << messages;
  // Three loads of 10001 types come to 30003, more than the number refused above. The loads pass
  // only if a type that is already known isn't added to the count again.
  std::string const smaller = folder.Write("b.xml", MakeDocument(addTypes(10000), "size"));
  for (int i = 0; i < 3; ++i) {  // its own classes don't count twice
    Load(smaller);
    EXPECT_EQ(messages, "");
  }

  // A short text with a huge result: each of the 1000 types refers to the group G with its 1000
  // attributes, which makes a million fields. The number of types alone is well below the one
  // accepted above.
  std::string wide = addTypes(1000, "<xsd:attributeGroup ref=\"m:G\"/>");
  wide.insert(wide.rfind("</xsd:schema>"),
              "<xsd:attributeGroup name=\"G\">" +
                  repeat(1000, "<xsd:attribute name=\"a", "\" type=\"xsd:int\"/>") + "</xsd:attributeGroup>");
  Load(folder.Write("c.xml", MakeDocument(wide, "size")));
  EXPECT_TRUE(messages.starts_with("!520 The schema of a document has too many fields.|")) << messages;
}

TEST_F(DocumentSchemasTest, DocumentsTakeNothingFromTheProgramsClasses) {
  Array<Handle> classes;
  ::orvane_api::Load(folder.Write("m.xsd", MakeSchema("size")).c_str(), classes, &options);
  // The program's own class. The document below has a newer version of it with another attribute,
  // and this descriptor must keep both its field "size" and its version 1.0.
  ClassDescriptor* const data = ClassDescriptor::FindByName("http://example.org/m:Data");
  ASSERT_TRUE(data);
  Object* document = Load(folder.Write(
      "a.xml", MakeDocument("<Schema id=\"id4\">" + MakeSchema("weight", "2.0") + "</Schema>", "weight")));
  EXPECT_EQ(messages, "");
  EXPECT_EQ(GetNumber(document, "weight"), 7);
  EXPECT_TRUE(data->IsField("size", 2));
  EXPECT_EQ(data->GetVersion(), "1.0");
  Load(folder.Write("b.xml",
                    MakeDocument("<Schema>" + MakeSchema("size", "2.0", "double") + "</Schema>", "size")));
  // The document wants a double where the program has an int. The program's class stays, and the
  // load reports the conflict.
  EXPECT_EQ(messages,
            "520 <complexType name=\"DataType\"> conflicts with an existing ClassDescriptor name=\"Data\"");
  // The program's int holds the 7 exactly, so despite the conflict the file can be written without
  // a loss.
  EXPECT_EQ(Save(Load(folder / "b.xml"), folder / "b.xml"), "") << "the number is a whole one";
  ::orvane_api::Load(folder.Write("n.xsd", MakeSchema("sizeRef", "3.0", "anyURI")).c_str(), classes,
                     &options);
  std::string const text = "<Schema>" + MakeSchema("sizeRef", "2.0", "string") + "</Schema>";
  // The program has "sizeRef" as a URI, the document as a string. "#a" is the same in both, while
  // "a b" would come back changed, so that save must report something.
  for (bool const isSame : {true, false}) {
    Load(folder.Write("c.xml", MakeDocument(text, "sizeRef", isSame ? "#a" : "a b")));
    EXPECT_EQ(Save(Load(folder / "c.xml"), folder / "c.xml") == "", isSame) << "it becomes \"a%20b\"";
  }
  for (Handle& handle : classes) handle.Destroy();
}

/// With the program's schema, a save would write other values than the document has by its own.
TEST_F(DocumentSchemasTest, FilesStayAsTheyAreWhereAProgramReadsLess) {
  // `size` is the type of the attribute and may carry a default; `note` is the type of a child
  // <m:Note>. The sequence goes before the attribute, as XML Schema demands.
  auto const make = [](char const* version, std::string const& size, std::string const& note) {
    std::string schema = MakeSchema("size", version, size);
    schema.insert(schema.find("<xsd:attribute"), "<xsd:sequence><xsd:element name=\"Note\" type=\"" + note +
                                                     "\" minOccurs=\"0\"/></xsd:sequence>");
    return schema.insert(schema.find("<xsd:element"),
                         "<xsd:simpleType name=\"NumbersType\">"
                         "<xsd:list itemType=\"xsd:double\"/></xsd:simpleType>");
  };
  struct {
    std::string schema;  // of the document; if empty, it names a missing file
    char const* size;    // in the program's schema
    char const* note;
    char const* value;
    // Whether a save over the file just read goes through without a message. "M6" is a string in
    // both schemas, so it does. "12,5" is a string for the document but a list of numbers for the
    // program, so it doesn't.
    bool isUpdated;
  } const cases[] = {
      {make("1.0", "int", "xsd:string"), "string", "xsd:string", "<m:Note>M6</m:Note>", true},
      {make("1.0", "int", "xsd:string"), "string", "m:NumbersType", "<m:Note>12,5</m:Note>", false},
      {make("1.0", "int", "f:VectorType"), "string", "f:TransformType", "<m:Note>1 2 3</m:Note>", false},
      {make("1.0", "int", "f:LayerType"), "string", "xsd:string", "<m:Note></m:Note>", false},
      {"", "int", "f:LayerType", "<m:Note value=\"007\"></m:Note>", false},
      {"", "int\" default=\"7", "xsd:string", "", true},
  };
  for (auto const& [schema, size, note, value, isUpdated] : cases) {
    SCOPED_TRACE(value);
    Array<Handle> classes;
    ::orvane_api::Load(folder.Write("m.xsd", make("2.0", size, note)).c_str(), classes, &options);
    std::string text = MakeDocument(
        schema.empty() ? "<Schema schemaRef=\"gone.xsd\"></Schema>" : "<Schema>" + schema + "</Schema>",
        "size");
    Object* const document = Load(folder.Write("a.xml", text.insert(text.find("</m:Data>"), value)));
    EXPECT_EQ(Save(document, folder / "a.xml") == "", isUpdated);
    // Holds for each case, saved or not. In the last one, 7 is also the program's default, and yet
    // it must not be left out.
    EXPECT_NE(folder.Read("a.xml").find(" size=\"7\""), std::string::npos);
    for (Handle& handle : classes) handle.Destroy();
    // The next case describes the same class in another way, so nothing of this one may remain.
    ForgetClasses();
  }
}

/// By the document's schema, a missing value doesn't mean the program's default.
TEST_F(DocumentSchemasTest, FilesKeepValuesThatAreAProgramsDefault) {
  Array<Handle> classes;
  ::orvane_api::Load(folder.Write("m.xsd", MakeSchema("size", "2.0", "double\" default=\"1")).c_str(),
                     classes, &options);
  std::string const schema = "<Schema>" + MakeSchema("size", "1.0", "double") + "</Schema>";
  Object* const read = Load(folder.Write("a.xml", MakeDocument(schema, "size", "1")));
  EXPECT_EQ(Save(read, folder / "a.xml"), "");
  // The same value reaches the document in three ways: it is read from the file, set by the
  // program, or copied with the document. Here the attribute starts out empty and is set to 1.0
  // below.
  Object* const set = Load(folder.Write("b.xml", MakeDocument(schema, "size", "")));
  EXPECT_TRUE(set->ResolveId("id3")->SetAttributeValue("size", 1.0).Ok());
  Object* copy = nullptr;
  read->Copy(copy, Object::kCopyDeep);
  for (Object* document : {read, set, copy}) {
    Save(document, folder / "c.xml");
    // 1 is the default in the program's schema only. If the save left it out, a reader with the
    // document's schema would find no value at all.
    EXPECT_NE(folder.Read("c.xml").find(" size=\"1\""), std::string::npos) << folder.Read("c.xml");
  }
  delete copy;
  for (Handle& handle : classes) handle.Destroy();
}

TEST_F(DocumentSchemasTest, DocumentsMayDisagreeOnAnAttribute) {
  struct {
    char const* version;
    char const* type;
    char const* value;
  } const cases[] = {{"1.0", "double", "0.25"},
                     {"2.0", "int", "7"},
                     {"2.0", "string", "large"},
                     {"2.1", "int\" default=\"1", "2"},
                     {"1.1", "int\" default=\"2", "1"}};
  auto const load = [&](int i) {
    auto const& [version, type, value] = cases[i];
    std::string const schema = "<Schema id=\"id4\">" + MakeSchema("size", version, type) + "</Schema>";
    Object* const document = Load(folder.Write("a.xml", MakeDocument(schema, "size", value)));
    EXPECT_EQ(messages, "");
    return document;
  };
  // Looks for the value as it was written in the input, so a 7 that comes back as 7.0 fails too.
  auto const expectSaved = [&](Object* document, int i) {
    EXPECT_EQ(Save(document, folder / "b.xml"), "");
    std::string const saved = folder.Read("b.xml");
    EXPECT_NE(saved.find(std::string(" size=\"") + cases[i].value + "\""), saved.npos) << saved;
  };
  // The numbers are indexes into `cases`. The first document stays open while the others come and
  // go, and it is saved once more at the end, when the classes have seen all the schemas of the
  // order.
  for (std::vector<int> const& order : {std::vector{0, 1}, {1, 0}, {1, 2, 0}, {2, 1}, {3, 4}, {4, 3}}) {
    Object* const first = load(order[0]);
    for (int i : order) expectSaved(load(i), i);
    expectSaved(first, order[0]);
    ForgetClasses();
  }
  load(1);
  double size = 0;
  // The int has the newer version, 2.0 against 1.0, and is loaded first. Still, the later document
  // must give its 0.25 as a number and not as a text or a whole one.
  load(0)->ResolveId("id3")->GetAttributeValue("size", size);
  EXPECT_EQ(size, 0.25) << "real numbers stay numbers beside whole ones";

  // If the program's schema comes after the first document, the program still gets its numbers.
  ForgetClasses();
  Object* const first = load(1);
  Array<Handle> classes;
  ::orvane_api::Load(folder.Write("m.xsd", MakeSchema("size", "3.0", "double")).c_str(), classes, &options);
  // The document came with an int, which can't hold 2.5. It works because the program's double now
  // counts for the open document too.
  EXPECT_TRUE(first->ResolveId("id3")->SetAttributeValue("size", 2.5).Ok());
  std::string const schema = "<Schema>" + MakeSchema("size", "2.0", "string") + "</Schema>";
  Object* const next = Load(folder.Write("c.xml", MakeDocument(schema, "size", "large")));
  // The program's double also counts for a document that declares a string. "large" doesn't fit,
  // so the save has to report that.
  EXPECT_NE(Save(next, folder / "c.xml"), "") << "the text becomes a number";
  for (Handle& handle : classes) handle.Destroy();
}

/// The schema of one document neither takes elements away from the next document nor adds any.
TEST_F(DocumentSchemasTest, DocumentsMayDisagreeOnElements) {
  std::string const text = "<xsd:element name=\"Note\" type=\"xsd:string\"/>";
  std::string const type =
      "<xsd:element name=\"Note\" type=\"m:NoteType\"/><xsd:complexType name=\"NoteType\">"
      "<xsd:attribute name=\"text\" type=\"xsd:string\"/></xsd:complexType>";
  // Builds a schema where <m:Data> contains <m:Note>, declared by `note`, and may stand in for the
  // element `place`.
  auto const make = [](std::string const& note, std::string const& place, std::string const& attribute) {
    std::string schema = MakeSchema(attribute);
    schema.insert(schema.find("<xsd:element"), note);
    // The search names the attribute because `note` may bring an attribute "text" that comes
    // earlier. A search for any <xsd:attribute would put the sequence into NoteType.
    schema.insert(schema.find("<xsd:attribute name=\"" + attribute),
                  "<xsd:sequence><xsd:element ref=\"m:Note\"/></xsd:sequence>");
    // The search includes the closing quote, so it can't hit f:UserDataType. The 10 characters
    // replaced don't include it, so it stays.
    schema.replace(schema.find("f:UserData\""), 10, "f:" + place);
    return "<Schema>" + schema + "</Schema>";
  };
  std::string own = MakeDocument(make(type, "UserData", "size"), "size");
  std::string const element = "<m:Data id=\"id3\" size=\"7\">\n<m:Note text=\"a\"></m:Note></m:Data>";
  own.replace(own.find("<m:Data"), own.find("</ProductDef>") - own.find("<m:Data"), element);
  // The first schema makes <m:Note> a plain text, the second has <m:Data> replace another element,
  // and the third adds a required attribute with a default. Each is loaded before the document
  // under test.
  for (std::string const& other : {make(text, "UserData", "size"), make(type, "Vendor", "size"),
                                   make(type, "UserData", "extra\" use=\"required\" default=\"1")}) {
    Load(folder.Write("a.xml", MakeDocument(other, "size")));
    Object* const document = Load(folder.Write("b.xml", own));
    Array<Object*> notes;
    document->ResolveId("id3")->GetElementsByField("Note", notes);
    EXPECT_EQ(notes.GetSize(), 1);
    EXPECT_EQ(Save(document, folder / "c.xml"), "");
    // The search covers the full start tag, so an attribute "extra" taken over from the other
    // schema would be noticed.
    EXPECT_NE(folder.Read("c.xml").find(element), std::string::npos) << folder.Read("c.xml");
    ForgetClasses();
  }

  // Open documents work as before, even when a newer schema comes.
  auto const loadNewer = [&](std::string const& note) {
    std::string newer = MakeDocument(make(note, "Vendor", "size"), "size");
    // Turns version 1.0 into 2.0. The attribute schemaVersion of the root isn't hit, as it has a
    // capital V.
    Load(folder.Write("b.xml", newer.replace(newer.find("version=\"1"), 10, "version=\"2")));
  };
  Object* open = Load(folder.Write("a.xml", MakeDocument(make(text, "UserData", "size"), "size")));
  loadNewer(type);
  // The open document has <m:Note> as a text, while the newer schema has it as an element with a
  // type. Setting a text must still work, and so must copying and saving.
  EXPECT_TRUE(open->ResolveId("id3")->SetAttributeValue("Note", "a").Ok());
  Object* copy = nullptr;
  open->Copy(copy, Object::kCopyDeep);
  EXPECT_EQ(Save(copy, folder / "c.xml"), "");
  delete copy;
  ForgetClasses();
  // Now the other way round: the open document has elements, the newer schema a text.
  open = Load(folder.Write("a.xml", own));
  loadNewer(text);
  Array<Object*> notes;
  EXPECT_TRUE(open->ResolveId("id3")->GetElementsByField("Note", notes).Ok());
}

TEST_F(DocumentSchemasTest, DocumentsMayDisagreeOnValuesInChildren) {
  struct Case {
    char const* version;
    // The type of <m:Note>, pasted between quotes like the arguments of MakeSchema, so it can
    // carry maxOccurs as well.
    char const* note;
    char const* values;
  } const cases[] = {
      {"1.0", "xsd:int\" maxOccurs=\"unbounded", "<m:Note>7</m:Note>\n<m:Note>8</m:Note>"},
      {"1.1", "xsd:double\" maxOccurs=\"unbounded", "<m:Note>2.25</m:Note>\n<m:Note>0.5</m:Note>"},
      {"1.0", "f:VectorType\" maxOccurs=\"unbounded", "<m:Note>0 0.5 1</m:Note>"},
      {"1.0", "xsd:string", "<m:Note>large</m:Note>"},
      {"1.0", "xsd:boolean\" maxOccurs=\"unbounded", "<m:Note>true</m:Note>\n<m:Note>false</m:Note>"},
      {"1.0", "xsd:int", "<m:Note>63</m:Note>"},
      {"1.0", "xsd:double", "<m:Note>0.25</m:Note>"}};
  auto const make = [&](auto const& one) {
    std::string const child =
        "<xsd:sequence><xsd:element name=\"Note\" type=\"" + std::string(one.note) + "\"/></xsd:sequence>";
    std::string schema = MakeSchema("size", one.version);
    return schema.insert(schema.find("<xsd:attribute"), child);
  };
  auto const load = [&](auto const& one) {
    std::string text = MakeDocument("<Schema>" + make(one) + "</Schema>", "size");
    return Load(folder.Write("a.xml", text.insert(text.find("</m:Data>"), one.values)));
  };
  auto const expectSaved = [&](Object* document, auto const& one) {
    EXPECT_EQ(Save(document, folder / "b.xml"), "");
    EXPECT_NE(folder.Read("b.xml").find(one.values), std::string::npos) << folder.Read("b.xml");
  };
  // Goes through all 49 ordered pairs, also those of a case with itself. The first document is
  // open while the second schema arrives and is saved last, so a value kept only in a form that
  // suits the second one would show.
  for (auto const& first : cases) {
    for (auto const& second : cases) {
      Object* const open = load(first);
      expectSaved(load(second), second);
      expectSaved(load(first), first);
      expectSaved(open, first);
      ForgetClasses();
    }
  }
  // Real numbers stay numbers beside whole ones.
  for (int const first : {0, 1}) {
    load(cases[first]);
    load(cases[1 - first]);
    Array<Object*> notes;
    load(cases[1])->ResolveId("id3")->GetElementsByField("Note", notes);
    double value = 0;
    EXPECT_TRUE(notes[0]->GetContent(value).Ok());
    EXPECT_EQ(value, 2.25);
    ForgetClasses();
  }
  // An element that is written as <Note> loses its class, and the save tells that.
  Object* const open = load(Case{"1.0", "f:ProductRevisionViewType\" maxOccurs=\"unbounded", ""});
  Object* plate = nullptr;
  // The field allows any number of product revision views, and the added one is of the class
  // PlateSubsystem. Its tag is the name of the field, so the file has no place for the class.
  open->ResolveId("id3")->AddElement("PlateSubsystem", "Note", plate);
  EXPECT_EQ(Save(open, folder / "b.xml"), "520 Each PlateSubsystem is written as <Note>, without its class.");
  ForgetClasses();
  // A program's real numbers hold whole ones, but not the other way round.
  for (int const program : {0, 1}) {
    Array<Handle> classes;
    ::orvane_api::Load(folder.Write("m.xsd", make(cases[program])).c_str(), classes, &options);
    load(cases[1 - program]);
    // With program 1, the class has doubles, which hold the document's 7 and 8. With program 0 it
    // has ints, which can't hold 2.25, so the conflict is reported.
    EXPECT_EQ(messages, program == 1 ? ""
                                     : "520 <complexType name=\"DataType\"> conflicts with an existing "
                                       "ClassDescriptor name=\"Data\"");
    for (Handle& handle : classes) handle.Destroy();
    ForgetClasses();
  }
}

/// One document's schema has <m:Note> as a child of its own, the other one in place of any <m:Item>.
TEST_F(DocumentSchemasTest, DocumentsMayDisagreeOnWhatAnElementReplaces) {
  std::string const item =
      "<xsd:complexType name=\"ItemType\"><xsd:attribute name=\"text\" type=\"xsd:string\"/>"
      "</xsd:complexType><xsd:element name=\"Item\" type=\"m:ItemType\"/>";
  std::string const note =
      "<xsd:element name=\"Note\" type=\"m:NoteType\" substitutionGroup=\"m:Item\"/>"
      "<xsd:complexType name=\"NoteType\"><xsd:complexContent><xsd:extension base=\"m:ItemType\"/>"
      "</xsd:complexContent></xsd:complexType>";
  auto const load = [&](std::string const& types, std::string const& child, std::string const& notes) {
    std::string schema = MakeSchema("size");
    schema.insert(schema.find("<xsd:element"), types);
    // Looks for "size" by name, because the types inserted before have an attribute "text" of
    // their own.
    schema.insert(schema.find("<xsd:attribute name=\"size"),
                  "<xsd:sequence><xsd:element " + child + "/></xsd:sequence>");
    std::string text = MakeDocument("<Schema>" + schema + "</Schema>", "size");
    Object* const document = Load(folder.Write("a.xml", text.insert(text.find("</m:Data>"), notes)));
    EXPECT_EQ(messages, "") << child;
    return document;
  };
  auto const expectSaved = [&](Object* document, std::string const& notes) {
    EXPECT_EQ(Save(document, folder / "b.xml"), "");
    EXPECT_NE(folder.Read("b.xml").find(notes), std::string::npos) << folder.Read("b.xml");
  };
  std::string const texts = "\n<m:Note>a</m:Note>";
  std::string const elements = "\n<m:Note text=\"a\"></m:Note>\n<m:Note text=\"b\"></m:Note>";
  struct {
    char const* child;
    std::string notes;
  } const cases[] = {{"name=\"Note\" type=\"m:ItemType\"", "\n<m:Note text=\"a\"></m:Note>"},
                     {"name=\"Note\" type=\"xsd:string\"", texts},
                     {"name=\"Note\" type=\"xsd:string\" maxOccurs=\"unbounded\"", texts + texts}};
  // The open document has <m:Note> as a child of its own. Between its load and its last save come
  // a schema that allows it in place of <m:Item> and one that refers to it directly, with the
  // first schema loaded again in between.
  for (auto const& [child, notes] : cases) {
    Object* const open = load(item, child, notes);
    expectSaved(load(item + note, "ref=\"m:Item\" maxOccurs=\"unbounded\"", elements), elements);
    expectSaved(load(item, child, notes), notes);
    expectSaved(load(item + note, "ref=\"m:Note\" maxOccurs=\"unbounded\"", elements), elements);
    expectSaved(open, notes);
    ForgetClasses();
  }
}

/// A newer schema may move an attribute from a type to its base.
TEST_F(DocumentSchemasTest, AttributesThatMoveAreWrittenOnce) {
  // `ofBase` becomes the attribute of DataType, and `own` is what BoltType adds to it.
  auto const load = [&](std::string const& version, std::string const& ofBase, std::string const& own) {
    std::string schema = MakeSchema(ofBase, version);
    schema.insert(
        schema.rfind("</xsd:schema>"),
        "<xsd:element name=\"Bolt\" type=\"m:BoltType\" substitutionGroup=\"m:Data\"/>"
        "<xsd:complexType name=\"BoltType\"><xsd:complexContent><xsd:extension base=\"m:DataType\">" +
            own + "</xsd:extension></xsd:complexContent></xsd:complexType>");
    std::string text = MakeDocument("<Schema>" + schema + "</Schema>", "size");
    // Makes the element a <m:Bolt>. The old and the new names have the same length, so the rest of
    // the text keeps its position.
    text.replace(text.find("<m:Data "), 8, "<m:Bolt ").replace(text.find("</m:Data>"), 9, "</m:Bolt>");
    return Load(folder.Write("a.xml", text));
  };
  Object* const open = load("1.0", "weight", "<xsd:attribute name=\"size\" type=\"xsd:int\"/>");
  // In the newer schema "size" belongs to DataType and BoltType adds nothing, while the open
  // document got it from BoltType.
  load("2.0", "size", "");
  open->ResolveId("id3")->SetAttributeValue("size", "9");
  EXPECT_EQ(Save(open, folder / "b.xml"), "");
  // The tag must end right after the value. A second "size", from the base or from the type
  // itself, would make the XML invalid.
  EXPECT_NE(folder.Read("b.xml").find("<m:Bolt id=\"id3\" size=\"9\">"), std::string::npos);
}

TEST_F(DocumentSchemasTest, OpenDocumentsKeepWhatANewerSchemaLacks) {
  Object* const open =
      Load(folder.Write("a.xml", MakeDocument("<Schema>" + MakeSchema("size") + "</Schema>", "size")));
  // The newer schema has "weight" instead of "size". The class may gain the one but must not lose
  // the other while a document uses it.
  Load(folder.Write("b.xml", MakeDocument("<Schema>" + MakeSchema("weight", "2.0") + "</Schema>", "weight")));
  EXPECT_EQ(GetNumber(open, "size"), 7);
}

TEST_F(DocumentSchemasTest, ProgramsMayDescribeWhatADocumentDid) {
  Load(folder.Write("a.xml", MakeDocument("<Schema>" + MakeSchema("size") + "</Schema>", "size")));
  Array<Handle> classes;
  std::string const own = folder.Write("m.xsd", MakeSchema("size", "1.0", "string"));
  // The class already exists with an int from the document, so the program's string is reported as
  // one error.
  EXPECT_EQ(::orvane_api::Load(own.c_str(), classes, &options).NumberOfErrors(), 1) << "has other types";
  // This document has no schema, so it depends on what the process knows. "large" is kept only if
  // the program's string counts and not the int of the first document.
  Object* const document = Load(folder.Write("b.xml", MakeDocument("", "size", "large")));
  EXPECT_EQ(messages, "");
  EXPECT_EQ(Save(document, folder / "c.xml"), "");
  EXPECT_NE(folder.Read("c.xml").find("size=\"large\""), std::string::npos);
  for (Handle& handle : classes) handle.Destroy();
}

}  // namespace
}  // namespace orvane_api
