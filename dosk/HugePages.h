#pragma once

#include <cstddef>

#include "dosk/Export.h"

namespace dosk {

/// Asks the system for huge pages for memory that will be filled for the first time. They avoid most page
/// faults, which take much time for large data. Does nothing for less than one huge page.
DOSK_EXPORT void useHugePages(void *begin, size_t size);

}  // namespace dosk
