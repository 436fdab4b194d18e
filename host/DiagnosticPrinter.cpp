/*
 * Writes a diagnostic as a header line, then an excerpt of the source with a caret, then its notes
 * by recursion. The location is first reduced to a file, line and column; if it has none, it
 * prints itself and no excerpt follows. The excerpt also needs a source buffer that the context
 * knows under that file name.
 */
#include "host/DiagnosticPrinter.h"

#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/SourceBuffer.h"

namespace pyxo::host {

// Follows a named location to its child and searches the parts of a fused one in order, depth
// first, so that the first part with a place wins.
std::optional<SourcePlace> findSourcePlace(Location location) {
  LocationAttr attribute = location;
  if (auto place = dyn_cast<FileLineColLoc>(attribute))
    return SourcePlace{place.getFilename().getValue(), place.getLine(), place.getColumn()};
  if (auto named = dyn_cast<NameLoc>(attribute))
    return named.getChildLoc() ? findSourcePlace(named.getChildLoc()) : std::nullopt;
  if (auto fused = dyn_cast<FusedLoc>(attribute))
    for (LocationAttr part : fused.getLocations())
      if (std::optional<SourcePlace> place = findSourcePlace(part))
        return place;
  return std::nullopt;
}

dosk::StringRef getSeverityName(DiagnosticSeverity severity) {
  switch (severity) {
  case DiagnosticSeverity::Note:
    return "note";
  case DiagnosticSeverity::Remark:
    return "remark";
  case DiagnosticSeverity::Warning:
    return "warning";
  case DiagnosticSeverity::Error:
    return "error";
  }
  return "";
}

/// Shows the part of the line that is around the column: a program may stand in a single line, and each of
/// its diagnostics would repeat it whole.
static void printSourceLine(dosk::StringRef line, size_t column, dosk::raw_ostream &stream) {
  constexpr size_t mostBefore = 200, mostAfter = 200;
  // Columns count from 1. Column 0 would wrap around here, so the caller leaves it out. A column
  // behind the end puts the caret right after the last character.
  size_t caret = std::min(column - 1, line.size());
  size_t start = caret > mostBefore ? caret - mostBefore : 0;
  // Column 501 of a line of 1000 bytes gives caret 500 and start 300: bytes 300 to 699 are shown,
  // with the caret under the 201st.
  dosk::StringRef shown = line.substr(start, caret - start + mostAfter);

  stream << shown << '\n';
  for (char sign : shown.take_front(caret - start)) {
    // In UTF-8, bytes of the form 10xxxxxx continue a character and get no padding. Tabs are
    // repeated, so that the caret lines up at any tab width.
    bool continuesCharacter = (sign & 0xC0) == 0x80;
    if (!continuesCharacter)
      stream << (sign == '\t' ? '\t' : ' ');
  }
  stream << "^\n";
}

void printDiagnostic(const Diagnostic &diagnostic, dosk::raw_ostream &stream) {
  std::optional<SourcePlace> place = findSourcePlace(diagnostic.getLocation());
  if (place)
    stream << place->file << ':' << place->line << ':' << place->column;
  else
    diagnostic.getLocation().print(stream);
  stream << ": " << getSeverityName(diagnostic.getSeverity()) << ": " << diagnostic.str() << '\n';

  const SourceBuffer *source = nullptr;
  if (place)
    source = SourceBuffer::find(diagnostic.getLocation().getContext(), place->file);
  if (source && place->column != 0)
    printSourceLine(source->getLine(place->line), place->column, stream);
  for (const std::unique_ptr<Diagnostic> &note : diagnostic.getNotes())
    printDiagnostic(*note, stream);
}

}  // namespace pyxo::host
