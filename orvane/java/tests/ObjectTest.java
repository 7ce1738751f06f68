package orvane.sdk.tests;

import orvane.sdk.orvane.Configuration;
import orvane.sdk.orvane.ConfigurationRef;
import orvane.sdk.orvane.LoadOptions;
import orvane.sdk.orvane.ORVANEException;
import orvane.sdk.orvane.ObjectBase;

final class ObjectTest {
  private ObjectTest() {}

  static void run() {
    refusesWhatIsGone();
    findsItsWay();
    hasAnId();
    moves();
    copies();
    keepsData();
    makesItsOwnObject();
    configures();
  }

  /** Each native method has its own message for a deleted object. */
  private static void refusesWhatIsGone() {
    ObjectBase gone = Sample.gone();
    ObjectBase here = Sample.load("");
    Object[][] cases = {
        {"Invalid Object state.", (Expect.Action) gone::getOwner},
        {"Invalid Object state.", (Expect.Action) gone::getRoot},
        {"Invalid Object state.", (Expect.Action) gone::getDocument},
        {"Invalid Object state.", (Expect.Action) gone::getDocumentBase},
        {"Invalid Object state.", (Expect.Action) gone::getDocumentBaseRoot},
        {"Invalid Object state.", (Expect.Action) gone::getDocumentRoot},
        {"Invalid Object state.", (Expect.Action) gone::getClassDescriptor},
        {"Invalid object state.", (Expect.Action) gone::getElementName},
        {null, (Expect.Action) gone::getId},
        {null, (Expect.Action) () -> gone.setId("a")},
        {null, (Expect.Action) () -> gone.resolveId("a")},
        {null, (Expect.Action) () -> gone.resolveIdConflict(here, false)},
        {"parent", (Expect.Action) () -> here.resolveIdConflict(gone, false)},
        {null, (Expect.Action) () -> gone.copy(0)},
        {"Invalid Object state.", (Expect.Action) () -> gone.setOwner(here, null)},
        {"Invalid Parent Object state.", (Expect.Action) () -> here.setOwner(null, null)},
        {"Invalid Object state.", (Expect.Action) gone::getApplicationData},
        {"Invalid Object state.", (Expect.Action) () -> gone.setApplicationData(1)},
        {"Invalid Object state.", (Expect.Action) () -> gone.getAttribute("name")},
        {"Invalid object state.", (Expect.Action) () -> gone.setAttribute("name", "a")},
        {"Invalid Object state.", (Expect.Action) () -> gone.addAttributeValue("name", null, 2)},
        {"Invalid Object state.", (Expect.Action) () -> gone.hasField("name", 2)},
        {"Invalid object state.", (Expect.Action) () -> gone.resolveAttribute("name", null, null)},
        {"Invalid object state.", (Expect.Action) () -> gone.getElement(null, null, 0)},
        {"Invalid object state.", (Expect.Action) () -> gone.getElements(null, null)},
        {"Invalid object state.", (Expect.Action) () -> gone.getNumberOfElements(null, null)},
        {null, (Expect.Action) () -> gone.addElement("Material", null)},
        {null, (Expect.Action) () -> gone.deleteElement(here)},
        {"childHandle is invalid", (Expect.Action) () -> here.deleteElement(gone)},
        {null, (Expect.Action) () -> gone.deleteElements(null, null)},
        {null, (Expect.Action) () -> gone.select("*")},
        {"Invalid Object state.", (Expect.Action) () -> gone.save("a.xml", null)},
        {null, (Expect.Action) () -> gone.getXML(null)},
        {"Invalid Object state.", (Expect.Action) gone::validateObject},
        {"Invalid Object state.", (Expect.Action) () -> gone.validateObject(null)},
        {"obj1", (Expect.Action) () -> gone.createDelta(here, null)},
        {"obj2", (Expect.Action) () -> here.createDelta(gone, null)},
        {"ORVANEDelta", (Expect.Action) () -> here.applyDelta(gone, null)},
        {"master", (Expect.Action) () -> gone.applyDelta(here, null)},
        {null, (Expect.Action) () -> gone.createOccurrenceSet(null)},
    };
    for (int i = 0; i < cases.length; ++i) {
      Expect.raises("native " + i + " of what is gone", IllegalArgumentException.class, (String) cases[i][0],
          (Expect.Action) cases[i][1]);
    }
  }

  private static void findsItsWay() {
    ObjectBase document = Sample.load("<ProductDef id='def'><Material id='iron'/></ProductDef>");
    ObjectBase iron = document.resolveId("iron");
    long root = document.getHandle();
    Expect.equal("owner", "ProductDef", () -> iron.getOwner().getElementName());
    Expect.equal("root", root, () -> iron.getRoot().getHandle());
    Expect.equal("document", root, () -> iron.getDocument().getHandle());
    Expect.equal("document root", root, () -> iron.getDocumentRoot().getHandle());
    Expect.equal("document base", root, () -> iron.getDocumentBase().getHandle());
    Expect.equal("root of these", root, () -> iron.getDocumentBaseRoot().getHandle());
    Expect.equal("owner of a root", null, document::getOwner);
    Expect.equal("document of none", null, () -> new Configuration().getDocument());
    Expect.equal("two peers of one object", false, () -> iron.getOwner() == iron.getOwner());
    Expect.equal("class", "Material", () -> iron.getClassDescriptor().getName());
    Expect.equal("name of the root", "ORVANE", document::getElementName);
  }

