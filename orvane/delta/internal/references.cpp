#include "orvane/delta/internal/references.h"

#include "orvane/core/internal/codes.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/writing/native_writer.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/values/reference_values.h"

namespace orvane_api {
namespace {

// Around the path or expression of an element in a document of the format.
constexpr std::u16string_view kLocatorStart = u"#ORVANE(ORVANE-doc/";
constexpr std::u16string_view kLocatorEnd = u")";
// Around the id of the element where such a path starts.
constexpr std::u16string_view kIdStart = u"//*[@id='";
constexpr std::u16string_view kIdEnd = u"']";

/// Whether "#" and the id are read as a reference to this id, also in a list and within a locator.
bool IsUnambiguous(std::u16string_view id) {
  return !id.empty() && id.find_first_of(u" \t\r\n%#/\\()[]'\"") == id.npos && id.find(u"-doc") == id.npos;
}

String MakeLocator(std::u16string_view path) {
  return EscapeLocator(String(std::u16string(kLocatorStart).append(path).append(kLocatorEnd)));
}

/// The text of a reference without what `MakeLocator` puts around it; false when it is no such text.
bool ReadLocator(std::u16string_view text, std::u16string_view& path) {
  if (!text.starts_with(kLocatorStart) || !text.ends_with(kLocatorEnd)) return false;
  path = text.substr(kLocatorStart.size(), text.size() - kLocatorStart.size() - kLocatorEnd.size());
  return true;
}

/// Whether the element's id is written into its document, and leads to no other element.
bool HasOwnId(Object* element) {
  ObjectAccessGuard store(element);
  StoredId const id = store->GetStoredId();
  return !id.IsEmpty() && IsWrittenWithId(*store) && store->ResolveId(id) == element;
}

/// Whether a path can start at an element: its id must fit into quotes, and into a locator without escapes.
bool CanStartPath(Object* element) {
  return HasOwnId(element) &&
         element->GetId().View().find_first_of(u" \t\r\n%#\\'") == std::u16string_view::npos;
}

}  // namespace

bool IsFoundById(Object* element) {
  if (!HasOwnId(element)) return false;
  return ObjectAccessGuard(element)->GetStoredId().IsNumber() || IsUnambiguous(element->GetId().View());
}

void WarnOfMissingTargets(ClassData const& owner, FieldData const& value, Object const* other,
                          Result& result) {
  auto const isMissing = [&](StoredId id) {
    if (owner.ResolveId(id) || ObjectAccessGuard(other)->ResolveId(id)) return false;
    String const text = "#" + id.ToString();
    std::u16string_view path;
    if (ReadLocator(text.View(), path)) return false;
    // The text may name another member of the document's package.
    return !IsInPackage(text) || !IsInPackage(GetHomePointer(other->GetRoot()));
  };
  WarnOfMissing(owner, value, isMissing, result);
}

// --- Writing ---

String IdReferenceWriter::Write(Object* element) {
  if (IsFoundById(element)) return "#" + element->GetId();
  if (element == master_) return MakeLocator(u".");
  Object* base = element;
  while (base != master_ && !CanStartPath(base)) base = base->GetOwner();
  std::u16string path;
  if (base != master_) {
    path = kIdStart;
    path += base->GetId().View();
    path += kIdEnd;
    if (base != element) path += u'/';
  }
  return MakeLocator(path.append(paths_.Write(base, element).View()));
}

String LabelReferenceWriter::Write(Object* element) {
  String& text = written_[element];
  if (!text.IsEmpty()) return text;
  // With an id like "id5", other programs could find an element of the document that has it by chance. The
  // prefix also tells `Apply` that references don't follow ids.
  String const id = freeIds_.Take("master");
  Explain(id, element);
  return text = "#" + id;
}

String LabelReferenceWriter::WriteId(Object* element) {
  if (!IsFoundById(element)) return Write(element).Substring(1);
  if (explained_.insert(element).second) Explain(element->GetId(), element);
  return element->GetId();
}

void LabelReferenceWriter::Explain(String const& id, Object* element) {
  auto const findBase = [&](auto isBase) {
    Object* base = element;
    while (base != master_ && !isBase(base)) base = base->GetOwner();
    return base;
  };
  // Of several elements with one label, the first is the base only if its step can't name the label, or if no
  // owner has a label that is unique.
  Object* base = findBase([&](Object* each) {
    return labels_.IsAlone(each) || (labels_.IsFound(each) && !paths_.TellsLabel(each));
  });
  if (base == master_) base = findBase([&](Object* each) { return labels_.IsFound(each); });

  orvane60::ExternalReference* const made = delta_.AddExternalReference();
  made->SetId(id);
  if (base != master_) {
    for (Object* applicationRef : GetApplicationRefs(base)) {
      Object* copy = nullptr;
      applicationRef->Copy(copy, 0);
      made->AddElement(copy);
    }
    if (writesTypes_ || labels_.NeedsType(base)) made->SetType(base->GetClassName());
  }
  if (base != element) made->SetSelect(paths_.Write(base, element));
}

// --- Reading ---

namespace {

/// Whether an element of a delta is one that an operation carries.
bool IsCarried(Object const* element) {
  for (Object* owner = element->GetOwner(); owner; owner = owner->GetOwner()) {
    if (owner->IsSubClass(orvane60::orvaneClassDeltaOperation)) return true;
  }
  return false;
}

Result NothingSelected(String const& reference) {
  return Result(kNothingSelected, ErrorSeverity::Warning, "No objects selected: " + reference);
}

/// Whether an element can have the class that a delta names. It is generic if the schema that describes it
/// isn't loaded here.
bool CanBe(Object* element, String const& className) {
  return element->IsSubClass(className) || ObjectAccessGuard(element)->GetClass()->IsGeneric();
}

bool IsExternalReference(Object const* element) {
  return element->Is(orvane60::orvaneClassExternalReference);
}

}  // namespace

Object* ReferenceReader::Find(Reference const& reference, Use use, Result& result) {
  Handle const& handle = reference.GetHandle();
  if (!handle.IsObject() && handle.GetData()) {
    result.AddError(kFailure, "Invalid handle");
    return nullptr;
  }
  Object* const known = handle.GetObject();
  if (known && known->GetRoot() == target_->GetRoot()) return known;

  std::u16string_view const text = reference.GetString().View();
  std::u16string_view path;
  bool const isPath = ReadLocator(text, path);
  String const id(isPath ? path : GetNamedId(text));
  Object* carried = known && known->GetRoot() == &delta_ ? known : delta_.ResolveId(id);
  if (carried && IsExternalReference(carried)) {
    return Choose(FindByLabel(carried, result), use, reference, result,
                  [&](Object* element) { return labels_->IsFound(element); });
  }
  bool const isOther = carried && !IsCarried(carried);  // an operation, or a group of them
  if (isOther || use == kRemoval) carried = nullptr;
  if (carried && use == kValue) return carried;
  if (Object* old = target_->ResolveId(id)) return old;
  if (carried) return carried;
  if (isOther) {
    result.AddError(kFailure, "ExternalReference element expected but not found");
    return nullptr;
  }
  Result problem;
  Found const found = isPath ? FindByPath(target_, id, problem) : Found();
  if (!found.element) result.Merge(problem.HasError() ? problem : NothingSelected(reference.GetString()));
  return Choose(found, use, reference, result, IsFoundById);
}

/// An operation names an element by its id or label, if it has one. So if a path finds such an element by its
/// position, it isn't the one to remove.
template <class HasName>
Object* ReferenceReader::Choose(Found found, Use use, Reference const& reference, Result& result,
                                HasName hasName) {
  if (use != kRemoval) return found.element;
  for (Object* element = found.element; element != found.start; element = element->GetOwner()) {
    if (!hasName(element)) continue;
    result.AddError(kFailure, "Another element has come to this place: " + reference.GetString());
    return nullptr;
  }
  return found.element;
}

ReferenceReader::Found ReferenceReader::FindByPath(Object* base, String const& path, Result& result) {
  std::u16string_view steps = path.View();
  if (steps == u".") return {base, base};
  Object* start = base;
  if (steps.starts_with(kIdStart)) {
    steps.remove_prefix(kIdStart.size());
    std::size_t const end = std::min(steps.find(kIdEnd), steps.size());
    start = target_->ResolveId(String(steps.substr(0, end)));
    steps.remove_prefix(std::min(end + kIdEnd.size() + 1, steps.size()));
  }
  bool isPath = true;
  Object* const found = start ? paths_.Follow(start, steps, isPath) : nullptr;
  if (isPath) return found ? Found{found, start} : Found();

  Array<Object*> selected;
  result.Merge(base->SelectElements(path, selected));
  return selected.GetSize() > 0 ? Found{selected[0], selected[0]} : Found();
}

ReferenceReader::Found ReferenceReader::FindByLabel(Object* externalReference, Result& result) {
  auto const [known, isNew] = found_.try_emplace(externalReference);
  if (!isNew) return known->second;
  auto& external = static_cast<orvane60::ExternalReference&>(*externalReference);
  if (!labels_) labels_ = std::make_unique<ApplicationLabels>(target_);

  auto const warnOfMissing = [&] {
    result.AddError(kFailure, ErrorSeverity::Warning,
                    "Missing ApplicationRef in Master Document, element id " + externalReference->GetId());
  };
  Object* base = nullptr;
  String const type = external.GetType();
  VectorOf<Object*> const applicationRefs = GetApplicationRefs(externalReference);
  for (Object* applicationRef : applicationRefs) {
    Object* const labelled = labels_->Find(ApplicationLabels::Label(applicationRef), type);
    bool const isMeant = labelled && (type.IsEmpty() || type == labelled->GetClassName());
    if (!base || isMeant) base = labelled;
    if (isMeant) break;
  }
  if (!base) {
    warnOfMissing();
    if (!applicationRefs.empty()) return {};
    base = target_;
  }
  String const select = external.GetSelect();
  Result ignored;
  Found found = select.IsEmpty() ? Found{base, base} : FindByPath(base, select, ignored);
  if (!found.element) {
    result.AddError(kFailure, "Failed to select sub-elements.");
  } else if (!type.IsEmpty() && !CanBe(base, type) && !CanBe(found.element, type)) {
    warnOfMissing();  // the element is gone, and one of another class has its label
    found = {};
  }
  return known->second = found;
}

}  // namespace orvane_api
