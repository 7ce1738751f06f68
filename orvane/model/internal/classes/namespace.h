#pragma once

#include <cstdint>
#include <string_view>

#include "orvane/core/allocator.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// What the prefix "xml" stands for in every document. Nothing declares it.
constexpr char16_t kXmlNamespace[] = u"http://www.w3.org/XML/1998/namespace";
/// The namespace of the attributes that XML Schema has for all elements, such as "xsi:type".
constexpr char16_t kInstanceNamespace[] = u"http://www.w3.org/2001/XMLSchema-instance";

/// An XML namespace. The static functions keep a table of the namespaces that registered classes belong to,
/// in the order of registration: the format's own is the first. A `Namespace` stays valid when it leaves the
/// table.
class Namespace : public Allocator {
 public:
  /// A namespace that only a document knows: it doesn't enter the table.
  Namespace(String const& uri, String const& prefix, Namespace* main = nullptr);

  String const& GetURI() const { return uri_; }
  String const& GetPrefix() const { return prefix_; }
  /// The namespace that this one is an older name of; null for most.
  Namespace* GetMain() const { return main_; }
  /// Whether written documents declare it.
  bool IsDeclared() const { return !main_; }
  std::uint32_t GetHash() const { return hash_; }

  /// Adds a use of a namespace. If the table has the URI already, the prefix there stays.
  static Namespace* Register(String const& uri, String const& prefix, Namespace* main = nullptr);
  /// Removes a use. With the last one, the namespace leaves the table.
  static void Release(Namespace* space);
  static Namespace* FindByURI(String const& uri);
  static Namespace* FindByPrefix(std::u16string_view prefix);
  static int GetCount();
  static Namespace* GetAt(int index);

 private:
  String uri_;
  String prefix_;
  Namespace* main_;
  int uses_ = 0;
  std::uint32_t hash_;
};

}  // namespace orvane_api
