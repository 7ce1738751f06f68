package orvane.sdk.orvane;

import java.lang.ref.Cleaner;
import java.util.concurrent.atomic.AtomicBoolean;

/**
 * After each run of the collector, makes the library release the collected peers. Finalisers could do that, but one
 * thread runs them all: in programs that read large documents, waiting finalisers would fill Java's memory.
 */
final class CollectorWatch {
  private static final Cleaner cleaner = Cleaner.create();
  private static final AtomicBoolean isOn = new AtomicBoolean();

  private CollectorWatch() {}

  /** Must be called for each new peer. The watch ends when none holds an object, so that this class can be unloaded. */
  static void start() {
    if (isOn.get() || isOn.getAndSet(true)) return;
    cleaner.register(new Object(), CollectorWatch::release);  // nothing refers to it: the next collection takes it
  }

  private static void release() {
    isOn.set(false);
    if (JNI_releaseCollectedPeers()) start();
  }

  private static native boolean JNI_releaseCollectedPeers();
}
