#pragma once

#include <zlib.h>

#include "orvane/core/export.h"

namespace orvane_api {

/// zlib's own structure. Set its memory functions (null for the standard ones) before you initialise it.
using ::z_stream;

/// zlib's functions under names of the library's own. Each returns zlib's result code. With `raw` set, the
/// data has neither header nor checksum.
ORVANE_EXPORT int zsys_deflateInit(z_stream* stream, int level);
ORVANE_EXPORT int zsys_deflateInit(z_stream* stream, int level, int raw);
ORVANE_EXPORT int zsys_deflate(z_stream* stream, int flush);
ORVANE_EXPORT int zsys_deflateEnd(z_stream* stream);
ORVANE_EXPORT int zsys_inflateInit(z_stream* stream);
ORVANE_EXPORT int zsys_inflateInit(z_stream* stream, int raw);
ORVANE_EXPORT int zsys_inflate(z_stream* stream, int flush);
ORVANE_EXPORT int zsys_inflateEnd(z_stream* stream);
ORVANE_EXPORT int zsys_inflateReset(z_stream* stream);

}  // namespace orvane_api
