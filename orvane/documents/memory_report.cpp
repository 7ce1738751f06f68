/*
 * Measures a tree of objects and writes the result as XML, in up to two walks. `VisitTree` drives
 * both with the same visitor calls: `Totals` first adds up the memory, and `Details` then writes
 * an element for each object and value. A total stands in a start tag, ahead of the children that
 * it covers, so the first walk must be complete before the second begins. `Totals::below` links
 * the two, and its entries carry no key: both walks must meet the same values in the same order,
 * so the tree mustn't change in between.
 */
#include "orvane/documents/memory_report.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <string>
#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/memory_usage.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/writing/text_stream.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {
namespace {

/// A deque, since a vector that grows needs the memory for its old and its new block at once.
using UsageList = DequeOf<MemoryUsage>;

struct KindName {
  int kind;
  char const* name;
};
// The order matters: the summary shows the first 13 entries as they stand here, from "string" to
// "vector", and `Totals::kinds` uses the same indexes. A kind added before "unset" needs a larger
// `kListedKinds`, or "vector" drops out of the summary.
constexpr KindName kKindNames[] = {{kStringField, "string"},
                                   {kLogicalField, "logical"},
                                   {kIntField, "int"},
                                   {kDoubleField, "double"},
                                   {kIdRefField, "singleReference"},
                                   {kIdRefsField, "multipleReference"},
                                   {kElementField, "singleElement"},
                                   {kElementsField, "multipleElement"},
                                   {kUriField, "singleURI"},
                                   {kUrisField, "multipleURI"},
                                   {kExternalField, "externalReference"},
                                   {kContentElementField, "contentElement"},
                                   {kVectorField, "vector"},
                                   {kUnsetField, "unset"},
                                   {kInternalField, "internal"},
                                   {kMatrixField, "matrix"}};
/// The summary lists only the first kinds of the table, as many as this.
constexpr std::size_t kListedKinds = 13;

// Returns the end of the table for a kind that isn't in it, so compare the result before reading
// through it.
KindName const* FindKind(int kind) { return std::ranges::find(kKindNames, kind, &KindName::kind); }

// A kind missing from the table is "unknown" below `kLastPlainKind` and "enum" from there on.
char const* GetKindName(int kind) {
  KindName const* const found = FindKind(kind);
  if (found != std::end(kKindNames)) return found->name;
  return kind < kLastPlainKind ? "unknown" : "enum";
}

/// Visits each object and each value of a tree of any depth. An object's values come last to first. The
/// children that a value holds come between `EnterValue` and `LeaveValue`.
template <class Visitor>
void VisitTree(Object* root, Visitor& visitor) {
  // `value` starts at the number of values and is lowered before each visit: with three values,
  // those at 2, 1 and 0 are entered in turn. While `isInValue` is set, it is the index of the open
  // value itself.
  struct Place {
    Object* object;
    std::size_t value;  // the index behind the next one
    std::uint32_t child;
    bool isInValue;
  };
  // The open objects are kept here rather than in nested calls, so a deep tree doesn't use up the
  // call stack.
  VectorOf<Place> places;
  auto const enter = [&](Object* object) {
    ObjectAccessGuard store(object);
    visitor.EnterObject(*store);
    places.push_back({object, store->GetValues().size(), 0, false});
  };
  enter(root);
  while (!places.empty()) {
    Place& place = places.back();
    ObjectAccessGuard store(place.object);
    if (place.isInValue) {
      FieldData const& value = store->GetValues()[place.value];
      // `Next` moves `place.child` on, so each return to this value finds the following child. A
      // value without elements yields null and is left at once.
      if (Object* child = value.HoldsElements() ? value.GetElements().Next(place.child) : nullptr) {
        // This can move the stack to a new block and leave `place` dangling, so nothing may use it
        // until the next round fetches it again.
        enter(child);
        continue;
      }
      visitor.LeaveValue(value);
      place.isInValue = false;
    } else if (place.value > 0) {
      place.isInValue = true;
      place.child = 0;
      visitor.EnterValue(store->GetValues()[--place.value]);
    } else {
      visitor.LeaveObject();
      places.pop_back();
    }
  }
}

template <class Measured>
MemoryUsage GetOwnMemory(Measured const& measured) {
  MemoryUsage usage;
  measured.GetMemoryUsage(usage);
  return usage;
}

// Both visitors reserve their entries in `below` by this count, so it must use the same test as
// their own `HoldsElements` checks.
std::size_t CountElementValues(ClassData const& store) {
  return std::ranges::count_if(store.GetValues(), &FieldData::HoldsElements);
}

/// The memory of the whole tree, and in `below` that of each value's children: the values of one object stand
/// side by side, in the order in which the objects are entered.
class Totals {
 public:
  struct Kind {
    MemoryUsage usage;
    std::uint64_t count = 0;
  };

