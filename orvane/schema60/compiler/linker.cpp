/*
 * Turns the names in a parsed vocabulary into pointers, checks the rules that span modules, and
 * works out the order of classes and the modules each header needs. Run works in passes: it enters
 * the classes and enumerations in two maps, resolves names through them, orders classes and
 * collects needed modules, and last looks for circles among modules. Each pass relies on what the
 * earlier ones stored. The results are plain pointers into the vocabulary's deques, so its
 * modules, classes and enumerations must stay in place afterwards. The first fault ends the work
 * with a SchemaError.
 */
#include "orvane/schema60/compiler/linker.h"

#include <algorithm>
#include <regex>
#include <set>
#include <sstream>
#include <utility>

#include "orvane/schema60/compiler/naming.h"

namespace schema_compiler {
namespace {

/// Modules of other C++ namespaces can also use the enumerations of this one.
constexpr char kCommonNamespace[] = "orvane60";

template <typename Items, typename Item>
bool Contains(Items const& items, Item const& item) {
  return std::find(items.begin(), items.end(), item) != items.end();
}

/// Whether a field's default has the right numbers for its type. Always true for texts.
bool HoldsNumbers(Field const& field) {
  if (field.kind == Kind::kString) return true;
  // Neither pattern takes blanks, a plus sign or an exponent, so "-1.5" is a real number here and
  // "1e3" is not.
  static std::regex const whole("-?[0-9]+");
  static std::regex const real("-?[0-9]+([.][0-9]+)?");
  std::regex const& number = field.kind == Kind::kInt || field.kind == Kind::kLogical ? whole : real;
  std::istringstream numbers(field.defaultText);
  std::string next;
  int count = 0;
  for (; std::getline(numbers, next, ','); ++count) {
    if (!std::regex_match(next, number)) return false;
  }
  // A length of 0 takes any count. A vector has length 3, so "0,0,1" is counted as 3 and passes,
  // while "0,1" is counted as 2 and fails.
  return field.length == 0 || count == field.length;
}

class Linker {
 public:
  explicit Linker(Vocabulary& vocabulary) : vocabulary_(vocabulary) {}

  void Run() {
    // A name may refer to a module that comes later in the vocabulary, so all modules are indexed
    // before the first name is looked up.
    for (Module& module : vocabulary_) Index(module);
    for (Module& module : vocabulary_) {
      for (Class& linked : module.classes) LinkClass(linked);
    }
    for (Module& module : vocabulary_) {
      // Order refuses a circle of bases inside the module before CheckBases walks up those bases.
      for (Class const& linked : module.classes) Order(module, linked);
      for (Class const& linked : module.classes) CheckBases(linked);
      FindNeeded(module);
    }
    // This follows the needed lists of other modules, so it has to wait until FindNeeded has
    // filled them all.
    for (Module const& module : vocabulary_) CheckNeeded(module, {});
  }

 private:
  using Key = std::pair<std::string, std::string>;  // namespace and name

  void Index(Module& module) {
    for (Enumeration& enumeration : module.enumerations) {
      enumeration.module = &module;
      // Enumerations are told apart by C++ namespace and classes by XML namespace, so modules that
      // share one can't both declare the same name in it.
      if (!enumerations_.emplace(Key{module.cppNamespace, enumeration.name}, &enumeration).second) {
        Fail(module, enumeration.line, "there are two enumerations \"" + enumeration.name + "\"");
      }
    }
    for (Class& indexed : module.classes) {
      indexed.module = &module;
      if (!classes_.emplace(Key{module.xmlNamespace, indexed.name}, &indexed).second) {
        Fail(module, indexed.line, "there are two classes \"" + indexed.name + "\"");
      }
    }
  }

  void LinkClass(Class& linked) {
    LinkName(linked, linked.line, linked.base);
    std::set<std::string> names;
    for (Field& field : linked.fields) {
      // Children without a field of their own have an empty name, and a class may have several of
      // them.
      if (!field.name.empty() && !names.insert(field.name).second) {
        Fail(*linked.module, field.line, linked.name + " has two fields \"" + field.name + "\"");
      }
      for (ClassName& name : field.classes) LinkName(linked, field.line, name);
      // CheckDefault reads the values of the linked enumeration, so the link has to be made first.
      if (field.kind == Kind::kEnumeration) LinkEnumeration(linked, field);
      CheckDefault(linked, field);
    }
  }

  // A base has to be found here. Other names may instead stand in the module's unregistered list,
  // and then keep a null target. The base is recognised by its address, so the caller must pass
  // the class's own member and not a copy.
  void LinkName(Class const& user, int line, ClassName& name) {
    // Object is not looked up. Its target stays null, and a null target is what ends a walk up the
    // bases.
    if (name.name == "Object") return;
    auto const found = classes_.find({XmlNamespace(name.space, *user.module), name.name});
    if (found != classes_.end()) {
      name.target = found->second;
    } else if (&name == &user.base || !Contains(user.module->unregistered, name.name)) {
      Fail(*user.module, line, "there is no class \"" + name.name + "\"");
    }
  }

