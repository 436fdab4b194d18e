// A host in another project, which only has the installed headers and the three libraries. Defines
// operations, reads a program that uses them, runs passes, and prints the result.

#include "dosk/Stream.h"
#include "pyxo/dialects/AllDialects.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/DialectRegistry.h"
#include "pyxo/pass/PassManager.h"
#include "pyxo/rewrite/TransformPasses.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/Folding.h"

using namespace pyxo;

/// Prints the number of operations that canonicalization would replace.
struct CountPass : PassWrapper<CountPass, OperationPass<>> {
  void runOnOperation() override {
    unsigned count = 0;
    // The parameter type of the callback selects what is counted: `walk` skips operations of other
    // kinds.
    getOperation()->walk([&](test::TestDialectCanonicalizerOp) { ++count; });
    dosk::outs() << count << " left\n";
  }
};

// Accepts exactly one operand, as in `"test.show"(%0)`. With none or two, the error becomes the
// failed result.
static dosk::LogicalResult verifyShow(Operation *op) {
  return op->getNumOperands() == 1 ? dosk::success() : op->emitOpError("shows one value");
}

/// Reads text such as `test.wait 2 hours`.
static dosk::ParseResult parseWait(OpAsmParser &parser, OperationState &state) {
  int count;
  dosk::StringRef unit;
  // These calls yield true on failure, so `||` stops at the first part that doesn't fit. From `2
  // hours`, `count` becomes 2 and `unit` becomes `hours`.
  if (parser.parseInteger(count) || parser.parseKeyword(&unit))
    return dosk::failure();
  state.addAttribute("count", parser.getBuilder().getI32IntegerAttr(count));
  state.addAttribute("unit", parser.getBuilder().getStringAttr(unit));
  return dosk::success();
}
// Prints the generic form, so what was read as `test.wait 2 hours` comes out with its name in
// quotes and its attributes written out.
static void printWait(Operation *op, OpAsmPrinter &printer, dosk::StringRef) {
  printer.printGenericOperation(op);
}

int main() {
  // The registry must be filled before the context is made from it.
  DialectRegistry registry;
  registerAllDialects(registry);
  test::registerTestDialect(registry);
  PYXOContext context(registry);

  auto *dialect = context.getOrLoadDialect<test::TestDialect>();
  auto acceptRegions = [](Operation *) { return dosk::success(); };
  // Both operations must be registered before the program below is parsed. `show` has no parser of
  // its own, so the program writes it in the generic form.
  dialect->registerDynamicOp(DynamicOpDefinition::get("show", dialect, verifyShow, acceptRegions));
  dialect->registerDynamicOp(
      DynamicOpDefinition::get("wait", dialect, acceptRegions, acceptRegions, parseWait, printWait));

  OwnedOperation module = parseSourceText(&context, "program", R"(
    %0 = "test.dialect_canonicalizable"() : () -> i32
    "test.show"(%0) : (i32) -> ()
    test.wait 2 hours
  )");
  if (!module)
    return 1;

  // Must come before `createRegisteredPass`, which finds the pass by its name.
  registerTransformPasses();
  PassManager passes;
  // The same count runs before and after canonicalization, so the two printed numbers show its
  // effect.
  passes.addPass(std::make_unique<CountPass>());
  passes.addPass(createRegisteredPass("canonicalize"));
  passes.addPass(std::make_unique<CountPass>());
  if (failed(passes.run(module.get())))
    return 1;
  printOperation(module.get(), dosk::outs());
}
