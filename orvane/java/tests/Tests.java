package orvane.sdk.tests;

import orvane.sdk.orvane.ORVANESession;

/** Runs all tests; ends with 1 when one fails. */
public final class Tests {
  private Tests() {}

  public static void main(String[] arguments) throws Throwable {
    ORVANESession.initialise(null, null);
    JnuTest.run();
    SessionTest.run();
    ClassTest.run();
    ObjectTest.run();
    AttributeTest.run();
    ElementTest.run();
    DocumentTest.run();
    PeerTest.run();
    CollectionTest.run();
    RandomTest.run();
    ThreadTest.run();
    ORVANESession.terminate();
    System.gc();  // the library still releases peers
    Expect.report();
    System.exit(Expect.failures == 0 ? 0 : 1);
  }
}
