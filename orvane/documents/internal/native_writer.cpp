/*
 * Writes a tree of objects as XML. Write first passes through the tree to give out ids and collect
 * namespaces, then walks it with levels_ as an explicit stack instead of recursion. StartElement
 * writes the opening tag with its attributes and leaves the other fields in contents_;
 * WriteUpToChild writes those until it meets a child, which becomes the next level; EndElement
 * closes the tag and drops the level's entries. Messages gather in result_ and reach the caller at
 * the end.
 */
#include "orvane/documents/internal/native_writer.h"

#include <algorithm>
#include <cstdio>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/options.h"
#include "orvane/model/internal/namespace.h"
#include "orvane/model/internal/text_values.h"
#include "orvane/model/internal/tree_ids.h"

namespace orvane_adapter {
namespace {

constexpr int kLossWarning = 520;  // the text doesn't hold all that the objects do

/// The names of the elements that documents themselves are written as.
TagForm MakeRootTag(ClassDescriptorImpl& rootClass, WrittenNamespaces const& namespaces) {
  String name = rootClass.GetName();
  if (name == u"Document") name = u"ORVANE";
  if (name == u"RequestDocument") name = u"ORVANERequest";
  TagForm tag = MakeTag(namespaces.GetPrefix(rootClass), name);
  tag.opening.erase(0, 1);  // it begins no line of its own
  return tag;
}

/// The namespaces that a text declares. Elements of one of them need no prefix: that of the format, unless
/// the document itself is of a class made at run time whose namespace has none either.
WrittenNamespaces ChooseNamespaces(ClassDescriptorImpl& rootClass, NeededNamespaces needed) {
  Namespace* const format = Namespace::FindByPrefix(u"");
  bool const isOther = rootClass.IsGeneric() && rootClass.GetNamespacePrefix().IsEmpty();
  // Where nothing has a namespace, elements of the format are known without.
  if (isOther && rootClass.GetNamespace().IsEmpty()) needed.ofElements.erase(format);
  return WrittenNamespaces(needed, isOther ? Namespace::FindByURI(rootClass.GetNamespace()) : format);
}

template <class T>
using Vector = std::vector<T, StandardAllocator<T>>;

/// Gives an id to what references lead to, since nothing is found without one, and answers the namespaces
/// that the tree needs. This passes through all of it before anything is written, so it looks at each object
/// once and at nothing else.
NeededNamespaces PrepareTree(Object* root) {
  Object* const documentRoot = ObjectAccessGuard(root)->GetRoot();
  NeededNamespaces found;
  auto add = [&](Namespace* space) {
    if (space && !space->GetURI().IsEmpty()) found.ofElements.insert(space);  // some elements belong to none
  };
  FieldDescriptor* const location =
      ObjectAccessGuard(root)->GetClass()->FindExactField(u"schemaLocation", kAttributes);
  // One entry for each 16-bit class value, 65536 in all, so no index is out of range and the
  // namespace of a class is looked up just once.
  std::vector<bool> isKnown(UINT16_MAX + 1);  // by class value
  std::unordered_set<FieldDescriptor*> qualified;
  Vector<Object*> open = {root};  // the next one last
  while (!open.empty()) {
    ObjectAccessGuard store(open.back());
    open.pop_back();
    if (store->NeedsId()) GenerateId(store->GetObject(), documentRoot);
    auto const classValue = static_cast<std::uint16_t>(store->GetClassValue());
    if (!isKnown[classValue]) {
      isKnown[classValue] = true;
      if (ClassDescriptorImpl* objectClass = store->GetClass())
        add(Namespace::FindByURI(objectClass->GetNamespace()));
    }
    for (FieldData const& value : store->GetValues()) {
      if (value.HoldsElements()) {
        // Children A, B and C are pushed in this order and then turned round, so that A is on top
        // and ids are given in document order.
        std::size_t const first = open.size();
        for (Object* child : value.GetElements()) open.push_back(child);
        std::reverse(open.begin() + first, open.end());
      } else if (value.GetField() == location && value.HasValue()) {
        add(Namespace::FindByPrefix(location->GetNamespacePrefix().View()));
      } else if (FieldDescriptor* field = value.GetField(); field->IsQualified() && value.HasValue()) {
        // The insertion tells whether the field is new, so each is listed once, in the order of
        // first use.
        if (qualified.insert(field).second) found.ofAttributes.push_back(field);
      }
    }
  }
  return found;
}

}  // namespace

ORVANEWriter::ORVANEWriter(Stream* stream, Configuration const* options, AppendReference appendReference)
    : text_(stream, options, false),
      output_(text_.GetOutput()),
      appendReference_(std::move(appendReference)),
      declaresNamespaces_(!(GetOption(options, "adapters/ORVANE/export/namespace_list") == "false")),
      keepsEmptyAttributes_(GetOption(options, "adapters/ORVANE/empty_attributes") == "treat_as_set") {
  // The mode is searched for words, so one text can ask for both.
  String const mode = GetOption(options, "adapters/ORVANE/export/mode");
  isExcerpt_ = mode.Find("xml_only") >= 0;
  writesAddresses_ = mode.Find("pointers") >= 0;
}

void ORVANEWriter::Write(Object* root, Result& result) {
  ObjectAccessGuard store(root);
  ClassDescriptorImpl* rootClass = store->GetClass();
  if (!rootClass) return;
  // The top of the whole tree, even if only a part of it is written: AppendURI compares the roots
  // of targets with it.
  documentRoot_ = store->GetRoot();
  // The order matters: ids must exist before references are written, and the root's tag needs the
  // chosen prefixes.
  NeededNamespaces needed = PrepareTree(root);
  if (declaresNamespaces_) namespaces_ = ChooseNamespaces(*rootClass, std::move(needed));
  rootTag_ = MakeRootTag(*rootClass, namespaces_);

  StartElement(root, nullptr);
  while (depth_ > 0) {
    Level& level = levels_[depth_ - 1];
    if (Object* child = WriteUpToChild(level)) {
      StartElement(child, level.form->GetField(contents_[level.content].field).field);
    } else {
      EndElement();
    }
  }
  output_.Flush();

  if (isExcerpt_ && hasReference_) {
    result_.AddError(kLossWarning, ErrorSeverity::Warning, "Object contains an external reference.");
  }
  if (output_.HasReplaced()) {
    result_.AddError(kLossWarning, ErrorSeverity::Warning,
                     "Characters that XML doesn't allow were replaced.");
  }
  result.Merge(result_);
}

// Makes the form of a class and keeps it under the class value; value 7 in an empty table makes 8
// entries, the others null. Each form is allocated on its own, so the pointers that levels hold
// outlast the table's growth, but making a second form for the same value would end them. Forms
// are built with namespaces_, which must be chosen first. Returns null if the object has no class.
ClassForm* ORVANEWriter::MakeForm(ClassData& store) {
  auto const value = static_cast<std::uint16_t>(store.GetClassValue());
  ClassDescriptorImpl* objectClass = store.GetClass();
  if (!objectClass) return nullptr;
  if (value >= forms_.size()) forms_.resize(value + 1);
  forms_[value] = std::make_unique<ClassForm>(*objectClass, namespaces_);
  return forms_[value].get();
}

// --- Elements ---

void ORVANEWriter::StartElement(Object* object, FieldDescriptor* field) {
  if (depth_ == levels_.size()) levels_.emplace_back();
  Level& level = levels_[depth_];
  level.object.emplace(object);
  ClassData& store = **level.object;
  level.form = GetForm(store);
  // The depth hasn't grown yet, so the walk goes on with the next child and leaves this object out
  // with all below it.
  if (!level.form) return;  // no class has the object's value
  ++depth_;
  level.tag = field ? &level.form->GetTag(field, store.GetElementName(), result_) : &rootTag_;
  // Open elements share contents_: if the ancestors have three entries there, this element's begin
  // at index 3, and EndElement cuts back to 3.
  level.firstContent = level.content = contents_.size();
  level.nextChild = 0;

  output_.Write(level.tag->opening);
  if (!field) {
    for (auto const& [uri, prefix] : namespaces_.GetDeclarations()) text_.WriteNamespace(prefix, uri);
  }
  if (writesAddresses_) {
    char address[64];
    output_.Write(
        {address, std::size_t(std::snprintf(address, sizeof address, " objectPtr=\"%p\"", object))});
  }
  bool const hasId = level.form->HasId() && !(field && field->GetSuppressId());
  if (hasId) WriteId(store.GetStoredId());
  if (level.form->IsTransform()) FitTransformType(store);
  CollectFields(store, *level.form);
  // Attributes belong in the opening tag and are written now; the rest must move to contents_,
  // since the next element reuses fields_.
  for (Entry entry : fields_) {
    FieldForm const& form = level.form->GetField(entry.field);
    if (form.kind == FieldForm::kAttribute) {
      WriteField(store, form, entry);
    } else {
      contents_.push_back(entry);
    }
  }
  output_.Write('>');
}

void ORVANEWriter::EndElement() {
  // The level itself stays in levels_ for the next element at this depth; only its hold on the
  // object ends.
  Level& level = levels_[--depth_];
  output_.Write(level.tag->closing);
  contents_.resize(level.firstContent);
  level.object.reset();
}

// Picks up where the last call for this level stopped. For a field with children A and B, the
// first call returns A and the second B, both without moving on; the third finds no more and goes
// to the next entry with nextChild back at 0. The end of contents_ is also the end of this level's
// entries, because finished children have removed theirs.
Object* ORVANEWriter::WriteUpToChild(Level& level) {
  ClassData& store = **level.object;
  for (; level.content < contents_.size(); ++level.content, level.nextChild = 0) {
    Entry const entry = contents_[level.content];
    FieldForm const& form = level.form->GetField(entry.field);
    if (form.kind != FieldForm::kChildren) {
      WriteField(store, form, entry);
    } else if (Object* child = store.GetValues()[entry.value].GetElements().Next(level.nextChild)) {
      return child;
    }
  }
  return nullptr;
}

// --- Fields ---

void ORVANEWriter::CollectFields(ClassData& store, ClassForm& form) {
  fields_.clear();
  std::span<FieldData const> const values = store.GetValues();
  for (std::size_t i = 0; i < values.size(); ++i) {
    if (!values[i].HasValue()) continue;
    auto const place = static_cast<int>(i);
    // One value can stand behind several fields of the form here, and their entries share its
    // position.
    if (values[i].GetField()->GetType() == kExternalField) {
      for (int field : form.GetExternalFields()) fields_.push_back({field, place});
    } else {
      fields_.push_back({form.FindField(values[i].GetField(), i), place});
    }
  }
  // These fields get an entry even without a value; kNoValue makes GetText answer the default
  // text.
  for (int field : form.GetLastingFields()) {
    if (std::ranges::find(fields_, field, &Entry::field) == fields_.end())
      fields_.push_back({field, kNoValue});
  }
  // The text follows the form's field numbers, not the order of the values in the object.
  if (!std::ranges::is_sorted(fields_, {}, &Entry::field)) std::ranges::sort(fields_, {}, &Entry::field);
}

void ORVANEWriter::WriteId(StoredId id) {
  if (id.IsEmpty()) return;
  char buffer[16];
  output_.Write(" id=\"");
  output_.WriteAttributeValue(id.GetUTF8(buffer));
  output_.Write('"');
}

void ORVANEWriter::WriteField(ClassData& store, FieldForm const& form, Entry entry) {
  std::string_view const text = GetText(store, form, entry);
  bool const isAttribute = form.kind == FieldForm::kAttribute;
  bool const keepsEmpty = isAttribute && keepsEmptyAttributes_ && entry.value != kNoValue;
  // A required attribute is written whatever its text. Otherwise empty text is left out, except
  // for an attribute that has a value while the option keeps empty ones. With "cm" as the default,
  // an optional attribute "cm" is dropped too, but content "cm" is written.
  if (!(isAttribute && form.isRequired)) {
    if (text.empty() ? !keepsEmpty : isAttribute && text == form.defaultText) return;
  }
  output_.Write(form.opening);
  if (!isAttribute) {
    output_.WriteContent(text);
    return output_.Write(form.closing);
  }
  form.isList ? output_.WriteList(text) : output_.WriteAttributeValue(text);
  output_.Write('"');
}

// The view can point into the form, the object or value_, which a later call clears, so it has to
// be used before then.
std::string_view ORVANEWriter::GetText(ClassData& store, FieldForm const& form, Entry entry) {
  if (entry.value == kNoValue) return form.defaultText;
  FieldData const& value = store.GetValues()[entry.value];
  if (form.isLoadFlag) return value.GetURIs()[0]->GetLoad() ? "true" : "";
  value_.clear();
  switch (value.GetStorage()) {
    case Storage::kText:
      return value.GetText().GetUTF8();
    case Storage::kUri:
    case Storage::kUris:
      AppendURIs(store, entry);
      break;
    default:
      AppendText(store, value, value_);
  }
  return value_;
}

void ORVANEWriter::AppendURIs(ClassData& store, Entry entry) {
  // The values are looked up anew each time, since saving what one of them refers to may write to the object.
  auto getValue = [&]() -> FieldData const& { return store.GetValues()[entry.value]; };
  std::size_t const count = getValue().GetURIs().size();
  for (std::size_t i = 0; i < count; ++i) {
    if (i > 0) value_ += ' ';
    AppendURI(store.GetObject(), getValue().GetField(), *getValue().GetURIs()[i]);
  }
  // Three references without text leave two spaces, which WriteField would take for a value; empty
  // text lets it omit the field.
  if (value_.find_first_not_of(' ') == value_.npos) value_.clear();
}

// Writes "#" and an id if the target has one, its class has ids and it lies in the same tree.
// Anything else goes to the callback if there is one, and otherwise the reference supplies its own
// text.
void ORVANEWriter::AppendURI(Object* owner, FieldDescriptor* field, ExternalRep& value) {
  Object* target = value.GetObject();
  hasReference_ = hasReference_ || target || value.IsResolved();
  if (target) {
    ObjectAccessGuard store(target);
    StoredId const id = store->GetStoredId();
    ClassForm const* form = GetForm(*store);
    if (!id.IsEmpty() && form && form->HasId() && store->GetRoot() == documentRoot_) {
      return AppendFragment(id, value_);
    }
  }
  if (appendReference_) return appendReference_(owner, field, value, value_, result_);
  value.AppendText(value_);
}

}  // namespace orvane_adapter