  private static void hasAnId() {
    ObjectBase document = Sample.load("<ProductDef id='def'><Material id='iron'/></ProductDef>");
    ObjectBase iron = document.resolveId("iron");
    Expect.equal("id", "iron", iron::getId);
    iron.setId("steel");
    Expect.equal("the new id", iron.getHandle(), () -> document.resolveId("steel").getHandle());
    Expect.raises("the old one", ORVANEException.class, "Unable to resolve id: iron.",
        () -> document.resolveId("iron"));
    Configuration plain = new Configuration();
    Expect.equal("an id where there is none", null, plain::getId);
    Expect.succeeds("setting it", () -> plain.setId("a"));
    Expect.equal("conflicts", 0,
        () -> Sample.load("<ProductDef id='id1'/>").resolveIdConflict(document, true).getNumberOfErrors());
  }

  private static void moves() {
    ObjectBase document = Sample.load("<ProductDef id='def'/>");
    ObjectBase definition = document.resolveId("def");
    ObjectBase material = orvane.sdk.orvane.ClassDescriptor.find("Material").newInstance();
    Expect.equal("a child", false, () -> material.setOwner(definition, null).hasError());
    Expect.equal("its owner", definition.getHandle(), () -> material.getOwner().getHandle());
    Expect.raises("a second owner", ORVANEException.class, "Object already has owner",
        () -> material.setOwner(document, null));
  }

  private static void copies() {
    ObjectBase document = Sample.load("<ProductDef id='def' name='A'><Material id='iron'/></ProductDef>");
    ObjectBase definition = document.resolveId("def");
    Expect.equal("the copy alone", 0, () -> definition.copy(0).getNumberOfElements(null, null));
    Expect.equal("with its children", 1, () -> definition.copy(4).getNumberOfElements(null, null));
    Expect.equal("with its name", "A", () -> definition.copy(0).getText("name"));
  }

  private static void keepsData() {
    Configuration object = new Configuration();
    Expect.equal("no data", 0L, object::getApplicationData);
    object.setApplicationData(-2L);
    Expect.equal("data", -2L, object::getApplicationData);
  }

  /** There is no class of that name. */
  private static final class Nameless extends ObjectBase {}

  private static void makesItsOwnObject() {
    Expect.equal("of a class that shares another's", "Configuration",
        () -> new LoadOptions().getClassDescriptor().getName());
    Expect.raises("of none", ORVANEException.class,
        "Unable to get Class Descriptor for object: orvane.sdk.tests.ObjectTest$Nameless", Nameless::new);
  }

  private static void configures() {
    Configuration options = new Configuration();
    Expect.equal("a missing value", null, () -> options.getConfiguration("a/b"));
    Expect.equal("a value", "1", () -> options.setConfiguration("a/b", "1").getText("value"));
    Expect.equal("the same", "1", () -> options.getConfiguration("a/b").getText("value"));
    Expect.raises("an empty path", ORVANEException.class, "Unable to set Configuration",
        () -> options.setConfiguration("", "1"));
    activates();
  }

  /** Shows which configuration is active: they differ in whether they write a prolog. */
  private static boolean writesProlog(ObjectBase document) {
    return document.getXML(null).startsWith("<?xml");
  }

  private static Configuration withProlog(String isWritten) {
    Configuration options = new Configuration();
    options.setConfiguration("adapters/ORVANE/export/prolog", isWritten);
    return options;
  }

  private static void activates() {
    ObjectBase document = Sample.load("");
    Configuration with = withProlog("true");
    ConfigurationRef first = new ConfigurationRef(with);
    ConfigurationRef second = new ConfigurationRef(withProlog("false"));  // held by nothing but its activation
    ConfigurationRef third = new ConfigurationRef(with);
    Expect.equal("the last of three", true, () -> writesProlog(document));
    third.close();
    System.gc();
    Expect.equal("the second", false, () -> writesProlog(document));
    first.close();
    Expect.equal("still the second", false, () -> writesProlog(document));
    second.close();
    Expect.equal("none", true, () -> writesProlog(document));

    Configuration deleted = withProlog("false");
    ConfigurationRef last = new ConfigurationRef(deleted);
    Expect.equal("a fourth", false, () -> writesProlog(document));
    orvane.sdk.orvane.ORVANESession.delete(deleted);
    Expect.equal("which is gone", true, () -> writesProlog(document));
    Expect.raises("its end", IllegalArgumentException.class, null, last::close);

    Configuration wrong = withProlog("false");
    wrong.setConfiguration("serialise", "true");
    wrong.setConfiguration("serialise/threshold", "many");
    Expect.raises("wrong options", ORVANEException.class, "Internal Exception.", () -> new ConfigurationRef(wrong));
    Expect.equal("none again", true, () -> writesProlog(document));
    orvane.sdk.orvane.ORVANESession.delete(wrong);
  }
}
