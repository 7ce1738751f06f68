#include "orvane/documents/journal.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "orvane/core/allocator.h"
#include "orvane/core/exception.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/internal/writing.h"
#include "orvane/core/memory_stream.h"
#include "orvane/core/string_constant.h"
#include "orvane/documents/internal/journal_file.h"
#include "orvane/documents/internal/journaled_call.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/writing/text_stream.h"
#include "orvane/documents/library.h"
#include "orvane/documents/plugin.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/internal/classes/namespace.h"
#include "orvane/model/internal/objects/idle_stores.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

constexpr int kRefused = 2;
constexpr char kRootEnd[] = "</ORVANEDebug>";
constexpr char kCallEnd[] = "</Function>";

/// What a writer with these options makes of something.
template <class Write>
std::string MakeText(Configuration const* options, Write write) {
  MemoryStream memory;
  TextStream text(&memory, options, false);
  write(text);
  text.Flush();
  unsigned long length = 0;
  memory.GetLength(length);
  return std::string(static_cast<char const*>(memory.GetBuffer()), length);
}

std::unique_ptr<Configuration> WithoutProlog(Configuration const* given) {
  std::unique_ptr<Configuration> options = CopyOptions(given);
  options->Set("adapters/ORVANE/export/prolog", "false");
  return options;
}

/// An object as markup, empty when it can't be written.
std::string GetMarkup(Object* object) {
  String text;
  if (object) object->GetXML(text, WithoutProlog(nullptr).get());
  return ToUtf8(text.View());
}

// --- What the journal says of the process ---

void WriteProperties(TextStream& out, PluginDescriptor const& plugin) {
  Configuration properties;
  plugin.GetProperties(properties);
  for (int i = 0; i < properties.NumberOfConfigurations(); ++i) {
    Configuration const& property = *properties.GetConfiguration(i);
    out.StartElement("Property", false, false);
    out.WriteAttribute(property.GetName(), "name");
    out.WriteAttribute(property.GetValue(), "value", true);
    out.EndElement("Property");
  }
}

void WritePlugins(TextStream& out) {
  static constexpr char const* kTypes[] = {"Unknown", "Adapter", "Parser", "URIResolver", "Representation"};
  Array<PluginDescriptor*> plugins;
  PluginDescriptor::GetDescriptors(plugins);
  out.StartElement("Plugins", false, true);
  for (PluginDescriptor const* plugin : plugins) {
    std::size_t const type = plugin->GetType();
    char const* const element = kTypes[type < std::size(kTypes) ? type : 0];
    out.StartElement(element, false, false);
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
  out.StartElement("Header", false, false);
  out.WriteAttribute("id1", "id", true);
  out.StartElement("ovx", "Application", false, false);
  out.WriteAttribute("id2", "id");
  out.WriteAttribute("Orvane SDK", "name");
  String version;
  GetBuildInfo().GetVersionText(version);
  out.WriteAttribute(version, "version", true);
  out.EndElement("ovx", "Application");
  out.EndElement("Header");
}

void WriteSession(TextStream& out) {
  out.StartElement("Session", false, false);
  out.WriteAttribute(Multithreading() != 0, "multiThreading");
  out.WriteAttribute(IdleStores::IsOn(), "serialisation");
  out.WriteAttribute(Allocator::GetAllocator() != nullptr, "customAllocators", true);
  WritePlugins(out);
  out.Write(GetMarkup(ConfigurationRef::GetActiveConfiguration()).c_str());
  if (URIResolverRef::GetURIResolver()) {
    out.StartElement("URIResolver", false, true);
    out.EndElement("URIResolver");
  }
  out.EndElement("Session");
}

void WriteStart(TextStream& out) {
  out.StartElement("ORVANEDebug", true, false);
  out.WriteAttribute(ORVANE_SCHEMAS "ORVANEDebugSchema", "xmlns");
  out.WriteAttribute("6.0", "schemaVersion");
  out.WriteAttribute(ToUtf8(kFormatNamespace).c_str(), "xmlns:ovx");
  out.WriteAttribute("journal", "type");
  out.WriteAttribute("1.0", "version", true);
  WriteHeader(out);
  WriteSession(out);
}

void WriteResult(TextStream& out, Result const& result) {
  static constexpr char const* kSeverities[] = {"unknown", "message", "warning", "error",
                                                "severe",  "fatal",   "multiple"};
  out.StartElement("Returns", false, false);
  out.WriteAttribute(result.HasError() != 0, "hasError", true);
  for (int i = 0; i < result.NumberOfErrors(); ++i) {
    Error const& error = *result.GetError(i);
    std::size_t const severity = error.GetSeverity();
    out.StartElement("Error", false, false);
    out.WriteAttribute(error.GetCode(), "code");
    out.WriteAttribute(kSeverities[severity < std::size(kSeverities) ? severity : 0], "severity", true);
    out.WriteText(error.GetMessage());
    out.EndElement("Error");
  }
  out.EndElement("Returns");
}

std::mutex mutex;
std::shared_ptr<JournalSession> session;  // until it is stopped, even if its file takes no more
std::atomic<bool> hasSession = false;

std::shared_ptr<JournalSession> GetSession() {
  std::lock_guard lock(mutex);
  return session;
}

}  // namespace

