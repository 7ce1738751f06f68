package orvane.sdk.tests;

import orvane.sdk.orvane.Handle;
import orvane.sdk.orvane.ORVANEException;
import orvane.sdk.orvane.ObjectBase;
import orvane.sdk.orvane.Result;

/** The functions that the library offers to native code of programs. */
final class JnuTest {
  private JnuTest() {}

  static void run() {
    writesTexts();
    readsWords();
    takesItsOwnClassAlone();
    callsJava();
    passesHandles();
    passesResults();
  }

  private static void writesTexts() {
    Object[][] cases = {
        {"Größe", "Größe"},
        {true, "t"},
        {-5, "-5"},
        {0.5, "0.5"},
        {new boolean[] {true, false}, "t f "},
        {new int[] {1, 2}, "1 2 "},
        {new double[] {0.5, 2}, "0.5 2"},
        {new Object[] {1, "a"}, "1 a"},
        {new int[0], ""},
        {null, ""},
    };
    for (Object[] each : cases) Expect.equal("the text " + each[1], each[1], () -> Jnu.text(each[0]));
  }

  private static void readsWords() {
    Expect.equal("integers", new int[] {1, 2, 0}, () -> Jnu.words("1 2  x", new int[0]));
    Expect.equal("numbers", new double[] {0.5, -1e9}, () -> Jnu.words("0.5 -1e9", new double[0]));
    Expect.equal("logical values", new boolean[] {true, false, false}, () -> Jnu.words("t f T", new boolean[0]));
  }

  private static void takesItsOwnClassAlone() {
    Expect.equal("an integer", 5, () -> Jnu.number(5, Integer.class));
    Expect.equal("a double for an integer", null, () -> Jnu.number(5.0, Integer.class));
    Expect.equal("an integer for a double", null, () -> Jnu.number(5, Double.class));
    Expect.equal("nothing", null, () -> Jnu.number(null, Boolean.class));
  }

  private static void callsJava() {
    Expect.equal("a text", "a", () -> Jnu.callText(" a ", "trim"));
    Expect.equal("no text", null, () -> Jnu.callText(new Result.Error(null, null), "getMessage"));
    Expect.equal("a hash", "a".hashCode(), () -> Jnu.hash("a"));
    Expect.equal("a referent", "a", () -> Jnu.referent(new java.lang.ref.WeakReference<>("a")));
    Expect.equal("an option", true, () -> Jnu.setOption("object_gc", "true"));
    Expect.equal("an unknown one", false, () -> Jnu.setOption("nonsense", "true"));
    ObjectBase root = Sample.load("<ProductDef id='a'/>");
    Expect.equal("deleting a child", false, () -> Jnu.delete(root.resolveId("a")));
    Expect.equal("deleting a root", true, () -> Jnu.delete(root));
    Expect.equal("what is gone", 0L, root::getHandle);
  }

  private static void passesHandles() {
    long large = 0x7edcba9876543210L;
    Handle[] handles = Jnu.handles(new Handle[] {new Handle(large, "QJ"), new Handle(5, ""), new Handle(0, "ORVANE")});
    Expect.equal("data of 64 bits", large, () -> handles[0].getData());
    Expect.equal("its format", "QJ", () -> handles[0].getFormat());
    Expect.equal("data without a format", 0L, () -> handles[1].getData());
    Expect.equal("no object", null, () -> handles[2].getObject());
    Expect.raises("an address", ORVANEException.class, "Internal Exception.",
        () -> Jnu.handles(new Handle[] {new Handle(5, "ORVANE")}));
    Expect.raises("a null", ORVANEException.class, "Internal Exception.", () -> Jnu.handles(new Handle[1]));
  }

  private static void passesResults() {
    Result result = new Result();
    for (Result.ErrorSeverity severity : Result.ErrorSeverity.values()) {
      result.addError(new Result.Error("A " + severity, severity));
    }
    Result passed = Jnu.result(result);
    Expect.equal("all errors", result.getNumberOfErrors(), passed::getNumberOfErrors);
    for (int i = 0; i < result.getNumberOfErrors(); ++i) {
      Result.Error error = passed.getError(i);
      Expect.equal("severity " + i, result.getError(i).getSeverity(), error::getSeverity);
      Expect.equal("message " + i, result.getError(i).getMessage(), error::getMessage);
    }
    Result nameless = new Result();
    nameless.addError(new Result.Error("A", null));
    Expect.raises("no severity", ORVANEException.class, "Internal Exception.", () -> Jnu.result(nameless));
    Expect.equal("a severity that means nothing", null, () -> Jnu.error(7, null).getError(0).getSeverity());
    Expect.raises("one more", ORVANEException.class, "Internal Exception.", () -> Jnu.error(7, new Result()));
  }
}
