/*
 * Runs the stream against local servers whose answers each test supplies as raw text, and checks
 * the bytes that arrive as well as the requests that were sent. `Document` plays a server that
 * supports ranges; other tests answer with whole documents, redirects or broken responses.
 * `FailureOf` turns an exception into its message, so that failures can be compared as text. The
 * last test does the same over TLS, with certificates made on the spot.
 */
#include "orvane/core/http_stream.h"

#include <gmock/gmock.h>
#include <netdb.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <algorithm>
#include <cstdio>
#include <string>

#include "orvane/core/exception.h"
#include "orvane/core/testing/temporary_folder.h"
#include "orvane/core/testing/web_server.h"

namespace orvane_api {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

// Each number in the text states its own position, as in "0 2 4 6 8 10 13 16 ", so bytes from a
// wrong place don't go unnoticed.
std::string Numbered(int size) {
  std::string text;
  while (static_cast<int>(text.size()) < size) text += std::to_string(text.size()) + " ";
  return text.substr(0, size);
}

std::string Head(char const* status, std::size_t length) {
  // The field name is in lower case, though the stream asks for "Content-Length": HTTP ignores the
  // case of field names.
  return std::string("HTTP/1.0 ") + status + "\r\ncontent-length: " + std::to_string(length) + "\r\n\r\n";
}

// Answers like a server that supports ranges.
WebServer::Answer Document(std::string const& text) {
  // Keeps a copy of the text, because callers also pass temporaries and the answers are made
  // later.
  return [text](std::string const& request) {
    if (request.starts_with("HEAD")) return Head("200 OK", text.size());
    std::size_t start, last;
    std::size_t const range = request.find("Range: ");
    if (std::sscanf(request.c_str() + range, "Range: bytes=%zu-%zu", &start, &last) != 2)
      return std::string();
    // Both ends belong to the range: 0-4000 is 4001 bytes.
    std::string const part = text.substr(start, last - start + 1);
    return Head("206 Partial Content", part.size()) + part;
  };
}

std::string Read(Stream& stream, int n) {
  std::string buffer(n, '\0');
  // Cuts the buffer to what was read; a negative result counts as nothing.
  buffer.resize(std::max(0, stream.Read(buffer.data(), n, 1, 0)));
  return buffer;
}

// The message of the exception that the action throws.
template <class Action>
std::string FailureOf(Action action) {
  try {
    action();
  } catch (Exception const& exception) {
    EXPECT_EQ(17, exception.GetCode());
    return exception.GetMessage().IsEmpty() ? "" : static_cast<char const*>(exception.GetMessage());
  }
  // Matches none of the expected messages, so a missing exception fails the comparison.
  return "no failure";
}

TEST(HTTPStream, FetchesWhatIsReadOnce) {
  std::string const text = Numbered(10000);
  WebServer server(Document(text));
  HTTPStream stream(server.GetUrl("/a b.xml?c#d").c_str(), 0);
  // The space arrives escaped and the query is kept, but the fragment "#d" isn't sent.
  std::string const fields = "/a%20b.xml?c HTTP/1.0\r\nHost: 127.0.0.1:" + server.GetPort() + "\r\n";
  EXPECT_THAT(server.TakeRequests(), ElementsAre("HEAD " + fields + "\r\n"));

  // The second step ends with byte 3009, within what the first one read ahead, and the fourth
  // crosses from one part into the next. After three requests just 8002 to 9994 are missing, so
  // the sixth step requests no more than that, though it reads everything.
  struct Step {
    unsigned long position;
    int n;
    char const* range;  // the requested range; null when all bytes were fetched before
  } const steps[] = {
      {0, 10, "0-4000"},      {10, 3000, nullptr},     {4001, 10, "4001-8001"}, {3990, 20, nullptr},
      {9995, 5, "9995-9999"}, {0, 10000, "8002-9994"}, {9990, 100, nullptr},
  };
  for (Step const& step : steps) {
    EXPECT_EQ(1, stream.Seek(step.position));
    // At 9990, both sides stop after the 10 bytes that are left, though 100 are asked for.
    EXPECT_EQ(text.substr(step.position, step.n), Read(stream, step.n));
    if (step.range) {
      EXPECT_THAT(server.TakeRequests(),
                  ElementsAre("GET " + fields + "Range: bytes=" + step.range + "\r\n\r\n"));
    } else {
      EXPECT_THAT(server.TakeRequests(), IsEmpty());
    }
  }
  unsigned long position;
  EXPECT_EQ(1, stream.Tell(position));
  EXPECT_EQ(10000u, position);
  char byte;
  EXPECT_EQ(0, stream.Peek(&byte));
  EXPECT_EQ(1, stream.Rewind());
  EXPECT_EQ(1, stream.Peek(&byte));
  EXPECT_EQ("0 ", Read(stream, 2));
}

TEST(HTTPStream, FetchesTheWholeDocumentAtOnceWhenAsked) {
  std::string const text = Numbered(300000);
  WebServer server(Document(text));
  HTTPStream stream(server.GetUrl("/").c_str(), 1);
  // Asks for one byte more than there is, to see that the read stops at the end.
  EXPECT_EQ(text, Read(stream, 300001));
  // One HEAD and a single GET, whatever the size.
  EXPECT_THAT(server.TakeRequests(), SizeIs(2));
}

TEST(HTTPStream, TakesTheWholeDocumentFromAServerWithoutRanges) {
  std::string const text = Numbered(10000);
  // Ignores the range and sends everything with status 200. The read at 5000 thus brings the whole
  // text, and the one from the start needs no further request. `text` is held by reference, so it
  // has to be declared before the server.
  WebServer server([&](std::string const& request) {
    return Head("200 OK", text.size()) + (request.starts_with("GET") ? text : "");
  });
  HTTPStream stream(server.GetUrl("/").c_str(), 0);
  stream.Seek(5000);
  EXPECT_EQ(text.substr(5000, 10), Read(stream, 10));
  stream.Rewind();
  EXPECT_EQ(text, Read(stream, 10000));
  EXPECT_THAT(server.TakeRequests(), SizeIs(2));
}

TEST(HTTPStream, SeeksBeyondTheEnd) {
  WebServer server(Document(Numbered(100)));
  HTTPStream stream(server.GetUrl("/").c_str(), 0);
  unsigned long length;
  EXPECT_EQ(1, stream.Seek(500));
  EXPECT_EQ(1, stream.GetLength(length));
  // The position sought plus one.
  EXPECT_EQ(501u, length);
}

TEST(HTTPStream, FollowsRedirects) {
  std::string const text = Numbered(100);
  WebServer server([&](std::string const& request) {
    if (request.find(" /old/") != std::string::npos) {
      // The name in capitals, the spaces around the value and the relative target all have to be
      // understood: "../new" seen from "/old/a.xml" is "/new".
      return std::string("HTTP/1.1 302 Found\r\nLOCATION:  ../new \r\n\r\n");
    }
    return Document(text)(request);
  });
  String const url = server.GetUrl("/old/a.xml").c_str();
  HTTPStream stream(url, 0);
  EXPECT_EQ(text, Read(stream, 100));

  String location;
  EXPECT_EQ(1, HTTPStream::GetRedirect(url, location));
  EXPECT_TRUE(location == server.GetUrl("/new").c_str());
  // The same string serves as input and output. This address answers without a redirect, so the
  // string ends up empty.
  EXPECT_EQ(1, HTTPStream::GetRedirect(location, location));
  EXPECT_TRUE(location.IsEmpty());
}

TEST(HTTPStream, EndsARedirectThatGoesInCircles) {
  // The lines end with a bare line feed, which is accepted too.
  WebServer server([](std::string const&) { return std::string("HTTP/1.0 302 Found\nLocation: /\n\n"); });
  EXPECT_EQ("Sockets: Redirection failed.", FailureOf([&] { HTTPStream(server.GetUrl("/").c_str(), 0); }));
  // The first request and the ten redirects that are followed.
  EXPECT_THAT(server.TakeRequests(), SizeIs(11));
}

TEST(HTTPStream, RefusesAnswersOfNoUse) {
  // These answers fail while the stream is constructed. A length behind the blank line belongs to
  // the body and doesn't count, and a redirect to a "file:" address is refused like an empty one.
  struct Case {
    char const *answer, *message;
  } const cases[] = {
      {"", "Sockets: \"HTTP\" not in response"},
      {"SSH-2.0\r\n\r\n", "Sockets: \"HTTP\" not in response"},
      {"HTTP/1.0\r\n\r\n", "Sockets: HTTP response code not found"},
      {"HTTP/1.0 404 Not Found\r\n\r\n", "Sockets: unexpected HTTP response:404"},
      {"HTTP/1.0 302 Found\r\n\r\n", "Sockets: Location not in HTTP response for 302 redirection."},
      {"HTTP/1.0 302 Found\r\nLocation:\r\n\r\n", "Sockets: Redirection failed."},
      {"HTTP/1.0 302 Found\r\nLocation: file:///etc/passwd\r\n\r\n", "Sockets: Redirection failed."},
      {"HTTP/1.0 200 OK\r\n\r\nContent-Length: 5", "Sockets: Content-Length not in HTTP response"},
      {"HTTP/1.0 200 OK\r\nContent-Length: x\r\n\r\n",
       "Sockets: Invalid Content-Length not in HTTP response"},
  };
  for (Case const& c : cases) {
    WebServer server([&](std::string const&) { return std::string(c.answer); });
    EXPECT_EQ(c.message, FailureOf([&] { HTTPStream(server.GetUrl("/").c_str(), 0); })) << c.answer;
  }
}

TEST(HTTPStream, FailsWhenTheDocumentIsShorterThanStated) {
  // Here the HEAD request succeeds and the failure comes with the first read. One range begins at
  // 7 instead of 0, and one header never ends. The chunked answer holds the ten bytes to be read,
  // but not the 4001 that were requested.
  struct Case {
    char const *answer, *message;
  } const cases[] = {
      {"HTTP/1.0 200 OK\n\nshort", "Sockets: RECV failed"},
      {"HTTP/1.0 206 Partial Content\r\n\r\n", "Sockets: RECV failed"},
      {"HTTP/1.0 206 Partial Content\r\nContent-Range: bytes 7-9/10\r\n\r\nabc", "Sockets: RECV failed"},
      {"HTTP/1.0 206 without a blank line", "Sockets: RECV failed"},
      {"HTTP/1.1 206 Partial Content\r\nTransfer-Encoding: Chunked\r\n\r\na\r\n0 2 4 6 8 \r\n0\r\n\r\n",
       "Sockets: RECV failed"},
      {"HTTP/1.0 416 Range Not Satisfiable\r\n\r\n", "Sockets: unexpected HTTP response:416"},
  };
  for (Case const& c : cases) {
    WebServer server([&](std::string const& request) {
      return request.starts_with("HEAD") ? Head("200 OK", 1000000000000000) : c.answer;
    });
    HTTPStream stream(server.GetUrl("/").c_str(), 0);
    EXPECT_EQ(c.message, FailureOf([&] { Read(stream, 10); })) << c.answer;
  }
}

TEST(HTTPStream, FailsWithoutAServer) {
  // The server is a temporary that is gone after this statement, so nothing listens at its address
  // any more.
  std::string const url = WebServer({}).GetUrl("/");
  EXPECT_EQ("Sockets: failed to connect socket", FailureOf([&] { HTTPStream(url.c_str(), 0); }));
  EXPECT_EQ("Sockets: failed to resolve hostname", FailureOf([] { HTTPStream("http://", 0); }));
}

// A self-signed certificate, and the settings for a server that uses it.
class Certificate {
 public:
  explicit Certificate(char const* hosts) : key_(EVP_EC_gen("P-256")) {
    // Extensions, such as the host names added below, need version 3.
    X509_set_version(certificate_, X509_VERSION_3);
    // 86400 seconds are one day: the certificate is valid from yesterday until tomorrow.
    X509_gmtime_adj(X509_getm_notBefore(certificate_), -86400);
    X509_gmtime_adj(X509_getm_notAfter(certificate_), 86400);
    X509_NAME* const name = X509_get_subject_name(certificate_);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<unsigned char const*>(hosts), -1,
                               -1, 0);
    // The issuer is the subject itself, which makes the certificate self-signed.
    X509_set_issuer_name(certificate_, name);
    X509_EXTENSION* const names = X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, hosts);
    X509_add_ext(certificate_, names, -1);
    // `X509_add_ext` adds a copy, so this one still has to be freed.
    X509_EXTENSION_free(names);
    X509_set_pubkey(certificate_, key_);
    // Comes after all the other fields, because the signature covers them.
    X509_sign(certificate_, key_, EVP_sha256());
    SSL_CTX_use_certificate(settings_, certificate_);
    SSL_CTX_use_PrivateKey(settings_, key_);
  }
  // A copy would free the same three pointers again.
  Certificate(Certificate const&) = delete;
  Certificate& operator=(Certificate const&) = delete;
  ~Certificate() {
    // The settings hold references of their own to the certificate and the key, so each of the
    // three is released here.
    SSL_CTX_free(settings_);
    X509_free(certificate_);
    EVP_PKEY_free(key_);
  }

  SSL_CTX* GetSettings() const { return settings_; }
  void AppendTo(std::string const& path) const {
    // Opened for appending, so that several certificates can be collected in one file.
    std::FILE* const file = std::fopen(path.c_str(), "ab");
    PEM_write_X509(file, certificate_);
    std::fclose(file);
  }

 private:
  EVP_PKEY* key_;
  X509* certificate_ = X509_new();
  SSL_CTX* settings_ = SSL_CTX_new(TLS_server_method());
};