  explicit Totals(bool keepsDetails) : keepsDetails_(keepsDetails) {}

  void EnterObject(ClassData const& store) {
    ++objects;
    ++records;
    all.Add(GetOwnMemory(store));
    // A brief report leaves `below` and `next_` empty, which is why the other methods check the
    // flag before they touch them.
    if (!keepsDetails_) return;
    next_.push_back(below.size());
    // Reserves the entries of all the object's values before its children append theirs, which
    // keeps them side by side.
    below.resize(below.size() + CountElementValues(store));
  }
  void LeaveObject() {
    if (keepsDetails_) next_.pop_back();
  }
  void EnterValue(FieldData const& value) {
    ++records;
    MemoryUsage const own = GetOwnMemory(value);
    all.Add(own);
    // For a kind missing from the table this is 16, the table's size. It fails the check below, as
    // do "unset", "internal" and "matrix": such values count in `all` and `records`, but not in
    // `kinds`.
    std::size_t const kind = FindKind(value.GetField()->GetType()) - kKindNames;
    if (kind < kListedKinds) {
      kinds[kind].usage.Add(own);
      ++kinds[kind].count;
    }
    // Keeps the total so far, with this value's own memory already in it. If `all` is 500 here and
    // 620 when the value is left, its children take 120.
    if (keepsDetails_ && value.HoldsElements()) below[next_.back()] = all;
  }
  void LeaveValue(FieldData const& value) {
    if (!keepsDetails_ || !value.HoldsElements()) return;
    // The index moves on only now, since this call needs the same entry that `EnterValue` has
    // filled.
    MemoryUsage& before = below[next_.back()++];
    before = all - before;
  }

  MemoryUsage all;
  std::uint64_t objects = 0;
  std::uint64_t records = 0;
  Kind kinds[kListedKinds];
  UsageList below;

 private:
  bool const keepsDetails_;
  VectorOf<std::size_t> next_;  // for each open object, the index in `below` of its next value
};

/// Writes an element for each object and each value.
class Details {
 public:
  Details(Totals const& totals, XmlOutput& out) : below_(totals.below), out_(out) {}

  // Adds up the object's own memory, that of its values, and what `below_` holds for their
  // children. It claims its entries in the same way as `Totals::EnterObject`.
  void EnterObject(ClassData& store) {
    std::size_t const first = next_;
    next_ += CountElementValues(store);
    places_.push_back(first);
    MemoryUsage const own = GetOwnMemory(store);
    MemoryUsage total = own;
    for (std::size_t i = first; i < next_; ++i) total.Add(below_[i]);
    for (FieldData const& value : store.GetValues()) total.Add(GetOwnMemory(value));
    ClassDescriptorImpl* const objectClass = store.GetClass();
    // An object has no kind of field and is written as "unset"; one without a class gets an empty
    // name.
    Start("ClassData", objectClass ? objectClass->GetName() : String::EmptyString(), kUnsetField);
    WriteSizes(own, total);
  }
  void LeaveObject() {
    places_.pop_back();
    out_.Write("</ClassData>");
  }
  void EnterValue(FieldData const& value) {
    FieldDescriptor const& field = *value.GetField();
    MemoryUsage const own = GetOwnMemory(value);
    MemoryUsage total = own;
    // Here the index can move on at once, because the entry is read just this once.
    if (value.HoldsElements()) total.Add(below_[places_.back()++]);
    Start("FieldData", field.GetName(), field.GetType());
    if (field.GetLength() != 0) WriteNumber(" fieldLength=\"", field.GetLength());
    WriteSizes(own, total);
  }
  void LeaveValue(FieldData const&) { out_.Write("</FieldData>"); }

