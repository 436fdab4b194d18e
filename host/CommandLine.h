#pragma once

#include "dosk/ArrayRef.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/pass/PassManager.h"

namespace pyxo::host {

enum class OutputKind { Text, Generic, Bytecode };

/// The options of the host, as given on the command line.
struct CommandLine {
  /// "-" means standard input or standard output.
  std::string input = "-";
  std::string output = "-";
  OutputKind kind = OutputKind::Text;
  bool wantsLocations = false;
  bool wantsHelp = false;
  BytecodeWriterOptions bytecode;
  /// For each `--dialect-version`: the dialect and the version.
  std::vector<std::pair<std::string, std::string>> dialectVersions;
  PassManager passes;

  /// Reads the arguments behind the program's name.
  static dosk::FailureOr<CommandLine> parse(dosk::ArrayRef<std::string> arguments,
                                            Pass::ErrorHandler emitError);
  /// Lets each dialect interpret the version that is given for it.
  dosk::LogicalResult findDialectVersions(PYXOContext *context, Pass::ErrorHandler emitError);
};

/// The usage, and all passes with their options.
std::string getHelpText();

}  // namespace pyxo::host
