#include "orvane/delta/internal/element_paths.h"

#include "orvane/core/internal/unicode.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/trees/children.h"

namespace orvane_api {
namespace {

std::u16string GetName(Object const* owner, Object const* child) {
  String prefix;
  String const& name = GetChildElementName(owner, child, &prefix);
  std::u16string written(prefix.View());
  if (!written.empty()) written += u':';
  return written += name.View();
}

/// Splits "UserValue[3]"; answers false for anything else.
bool ReadStep(std::u16string_view step, std::u16string& name, std::size_t& place) {
  std::size_t const bracket = step.find(u'[');
  if (bracket == 0 || bracket == step.npos || step.back() != u']') return false;
  std::u16string_view const digits = step.substr(bracket + 1, step.size() - bracket - 2);
  if (digits.empty() || digits.size() > 9 || digits.find_first_not_of(u"0123456789") != digits.npos)
    return false;
  place = 0;
  for (char16_t digit : digits) place = 10 * place + (digit - u'0');
  name = step.substr(0, bracket);
  return place > 0;
}

}  // namespace

ElementPaths::Children& ElementPaths::GetChildren(Object* owner) {
  auto const [known, isNew] = known_.try_emplace(owner);
  Children& children = known->second;
  if (!isNew) return children;
  TreeWalker walker;
  walker.Enter(owner);
  while (Object* child = walker.Next()) {
    std::u16string const name = GetName(owner, child);
    VectorOf<Object*>& siblings = children.byName[name];
    siblings.push_back(child);
    String const place = String::Format("[%d]", static_cast<int>(siblings.size()));
    children.steps[child] = name + std::u16string(place.View());
  }
  return children;
}

String ElementPaths::Write(Object const* from, Object* to) {
  VectorOf<std::u16string const*> steps;
  for (Object* element = to; element != from; element = element->GetOwner()) {
    steps.push_back(&GetChildren(element->GetOwner()).steps[element]);
  }
  std::u16string path;
  for (auto step = steps.rbegin(); step != steps.rend(); ++step) {
    if (!path.empty()) path += u'/';
    path += **step;
  }
  return String(path);
}

Object* ElementPaths::Follow(Object* from, std::u16string_view path, bool& isPath) {
  Object* element = from;
  while (!path.empty()) {
    std::size_t const end = std::min(path.find(u'/'), path.size());
    std::u16string name;
    std::size_t place;
    isPath = ReadStep(path.substr(0, end), name, place);
    if (!isPath) return nullptr;
    if (element) {
      VectorOf<Object*> const& siblings = GetChildren(element).byName[name];
      element = place <= siblings.size() ? siblings[place - 1] : nullptr;
    }
    path.remove_prefix(std::min(end + 1, path.size()));
  }
  return element;
}

}  // namespace orvane_api
