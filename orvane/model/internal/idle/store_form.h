#pragma once

#include <cstddef>
#include <cstdint>

namespace orvane_api {

class ClassData;
class Object;
class StoreImage;

/// What a page needs of the stores in it, which it only knows as bytes. The functions are defined with the
/// stores, in `objects/class_data_idle.cpp`.
struct StoreForm {
  static constexpr std::size_t kSize = 48;

  /// Makes a store in memory that is all 0. The store remembers its slot in the page.
  static void Make(void* memory, Object* object, std::uint32_t slot);
  static std::uint32_t GetSlot(ClassData const& store);
  /// Destroys the store, and sets its memory to 0.
  static void End(ClassData& store) noexcept;
  /// Whether there is a store: false for memory that is all 0.
  static bool IsThere(ClassData const& store);
  /// Whether a program may keep the store. It may not keep documents, other roots with an `IdTable`, or
  /// options: these are used all the time.
  static bool MayBeKept(ClassData const& store);

  /// Move the store and the blocks that it owns into an image, and back to any address.
  static void MoveTo(StoreImage& image, ClassData& store);
  static void MoveFrom(StoreImage& image, ClassData& store);
};

}  // namespace orvane_api
