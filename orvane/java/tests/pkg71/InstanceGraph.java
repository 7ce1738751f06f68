package orvane.sdk.tests.pkg71;

import orvane.sdk.orvane.ObjectBase;

public final class InstanceGraph extends ObjectBase {
  /** What the constructor does: the library calls it with its lock held. */
  public static Runnable task = () -> {};

  /** What the constructor finds. */
  public final String id;

  protected InstanceGraph(long handle) {
    super(handle);
    id = getId();
    task.run();
  }
}
