// Runs the host on damaged copies of all cases, and checks that it doesn't crash, hang or use too much
// memory. Each copy has a number; the same number always gives the same copy.

#include <cstdio>
#include <cstdlib>

#include "host/Session.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/pass/Pass.h"
#include "pyxo/text/Keyword.h"
#include "pyxo/text/Printer.h"
#include "tests/mutation/Alteration.h"
#include "tests/mutation/MemoryWatch.h"
#include "tests/mutation/Mutator.h"
#include "tests/mutation/ProgramMixer.h"
#include "tests/random-support/Supervisor.h"
#include "tests/runner/CaseRun.h"
#include "tests/runner/Comparison.h"

using namespace pyxo;
using namespace pyxo::tests;

namespace {

constexpr const char *usage =
    R"help(usage: mutations [--inputs=COUNT] [--seconds=COUNT] [--first=NUMBER] [--show=NUMBER] [--try=NUMBER]
                 [--read-back=1] [--passes=1]

  --inputs=COUNT   how many inputs to try at most (no limit)
  --seconds=COUNT  how long to go on at most (10)
  --first=NUMBER   the number of the first input (0)
  --show=NUMBER    writes one input
  --try=NUMBER     tries one input in this process
  --read-back=1    also reads back what is printed, of these programs and of others that were changed in memory
  --passes=1       makes sound programs instead, which passes must leave sound
)help";

/// A text for the host, with the options to run on it.
struct Input {
  std::string text;
  std::vector<std::string> options;
  bool readsBack = true;
};

std::vector<Input> readOriginals() {
  std::vector<Input> originals;
  for (const CaseFile &file : readCaseFiles())
    for (const Case &test : file.cases)
      if (!test.input.empty())
        originals.push_back(
            {test.input + "\n", getHostOptions(test, file.options), !isOneWay(test, file.options)});
  return originals;
}

class Campaign {
public:
  Campaign(bool isReadingBack, bool isCheckingPasses)
      : isReadingBack(isReadingBack),
        isCheckingPasses(isCheckingPasses),
        originals(readOriginals()),
        texts(getTexts()),
        mutator(texts) {}

  /// Damages a random case, as text or bytecode, and sometimes adds a pass. With `isCheckingPasses`, mixes a
  /// valid program instead.
  Input makeInput(uint64_t number) const {
    Dice dice(number);
    Input input = dice.choose(originals);
    if (isCheckingPasses) {
      if (input.options.empty() || dice.roll(2) == 0)
        input.options = {"--" + dice.choose(passes).str()};
      std::unique_ptr<PYXOContext> context = makeSilentContext();
      OwnedOperation program = mixProgram(context.get(), chooseTextsFor(input.options.front(), dice), dice);
      input.text = printGeneric(program.get(), /*wantsLocations=*/false);
      return input;
    }
    std::string bytecode;
    if (dice.roll(4) == 0) {
      std::vector<std::string> options = {"--emit=bytecode"};
      if (dice.roll(4) == 0)
        options.push_back("--bytecode-version=5");
      if (dice.roll(4) == 0)
        options.push_back("--dialect-version=test=1.2");
      bytecode = transform({input.text, options});
    }
    input.text = bytecode.empty() ? mutator.damage(input.text, dice) : mutator.damageBytecode(bytecode, dice);
    if (dice.roll(4) == 0)
      input.options.push_back("--" + dice.choose(passes).str());
    return input;
  }

  void tryInput(uint64_t number) const {
    Input input = makeInput(number);
    // Memory for the context, and for the results that a short text may declare, as in `%a:65536`.
    constexpr size_t always = 12 << 20, bytesPerByte = 1000;
    // A pattern that applies endlessly may create attributes until the driver stops it.
    size_t rewrites = runsPass(input) ? 100 << 20 : 0;
    MemoryWatch watch(always + rewrites + bytesPerByte * input.text.size());
    passOnUnverified(input.text);
    transform(input, isReadingBack && input.readsBack);
    if (isReadingBack)
      alter(number);
    if (isCheckingPasses)
      checkThatItStaysValid(input);
  }

private:
  bool runsPass(const Input &input) const {
    return std::any_of(input.options.begin(), input.options.end(), [&](dosk::StringRef option) {
      return std::find(passes.begin(), passes.end(), option.split('=').first.drop_front(2)) != passes.end();
    });
  }

  /// Checks that programs which were changed in memory can be written and read back.
  void alter(uint64_t number) const {
    Dice dice(number);
    std::unique_ptr<PYXOContext> context = makeSilentContext();
    Alteration alteration(dice);
    const Input &original = dice.choose(originals);
    OwnedOperation program = host::read(context.get(), original.text, "input");
    OwnedOperation donor = host::read(context.get(), dice.choose(originals).text, "input");
    if (!original.readsBack || !program || failed(verify(program.get())))
      return;
    if (donor)
      alteration.borrowFrom(donor.get());
    for (size_t count = 1 + dice.roll(3); count != 0; --count) {
      alteration.alter(program.get());
      if (failed(verify(program.get())))
        return;
    }
    checkThatNothingIsLost(program.get());
  }

