#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "orvane/core/result.h"

namespace orvane_api {

/// Adds what a validation finds to a result. All findings have the code 515.
///
/// Messages contain ids and names, and a very long one can occur in thousands of them. So the long texts of
/// all messages may have `room` characters in all. Of texts that no longer fit, only the beginning is added.
class Findings {
 public:
  Findings(Result& result, std::size_t room) : result_(result), room_(room) {}

  /// Joins the texts to one message.
  template <class... Texts>
  void Add(ErrorSeverity severity, Texts const&... message) {
    AddMessage(severity, {View(message)...});
  }
  /// The length up to which a text is still added in full.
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