  void LinkEnumeration(Class const& user, Field& field) {
    // The module's own namespace comes first, so its enumeration wins over a common one of the
    // same name.
    for (std::string const& cppNamespace : {user.module->cppNamespace, std::string(kCommonNamespace)}) {
      auto const found = enumerations_.find({cppNamespace, field.enumerationName});
      if (found == enumerations_.end()) continue;
      field.enumeration = found->second;
      return;
    }
    Fail(*user.module, field.line, "there is no type or enumeration \"" + field.enumerationName + "\"");
  }

  /// Checks that what a class tells about its bases is true of one of them.
  void CheckBases(Class const& derived) const {
    // The walk starts at the direct base, so a class can't satisfy a check with its own name or
    // fields. It ends at the first base that fits, or fails when the bases run out.
    auto const check = [&](std::string const& what, auto const& isTrueOf) {
      Class const* base = derived.base.target;
      while (base && !isTrueOf(*base)) base = base->base.target;
      if (!base) Fail(*derived.module, derived.line, "no base of " + derived.name + " " + what);
    };
    if (!derived.equivalent.empty()) {
      check("is \"" + derived.equivalent + "\"",
            [&](Class const& base) { return base.name == derived.equivalent; });
    }
    for (std::string const& attribute : derived.optional) {
      check("requires \"" + attribute + "\"", [&](Class const& base) {
        return std::any_of(base.fields.begin(), base.fields.end(),
                           [&](Field const& field) { return field.isRequired && field.name == attribute; });
      });
    }
  }

  // An enumeration's default must be one of its texts, and that of a single logical "true" or
  // "false". For other fields the list of texts stays empty and HoldsNumbers decides.
  void CheckDefault(Class const& owner, Field const& field) {
    std::vector<std::string> texts;
    if (field.kind == Kind::kLogical && field.length == 1) texts = {"true", "false"};
    if (field.enumeration) {
      for (Value const& value : field.enumeration->values) texts.push_back(value.text);
    }
    bool const isRight = texts.empty() ? HoldsNumbers(field) : Contains(texts, field.defaultText);
    // An empty text means that the field has no default, though HoldsNumbers would refuse it for a
    // single number.
    if (!field.defaultText.empty() && !isRight) {
      Fail(*owner.module, field.line, "\"" + field.name + "\" can't be \"" + field.defaultText + "\"");
    }
    for (std::string const& allowed : field.allowed) {
      if (!Contains(texts, allowed)) {
        Fail(*owner.module, field.line, "\"" + field.enumerationName + "\" has no value \"" + allowed + "\"");
      }
    }
  }

  // Appends the base first by recursion: if C derives from B and B from A, a call for C appends A,
  // B, C, and later calls for A and B return at once. A base of another module is not added, since
  // that module orders its own classes.
  void Order(Module& module, Class const& next) {
    if (next.module != &module || Contains(module.ordered, &next)) return;
    // The set holds the classes whose bases are still being ordered, so meeting one of them again
    // means a circle.
    if (!open_.insert(&next).second) Fail(module, next.line, "\"" + next.name + "\" derives from itself");
    if (next.base.target) Order(module, *next.base.target);
    open_.erase(&next);
    module.ordered.push_back(&next);
  }

  /// A header needs the modules of its classes' bases and of the enumerations that accessors return.
  void FindNeeded(Module& module) {
    auto const need = [&module](Module const* other) {
      if (other != &module && !Contains(module.needed, other)) module.needed.push_back(other);
    };
    for (Class const& user : module.classes) {
      if (user.base.target) need(user.base.target->module);
      for (Field const& field : user.fields) {
        if (field.enumeration) need(field.enumeration->module);
      }
    }
    // Sorting keeps the list from depending on the order in which classes and fields mention the
    // modules.
    std::sort(module.needed.begin(), module.needed.end(), [](auto a, auto b) { return a->name < b->name; });
  }

  // Each call gets its own copy of the path, which therefore holds just the modules that lead to
  // this one. Two modules may both need a third; only a module that turns up again on its own path
  // is a circle.
  void CheckNeeded(Module const& module, std::vector<Module const*> path) {
    if (Contains(path, &module)) Fail(module, 1, "the module needs a module that needs it in turn");
    path.push_back(&module);
    for (Module const* needed : module.needed) CheckNeeded(*needed, path);
  }

  [[noreturn]] void Fail(Module const& module, int line, std::string const& reason) const {
    throw SchemaError(module.file, line, reason);
  }

  Vocabulary& vocabulary_;
  std::map<Key, Class const*> classes_;
  std::map<Key, Enumeration const*> enumerations_;
  std::set<Class const*> open_;
};

}  // namespace

void Link(Vocabulary& vocabulary) { Linker(vocabulary).Run(); }

}  // namespace schema_compiler
