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
  /// The instance that the holder, a configuration or a document, carries for this type and name; else a new
  /// one of the most derived plug-in; null when there is none. An empty name admits every parser and
  /// resolver. `created` tells whether the caller has to delete the instance; an adapter that he hasn't goes
  /// back through `ReturnAdapter`.
  static void* FindInstance(int type, String const& name, Object* holder = nullptr, bool* created = nullptr);
  /// The same without asking the registered callback for a missing plug-in.
  static void* Lookup(int type, String const& name, Object* holder = nullptr, bool* created = nullptr);
  static void ReturnAdapter(Adapter& adapter);

  /// Appends the plug-ins of a type, or all when it is 0, that can be made.
  static void GetDescriptors(int type, Array<PluginDescriptor*>& plugins);
  static int CallCallback(int type, String const& name);
  /// Finds the adapter that reads files with an extension, whatever its case. Those registered last go first.
  static bool FindFormat(String const& extension, String& format);
  /// The name of a file that an adapter writes, with the first of its extensions, if it has any.
  static String AddExtension(PluginDescriptor const& adapter, String const& name);

  /// Asks every plug-in whether its calls may run at the same time. What a plug-in throws goes to the caller.
  static void SetUpLocks();
  /// Sends INITALISE to one adapter of each plug-in. They stay until they are sent TERMINATE. Answers false
  /// when one reports an error.
  static bool InitialiseAdapters(Configuration& configuration);
  static void TerminateAdapters();

  /// What all plug-ins of a type have as their last base.
  static PluginDescriptor* GetBaseDescriptor(PluginType type);

  /// For the nodes that announce plug-ins: of a library that comes while the registry is in use, and of one
  /// that goes.
  static void Add(LinkNode& node);
  static void Remove(void* descriptor);

 private:
  static PluginDescriptor* MakeDescriptor(int type = 0);
  static void Register(LinkNode& node);
  static void Fill();
};

/// Whether the extension of a pointer is one of its format. A reference must name any other one.
bool TellsFormat(Pointer const& pointer);

}  // namespace orvane_api
