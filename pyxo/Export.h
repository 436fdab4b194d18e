#pragma once

/// Exports a function or class from its shared library. Everything else is hidden.
#define PYXO_EXPORT [[gnu::visibility("default")]]
