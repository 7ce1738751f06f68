package orvane.benchmark;

import java.util.function.DoubleSupplier;
import orvane.sdk.orvane.ORVANESession;
import orvane.sdk.orvane.ObjectBase;

/** Measures the overhead of calls between Java and the library, and prints a row of the benchmark's table for each. */
public final class JavaBenchmark {
  static {
    System.loadLibrary("yardstick");
  }

  private static final int ROUNDS = 7;
  private static final int PEERS = 1_000_000;

  private JavaBenchmark() {}

  /** Converts both texts as reading an attribute does, and does nothing else. */
  private static native String convert(String name);

  private static long finalised = 0;

  /** Costs the least that any peer can cost. The virtual machine ignores finalisers that are empty. */
  private static final class Finalised {
    @Override
    @SuppressWarnings({"deprecation", "removal"})
    protected void finalize() {
      ++finalised;
    }
  }

  private static double nanoseconds(int count, Runnable work) {
    long start = System.nanoTime();
    for (int i = 0; i < count; ++i) work.run();
    return (double) (System.nanoTime() - start) / count;
  }

  /** The same, until the last object that was made is finalised. */
  @SuppressWarnings({"deprecation", "removal"})
  private static double nanosecondsCollected(int count, Runnable work) {
    long start = System.nanoTime();
    for (int i = 0; i < count; ++i) work.run();
    System.gc();
    System.runFinalization();
    return (double) (System.nanoTime() - start) / count;
  }

  /** Measures both in turn, so that a busy machine disturbs little; the best round of each counts. */
  private static void print(String name, String limit, DoubleSupplier measured, String yardstick, DoubleSupplier compared) {
    double best = Double.MAX_VALUE;
    double comparedBest = Double.MAX_VALUE;
    for (int round = 0; round < ROUNDS; ++round) {
      best = Math.min(best, measured.getAsDouble());
      comparedBest = Math.min(comparedBest, compared.getAsDouble());
    }
    System.out.printf("| %s | %.0f ns | %s: %.0f ns | %.2f | %s |%n", name, best, yardstick, comparedBest,
        best / comparedBest, limit);
  }

  // --- Documents ---

  private static ObjectBase load(String elements) {
    String text = "<ORVANE xmlns='http://www.orvane.example/Schemas/ORVANESchema' schemaVersion='6'>" + elements
        + "</ORVANE>";
    return ObjectBase.load(text, null, null)[0].getObject();
  }

  private static ObjectBase loadMaterials(int count) {
    return load("<ProductDef id='definition'>" + "<Material name='Iron'/>".repeat(count) + "</ProductDef>");
  }

  /** Steps through the numbers below a limit. */
  private static final class Counter {
    private int next = 0;

    int next(int limit) {
      next = next + 1 < limit ? next + 1 : 0;
      return next;
    }
  }

  private static double getChildren(int number, String className, String field) {
    ObjectBase definition = loadMaterials(number).resolveId("definition");
    Counter counter = new Counter();
    return nanoseconds(200_000, () -> definition.getElement(className, field, counter.next(number)).release());
  }

  /** Makes a million peers in all, first those of one object, then those of the next. */
  private static double handOver(int objects) {
    ObjectBase root = load("<ProductDef><Material/></ProductDef>".repeat(objects));
    ObjectBase[] children = new ObjectBase[objects];
    for (int i = 0; i < objects; ++i) children[i] = root.getElement(null, "ProductDef", i).getElement(null, null, 0);
    Counter counter = new Counter();
    return nanosecondsCollected(PEERS, () -> children[counter.next(PEERS) / (PEERS / objects)].getOwner());
  }

  private static double dropSmallDocuments() {
    return nanoseconds(2_000, () -> load("<ProductDef/>").release());
  }

  private static double dropSmallDocumentsBeside(int elements) {
    ObjectBase large = loadMaterials(elements);
    double cost = dropSmallDocuments();
    ORVANESession.delete(large);
    return cost;
  }

  public static void main(String[] arguments) {
    ORVANESession.initialise(null, null);
    ObjectBase material = loadMaterials(1).resolveId("definition").getElement(null, null, 0);
    print("Read a text attribute from Java", "2", () -> nanoseconds(1_000_000, () -> material.getText("name")),
        "converting its texts", () -> nanoseconds(1_000_000, () -> convert("name")));
    print("Hand over an object, and collect its peer", "3", () -> handOver(1000),
        "an object with a finaliser", () -> nanosecondsCollected(PEERS, Finalised::new));
    print("The same for a million peers of one object", "1.2", () -> handOver(1), "a thousand of each",
        () -> handOver(1000));
    print("Get one of 50,000 children", "1.2", () -> getChildren(50_000, null, "Material"), "one of 50",
        () -> getChildren(50, null, "Material"));
    print("Get one of 50,000 children of a class", "1.2", () -> getChildren(50_000, "Material", null), "one of 50",
        () -> getChildren(50, "Material", null));
    print("Drop a small document beside a large one", "1.2", () -> dropSmallDocumentsBeside(300_000),
        "without it", JavaBenchmark::dropSmallDocuments);
    ORVANESession.terminate();
  }
}
