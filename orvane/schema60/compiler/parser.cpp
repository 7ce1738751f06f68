/*
 * Reads the text of one schema file into a Module whose references to classes and enumerations are
 * still bare names, which Link resolves later. The constructor folds the text into logical lines,
 * dropping comments and joining continuations. Run then sends each line to ParseTop or, if it is
 * indented, to ParseMember, which adds to the latest class. Small helpers cut words and prefixes
 * off the front of a text, so the order of their calls follows the order of the syntax. The first
 * fault throws a SchemaError with the current line number.
 */
#include "orvane/schema60/compiler/parser.h"

#include <algorithm>
#include <filesystem>
#include <sstream>

#include "orvane/schema60/compiler/naming.h"

namespace schema_compiler {
namespace {

constexpr std::size_t kFieldIndent = 4;

/// A line with the lines that continue it.
struct Line {
  // The first of the joined lines, so a fault in a continuation is reported where the entry
  // starts.
  int number;
  std::size_t indent;
  std::string text;
};

// Removes blanks only. A text of nothing but blanks gives an empty one.
std::string Trim(std::string const& text) {
  auto const first = text.find_first_not_of(' ');
  return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(' ') - first + 1);
}

// Changes the text only if the prefix is there. It doesn't ask for a blank after the prefix, so
// callers that want a whole word include the blank, as in "named ".
bool TakePrefix(std::string& text, std::string const& prefix) {
  if (!text.starts_with(prefix)) return false;
  text = Trim(text.substr(prefix.size()));
  return true;
}

std::string TakeWord(std::string& text) {
  // Without a blank, find gives npos and the minimum picks the size: the whole text is the word
  // and nothing remains.
  auto const end = std::min(text.find(' '), text.size());
  std::string word = text.substr(0, end);
  text = Trim(text.substr(end));
  return word;
}

class Parser {
 public:
  Parser(std::string const& file, std::string const& text) {
    module_.file = file;
    // The name is the file's name without folder and ending: "a/main.schema" gives "main".
    module_.name = std::filesystem::path(file).stem().string();
    ReadLines(text);
  }

  Module Run() {
    for (Line const& line : lines_) {
      line_ = line.number;
      if (line.indent == 0) {
        ParseTop(line.text);
      } else {
        // ReadLines lets an indented line through only below a class line and with exactly four
        // blanks, so a class exists by now.
        ParseMember(line.text);
      }
    }
    // These lines may stand anywhere at the top level, so their absence shows only after the last
    // line.
    if (module_.version.empty() || module_.cppNamespace.empty()) {
      Fail("the file has no \"schema\" or no \"namespace\" line");
    }
    // The module is moved out, so Run can be called only once for each parser.
    return std::move(module_);
  }

 private:
  [[noreturn]] void Fail(std::string const& reason) const { throw SchemaError(module_.file, line_, reason); }

  // Outside a class, an indented line continues the one before it. Inside a class, four blanks
  // begin a member and more continue it. Comments and empty lines are skipped before this decision
  // and so don't interrupt a continuation.
  void ReadLines(std::string const& text) {
    std::istringstream stream(text);
    std::string line;
    bool isInClass = false;
    for (line_ = 1; std::getline(stream, line); ++line_) {
      if (line.find('\t') != std::string::npos) Fail("a tab; indent with blanks");
      std::string const content = Trim(line);
      if (content.empty()) continue;
      if (content[0] == '#') {
        // Comments before the first line of content become the module's description, joined by
        // blanks. Later ones are dropped.
        if (lines_.empty()) module_.about += (module_.about.empty() ? "" : " ") + Trim(content.substr(1));
        continue;
      }
      auto const indent = line.find_first_not_of(' ');
      if (indent == 0) {
        isInClass = content.starts_with("class ") || content.starts_with("abstract ");
      } else if (lines_.empty()) {
        Fail("an indented line at the start of the file");
      } else if (!isInClass || indent > kFieldIndent) {
        // The joining blank matters to SplitList: a line that ends in a comma still ends an item
        // there, because a blank now follows the comma.
        lines_.back().text += " " + content;
        continue;
      } else if (indent < kFieldIndent) {
        Fail("a field is indented by four blanks");
      }
      lines_.push_back({line_, indent, content});
    }
  }

