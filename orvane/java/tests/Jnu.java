package orvane.sdk.tests;

import orvane.sdk.orvane.Handle;
import orvane.sdk.orvane.ObjectBase;
import orvane.sdk.orvane.Result;

/** Native code of a program, which works with the library's. */
final class Jnu {
  static {
    System.loadLibrary("jnu_test");
  }

  private Jnu() {}

  static native int count(ObjectBase peer);
  static native int countOfTree(ObjectBase peer);

  /** The text of a value or an array. */
  static native String text(Object value);
  /** The words of a text as an array like the given one. */
  static native Object words(String text, Object like);
  /** The same value after it was converted from Java and back; null if the library refuses it. */
  static native Object number(Object value, Class<?> as);
  static native Handle[] handles(Handle[] handles);
  static native Result result(Result result);
  /** An error of any severity, in a new result or added to one. */
  static native Result error(int severity, Result result);

  /** The results of the library's calls of Java methods; null when they fail. */
  static native String callText(Object object, String method);
  static native int hash(Object object);
  static native Object referent(java.lang.ref.Reference<?> reference);
  static native boolean setOption(String name, String value);
  static native boolean delete(ObjectBase root);

  /** A document or a plain element whose deletion is counted. */
  static native ObjectBase makeCounted(boolean isDocument);
  static native int gone();

  /** Deletes an object on a thread that isn't attached to Java. */
  static native void deleteElsewhere(long handle);
}
