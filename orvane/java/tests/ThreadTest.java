package orvane.sdk.tests;

import java.util.Random;
import java.util.concurrent.CompletableFuture;
import java.util.concurrent.atomic.AtomicInteger;
import java.util.concurrent.atomic.AtomicReferenceArray;
import java.util.stream.IntStream;
import orvane.sdk.orvane.ORVANESession;
import orvane.sdk.orvane.ObjectBase;

/** Threads delete objects that others read. */
final class ThreadTest {
  private static final int THREADS = 4;
  private static final int STEPS = 20_000;

  private static final class Named {
    final String name;
    final ObjectBase document;

    Named(int number) {
      name = "document " + number;
      document = Sample.load("<ProductDef id='def' name='" + name + "'/>").resolveId("def");
    }
  }

  private final AtomicReferenceArray<Named> shared = new AtomicReferenceArray<>(THREADS);
  private final AtomicInteger made = new AtomicInteger();
  private final AtomicInteger mistaken = new AtomicInteger();

  private ThreadTest() {
    for (int i = 0; i < shared.length(); ++i) shared.set(i, new Named(made.incrementAndGet()));
  }

  static void run() {
    ThreadTest test = new ThreadTest();
    CompletableFuture<?>[] threads = IntStream.range(0, THREADS)
        .mapToObj(number -> CompletableFuture.runAsync(() -> test.work(new Random(number)), task -> new Thread(task).start()))
        .toArray(CompletableFuture<?>[]::new);
    Expect.succeeds("threads", () -> CompletableFuture.allOf(threads).join());
    Expect.equal("texts of other documents", 0, test.mistaken::get);
  }

  private void work(Random random) {
    for (int step = 0; step < STEPS; ++step) {
      int place = random.nextInt(shared.length());
      Named one = shared.get(place);
      try {
        if (random.nextInt(10) == 0) {
          ORVANESession.delete(one.document.getRoot());
          shared.set(place, new Named(made.incrementAndGet()));
        } else if (!one.document.getText("name").equals(one.name)) {
          mistaken.incrementAndGet();
        }
      } catch (IllegalArgumentException gone) {
        // Another thread was faster.
      }
    }
  }
}
