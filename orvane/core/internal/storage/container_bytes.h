#pragma once

#include <bit>
#include <cstddef>
#include <cstring>
#include <span>
#include <type_traits>

#include "orvane/core/exception.h"

namespace orvane_api {

static_assert(std::endian::native == std::endian::little, "numbers are read and written as they stand");

/// The number at offset `place` in the bytes of a container.
template <class Number>
Number GetNumber(std::span<char const> bytes, std::size_t place) {
  Number number;
  std::memcpy(&number, bytes.data() + place, sizeof number);
  return number;
}

template <class Number>
void PutNumber(std::span<char> bytes, std::size_t place, std::type_identity_t<Number> number) {
  std::memcpy(bytes.data() + place, &number, sizeof number);
}

/// Refuses a container with invalid data.
[[noreturn]] inline void RefuseContainer() {
  throw Exception(Exception::kStreamFailed, "Unable to open the give stream as a storage object");
}

}  // namespace orvane_api
