#pragma once

#include "dosk/Export.h"
#include "dosk/StringRef.h"

namespace dosk {

/// Ends the process because a program uses the library wrongly. No input, option or pass may cause this.
[[noreturn]] DOSK_EXPORT void report_fatal_error(StringRef text, bool wantsCrashDiagnostics = true);

/// Ends the process because memory is exhausted. Calls the new-handler first, as `operator new` does.
[[noreturn]] DOSK_EXPORT void reportOutOfMemory();

}  // namespace dosk
