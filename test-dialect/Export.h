#pragma once

/// Marks what hosts and other libraries may link against; everything else stays inside the dialect's library.
#define TEST_EXPORT __attribute__((visibility("default")))
