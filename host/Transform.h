#pragma once

#include "host/CommandLine.h"
#include "pyxo/text/Parser.h"

namespace pyxo::host {

/// A context that knows every dialect and takes operations of dialects that nobody knows.
std::unique_ptr<PYXOContext> makeContext();

/// Makes every pass known to command lines.
void registerPasses();

/// Reads text or bytecode, and nothing else; null after an error. Diagnostics call the input `name`.
OwnedOperation read(PYXOContext *context, std::string input, const std::string &name);

/// Reads the input, verifies it, runs the passes and writes the result to `output`. Returns what was written;
/// null after an error, which the context's diagnostics then tell, and what `output` holds is of no use.
OwnedOperation transform(PYXOContext *context, std::string input, CommandLine &line,
                         dosk::raw_ostream &output);

}  // namespace pyxo::host
