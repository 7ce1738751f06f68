/*
 * Passes each call on to zlib and returns its result unchanged. The functions with `raw` also
 * choose the window setting, which has to match between writing and reading.
 */
#include "orvane/core/compression.h"

namespace orvane_api {
namespace {

// zlib takes a negative window size as the sign for raw data. The largest window lets inflation
// read data written with a smaller one.
int WindowBits(int raw) { return raw ? -MAX_WBITS : MAX_WBITS; }

}  // namespace

int zsys_deflateInit(z_stream* stream, int level) { return deflateInit(stream, level); }

int zsys_deflateInit(z_stream* stream, int level, int raw) {
  // zlib's own default, so that a `raw` of 0 gives the same as the shorter overload.
  int const standardMemoryLevel = 8;
  return deflateInit2(stream, level, Z_DEFLATED, WindowBits(raw), standardMemoryLevel, Z_DEFAULT_STRATEGY);
}

int zsys_deflate(z_stream* stream, int flush) { return deflate(stream, flush); }
int zsys_deflateEnd(z_stream* stream) { return deflateEnd(stream); }

int zsys_inflateInit(z_stream* stream) { return inflateInit(stream); }
int zsys_inflateInit(z_stream* stream, int raw) { return inflateInit2(stream, WindowBits(raw)); }
int zsys_inflate(z_stream* stream, int flush) { return inflate(stream, flush); }
int zsys_inflateEnd(z_stream* stream) { return inflateEnd(stream); }
int zsys_inflateReset(z_stream* stream) { return inflateReset(stream); }

}  // namespace orvane_api
