/*
 * Passes single records to the program's callback as streams, each between a begin and an end
 * call, under a key made from the place. Writing reports failure by its result, reading by
 * `Exception`.
 */
#include "orvane/model/internal/idle/program_store.h"

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/model/serialisation_callback.h"

namespace orvane_api {
namespace {

String MakeKey(StoreKeeper::Place place) {
  return String::Format("%016llX", static_cast<unsigned long long>(place));
}

}  // namespace

bool ProgramStore::Write(Place& place, std::span<char const> record) noexcept {
  try {
    String const key = MakeKey(place);
    Stream* stream = nullptr;
    if (callback_->BeginSerialise(key, stream).HasError() || !stream) return false;
    bool const isWritten = stream->Write(record.data(), static_cast<int>(record.size()), 1, 0) > 0;
    // A failed write still reaches `EndSerialise`, with an error as status, so the program can
    // drop the record. Only a failed begin or a null stream skips that call.
    Result const status = isWritten ? Result() : Result(kStoreFailure);
    return !callback_->EndSerialise(key, stream, status).HasError() && isWritten;
  } catch (...) {
    return false;
  }
}

bool ProgramStore::Read(Place place, std::span<char> record) {
  if (place == 0) throw Exception(kStoreFailure, "Unable to find deserialisation stream.");
  String const key = MakeKey(place);
  Stream* stream = nullptr;
  Result result = callback_->BeginDeserialise(key, stream);
  // After a failed begin there is no `EndDeserialise`, so a stream that was handed out anyway is
  // deleted here.
  if (result.HasError()) delete stream;
  if (result.HasError() || !stream) throw Exception(kStoreFailure, result.GetMessage());
  int const size = static_cast<int>(record.size());
  bool const isRead = stream->Read(record.data(), size, 1, 0) == size;
  result = callback_->EndDeserialise(key, stream, isRead ? Result() : Result(kStoreFailure));
  if (!isRead || result.HasError()) throw Exception(kStoreFailure, result.GetMessage());
  return false;
}

}  // namespace orvane_api
