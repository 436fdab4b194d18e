#pragma once

#include "host/CommandLine.h"
#include "host/Input.h"
#include "pyxo/text/Parser.h"

namespace pyxo::host {

/// A context that knows every dialect and takes operations of dialects that nobody knows.
std::unique_ptr<PYXOContext> makeContext();

/// Makes every pass known to command lines.
void registerPasses();

/// Reads the input, and nothing else; null after an error. Diagnostics call it `name`.
OwnedOperation read(PYXOContext *context, Input input, const std::string &name);

/// Reads the input, verifies it, runs the passes and writes the result to `output`. Returns what was written;
/// null after an error, which the context's diagnostics then tell, and what `output` holds is of no use.
OwnedOperation transform(PYXOContext *context, Input input, CommandLine &line, dosk::raw_ostream &output);

}  // namespace pyxo::host
