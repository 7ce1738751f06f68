#pragma once

#include <cstdint>
#include <span>

#include "orvane/core/memory_usage.h"
#include "orvane/model/internal/encoding/value_text.h"

namespace orvane_api {

class StoreImage;

/// A list of numbers as the field store holds it: eight bytes, null for an empty list. In the block a 0 or 1
/// takes two bits, and a number of up to six decimals half of a double: transforms and coordinates consist of
/// little else. Every double reads back bit by bit as it was.
///
/// Trivially copyable like `StoredText`, but never shared.
class [[gsl::Pointer]] StoredNumbers {
 public:
  static StoredNumbers From(std::span<int const> values);
  static StoredNumbers From(std::span<double const> values);

  int GetSize() const { return block_ ? block_->size : 0; }
  /// Both copy as many numbers as fit into `values`. The type must be that of the numbers passed to `From`.
  void Read(std::span<int> values) const;
  void Read(std::span<double> values) const;
  template <class Number>
  NumberList<Number> GetAll() const {
    NumberList<Number> values(GetSize());
    Read(values);
    return values;
  }
  StoredNumbers Copy() const;
  void GetMemoryUsage(MemoryUsage& usage) const;
  void Free();

  void MoveTo(StoreImage& image);
  void MoveFrom(StoreImage& image);

 private:
  struct Block {
    std::int32_t size;
    unsigned char data[];  // the `Form` of each number in two bits, then the short and long numbers
  };

  std::size_t GetBlockBytes() const;
  template <class Number>
  static StoredNumbers Pack(std::span<Number const> values);
  template <class Number>
  void Unpack(std::span<Number> values) const;

  Block* block_ = nullptr;
};

}  // namespace orvane_api
