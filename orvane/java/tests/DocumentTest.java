package orvane.sdk.tests;

import java.nio.file.Files;
import java.nio.file.Path;
import orvane.sdk.orvane.Configuration;
import orvane.sdk.orvane.Handle;
import orvane.sdk.orvane.LoadOptions;
import orvane.sdk.orvane.ORVANEException;
import orvane.sdk.orvane.ObjectBase;
import orvane.sdk.orvane.Result;

final class DocumentTest {
  private DocumentTest() {}

  static void run() throws Exception {
    loads();
    refusesPartsOfDocuments();
    savesWhatItLoaded();
    appliesDeltas();
    refusesWhatIsNoDelta();
    validates();
  }

  private static void loads() {
    Result result = new Result();
    Expect.equal("with a warning", 1, () -> ObjectBase.load("<ORVANE "
        + "xmlns='http://www.orvane.example/Schemas/ORVANESchema'><Nonsense/></ORVANE>", null, result).length);
    Expect.equal("the warning", Result.ErrorSeverity.WARNING, () -> result.getError(0).getSeverity());
    Expect.equal("what it says", "Unknown element: Nonsense", () -> result.getError(0).getMessage());
    Expect.raises("no file", ORVANEException.class, "Cannot open file: there-is-none.xml", () -> ObjectBase.load("there-is-none.xml", null, null));
    LoadOptions gone = new LoadOptions();
    gone.release();
    Expect.raises("options that are gone", IllegalArgumentException.class, "Invalid argument.",
        () -> ObjectBase.load("a.xml", gone, null));
    Expect.raises("no locator", ORVANEException.class, "Invalid uri", () -> ObjectBase.load(null, null, null));
    Expect.raises("nothing to resolve", ORVANEException.class, "Invalid uri", () -> ObjectBase.resolveURI("", null));
  }

  /** A program that took an incomplete document for a whole one would lose the rest with its next save. */
  private static void refusesPartsOfDocuments() throws Exception {
    String part = "<ORVANE xmlns='http://www.orvane.example/Schemas/ORVANESchema'><ProductDef id='a'>";
    for (String text : new String[] {part, part + "</ProductDeff></ORVANE>"}) {
      Expect.equal("a part", true, () -> {
        try {
          return ObjectBase.load(text, null, null) == null;
        } catch (ORVANEException refused) {
          return refused.getMessage().endsWith("\nThe document isn't whole: a load with a Result gives what could be read.");
        }
      });
      Result result = new Result();
      Expect.equal("what there is of it", "a",
          () -> ObjectBase.load(text, null, result)[0].getObject().resolveId("a").getId());
      Expect.equal("with an error", true, result::hasError);
    }

    Path folder = Files.createTempDirectory("orvane");
    Path neighbour = Files.writeString(folder.resolve("neighbour.xml"), part);
    Path document = Files.writeString(folder.resolve("document.xml"),
        part + "<InstanceGraph><ProductInstance partRef='neighbour.xml#a'/></InstanceGraph></ProductDef></ORVANE>");
    Expect.equal("a whole one beside a part", 1, () -> ObjectBase.load(document.toString(), null, null).length);
    for (Path file : new Path[] {neighbour, document, folder}) Files.delete(file);
  }

  private static void savesWhatItLoaded() throws Exception {
    Path folder = Files.createTempDirectory("orvane");
    Path original = folder.resolve("vice.xml");
    Path changed = folder.resolve("changed.xml");
    Files.copy(Path.of(System.getProperty("vice")), original);
    LoadOptions options = new LoadOptions();
    options.setConfiguration("adapters/ORVANE/references", "off");
    ObjectBase vice = ObjectBase.load(original.toString(), options, null)[0].getObject();
    vice.resolveId("screws").setAttribute("quantity", 6.0);
    Expect.equal("the save", 0, () -> vice.save(changed.toString(), null).getNumberOfErrors());
    Expect.equal("the file", Files.readString(original).replace("quantity=\"4\"", "quantity=\"6\""),
        () -> Files.readString(changed));
    Expect.equal("its text", true, () -> vice.getXML(null).contains("quantity=\"6\""));
    Expect.equal("one element of it", "screws", () -> {
      Handle[] found = ObjectBase.resolveURI(changed + "#screws", null);
      return found[0].getObject().getId();
    });
    Path nowhere = folder.resolve("none/vice.xml");
    Expect.raises("a folder that isn't there", ORVANEException.class, "Cannot open file: " + nowhere,
        () -> vice.save(nowhere.toString(), null));
    Result result = new Result();
    ObjectBase referrer = Sample.load("<ProductDef><InstanceGraph><ProductInstance id='i' partRef='" + changed
        + "#lost'/></InstanceGraph></ProductDef>");
    Expect.succeeds("a target that isn't there",
        () -> referrer.resolveId("i").resolveAttribute("partRef", null, result));
    Expect.equal("what is said about it", "Locator failed: lost", () -> result.getError(0).getMessage());
    for (Path file : new Path[] {original, changed, folder}) Files.delete(file);
  }

  private static void appliesDeltas() {
    String original = "<ProductDef id='a' name='A'/>";
    ObjectBase master = Sample.load(original);
    ObjectBase delta = master.createDelta(Sample.load("<ProductDef id='a' name='A'/><ProductDef id='b' name='B'/>"), null);
    Expect.equal("a delta", "ORVANEDelta", () -> delta.getClassDescriptor().getName());
    Expect.succeeds("applying it", () -> master.applyDelta(delta, null));
    Expect.equal("what it added", "B", () -> master.resolveId("b").getText("name"));
    Expect.equal("the delta's peer", 0L, delta::getHandle);
  }

  private static void refusesWhatIsNoDelta() {
    ObjectBase document = Sample.load("<ProductDef id='a'/>");
    Expect.raises("a document for a delta", IllegalArgumentException.class, "ORVANEDelta",
        () -> document.applyDelta(document.copy(4), null));
    Expect.raises("an element for one", IllegalArgumentException.class, "ORVANEDelta",
        () -> document.applyDelta(document.resolveId("a"), null));
    Expect.equal("the element", "a", () -> document.resolveId("a").getId());
  }

  private static void validates() {
    ObjectBase document = Sample.load("<ProductDef id='a'/><ProductDef id='b'/>");
    Expect.succeeds("a sound document", document::validateObject);
    // An assembly that contains itself breaks a rule, and no single object is wrong.
    ObjectBase endless = Sample.load("<ProductDef id='d'><InstanceGraph id='g' rootRefs='v'>"
        + "<ProductInstance id='i' partRef='#v'/><ProductRevisionView id='v' instanceRefs='i'/></InstanceGraph></ProductDef>");
    Configuration options = new Configuration();
    options.setConfiguration("validation/rule", "ON");
    Expect.succeeds("each object alone", () -> endless.validateObject(options));
    options.setConfiguration("validation/rule", "on");
    Expect.raises("the rules", ORVANEException.class,
        "Error: failed Rule InstanceGraph_1 on g: roots are: v, but unreferenced Instances/SRVs are: \n"
            + "Error: failed Rule StructureRevisionView_2 on v: Recursive loop of Instances found",
        () -> endless.validateObject(options));
    options.setConfiguration("validation/rule/exclude", "*");
    Expect.succeeds("without the rules", () -> endless.validateObject(options));
  }
}
