#pragma once

#include <cstdint>

namespace orvane_api {

/// Counts allocated bytes, and how many of them hold data.
class MemoryUsage {
 public:
  void AddAllocated(std::uint64_t bytes) { allocated_ += bytes; }
  void AddUsed(std::uint64_t bytes) { used_ += bytes; }
  void AddMemory(std::uint64_t allocated, std::uint64_t used) {
    allocated_ += allocated;
    used_ += used;
  }
  void Add(MemoryUsage const& other) { AddMemory(other.allocated_, other.used_); }

  /// What was added since `before` was copied from this.
  MemoryUsage operator-(MemoryUsage const& before) const {
    MemoryUsage added;
    added.AddMemory(allocated_ - before.allocated_, used_ - before.used_);
    return added;
  }

  std::uint64_t GetMemoryAllocated() const { return allocated_; }
  std::uint64_t GetMemoryUsed() const { return used_; }

 private:
  std::uint64_t allocated_ = 0;
  std::uint64_t used_ = 0;
};

}  // namespace orvane_api
