#pragma once

/// Exports a function or class from the dialect's library. Everything else is hidden.
#define TEST_EXPORT __attribute__((visibility("default")))
