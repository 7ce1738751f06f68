#pragma once

#include <array>
#include <cstdint>
#include <mutex>

#include "orvane/core/allocator.h"

namespace orvane_api {

class ElementList;
class Object;

/// Which children are meant: those of a class, and of the classes derived from it unless told otherwise.
struct ClassFilter {
  short classValue = 0;
  bool takesDerived = true;

  bool Takes(Object const& child) const;
  bool operator==(ClassFilter const&) const = default;
};

/// How many of the first children of a list a filter takes.
class ClassCount {
 public:
  ClassCount() = default;
  explicit ClassCount(ClassFilter filter);

  bool IsFor(ClassFilter filter) const;
  std::uint32_t GetTaken() const { return taken_; }
  /// The number that was sought last.
  std::uint32_t GetSought() const { return sought_; }

  /// Counts on, or back, to the child of that number among those that the filter takes. Null when there are
  /// fewer: then all are counted.
  Object* Seek(ElementList const& children, std::uint32_t number);
  /// The child at an index leaves the list.
  void Remove(Object const& child, std::uint32_t index);

 private:
  ClassFilter filter_;
  std::uint64_t classChanges_ = 0;  // what a filter takes may change with the classes
  std::uint32_t sought_ = 0;
  std::uint32_t taken_ = 0;
  std::uint32_t counted_ = 0;  // of all children
};

/// Remembers where the last searches in a list ended. So a loop pays for each child once, in either
/// direction, also when it deletes children on the way. Any number of threads may search at the same time.
class ClassCounts : public Allocator {
 public:
  /// The child of that number among those that the filter takes. Null when there are fewer: then so many are
  /// taken off the number.
  Object* Find(ElementList const& children, ClassFilter filter, std::uint32_t& number);
  /// The child at an index leaves the list.
  void Remove(Object const& child, std::uint32_t index);

 private:
  ClassCount GetNearest(ClassFilter filter, std::uint32_t number) const;
  void Keep(ClassFilter filter, ClassCount const& count);

  std::mutex lock_;
  std::array<ClassCount, 8> recent_;  // the last one first
};

}  // namespace orvane_api
