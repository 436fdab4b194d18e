#pragma once

/// Marks what users of a library may link against; everything else stays inside it.
#define DOSK_EXPORT __attribute__((visibility("default")))
