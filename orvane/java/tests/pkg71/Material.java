package orvane.sdk.tests.pkg71;

/** Stands for no object itself. */
public abstract class Material extends AttribOwner {}
