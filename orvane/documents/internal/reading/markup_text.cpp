/*
 * Builds XML markup as one UTF-16 string from start, character and end events, with a stack of
 * open names supplying the end tags. Namespace declarations wait until the text is taken, because
 * only then is it known which prefixes it uses; they are then inserted at the offset remembered
 * just after the outermost element's name.
 */
#include "orvane/documents/internal/reading/markup_text.h"

#include <algorithm>
#include <iterator>

#include "orvane/core/string_constant.h"

namespace orvane_api {
namespace {

struct Entity {
  char16_t unit;
  std::u16string_view text;
};
// A raw carriage return would be normalised to a line feed by an XML parser, hence its character
// reference.
constexpr Entity kEntities[] = {
    {u'&', u"&amp;"}, {u'<', u"&lt;"}, {u'>', u"&gt;"}, {u'"', u"&quot;"}, {u'\r', u"&#13;"}};

void AppendEscaped(std::u16string_view text, std::u16string& out) {
  for (char16_t const unit : text) {
    auto const* const entity = std::ranges::find(kEntities, unit, &Entity::unit);
    entity == std::end(kEntities) ? out += unit : out += entity->text;
  }
}

void AppendAttribute(std::u16string_view name, std::u16string_view value, std::u16string& out) {
  ((out += u' ') += name) += u"=\"";
  AppendEscaped(value, out);
  out += u'"';
}

/// Whether a name in the text has the prefix.
bool UsesPrefix(std::u16string_view text, std::u16string const& prefix) {
  constexpr std::u16string_view kBeforeNames = u" \n\t\"</";
  std::u16string const start = prefix + u":";
  // For prefix "a", "<a:b" matches but "<ba:c" does not, since "b" precedes the hit.
  for (std::size_t at = text.find(start); at != text.npos; at = text.find(start, at + 1)) {
    if (at > 0 && kBeforeNames.find(text[at - 1]) != kBeforeNames.npos) return true;
  }
  return false;
}

}  // namespace

// Names and values pair by index, so values must be at least as long as names.
void MarkupText::StartElement(std::u16string_view name, Texts names, Texts values) {
  (text_ += u'<') += name;
  if (open_.empty()) endOfName_ = text_.size();
  for (std::size_t i = 0; i < names.size(); ++i) AppendAttribute(names[i], values[i], text_);
  text_ += u'>';
  open_.emplace_back(name);
}

void MarkupText::Characters(std::u16string_view text) { AppendEscaped(text, text_); }

// Requires an open element.
void MarkupText::EndElement() {
  ((text_ += u"</") += open_.back()) += u'>';
  open_.pop_back();
}

String MarkupText::Take(DocumentNamespaces const& namespaces) {
  std::u16string declarations;
  // Escaping keeps ">" out of attribute values, so the first one ends the outermost start tag.
  std::u16string_view const tag = std::u16string_view(text_).substr(0, text_.find(u'>'));
  namespaces.ForEach([&](std::u16string const& prefix, DocumentNamespace const& meant) {
    std::u16string const name = prefix.empty() ? u"xmlns" : u"xmlns:" + prefix;
    if (prefix == u"xml" || tag.find(u" " + name + u"=") != tag.npos) return;
    // The format's namespace is the default one around the text anyway.
    String const& uri = meant.space.GetURI();
    bool const isNeeded = prefix.empty() ? !(uri == kFormatNamespace) : UsesPrefix(text_, prefix);
    if (isNeeded) AppendAttribute(name, uri.View(), declarations);
  });
  // Must follow the loop, as tag views text_.
  text_.insert(endOfName_, declarations);
  return String(std::exchange(text_, {}));
}

}  // namespace orvane_api
