#pragma once

#include <cstddef>
#include <cstdint>

namespace orvane_api {

class ClassData;
class Object;
class StoreImage;

/// What the store of an object does for the page that it lies in, to which it is so much memory. The
/// functions are defined with the stores, in `objects/class_data_idle.cpp`.
struct StoreForm {
  static constexpr std::size_t kSize = 48;

  /// Makes one in memory that is all 0, and has it remember its number in the page.
  static void Make(void* memory, Object* object, std::uint32_t slot);
  static std::uint32_t GetSlot(ClassData const& store);
  /// Leaves memory that is all 0.
  static void End(ClassData& store) noexcept;
  /// False for memory that is all 0.
  static bool IsThere(ClassData const& store);
  /// Whether a program may keep the store itself: documents lead to everything, and options are read at every
  /// turn.
  static bool MayBeKept(ClassData const& store);

  /// The store and what it owns leave memory, and come back to any place.
  static void MoveTo(StoreImage& image, ClassData& store);
  static void MoveFrom(StoreImage& image, ClassData& store);
};

}  // namespace orvane_api
