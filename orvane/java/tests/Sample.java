package orvane.sdk.tests;

import orvane.sdk.orvane.ObjectBase;

/** The documents that tests work on. */
final class Sample {
  private static final String HEAD = "<ORVANE xmlns='http://www.orvane.example/Schemas/ORVANESchema' schemaVersion='6'>";

  private Sample() {}

  /** The root of a document with these elements. */
  static ObjectBase load(String elements) {
    return ObjectBase.load(HEAD + elements + "</ORVANE>", null, null)[0].getObject();
  }

  /** An object whose library object is gone. */
  static ObjectBase gone() {
    ObjectBase object = load("");
    object.release();
    return object;
  }
}
