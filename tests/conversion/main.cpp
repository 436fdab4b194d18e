// Converts random programs by random patterns, and checks that the converted programs compute the same. Each
// run has a number, which determines the program and the patterns.

#include <cstdio>
#include <cstdlib>

#include "dosk/Stream.h"
#include "pyxo/dialects/StructuralConversions.h"
#include "pyxo/dialects/cf/ControlFlowDialect.h"
#include "pyxo/dialects/cf/ControlFlowOps.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/Verifier.h"
#include "tests/conversion/RandomPatterns.h"
#include "tests/conversion/RandomProgram.h"
#include "tests/random-support/Supervisor.h"

using namespace pyxo;
using namespace pyxo::tests;

namespace {

constexpr const char *usage =
    R"help(usage: conversions [--seconds=COUNT] [--first=NUMBER] [--try=NUMBER]

  --seconds=COUNT   how long to run (10)
  --first=NUMBER    the number of the first program (0)
  --try=NUMBER      shows one program, and converts it in this process
)help";

std::string print(Operation *op) {
  dosk::raw_buffer_ostream stream;
  op->print(stream);
  return stream.str().str();
}

[[noreturn]] void fail(const std::string &reason, Operation *op) {
  std::fprintf(stderr, "%s\n%s\n", reason.c_str(), print(op).c_str());
  std::abort();
}

/// A listener that reads everything that it is notified of, so that the sanitizers find objects that no
/// longer exist. Also checks that it is notified of all changes.
class Witness : public RewriterBase::Listener {
public:
  /// `mayHearOfCasts`: whether notifications may be about real casts. None may be about a pending cast.
  Witness(Operation *module, bool mayHearOfCasts) : mayHearOfCasts(mayHearOfCasts) {
    module->walk([&](Operation *op) { original[op] = dosk::SmallVector<Value>(op->getOperands()); });
  }

  void notifyOperationInserted(Operation *op, OpBuilder::InsertPoint) override {
    look(op);
    addAll(inserted, op);
  }
  void notifyBlockInserted(Block *block, Region *, Block *) override {
    seen += block->getNumArguments();
    for (Operation &op : *block)
      addAll(inserted, &op);
  }
  void notifyBlockErased(Block *block) override {
    seen += block->getNumArguments();
    for (Operation &op : *block)
      addAll(erased, &op);
  }
  void notifyOperationModified(Operation *op) override {
    look(op);
    modified.insert(op);
  }
  void notifyOperationReplaced(Operation *op, ValueRange values) override {
    look(op);
    for (Value value : values)
      seen += value.getType().getIntOrFloatBitWidth();
  }
  void notifyOperationErased(Operation *op) override {
    look(op);
    addAll(erased, op);
  }

  /// Fails if the listener was not notified of a difference between the converted program and the original
  /// one.
  void check(Operation *module) {
    std::set<Operation *> left;
    module->walk([&](Operation *op) {
      left.insert(op);
      bool isNew = original.count(op) == 0;
      if (isNew ? !inserted.count(op) && !isa<UnrealizedConversionCastOp>(op)
                : !modified.count(op) && !(op->getOperands() == ValueRange(original[op])))
        fail("the listener was not notified of a change of " + print(op), module);
    });
    for (auto &[op, operands] : original)
      if (!left.count(op) && !erased.count(op))
        fail("the listener was not notified that an operation was erased", module);
  }

private:
  void look(Operation *op) {
    // Listeners are not notified of pending casts.
    if (!mayHearOfCasts && isa<UnrealizedConversionCastOp>(op))
      fail("the listener was notified of a pending cast:", op);
    for (Value operand : op->getOperands())
      seen += operand.getType().getIntOrFloatBitWidth();
  }

  static void addAll(std::set<Operation *> &operations, Operation *op) {
    op->walk([&](Operation *nested) { operations.insert(nested); });
  }

  /// The operations that existed before the conversion, with their operands.
  std::map<Operation *, dosk::SmallVector<Value>> original;
  std::set<Operation *> inserted, modified, erased;
  bool mayHearOfCasts;
  size_t seen = 0;
};

