#pragma once

/// Marks what plug-ins and hosts may link against; everything else stays inside the library.
#define PYXO_EXPORT [[gnu::visibility("default")]]
