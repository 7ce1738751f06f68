#pragma once

#include <array>
#include <cstdint>
#include <mutex>

#include "orvane/core/allocator.h"

namespace orvane_api {

class ElementList;
class Object;

/// Selects children by their class. Those of derived classes are included unless `takesDerived` is false.
struct ClassFilter {
  short classValue = 0;
  bool takesDerived = true;

  bool Takes(Object const& child) const;
  bool operator==(ClassFilter const&) const = default;
};

/// Counts how many of the first children of a list pass a filter.
class ClassCount {
 public:
  ClassCount() = default;
  explicit ClassCount(ClassFilter filter);

  bool IsFor(ClassFilter filter) const;
  std::uint32_t GetTaken() const { return taken_; }
  /// The number that was sought last.
  std::uint32_t GetSought() const { return sought_; }

  /// Moves the count, forwards or backwards, to child `number` of those that pass the filter, and returns
  /// that child. Null when there are fewer: then all children are counted.
  Object* Seek(ElementList const& children, std::uint32_t number);
  /// Must be called when the child at `index` leaves the list.
  void Remove(Object const& child, std::uint32_t index);

 private:
  ClassFilter filter_;
  std::uint64_t classChanges_ = 0;  // which children pass a filter may change with the classes
  std::uint32_t sought_ = 0;
  std::uint32_t taken_ = 0;
  std::uint32_t counted_ = 0;  // how many children the count covers
};

/// Remembers where the last searches in a list ended. So a loop pays for each child once, in either
/// direction, also when it deletes children on the way. Any number of threads may search at the same time.
class ClassCounts : public Allocator {
 public:
  /// Returns child `number` of those that pass the filter. When there are fewer, returns null and subtracts
  /// their count from `number`.
  Object* Find(ElementList const& children, ClassFilter filter, std::uint32_t& number);
  /// Must be called when the child at `index` leaves the list.
  void Remove(Object const& child, std::uint32_t index);

 private:
  ClassCount GetNearest(ClassFilter filter, std::uint32_t number) const;
  void Keep(ClassFilter filter, ClassCount const& count);

  std::mutex lock_;
  std::array<ClassCount, 8> recent_;  // the latest first
};

}  // namespace orvane_api
