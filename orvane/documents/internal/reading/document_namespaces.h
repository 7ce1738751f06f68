#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "orvane/core/internal/text_hash.h"
#include "orvane/core/result.h"
#include "orvane/model/internal/classes/namespace.h"

namespace orvane_api {

/// A namespace that a document names.
struct DocumentNamespace {
  Namespace space;
  bool isOfOptions;

  /// Whether there are classes in it, or the options name it.
  bool IsKnown() const { return isOfOptions || Namespace::FindByURI(space.GetURI()); }
};

/// The namespaces that prefixes stand for at the current position in a document. The declarations of an
/// element hold until it ends.
class DocumentNamespaces {
 public:
  /// Declares a prefix for the whole document, unless it is declared already.
  void Predeclare(String const& prefix, String const& uri);
  /// Does so for the namespaces of all registered classes.
  void PredeclareRegistered();

  void EnterElement() { ++depth_; }
  void LeaveElement() {
    while (!declared_.empty() && declared_.back().depth == depth_) Undeclare();
    --depth_;
  }
  bool IsWithinElement() const { return depth_ > 0; }
  /// Declares a namespace for the element that was entered last. The old URI of a renamed namespace is
  /// replaced by its present one, with a message.
  void Declare(std::u16string_view prefix, std::u16string_view uri, Result& result);

  /// Null for an undeclared prefix. The result stays valid as long as this instance.
  DocumentNamespace* Find(std::u16string_view prefix);
  /// Calls `visit` with each prefix and its present namespace. The default namespace has an empty prefix.
  template <class Visit>
  void ForEach(Visit visit) const {
    if (DocumentNamespace const* meant = GetDefault()) visit(std::u16string(), *meant);
    for (auto const& [prefix, bindings] : prefixes_) {
      if (!bindings.empty()) visit(prefix, *bindings.back());
    }
  }
  /// The namespace of elements without a prefix.
  DocumentNamespace* GetDefault() const { return default_.empty() ? nullptr : default_.back(); }

 private:
  struct Hash {
    using is_transparent = void;  // looks a text up without a copy of it
    std::size_t operator()(std::u16string_view text) const { return HashText(text); }
  };
  template <class Value>
  using ByText = std::unordered_map<std::u16string, Value, Hash, std::equal_to<>>;
  using Bindings = std::vector<DocumentNamespace*>;  // of one prefix, the innermost last
  struct Declaration {
    int depth;
    Bindings* bindings;
  };

  Bindings& GetBindings(std::u16string_view prefix);
  DocumentNamespace* GetNamespace(String const& uri, String const& prefix, bool isOfOptions);
  void Undeclare();

  ByText<DocumentNamespace> namespaces_;  // by URI
  ByText<Bindings> prefixes_;
  Bindings default_;
  std::vector<Declaration> declared_;
  int depth_ = 0;
};

}  // namespace orvane_api
