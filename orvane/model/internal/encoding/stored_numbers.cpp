/*
 * Packs numbers into one block: two bits for the form of each, then the bytes of those that need
 * any. 0 and 1 need none, other ints and short decimals four, other doubles eight. As these sizes
 * differ, `Unpack` and `GetBlockBytes` go through the forms from the front. Only `Classify` and
 * `FromShortForm` treat ints and doubles differently.
 */
#include "orvane/model/internal/encoding/stored_numbers.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/encoding/store_image.h"

namespace orvane_api {
namespace {

enum Form : unsigned { kZero, kOne, kShort, kLong };
constexpr std::size_t kFormSizes[] = {0, 0, sizeof(std::int32_t), sizeof(double)};

constexpr double kShortUnits = 1e6;  // the short form counts millionths

std::size_t GetFormBytes(std::size_t count) { return (count + 3) / 4; }

unsigned GetForm(unsigned char const* forms, std::size_t i) { return forms[i / 4] >> i % 4 * 2 & 3; }

/// Picks the form of a number, and gives the short form's value.
Form Classify(int value, std::int32_t& shortForm) {
  shortForm = value;
  return value == 0 ? kZero : value == 1 ? kOne : kShort;
}

Form Classify(double value, std::int32_t& shortForm) {
  // -0 gets the short form 0 further down, which is refused there, so it is kept long with its
  // sign.
  if (std::bit_cast<std::uint64_t>(value) == 0) return kZero;  // not -0
  if (value == 1) return kOne;
  // Written as a negation so that NaN is kept long, too. The limit is 2147.483647, beyond which
  // the cast would overflow.
  if (!(std::abs(value) < INT32_MAX / kShortUnits)) return kLong;
  // The cast cuts off toward zero, so half a unit is added away from zero. 0.25 becomes 250000 and
  // stays short, while 1/3 becomes 333333, which doesn't give it back.
  shortForm = static_cast<std::int32_t>(value * kShortUnits + std::copysign(0.5, value));
  // The division rounds in the same way as parsing a decimal, so short decimals come back exactly.
  return shortForm != 0 && shortForm / kShortUnits == value ? kShort : kLong;
}

void FromShortForm(std::int32_t shortForm, int& value) { value = shortForm; }
void FromShortForm(std::int32_t shortForm, double& value) { value = shortForm / kShortUnits; }

}  // namespace

// The doubles 0, 1, 0.25 and 1/3 get the forms 0, 1, 2 and 3, which make one byte 0xE4, followed
// by 4 + 8 bytes of data.
template <class Number>
StoredNumbers StoredNumbers::Pack(std::span<Number const> values) {
  StoredNumbers packed;
  if (values.empty()) return packed;
  std::int32_t shortForm;
  std::size_t size = GetFormBytes(values.size());
  for (Number value : values) size += kFormSizes[Classify(value, shortForm)];

  packed.block_ = static_cast<Block*>(AllocateOrThrow(sizeof(Block) + size));
  packed.block_->size = static_cast<std::int32_t>(values.size());
  unsigned char* forms = packed.block_->data;
  unsigned char* data = forms + GetFormBytes(values.size());
  // The forms are put in by OR, so their bits must be zero before.
  std::fill(forms, data, 0);
  for (std::size_t i = 0; i < values.size(); ++i) {
    Form const form = Classify(values[i], shortForm);
    forms[i / 4] |= form << i % 4 * 2;
    void const* source = form == kShort ? static_cast<void const*>(&shortForm) : &values[i];
    std::memcpy(data, source, kFormSizes[form]);
    data += kFormSizes[form];
  }
  return packed;
}

template <class Number>
void StoredNumbers::Unpack(std::span<Number> values) const {
  std::size_t const count = std::min<std::size_t>(values.size(), GetSize());
  if (count == 0) return;
  unsigned char const* forms = block_->data;
  // The data begins behind the forms of all stored numbers, even if fewer are read.
  unsigned char const* data = forms + GetFormBytes(GetSize());
  for (std::size_t i = 0; i < count; ++i) {
    unsigned const form = GetForm(forms, i);
    if (form == kShort) {
      std::int32_t shortForm;
      std::memcpy(&shortForm, data, sizeof(shortForm));
      FromShortForm(shortForm, values[i]);
    } else if (form == kLong) {
      std::memcpy(&values[i], data, sizeof(Number));
    } else {
      // `kZero` and `kOne` have the values of the numbers they stand for.
      values[i] = form;
    }
    data += kFormSizes[form];
  }
}

StoredNumbers StoredNumbers::From(std::span<int const> values) { return Pack(values); }
StoredNumbers StoredNumbers::From(std::span<double const> values) { return Pack(values); }
// Takes the type that was packed: the short form 250000 is 250000 as an int but 0.25 as a double.
void StoredNumbers::Read(std::span<int> values) const { Unpack(values); }
void StoredNumbers::Read(std::span<double> values) const { Unpack(values); }

std::size_t StoredNumbers::GetBlockBytes() const {
  std::size_t size = sizeof(Block) + GetFormBytes(GetSize());
  for (int i = 0; i < GetSize(); ++i) size += kFormSizes[GetForm(block_->data, i)];
  return size;
}

void StoredNumbers::GetMemoryUsage(MemoryUsage& usage) const {
  if (block_) AddBlock(usage, GetBlockBytes(), GetBlockBytes());
}

StoredNumbers StoredNumbers::Copy() const {
  StoredNumbers copy;
  if (!block_) return copy;
  std::size_t const size = GetBlockBytes();
  copy.block_ = static_cast<Block*>(AllocateOrThrow(size));
  std::memcpy(copy.block_, block_, size);
  return copy;
}

void StoredNumbers::Free() {
  Allocator::deallocate(block_);
  block_ = nullptr;
}

void StoredNumbers::MoveTo(StoreImage& image) {
  // The pointer of a moved block holds a size, so it must not be followed to count the bytes.
  if (block_ && !image.IsMoved(block_)) image.PushBlock(block_, GetBlockBytes());
}
void StoredNumbers::MoveFrom(StoreImage& image) { image.PopBlock(block_); }

}  // namespace orvane_api
