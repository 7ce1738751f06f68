/*
 * Implements the callback in memory: a record is written to a `MemoryStream`, kept in `records`
 * under its key, and copied to a new stream when it is wanted back. The `Begin` functions create a
 * stream and the matching `End` functions delete it, whatever the status, so a successful `Begin`
 * needs its `End`.
 */
#pragma once

#include <map>
#include <string>

#include "orvane/core/memory_stream.h"
#include "orvane/model/serialisation_callback.h"

namespace orvane_api::test {

/// Keeps the records of idle objects like a program's own callback. Fails if one of its flags is set.
class MemorySerialisation : public SerialisationCallback {
 public:
  Result BeginSerialise(String const&, Stream*& stream) override {
    if (refusesWrites) return Result(2, "full");
    stream = new MemoryStream;
    return Result();
  }
  Result EndSerialise(String const& key, Stream* stream, Result const& status) override {
    auto* const written = static_cast<MemoryStream*>(stream);
    unsigned long length = 0;
    written->GetLength(length);
    if (status.Ok())
      records[GetName(key)] = std::string(static_cast<char const*>(written->GetBuffer()), length);
    delete stream;
    return Result();
  }
  Result BeginDeserialise(String const& key, Stream*& stream) override {
    auto const found = records.find(GetName(key));
    if (refusesReads || found == records.end()) return Result(2, "lost");
    stream = new MemoryStream;
    stream->Write(found->second.data(), static_cast<int>(found->second.size()), 1, 0);
    // Writing leaves the position at the end, but the reader has to start with the record.
    static_cast<MemoryStream*>(stream)->Seek(0);
    return Result();
  }
  Result EndDeserialise(String const& key, Stream* stream, Result const& status) override {
    // After a failed read the record stays, so it can be read again.
    if (status.Ok()) records.erase(GetName(key));
    delete stream;
    return Result();
  }

  std::map<std::string, std::string> records;
  bool refusesWrites = false;
  bool refusesReads = false;

 private:
  static std::string GetName(String const& key) { return static_cast<char const*>(key); }
};

}  // namespace orvane_api::test
