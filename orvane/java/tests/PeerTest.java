package orvane.sdk.tests;

import java.lang.ref.Reference;
import java.lang.reflect.Constructor;
import java.util.HashSet;
import java.util.Set;
import java.util.concurrent.CompletableFuture;
import java.util.concurrent.CountDownLatch;
import orvane.sdk.orvane.ClassDescriptor;
import orvane.sdk.orvane.GenericObject;
import orvane.sdk.orvane.ORVANEException;
import orvane.sdk.orvane.ORVANESession;
import orvane.sdk.orvane.ObjectBase;
import orvane.sdk.tests.pkg71.InstanceGraph;

/** Which Java classes stand for objects, and how they are counted. */
final class PeerTest {
  private PeerTest() {}

  static void run() throws Exception {
    counts();
    belongsToItsTree();
    forgetsWhatIsGone();
    reachesNothingElse();
    findsItsClass();
    releasesWhileOthersWork();
    releasesWithoutFinalisers();
    forgetsWhateverAPeerDoes();
    refusesOneTooMany();
  }

  private static void counts() {
    ObjectBase document = Sample.load("<ProductDef id='def'/>");
    ObjectBase definition = document.resolveId("def");
    ObjectBase again = document.resolveId("def");
    Expect.equal("of one object", 2, () -> Jnu.count(definition));
    Expect.equal("of its tree", 3, () -> Jnu.countOfTree(document));
    again.release();
    again.release();
    Expect.equal("after a release", 1, () -> Jnu.count(definition));
    Expect.equal("the released one", 0L, again::getHandle);
    for (int i = 0; i < 1000; ++i) definition.getOwner();
    Expect.becomes("what is left of them", 1, () -> Jnu.count(document));
  }

  private static void belongsToItsTree() {
    ObjectBase document = Sample.load("<ProductDef id='def'/>");
    ObjectBase definition = document.resolveId("def");
    ObjectBase material = ClassDescriptor.find("Material").newInstance();
    Expect.equal("a tree of its own", 1, () -> Jnu.countOfTree(material));
    material.setOwner(definition, null);
    Expect.equal("the tree that it came to", 3, () -> Jnu.countOfTree(document));
    Expect.equal("no root any more", 0, () -> Jnu.countOfTree(material));
    document.deleteElement(definition);
    Expect.equal("what is left", 1, () -> Jnu.countOfTree(document));
  }

  private static void forgetsWhatIsGone() {
    ObjectBase document = Sample.load("<ProductDef id='def'/>");
    ObjectBase[] peers = new ObjectBase[100];
    for (int i = 0; i < peers.length; ++i) peers[i] = document.resolveId("def");
    ORVANESession.delete(document);
    for (ObjectBase peer : peers) Expect.equal("a peer of what is gone", 0L, peer::getHandle);

    ObjectBase deleted = Sample.load("");
    Jnu.deleteElsewhere(deleted.getHandle());
    Expect.equal("a peer of what another thread deleted", 0L, deleted::getHandle);
  }

  /** A call may have read the address already when another thread deletes the object. */
  private static void reachesNothingElse() {
    ObjectBase[] peers = new ObjectBase[100];
    Set<Long> former = new HashSet<>();
    for (int i = 0; i < peers.length; ++i) {
      ObjectBase document = Sample.load("<ProductDef id='def'/>");
      peers[i] = document.resolveId("def");
      long handle = peers[i].getHandle();
      Expect.equal("an address that no former peer was told", true, () -> former.add(handle));
      if (i % 2 == 0) {
        ORVANESession.delete(document);
      } else {
        peers[i].release();
        document.release();
      }
    }
    Reference.reachabilityFence(peers);
  }