  void ParseTop(std::string text) {
    std::string const word = TakeWord(text);
    if (word == "schema") {
      module_.schemaFile = TakeWord(text);
      // A dash stands for no XML Schema file. The word can't just be left out, since the version
      // follows it.
      if (module_.schemaFile == "-") module_.schemaFile.clear();
      module_.version = text;
    } else if (word == "namespace") {
      module_.cppNamespace = text;
      CheckName(text);
    } else if (word == "xml") {
      module_.xmlNamespace = TakeWord(text);
      module_.xmlPrefix = text;
    } else if (word == "unregistered") {
      module_.unregistered = SplitList(text);
    } else if (word == "include") {
      module_.includes = SplitList(text);
    } else if (word == "enum") {
      ParseEnumeration(text);
    } else if (word == "class" || word == "abstract") {
      // The second word is taken only after "abstract". For a plain class the text already begins
      // with the name.
      if (word == "abstract" && TakeWord(text) != "class") Fail("\"class\" is missing after \"abstract\"");
      ParseClass(text, word == "abstract");
    } else {
      Fail("\"" + word + "\" begins no line of a schema file");
    }
  }

  void ParseEnumeration(std::string const& text) {
    auto const colon = text.find(':');
    if (colon == std::string::npos) Fail("an enumeration needs a colon after its name");
    Enumeration& enumeration = module_.enumerations.emplace_back();
    enumeration.line = line_;
    enumeration.name = Trim(text.substr(0, colon));
    CheckName(enumeration.name);
    for (std::string item : SplitList(text.substr(colon + 1))) {
      std::string word;
      // A value may name its C++ word, as in "two-sided" as TwoSided. Without that the word is the
      // text with its first letter raised, so a text that is no C++ name needs the "as".
      if (auto const as = item.find(" as "); as != std::string::npos) {
        word = Trim(item.substr(as + 4));
        item = Trim(item.substr(0, as));
      }
      std::string const value = Unquote(item);
      if (word.empty()) word = Raise(value);
      CheckName(word);
      for (Value const& other : enumeration.values) {
        // Words are compared, not texts: the texts "on" and "On" both give the word "On" and are
        // refused.
        if (other.word == word) Fail("there are two values \"" + word + "\"");
      }
      enumeration.values.push_back({value, word});
    }
    if (enumeration.values.empty() || enumeration.values[0].text != "unset") {
      Fail("the first value of an enumeration is \"unset\"");
    }
  }

  // NAME [: BASE] [(OPTION, ...)]
  void ParseClass(std::string text, bool isAbstract) {
    // The class is added first and filled in place. The deque keeps this reference valid, and
    // ParseMember finds the class at the back.
    Class& parsed = module_.classes.emplace_back();
    parsed.line = line_;
    parsed.isAbstract = isAbstract;

    std::string options;
    if (auto const open = text.find('('); open != std::string::npos) {
      if (text.back() != ')') Fail("a closing parenthesis is missing");
      // Leaves out both parentheses: in "A (type B)" the size is 10 and the opening one stands at
      // 2, so 6 characters from position 3 give "type B".
      options = text.substr(open + 1, text.size() - open - 2);
      text = Trim(text.substr(0, open));
    }
    // The word ends at a blank, so a colon must be set off from the name: "Part: Base" would take
    // "Part:" as the name and fail.
    parsed.name = TakeWord(text);
    CheckName(parsed.name);
    parsed.base.name = "Object";
    if (TakePrefix(text, ":")) {
      parsed.base = ParseClassName(text);
    } else if (!text.empty()) {
      Fail("\"" + text + "\" after the name of the class");
    }
    // These are defaults that the options below may replace. A class Part gets the type
    // "PartType", or "PartBase" if it is abstract, and its direct base as the equivalent.
    parsed.typeName = parsed.name + (isAbstract ? "Base" : "Type");
    parsed.equivalent = parsed.base.name == "Object" ? "" : parsed.base.name;

    for (std::string option : SplitList(options)) {
      std::string const word = TakeWord(option);
      if (word == "type") {
        parsed.typeName = option;
      } else if (word == "equivalent") {
        parsed.equivalent = option == "none" ? "" : option;
      } else if (word == "formerly") {
        parsed.formerName = option;
      } else if (word == "optional") {
        parsed.optional.push_back(option);
      } else {
        Fail("a class has no option \"" + word + "\"");
      }
      // By now the option holds just its value, so this one check also refuses an option without a
      // value.
      CheckName(option);
    }
  }

