package orvane.sdk.tests;

import java.lang.ref.WeakReference;
import orvane.sdk.orvane.Configuration;
import orvane.sdk.orvane.ORVANESession;
import orvane.sdk.orvane.ObjectBase;
import orvane.sdk.orvane.Reference;
import orvane.sdk.orvane.Handle;

/** When objects that Java has released are deleted. */
final class CollectionTest {
  private CollectionTest() {}

  static void run() throws Throwable {
    takesTrees();
    keepsWhatIsReached();
    keepsDocumentsWhenTold();
    takesWhatWasLoadedTwice();
    keepsOccurrencesTogether();
    deletesWhilePeersAreReleased();
    collectsWhenMemoryGrows();
  }

  private static int goneAfter(Expect.Action action) throws Throwable {
    int before = Jnu.gone();
    action.run();
    return Jnu.gone() - before;
  }

  /** Waits for the deletion: another thread may still be about to delete the released objects. */
  private static void expectGone(String what, int count, Expect.Action action) throws Throwable {
    int before = Jnu.gone();
    action.run();
    Expect.becomes(what, before + count, Jnu::gone);
  }

  private static void takesTrees() throws Throwable {
    for (boolean isDocument : new boolean[] {true, false}) {
      int before = Jnu.gone();
      Jnu.makeCounted(isDocument);
      Expect.becomes("a tree that was dropped", before + 1, Jnu::gone);
      ObjectBase root = Jnu.makeCounted(isDocument);
      ObjectBase child = root.addElement(isDocument ? "ProductDef" : "Material", null);
      Expect.equal("one whose child is left", 0, () -> goneAfter(root::release));
      expectGone("that too", 1, child::release);

      ObjectBase other = Jnu.makeCounted(isDocument);
      ObjectBase taken = other.addElement(isDocument ? "ProductDef" : "Material", null);
      other.release();
      expectGone("one whose last child was deleted", 1, () -> Sample.load("").deleteElement(taken));
    }
  }

  private static void keepsWhatIsReached() throws Throwable {
    ObjectBase referrer = Jnu.makeCounted(true);
    ObjectBase part = referrer.addElement("ProductDef", null).addElement("InstanceGraph", null)
        .addElement("ProductInstance", null);
    ObjectBase target = Jnu.makeCounted(true);
    ObjectBase view = target.addElement("ProductDef", null).addElement("InstanceGraph", null)
        .addElement("ProductRevisionView", null);
    Expect.succeeds("a reference", () -> part.setAttribute("partRef", new Reference("", new Handle(view))));
    Expect.becomes("without those on the way", 4, () -> Jnu.countOfTree(referrer) + Jnu.countOfTree(target));
    Expect.equal("a document that is reached", 0, () -> goneAfter(() -> {
      target.release();
      view.release();
    }));
    expectGone("its referrer with it", 2, () -> {
      referrer.release();
      part.release();
    });
  }

  private static void keepsDocumentsWhenTold() throws Throwable {
    ORVANESession.setOption("object_gc", "false");
    ObjectBase document = Jnu.makeCounted(true);
    ORVANESession.setOption("object_gc", "true");
    ObjectBase again = document.getRoot();
    Expect.equal("a document that was released", 0, () -> goneAfter(document::release));
    expectGone("and deleted", 1, () -> ORVANESession.delete(again));
  }

  /** A document that has gone is read anew, without what was changed in memory. */
  private static void takesWhatWasLoadedTwice() {
    String vice = System.getProperty("vice");
    ORVANESession.setOption("uri_caching", "on");
    ObjectBase first = ObjectBase.load(vice, null, null)[0].getObject();
    ObjectBase second = ObjectBase.load(vice, null, null)[0].getObject();
    Expect.equal("one document", first.getHandle(), second::getHandle);
    Expect.succeeds("a change", () -> first.setAttribute("name", "Changed"));
    first.release();
    Expect.equal("still the same", "Changed", () -> second.getText("name"));
    second.release();
    Expect.becomes("a new one", "Bench vice", () -> ObjectBase.load(vice, null, null)[0].getObject().getText("name"));
    ORVANESession.setOption("uri_caching", "off");
  }

  /** Only references connect the occurrences of a tree. */
  private static void keepsOccurrencesTogether() {
    String elements = "<ProductDef><InstanceGraph id='graph' rootRefs='top'><ProductInstance id='i' partRef='#part'/>"
        + "<ProductRevisionView id='top' instanceRefs='i'/><ProductRevisionView id='part'/></InstanceGraph></ProductDef>";
    Configuration options = new Configuration();
    options.setConfiguration("API/structure_conversion/occurrence_set", "tree");
    ObjectBase top = Sample.load(elements).resolveId("graph").createOccurrenceSet(options)[0];
    ObjectBase below = follow(top, "occurrenceRefs");
    top.release();
    System.gc();
    Expect.equal("the part below", "part", () -> follow(below, "partRef").getId());
    Expect.equal("the part above", "top", () -> follow(follow(below, "parentRef"), "partRef").getId());
  }

  private static ObjectBase follow(ObjectBase object, String field) {
    return object.resolveAttribute(field, null, null)[0].getHandles()[0].getObject();
  }

  private static void deletesWhilePeersAreReleased() throws Throwable {
    int documents = 20_000;
    expectGone("small documents", documents, () -> {
      for (int i = 0; i < documents; ++i) {
        ObjectBase document = Jnu.makeCounted(true);
        document.addElement("ProductDef", null).getOwner();
        if (i % 1000 == 0) System.gc();
        ORVANESession.delete(document);
      }
    });
  }

  /** The collector doesn't see the memory behind the peers. */
  private static void collectsWhenMemoryGrows() throws NoSuchFieldException {
    String text = "x".repeat(16 << 20);
    WeakReference<Object> garbage = new WeakReference<>(new Object());
    ObjectBase source = Sample.load("");
    for (int i = 0; i < 40 && garbage.get() != null; ++i) source.copy(4).setAttribute("name", text);
    Expect.equal("after 640 MB", null, garbage::get);
  }
}
