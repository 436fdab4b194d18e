#pragma once

#include "dosk/Export.h"
#include "dosk/StringRef.h"

namespace dosk {

/// Ends the process for a programmer's mistake: no input, option or pass may lead here.
[[noreturn]] DOSK_EXPORT void report_fatal_error(StringRef text, bool wantsCrashDiagnostics = true);

/// Ends the process where memory can't be had, in the way that it has set for `operator new`.
[[noreturn]] DOSK_EXPORT void reportOutOfMemory();

}  // namespace dosk
