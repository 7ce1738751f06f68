#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "orvane/core/result.h"

namespace orvane_api {

/// What is found wrong with objects, told in a result. All findings have the code 515.
///
/// They tell ids and names, and one that is very long can belong to thousands of findings. So long texts have
/// a limited room between them: of those that don't fit in any more, only the beginning is told.
class Findings {
 public:
  Findings(Result& result, std::size_t room) : result_(result), room_(room) {}

  /// The message is made of all these texts.
  template <class... Texts>
  void Add(ErrorSeverity severity, Texts const&... message) {
    AddMessage(severity, {View(message)...});
  }
  /// How long a text may be to be told as a whole.
  std::size_t GetRoom() const;

 private:
  static std::u16string_view View(String const& text) { return text.View(); }
  static std::u16string_view View(std::u16string_view text) { return text; }
  static std::u16string_view View(char16_t const* text) { return text; }

  void AddMessage(ErrorSeverity severity, std::initializer_list<std::u16string_view> message);

  Result& result_;
  std::size_t room_;
};

}  // namespace orvane_api
