package orvane.sdk.tests.pkg60;

import orvane.sdk.orvane.ObjectBase;

public class ProductInstance extends ObjectBase {
  public ProductInstance() {}

  protected ProductInstance(long handle) {
    super(handle);
  }
}
