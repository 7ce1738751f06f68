/*
 * Writes a tree of elements as XML text without recursion: levels_ holds one level for each open
 * element. Write starts the root, then keeps asking the innermost level for its next child with
 * WriteUpToChild, which writes other content on the way, and either starts that child or ends the
 * element. StartElement writes the attributes at once and leaves the remaining fields in
 * contents_, which all open elements share. Warnings gather in result_ and reach the caller when
 * the text is complete.
 */
#include "orvane/documents/internal/writing/native_writer.h"

#include <algorithm>
#include <cstdio>

#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/model/internal/classes/namespace.h"
#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/text_values.h"

namespace orvane_api {
namespace {

TagForm MakeRootTag(ClassDescriptorImpl& rootClass, WrittenNamespaces const& namespaces) {
  TagForm tag = MakeTag(namespaces, rootClass, GetDocumentElementName(rootClass));
  tag.opening.erase(0, 1);  // the line break
  return tag;
}

/// The namespaces that a text declares. The default namespace is that of the format, unless the root's class
/// was made at run time and has no prefix either.
WrittenNamespaces ChooseNamespaces(ClassDescriptorImpl& rootClass, NeededNamespaces needed) {
  Namespace* const format = Namespace::FindByPrefix(u"");
  bool const isOther = rootClass.IsGeneric() && rootClass.GetNamespacePrefix().IsEmpty();
  // If the root has no namespace, a load knows elements of the format without theirs.
  if (isOther && rootClass.GetNamespace().IsEmpty()) needed.ofElements.erase(format);
  return WrittenNamespaces(needed, isOther ? Namespace::FindByURI(rootClass.GetNamespace()) : format);
}

}  // namespace

bool IsWrittenWithId(ClassData& element) {
  // Has to agree with what StartElement writes, or the warnings of lost references would be wrong:
  // there is no id where it is empty or where the owner's field suppresses it. A root counts as
  // having its id even when that is empty.
  if (!element.GetOwner()) return true;
  ClassDescriptorImpl* elementClass = element.GetClass();
  if (!elementClass || !elementClass->IsIdObject() || element.GetStoredId().IsEmpty()) return false;
  return std::ranges::none_of(ObjectAccessGuard(element.GetOwner())->GetValues(),
                              [&](FieldData const& value) {
                                return value.HoldsElements() && value.GetField()->GetSuppressId() &&
                                       value.GetElements().Contains(element.GetObject());
                              });
}

NativeWriter::NativeWriter(Stream* stream, WriteOptions const& options, AppendReference appendReference)
    : text_(stream, options),
      output_(text_.GetOutput()),
      appendReference_(std::move(appendReference)),
      options_(options) {}

void NativeWriter::Write(Object* root, TreeSurvey const& survey, Result& result) {
  ObjectAccessGuard store(root);
  ClassDescriptorImpl* rootClass = store->GetClass();
  if (!rootClass) return;
  // The root of the whole tree, even if `root` is only a part of it: references to the rest of the
  // document don't count as leading outside.
  documentRoot_ = store->GetRoot();
  hidesIds_ = survey.hidesIds;
  IdTable const* const ids = ObjectAccessGuard(documentRoot_)->GetIdTable();
  // The references of a delta name elements of another document.
  if (ids && ids->HasLostIds() && !rootClass->IsDelta()) lossyIds_ = ids;
  // Must come before the first tag is made, because the forms build their tags from namespaces_
  // and are kept.
  if (options_.declaresNamespaces) namespaces_ = ChooseNamespaces(*rootClass, survey.namespaces);
  rootTag_ = MakeRootTag(*rootClass, namespaces_);

  StartElement(root, nullptr);
  while (depth_ > 0) {
    // Looked up afresh in each round, since StartElement may add to levels_. A child without a
    // class opens no level, and the next round goes on with its sibling.
    Level& level = levels_[depth_ - 1];
    if (Object* child = WriteUpToChild(level)) {
      StartElement(child, level.form->GetField(contents_[level.content].field).field);
    } else {
      EndElement();
    }
  }
  output_.Flush();

  if (hasLoss_ || (options_.standsAlone && hasReference_)) {
    result_.AddError(kUnfitContent, ErrorSeverity::Warning, "Object contains an external reference.");
  }
  if (output_.HasReplaced()) {
    result_.AddError(kUnfitContent, ErrorSeverity::Warning,
                     "Characters that XML doesn't allow were replaced.");
  }
  result.Merge(result_);
}

ClassForm* NativeWriter::MakeForm(ClassData& store) {
  auto const value = static_cast<std::uint16_t>(store.GetClassValue());
  ClassDescriptorImpl* objectClass = store.GetClass();
  if (!objectClass) return nullptr;
  // Forms are stored by class value: with 12 entries and the value 40, the list grows to 41, with
  // empty places between. Open levels keep pointers to forms, which stay valid because each form
  // is allocated on its own.
  if (value >= forms_.size()) forms_.resize(value + 1);
  forms_[value] = std::unique_ptr<ClassForm>(New<ClassForm>(*objectClass, namespaces_));
  return forms_[value].get();
}

// --- Elements ---

void NativeWriter::StartElement(Object* object, FieldDescriptor* field) {
  if (depth_ == levels_.size()) levels_.emplace_back();
  Level& level = levels_[depth_];
  level.object.emplace(object);
  ClassData& store = **level.object;
  level.form = GetForm(store);
  if (!level.form) return;  // without a class, an object isn't written
  String const* const around = depth_ > 0 ? levels_[depth_ - 1].unprefixed : &namespaces_.GetUnprefixed();
  ++depth_;
  level.tag = field ? &level.form->GetTag(field, store.GetElementName(), result_) : &rootTag_;
  // Open elements use contents_ as a stack. If the ancestors hold 3 entries, this element's begin
  // at index 3, and EndElement cuts back to 3. So the entries of the innermost element reach to
  // the end, as WriteUpToChild expects.
  level.firstContent = level.content = contents_.size();
  level.nextChild = 0;

  level.unprefixed = WriteName(level.tag->opening, level.tag->unprefixed, around);
  if (!field) {
    for (auto const& [uri, prefix] : namespaces_.GetDeclarations()) text_.WriteNamespace(prefix, uri);
  }
  if (options_.writesAddresses) {
    char address[64];
    output_.Write(
        {address, std::size_t(std::snprintf(address, sizeof address, " objectPtr=\"%p\"", object))});
  }
  bool const hasId = level.form->HasId() && !(field && field->GetSuppressId());
  if (hasId) WriteId(store.GetStoredId());
  if (level.form->IsTransform()) FitTransformType(store);
  // Entries hold indexes into the store's values, so values mustn't be added or removed until the
  // element has ended.
  CollectFields(store, *level.form);
  for (Entry entry : fields_) {
    FieldForm const& form = level.form->GetField(entry.field);
    // Attributes have to go out before the tag closes. The rest is copied to contents_, because
    // the next child overwrites fields_.
    if (form.kind == FieldForm::kAttribute) {
      WriteField(store, form, entry);
    } else {
      contents_.push_back(entry);
    }
  }
  output_.Write('>');
}

// Declares the default namespace only where it changes, and returns the one in force inside the
// element. With "a" around and "b" needed, it declares "b" and returns it, so children that need
// "b" declare nothing. With a null `unprefixed`, the surrounding one stays in force.
String const* NativeWriter::WriteName(std::string_view opening, String const* unprefixed,
                                      String const* around) {
  output_.Write(opening);
  if (!unprefixed || unprefixed == around || *unprefixed == *around) return around;
  text_.WriteNamespace(String(), *unprefixed);
  return unprefixed;
}

void NativeWriter::EndElement() {
  Level& level = levels_[--depth_];
  output_.Write(level.tag->closing);
  contents_.resize(level.firstContent);
  level.object.reset();
}

// Goes on where the last call stopped, by `content` and `nextChild`. For a text field followed by
// a field with two children, the first call writes the text and returns the first child, the
// second call returns the other child, and the third returns null, so the element can end.
Object* NativeWriter::WriteUpToChild(Level& level) {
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

void NativeWriter::CollectFields(ClassData& store, ClassForm& form) {
  fields_.clear();
  std::span<FieldData const> const values = store.GetValues();
  for (std::size_t i = 0; i < values.size(); ++i) {
    if (!values[i].HasValue()) continue;
    auto const place = static_cast<int>(i);
    if (values[i].GetField()->GetType() == kExternalField) {
      for (int field : form.GetExternalFields()) fields_.push_back({field, place});
    } else {
      fields_.push_back({form.FindField(values[i].GetField(), i), place});
    }
  }
  // These fields are looked at even without a value, so that their default can be written. Values
  // in the fields 4 and 1 and a lasting field 2 end in the order 1, 2, 4 after the sort.
  for (int field : form.GetLastingFields()) {
    if (std::ranges::find(fields_, field, &Entry::field) == fields_.end())
      fields_.push_back({field, kNoValue});
  }
  if (!std::ranges::is_sorted(fields_, {}, &Entry::field)) std::ranges::sort(fields_, {}, &Entry::field);
}

void NativeWriter::WriteId(StoredId id) {
  if (id.IsEmpty()) return;
  char buffer[16];
  output_.Write(" id=\"");
  output_.WriteAttributeValue(id.GetUTF8(buffer));
  output_.Write('"');
}

void NativeWriter::WriteField(ClassData& store, FieldForm const& form, Entry entry) {
  std::string_view const text = GetText(store, form, entry);
  bool const isAttribute = form.kind == FieldForm::kAttribute;
  bool const keepsEmpty = isAttribute && options_.keepsEmptyAttributes && entry.value != kNoValue;
  // With the default "1", an attribute "1" is left out and "2" is written. HasOtherDefault keeps
  // the "1" too, and a required attribute is written whatever its text, even an empty one. Content
  // is left out only when it is empty.
  if (!(isAttribute && form.isRequired)) {
    bool const isDefault = isAttribute && text == form.defaultText && !form.field->HasOtherDefault();
    if (text.empty() ? !keepsEmpty : isDefault) return;
  }
  if (form.kind == FieldForm::kMarkup) {
    output_.Write('\n');
    return output_.Write(text);
  }
  if (form.kind == FieldForm::kContentElement) {
    WriteName(form.opening, form.unprefixed, levels_[depth_ - 1].unprefixed);
    output_.Write('>');
  }
  if (!isAttribute) {
    output_.WriteContent(text);
    return output_.Write(form.closing);
  }
  output_.Write(form.opening);
  form.isList ? output_.WriteList(text) : output_.WriteAttributeValue(text);
  output_.Write('"');
}

// The view may point into the form, the stored value or value_, so it has to be used before the
// next call and before the value changes.
std::string_view NativeWriter::GetText(ClassData& store, FieldForm const& form, Entry entry) {
  if (entry.value == kNoValue) return form.defaultText;
  FieldData const& value = store.GetValues()[entry.value];
  if (form.isLoadFlag) return value.GetURIs()[0]->GetLoad() ? "true" : "";
  value_.clear();
  switch (value.GetValueForm()) {
    case ValueForm::kText:
      return value.GetText().GetUTF8();
    case ValueForm::kIdRef:
    case ValueForm::kIdRefs:
    case ValueForm::kUri:
    case ValueForm::kUris:
      AppendReferences(store, value);
      break;
    default:
      AppendText(store, value, value_);
  }
  return value_;
}

void NativeWriter::AppendReferences(ClassData& store, FieldData const& value) {
  if (value.HoldsIds()) {
    bool const isList = value.GetValueForm() == ValueForm::kIdRefs;
    for (StoredId id : value.GetIds()) {
      AppendItem([&] { isList ? AppendListedId(store, value, id) : AppendId(store, id); });
    }
  } else {
    for (int i = 0; ExternalRep * uri : value.GetURIs()) {
      AppendItem([&] { AppendURI({store.GetObject(), value.GetField(), i++}, *uri); });
    }
  }
  if (!lossyIds_) return;
  // No warning for references that led nowhere when the document was read.
  auto const isLost = [&](StoredId id) { return lossyIds_->IsLost(id); };
  WarnOfMissing(store, value, isLost, result_);
}

/// Puts a blank between items. If `append` adds nothing, the blank goes as well.
template <class Append>
void NativeWriter::AppendItem(Append append) {
  std::size_t const end = value_.size();
  if (end > 0) value_ += ' ';
  std::size_t const start = value_.size();
  append();
  if (value_.size() == start) value_.resize(end);
}

void NativeWriter::AppendId(ClassData& owner, StoredId id) {
  // An id that isn't a link is looked up only if hidesIds_ is set; otherwise it goes out
  // unchecked.
  Object* const target = id.IsLink() ? id.GetObject() : hidesIds_ ? owner.ResolveId(id) : nullptr;
  if (target) {
    ObjectAccessGuard store(target);
    bool const isOutside = store->GetRoot() != documentRoot_;
    hasLoss_ = hasLoss_ || isOutside || !IsWrittenWithId(*store);
    if (isOutside && !options_.standsAlone) return;  // in this document, another element may have the id
  }
  id.AppendTo(value_);
}

/// Leaves out an id with a blank: in a list, a load would take it for several ids.
void NativeWriter::AppendListedId(ClassData& owner, FieldData const& value, StoredId id) {
  std::size_t const start = value_.size();
  AppendId(owner, id);
  // Searched from `start`, as the blanks before it separate items. With "a" written and the id "b
  // c", the text is "a b c" and `start` is 2. It is cut back to "a ", and AppendItem then removes
  // the last blank.
  if (value_.find_first_of(" \t\n\r", start) == value_.npos) return;
  value_.resize(start);
  result_.AddError(kUnfitContent, ErrorSeverity::Warning,
                   NameAttribute(owner, value.GetField()) + ": the id \"" + id.ToString() +
                       "\" has a blank, and can't stand in a list.");
}

void NativeWriter::AppendURI(ReferenceData const& reference, ExternalRep& value) {
  hasReference_ = hasReference_ || value.IsResolved();
  Object* const target = value.GetObject();
  // A reference to the document itself needs no fragment and goes on to appendReference_. Another
  // target in the same tree is named by its id alone, without a file.
  if (target && (target != documentRoot_ || !IsDocument(target))) {
    ObjectAccessGuard store(target);
    bool const isOutside = store->GetRoot() != documentRoot_;
    StoredId const id = store->GetStoredId();
    if (isOutside || hidesIds_ || id.IsEmpty()) hasLoss_ = hasLoss_ || !IsWrittenWithId(*store);
    if (!isOutside) {
      if (id.IsEmpty()) return;
      // After `SetId` of the target, the reference still had the former id.
      if (!value.GetFragment(reference.owner).Equals(id)) value.SetFragment(id.Share());
      return AppendFragment(id, value_);
    }
  }
  if (!appendReference_) return value.AppendText(reference.owner, value_);
  // False from the callback counts as a lost reference, of which Write warns at the end.
  if (!appendReference_(reference, value, value_)) hasLoss_ = true;
}

}  // namespace orvane_api
