/*
 * Starts and stops the one journal of the process, which `currentJournal` holds under its mutex. A
 * start first composes the description of the process as one text: `WriteStart` opens the root and
 * passes the same stream down to the header, the session and its plug-ins. That text and the
 * root's end tag then go to the file of a new `JournalSession`, which becomes current only if the
 * file takes them. A stop detaches the session and reports whether its file is whole.
 */
#include "orvane/documents/journal.h"

#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "orvane/core/allocator.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/internal/writing.h"
#include "orvane/core/string_constant.h"
#include "orvane/documents/internal/journal_session.h"
#include "orvane/documents/library.h"
#include "orvane/documents/plugin.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/idle/idle_stores.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

// Must name the element that `WriteStart` opens, since no `EndElement` there closes it.
constexpr char kRootEnd[] = "</ORVANEDebug>";

// --- The description of the process ---

void WriteProperties(TextStream& out, PluginDescriptor const& plugin) {
  Configuration properties;
  plugin.GetProperties(properties);
  for (int i = 0; i < properties.NumberOfConfigurations(); ++i) {
    Configuration const& property = *properties.GetConfiguration(i);
    out.StartElement("Property");
    out.WriteAttribute(property.GetName(), "name");
    // The last argument ends the start tag; elements without such an attribute need
    // `CloseStartTag`.
    out.WriteAttribute(property.GetValue(), "value", true);
    out.EndElement("Property");
  }
}

void WritePlugins(TextStream& out) {
  static constexpr char const* kTypes[] = {"Unknown", "Adapter", "Parser", "URIResolver", "Representation"};
  Array<PluginDescriptor*> plugins;
  PluginDescriptor::GetDescriptors(plugins);
  out.StartElement("Plugins");
  out.CloseStartTag();
  for (PluginDescriptor const* plugin : plugins) {
    std::size_t const type = plugin->GetType();
    // A type outside the table, such as 7, takes index 0, "Unknown". A negative one becomes a huge
    // `size_t` and ends there too.
    char const* const element = kTypes[type < std::size(kTypes) ? type : 0];
    out.StartElement(element);
    if (!plugin->GetName().IsEmpty()) out.WriteAttribute(plugin->GetName(), "name");
    PluginDescriptor const* const base = plugin->GetBase();
    if (base && !base->GetName().IsEmpty()) out.WriteAttribute(base->GetName(), "parent");
    out.CloseStartTag();
    WriteProperties(out, *plugin);
    out.EndElement(element);
  }
  out.EndElement("Plugins");
}

void WriteHeader(TextStream& out) {
  out.StartElement("Header");
  out.WriteAttribute("id1", "id", true);
  out.StartElement("ovx", "Application");
  out.WriteAttribute("id2", "id");
  out.WriteAttribute("Orvane SDK", "name");
  String version;
  GetBuildInfo().GetVersionText(version);
  out.WriteAttribute(version, "version", true);
  out.EndElement("ovx", "Application");
  out.EndElement("Header");
}

void WriteSession(TextStream& out) {
  out.StartElement("Session");
  out.WriteAttribute(Multithreading() != 0, "multiThreading");
  out.WriteAttribute(IdleStores::IsOn(), "serialisation");
  out.WriteAttribute(Allocator::GetAllocator() != nullptr, "customAllocators", true);
  WritePlugins(out);
  out.Write(GetJournalMarkup(ConfigurationRef::GetActiveConfiguration()).c_str());
  // The empty element only tells that a resolver is set.
  if (URIResolverRef::GetURIResolver()) {
    out.StartElement("URIResolver");
    out.CloseStartTag();
    out.EndElement("URIResolver");
  }
  out.EndElement("Session");
}

void WriteStart(TextStream& out) {
  out.StartRoot("ORVANEDebug");
  out.WriteAttribute(ORVANE_SCHEMAS "ORVANEDebugSchema", "xmlns");
  out.WriteAttribute("6.0", "schemaVersion");
  out.WriteAttribute(ToUtf8(kFormatNamespace).c_str(), "xmlns:ovx");
  out.WriteAttribute("journal", "type");
  out.WriteAttribute("1.0", "version", true);
  WriteHeader(out);
  WriteSession(out);
}

}  // namespace

Result StartDebugSession(String const& fileName, Configuration* configuration) {
  // Held to the end, so that two threads can't both find the place free and start a journal.
  std::lock_guard lock(currentJournal.mutex);
  if (currentJournal.session) return Result(kFailure, "Session Debug has already been started.");
  if (fileName.IsEmpty()) return Result(kFailure, "Empty filename.");
  // Composed before the session gets the file name: if this throws, `currentJournal` is as it was.
  std::string const start = MakeJournalText(configuration, WriteStart);
  auto started = std::make_shared<JournalSession>(ToUtf8(fileName.View()), configuration);
  if (!started->file.Start(start, kRootEnd)) return Result(kFailure, "Unable to open debug session file.");
  currentJournal.session = std::move(started);
  // Set after the session and cleared before it is taken away, so it is true only while there is
  // one.
  currentJournal.exists = true;
  return Result();
}

Result StopDebugSession() {
  std::lock_guard lock(currentJournal.mutex);
  if (!currentJournal.session) return Result(kFailure, "Session Debug has not been started.");
  currentJournal.exists = false;
  // The place is emptied whatever `Stop` returns, so a new journal can start even after a failed
  // write. The temporary pointer keeps the session alive during the call.
  bool const isWhole = std::exchange(currentJournal.session, nullptr)->file.Stop();
  return isWhole ? Result() : Result(kWriteFailure, kWriteMessage);
}

}  // namespace orvane_api
