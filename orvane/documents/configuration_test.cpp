/*
 * Checks how a Configuration tree stores, finds and deletes its nodes, and how a ConfigurationRef
 * makes one tree the active one. Code that is given no options falls back on the active tree. The
 * tests of ConfigurationRef depend on scope: a ref serves until its block ends, and then the one
 * around it serves again.
 */
#include "orvane/documents/configuration.h"

#include <gtest/gtest.h>

#include "orvane/core/exception.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/documents/internal/options.h"
#include "orvane/model/internal/services.h"

namespace orvane_api {
namespace {

TEST(Configuration, FindsValuesByPath) {
  Configuration configuration;
  Configuration* leaf = configuration.Set("a/b/c", "1");
  ASSERT_NE(leaf, nullptr);
  EXPECT_EQ(leaf->GetName(), "c");
  EXPECT_EQ(configuration.Set("", "1"), nullptr);

  // "a//b/c/" finds the same node as "a/b/c", so empty steps in a path are skipped. Names are
  // compared with their case, and an empty path finds nothing.
  struct {
    char const* path;
    bool exists;
    char const* value;
  } const cases[] = {{"a/b/c", true, "1"},      {"a//b/c/", true, "1"},      {"a/b", true, ""},
                     {"a/x", false, "default"}, {"A/b/c", false, "default"}, {"", false, "default"}};
  for (auto const& [path, exists, expected] : cases) {
    // Set anew for each case to show whether `Get` writes to it. A miss leaves "default" alone,
    // while "a/b", a node made on the way to "c", replaces it by an empty text.
    String value = "default";
    EXPECT_EQ(configuration.Get(path, value) != nullptr, exists) << path;
    EXPECT_EQ(value, expected) << path;
  }
}

TEST(Configuration, MeansTheFirstOfSeveralNodesOfOneName) {
  Configuration configuration;
  configuration.AddConfiguration()->SetName("a");
  Configuration* second = configuration.AddConfiguration();
  second->SetName("a");
  second->Set("b", "1");
  String value;
  // The search doesn't go back: the first "a" has no "b", so the path fails although the second
  // "a" has one.
  EXPECT_EQ(configuration.Get("a/b", value), nullptr);
  EXPECT_EQ(configuration.Set("a", "2"), configuration.GetConfiguration(0));
}

TEST(Configuration, KeepsPointersBesideItsValues) {
  Configuration configuration;
  int target;
  // The pointer is kept in the same node as the text, and one `Get` hands out both.
  configuration.Set("uri_resolver/instance", "text", &target);
  String value;
  void* pointer = nullptr;
  configuration.Get("uri_resolver/instance", value, pointer);
  EXPECT_EQ(value, "text");
  EXPECT_EQ(pointer, &target);
}

TEST(Configuration, HasChildren) {
  Configuration configuration;
  // The constructor enters the child in its parent, so it takes index 0 and `other` gets index 1.
  auto* child = new Configuration(&configuration);
  auto* other = new Configuration;
  EXPECT_TRUE(configuration.AddConfiguration(other).Ok());
  // Null is refused with code 2 and leaves no gap: the size below is still 2.
  EXPECT_EQ(configuration.AddConfiguration(nullptr).GetCode(), 2);
  Array<Configuration*> children;
  configuration.GetConfigurations(children);
  ASSERT_EQ(children.GetSize(), 2);
  EXPECT_EQ(children[0], child);
  EXPECT_EQ(configuration.GetConfiguration(1), other);
  EXPECT_EQ(configuration.GetConfiguration(2), nullptr);
  EXPECT_EQ(configuration.GetConfiguration(-1), nullptr);

  // The later children move up, so `other` goes from index 1 to 0. Index 1 is then out of range,
  // for which `DeleteConfiguration` throws, whereas `GetConfiguration` answers null.
  configuration.DeleteConfiguration(0);
  EXPECT_EQ(configuration.GetConfiguration(0), other);
  try {
    configuration.DeleteConfiguration(1);
    ADD_FAILURE() << "no exception";
  } catch (Exception const& exception) {
    EXPECT_EQ(exception.GetCode(), 16);
  }
  configuration.DeleteConfigurations();
  EXPECT_EQ(configuration.NumberOfConfigurations(), 0);
}

TEST(Configuration, TellsAnUnsetValueFromAnEmptyText) {
  Configuration node;
  EXPECT_FALSE(node.HasName());
  node.SetName("n");
  EXPECT_TRUE(node.HasName());
  node.UnsetName();
  EXPECT_FALSE(node.HasName());
  // An unset name reads as an empty text, so only `HasName` can tell the two apart.
  EXPECT_EQ(node.GetName(), "");
}

TEST(ConfigurationRef, ServesUntilItEnds) {
  // Holds only while no other test leaves a ref alive.
  EXPECT_EQ(ConfigurationRef::GetActiveConfiguration(), nullptr);
  Configuration outer, inner;
  ConfigurationRef outerRef(&outer);
  {
    ConfigurationRef innerRef(&inner);
    EXPECT_EQ(ConfigurationRef::GetActiveConfiguration(), &inner);
    innerRef->Set("key", "1");
    // Null stands for the active tree, here `inner`. Options that are given count alone: `outer`
    // has no "key", and the one in `inner` isn't used in its place.
    EXPECT_EQ(GetOption(CopyOptions(nullptr).get(), "key"), "1");
    EXPECT_EQ(GetOption(CopyOptions(&outer).get(), "key", "none"), "none");
  }
  EXPECT_EQ(ConfigurationRef::GetActiveConfiguration(), &outer);
}

TEST(ConfigurationRef, ServesChecksThatAreGivenNoOptions) {
  Configuration options;
  options.Set("validation/resolve_external", "false");
  ConfigurationRef const active(&options);
  // The call gets null and so works with the active tree. Afterwards that tree holds "off" for
  // `references`, which the test hasn't set itself.
  options.Validate(nullptr);
  EXPECT_EQ(GetOption(&options, "adapters/ORVANE/references"), "off");
}

TEST(ConfigurationRef, DecidesWhetherEmptyAttributesCountAsSet) {
  auto keepsEmptyAttributes = GetDocumentServices().keepsEmptyAttributes;
  EXPECT_FALSE(keepsEmptyAttributes());
  {
    // A ref to null is allowed and counts as having no configuration.
    ConfigurationRef absent(nullptr);
    EXPECT_FALSE(keepsEmptyAttributes());
  }
  Configuration configuration;
  configuration.Set("adapters/ORVANE/empty_attributes", "treat_as_set");
  ConfigurationRef active(&configuration);
  EXPECT_TRUE(keepsEmptyAttributes());
  configuration.Set("adapters/ORVANE/empty_attributes", "default");
  EXPECT_FALSE(keepsEmptyAttributes()) << "changed after it became active";
  configuration.Set("adapters/ORVANE/empty_attributes", "treat_as_set");
  EXPECT_TRUE(keepsEmptyAttributes());
  Configuration silent;
  ConfigurationRef inner(&silent);
  EXPECT_FALSE(keepsEmptyAttributes()) << "the innermost one counts alone";
}

}  // namespace
}  // namespace orvane_api
