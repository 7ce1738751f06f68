#pragma once

#include "orvane/documents/plugin.h"

namespace orvane_api {

class Adapter;
class LinkNode;
class Object;
class Pointer;

/// All plug-ins, and the search for the one that fits. Any thread may search at any time: the registry's lock
/// is held only while the list is read, never while a plug-in runs.
class PluginRegistry {
 public:
  /// The instance that is attached to `holder`, a configuration or a document, for this type and name; else a
  /// new one of the most derived plug-in; null when there is none. For a resolver, the one that this thread
  /// uses already comes first. An empty name fits every parser and resolver. If `created` becomes true, the
  /// caller has to delete the instance; else he has to give an adapter back by `ReturnAdapter`.
  static void* FindInstance(int type, String const& name, Object* holder = nullptr, bool* created = nullptr);
  /// The same without asking the registered callback for a missing plug-in.
  static void* Lookup(int type, String const& name, Object* holder = nullptr, bool* created = nullptr);
  static void ReturnAdapter(Adapter& adapter);

  /// Appends the plug-ins of a type that have an instance function; for 0, those of all types.
  static void GetDescriptors(int type, Array<PluginDescriptor*>& plugins);
  static int CallCallback(int type, String const& name);
  /// Finds the format of files with an extension, whatever its case. Adapters registered last come first.
  static bool FindFormat(String const& extension, String& format);
  /// The name of a file that an adapter writes, with the first of its extensions, if it has any.
  static String AddExtension(PluginDescriptor const& adapter, String const& name);

  /// Asks every plug-in whether its calls may run at the same time. Throws what a plug-in throws.
  static void SetUpLocks();
  /// Makes one adapter of each plug-in and sends it INITALISE. `TerminateAdapters` sends it TERMINATE and
  /// deletes it. Returns false when one reports an error.
  static bool InitialiseAdapters(Configuration& configuration);
  static void TerminateAdapters();

  /// The last base of all plug-ins of a type.
  static PluginDescriptor* GetBaseDescriptor(PluginType type);

  /// Called by the nodes that register plug-ins: when a dynamic library is loaded while the registry is in
  /// use, and when one is unloaded.
  static void Add(LinkNode& node);
  static void Remove(void* descriptor);

 private:
  static PluginDescriptor* MakeDescriptor(int type = 0);
  static void Register(LinkNode& node);
  static void Fill();
};

/// Whether the extension of a pointer's file tells its format. Otherwise a reference must name the format.
bool TellsFormat(Pointer const& pointer);

}  // namespace orvane_api
