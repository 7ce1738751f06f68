#pragma once

#include "orvane/core/export.h"
#include "orvane/core/string.h"

/// The prefix of the URIs of the format's namespaces: a macro, to be joined with 8-bit or 16-bit literals.
#define ORVANE_SCHEMAS "http://www.orvane.example/Schemas/"

namespace orvane_api {

/// The namespace of the main schema.
inline constexpr char16_t kFormatNamespace[] = u"" ORVANE_SCHEMAS "ORVANESchema";

/// Common texts of the format, for programs that know them by their index. The library itself uses only
/// `kObjectFormat`. No index is checked.
class ORVANE_EXPORT StringConstant {
 public:
  static constexpr int kCount = 95;
  /// The name of the format that object handles have.
  static constexpr int kObjectFormat = 18;

  static String const& Get(int index);
  static char16_t const* GetText(int index) { return Get(index); }

  static int Equals(int index, String const& text) { return Get(index) == text; }
  static int Equals(int index, char16_t const* text) { return Get(index) == text; }
  static int StartsWith(int index, String const& text) {
    return !text.IsEmpty() && text.StartsWith(Get(index));
  }
  static int EndsWith(int index, String const& text) { return !text.IsEmpty() && text.EndsWith(Get(index)); }

  /// An index into the text, or -1. An empty constant is found nowhere.
  static int Find(int index, String const& text) { return Get(index).IsEmpty() ? -1 : text.Find(Get(index)); }
  static int Find(int index, char16_t const* text) { return Find(index, String(text, -1)); }
  static int FindLast(int index, String const& text) { return text.FindLast(Get(index)); }

  /// Changes `text` itself, and returns the number of replacements.
  static int Replace(int from, String& text, int to) { return text.Replace(Get(from), Get(to)); }

  static void Initialise() { Get(0); }
  /// Does nothing, since callers may hold references to the texts.
  static void Terminate() {}
};

}  // namespace orvane_api
