package orvane.sdk.orvane;

import java.lang.ref.Cleaner;
import java.util.concurrent.atomic.AtomicBoolean;

/**
 * Has the library release the peers that the collector has taken, each time that it has run. Finalisers would do that
 * for each peer, but one thread runs them all: those of programs that read large documents would fill Java's memory.
 */
final class CollectorWatch {
  private static final Cleaner cleaner = Cleaner.create();
  private static final AtomicBoolean isOn = new AtomicBoolean();

  private CollectorWatch() {}

  /** For each new peer. The watch ends when none holds an object, or it would keep this class from being unloaded. */
  static void start() {
    if (isOn.get() || isOn.getAndSet(true)) return;
    cleaner.register(new Object(), CollectorWatch::release);  // nobody has it: the next collection takes it
  }

  private static void release() {
    isOn.set(false);
    if (JNI_releaseCollectedPeers()) start();
  }

  private static native boolean JNI_releaseCollectedPeers();
}
