#pragma once

/// Exports a function or class from its shared library. Everything else is hidden.
#define DOSK_EXPORT __attribute__((visibility("default")))
