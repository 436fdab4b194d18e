#pragma once

#include "pyxo/text/OpAsmPrinter.h"

namespace pyxo::detail {

class PrintedDocument;

/// Writes the data behind the handles that were printed, dialect by dialect; nothing when there is none:
///   resources {test = {key = [8, "AAECAw=="]}}
void printResourceSection(Operation *op, const PrintedDocument &document, OpAsmPrinter &printer);

}  // namespace pyxo::detail
