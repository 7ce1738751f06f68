/*
 * Implements the functions that an expression may call, as a table of names, result types, numbers
 * of arguments and pointers. FindFunction looks a name up; the pointer in the entry is called with
 * the call expression, whose operands are the arguments not yet evaluated, and the implementations
 * evaluate these through the Evaluation in the given context. Operands are read by index without a
 * check, so the call must already fit the numbers in the table. Texts are UTF-8, but positions and
 * lengths count characters, not bytes.
 */
#include "orvane/xpath/internal/functions.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "orvane/core/internal/unicode.h"
#include "orvane/model/internal/classes/namespace.h"
#include "orvane/xpath/internal/evaluation.h"

namespace orvane_xpath {

using namespace orvane_api;

namespace {

// Stands for no upper limit: "concat" takes two arguments or more.
constexpr unsigned kAnyNumber = std::numeric_limits<unsigned>::max();

using Call = Expression const&;

// --- Arguments ---

/// The text of an argument, or of the context node where it is left out.
std::string GetTextOrOwn(Evaluation& evaluation, Call call, Context const& context) {
  if (!call.operands.empty()) return evaluation.GetText(call.operands[0], context);
  TextBuffer text;
  // The view may point into the local buffer, so the text is copied before the buffer goes.
  return std::string(evaluation.GetTree().GetText(context.node, text));
}

/// The first node of an argument, or the context node where it is left out.
Node GetNodeOrOwn(Evaluation& evaluation, Call call, Context const& context) {
  // The argument may be an empty node-set, so callers test the node before they ask the tree about
  // it.
  return call.operands.empty() ? context.node : evaluation.GetFirstNode(call.operands[0], context);
}

// --- Characters: UTF-8 without the bytes that only continue one ---

bool StartsCharacter(char byte) { return (byte & 0xC0) != 0x80; }

// Of "é", the bytes C3 A9, just C3 counts, because A9 & C0 is 80.
std::size_t CountCharacters(std::string_view text) { return std::ranges::count_if(text, StartsCharacter); }

/// Cuts the first character off.
std::string_view TakeCharacter(std::string_view& text) {
  // The first byte is taken whatever it is, so loops that call this until nothing is left come to
  // an end even if a text begins with a continuing byte. The text must not be empty, since
  // remove_prefix can't cut more than there is. The result is a view of the same characters and
  // lives no longer than they do.
  std::size_t length = 1;
  while (length < text.size() && !StartsCharacter(text[length])) ++length;
  std::string_view const character = text.substr(0, length);
  text.remove_prefix(length);
  return character;
}

// --- Nodes ---

Value Last(Evaluation&, Call, Context const& context) { return static_cast<double>(context.size); }
Value Position(Evaluation&, Call, Context const& context) { return static_cast<double>(context.position); }

Value Count(Evaluation& evaluation, Call call, Context const& context) {
  return static_cast<double>(evaluation.CountNodes(call.operands[0], context));
}

Value Sum(Evaluation& evaluation, Call call, Context const& context) {
  // An empty set keeps this 0. One node whose number is NaN makes the whole sum NaN.
  double sum = 0;
  evaluation.ForEachNode(call.operands[0], context, [&](Node node) {
    sum += evaluation.GetTree().GetNumber(node);
    return true;
  });
  return sum;
}

Value Id(Evaluation& evaluation, Call call, Context const& context) {
  Tree& tree = evaluation.GetTree();
  NodeSet found;
  // Splits a list at white space and looks up one id after another: " a  b " gives "a", then "b".
  // Ids that find no element are skipped. It returns true so that ForEachNode goes on to the next
  // node.
  auto const find = [&](std::string_view ids) {
    while (!(ids = TrimSpace(ids)).empty()) {
      std::size_t const length = std::ranges::find_if(ids, IsSpace) - ids.begin();
      if (Node const element = tree.FindById(ids.substr(0, length))) found.nodes.push_back(element);
      ids.remove_prefix(length);
    }
    return true;
  };
  Expression const& ids = call.operands[0];
  if (ids.type == Type::kNodes) {
    TextBuffer text;
    evaluation.ForEachNode(ids, context, [&](Node node) { return find(tree.GetText(node, text)); });
  } else {
    // The temporary text lives until the end of this statement, so the views that `find` cuts from
    // it stay valid.
    find(evaluation.GetText(ids, context));
  }
  // So far the elements are in the order of the ids, which needn't be that of the document.
  tree.Sort(found);
  return found;
}

Value LocalName(Evaluation& evaluation, Call call, Context const& context) {
  Node const node = GetNodeOrOwn(evaluation, call, context);
  // An empty node-set gives an empty text, not an error.
  return node ? ToUtf8(evaluation.GetTree().GetName(node).View()) : std::string();
}

Value NamespaceURI(Evaluation& evaluation, Call call, Context const& context) {
  Node const node = GetNodeOrOwn(evaluation, call, context);
  return node ? ToUtf8(evaluation.GetTree().GetNamespace(node).View()) : std::string();
}

Value Name(Evaluation& evaluation, Call call, Context const& context) {
  Node const node = GetNodeOrOwn(evaluation, call, context);
  if (!node) return std::string();
  std::string const prefix = ToUtf8(evaluation.GetTree().GetPrefix(node).View());
  // The prefix "a" and the name "b" give "a:b"; without a prefix there is no colon either.
  return (prefix.empty() ? prefix : prefix + ":") + ToUtf8(evaluation.GetTree().GetName(node).View());
}

/// Whether the nearest "xml:lang" names the language, or a variant of it.
Value Lang(Evaluation& evaluation, Call call, Context const& context) {
  std::string wanted = evaluation.GetText(call.operands[0], context);
  Tree& tree = evaluation.GetTree();
  // A step made by hand lets Passes compare name and namespace as it does for steps of an
  // expression.
  Step step;
  step.axis = Axis::kAttribute;
  step.test = {NodeTest::kQualifiedName, u"lang", kXmlNamespace};
  auto const toLower = [](std::string text) {
    // Only ASCII letters change, by adding 32. Bytes of longer characters lie outside 'A' to 'Z'
    // and stay.
    for (char& byte : text) byte += byte >= 'A' && byte <= 'Z' ? 'a' - 'A' : 0;
    return text;
  };
  // The first node upwards that has the attribute decides, even if it names another language: a
  // near "de" hides an "en" further up.
  for (Node node = context.node; node; node = tree.GetParent(node)) {
    std::string language;
    // The callback returns false at a match, which ends the visit and makes its result false; true
    // means that no attribute matched.
    bool const hasNone = tree.ForEachAttribute(node, [&](Node attribute) {
      if (!tree.Passes(attribute, step)) return true;
      TextBuffer text;
      language = toLower(std::string(tree.GetText(attribute, text)));
      return false;
    });
    if (hasNone) continue;
    wanted = toLower(wanted);
    // The hyphen keeps "en" from matching "eng", while "en-GB", in lower case by now, does match.
    return language == wanted || language.starts_with(wanted + "-");
  }
  return false;
}

// --- Texts ---

Value Text(Evaluation& evaluation, Call call, Context const& context) {
  return GetTextOrOwn(evaluation, call, context);
}

Value Concat(Evaluation& evaluation, Call call, Context const& context) {
  std::string joined;
  for (Expression const& operand : call.operands) joined += evaluation.GetText(operand, context);
  return joined;
}

Value StartsWith(Evaluation& evaluation, Call call, Context const& context) {
  return evaluation.GetText(call.operands[0], context)
      .starts_with(evaluation.GetText(call.operands[1], context));
}

Value Contains(Evaluation& evaluation, Call call, Context const& context) {
  return evaluation.GetText(call.operands[0], context).find(evaluation.GetText(call.operands[1], context)) !=
         std::string::npos;
}

Value SubstringBefore(Evaluation& evaluation, Call call, Context const& context) {
  std::string const text = evaluation.GetText(call.operands[0], context);
  std::size_t const place = text.find(evaluation.GetText(call.operands[1], context));
  // The first occurrence counts: "a=b=c" and "=" give "a". An empty second argument is found at 0
  // and gives an empty text.
  return place == text.npos ? std::string() : text.substr(0, place);
}

Value SubstringAfter(Evaluation& evaluation, Call call, Context const& context) {
  std::string const text = evaluation.GetText(call.operands[0], context);
  std::string const mark = evaluation.GetText(call.operands[1], context);
  std::size_t const place = text.find(mark);
  // Goes on after the whole mark: in "a=b=c" the first "=" is at 1, which leaves "b=c". An empty
  // mark leaves the whole text.
  return place == text.npos ? std::string() : text.substr(place + mark.size());
}

// Rounds halves up: 2.5 becomes 3, and -2.5, with -3 below it, becomes -2. The sign is copied so
// that -0.3 becomes negative zero. NaN and the infinities fail the comparison and come out of
// `floor` unchanged. Adding 0.5 before `floor` would turn the largest double below 0.5 into 1.
double Round(double number) {
  double const below = std::floor(number);
  return std::copysign(number - below >= 0.5 ? below + 1 : below, number);
}

Value Substring(Evaluation& evaluation, Call call, Context const& context) {
  std::string const text = evaluation.GetText(call.operands[0], context);
  double const first = Round(evaluation.GetNumber(call.operands[1], context));
  double end = std::numeric_limits<double>::infinity();
  // The end is reckoned from a start that isn't raised to 1, so positions before the text use up
  // length: for "abcdef", 0 and 3 it is 3, and the result is "ab".
  if (call.operands.size() > 2) end = first + Round(evaluation.GetNumber(call.operands[2], context));
  std::string part;
  double position = 0;
  for (std::string_view rest = text; !rest.empty();) {
    std::string_view const character = TakeCharacter(rest);
    ++position;
    // Both comparisons are false for NaN, so a NaN start or end gives an empty text, as does a
    // start of minus infinity with an infinite length.
    if (position >= first && position < end) part += character;
  }
  return part;
}

Value StringLength(Evaluation& evaluation, Call call, Context const& context) {
  return static_cast<double>(CountCharacters(GetTextOrOwn(evaluation, call, context)));
}

Value NormalizeSpace(Evaluation& evaluation, Call call, Context const& context) {
  std::string const text = GetTextOrOwn(evaluation, call, context);
  std::string normal;
  // Trimming first ensures that the first byte isn't a space, so `normal` isn't empty when back()
  // is called below. It also leaves no space at the end.
  for (char byte : TrimSpace(text)) {
    if (!IsSpace(byte)) {
      // A run of white space becomes one space, whatever it consists of: "a", tab, newline, "b"
      // gives "a b".
      normal += byte;
    } else if (normal.back() != ' ') {
      normal += ' ';
    }
  }
  return normal;
}

Value Translate(Evaluation& evaluation, Call call, Context const& context) {
  std::string const text = evaluation.GetText(call.operands[0], context);
  std::string const from = evaluation.GetText(call.operands[1], context);
  std::string const to = evaluation.GetText(call.operands[2], context);
  // The first of several equal characters counts, and those without a partner are dropped.
  std::unordered_map<std::string_view, std::string_view> partners;
  std::string_view restOfTo = to;
  // The keys and values are views into `from` and `to`, which must outlive the map. A repeated
  // character still uses up its partner, which keeps later pairs aligned: "aab" and "123" map a to
  // 1 and b to 3.
  for (std::string_view rest = from; !rest.empty();) {
    std::string_view const character = TakeCharacter(rest);
    partners.emplace(character, restOfTo.empty() ? restOfTo : TakeCharacter(restOfTo));
  }
  std::string translated;
  for (std::string_view rest = text; !rest.empty();) {
    std::string_view const character = TakeCharacter(rest);
    auto const partner = partners.find(character);
    // Translating "banana" with "an" and "x" gives "bxxx": b has no entry and stays, a becomes x,
    // and n has an empty partner.
    translated += partner == partners.end() ? character : partner->second;
  }
  return translated;
}

// --- Logicals and numbers ---

Value Logical(Evaluation& evaluation, Call call, Context const& context) {
  return evaluation.GetLogical(call.operands[0], context);
}
Value Not(Evaluation& evaluation, Call call, Context const& context) {
  return !evaluation.GetLogical(call.operands[0], context);
}
Value True(Evaluation&, Call, Context const&) { return true; }
Value False(Evaluation&, Call, Context const&) { return false; }

Value Number(Evaluation& evaluation, Call call, Context const& context) {
  if (call.operands.empty()) return ToNumber(GetTextOrOwn(evaluation, call, context));
  return evaluation.GetNumber(call.operands[0], context);
}
Value Floor(Evaluation& evaluation, Call call, Context const& context) {
  return std::floor(evaluation.GetNumber(call.operands[0], context));
}
Value Ceiling(Evaluation& evaluation, Call call, Context const& context) {
  return std::ceil(evaluation.GetNumber(call.operands[0], context));
}
Value Round(Evaluation& evaluation, Call call, Context const& context) {
  // The argument is a double, so this calls the overload above and not itself.
  return Round(evaluation.GetNumber(call.operands[0], context));
}

// The fewest arguments must cover the operands that a function reads without asking for their
// number, as "translate" reads three. The flag before the function demands a node-set; "id" leaves
// it false because it takes other types too. Functions that read the node, position or size from
// the context beside their arguments say so in the last field, as "lang", "last" and "position"
// do.
constexpr Function kFunctions[] = {
    {u"boolean", Type::kLogical, 1, 1, false, Logical},
    {u"ceiling", Type::kNumber, 1, 1, false, Ceiling},
    {u"concat", Type::kText, 2, kAnyNumber, false, Concat},
    {u"contains", Type::kLogical, 2, 2, false, Contains},
    {u"count", Type::kNumber, 1, 1, true, Count},
    {u"false", Type::kLogical, 0, 0, false, False},
    {u"floor", Type::kNumber, 1, 1, false, Floor},
    {u"id", Type::kNodes, 1, 1, false, Id},
    {u"lang", Type::kLogical, 1, 1, false, Lang, Needs::kNode},
    {u"last", Type::kNumber, 0, 0, false, Last, Needs::kPlace},
    {u"local-name", Type::kText, 0, 1, true, LocalName},
    {u"name", Type::kText, 0, 1, true, Name},
    {u"namespace-uri", Type::kText, 0, 1, true, NamespaceURI},
    {u"normalize-space", Type::kText, 0, 1, false, NormalizeSpace},
    {u"not", Type::kLogical, 1, 1, false, Not},
    {u"number", Type::kNumber, 0, 1, false, Number},
    {u"position", Type::kNumber, 0, 0, false, Position, Needs::kPlace},
    {u"round", Type::kNumber, 1, 1, false, Round},
    {u"starts-with", Type::kLogical, 2, 2, false, StartsWith},
    {u"string", Type::kText, 0, 1, false, Text},
    {u"string-length", Type::kNumber, 0, 1, false, StringLength},
    {u"substring", Type::kText, 2, 3, false, Substring},
    {u"substring-after", Type::kText, 2, 2, false, SubstringAfter},
    {u"substring-before", Type::kText, 2, 2, false, SubstringBefore},
    {u"sum", Type::kNumber, 1, 1, true, Sum},
    {u"translate", Type::kText, 3, 3, false, Translate},
    {u"true", Type::kLogical, 0, 0, false, True},
};

}  // namespace

Function const* FindFunction(std::u16string_view name) {
  auto const found = std::ranges::find(kFunctions, name, &Function::name);
  // The result points into the constant table, so it stays valid and callers don't own it. Names
  // must match exactly, including case.
  return found == std::end(kFunctions) ? nullptr : found;
}

}  // namespace orvane_xpath
