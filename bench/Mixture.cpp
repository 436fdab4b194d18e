#include "bench/Programs.h"
#include "host/Session.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Printer.h"
#include "tests/runner/CaseFile.h"

namespace pyxo::bench {

namespace {

/// Valid programs from the test cases that can be repeated in one module.
struct Mixture {
  std::string text;
  size_t operations = 0;
};

Mixture mixCases() {
  std::unique_ptr<PYXOContext> context = host::makeContext();
  context->getDiagEngine().registerHandler([](Diagnostic &) { return dosk::success(); });
  auto read = [&](const std::string &text) { return host::read(context.get(), text, "case"); };

  Mixture mixture;
  size_t operations = 0;
  for (const tests::CaseFile &file : tests::readCaseFiles())
    for (const tests::Case &test : file.cases) {
      OwnedOperation module = read(test.input + "\n");
      // Skips invalid programs, and programs that cause remarks whenever they are verified.
      if (!module || test.input.find("test.verifiers") != std::string::npos || failed(verify(module.get())))
        continue;
      dosk::raw_buffer_ostream output;
      printOperation(module.get(), output);
      std::string text = output.str().str();
      // Skips programs that can't be repeated in one module, such as those that define symbols.
      module = read(text + text);
      if (!module || failed(verify(module.get())))
        continue;
      mixture.text += text;
      module->walk([&](Operation *) { ++operations; });
    }
  mixture.operations = operations / 2;
  return mixture;
}

}  // namespace

std::string makeMixture(size_t operations) {
  static const Mixture mixture = mixCases();
  std::string text;
  for (size_t made = 0; made < operations; made += mixture.operations)
    text += mixture.text;
  return text;
}

}  // namespace pyxo::bench
