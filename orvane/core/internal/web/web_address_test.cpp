#include "orvane/core/internal/web/web_address.h"

#include <gtest/gtest.h>

namespace orvane_api {
namespace {

TEST(WebAddress, KnowsWhatARequestNeeds) {
  struct Case {
    char const* text;
    char const *host, *port, *hostField, *path;
  } const cases[] = {
      {"http://a.example", "a.example", "80", "a.example", "/"},
      {"HTTPS://a.example:443/x", "a.example", "443", "a.example", "/x"},
      {"https://a.example:80/x", "a.example", "80", "a.example:80", "/x"},
      {"http://me:secret@a.example:8080?q=a/b#c", "a.example", "8080", "a.example:8080", "/?q=a/b"},
      {"http://[::1]:81/x", "::1", "81", "[::1]:81", "/x"},
      {"http://a/1 2/\xC3\xA9%20\r\n#ORVANE(x)", "a", "80", "a", "/1%202/%C3%A9%20%0D%0A"},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.text);
    std::optional<WebAddress> const address = WebAddress::Parse(c.text);
    ASSERT_TRUE(address);
    EXPECT_EQ(c.host, address->host);
    EXPECT_EQ(c.port, address->port);
    EXPECT_EQ(c.hostField, address->hostField);
    EXPECT_EQ(c.path, address->path);
  }
}

TEST(WebAddress, RefusesWhatIsNone) {
  for (char const* text : {"", "a.xml", "file:///etc/passwd", "http:a", "http://", "http://:80/",
                           "http://a:b/", "http://a\r\nX: y/", "http://[::1/", "http://a:123456/"}) {
    EXPECT_FALSE(WebAddress::Parse(text)) << text;
  }
}

TEST(WebAddress, FollowsRedirectsWithinTheWeb) {
  struct Case {
    char const *from, *location, *expected;  // null when it must not be followed
  } const cases[] = {
      {"http://a/b/c?d", "http://e/f#g", "http://e/f#g"},
      {"http://a/b/c?d", "https://e/f", "https://e/f"},
      {"http://a:81/b/c?d", "/e?f", "http://a:81/e?f"},
      {"http://a/b/c?d", "e", "http://a/b/e"},
      {"http://a/b/c?d", "?e", "http://a/b/c?e"},
      {"http://a/b/c/d", "./../e/./f/..", "http://a/b/e/"},
      {"http://a/b", "../../e", "http://a/e"},
      {"https://a/b", "//e/f", "https://e/f"},
      {"https://a/b", "http://a/b", nullptr},
      {"http://a/b", "file:///etc/passwd", nullptr},
      {"http://a/b", "ftp://a/b", nullptr},
  };
  for (Case const& c : cases) {
    std::optional<WebAddress> const next = WebAddress::Parse(c.from)->Follow(c.location);
    EXPECT_EQ(c.expected ? c.expected : "", next ? next->text : "") << c.from << " to " << c.location;
  }
}

}  // namespace
}  // namespace orvane_api
