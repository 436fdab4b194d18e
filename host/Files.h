#pragma once

#include <string>

#include "dosk/Result.h"
#include "dosk/StringRef.h"
#include "host/Input.h"

namespace pyxo::host {

/// Writes the bytes to the file, or to standard output when it is "-". A file is replaced as a whole: when
/// anything fails, it stays as it was. Has said why when it fails.
dosk::LogicalResult writeOutput(const std::string &path, dosk::StringRef bytes);

/// What a file holds, or standard input when it is "-". Has said why when it fails.
///
/// A file of bytecode is mapped into memory. A program that cuts it meanwhile makes the system send SIGBUS.
dosk::FailureOr<Input> readInput(const std::string &path);

}  // namespace pyxo::host