  /// Whether the operation contains an empty set of bits, or a string that is printed without quotes but
  /// isn't a keyword. Its text may read back differently, or not at all.
  static bool hasUnquotedText(Operation *op) {
    static constexpr dosk::StringRef names[] = {
        "test.op_with_bit_enum_prop", "test.op_with_bit_enum_prop_named",
        "test.op_with_two_default_bit_enum_props", "test.parse_custom_operation_name_api",
        "test.parse_wrapped_keyword"};
    if (std::find(std::begin(names), std::end(names), op->getName().getStringRef()) == std::end(names))
      return false;
    DictionaryAttr properties = cast<DictionaryAttr>(op->getPropertiesAsAttribute());
    return std::any_of(properties.begin(), properties.end(), [](NamedAttribute property) {
      StringAttr word = dyn_cast<StringAttr>(property.getValue());
      return word ? !detail::isKeyword(word.getValue())
                  : cast<IntegerAttr>(property.getValue()).getNumber() == 0;
    });
  }

  /// Whether the program contains operations whose text loses something on purpose.
  static bool losesTextOnPurpose(Operation *program) {
    static constexpr dosk::StringRef names[] = {"test.format_custom_directive_regions",
                                                "test.format_infer_type_all_types_two_operands",
                                                "test.format_optional_result_a_op",
                                                "test.format_optional_result_b_op",
                                                "test.format_optional_result_c_op",
                                                "test.format_types_match_optional",
                                                "test.wrapping_region"};
    bool isFound = false;
    program->walk([&](Operation *op) {
      isFound |= hasUnquotedText(op);
      for (dosk::StringRef name : names)
        isFound |= op->getName().getStringRef() == name;
    });
    return isFound;
  }

  /// Up to half of the texts come from cases of the pass: these contain operations that the pass changes.
  std::vector<std::string> chooseTextsFor(dosk::StringRef option, Dice &dice) const {
    dosk::StringRef pass = option.split('=').first;
    std::vector<std::string> chosen;
    for (const Input &original : originals)
      for (dosk::StringRef other : original.options)
        if (other.split('=').first == pass)
          chosen.push_back(original.text);
    for (size_t count = chosen.size() + 10; count != 0; --count)
      chosen.push_back(dice.choose(texts));
    return chosen;
  }

  static void checkThatItStaysValid(const Input &input) {
    // Skips passes and patterns that may create invalid IR on purpose.
    for (const char *name : {"test.create_block", "test.replace_non_root", "test.rewrite"})
      if (input.text.find(name) != std::string::npos)
        return;
    for (const char *option : {"--test-legalize-unknown-root-patterns", "--test-return-type"})
      if (input.options.front() == option)
        return;
    auto line = host::CommandLine::parse(input.options, [](dosk::StringRef) { return dosk::failure(); });
    std::unique_ptr<PYXOContext> context = makeSilentContext();
    OwnedOperation module =
        succeeded(line) ? host::read(context.get(), input.text, "input") : OwnedOperation();
    if (!module || failed(verify(module.get())))
      return;
    line->passes.enableVerifier(false);
    dosk::OutsCapture standardOutput;
    if (failed(line->passes.run(module.get())))
      return;
    std::string fault;
    ScopedDiagnosticHandler handler(context->getDiagEngine(), [&](Diagnostic &diagnostic) {
      fault += diagnostic.str() + "\n";
      return dosk::success();
    });
    if (succeeded(verify(module.get())))
      return;
    std::fprintf(stderr, "%sin what it becomes:\n%s\n", fault.c_str(),
                 printGeneric(module.get(), /*wantsLocations=*/false).c_str());
    std::abort();
  }

  static void checkThatNothingIsLost(Operation *program) {
    if (losesTextOnPurpose(program))
      return;
    if (std::string loss = findLoss(program); !loss.empty()) {
      std::fprintf(stderr, "%s\n", loss.c_str());
      std::abort();
    }
  }

  std::vector<std::string> getTexts() const {
    std::vector<std::string> all;
    for (const Input &original : originals)
      all.push_back(original.text);
    return all;
  }

  static std::unique_ptr<PYXOContext> makeSilentContext() {
    std::unique_ptr<PYXOContext> context = host::makeContext();
    context->getDiagEngine().registerHandler([](Diagnostic &) { return dosk::success(); });
    return context;
  }

