package orvane.sdk.orvane;

/** Stands for elements of its name, and raises an exception where it should forget its object. */
public class Budget extends ObjectBase {
  protected Budget(long handle) {
    super(handle);
  }

  @Override
  void reset() {
    throw new IllegalStateException("for a test");
  }
}
