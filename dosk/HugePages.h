#pragma once

#include <cstddef>

#include "dosk/Export.h"

namespace dosk {

/// Asks for large pages where memory is about to be filled for the first time. Otherwise much of the work on
/// large data is the system's, which hands out small pages one by one. Does nothing for small pieces.
DOSK_EXPORT void useHugePages(void *begin, size_t size);

}  // namespace dosk
