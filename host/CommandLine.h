#pragma once

#include "dosk/ArrayRef.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/pass/PassManager.h"

namespace pyxo::host {

enum class OutputKind { Text, Generic, Bytecode };

/// What a command line asks for.
struct CommandLine {
  /// "-" is standard input and standard output.
  std::string input = "-";
  std::string output = "-";
  OutputKind kind = OutputKind::Text;
  bool wantsLocations = false;
  bool wantsHelp = false;
  BytecodeWriterOptions bytecode;
  /// The versions asked of dialects, each with its name, as they were given.
  std::vector<std::pair<std::string, std::string>> dialectVersions;
  PassManager passes;

  /// Reads the arguments that follow the program's name.
  static dosk::FailureOr<CommandLine> parse(dosk::ArrayRef<std::string> arguments,
                                            Pass::ErrorHandler emitError);
  /// Asks the dialects what the versions given for them mean.
  dosk::LogicalResult findDialectVersions(PYXOContext *context, Pass::ErrorHandler emitError);
};

/// How to call the program, and every pass with its options.
std::string getHelpText();

}  // namespace pyxo::host
