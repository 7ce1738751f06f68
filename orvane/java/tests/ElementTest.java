package orvane.sdk.tests;

import java.util.Arrays;
import orvane.sdk.orvane.Handle;
import orvane.sdk.orvane.ORVANEException;
import orvane.sdk.orvane.ObjectBase;

final class ElementTest {
  private ElementTest() {}

  static void run() {
    lists();
    selects();
    refuses();
    changes();
  }

  private static ObjectBase load() {
    return Sample
        .load("<ProductDef id='def'><Material id='a'/><Material id='b'/><UserData id='c'/></ProductDef>")
        .resolveId("def");
  }

  private static String list(ObjectBase owner, String className, String field) {
    StringBuilder ids = new StringBuilder();
    ObjectBase[] children = owner.getElements(className, field);
    Arrays.sort(children, (a, b) -> a.getId().compareTo(b.getId()));
    for (ObjectBase child : children) ids.append(child.getId());
    return ids.toString();
  }

  private static void lists() {
    ObjectBase owner = load();
    String[][] cases = {
        // class, field, ids
        {null, null, "abc"},
        {"Material", "", "ab"},
        {"UserData", null, "c"},
        {null, "Material", "ab"},
        {"UserData", "Material", "ab"},
        {"InstanceGraph", null, ""},
    };
    for (String[] each : cases) {
      String what = each[0] + ", " + each[1];
      Expect.equal(what, each[2], () -> list(owner, each[0], each[1]));
      int count = each[2].length();
      Expect.equal("number of " + what, count, () -> owner.getNumberOfElements(each[0], each[1]));
      ObjectBase[] children = owner.getElements(each[0], each[1]);
      for (int i = 0; i < count; ++i) {
        int index = i;
        Expect.equal(what + " " + i, children[i].getId(), () -> owner.getElement(each[0], each[1], index).getId());
      }
      for (int index : new int[] {-1, count, Integer.MAX_VALUE}) {
        Expect.raises(what + " " + index, IndexOutOfBoundsException.class, null,
            () -> owner.getElement(each[0], each[1], index));
      }
    }
    Expect.equal("the array's class", ObjectBase[].class, () -> owner.getElements(null, null).getClass());
  }

  private static void selects() {
    ObjectBase owner = load();
    Expect.equal("objects", "ab", () -> {
      StringBuilder ids = new StringBuilder();
      for (Handle selected : owner.select("Material").getHandles()) ids.append(selected.getObject().getId());
      return ids.toString();
    });
    Expect.equal("no text beside them", "", () -> owner.select("Material").getString());
    Expect.equal("a text", "b", () -> owner.select("string(Material[2]/@id)").getString());
    Expect.equal("nothing", 0, () -> owner.select("Nonsense").getHandles().length);
  }

  private static void refuses() {
    ObjectBase owner = load();
    Expect.raises("an unknown class", ORVANEException.class, "Cannot find the class: \"Nonsense\".",
        () -> owner.getElements("Nonsense", null));
    Expect.raises("an unknown field", ORVANEException.class,
        "\"Nonsense\" is not an allowed element field of: \"ProductDef\".", () -> owner.getElement(null, "Nonsense", 0));
    Expect.raises("a new child of neither", ORVANEException.class, "", () -> owner.addElement(null, null));
    Expect.raises("a new child that doesn't fit", ORVANEException.class,
        "Cannot add child of type: ProductInstance to parent of type: ProductDef.",
        () -> owner.addElement("ProductInstance", null));
    Expect.equal("the children", "abc", () -> list(owner, null, null));
  }

  private static void changes() {
    ObjectBase owner = load();
    ObjectBase added = owner.addElement("Material", null);
    added.setId("d");
    Expect.equal("one more", "abcd", () -> list(owner, null, null));
    owner.deleteElement(added);
    Expect.equal("the peer of what was deleted", 0L, added::getHandle);
    owner.deleteElements("UserData", "Material");
    Expect.equal("those of a class", "ab", () -> list(owner, null, null));
    owner.deleteElements(null, "Material");
    Expect.equal("those of a field", "", () -> list(owner, null, null));
  }
}
