package orvane.sdk.tests;

import java.lang.reflect.InvocationTargetException;
import java.net.URL;
import java.net.URLClassLoader;
import java.nio.file.Path;

/** Loads the library with one class loader after the other, as servers do for each version of a program. */
public final class ReloadTest {
  private ReloadTest() {}

  /** A program that keeps its objects, as in static fields, until its classes are unloaded. */
  private static final class Program extends URLClassLoader {
    Object kept;

    Program(URL jar) {
      super(new URL[] {jar}, null);
    }
  }

  private static void useLibrary(URL jar) throws Exception {
    try (Program loader = new Program(jar)) {
      Class<?> session = loader.loadClass("orvane.sdk.orvane.ORVANESession");
      session.getMethod("initialise", String[].class, String[].class).invoke(null, null, null);
      Object options = loader.loadClass("orvane.sdk.orvane.LoadOptions").getConstructor().newInstance();
      Object node = options.getClass().getMethod("setConfiguration", String.class, String.class).invoke(options, "a", "1");
      Expect.equal("a value", "1", () -> node.getClass().getMethod("getText", String.class).invoke(node, "value"));
      session.getMethod("delete", loader.loadClass("orvane.sdk.orvane.ObjectBase")).invoke(null, options);
      loader.kept = options;
    }
  }

  /** The virtual machine refuses to load the library until it has unloaded the classes of the loader before. */
  private static void useLibraryOnceFree(URL jar) throws Exception {
    for (int attempt = 0;; ++attempt) {
      try {
        useLibrary(jar);
        return;
      } catch (InvocationTargetException | LinkageError inUse) {
        if (attempt == 100) throw inUse;
        System.gc();
      }
    }
  }

  public static void main(String[] arguments) throws Exception {
    URL jar = Path.of(arguments[0]).toUri().toURL();
    for (int round = 0; round < 3; ++round) useLibraryOnceFree(jar);
    Expect.report();
    System.exit(Expect.failures == 0 ? 0 : 1);
  }
}