  // NAME TYPE [= DEFAULT] [, OPTION ...], or a line of C++ after a "+"
  void ParseMember(std::string text) {
    Class& owner = module_.classes.back();
    if (text.starts_with("+")) {
      // Skips the plus and the blank after it. A plus alone gives an empty line in the class.
      owner.members.push_back(text.size() > 2 ? text.substr(2) : "");
      return;
    }
    Field& field = owner.fields.emplace_back();
    field.line = line_;
    field.name = TakeWord(text);
    // Put together before a dash is cleared from the name, so the text still shows the dash.
    field.text = field.name + ": " + text;
    if (field.name == "-") {
      field.name.clear();
    } else {
      CheckName(field.name);
    }
    std::vector<std::string> const items = SplitList(text);
    if (items.empty()) Fail("field \"" + field.name + "\" has no type");
    std::string type = items[0];
    // The equals sign needs a blank on both sides. In "vector = 0,0,1, required" SplitList has
    // already cut off "required" but kept the default whole, as its commas have no blank after
    // them.
    if (auto const equals = type.find(" = "); equals != std::string::npos) {
      field.defaultText = Unquote(Trim(type.substr(equals + 3)));
      type = Trim(type.substr(0, equals));
    }
    ParseType(field, type);
    for (std::size_t i = 1; i < items.size(); ++i) ParseOption(field, items[i]);
    // Comes last because a check may need the type, the default and the options together, as for
    // "stored".
    CheckOptions(field);
  }

  /// Refuses options that the field's type doesn't support: they would give wrong C++ or get lost.
  void CheckOptions(Field const& field) const {
    Kind const kind = field.kind;
    bool const isChild = HoldsChildren(kind);
    bool const isReference = HoldsReferences(kind);
    bool const isNumeric =
        kind == Kind::kInt || kind == Kind::kDouble || kind == Kind::kVector || kind == Kind::kMatrix;
    struct {
      char const* what;
      bool isGiven;
      bool fits;
    } const checks[] = {
        {"the name \"-\"", field.name.empty(), kind == Kind::kChildren},
        {"a length", field.length != 1, isNumeric || kind == Kind::kLogical},
        {"\"element\"", field.isElement, isNumeric || kind == Kind::kString},
        {"a default", !field.defaultText.empty(), !isChild && !isReference && kind != Kind::kExternal},
        {"a choice of classes", field.classes.size() > 1, isReference},
        {"\"allows\"", !field.allowed.empty(), kind == Kind::kEnumeration},
        {"\"stored\"", field.isStored, kind == Kind::kLogical && !field.defaultText.empty()},
        {"\"without id\"", field.isWithoutId, isChild},
        {"\"single forms\"", !field.singleName.empty(), kind == Kind::kChildren || kind == Kind::kUris},
    };
    // The names bind to the three members in the order of their declaration, and the first option
    // that is given but doesn't fit is reported.
    for (auto const& [what, isGiven, fits] : checks) {
      if (isGiven && !fits) Fail(what + std::string(" doesn't fit the type of field \"") + field.name + "\"");
    }
  }

  // Tries the references and children first, since only they may have more text after the type
  // word. A word that is no built-in type is taken as an enumeration, so a misspelt type is
  // reported by Link and not here.
  void ParseType(Field& field, std::string type) {
    static std::map<std::string, Kind> const values = {{"logical", Kind::kLogical}, {"int", Kind::kInt},
                                                       {"double", Kind::kDouble},   {"string", Kind::kString},
                                                       {"vector", Kind::kVector},   {"matrix", Kind::kMatrix},
                                                       {"transform", Kind::kMatrix}};
    static std::map<std::string, Kind> const references = {
        {"idref", Kind::kIdRef}, {"idrefs", Kind::kIdRefs}, {"uri", Kind::kUri},
        {"uris", Kind::kUris},   {"child", Kind::kChild},   {"children", Kind::kChildren}};

    field.isElement = TakePrefix(type, "element ");
    std::string word = TakeWord(type);
    if (auto const reference = references.find(word); reference != references.end()) {
      field.kind = reference->second;
      ParseTargets(field, type);
      return;
    }
    if (!type.empty()) Fail("\"" + type + "\" after the type \"" + word + "\"");
    if (word == "external") {
      field.kind = Kind::kExternal;
      return;
    }
    // The brackets belong to the word, so "double[3]" gives the length 3 and the type "double",
    // while a blank before the brackets is an error above.
    if (auto const bracket = word.find('['); bracket != std::string::npos) {
      field.length = ParseLength(word.substr(bracket));
      word.resize(bracket);
    }
    if (auto const value = values.find(word); value != values.end()) {
      field.kind = value->second;
      if (field.kind == Kind::kVector) field.length = 3;
      if (field.kind == Kind::kMatrix) field.length = 0;
      return;
    }
    CheckName(word);
    field.kind = Kind::kEnumeration;
    field.enumerationName = word;
  }

