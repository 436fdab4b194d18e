#include "host/CommandLine.h"

#include "dosk/OptionValue.h"
#include "pyxo/interfaces/BytecodeDialectInterface.h"

namespace pyxo::host {

namespace {

constexpr dosk::StringRef usage = R"help(Reads IR, verifies it, runs passes over it, and writes it.

usage: pyxo-host [FILE] [--PASS[="NAME=VALUE NAME=VALUE"]]... [--pipeline=TEXT] [-o FILE]
                 [--emit=text|generic|bytecode] [--locations] [--help]
                 [--bytecode-version=5|6|7] [--dialect-version=DIALECT=VERSION]...

  FILE             the IR, as text or bytecode. Without FILE, or for "-", reads standard input
  --PASS           runs a pass. Passes run in the given order
  --pipeline=TEXT  runs several passes, such as "PASS, func.func(PASS{NAME=VALUE}, PASS)"
  -o FILE          writes to a file instead of standard output. After an error, the file is unchanged
  --emit=text      writes each operation in its own form (the default)
  --emit=generic   writes each operation in the generic form
  --emit=bytecode  writes bytecode, which is smaller than text and faster to read
  --locations      also writes the location of each operation
  --bytecode-version=N
                   writes an older version of the bytecode format
  --dialect-version=DIALECT=VERSION
                   writes an older version of a dialect, as in --dialect-version=test=1.2
  --help           prints this text

Passes:
)help";

class Reader {
public:
  Reader(dosk::ArrayRef<std::string> arguments, Pass::ErrorHandler emitError)
      : arguments(arguments), emitError(emitError) {}

  dosk::FailureOr<CommandLine> read() {
    for (next = 0; next < arguments.size();)
      if (failed(readArgument(arguments[next++])))
        return dosk::failure();
    if (!versionOption.empty() && line.kind != OutputKind::Bytecode)
      return emitError("'" + versionOption + "' makes sense only with '--emit=bytecode'");
    return std::move(line);
  }

private:
  dosk::LogicalResult readArgument(dosk::StringRef argument) {
    if (argument == "-" || !argument.starts_with('-'))
      return readInput(argument);
    if (argument == "-o")
      return readOutput();
    auto [name, value] = argument.split('=');
    if (name == "--emit")
      return readKind(value);
    if (name == "--bytecode-version")
      return readFormatVersion(value);
    if (name == "--dialect-version")
      return readDialectVersion(value);
    if (argument == "--help")
      line.wantsHelp = true;
    else if (argument == "--locations")
      line.wantsLocations = true;
    else
      return readPasses(argument);
    return dosk::success();
  }

  dosk::LogicalResult readInput(dosk::StringRef name) {
    if (name.empty())
      return emitError("the name of the input is empty");
    if (hasInput)
      return emitError("only one input can be read, not both '" + line.input + "' and '" + name.str() + "'");
    hasInput = true;
    line.input = name;
    return dosk::success();
  }

  dosk::LogicalResult readOutput() {
    if (next == arguments.size() || arguments[next].empty())
      return emitError("'-o' needs the name of a file");
    if (hasOutput)
      return emitError("only one output can be written, not both '" + line.output + "' and '" +
                       arguments[next] + "'");
    hasOutput = true;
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

  dosk::LogicalResult readFormatVersion(dosk::StringRef value) {
    versionOption = "--bytecode-version";
    constexpr uint64_t oldest = BytecodeWriterOptions::oldestVersion;
    constexpr uint64_t current = BytecodeWriterOptions::currentVersion;
    uint64_t version;
    if (failed(dosk::parseOptionValue(value, version)) || version < oldest || version > current)
      return emitError("'--bytecode-version' takes a number from " + std::to_string(oldest) + " to " +
                       std::to_string(current) + ", not '" + value.str() + "'");
    line.bytecode.formatVersion = version;
    return dosk::success();
  }

  dosk::LogicalResult readDialectVersion(dosk::StringRef value) {
    versionOption = "--dialect-version";
    auto [dialect, version] = value.split('=');
    if (dialect.empty() || version.empty())
      return emitError("'--dialect-version' takes a dialect and its version, as in test=1.2, not '" +
                       value.str() + "'");
    line.dialectVersions.emplace_back(dialect.str(), version.str());
    return dosk::success();
  }

  /// Reads a pass or a pipeline. The help lists all passes and their options, so errors refer to it.
  dosk::LogicalResult readPasses(dosk::StringRef argument) {
    auto complain = [&](dosk::StringRef message) { return emitError(message.str() + "; see --help"); };
    auto [name, value] = argument.split('=');
    if (name == "--pipeline")
      return name != argument ? line.passes.addPipeline(value, complain)
                              : complain("'--pipeline' needs a value");
    std::unique_ptr<Pass> pass = name.consume_front("--") ? createRegisteredPass(name) : nullptr;
    if (!pass)
      return complain("there is no option or pass '" + argument.str() + "'");
    if (failed(pass->initializeOptions(value, complain)))
      return dosk::failure();
    line.passes.addPass(std::move(pass));
    return dosk::success();
  }

  dosk::ArrayRef<std::string> arguments;
  Pass::ErrorHandler emitError;
  size_t next = 0;
  bool hasInput = false;
  bool hasOutput = false;
  /// The last option on the command line that only makes sense for bytecode.
  std::string versionOption;
  CommandLine line;
};

}  // namespace

dosk::FailureOr<CommandLine> CommandLine::parse(dosk::ArrayRef<std::string> arguments,
                                                Pass::ErrorHandler emitError) {
  return Reader(arguments, emitError).read();
}

dosk::LogicalResult CommandLine::findDialectVersions(PYXOContext *context, Pass::ErrorHandler emitError) {
  for (const auto &[name, text] : dialectVersions) {
    Dialect *dialect = context->getOrLoadDialect(name);
    if (!dialect)
      return emitError("there is no dialect '" + name + "' to write in version " + text);
    auto *interface = dialect->getInterface<BytecodeDialectInterface>();
    std::shared_ptr<DialectVersion> version = interface ? interface->parseVersion(text) : nullptr;
    if (!version)
      return emitError("dialect '" + name + "' can't be written in version '" + text + "'");
    bytecode.dialectVersions[name] = std::move(version);
  }
  return dosk::success();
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