TEST(HTTPStream, ReadsSecureDocumentsFromServersThatProveWhoTheyAre) {
  constexpr char kThisHost[] = "DNS:localhost, IP:127.0.0.1";
  // The second is listed in the file below but names another host; the third names the right host
  // but isn't listed.
  Certificate const trusted(kThisHost), ofAnother("DNS:elsewhere.example"), unknown(kThisHost);
  TemporaryFolder folder;
  trusted.AppendTo(folder / "trusted.pem");
  ofAnother.AppendTo(folder / "trusted.pem");
  // OpenSSL looks here for the file with the certificates to accept, so it is set before the first
  // connection.
  setenv("SSL_CERT_FILE", (folder / "trusted.pem").c_str(), 1);

  // Not every machine can resolve "localhost".
  std::string const host = gethostbyname("localhost") ? "localhost" : "127.0.0.1";
  std::string const text = Numbered(100000);
  auto fetch = [&](Certificate const& certificate) {
    WebServer server(Document(text), certificate.GetSettings());
    // With mode 1 the constructor fetches everything, and a refused certificate throws from here,
    // through `fetch`, to `FailureOf`.
    HTTPStream stream(("https://" + host + ":" + server.GetPort() + "/").c_str(), 1);
    EXPECT_EQ(text, Read(stream, 100000));
  };
  fetch(trusted);
  // The two refusals must have different reasons: the wrong host name here, the unlisted issuer
  // below.
  EXPECT_THAT(FailureOf([&] { fetch(ofAnother); }), HasSubstr("mismatch"));
  EXPECT_THAT(FailureOf([&] { fetch(unknown); }), HasSubstr("self-signed"));
}

}  // namespace
}  // namespace orvane_api