struct JournalSession {
  JournalSession(std::string const& path, Configuration const* given)
      : options(WithoutProlog(given)), file(path) {}

  std::unique_ptr<Configuration> const options;
  JournalFile file;
};

Result StartDebugSession(String const& fileName, Configuration* configuration) {
  std::lock_guard lock(mutex);
  if (session) return Result(kRefused, "Session Debug has already been started.");
  if (fileName.IsEmpty()) return Result(kRefused, "Empty filename.");
  std::string const start = MakeText(configuration, WriteStart);
  auto started = std::make_shared<JournalSession>(ToUtf8(fileName.View()), configuration);
  if (!started->file.Start(start, kRootEnd)) return Result(kRefused, "Unable to open debug session file.");
  session = std::move(started);
  hasSession = true;
  return Result();
}

Result StopDebugSession() {
  std::lock_guard lock(mutex);
  if (!session) return Result(kRefused, "Session Debug has not been started.");
  hasSession = false;
  bool const isWhole = std::exchange(session, nullptr)->file.Stop();
  return isWhole ? Result() : Result(kWriteFailure, kWriteMessage);
}

// --- Calls ---

bool JournaledCall::IsNeeded() {
  return hasSession.load(std::memory_order_relaxed) && !JournalPause::Exists();
}

template <class Step>
void JournaledCall::Try(Step step) {
  if (!session_) return;
  try {
    step();
  } catch (std::bad_alloc const&) {
    Finish();
  } catch (Exception const&) {
    Finish();
  }
}

JournaledCall::JournaledCall(char const* name, Object* context) : session_(GetSession()) {
  Try([&] {
    text_ = MakeText(session_->options.get(), [&](TextStream& out) {
      out.StartElement("Function", false, false);
      out.WriteAttribute(name, "name");
      if (!context->GetId().IsEmpty()) out.WriteAttribute(context->GetId(), "contextId");
      ClassDescriptor* const contextClass = context->GetClassDescriptor();
      if (contextClass) out.WriteAttribute(contextClass->GetQualifiedName(), "context");
      out.CloseStartTag();
    });
  });
}

JournaledCall::~JournaledCall() { Finish(); }

void JournaledCall::AddParameter(char const* name, String const& value) {
  Try([&] {
    text_ += MakeText(session_->options.get(), [&](TextStream& out) {
      out.StartElement("Param", false, false);
      out.WriteAttribute(name, "name");
      out.WriteAttribute(value, "value", true);
      out.EndElement("Param");
    });
  });
}

void JournaledCall::AddParameter(char const* name, Object* value) {
  Try([&] {
    text_ += MakeText(session_->options.get(), [&](TextStream& out) {
      out.StartElement("Param", false, false);
      out.WriteAttribute(name, "name", true);
      out.Write(GetMarkup(value).c_str());
      out.EndElement("Param");
    });
  });
}

void JournaledCall::Begin() {
  Try([&] { piece_ = session_->file.Add(text_ + kCallEnd); });
}

void JournaledCall::End(Result const& result) {
  Try([&] {
    text_ += MakeText(session_->options.get(), [&](TextStream& out) { WriteResult(out, result); });
  });
  Finish();
}

void JournaledCall::Finish() {
  try {
    if (piece_) session_->file.Finish(*piece_, text_ + kCallEnd);
  } catch (std::bad_alloc const&) {
    // It stays as it began.
  }
  piece_.reset();
  session_.reset();
}

}  // namespace orvane_api
