package orvane.sdk.tests;

import orvane.sdk.orvane.ClassDescriptor;
import orvane.sdk.orvane.FieldInfo;
import orvane.sdk.orvane.ORVANEException;
import orvane.sdk.orvane.ObjectBase;
import orvane.sdk.orvane.eFieldType;

final class ClassTest {
  private static final int ATTRIBUTES = 2;
  private static final int ELEMENTS = 4;

  private ClassTest() {}

  static void run() throws ReflectiveOperationException {
    finds();
    describes();
    describesFields();
    tellsLengthsAndValues();
    makes();
  }

  private static void finds() {
    Expect.equal("by name", "Material", () -> ClassDescriptor.find("Material").getName());
    Expect.equal("an unknown name", null, () -> ClassDescriptor.find("Nonsense"));
    Expect.equal("a key of another class", null, () -> ClassDescriptor.find(1.0));
    Expect.equal("an unknown value", null, () -> ClassDescriptor.find(32000));
    Expect.raises("no key", IllegalArgumentException.class, null, () -> ClassDescriptor.find(null));
    Expect.equal("the last one", true, () -> ClassDescriptor.get(ClassDescriptor.number() - 1) != null);
    Expect.raises("an index behind it", IllegalArgumentException.class, null,
        () -> ClassDescriptor.get(ClassDescriptor.number()));
    Expect.succeeds("a reset without classes", () -> ClassDescriptor.reset(""));
  }

  private static void describes() throws ReflectiveOperationException {
    ClassDescriptor material = ClassDescriptor.find("Material");
    Expect.equal("output name", "Material", material::getOutputName);
    Expect.equal("namespace", "http://www.orvane.example/Schemas/ORVANESchema", material::getNamespace);
    Expect.equal("prefix", "", material::getNamespacePrefix);
    Expect.equal("qualified name", "http://www.orvane.example/Schemas/ORVANESchema:Material",
        material::getQualifiedName);
    Expect.equal("version", "6.0", material::getVersion);
    Expect.equal("abstract", false, material::getIsAbstract);
    Expect.equal("an abstract class", true, () -> ClassDescriptor.find("DocumentBase").getIsAbstract());
    Expect.equal("deprecated", false, material::getDeprecated);
    Expect.equal("base", "AttribOwner", () -> material.getBaseClass().getName());
    Expect.equal("the base of all", null, () -> ClassDescriptor.find("Object").getBaseClass());

    var constructor = ClassDescriptor.class.getDeclaredConstructor(int.class);
    constructor.setAccessible(true);
    ClassDescriptor unknown = constructor.newInstance(32000);
    Expect.Action[] calls = {unknown::getName, unknown::getIsAbstract, unknown::getBaseClass,
        () -> unknown.getFields(ATTRIBUTES, true), () -> unknown.isField("id", ATTRIBUTES), unknown::newInstance};
    for (Expect.Action call : calls) {
      Expect.raises("a class that isn't there", IllegalArgumentException.class, "Invalid type.", call);
    }
  }

  private static FieldInfo find(String className, String field, int groups) {
    for (FieldInfo each : ClassDescriptor.find(className).getFields(groups, true)) {
      if (each.getName().equals(field)) return each;
    }
    throw new AssertionError(className + " has no " + field);
  }

  private static void describesFields() {
    Object[][] cases = {
        // class, field, group, type, Java class, array, any length, reference, default
        {"ProductInstance", "quantity", ATTRIBUTES, "double", null, false, false, false, null},
        {"ProductInstance", "partRef", ATTRIBUTES, "single_uri", ObjectBase.class, false, false, true, null},
        {"Material", "diffuse", ATTRIBUTES, "double", null, true, false, false, null},
        {"ProductDef", "Material", ELEMENTS, "multiple_element", ObjectBase.class, false, false, false, null},
        {"BSplineCurve", "form", ATTRIBUTES, "enum", null, false, false, false, "unknown"},
        {"BSplineCurve", "Knots", ATTRIBUTES, "content_element", double[].class, true, true, false, null},
        {"BSplineCurve", "KnotMultiplicities", ATTRIBUTES, "content_element", int[].class, true, true, false, null},
    };
    for (Object[] each : cases) {
      String what = each[0] + "." + each[1];
      FieldInfo field = find((String) each[0], (String) each[1], (int) each[2]);
      Expect.equal(what + ", type", eFieldType.fromString((String) each[3]), field::getType);
      Expect.equal(what + ", class", each[4], field::getFieldClass);
      Expect.equal(what + ", array", each[5], field::isArray);
      Expect.equal(what + ", any length", each[6], field::isVariableLengthArray);
      Expect.equal(what + ", reference", each[7], field::isReference);
      Expect.equal(what + ", default", each[8], field::getDefaultValue);
      Expect.equal(what + ", has default", each[8] != null, field::hasDefaultValue);
      Expect.equal(what + ", attribute", each[2].equals(ATTRIBUTES), field::isAttribute);
      Expect.equal(what + ", element", each[2].equals(ELEMENTS), field::isElement);
      Expect.equal(what + ", content", false, field::isContent);
    }
  }

  private static void tellsLengthsAndValues() {
    Expect.equal("a fixed length", 3, () -> find("Material", "diffuse", ATTRIBUTES).getArrayLength());
    Expect.equal("any length", 0, () -> find("BSplineCurve", "Knots", ATTRIBUTES).getArrayLength());
    Expect.raises("no array", ORVANEException.class, "Not an array field.",
        () -> find("ProductInstance", "quantity", ATTRIBUTES).getArrayLength());
    Expect.equal("the first allowed value", "unset",
        () -> find("BSplineCurve", "form", ATTRIBUTES).getEnumerationValues()[0]);
    Expect.raises("no enumeration", ORVANEException.class, null,
        () -> find("ProductInstance", "quantity", ATTRIBUTES).getEnumerationValues());
    Expect.equal("required", true, () -> find("Material", "diffuse", ATTRIBUTES).isRequired());
    Expect.equal("not deprecated", false, () -> find("Material", "diffuse", ATTRIBUTES).isDeprecated());
  }

  private static void makes() {
    Expect.equal("a new object", "Material",
        () -> ClassDescriptor.find("Material").newInstance().getClassDescriptor().getName());
    Expect.raises("the base of all", ORVANEException.class, "Unable to create new instance.",
        () -> ClassDescriptor.find("Object").newInstance());
  }
}