  private static void findsItsClass() {
    ObjectBase document = Sample.load("<ProductDef id='def'><InstanceGraph id='graph'><ProductInstance id='i'/></InstanceGraph>"
        + "</ProductDef>");
    String uri = ClassDescriptor.find("ProductInstance").getNamespace();
    Expect.equal("without packages", GenericObject.class, () -> document.resolveId("i").getClass());
    ORVANESession.setOption("package/orvane.sdk.tests.pkg60", uri);
    ORVANESession.setOption("package/orvane.sdk.tests.pkg71", uri);
    Expect.equal("of the first package", orvane.sdk.tests.pkg60.ProductInstance.class,
        () -> document.resolveId("i").getClass());
    ORVANESession.setOption("package/version", "71");
    Expect.equal("of that version", orvane.sdk.tests.pkg71.ProductInstance.class,
        () -> document.resolveId("i").getClass());
    Expect.equal("of the base", orvane.sdk.tests.pkg71.AttribOwner.class, () -> document.resolveId("def").getClass());
    Expect.equal("of the base of an abstract one", orvane.sdk.tests.pkg71.AttribOwner.class,
        () -> ClassDescriptor.find("Material").newInstance().getClass());
    ObjectBase graph = document.resolveId("i").getOwner();
    Expect.equal("its constructor", "graph", () -> ((InstanceGraph) graph).id);
    Expect.equal("an array", orvane.sdk.tests.pkg71.ProductInstance[].class,
        () -> graph.getElements("ProductInstance", null).getClass());
    Expect.equal("an array for others as well", ObjectBase[].class,
        () -> graph.getElements("AttribOwner", null).getClass());
    Expect.equal("a new object", "ProductInstance",
        () -> new orvane.sdk.tests.pkg60.ProductInstance().getClassDescriptor().getName());
  }

  /** The thread that releases collected peers mustn't wait for a load. */
  private static void releasesWhileOthersWork() {
    ObjectBase document = Sample.load("<ProductDef><InstanceGraph id='graph'/></ProductDef>");
    ObjectBase dropped = Jnu.makeCounted(true);
    int before = Jnu.gone();
    InstanceGraph.task = () -> CompletableFuture.runAsync(dropped::release).join();
    Expect.equal("a peer made meanwhile", InstanceGraph.class, () -> document.resolveId("graph").getClass());
    Expect.becomes("gone by now", before + 1, Jnu::gone);
    InstanceGraph.task = () -> {};
  }

  /** One thread runs the finalisers of the whole program, slower than others make peers. */
  private static void releasesWithoutFinalisers() {
    CountDownLatch end = new CountDownLatch(1);
    CountDownLatch start = new CountDownLatch(1);
    new Object() {
      @Override
      @SuppressWarnings({"deprecation", "removal"})
      protected void finalize() throws InterruptedException {
        start.countDown();
        end.await();
      }
    };
    while (start.getCount() > 0) System.gc();
    ObjectBase document = Sample.load("<ProductDef id='def'/>");
    for (int i = 0; i < 1000; ++i) document.resolveId("def");
    Expect.becomes("what is left beside a finaliser that waits", 1, () -> Jnu.countOfTree(document));
    end.countDown();
  }

  private static void forgetsWhateverAPeerDoes() {
    ORVANESession.setOption("package/orvane.sdk.orvane", ClassDescriptor.find("Budget").getNamespace());
    ObjectBase budget = ClassDescriptor.find("Budget").newInstance();
    ObjectBase again = budget.getRoot();
    Expect.equal("the class", orvane.sdk.orvane.Budget.class, again::getClass);
    Expect.succeeds("deleting it", () -> ORVANESession.delete(budget));
    Expect.equal("a peer that refuses", 0L, budget::getHandle);
    Expect.equal("the other", 0L, again::getHandle);
  }

  private static void refusesOneTooMany() throws Exception {
    ObjectBase document = Sample.load("<ProductDef id='def'/>");
    Constructor<GenericObject> constructor = GenericObject.class.getDeclaredConstructor(long.class);
    constructor.setAccessible(true);
    ObjectBase definition = document.resolveId("def");
    long handle = definition.getHandle();
    constructor.newInstance(handle).release();
    Expect.equal("what others hold", 1, () -> Jnu.count(definition));
    definition.release();
    GenericObject uncounted = constructor.newInstance(handle);
    Expect.raises("a peer that was never counted", ORVANEException.class, "Internal Exception.", uncounted::release);
  }
}
