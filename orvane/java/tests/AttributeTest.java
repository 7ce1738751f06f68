package orvane.sdk.tests;

import orvane.sdk.orvane.ClassDescriptor;
import orvane.sdk.orvane.Handle;
import orvane.sdk.orvane.ORVANEException;
import orvane.sdk.orvane.ObjectBase;
import orvane.sdk.orvane.Reference;

final class AttributeTest {
  private AttributeTest() {}

  static void run() {
    keepsValues();
    refusesValues();
    readsWhatIsUnset();
    refers();
    resolves();
  }

  private static ObjectBase make(String className) {
    return ClassDescriptor.find(className).newInstance();
  }

  private static void keepsValues() {
    Object[][] cases = {
        // class, field, value, its text
        {"ProductInstance", "quantity", 0.1, "0.1"},
        {"ProductInstance", "name", "Größe \uD83D\uDD29", "Größe \uD83D\uDD29"},
        {"BSplineCurve", "dimension", -7, "-7"},
        {"BSplineCurve", "isClosed", true, "true"},
        {"BSplineCurve", "form", "ellipticArc", "ellipticArc"},
        {"BSplineCurve", "Knots", new double[] {0.5, 1e300}, "0.5 1e+300"},
        {"BSplineCurve", "KnotMultiplicities", new int[] {1, -2}, "1 -2"},
        {"Material", "diffuse", new double[] {1, 2, 3}, "1 2 3"},
        {"Blend", "controlDirections", new boolean[] {true, false, true}, "true false true"},
    };
    for (Object[] each : cases) {
      if (ClassDescriptor.find(each[0]) == null) continue;
      String what = each[0] + "." + each[1];
      String field = (String) each[1];
      ObjectBase object = make((String) each[0]);
      Expect.succeeds("setting " + what, () -> object.setAttribute(field, each[2]));
      Expect.equal(what, each[2], () -> object.getAttribute(field));
      Expect.equal("text of " + what, each[3], () -> object.getText(field));
      Expect.equal("has " + what, true, () -> object.hasField(field, 14));
      ObjectBase other = make((String) each[0]);
      Expect.succeeds("setting the text of " + what, () -> other.setAttribute(field, each[3]));
      Expect.equal(what + " by its text", each[2], () -> other.getAttribute(field));
      Expect.succeeds("unsetting " + what, () -> other.setAttribute(field, null));
    }
  }

  private static void refusesValues() {
    Object[][] cases = {
        // class, field, value of another class, the right one
        {"ProductInstance", "quantity", 5, "Double"},
        {"ProductInstance", "quantity", new double[] {5}, "Double"},
        {"ProductInstance", "name", 5, "String"},
        {"ProductInstance", "partRef", 5, "Reference"},
        {"ProductRevisionView", "instanceRefs", new String[] {"a"}, "Reference[]"},
        {"BSplineCurve", "isClosed", 1, "Boolean"},
        {"BSplineCurve", "form", 1, "String"},
        {"BSplineCurve", "Knots", new int[] {1}, "double[]"},
        {"BSplineCurve", "KnotMultiplicities", 1, "int[]"},
        {"Material", "diffuse", 1.0, "double[]"},
    };
    for (Object[] each : cases) {
      ObjectBase object = make((String) each[0]);
      Expect.raises(each[0] + "." + each[1], IllegalArgumentException.class,
          "Invalid argument. The type of \"" + each[1] + "\" is " + each[3] + ".",
          () -> object.setAttribute((String) each[1], each[2]));
      Expect.equal(each[0] + "." + each[1] + " afterwards", false, () -> object.hasField((String) each[1], 0));
    }

    Expect.raises("a null among references", IllegalArgumentException.class, "Invalid argument.",
        () -> make("ProductRevisionView").setAttribute("instanceRefs", new Reference[] {null}));

    ObjectBase instance = make("ProductInstance");
    for (String name : new String[] {"UserData", "nonsense", ""}) {
      String message = "\"" + name + "\" is not a field.";
      Expect.raises("getting " + name, NoSuchFieldException.class, message, () -> instance.getAttribute(name));
      Expect.raises("setting " + name, NoSuchFieldException.class, message,
          () -> instance.setAttribute(name, "a"));
    }
    Expect.raises("a text that is no number of 32 bits", ORVANEException.class,
        "Unable to convert one of: \"99999999999\" to integer. Overflow?.\nUnable to set attribute: \"degree\".",
        () -> make("BSplineCurve").setAttribute("degree", "99999999999"));
  }

  private static void readsWhatIsUnset() {
    ObjectBase curve = make("BSplineCurve");
    Expect.raises("an int", ORVANEException.class, "Attribute: \"degree\" is not set.",
        () -> curve.getAttribute("degree"));
    Expect.equal("a default", 3, () -> curve.getAttribute("dimension"));
    Expect.equal("a double", 0.0, () -> make("ProductInstance").getAttribute("quantity"));
    Expect.equal("a text", "", () -> make("ProductInstance").getAttribute("name"));
    Expect.equal("an array", 0, () -> ((double[]) curve.getAttribute("Knots")).length);
    Expect.equal("a reference", "",
        () -> ((Reference) make("ProductInstance").getAttribute("partRef")).getString());
    Expect.equal("references", 0,
        () -> ((Reference[]) make("ProductRevisionView").getAttribute("instanceRefs")).length);
  }

  private static void refers() {
    ObjectBase document = Sample.load("<ProductDef id='def'><Material id='iron'/><Material id='steel'/>"
        + "<InstanceGraph><ProductRevisionView id='part'/></InstanceGraph></ProductDef>");
    ObjectBase part = document.resolveId("part");
    Handle iron = new Handle(document.resolveId("iron"));
    Expect.succeeds("a target", () -> part.setAttribute("materialRef", new Reference("", iron)));
    Expect.equal("it", iron.getObject().getHandle(),
        () -> ((Reference) part.getAttribute("materialRef")).getHandles()[0].getObject().getHandle());
    Expect.succeeds("a text", () -> part.setAttribute("materialRef", new Reference("#steel")));

    Reference steel = new Reference("", new Handle(document.resolveId("steel")));
    Expect.succeeds("one entry", () -> part.addAttributeValue("attributeRefs", steel, 2));
    Expect.raises("a flag", IllegalArgumentException.class, "flags",
        () -> part.addAttributeValue("attributeRefs", steel, 1));
    Expect.raises("a handle with an address", IllegalArgumentException.class, "Invalid argument.",
        () -> part.setAttribute("materialRef", new Reference("", new Handle(4096, "ORVANE"))));
    Expect.raises("a handle of what is gone", IllegalArgumentException.class, "Invalid argument.",
        () -> part.setAttribute("materialRef", new Reference("", new Handle(Sample.gone()))));
  }

  private static void resolves() {
    ObjectBase document = Sample.load("<ProductDef><InstanceGraph><ProductInstance id='i' partRef='#p'/>"
        + "<ProductInstance id='lost' partRef='nowhere.xml#p'/><ProductRevisionView id='p'/>"
        + "</InstanceGraph></ProductDef>");
    Expect.equal("the part", "p",
        () -> document.resolveId("i").resolveAttribute("partRef", null, null)[0].getHandles()[0].getObject().getId());
    Expect.raises("one without a document", ORVANEException.class, "Cannot open file: nowhere.xml",
        () -> document.resolveId("lost").resolveAttribute("partRef", null, null));
    Expect.raises("no field", ORVANEException.class, "\"nonsense\" is not an allowed attribute of: \"ProductInstance\".",
        () -> document.resolveId("i").resolveAttribute("nonsense", null, null));
  }
}
