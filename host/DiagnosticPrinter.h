#pragma once

#include <optional>

#include "dosk/Stream.h"
#include "pyxo/ir/Diagnostics.h"

namespace pyxo::host {

/// A place in a source text as people name it.
struct SourcePlace {
  dosk::StringRef file;
  uint32_t line;
  uint32_t column;
};

/// The first place in a source text that the location speaks of.
std::optional<SourcePlace> findSourcePlace(Location location);

/// "error", "warning", "remark" or "note".
dosk::StringRef getSeverityName(DiagnosticSeverity severity);

/// Writes `FILE:LINE:COLUMN: error: TEXT`, the source line and a caret under the column; then the notes
/// alike.
void printDiagnostic(const Diagnostic &diagnostic, dosk::raw_ostream &stream);

}  // namespace pyxo::host
