package orvane.sdk.tests.pkg71;

import orvane.sdk.orvane.ObjectBase;

public class ProductInstance extends ObjectBase {
  public ProductInstance() {}

  protected ProductInstance(long handle) {
    super(handle);
  }
}
