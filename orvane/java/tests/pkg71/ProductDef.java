package orvane.sdk.tests.pkg71;

/** Has the name of a class of elements, and nothing else to do with the library. */
public class ProductDef {}
