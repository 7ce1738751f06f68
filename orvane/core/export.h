#pragma once

/// Marks what the shared library offers to its callers; everything else stays hidden inside it.
#define ORVANE_EXPORT __attribute__((visibility("default")))
