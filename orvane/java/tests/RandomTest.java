package orvane.sdk.tests;

import java.util.Arrays;
import java.util.Random;
import orvane.sdk.orvane.Handle;
import orvane.sdk.orvane.ORVANESession;
import orvane.sdk.orvane.ObjectBase;
import orvane.sdk.orvane.Reference;

/** Whatever a program does with its objects, all those that it has released are deleted in the end. */
final class RandomTest {
  private static final int OBJECTS = 50;

  private final Random random;
  private final ObjectBase[] held = new ObjectBase[OBJECTS];
  private int made = 0;

  private RandomTest(long seed) {
    random = new Random(seed);
  }

  static void run() {
    for (long seed = 1; seed <= 20; ++seed) {
      int before = Jnu.gone();
      RandomTest test = new RandomTest(seed);
      for (int step = 0; step < 2000; ++step) test.change();
      Arrays.fill(test.held, null);
      Expect.becomes("gone with the seed " + seed, before + test.made, Jnu::gone);
    }
  }

  private void change() {
    int place = random.nextInt(OBJECTS);
    ObjectBase one = held[place];
    ObjectBase other = held[random.nextInt(OBJECTS)];
    if (one == null || one.getHandle() == 0) {
      held[place] = Jnu.makeCounted(random.nextBoolean());
      ++made;
      return;
    }
    switch (random.nextInt(10)) {
      case 0:
        held[place] = null;
        break;
      case 1:
        one.release();
        break;
      case 2:
        if (one.getOwner() == null) ORVANESession.delete(one);
        break;
      case 3:
        if (other != null && other.getHandle() != 0) one.deleteElement(other);
        break;
      case 4:
        held[place] = one.getRoot();
        break;
      case 5:
        tryTo(() -> one.setOwner(other, null));
        break;
      case 6:
        tryTo(() -> held[place] = one.addElement("ProductDef", null));
        break;
      case 7:
        tryTo(() -> held[place] = one.addElement("InstanceGraph", null).addElement("ProductInstance", null));
        break;
      case 8:
        tryTo(() -> one.setAttribute("partRef", new Reference("", new Handle(other))));
        break;
      default:
        if (random.nextInt(50) == 0) System.gc();
    }
  }

  /** Some objects refuse others as children. */
  private static void tryTo(Expect.Action action) {
    try {
      action.run();
    } catch (Throwable refused) {
      // The refused call has changed nothing.
    }
  }
}
