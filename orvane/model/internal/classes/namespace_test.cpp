/*
 * Checks the counting of uses and the namespaces that the class registry brings along. The table
 * is shared by all tests of the process, so the first test measures against the count it finds and
 * gives back each use it takes.
 */
#include "orvane/model/internal/classes/namespace.h"

#include <gtest/gtest.h>

#include "orvane/core/string_constant.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/model/internal/classes/class_registry.h"

namespace orvane_api {
namespace {

TEST(NamespaceTest, TheFirstRegistrationCounts) {
  int count = Namespace::GetCount();
  Namespace* first = Namespace::Register("urn:a", "a");
  // The table now counts two uses, so it takes two releases before the URI is gone.
  EXPECT_EQ(Namespace::Register("urn:a", "b"), first);
  EXPECT_EQ(first->GetPrefix(), "a");
  EXPECT_EQ(Namespace::GetCount(), count + 1);
  EXPECT_EQ(Namespace::GetAt(count), first);
  EXPECT_EQ(Namespace::GetAt(count + 1), nullptr);

  Namespace::Release(first);
  EXPECT_EQ(Namespace::FindByURI("urn:a"), first);
  Namespace::Release(first);
  EXPECT_EQ(Namespace::FindByURI("urn:a"), nullptr);
  EXPECT_EQ(first->GetURI(), "urn:a") << "still there for who holds it";
  // One release too many must change nothing, as the URI has left the table.
  Namespace::Release(first);

  // The released object has prefix "a" and so isn't taken again; this is a new one.
  Namespace* second = Namespace::Register("urn:a", "b");
  EXPECT_EQ(second->GetPrefix(), "b");
  Namespace::Release(second);
}

TEST(NamespaceTest, TheRegistryBringsTheFormatsOwn) {
  ClassRegistry::Get().RegisterAll();
  Namespace* format = Namespace::FindByPrefix(u"");
  ASSERT_NE(format, nullptr);
  EXPECT_EQ(format->GetURI(), kFormatNamespace);
  EXPECT_TRUE(format->IsDeclared());
  Namespace* former = Namespace::FindByPrefix(u"MP");
  ASSERT_NE(former, nullptr);
  EXPECT_EQ(former->GetMain(), format);
  // A namespace with a main one is an older name, which documents no longer declare.
  EXPECT_FALSE(former->IsDeclared());
  EXPECT_NE(Namespace::FindByPrefix(u"xsi"), nullptr);
}

}  // namespace
}  // namespace orvane_api
