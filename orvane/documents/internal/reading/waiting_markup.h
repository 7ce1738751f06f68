#pragma once

#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"

namespace orvane_parser {

/// A buffer for tags and texts between the parser and a reader, which gets many at once. The code of the two
/// doesn't fit into the processor's first-level cache together: switching at each tag would cost more than
/// the copies.
class WaitingMarkup {
 public:
  enum class Kind { kAttributeName, kAttributeValue, kStartTag, kText, kEndTag };

  /// Add the attributes of a tag before the tag.
  void Add(Kind kind, std::u16string_view text) {
    texts_.append(text);
    pieces_.push_back({kind, text.size()});
  }
  bool IsMuch() const { return texts_.size() >= kMuch; }

  /// Passes everything to the reader. The buffer is empty then, even if the reader throws.
  template <class Reader>
  void HandTo(Reader& reader, orvane_api::Result& result);

 private:
  static constexpr std::size_t kMuch = 16'384;

  struct Piece {
    Kind kind;
    std::size_t length;
  };

  void Clear();

  orvane_api::TextOf<char16_t> texts_;
  orvane_api::VectorOf<Piece> pieces_;
  orvane_api::VectorOf<std::u16string_view> names_;  // of the attributes of the tag that comes next
  orvane_api::VectorOf<std::u16string_view> values_;
};

template <class Reader>
void WaitingMarkup::HandTo(Reader& reader, orvane_api::Result& result) {
  struct AtEnd {
    ~AtEnd() { markup.Clear(); }
    WaitingMarkup& markup;
  } const atEnd{*this};

  char16_t const* next = texts_.data();
  for (Piece const& piece : pieces_) {
    std::u16string_view const text(next, piece.length);
    next += piece.length;
    switch (piece.kind) {
      case Kind::kAttributeName:
        names_.push_back(text);
        break;
      case Kind::kAttributeValue:
        values_.push_back(text);
        break;
      case Kind::kStartTag:
        reader.StartElement(text, names_, values_, result);
        names_.clear();
        values_.clear();
        break;
      case Kind::kText:
        reader.Characters(text, result);
        break;
      case Kind::kEndTag:
        reader.EndElement(text, result);
        break;
    }
  }
}

inline void WaitingMarkup::Clear() {
  texts_.clear();
  pieces_.clear();
  names_.clear();
  values_.clear();
}

}  // namespace orvane_parser
