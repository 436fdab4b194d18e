#pragma once

#include <optional>
#include <string>

#include "dosk/Result.h"
#include "dosk/StringRef.h"

namespace pyxo::host {

/// The open file descriptor that a path refers to, if any: "-" and "/dev/stdout" mean standard output, as
/// does any other path to the same file; "/dev/fd/5" means descriptor 5.
std::optional<int> findOpenFile(const std::string &path);

/// Writes to a file. An open file, a device or a pipe is written to directly. Any other file is replaced as a
/// whole, so that it stays unchanged if an error occurs. Reports errors.
dosk::LogicalResult writeOutput(const std::string &path, dosk::StringRef bytes);

/// Reads a file, or standard input for "-". Reports errors.
dosk::FailureOr<std::string> readInput(const std::string &path);

}  // namespace pyxo::host
