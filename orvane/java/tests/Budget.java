package orvane.sdk.orvane;

/** The class for elements of this name. It raises an exception when it should forget its object. */
public class Budget extends ObjectBase {
  protected Budget(long handle) {
    super(handle);
  }

  @Override
  void reset() {
    throw new IllegalStateException("for a test");
  }
}
