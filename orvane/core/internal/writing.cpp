#include "orvane/core/internal/writing.h"

namespace orvane_api {

bool CopyStream(Stream& from, Stream& to) {
  char piece[64 * 1024];
  int read;
  while ((read = from.Read(piece, sizeof piece, 1, 0)) > 0) {
    if (!to.Write(piece, read, 1, 0)) return false;
  }
  return read == 0;
}

}  // namespace orvane_api
