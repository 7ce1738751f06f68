// Prints the parts of an assembly, changes how many screws it takes and saves it as a new document.
import java.text.DecimalFormat;
import orvane.sdk.orvane.Handle;
import orvane.sdk.orvane.ORVANESession;
import orvane.sdk.orvane.ObjectBase;
import orvane.sdk.orvane.Reference;

public class Vice {
  /** Returns the targets of references, and loads other documents for that if necessary. */
  private static ObjectBase[] follow(ObjectBase object, String field) {
    Reference[] references = object.resolveAttribute(field, null, null);
    ObjectBase[] targets = new ObjectBase[references.length];
    for (int i = 0; i < targets.length; ++i) {
      Handle[] handles = references[i].getHandles();
      if (handles.length > 0) targets[i] = handles[0].getObject();
    }
    return targets;
  }

  private static void printPart(ObjectBase part, double quantity, int depth) throws NoSuchFieldException {
    System.out.print("  ".repeat(depth));
    if (quantity != 1) System.out.print(new DecimalFormat("0.###").format(quantity) + " x ");
    System.out.println(part.getText("name"));

    for (ObjectBase instance : follow(part, "instanceRefs")) {
      if (instance == null) continue;
      boolean isOne = instance.getText("quantity").isEmpty();
      for (ObjectBase child : follow(instance, "partRef")) {
        if (child != null) printPart(child, isOne ? 1 : (Double) instance.getAttribute("quantity"), depth + 1);
      }
    }
  }

  public static void main(String[] arguments) throws NoSuchFieldException {
    if (arguments.length != 2) {
      System.err.println("Vice.java INPUT OUTPUT");
      System.exit(2);
    }
    ORVANESession.initialise(null, null);
    ObjectBase document = ObjectBase.load(arguments[0], null, null)[0].getObject();
    printPart(document.resolveId("vice"), 1, 0);
    document.resolveId("screws").setAttribute("quantity", 6.0);
    document.save(arguments[1], null);
    ORVANESession.terminate();
  }
}
