#pragma once

#include <optional>
#include <string>

#include "dosk/Result.h"
#include "dosk/StringRef.h"
#include "host/Input.h"

namespace pyxo::host {

/// The file that this process has open and the name means: "-" and "/dev/stdout" mean standard output, as
/// does any name of what that leads to; "/dev/fd/5" means another.
std::optional<int> findOpenFile(const std::string &path);

/// Writes the bytes to the file. One that is open, a device or a pipe gets them behind what it has; any other
/// is replaced as a whole: when anything fails, it stays as it was. Has said why when it fails.
dosk::LogicalResult writeOutput(const std::string &path, dosk::StringRef bytes);

/// What a file holds, or standard input when it is "-". Has said why when it fails.
///
/// A file of bytecode is mapped into memory. A program that cuts it meanwhile makes the system send SIGBUS.
dosk::FailureOr<Input> readInput(const std::string &path);

}  // namespace pyxo::host
