/*
 * Links adapters into a chain, from the folder of a locator up through its file and formats. Build
 * finds or creates the adapters, Add links each to the one below, and Release takes the chain
 * apart from the top, deleting its own adapters and handing borrowed ones back to the registry. A
 * chain may stand on an adapter it doesn't own, whose upward link changes while the chain exists.
 */
#include "orvane/documents/internal/plugins/adapter_ref.h"

#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/pointer.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/adapter_record.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"

namespace orvane_api {
namespace {

/// The folder of the pointer's file, as a path or as a URL with the port.
String GetFolder(Pointer const& pointer) {
  String const& folder = pointer.GetNetPath();
  String const host = "//" + pointer.GetHost();
  if (pointer.GetHost().IsEmpty() || pointer.GetPort() == 80) return folder;
  // With host "h" and port 8080, "//h/a" becomes "//h:8080/a".
  int end = folder.Find(host) + host.GetLength();
  return folder.Substring(0, end) + String::Format(":%d", pointer.GetPort()) + folder.Substring(end);
}

struct Location {
  String folder;
  String file;
};

/// The file includes the query: without it, a URL means another document. In a path, "?" is an ordinary
/// character, even in a folder's name.
Location GetLocation(Pointer const& pointer) {
  Location location{GetFolder(pointer), pointer.GetFileName()};
  if (pointer.GetQuery().IsEmpty()) return location;
  location.file += "?" + pointer.GetQuery();
  // For a path with folder "docs", file "a" and query "b/c.xml", the joined "a?b/c.xml" is split
  // into folder "docs/a?b" and file "c.xml". On the web it stays whole.
  int const slash = IsOnWeb(pointer) ? -1 : location.file.FindLast("/");
  if (slash < 0) return location;
  if (!location.folder.IsEmpty() && !location.folder.EndsWith("/")) location.folder += "/";
  location.folder += location.file.Substring(0, slash);
  location.file = location.file.Substring(slash + 1);
  return location;
}

}  // namespace

// Remembers the link that Release restores, so chains on one adapter have to end in the reverse
// order of their making.
AdapterRef::AdapterRef(Adapter* below) : below_(below), formerlyAbove_(below ? below->GetNext() : nullptr) {}

AdapterRef::AdapterRef(Pointer const& pointer, Adapter* below, Configuration* configuration)
    : AdapterRef(below) {
  Build(pointer, configuration);
  if (!IsValid() && pointer.GetAdapterCount() == 0) {
    result_.AddError(kUnresolvedReference, ErrorSeverity::Warning,
                     String("Unable to find adapter for: ") + pointer.GetString());
  }
}

AdapterRef::AdapterRef(String const& format, Adapter* below) : AdapterRef(below) {
  chain_.reserve(1);
  if (auto* adapter = static_cast<Adapter*>(PluginRegistry::Lookup(kAdapterPlugin, format))) {
    Add(adapter, String(), true);
  } else {
    result_.AddError(kUnresolvedReference, ErrorSeverity::Warning,
                     String("Missing (") + format + ") Adapter.");
  }
}

AdapterRef::~AdapterRef() { Release(); }

void AdapterRef::Build(Pointer const& pointer, Configuration* configuration) {
  auto const [folder, file] = GetLocation(pointer);
  // A file with no adapter below needs a folder adapter to stand on, even when the folder is
  // empty.
  bool const needsFolder = !folder.IsEmpty() || (!below_ && !file.IsEmpty());
  // With room for all steps, push_back in Add needs no memory, so an adapter can't be lost before
  // the chain holds it.
  chain_.reserve(needsFolder + pointer.GetAdapterCount());
  if (needsFolder) Add(New<Adapter>(), folder, true);

  for (int i = 0; i < pointer.GetAdapterCount(); ++i) {
    String const& format = pointer.GetAdapterType(i);
    String const& context = i == 0 ? file : pointer.GetControlString(i - 1);
    if (context.IsEmpty()) {
      // The adapter below already has this format and no other context is asked for, so it serves
      // as it is.
      if (GetTop() && !format.IsEmpty() && GetTop()->GetFormat() == format) continue;
      if (format == kPackageFormat) {  // a package needs the name of a member
        result_ = Result(kUnresolvedReference, String("Invalid reference: ") + pointer.GetString());
        return;
      }
    }
    bool isOwn;
    auto* adapter =
        static_cast<Adapter*>(PluginRegistry::FindInstance(kAdapterPlugin, format, configuration, &isOwn));
    if (!adapter) {
      result_.AddError(kUnresolvedReference, ErrorSeverity::Warning,
                       String("Missing Adapter (") + format + "), resolving: " + pointer.GetString());
      // Drops the lower adapters too, so that IsValid is false for a half-built chain.
      Release();
      return;
    }
    Add(adapter, context, isOwn);
  }
}

void AdapterRef::Add(Adapter* adapter, String const& context, bool isOwn) {
  Adapter* top = GetTop();
  chain_.push_back({adapter, isOwn});  // first, so that the chain releases the adapter if the rest throws
  // Release disposes of each adapter by itself; one that also deleted its predecessor would make
  // that happen twice.
  AdapterRecord::Of(*adapter).ownsPrevious = false;
  adapter->SetPrevious(top);
  if (top) top->SetNext(adapter);
  adapter->SetContext(context);
}

// After a failed Build this runs again in the destructor, and then finds the chain empty.
void AdapterRef::Release() {
  for (; !chain_.empty(); chain_.pop_back()) {
    auto [adapter, isOwn] = chain_.back();
    if (isOwn) {
      delete adapter;
      continue;
    }
    Result ignored;
    PluginProcessData data(ORVANE_OP_ADAPTER_RESET);
    data.Set(kResultKey, &ignored);
    Send(*adapter, data);
    adapter->SetContext(String());
    // Unlinked before it is returned, since Borrow refuses an adapter that still has a neighbour.
    adapter->SetPrevious(nullptr);
    adapter->SetNext(nullptr);
    PluginRegistry::ReturnAdapter(*adapter);
  }
  if (below_) below_->SetNext(formerlyAbove_);
}

}  // namespace orvane_api
