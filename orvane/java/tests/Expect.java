package orvane.sdk.tests;

import java.util.Arrays;
import java.util.Objects;

/** Checks what calls return or raise. Failures are printed and counted. */
final class Expect {
  interface Call {
    Object run() throws Throwable;
  }

  interface Action {
    void run() throws Throwable;
  }

  static int failures = 0;
  private static int checks = 0;

  private Expect() {}

  static void equal(String what, Object expected, Call call) {
    ++checks;
    try {
      Object answer = call.run();
      if (!Objects.deepEquals(expected, answer)) fail(what, "expected " + print(expected) + ", got " + print(answer));
    } catch (Throwable thrown) {
      fail(what, "unexpected " + thrown);
    }
  }

  /** The same, but Java first collects its garbage until the result is as expected, or 1000 times. */
  static void becomes(String what, Object expected, Call call) {
    for (int round = 0; round < 1000; ++round) {
      System.gc();
      try {
        if (Objects.equals(expected, call.run())) break;
      } catch (Throwable thrown) {
        break;
      }
    }
    equal(what, expected, call);
  }

  /** The message must be exactly this, also when it is null. */
  static void raises(String what, Class<? extends Throwable> type, String message, Action action) {
    ++checks;
    try {
      action.run();
      fail(what, "raised nothing");
    } catch (Throwable thrown) {
      boolean isExpected = thrown.getClass() == type && Objects.equals(thrown.getMessage(), message);
      if (!isExpected) fail(what, "expected " + type.getName() + ": " + message + ", got " + thrown);
    }
  }

  static void succeeds(String what, Action action) {
    equal(what, null, () -> {
      action.run();
      return null;
    });
  }

  static void report() {
    System.out.println(checks + " checks, " + failures + " failures");
  }

  private static void fail(String what, String how) {
    ++failures;
    System.out.println("FAILED: " + what + ": " + how);
  }

  private static String print(Object value) {
    String text = Arrays.deepToString(new Object[] {value});
    return text.substring(1, text.length() - 1);
  }
}
