package orvane.sdk.tests;

import orvane.sdk.orvane.ORVANEException;
import orvane.sdk.orvane.ORVANESession;
import orvane.sdk.orvane.ObjectBase;

final class SessionTest {
  private SessionTest() {}

  static void run() {
    refusesOptions();
    keepsPackages();
    caches();
    deletes();
    starts();
  }

  private static void refusesOptions() {
    Object[][] cases = {
        {"package/", "urn:a", IllegalArgumentException.class, "Default Package is not supported."},
        {"package/version", "", IllegalArgumentException.class, "Unsupported option value."},
        {"package/version", null, IllegalArgumentException.class, "Unsupported option value."},
        {"object_gc", "TRUE", IllegalArgumentException.class, "Invalid object_gc value."},
        {"uri_caching", "yes", IllegalArgumentException.class, "Invalid uri_caching value."},
        {"uri_caching", "off", ORVANEException.class, "Uri caching is not turned on."},
        {"Object_gc", "true", IllegalArgumentException.class, "Unsupported option name."},
        {null, null, IllegalArgumentException.class, "Unsupported option name."},
    };
    for (Object[] each : cases) {
      @SuppressWarnings("unchecked")
      Class<? extends Throwable> type = (Class<? extends Throwable>) each[2];
      Expect.raises("option " + each[0] + "=" + each[1], type, (String) each[3],
          () -> ORVANESession.setOption((String) each[0], (String) each[1]));
    }
    Expect.raises("an unknown option", IllegalArgumentException.class, "Unknown option.",
        () -> ORVANESession.getOption("object_gc"));
  }

  private static void keepsPackages() {
    Expect.equal("no package", "", () -> ORVANESession.getOption("package"));
    ORVANESession.setOption("package/x.pkg60", "urn:a");
    ORVANESession.setOption("package/x.pkg70", "urn:a");
    ORVANESession.setOption("package/x.plain", "urn:b");
    ORVANESession.setOption("package/x.pkg60", "urn:b");
    Expect.equal("as registered", "x.pkg60;x.pkg70;x.plain", () -> ORVANESession.getOption("package"));
    ORVANESession.setOption("package/version", "70");
    Expect.equal("by version", "x.pkg70;x.plain;x.pkg60", () -> ORVANESession.getOption("package"));
  }

  private static void caches() {
    Expect.equal("caching at first", "off", () -> ORVANESession.getOption("uri_caching"));
    ORVANESession.setOption("uri_caching", "on");
    Expect.equal("caching", "on", () -> ORVANESession.getOption("uri_caching"));
    Expect.raises("caching twice", ORVANEException.class, "Uri caching is already turned on.",
        () -> ORVANESession.setOption("uri_caching", "on"));
    ORVANESession.setOption("uri_caching", "off");
  }

  private static void deletes() {
    ObjectBase root = Sample.load("<Material id='iron' name='Iron'/>");
    ObjectBase child = root.resolveId("iron");
    Expect.raises("a child", ORVANEException.class, "Invalid attempt to delete a non root Object.",
        () -> ORVANESession.delete(child));
    Expect.equal("its name", "Iron", () -> child.getText("name"));
    ORVANESession.delete(root);
    Expect.equal("the root's handle", 0L, root::getHandle);
    Expect.equal("the child's handle", 0L, child::getHandle);
    Expect.raises("what is gone", IllegalArgumentException.class, "Invalid Object state.",
        () -> ORVANESession.delete(root));
  }

  private static void starts() {
    Expect.raises("null among the options", IllegalArgumentException.class, "Invalid argument.",
        () -> ORVANESession.initialise(null, new String[] {"multithreading=false", null}));
    Expect.raises("a library that isn't there", ORVANEException.class, "Initialise failed.",
        () -> ORVANESession.initialise(new String[] {"./there-is-none.so"}, null));
    Expect.succeeds("a second start", () -> {
      ORVANESession.terminate();
      ORVANESession.initialise(new String[0], new String[] {"multithreading=false"});
    });
  }
}