  /// Prints the program without verifying it, as diagnostics and debuggers do, and writes it as bytecode.
  static void passOnUnverified(const std::string &text) {
    std::unique_ptr<PYXOContext> context = makeSilentContext();
    OwnedOperation module = host::read(context.get(), text, "input");
    if (!module)
      return;
    dosk::raw_buffer_ostream output;
    printOperation(module.get(), output);
    std::string printed = printGeneric(module.get());

    dosk::raw_buffer_ostream bytecode;
    if (failed(writeBytecode(module.get(), bytecode)))
      return;
    std::unique_ptr<PYXOContext> otherContext = makeSilentContext();
    OwnedOperation copy = host::read(otherContext.get(), bytecode.str().str(), "input");
    // The bytecode must give the same program. Only an invalid program may be refused instead, for example
    // because a required property is missing.
    if (copy ? printGeneric(copy.get()) == printed : failed(verify(module.get())))
      return;
    std::fprintf(stderr, "%s\nbecomes in bytecode:\n%s\n", printed.c_str(),
                 copy ? printGeneric(copy.get()).c_str() : "nothing");
    std::abort();
  }

  static std::string printGeneric(Operation *op, bool wantsLocations = true) {
    dosk::raw_buffer_ostream output;
    PrintOptions options;
    options.genericForm = true;
    options.locations = wantsLocations;
    printOperation(op, output, options);
    return output.str().str();
  }

  /// The output of the host. Empty after an error.
  static std::string transform(const Input &input, bool looksForLoss = false) {
    auto line = host::CommandLine::parse(input.options, [](dosk::StringRef) { return dosk::failure(); });
    if (failed(line))
      return "";
    std::unique_ptr<PYXOContext> context = makeSilentContext();
    dosk::OutsCapture standardOutput;
    dosk::raw_buffer_ostream output;
    OwnedOperation module = host::transform(context.get(), input.text, *line, output);
    if (!module)
      return "";
    if (looksForLoss)
      checkThatNothingIsLost(module.get());
    return output.str().str();
  }

  bool isReadingBack, isCheckingPasses;
  std::vector<Input> originals;
  std::vector<dosk::StringRef> passes = getRegisteredPassArguments();
  std::vector<std::string> texts;
  Mutator mutator;
};

/// Prints the text, with escapes for bytes that a terminal doesn't show.
void show(const std::string &text) {
  constexpr size_t most = 4000;
  for (char sign : text.substr(0, most))
    if (sign == '\n' || (sign >= ' ' && sign <= '~'))
      std::putchar(sign);
    else
      std::printf("\\%02X", static_cast<unsigned char>(sign));
  if (text.size() > most)
    std::printf("... (%zu bytes)", text.size());
}

/// Returns the first lines of a text. In the report of a sanitizer, they contain all important information.
std::string takeLines(const std::string &text, size_t count) {
  size_t end = 0;
  while (count-- != 0 && end != std::string::npos)
    end = text.find('\n', end + 1);
  return text.substr(0, end);
}

int report(const std::vector<Failure> &failures, const Campaign &campaign) {
  for (const Failure &failure : failures) {
    if (failure.input) {
      const Input input = campaign.makeInput(*failure.input);
      std::printf("Input %llu", static_cast<unsigned long long>(*failure.input));
      for (const std::string &option : input.options)
        std::printf(" %s", option.c_str());
      std::printf(": %s\n", failure.reason.c_str());
      show(input.text);
    } else {
      std::printf("After the last input: %s\n", failure.reason.c_str());
    }
    std::printf("\n%s\n", takeLines(failure.errorOutput, 15).c_str());
  }
  return failures.empty() ? 0 : 1;
}

}  // namespace

int main(int argumentCount, char **arguments) {
  Supervision limits = {.mostSeconds = 10};
  uint64_t shown = UINT64_MAX, single = UINT64_MAX, readsBack = 0, checksPasses = 0;
  readNumbers(argumentCount, arguments,
              {{"--inputs", &limits.inputCount},
               {"--seconds", &limits.mostSeconds},
               {"--first", &limits.firstInput},
               {"--show", &shown},
               {"--try", &single},
               {"--read-back", &readsBack},
               {"--passes", &checksPasses}},
              usage);
  host::registerPasses();
  Campaign campaign(readsBack != 0, checksPasses != 0);
  if (shown != UINT64_MAX) {
    std::string text = campaign.makeInput(shown).text;
    return std::fwrite(text.data(), 1, text.size(), stdout) != text.size();
  }
  if (single != UINT64_MAX) {
    campaign.tryInput(single);
    return 0;
  }

  uint64_t tried;
  std::vector<Failure> failures = superviseInputs(
      limits, [&](uint64_t number) { campaign.tryInput(number); }, tried);
  int status = report(failures, campaign);
  std::printf("%llu damaged inputs, %zu failed\n", static_cast<unsigned long long>(tried), failures.size());
  return status;
}
