package orvane.sdk.tests.pkg71;

import orvane.sdk.orvane.ObjectBase;

public class AttribOwner extends ObjectBase {
  public AttribOwner() {}

  protected AttribOwner(long handle) {
    super(handle);
  }
}
