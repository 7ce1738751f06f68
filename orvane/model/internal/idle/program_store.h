#pragma once

#include "orvane/model/internal/idle/store_keeper.h"

namespace orvane_api {

class Object;
class SerialisationCallback;

/// Gives idle stores to a program's `SerialisationCallback`, one by one. The key of each is the address of
/// its object. The program may delete a record after it was read back.
class ProgramStore : public StoreKeeper {
 public:
  SerialisationCallback* GetCallback() const { return callback_; }
  /// Null while no program takes stores.
  void SetCallback(SerialisationCallback* callback) { callback_ = callback; }

  static Place GetPlace(Object const* object) { return reinterpret_cast<Place>(object); }
  bool Write(Place& place, std::span<char const> record) noexcept override;
  bool Read(Place place, std::span<char> record) override;
  void Free(Place) noexcept override {}

 private:
  SerialisationCallback* callback_ = nullptr;
};

}  // namespace orvane_api
