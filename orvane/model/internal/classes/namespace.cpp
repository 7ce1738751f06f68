/*
 * Keeps one table of namespaces for the whole process, with uses counted per URI. `Register` finds
 * a namespace, brings back a released one or makes a new one; `Release` moves it to the released
 * list with its last use. Nothing is ever deleted, so pointers that were handed out stay valid.
 * Each static function locks the table for its own duration only, so a count or index may be
 * outdated by the next call.
 */
#include "orvane/model/internal/classes/namespace.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "orvane/core/containers.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/text_hash.h"

namespace orvane_api {
namespace {

using Namespaces = VectorOf<Namespace*>;

struct Table {
  std::mutex mutex;
  // Holds at most one namespace for a URI, each with at least one use.
  Namespaces registered;
  Namespaces released;  // kept for callers that still use them, and for the next registration
};

Table& GetTable() {
  static auto* const table = new Table;  // outlives every other global: their destructors may still use it
  return *table;
}

// Callers must hold the table's mutex. The text is still compared after the hash, since different
// URIs may have the same one.
Namespace* FindIn(Namespaces const& namespaces, std::u16string_view uri) {
  std::uint32_t const hash = HashText(uri);  // compared first: most URIs begin alike
  auto found = std::find_if(namespaces.begin(), namespaces.end(), [&](Namespace* space) {
    return space->GetHash() == hash && space->GetURI().View() == uri;
  });
  return found == namespaces.end() ? nullptr : *found;
}

}  // namespace

Namespace::Namespace(String const& uri, String const& prefix, Namespace* main)
    : uri_(uri), prefix_(prefix), main_(main), hash_(HashText(uri.View())) {}

Namespace* Namespace::Register(String const& uri, String const& prefix, Namespace* main) {
  Table& table = GetTable();
  std::lock_guard lock(table.mutex);
  Namespace* space = FindIn(table.registered, uri.View());
  if (!space) {
    // Prefix and main must agree too, because former holders still read them: "urn:a" released
    // with prefix "a" can't serve a registration with "b", which gets a new object.
    auto isSame = [&](Namespace* old) {
      return old->uri_ == uri && old->prefix_ == prefix && old->main_ == main;
    };
    auto released = std::find_if(table.released.begin(), table.released.end(), isSame);
    if (released != table.released.end()) {
      // Its count fell to zero when it was released, so the increment below starts it at one
      // again.
      space = *released;
      table.released.erase(released);
    } else {
      space = New<Namespace>(uri, prefix, main);
    }
    table.registered.push_back(space);
  }
  ++space->uses_;
  return space;
}

void Namespace::Release(Namespace* space) {
  Table& table = GetTable();
  std::lock_guard lock(table.mutex);
  Namespace* registered = space ? FindIn(table.registered, space->uri_.View()) : nullptr;
  // The count is looked up by URI and only touched while that URI is registered. Null, or a
  // release after the last use, changes nothing.
  if (!registered || --registered->uses_ > 0) return;
  // Namespaces behind this one move down by one index; if it is registered again, it goes to the
  // end.
  std::erase(table.registered, registered);
  table.released.push_back(registered);
}

Namespace* Namespace::FindByURI(String const& uri) {
  Table& table = GetTable();
  std::lock_guard lock(table.mutex);
  return FindIn(table.registered, uri.View());
}

// Only URIs are unique in the table. If several namespaces have the prefix, the one registered
// first is found.
Namespace* Namespace::FindByPrefix(std::u16string_view prefix) {
  Table& table = GetTable();
  std::lock_guard lock(table.mutex);
  for (Namespace* space : table.registered) {
    if (space->prefix_.View() == prefix) return space;
  }
  return nullptr;
}

int Namespace::GetCount() {
  Table& table = GetTable();
  std::lock_guard lock(table.mutex);
  return static_cast<int>(table.registered.size());
}

Namespace* Namespace::GetAt(int index) {
  Table& table = GetTable();
  std::lock_guard lock(table.mutex);
  // Checked under the same lock as the access, so an index from an outdated count gives null.
  bool isInside = index >= 0 && index < static_cast<int>(table.registered.size());
  return isInside ? table.registered[index] : nullptr;
}

}  // namespace orvane_api
