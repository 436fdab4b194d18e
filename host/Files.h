#pragma once

#include <string>

#include "dosk/Result.h"
#include "dosk/StringRef.h"

namespace pyxo::host {

/// Writes the bytes to the file, or to standard output when it is "-". A file is replaced as a whole: when
/// anything fails, it stays as it was. Has said why when it fails.
dosk::LogicalResult writeOutput(const std::string &path, dosk::StringRef bytes);

/// All bytes of a file, or of standard input when it is "-". Has said why when it fails.
dosk::FailureOr<std::string> readInput(const std::string &path);

}  // namespace pyxo::host
