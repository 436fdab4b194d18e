#pragma once

#include "dosk/Export.h"
#include "dosk/StringRef.h"

namespace dosk {

/// Ends the process for a programmer's mistake: no input, option or pass may lead here.
[[noreturn]] DOSK_EXPORT void report_fatal_error(StringRef text, bool wantsCrashDiagnostics = true);

}  // namespace dosk