 private:
  // Leaves the start tag open, so that `WriteNumber` can add attributes until `WriteSizes` closes
  // it.
  void Start(std::string_view element, String const& name, int kind) {
    out_.Write("\n<");
    out_.Write(element);
    out_.Write(" name=\"");
    out_.WriteAttributeValue(ToUtf8(name.View()));
    out_.Write("\" fieldType=\"");
    out_.Write(GetKindName(kind));
    out_.Write('"');
  }
  void WriteNumber(std::string_view before, std::uint64_t number) {
    // Room for the largest number, 18446744073709551615, with its 20 digits. `to_chars` adds no
    // terminating null, so the view ends at the pointer it returns.
    char digits[20];
    out_.Write(before);
    out_.Write(std::string_view(digits, std::to_chars(digits, std::end(digits), number).ptr));
    out_.Write('"');
  }
  void WriteSizes(MemoryUsage const& own, MemoryUsage const& total) {
    WriteNumber(" memoryAllocated=\"", own.GetMemoryAllocated());
    WriteNumber(" memoryUsed=\"", own.GetMemoryUsed());
    WriteNumber(" totalMemoryAllocated=\"", total.GetMemoryAllocated());
    WriteNumber(" totalMemoryUsed=\"", total.GetMemoryUsed());
    out_.Write('>');
  }

  UsageList const& below_;
  std::size_t next_ = 0;          // the index in `below_` for the next object
  VectorOf<std::size_t> places_;  // for each open object, the index in `below_` of its next value
  XmlOutput& out_;
};

// --- The summary ---

String ToText(std::uint64_t number) { return String(std::to_string(number).c_str()); }

// Gives whole percents, such as "33%" for 1 of 3, and "0%" when `whole` is 0, where a division
// would yield no number.
String GetPercentage(std::uint64_t part, std::uint64_t whole) {
  return String::Format("%.0f%%", whole ? 100.0 * part / whole : 0.0);
}

// Relies on the used size not exceeding the allocated one, since the unsigned difference would
// wrap around.
String GetWaste(MemoryUsage const& usage) {
  std::uint64_t const allocated = usage.GetMemoryAllocated();
  return GetPercentage(allocated - usage.GetMemoryUsed(), allocated);
}

void WriteSummary(Totals const& totals, TextStream& out) {
  out.StartElement("Summary");
  out.WriteAttribute(ToText(totals.objects), "numberOfObjects");
  out.WriteAttribute(ToText(totals.all.GetMemoryAllocated()), "memoryAllocated");
  out.WriteAttribute(ToText(totals.all.GetMemoryUsed()), "memoryUsed");
  out.WriteAttribute(GetWaste(totals.all), "memoryWasted", true);

  // Covers the listed kinds only. `totals.all` also has the objects themselves and the values of
  // other kinds.
  MemoryUsage fields;
  for (Totals::Kind const& kind : totals.kinds) fields.Add(kind.usage);
  out.StartElement("Fields");
  // Counts objects as well as values: one object with three values gives 4.
  out.WriteAttribute(ToText(totals.records), "number");
  out.WriteAttribute(ToText(fields.GetMemoryAllocated()), "memoryAllocated");
  out.WriteAttribute(ToText(fields.GetMemoryUsed()), "memoryUsed");
  out.WriteAttribute(GetWaste(fields), "memoryWasted", true);
  for (std::size_t i = 0; i < kListedKinds; ++i) {
    Totals::Kind const& kind = totals.kinds[i];
    out.StartElement("Field");
    out.WriteAttribute(kKindNames[i].name, "fieldType");
    out.WriteAttribute(ToText(kind.count), "number");
    out.WriteAttribute(ToText(kind.usage.GetMemoryAllocated()), "totalMemAllocated");
    out.WriteAttribute(ToText(kind.usage.GetMemoryUsed()), "totalMemUsed");
    out.WriteAttribute(GetPercentage(kind.usage.GetMemoryAllocated(), totals.all.GetMemoryAllocated()),
                       "percentage", true);
    out.EndElement("Field");
  }
  out.EndElement("Fields");
  out.EndElement("Summary");
}

}  // namespace

Result MemoryUsageStats(Object* object, Stream* stream, Configuration* configuration) {
  if (!object) return Result(kWrongArgument, "1:object");
  if (!stream) return Result(kWrongArgument, "2:stream");
  // Compares exactly, so "true" in small letters still gives the full report.
  bool const isBrief = GetOption(configuration, "orvane/debug/memory_summary_only") == "TRUE";

  Totals totals(!isBrief);
  VisitTree(object, totals);
  TextStream out(stream, nullptr);
  out.StartRoot("ORVANEDebug");
  out.WriteAttribute("memory", "type", true);
  WriteSummary(totals, out);
  if (!isBrief) {
    // Writes to the output beneath `out`, after the summary and before the end tag of the root
    // element.
    Details details(totals, out.GetOutput());
    VisitTree(object, details);
  }
  out.EndElement("ORVANEDebug");
  out.Flush();
  return Result();
}

}  // namespace orvane_api
