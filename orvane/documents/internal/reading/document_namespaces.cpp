/*
 * Keeps a stack of bindings for each prefix, the last of which counts. Declare pushes a binding
 * and logs it with the current depth, and LeaveElement uses that log to pop what its element
 * declared. Predeclared bindings are not logged, so they stay at the bottom of their stacks for
 * the whole document.
 */
#include "orvane/documents/internal/reading/document_namespaces.h"

#include "orvane/core/internal/codes.h"
#include "orvane/model/internal/classes/class_registry.h"

namespace orvane_api {

void DocumentNamespaces::Predeclare(String const& prefix, String const& uri) {
  Bindings& bindings = GetBindings(prefix.View());
  // The first call for a prefix wins, so whoever is to have priority must predeclare first.
  if (bindings.empty()) bindings.push_back(GetNamespace(uri, prefix, true));
}

void DocumentNamespaces::PredeclareRegistered() {
  Predeclare(u"xml", kXmlNamespace);
  ClassRegistry::Get().RegisterAll();
  for (int i = 0; Namespace* registered = Namespace::GetAt(i); ++i) {
    Predeclare(registered->GetPrefix(), registered->GetURI());
  }
}

void DocumentNamespaces::Declare(std::u16string_view prefix, std::u16string_view uri, Result& result) {
  String name(uri);
  Namespace* registered = Namespace::FindByURI(name);
  if (registered && registered->GetMain()) {
    result.AddError(kUnfitContent, ErrorSeverity::Message, "Legacy namespace found: " + name);
    name = registered->GetMain()->GetURI();
  }
  Bindings& bindings = GetBindings(prefix);
  bindings.push_back(GetNamespace(name, String(prefix), false));
  declared_.push_back({depth_, &bindings});
}

DocumentNamespace* DocumentNamespaces::Find(std::u16string_view prefix) {
  if (prefix.empty()) return GetDefault();
  auto found = prefixes_.find(prefix);
  return found == prefixes_.end() || found->second.empty() ? nullptr : found->second.back();
}

DocumentNamespaces::Bindings& DocumentNamespaces::GetBindings(std::u16string_view prefix) {
  // A new prefix gets an empty stack here. The map doesn't move its values when it grows, so the
  // pointers in `declared_` stay valid.
  return prefix.empty() ? default_ : prefixes_[std::u16string(prefix)];
}

DocumentNamespace* DocumentNamespaces::GetNamespace(String const& uri, String const& prefix,
                                                    bool isOfOptions) {
  auto found = namespaces_.find(uri.View());
  if (found == namespaces_.end()) {
    // There is one entry for each URI. Its prefix and `isOfOptions` come from the first call, and
    // a later declaration of the same URI changes neither.
    found = namespaces_.emplace(uri.View(), DocumentNamespace{Namespace(uri, prefix), isOfOptions}).first;
  }
  return &found->second;
}

void DocumentNamespaces::Undeclare() {
  // The log has the order of the pushes, so its last entry belongs to the binding on top of that
  // stack.
  declared_.back().bindings->pop_back();
  declared_.pop_back();
}

}  // namespace orvane_api