  // Takes empty brackets or one digit from 1 to 9: "[3]" gives '3' - '0' = 3, while "[0]" and
  // "[12]" are refused.
  int ParseLength(std::string const& brackets) const {
    if (brackets == "[]") return 0;
    if (brackets.size() == 3 && brackets[1] > '0' && brackets[1] <= '9' && brackets[2] == ']') {
      return brackets[1] - '0';
    }
    Fail("\"" + brackets + "\" is no length; write [] or [3]");
  }

  void ParseTargets(Field& field, std::string text) const {
    // A child without a class has the class of its own name. For a field written as a dash the
    // name is already empty, so the list of classes stays empty.
    if (text.empty() && HoldsChildren(field.kind)) text = field.name;
    // Link leaves Object without a target, so "any" sets no particular class.
    if (text == "any") text = "Object";
    while (!text.empty()) {
      field.classes.push_back(ParseClassName(TakeWord(text)));
      // For "A | B" the first word is "A" and the rest "| B", from which the bar is cut before the
      // next round. The bar needs a blank before it, or it would become part of the name.
      if (!text.empty() && !TakePrefix(text, "|")) Fail("several classes are separated by \"|\"");
    }
  }

  ClassName ParseClassName(std::string const& text) const {
    ClassName result;
    // "classification:AdminClass" gives the space "classification" and the name "AdminClass".
    // Without a colon the space stays empty, which means the file's own namespace.
    auto const colon = text.find(':');
    if (colon != std::string::npos) result.space = text.substr(0, colon);
    result.name = colon == std::string::npos ? text : text.substr(colon + 1);
    CheckName(result.name);
    return result;
  }

  // The option is a copy because TakePrefix cuts the keyword off and leaves the value in it.
  void ParseOption(Field& field, std::string option) const {
    if (option == "required") {
      field.isRequired = true;
    } else if (option == "deprecated") {
      field.isDeprecated = true;
    } else if (option == "without id") {
      field.isWithoutId = true;
    } else if (option == "stored") {
      field.isStored = true;
    } else if (option == "single forms") {
      field.singleName = field.name;
    } else if (TakePrefix(option, "single forms of ")) {
      field.singleName = option;
    } else if (TakePrefix(option, "named ")) {
      field.accessorName = option;
    } else if (TakePrefix(option, "plural ")) {
      field.accessorPlural = option;
    } else if (TakePrefix(option, "allows ")) {
      if (option.size() < 2 || option.front() != '(' || option.back() != ')')
        Fail("\"allows\" needs parentheses");
      // The parentheses kept the commas between the values from splitting the field's options, so
      // the list is split here.
      for (std::string const& value : SplitList(option.substr(1, option.size() - 2))) {
        field.allowed.push_back(Unquote(value));
      }
    } else {
      Fail("a field has no option \"" + option + "\"");
    }
  }

  /// The items between commas. A comma without a blank after it, or one in quotes or parentheses, is text.
  std::vector<std::string> SplitList(std::string const& text) const {
    std::vector<std::string> items;
    std::string item;
    bool isQuoted = false;
    int depth = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
      char const c = text[i];
      if (c == '"') isQuoted = !isQuoted;
      // Parentheses inside quotes are text and don't change the depth.
      if (!isQuoted) depth += c == '(' ? 1 : c == ')' ? -1 : 0;
      bool const isEnd = c == ',' && (i + 1 == text.size() || text[i + 1] == ' ');
      if (isEnd && !isQuoted && depth == 0) {
        items.push_back(Trim(item));
        item.clear();
      } else {
        item += c;
      }
    }
    if (isQuoted) Fail("a closing quote is missing");
    if (depth != 0) Fail("the parentheses don't match");
    // Text after the last comma is an item only if it isn't blank, so "a, b," gives two items. A
    // gap in the middle, as in "a, , b", leaves an empty item and fails below.
    if (!Trim(item).empty()) items.push_back(Trim(item));
    if (std::find(items.begin(), items.end(), "") != items.end()) Fail("nothing stands before a comma");
    return items;
  }

  // Quotes let a value hold a comma followed by a blank. Nothing is unescaped, and a text without
  // quotes at both ends is returned as it is.
  std::string Unquote(std::string const& text) const {
    if (text.size() < 2 || text.front() != '"' || text.back() != '"') return text;
    return text.substr(1, text.size() - 2);
  }

  void CheckName(std::string const& name) const {
    if (!IsCppName(name)) Fail("\"" + name + "\" is no name");
  }

  Module module_;
  std::vector<Line> lines_;
  // The line being read, for Fail. ReadLines counts physical lines in it, and Run then sets it to
  // the number stored with each logical line.
  int line_ = 0;
};

}  // namespace

Module Parse(std::string const& file, std::string const& text) { return Parser(file, text).Run(); }

}  // namespace schema_compiler
