#pragma once

#include "host/CommandLine.h"
#include "pyxo/text/Parser.h"

namespace pyxo::host {

/// A context with all dialects, which also accepts operations of unknown dialects.
std::unique_ptr<PYXOContext> makeContext();

void registerPasses();

/// Reads text or bytecode without verifying it. Returns null after an error. Diagnostics refer to the input
/// as `name`.
OwnedOperation read(PYXOContext *context, std::string input, const std::string &name);

/// Reads the input, verifies it, runs the passes and writes the result to `output`. Returns the resulting
/// program. After an error, returns null; `output` may then contain a part of the result, which must not be
/// used.
OwnedOperation transform(PYXOContext *context, std::string input, CommandLine &line,
                         dosk::raw_ostream &output);

}  // namespace pyxo::host
