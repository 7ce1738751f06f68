#include "orvane/model/internal/classes/class_descriptor_impl.h"

#include <algorithm>
#include <mutex>

#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/text_hash.h"
#include "orvane/core/string_constant.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/classes/class_table.h"
#include "orvane/model/internal/classes/namespace.h"

namespace orvane_api {
namespace {

std::recursive_mutex& GetMutex() { return ClassRegistry::Get().GetMutex(); }

std::shared_ptr<ClassOrigin const> Share(ClassOrigin origin) {
  return std::allocate_shared<ClassOrigin const>(StandardAllocator<ClassOrigin>(), std::move(origin));
}

}  // namespace

short ClassValues::GetValue(ClassDescriptorImpl const* found) { return found ? found->GetClassValue() : 0; }

// --- Names ---

void ClassOrigin::SetVersion(String const& versionAndSchemaFile) {
  Array<String> parts;
  versionAndSchemaFile.Split(u" ", parts);
  version = parts.GetSize() > 0 ? parts[0] : String();
  if (parts.GetSize() == 2) schemaFile = parts[1];
}

void ClassOrigin::SetNamespace(String const& newUri, String const& newPrefix) {
  uri = newUri;
  prefix = newPrefix;
  uriHash = HashText(uri.View());
  isFormat = uri == kFormatNamespace;
}

std::shared_ptr<ClassOrigin const> ClassOrigin::Make(ModuleTable const& module) {
  ClassOrigin origin;
  origin.SetVersion(module.version);
  origin.SetNamespace(GetURI(*module.classNamespace), module.classNamespace->prefix);
  return Share(std::move(origin));
}

/// A class without an origin counts as one of the format's namespace, but is registered by its bare name, so
/// that it replaces no other.
ClassOrigin const& ClassDescriptorImpl::GetOrigin() const {
  if (auto const* origin = origin_.Get()) return **origin;
  static auto const* const nowhere = New<ClassOrigin>();
  return *nowhere;
}

ClassDescriptorImpl::ClassDescriptorImpl(short value) : value_(value) {}

ClassDescriptorImpl::~ClassDescriptorImpl() { SetBase(nullptr); }

void ClassDescriptorImpl::Describe(ClassTable const& table,
                                   std::shared_ptr<ClassOrigin const> const& origin) {
  table_ = &table;
  origin_.Set(origin);
  name_.Set(table.name);
  make_ = table.make;
  isAbstract_ = table.isAbstract;
  Array<String> optional;
  String(table.optionalAttributes).Split(u" ", optional);
  if (optional.GetSize() > 0) optionalAttributes_.Set(std::move(optional));

  fields_.reserve(table.fields.size());
  for (std::size_t i = 0; i < table.fields.size(); ++i) {
    fields_.emplace_back(New<FieldDescriptor>(this, table.fields[i], origin->schemaFile.IsEmpty()));
    if (!table.places) continue;
    fields_[i]->place_ = &table.places[i];
    table.places[i] = fields_[i].get();
  }
}

template <class Change>
void ClassDescriptorImpl::ChangeName(Change change) {
  ClassRegistry& registry = ClassRegistry::Get();
  std::lock_guard lock(registry.GetMutex());
  bool isRegistered = state_ == State::kRegistered;
  if (isRegistered) registry.Leave(*this);
  change();
  qualifiedName_.Clear();
  if (isRegistered) registry.Enter(*this);
}

void ClassDescriptorImpl::SetVersion(String const& versionAndSchemaFile) {
  std::lock_guard lock(GetMutex());
  ClassOrigin origin = GetOrigin();
  origin.SetVersion(versionAndSchemaFile);
  origin_.Set(Share(std::move(origin)));
}

void ClassDescriptorImpl::SetName(String const& name) {
  ChangeName([&] { name_.Set(name); });
}

void ClassDescriptorImpl::SetOutputName(String const& name) {
  ChangeName([&] { outputName_.Set(name); });
}

void ClassDescriptorImpl::SetNamespace(String const& uri, String const& prefix) {
  ChangeName([&] {
    ClassOrigin origin = GetOrigin();
    origin.SetNamespace(uri, prefix);
    origin_.Set(Share(std::move(origin)));
  });
}

String const& ClassDescriptorImpl::GetOutputName() const {
  String const& name = Or(outputName_);
  return name.IsEmpty() ? GetName() : name;
}

String const& ClassDescriptorImpl::GetQualifiedName() const {
  return qualifiedName_.GetOrMake(GetMutex(), [this] {
    return GetNamespace().IsEmpty() ? GetOutputName() : GetNamespace() + ":" + GetOutputName();
  });
}

// --- Place among the other classes ---

String const& ClassDescriptorImpl::GetBaseClassName() const {
  return baseName_.GetOrMake(
      GetMutex(), [this] { return table_ ? Qualify(table_->baseNamespace, table_->base) : String(); });
}

String const& ClassDescriptorImpl::GetEquivalenceClassName() const {
  return equivalenceName_.GetOrMake(GetMutex(),
                                    [this] { return String(table_ ? table_->equivalent : nullptr); });
}

/// Schemas without a namespace may have types with the names of library classes. In such a schema, these
/// names mean its own types.
unsigned ClassDescriptorImpl::GetSearch(String const& name) const {
  bool const hasOwnKind = IsGeneric() && GetNamespace().IsEmpty() && !(name == u"Object");
  return hasOwnKind ? unsigned{ClassRegistry::kBareFirst} : 0;
}

ClassDescriptorImpl* ClassDescriptorImpl::FindClass(String const& name) const {
  if (name.IsEmpty()) return nullptr;
  ClassRegistry& registry = ClassRegistry::Get();
  ClassDescriptorImpl* found = registry.Find(name, GetSearch(name));
  if (found || IsInFormatNamespace() || name.Find(u":") >= 0) return found;
  Namespace* own = Namespace::FindByURI(GetNamespace());
  return own ? registry.Find(name.View(), *own) : nullptr;
}

ClassDescriptorImpl* ClassDescriptorImpl::GetBaseClass() {
  if (ClassDescriptorImpl* base = base_.load(std::memory_order_acquire)) return base;
  return GetBaseClassName().IsEmpty() ? nullptr : FindBaseClass();
}

ClassDescriptorImpl* ClassDescriptorImpl::FindBaseClass() {
  std::lock_guard lock(GetMutex());
  if (base_) return base_;
  ClassDescriptorImpl* found = FindClass(GetBaseClassName());
  if (!found) {
    ClassRegistry::Get().missesBase_ = true;
    return nullptr;
  }
  // By mistake, descriptions may make a class its own base, or a base of its bases. Then it gets no base.
  SetBase(found);
  for (ClassDescriptorImpl* base = found; base; base = base->GetBaseClass()) {
    if (base != this) continue;
    SetBase(nullptr);
    return nullptr;
  }
  return found;
}

/// A run-time class lasts as long as the classes that derive from it.
void ClassDescriptorImpl::SetBase(ClassDescriptorImpl* base) {
  if (base) {
    base->AddUse();
    ++base->derived_;
  }
  if (ClassDescriptorImpl* former = base_.exchange(base)) {
    --former->derived_;
    former->RemoveUse();
  }
}

void ClassDescriptorImpl::SetBaseClass(String const& name) {
  std::lock_guard lock(GetMutex());
  if (name == GetBaseClassName()) return;
  baseName_.Set(name);
  SetBase(nullptr);
  ClassRegistry::Get().ForgetBelow(*this);
  Forget();
}

void ClassDescriptorImpl::SetEquivalenceClass(String const& name) {
  std::lock_guard lock(GetMutex());
  equivalenceName_.Set(name == "0" ? String() : name);  // what some descriptions write for none
  ++ClassValues::changes;
}

ClassDescriptorImpl* ClassDescriptorImpl::GetEquivalenceClass() {
  return equivalence_.Get([this]() -> ClassDescriptorImpl* {
    constexpr int kLongest = 100;
    ClassDescriptorImpl* found = FindClass(GetEquivalenceClassName());
    // Descriptions may form a cycle. It is broken here, so that loops over equivalent classes end.
    ClassDescriptorImpl* each = found;
    for (int steps = 0; each && steps < kLongest; ++steps) {
      if (each == this) return nullptr;
      each = each->FindClass(each->GetEquivalenceClassName());
    }
    return found;
  });
}

bool ClassDescriptorImpl::IsSubClass(short classValue) {
  ClassDescriptorImpl* each = this;
  while (each && each->value_ != classValue) each = each->GetBaseClass();
  return each != nullptr;
}

bool ClassDescriptorImpl::HoldsValueAlone() {
  auto const fields = GetOwnFields();
  return !IsGeneric() && !IsIdObject() && fields.size() == 1 && fields[0]->IsContent();
}

std::uint8_t ClassDescriptorImpl::FindTraits() {
  struct KnownClass {
    std::u16string_view name;
    Trait trait;
  };
  static constexpr KnownClass kKnownClasses[] = {{u"IdObject", kIdObject},
                                                 {u"DocumentBase", kDocumentBase},
                                                 {u"Transform", kTransform},
                                                 {u"Instance", kInstance}};
  std::lock_guard lock(GetMutex());
  std::uint8_t traits = kKnown;
  for (ClassDescriptorImpl* each = this; each; each = each->GetBaseClass()) {
    if (!each->IsInFormatNamespace()) continue;
    for (KnownClass const& known : kKnownClasses) {
      if (each->GetOutputName().View() == known.name) traits |= known.trait;
    }
  }
  traits_ = traits;
  return traits;
}

// --- Fields ---

ClassDescriptorImpl::FieldList const& ClassDescriptorImpl::GetFields() {
  return fieldList_.GetOrMake(GetMutex(), [this] {
    FieldList list = {{}, fields_.size()};
    for (ClassDescriptorImpl* each = this; each; each = each->GetBaseClass()) {
      for (FieldPointer const& field : each->fields_) list.all.push_back(field.get());
    }
    return list;
  });
}

std::span<FieldDescriptor* const> ClassDescriptorImpl::GetAllFields() { return GetFields().all; }

std::span<FieldDescriptor* const> ClassDescriptorImpl::GetOwnFields() {
  FieldList const& list = GetFields();
  return {list.all.data(), list.own};
}

FieldIndex const& ClassDescriptorImpl::GetIndex() {
  return index_.GetOrMake(GetMutex(), [this] {
    auto fields = GetFields().all;
    // The id field comes first, so that it is found even if the class has another field of that name.
    if (IsIdObject()) fields.insert(fields.begin(), FieldDescriptor::GetIdField());
    return FieldIndex(fields);
  });
}

FieldDescriptor* ClassDescriptorImpl::FindField(std::u16string_view name, unsigned mask, bool exactly) {
  FieldDescriptor* found = GetIndex().Find(name, mask, exactly);
  if (found || exactly || name.find(u':') == name.rfind(u':')) return found;
  for (FieldDescriptor* field : GetAllFields()) {  // `name` has the class's name in front
    if (field->Admits(mask) && field->MatchesName(name, mask)) return field;
  }
  return nullptr;
}

FieldDescriptor* ClassDescriptorImpl::GetStrayField() {
  bool const hasChildren = isForeign_ || std::ranges::any_of(GetAllFields(), &FieldDescriptor::IsElement);
  return hasChildren ? FieldDescriptor::GetStrayField() : nullptr;
}

/// `strictly` compares only the name in documents. For a class without a schema file, that is lenient, too.
FieldDescriptor* ClassDescriptorImpl::FindOwnField(String const& name, bool strictly) const {
  auto find = [&](auto matches) {
    auto found = std::find_if(fields_.begin(), fields_.end(), matches);
    return found == fields_.end() ? nullptr : found->get();
  };
  auto matchesLeniently = [&](FieldPointer const& field) {
    return field->MatchesName(name.View(), kAllFields);
  };
  FieldDescriptor* found = find([&](FieldPointer const& field) {
    return field->GetOutputName() == name || (field->IsLegacy() && field->GetName() == name) ||
           (HasLenientNames() && matchesLeniently(field));
  });
  return found || strictly ? found : find(matchesLeniently);
}

/// While a class is being described, its base may not be registered yet, and isn't looked for. A registered
/// class may have thousands of fields, so the index finds them.
bool ClassDescriptorImpl::HasField(String const& name) {
  if (state_ != State::kRegistered) {
    ClassDescriptorImpl* base = base_;
    return FindOwnField(name, true) || (base && base->FindExactField(name.View(), kAllFields));
  }
  FieldDescriptor* found = FindField(name.View(), kAllFields, !HasLenientNames());
  return found && (found->GetOwner() == this || found->HasExactName(name.View()));
}

FieldDescriptor* ClassDescriptorImpl::RegisterField(String const& name, int kind, String const& prefix,
                                                    bool append) {
  std::lock_guard lock(GetMutex());
  bool mayRecur = kind == kElementField || kind == kElementsField || kind == kContentElementField;
  if (!mayRecur && HasField(name))
    return kind == kStringField && name == u"id" ? FieldDescriptor::GetIdField() : nullptr;
  return &AddField(name, kind, prefix, append);
}

FieldDescriptor& ClassDescriptorImpl::AddField(String const& name, int kind, String const& prefix,
                                               bool append) {
  std::lock_guard lock(GetMutex());
  FieldPointer field(New<FieldDescriptor>(this, name, kind, prefix, HasLenientNames()));
  FieldDescriptor* added = field.get();
  fields_.insert(append ? fields_.end() : fields_.begin(), std::move(field));
  fieldList_.Clear();
  FieldIndex* index = index_.Get();
  if (index && !(append && index->Add(added))) index_.Clear();
  if (state_ != State::kDescribed) ClassRegistry::Get().ForgetBelow(*this);
  return *added;
}

bool ClassDescriptorImpl::ChangeField(String const& name, FieldChange const& change) {
  std::lock_guard lock(GetMutex());
  FieldDescriptor* field = FindOwnField(name, false);
  return field && ChangeField(*field, change);
}

bool ClassDescriptorImpl::ChangeField(FieldDescriptor& field, FieldChange const& change) {
  std::lock_guard lock(GetMutex());
  if (field.GetOwner() != this) return false;
  if (state_ == State::kDescribed) return change(field);

  FieldPointer changed(
      New<FieldDescriptor>(this, field.GetName(), field.GetType(), field.GetNamespacePrefix(), false));
  changed->SetOptions(field);
  if (!change(*changed)) return false;
  if (changed->GetValueForm() == field.GetValueForm()) {
    bool const keepsName = changed->GetOutputName() == field.GetOutputName();
    field.SetOptions(*changed);
    if (keepsName) return true;
  } else {
    ReplaceField(&field, std::move(changed));
  }
  ClassRegistry::Get().ForgetBelow(*this);
  Forget();
  return true;
}

void ClassDescriptorImpl::ReplaceField(FieldDescriptor* field, FieldPointer replacement) {
  auto place = std::find_if(fields_.begin(), fields_.end(),
                            [&](FieldPointer const& own) { return own.get() == field; });
  replacement->SetPlace(field->place_);
  replacement->former_ = field;
  std::swap(*place, replacement);
  formerFields_.push_back(std::move(replacement));
}

void ClassDescriptorImpl::TakeFields(ClassDescriptorImpl& newer) {
  OwnFields former = std::move(fields_);
  fields_ = OwnFields();
  for (FieldPointer& field : newer.fields_) {
    auto isSame = [&](FieldPointer const& old) { return old && old->GetName() == field->GetName(); };
    auto old = std::find_if(former.begin(), former.end(), isSame);
    FieldPlace* const place = old != former.end() && (*old)->place_ ? (*old)->place_ : field->place_;
    if (old != former.end()) field->KeepEnumeration(**old);
    if (old != former.end() && (*old)->GetValueForm() == field->GetValueForm()) {
      (*old)->SetOptions(*field);
      fields_.push_back(std::move(*old));
    } else {
      if (old != former.end()) {
        (*old)->place_ = nullptr;
        field->former_ = old->get();
      }
      field->owner_ = this;
      fields_.push_back(std::move(field));
    }
    fields_.back()->SetPlace(place);
  }
  // Fields that `newer` lacks stay if it comes from a document's elements (then it has no version) or schema:
  // other documents may have them. They also stay in a generated class, whose accessors rely on them.
  bool keepsOthers = newer.IsGeneric() && (newer.GetVersion().IsEmpty() || newer.IsFromDocument() || table_);
  for (FieldPointer& old : former) {
    if (!old) continue;
    auto isThere = [&](FieldPointer const& taken) {
      return taken->GetName() == old->GetName() && taken->IsElement() == old->IsElement();
    };
    if (keepsOthers && std::none_of(fields_.begin(), fields_.end(), isThere)) {
      fields_.push_back(std::move(old));
      continue;
    }
    if (old->place_) *old->place_ = nullptr;
    formerFields_.push_back(std::move(old));
  }
  newer.fields_.clear();

  ClassOrigin origin = GetOrigin();
  origin.version = newer.GetVersion();
  if (!newer.GetOrigin().schemaFile.IsEmpty()) origin.schemaFile = newer.GetOrigin().schemaFile;
  origin_.Set(Share(std::move(origin)));
  if (!newer.GetSchemaName().IsEmpty()) SetSchemaName(newer.GetSchemaName());
  if (newer.HasElement()) SetHasElement();
  ClassRegistry::Get().ForgetBelow(*this);
  Forget();
}

bool ClassDescriptorImpl::AddFields(ClassDescriptorImpl& other) {
  std::lock_guard lock(GetMutex());
  std::size_t const known = fields_.size();
  for (FieldPointer& field : other.fields_) {
    if (FindExactField(field->GetName().View(), kAllFields)) continue;
    field->owner_ = this;
    field->SetRequired(false);
    fields_.push_back(std::move(field));
  }
  std::erase(other.fields_, nullptr);
  if (fields_.size() == known) return false;
  ClassRegistry::Get().ForgetBelow(*this);
  Forget();
  return true;
}

void ClassDescriptorImpl::TakeDescription(ClassDescriptorImpl& newer) {
  make_ = newer.make_.load();
  formerValue_ = newer.formerValue_;
  isAbstract_ = newer.isAbstract_.load();
  isDeprecated_ = newer.isDeprecated_.load();
  isForeign_ = newer.isForeign_.load();
  name_.Set(newer.GetName());
  SetBaseClass(newer.GetBaseClassName());
  SetEquivalenceClass(newer.GetEquivalenceClassName());
  if (Array<String> const* optional = newer.optionalAttributes_.Get()) optionalAttributes_.Set(*optional);
  TakeFields(newer);
}

void ClassDescriptorImpl::AddOptionalAttribute(String const& name) {
  std::lock_guard lock(GetMutex());
  Array<String>* known = optionalAttributes_.Get();
  Array<String> optional = known ? *known : Array<String>();
  optional.Add(name);
  optionalAttributes_.Set(std::move(optional));
}

bool ClassDescriptorImpl::IsOptionalAttribute(String const& name) {
  Array<String> const* optional = optionalAttributes_.Get();
  return optional && optional->Lookup(name) >= 0;
}

void ClassDescriptorImpl::Forget() {
  traits_ = 0;
  fieldList_.Clear();
  index_.Clear();
  ++ClassValues::changes;
}

// --- Objects ---

void ClassDescriptorImpl::Retire() { ClassRegistry::Get().Retire(*this); }

Object* ClassDescriptorImpl::MakeObject() {
  if (auto make = make_.load()) return make();
  if (auto make = makeGeneric_.load()) return make(this);
  return nullptr;
}

}  // namespace orvane_api
