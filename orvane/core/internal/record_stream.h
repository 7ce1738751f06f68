#pragma once

#include <cstdint>

#include "orvane/core/stream.h"
#include "orvane/core/string.h"

/// Write and read the fields of the records that a program makes of ids and handles: little-endian numbers,
/// texts as the number of units and then the units, and addresses as 16 hexadecimal digits. Each function
/// throws `Exception` 527 when the stream fails or ends.
namespace orvane_api::records {

void WriteByte(Stream& stream, bool value);
void WriteInt(Stream& stream, std::uint32_t value);
void WriteText(Stream& stream, String const& text);
void WriteAddress(Stream& stream, void const* address);

bool ReadByte(Stream& stream);
std::uint32_t ReadInt(Stream& stream);
String ReadText(Stream& stream);
void* ReadAddress(Stream& stream);

}  // namespace orvane_api::records