/// Converts a program by random patterns. Returns false if the conversion was undone or was only an analysis.
bool convert(Operation *module, DataFlow &flow, Dice &dice, bool isSecond, std::string &errors,
             bool isVerbose) {
  std::string before = print(module);
  errors.clear();
  uint64_t seed = dice.roll(1u << 30);
  bool leavesCasts = dice.roll(3) == 0;
  bool looksAtValues = dice.roll(2);
  RandomConverter first(seed, flow, leavesCasts, looksAtValues),
      second(seed + 1, flow, leavesCasts, looksAtValues);
  RewritePatternSet patterns(module->getContext());
  addRandomPatterns(patterns, {&first, &second}, flow, dice, isSecond);
  ConversionTarget target(module->getContext());
  if (dice.roll(4))
    cf::populateCFStructuralTypeConversionsAndLegality(first, patterns, target);
  auto isDone = [](Operation *op) { return op->hasAttr("done"); };
  for (const char *name : {"x.old", "x.copy", "x.br", "x.hold", "r.scope", "r.call", "r.fold", "r.constant"})
    if (dice.roll(3))
      target.addDynamicallyLegalOp(isSecond ? getNextName(name) : name, isDone);
  target.setOpAction("x.illegal", ConversionTarget::LegalizationAction::Illegal);
  Witness witness(module, /*mayHearOfCasts=*/isSecond || leavesCasts);
  ConversionConfig config;
  config.listener = &witness;
  config.allowPatternRollback = dice.roll(8) != 0;
  config.buildMaterializations = dice.roll(8) != 0;
  config.foldingMode = static_cast<DialectConversionFoldingMode>(dice.roll(3));

  // The conversion may start at any operation with regions. Its patterns can also change the operations
  // around it.
  std::vector<Operation *> starts = {module, module};
  module->walk([&](Operation *op) {
    if (op->getNumRegions() != 0)
      starts.push_back(op);
  });
  Operation *start = dice.choose(starts);
  size_t mode = dice.roll(8);
  auto apply = mode == 0 ? applyAnalysisConversion : mode == 1 ? applyFullConversion : applyPartialConversion;
  bool succeeds = succeeded(apply(start, target, std::move(patterns), config));
  if (isVerbose)
    std::printf("%s\n%s%s\n", succeeds ? "succeeds" : "fails", errors.c_str(), print(module).c_str());

  if (flow.isOrderly && errors.find("before its definition") != errors.npos)
    fail(errors + "the program before the conversion:\n" + before, module);
  // If a partial conversion can't convert some operations, it fails, but keeps all other changes. Every other
  // failure must leave the program unchanged.
  bool isUndone = mode == 0 || (!succeeds && mode == 1);
  for (const char *reason :
       {"conversion still needs", "before its definition", "after the conversion", "op needs"})
    isUndone |= !succeeds && errors.find(reason) != errors.npos;
  if (isUndone) {
    if (print(module) != before)
      fail("a failed conversion changed the program; before:\n" + before, module);
    return false;
  }
  witness.check(module);
  std::string complaints = std::exchange(errors, "");
  if (failed(verify(module)))
    fail(errors, module);
  bool isIllegal = false;
  start->walk([&](Operation *op) {
    // With `looksAtValues`, the type of a block argument depends on the argument itself. So a new argument
    // may need another type again, and then the branches to its block are illegal.
    if (!looksAtValues || !isa<cf::BranchOp>(op))
      isIllegal |= target.getLegality(op) == ConversionTarget::Legality::Illegal;
  });
  if (succeeds ? isIllegal : !isIllegal && !looksAtValues)
    fail(isIllegal ? "the conversion succeeded, but an illegal operation is left"
                   : "the conversion failed, but no illegal operation is left: " + complaints,
         module);
  std::string difference = flow.findDifference(module);
  if (!difference.empty())
    fail(difference + "; the program before the conversion:\n" + before, module);
  return true;
}

void convertProgram(uint64_t number, bool isVerbose) {
  Dice dice(number);
  PYXOContext context;
  context.allowUnregisteredDialects();
  ScopeDialect *dialect = context.getOrLoadDialect<ScopeDialect>();
  context.getOrLoadDialect<cf::ControlFlowDialect>();
  std::string errors;
  context.getDiagEngine().registerHandler([&](Diagnostic &diagnostic) {
    errors += diagnostic.str() + "\n";
    return dosk::success();
  });

  bool isOrderly = dice.roll(4) != 0;
  OwnedOperation module = makeRandomProgram(&context, dice, isOrderly);
  if (isVerbose)
    std::printf("%s\n", print(module.get()).c_str());
  if (failed(verify(module.get())))
    fail("the random program is not valid: " + errors, module.get());
  DataFlow flow(module.get());
  flow.isOrderly = isOrderly;
  dialect->flow = &flow;
  if (!convert(module.get(), flow, dice, /*isSecond=*/false, errors, isVerbose))
    return;
  module->walk([](Operation *op) {
    op->removeAttr("done");
    // The next conversion must remove its own unused casts, but not these. "keep" excludes them from that
    // check.
    if (isa<UnrealizedConversionCastOp>(op))
      op->setAttr("keep", UnitAttr::get(op->getContext()));
  });
  convert(module.get(), flow, dice, /*isSecond=*/true, errors, isVerbose);
}

}  // namespace

int main(int argumentCount, char **arguments) {
  Supervision limits = {.mostSeconds = 10};
  uint64_t single = UINT64_MAX;
  readNumbers(argumentCount, arguments,
              {{"--first", &limits.firstInput}, {"--seconds", &limits.mostSeconds}, {"--try", &single}},
              usage);
  if (single != UINT64_MAX) {
    convertProgram(single, /*isVerbose=*/true);
    return 0;
  }

  uint64_t tried;
  std::vector<Failure> failures = superviseInputs(
      limits, [](uint64_t number) { convertProgram(number, /*isVerbose=*/false); }, tried);
  for (const Failure &failure : failures)
    std::printf("Program %lld: %s\n%s\n", failure.input ? static_cast<long long>(*failure.input) : -1,
                failure.reason.c_str(), failure.errorOutput.c_str());
  std::printf("%llu programs, %zu failed\n", static_cast<unsigned long long>(tried), failures.size());
  return failures.empty() ? 0 : 1;
}
