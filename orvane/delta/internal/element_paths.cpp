#include "orvane/delta/internal/element_paths.h"

#include <algorithm>

#include "orvane/delta/internal/labels.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/schema60/main.h"

namespace orvane_api {
namespace {

std::u16string GetName(Object const* owner, Object const* child) {
  String prefix;
  String const& name = GetChildElementName(owner, child, &prefix);
  std::u16string written(prefix.View());
  if (!written.empty()) written += u':';
  return written += name.View();
}

/// The XPath condition for an attribute's value, or for its absence. Empty for a text that XPath can't quote.
std::u16string MakeCondition(std::u16string const& attribute, String const& value) {
  std::u16string const text(value.View());
  if (text.empty()) return u"[not(@" + attribute + u")]";
  char16_t const quote = text.find(u'\'') == text.npos ? u'\'' : u'"';
  return text.find(quote) == text.npos ? u"[@" + attribute + u"=" + quote + text + quote + u"]" : u"";
}

/// The condition that finds user data by its name, or an `ApplicationRef` by its application and label. Empty
/// for other elements, and for texts that XPath can't quote.
std::u16string GetCondition(Object* element) {
  if (IsApplicationRef(element)) {
    ApplicationLabels::Label const label(element);
    std::u16string const application = MakeCondition(u"application", label.application);
    std::u16string const text = MakeCondition(u"label", label.label);
    return application.empty() || text.empty() ? u"" : application + text;
  }
  bool const isValue = element->Is(orvane60::orvaneClassUserValue);
  if (!isValue && !element->Is(orvane60::orvaneClassUserData)) return {};
  return MakeCondition(isValue ? u"title" : u"type", GetUserDataName(element));
}

/// The length of a path's first step. A "/" in quotes belongs to a name.
std::size_t GetStepLength(std::u16string_view path) {
  std::size_t end = path.find_first_of(u"/'\"");
  while (end != path.npos && path[end] != u'/') {
    end = path.find(path[end], end + 1);
    if (end != path.npos) end = path.find_first_of(u"/'\"", end + 1);
  }
  return std::min(end, path.size());
}

/// Follows the element name in a step that counts only elements without labels.
constexpr std::u16string_view kUnlabelled = u"[not(ApplicationRef)]";

/// Follows the element name in a step that counts only elements with a certain label.
constexpr std::u16string_view kLabelled = u"[ApplicationRef[";

/// The length of what `MakeCondition` writes for an attribute, if a text starts with that; else 0.
std::size_t GetConditionLength(std::u16string_view text, std::u16string const& attribute) {
  std::u16string const none = MakeCondition(attribute, String()), start = u"[@" + attribute + u"=";
  if (text.starts_with(none)) return none.size();
  if (!text.starts_with(start) || text.size() == start.size()) return 0;
  std::size_t const end = text.find(text[start.size()], start.size() + 1);
  return end != text.npos && text.substr(end + 1).starts_with(u']') ? end + 2 : 0;
}

/// Ends the conditions for a label that the master has in several versions: then no other version is meant.
/// XPath finds the same elements without it.
constexpr std::u16string_view kExactly = u"[@label]";

/// The position of the label's version in a step's name; the end of the name if it has no such condition.
std::size_t FindVersion(std::u16string_view name) {
  std::size_t place = name.find(kLabelled);
  if (place == name.npos) return name.size();
  place += kLabelled.size() - 1;
  for (char16_t const* attribute : {u"application", u"label"}) {
    std::size_t const length = GetConditionLength(name.substr(place), attribute);
    if (length == 0) return name.size();
    place += length;
  }
  std::size_t const length = GetConditionLength(name.substr(place), u"version");
  return length > 0 && name.substr(place + length) == u"]" ? place : name.size();
}

VectorOf<Object*> GetUnlabelled(VectorOf<Object*> elements) {
  std::erase_if(elements, [](Object* element) { return !GetApplicationRefs(element).empty(); });
  return elements;
}

std::u16string MakeStep(std::u16string const& name, std::size_t place) {
  std::string const digits = std::to_string(place);
  return (name + u'[').append(digits.begin(), digits.end()) += u']';
}

/// Splits "UserValue[3]", where the name can have conditions; returns false for anything else.
bool ReadStep(std::u16string_view step, std::u16string& name, std::size_t& place) {
  std::size_t const bracket = step.rfind(u'[');
  if (bracket == 0 || bracket == step.npos || step.back() != u']') return false;
  std::u16string_view const digits = step.substr(bracket + 1, step.size() - bracket - 2);
  if (digits.empty() || digits.size() > 9 || digits.find_first_not_of(u"0123456789") != digits.npos)
    return false;
  place = 0;
  for (char16_t digit : digits) place = 10 * place + (digit - u'0');
  name = step.substr(0, bracket);
  return place > 0;
}

/// Whether a step's name has no condition, except that the element has no label.
bool IsPlain(std::u16string_view name) {
  std::size_t const condition = name.find(u'[');
  return condition == name.npos || name.substr(condition) == kUnlabelled;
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
    children.steps[child] = MakeStep(name, siblings.size());
  }
  if (skipsLabelled_) {
    for (auto const& [name, siblings] : children.byName) {
      VectorOf<Object*> const unlabelled = GetUnlabelled(siblings);
      if (unlabelled.size() == siblings.size()) continue;
      std::size_t place = 0;
      for (Object* child : unlabelled)
        children.steps[child] = MakeStep(name + std::u16string(kUnlabelled), ++place);
    }
    GetLabelled(children);
  }
  auto const hasLabels = [](auto const& siblings) { return IsApplicationRef(siblings.second[0]); };
  if (!hasNamedUserData_ && std::ranges::none_of(children.byName, hasLabels)) return children;
  for (auto const& [step, elements] : GetNamed(children)) {
    if (!hasNamedUserData_ && !IsApplicationRef(elements[0])) continue;
    for (std::size_t i = 0; i < elements.size(); ++i) {
      std::u16string& ownStep = children.steps[elements[i]];
      // Keep a step that counts only elements without labels: labelled ones don't shift its position.
      bool const isApart = ownStep.find(kUnlabelled) != ownStep.npos;
      if (elements.size() == 1) {
        ownStep = step;
      } else if (!isApart) {
        ownStep = MakeStep(step, i + 1);
      }
    }
  }
  return children;
}

VectorOf<Object*> const& ElementPaths::GetSiblings(Children& children, std::u16string const& name) {
  if (name.ends_with(kUnlabelled) && !children.byName.contains(name)) {
    std::u16string const plainName = name.substr(0, name.size() - kUnlabelled.size());
    children.byName[name] = GetUnlabelled(children.byName[plainName]);
  }
  return children.byName[name];
}

ElementPaths::Index& ElementPaths::GetNamed(Children& children) {
  if (children.named) return *children.named;
  Index& named = children.named.emplace();
  for (auto const& [name, elements] : children.byName) {
    for (Object* element : elements) {
      std::u16string const condition = GetCondition(element);
      if (!condition.empty()) named[name + condition].push_back(element);
    }
  }
  return named;
}

ElementPaths::Index& ElementPaths::GetLabelled(Children& children) {
  if (children.labelled) return *children.labelled;
  Index& labelled = children.labelled.emplace();
  VectorOf<std::u16string> mixed;  // labels that elements have in several versions
  auto const add = [&](std::u16string const& step, Object* element) {
    VectorOf<Object*>& namesakes = labelled[step];
    if (namesakes.empty() || namesakes.back() != element) namesakes.push_back(element);
    return namesakes.size();
  };
  for (auto const& [name, elements] : children.byName) {
    for (Object* element : elements) {
      for (Object* applicationRef : GetApplicationRefs(element)) {
        std::u16string const condition = GetCondition(applicationRef);
        std::u16string const version =
            MakeCondition(u"version", ApplicationLabels::Label(applicationRef).version);
        if (condition.empty() || version.empty()) continue;
        std::u16string const label = name + u"[ApplicationRef" + condition;
        std::u16string const step = label + version + u"]";
        std::size_t const place = add(step, element);
        children.steps[element] = MakeStep(step, place);
        if (add(label + u"]", element) != place) mixed.push_back(label);
      }
    }
  }
  for (std::u16string const& label : mixed) {
    auto const ofAnyVersion = labelled.find(label + u"]");
    if (ofAnyVersion == labelled.end()) continue;
    for (Object* element : ofAnyVersion->second) {
      std::u16string& step = children.steps[element];
      if (step.starts_with(label)) step.insert(step.rfind(u"]["), kExactly);
    }
    labelled.erase(ofAnyVersion);
  }
  return labelled;
}

bool ElementPaths::TellsLabel(Object* element) {
  return GetChildren(element->GetOwner()).steps[element].find(kLabelled) != std::u16string::npos;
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

Object* ElementPaths::Follow(Object*& start, std::u16string_view path, bool& isPath) {
  Object* element = start;
  while (!path.empty()) {
    std::u16string_view const step = path.substr(0, GetStepLength(path));
    path.remove_prefix(std::min(step.size() + 1, path.size()));
    std::u16string name;
    std::size_t place;
    isPath = ReadStep(step, name, place) && IsPlain(name);
    if (isPath && element) {
      VectorOf<Object*> const& siblings = GetSiblings(GetChildren(element), name);
      element = place <= siblings.size() ? siblings[place - 1] : nullptr;
    } else if (!isPath) {
      element = element ? FindNamed(element, step, start, isPath) : nullptr;
      if (!element) return nullptr;
    }
  }
  return element;
}

Object* ElementPaths::FindNamed(Object* owner, std::u16string_view step, Object*& start, bool& isPath) {
  std::u16string name;
  std::size_t place;
  bool const isCounted = ReadStep(step, name, place);
  if (!isCounted) name = step;
  Children& children = GetChildren(owner);
  std::size_t const exactly = name.rfind(kExactly);
  bool const isExact = exactly != name.npos && exactly + kExactly.size() + 1 == name.size();
  if (isExact) name.erase(exactly, kExactly.size());
  std::size_t const version = FindVersion(name);
  bool const isLabelled = version < name.size();
  Index& index = isLabelled ? GetLabelled(children) : GetNamed(children);
  // As in `ApplicationLabels`, a label of another version fits if no element has this one. But all elements
  // with the label must have one version, here and in the master, or the number would count the wrong ones.
  if (isLabelled && isCounted && !isExact && index[name].empty()) name.replace(version, name.npos, u"]");
  VectorOf<Object*> const& found = index[name];
  if (isCounted) {
    isPath = isLabelled || !found.empty();  // an XPath expression finds no more either
    Object* const element = place <= found.size() ? found[place - 1] : nullptr;
    if (isLabelled && element) start = element;
    return element;
  }
  isPath = found.size() == 1;
  if (!isPath) return nullptr;
  if (!IsApplicationRef(found[0])) start = found[0];
  return found[0];
}

}  // namespace orvane_api
