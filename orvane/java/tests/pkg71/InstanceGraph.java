package orvane.sdk.tests.pkg71;

import orvane.sdk.orvane.ObjectBase;

public final class InstanceGraph extends ObjectBase {
  /** The constructor runs this. The library calls the constructor with its lock held. */
  public static Runnable task = () -> {};

  /** The id that the constructor finds. */
  public final String id;

  protected InstanceGraph(long handle) {
    super(handle);
    id = getId();
    task.run();
  }
}
