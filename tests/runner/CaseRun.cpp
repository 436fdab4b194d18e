/*
 * Runs the host on a test case within this process and writes what happens in the format of the
 * expected sections, so that the two can be compared as text. `runCase` merges the options and
 * lets `runHost` collect diagnostics, standard output and the printed module. After a success it
 * also checks that the module survives being printed, converted to other forms and stored as
 * bytecode, and keeps one fault at most. For `--one-way` cases, the round trip through text has to
 * fail instead.
 */
#include "tests/runner/CaseRun.h"

#include "host/Session.h"
#include "tests/runner/Comparison.h"
#include "tests/runner/Difference.h"

namespace pyxo::tests {

namespace {

/// The name of the input in diagnostics.
constexpr const char *inputName = "input";

/// The result of running the host on a text.
struct HostRun {
  bool hasSucceeded = false;
  std::string printed;
  /// The diagnostics and the standard output, written as sections of a case.
  std::string said;
  /// Describes what is missing in the printed text, as found by `findLoss`. Empty if nothing is.
  std::string loss;
};

}  // namespace

/// Splits the text at blanks, except between quotes.
static std::vector<std::string> splitOptions(const std::string &text) {
  // Quotes are removed and may stand inside a word: `--a="b c" d` gives `--a=b c` and `d`. A quote
  // of the other kind between quotes is an ordinary character, and an unclosed quote reaches to
  // the end of the text.
  std::vector<std::string> words;
  char quote = 0;
  bool isInWord = false;
  for (char sign : text) {
    if (!quote && sign == ' ') {
      isInWord = false;
      continue;
    }
    // Begins the word before looking at quotes, so that "" alone gives an empty word.
    if (!isInWord)
      words.emplace_back();
    isInWord = true;
    if (quote ? sign == quote : sign == '"' || sign == '\'')
      quote = quote ? 0 : sign;
    else
      words.back() += sign;
  }
  return words;
}

// Writes a headline such as "-- error 3:5", then the message. Notes follow as sections of their
// own, by recursion. The file is named only if it isn't the input.
static void appendDiagnostic(const Diagnostic &diagnostic, std::string &text) {
  dosk::raw_string_ostream stream(text);
  stream << "-- " << getSeverityName(diagnostic.getSeverity()) << ' ';
  if (std::optional<FilePosition> position = findFilePosition(diagnostic.getLocation())) {
    if (position->file != inputName)
      stream << position->file << ':';
    stream << position->line << ':' << position->column;
  } else {
    diagnostic.getLocation().print(stream);
  }
  stream << '\n' << diagnostic.str() << '\n';
  for (const std::unique_ptr<Diagnostic> &note : diagnostic.getNotes())
    appendDiagnostic(*note, text);
}

static HostRun runHost(const std::string &input, const std::vector<std::string> &options,
                       bool looksForLoss = false) {
  HostRun run;
  // If the options are refused, the host doesn't run, and the refusal is all that the result says.
  dosk::FailureOr<host::CommandLine> line = host::CommandLine::parse(options, [&](dosk::StringRef message) {
    run.said = "-- refused\n" + message.str() + "\n";
    return dosk::failure();
  });
  if (failed(line))
    return run;

  std::unique_ptr<PYXOContext> context = host::makeContext();
  ScopedDiagnosticHandler handler(context->getDiagEngine(), [&](Diagnostic &diagnostic) {
    appendDiagnostic(diagnostic, run.said);
    return dosk::success();
  });
  dosk::OutsCapture standardOutput;
  line->input = inputName;
  dosk::raw_string_ostream printed(run.printed);
  // Declared after the context, so that the module is destroyed before it.
  OwnedOperation module = host::transform(context.get(), input, *line, printed);
  run.hasSucceeded = module != nullptr;
  if (module && looksForLoss)
    run.loss = findLoss(module.get());
  // Comes after all diagnostics, whatever the order in which the two were written.
  if (!standardOutput.str().empty())
    run.said += "-- standard output\n" + standardOutput.str();
  return run;
}

/// Removes the module that the parser adds, so that the output looks like the input.
static std::string takeOutOfModule(const std::string &printed) {
  std::string text;
  std::string trimmed = trimEnd(printed);
  bool isInside = false;
  for (dosk::StringRef line : dosk::splitAtEach(trimmed, "\n")) {
    // The module's headline in the custom and in the generic form. One with anything else in it,
    // such as attributes, doesn't match, and that module stays in the text.
    if (line == "builtin.module {" || line == "\"builtin.module\"() ({") {
      isInside = true;
      continue;
    }
    // Lines within the module are indented, so a brace in the first column closes the module
    // itself. The generic form has more text behind that brace.
    if (isInside && line.starts_with('}')) {
      isInside = false;
      continue;
    }
    if (isInside)
      line.consume_front("  ");
    text += line.str() + "\n";
  }
  return trimEnd(text);
}

// These options go to the run that reads a result back, so that its text has the same form as the
// text it is compared with.
static bool isAboutPrinting(const std::string &option) {
  return option.starts_with("--emit=") || option == "--locations";
}

/// Runs the host on `input`, writes the result as bytecode and reads it back. Describes how its text then
/// differs from `printed`; empty if it doesn't. Doesn't start from `printed`, since text might not express
/// all results of passes.
static std::string findBytecodeFault(const std::string &input, const std::vector<std::string> &options,
                                     const std::string &printed) {
  // For example, `--x --emit=generic` is split: the first run gets `--emit=bytecode --x`, the
  // second only `--emit=generic`.
  std::vector<std::string> writeOptions = {"--emit=bytecode"}, printOptions;
  for (const std::string &option : options)
    (isAboutPrinting(option) ? printOptions : writeOptions).push_back(option);
  HostRun there = runHost(input, writeOptions);
  HostRun back = runHost(there.printed, printOptions);
  if (there.hasSucceeded && back.hasSucceeded && back.printed == printed)
    return "";
  return "As bytecode it becomes something else:\n" + there.said + back.said +
         describeDifference(trimEnd(printed), trimEnd(back.printed));
}

std::string findRoundTripFault(const std::string &printed, const std::vector<std::string> &options) {
  std::vector<std::string> printOptions;
  // The other options are dropped, since they have already had their effect on `printed`.
  std::copy_if(options.begin(), options.end(), std::back_inserter(printOptions), isAboutPrinting);

  static const std::vector<std::vector<std::string>> forms = {
      {"--locations", "--emit=text"},
      {"--locations", "--emit=generic"},
      {"--emit=bytecode"},
      {"--emit=bytecode", "--bytecode-version=5"},
  };
  // Each round goes from `printed` to one form and back to the original one. The first form that
  // fails ends the search.
  for (const std::vector<std::string> &form : forms) {
    HostRun there = runHost(printed, form);
    if (!there.hasSucceeded)
      return "What was printed does not read back, to be written with " + form.back() + ":\n" + there.said;
    HostRun back = runHost(there.printed, printOptions);
    if (!back.hasSucceeded)
      return "Written with " + form.back() + ", it does not read back:\n" + back.said;
    if (back.printed != printed)
      return "Written with " + form.back() + ", it reads back as something else:\n" +
             describeDifference(trimEnd(printed), trimEnd(back.printed));
  }
  return "";
}

static constexpr const char *oneWay = "--one-way";

bool isOneWay(const Case &test, const std::string &commonOptions) {
  return (commonOptions + test.options).find(oneWay) != std::string::npos;
}

std::vector<std::string> getHostOptions(const Case &test, const std::string &commonOptions) {
  // The blank keeps the last common option apart from the first one of the case. Extra blanks do
  // no harm, as `splitOptions` skips them.
  std::vector<std::string> options = splitOptions(commonOptions + " " + test.options);
  // This option is meant for the tests, so the host doesn't get to see it.
  std::erase(options, oneWay);
  return options;
}

CaseResult runCase(const Case &test, const std::string &commonOptions) {
  std::vector<std::string> options = getHostOptions(test, commonOptions);
  HostRun run = runHost(test.input + "\n", options, /*looksForLoss=*/true);
  CaseResult result;
  result.actual = run.said;
  // Without a module there is nothing to print or read back, so the diagnostics are the whole
  // result.
  if (!run.hasSucceeded) {
    result.actual = trimEnd(result.actual);
    return result;
  }

  // The word may be anywhere in the input, even in a comment; the module around the output is then
  // kept.
  bool showsModule = test.input.find("module") != std::string::npos;
  std::string printed = showsModule ? trimEnd(run.printed) : takeOutOfModule(run.printed);
  // An unchanged text adds no section, which is why an empty `expected` stands for it.
  if (printed != test.input)
    result.actual += "-- prints\n" + printed;
  result.actual = trimEnd(result.actual);

  result.roundTripFault = run.loss.empty() ? findRoundTripFault(run.printed, options) : run.loss;
  // Swaps the outcomes: a fault is what the option promises and is cleared, while its absence
  // becomes the fault.
  if (isOneWay(test, commonOptions))
    result.roundTripFault =
        result.roundTripFault.empty() ? "It is marked --one-way, but what was printed reads back." : "";
  // Applies to `--one-way` cases too, because this check starts from the input and not from the
  // printed text.
  if (result.roundTripFault.empty())
    result.roundTripFault = findBytecodeFault(test.input + "\n", options, run.printed);
  return result;
}

}  // namespace pyxo::tests
