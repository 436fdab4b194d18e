#pragma once

#include <cstddef>

#include "dosk/Export.h"

namespace dosk {

/// Asks for huge pages for memory that is about to be filled for the first time. With small pages, much of
/// the time of working on large data goes into page faults. Does nothing for small pieces.
DOSK_EXPORT void useHugePages(void *begin, size_t size);

}  // namespace dosk
