#include "host/CommandLine.h"

namespace pyxo::host {

namespace {

constexpr dosk::StringRef usage = R"help(Reads IR, verifies it, runs passes over it, and writes it.

usage: pyxo-host [FILE] [--PASS[="NAME=VALUE NAME=VALUE"]]... [-o FILE]
                 [--emit=text|generic|bytecode] [--locations] [--help]

  FILE             text or bytecode; "-" or nothing means standard input
  --PASS           runs a pass, in the order given
  --pipeline=TEXT  runs several, such as "PASS, func.func(PASS{NAME=VALUE}, PASS)"
  -o FILE          writes there instead of standard output, and only when all went well
  --emit=text      the IR as people write it (the default)
  --emit=generic   every operation in its generic form
  --emit=bytecode  the compact form for programs
  --locations      text with the location of every operation
  --help           shows this text

Passes:
)help";

/// Turns the arguments into a command line, one at a time.
class Reader {
public:
  Reader(dosk::ArrayRef<std::string> arguments, Pass::ErrorHandler emitError)
      : arguments(arguments), emitError(emitError) {}

  dosk::FailureOr<CommandLine> read() {
    for (next = 0; next < arguments.size();)
      if (failed(readArgument(arguments[next++])))
        return dosk::failure();
    return std::move(line);
  }

private:
  dosk::LogicalResult readArgument(dosk::StringRef argument) {
    if (argument == "-" || !argument.starts_with('-'))
      return readInput(argument);
    if (argument == "-o")
      return readOutput();
    if (argument == "--help")
      line.wantsHelp = true;
    else if (argument == "--locations")
      line.wantsLocations = true;
    else if (argument.consume_front("--emit="))
      return readKind(argument);
    else if (argument.consume_front("--pipeline="))
      return line.passes.addPipeline(argument, emitError);
    else
      return readPass(argument);
    return dosk::success();
  }

  dosk::LogicalResult readInput(dosk::StringRef name) {
    if (hasInput)
      return emitError("only one input can be read, not both '" + line.input + "' and '" + name.str() + "'");
    hasInput = true;
    line.input = name;
    return dosk::success();
  }

  dosk::LogicalResult readOutput() {
    if (next == arguments.size())
      return emitError("'-o' needs the name of a file");
    line.output = arguments[next++];
    return dosk::success();
  }

  dosk::LogicalResult readKind(dosk::StringRef kind) {
    if (kind == "text")
      line.kind = OutputKind::Text;
    else if (kind == "generic")
      line.kind = OutputKind::Generic;
    else if (kind == "bytecode")
      line.kind = OutputKind::Bytecode;
    else
      return emitError("'--emit' takes text, generic or bytecode, not '" + kind.str() + "'");
    return dosk::success();
  }

  dosk::LogicalResult readPass(dosk::StringRef argument) {
    auto [name, options] = argument.split('=');
    std::unique_ptr<Pass> pass = name.consume_front("--") ? createRegisteredPass(name) : nullptr;
    if (!pass)
      return emitError("there is no option or pass '" + argument.str() + "'; see --help");
    if (failed(pass->initializeOptions(options, emitError)))
      return dosk::failure();
    line.passes.addPass(std::move(pass));
    return dosk::success();
  }

  dosk::ArrayRef<std::string> arguments;
  Pass::ErrorHandler emitError;
  size_t next = 0;
  bool hasInput = false;
  CommandLine line;
};

}  // namespace

dosk::FailureOr<CommandLine> CommandLine::parse(dosk::ArrayRef<std::string> arguments,
                                                Pass::ErrorHandler emitError) {
  return Reader(arguments, emitError).read();
}

std::string getHelpText() {
  std::string text = usage;
  for (dosk::StringRef argument : getRegisteredPassArguments()) {
    std::unique_ptr<Pass> pass = createRegisteredPass(argument);
    text += "  --" + argument.str() + "\n      " + pass->getDescription().str();
    if (!pass->getOpName().empty())
      text += " (on every " + pass->getOpName().str() + ")";
    text += "\n";
    for (PassOptionBase *option : pass->getOptions()) {
      text += "      " + option->getName().str() + "=" + option->getValueText() + " (" +
              option->getTypeText() + "): " + option->getHelp().str() + "\n";
      for (const std::string &choice : option->getChoiceTexts())
        text += "          " + choice + "\n";
    }
  }
  return text;
}

}  // namespace pyxo::host
