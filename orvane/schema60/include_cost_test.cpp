// Nearly every file of a caller includes these headers. The large headers of the standard library would take
// the compiler longer than all of them together, so this test refuses them.
#include "orvane/documents/load.h"
#include "orvane/schema60/main.h"

#if defined(_GLIBCXX_ALGORITHM) || defined(_GLIBCXX_ATOMIC) || defined(_GLIBCXX_FUNCTIONAL) || \
    defined(_GLIBCXX_MEMORY) || defined(_GLIBCXX_STRING)
#error "a header that callers include uses <algorithm>, <atomic>, <functional>, <memory> or <string>"
#endif
