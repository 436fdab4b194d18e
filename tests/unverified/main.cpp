// Calls every accessor and interface method on operations that have not been verified and lack parts that
// their class needs. A program does the same if it reads a file and inspects the operations before it
// verifies them.
//
// Each call has a number. With this number as its argument, the program makes only that call, for use in a
// debugger.

#include <cstdio>

#include "host/Session.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/pass/PassManager.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"
#include "tests/random-support/Supervisor.h"
#include "tests/unverified/Calls.h"

using namespace pyxo;
using namespace pyxo::tests;

namespace {

struct Shape {
  const char *description;
  /// Adds operands, results, regions and successors. `block` will contain the operation.
  void (*fill)(OperationState &state, Block *block);
  /// Creates the attribute to which all inherent attributes are set. If this pointer is null, they stay
  /// unset.
  Attribute (*makeAttribute)(Builder &builder) = nullptr;
};

void addNothing(OperationState &, Block *) {}

/// Adds null operands and regions without blocks.
void addEmptyParts(OperationState &state, Block *block) {
  for (unsigned i = 0; i < 4; ++i) {
    state.addOperands(ValueRange{Value()});
    state.addTypes(block->getArgument(0).getType());
    state.addRegion();
    state.addSuccessors(block);
  }
}

/// Adds one of each part, with unusual types and an empty block.
void addOneOfEach(OperationState &state, Block *block) {
  state.addOperands(block->getArgument(0));
  state.addTypes(block->getArgument(0).getType());
  state.addRegion()->emplaceBlock();
  state.addSuccessors(block);
}

void addOperands(OperationState &state, Block *block) {
  state.addOperands({block->getArgument(0), block->getArgument(0)});
}

/// Adds results of a type that every bufferization accepts.
void addResults(OperationState &state, Block *) {
  Type buffer = MemRefType::get({2}, Builder(state.getContext()).getI32Type());
  state.addTypes({buffer, buffer});
}

constexpr Shape shapes[] = {
    {"nothing", addNothing},
    {"empty parts", addEmptyParts},
    {"one of each part", addOneOfEach},
    {"operands alone", addOperands},
    {"results alone", addResults},
    {"too large segments", addEmptyParts,
     [](Builder &builder) -> Attribute {
       return builder.getDenseI32ArrayAttr({INT32_MAX, INT32_MAX});
     }},
    {"negative segments", addEmptyParts,
     [](Builder &builder) -> Attribute {
       return builder.getDenseI32ArrayAttr({INT32_MIN, -1, 3});
     }},
    {"empty arrays", addOneOfEach, [](Builder &builder) -> Attribute { return builder.getArrayAttr({}); }},
    {"arrays of nothing", addOneOfEach,
     [](Builder &builder) -> Attribute {
       return builder.getArrayAttr({Attribute(), Attribute()});
     }},
    {"arrays of anything", addOneOfEach,
     [](Builder &builder) -> Attribute {
       return builder.getArrayAttr({builder.getUnitAttr(), builder.getArrayAttr({})});
     }},
    {"types", addOneOfEach,
     [](Builder &builder) -> Attribute { return TypeAttr::get(builder.getIndexType()); }},
    {"numbers", addOneOfEach, [](Builder &builder) -> Attribute { return builder.getI64IntegerAttr(-1); }},
};

void runPass(const char *name, Operation *root) {
  PassManager passes(root->getName().getStringRef());
  passes.enableVerifier(false);
  passes.addPass(createRegisteredPass(name));
  (void)passes.run(root);
}

const std::vector<Call> otherCalls = {
    {"fold",
     [](Operation *op) {
       std::vector<Attribute> constants(op->getNumOperands());
       dosk::SmallVector<OpFoldResult> results;
       (void)op->fold(constants, results);
     }},
    {"verification", [](Operation *op) { (void)verify(op); }},
    {"text",
     [](Operation *op) {
       dosk::raw_buffer_ostream stream;
       printOperation(op, stream);
     }},
    {"bytecode",
     [](Operation *op) {
       dosk::raw_buffer_ostream stream;
       (void)writeBytecode(op, stream);
     }},
    {"attributes", [](Operation *op) { readAll(op->getAttrs()); }},
    {"clone", [](Operation *op) { op->clone()->destroy(); }},
    {"patterns", [](Operation *op) { runPass("test-greedy-patterns", op->getBlock()->getParentOp()); }},
    {"canonicalization", [](Operation *op) { runPass("canonicalize", op->getBlock()->getParentOp()); }},
};

/// One call: creates an operation with the parts that `shape` adds, and runs `call` on it.
struct Trial {
  OperationName name;
  const Shape *shape;
  const Call *call;

  std::string describe() const {
    return name.getStringRef().str() + " with " + shape->description + ", calling " + call->text;
  }
};

class Trials {
public:
  Trials() : context(host::makeContext()) {
    host::registerPasses();
    for (OperationName name : context->getImpl().operationNames.getRegisteredNames())
      for (const Shape &shape : shapes)
        for (const std::vector<Call> *calls : {&accessorCalls, &interfaceCalls, &otherCalls})
          for (const Call &call : *calls)
            if ((call.operationName.empty() || call.operationName == name.getStringRef()) &&
                (!call.interface || name.getInterface(call.interface)))
              trials.push_back({name, &shape, &call});
  }

  void run(uint64_t number) {
    const Trial &trial = trials[number];
    DiagnosticSilence silence;
    OwnedOperation module = parseSourceText(context.get(), "around",
                                            "\"a.holder\"() ({ ^bb0(%0: index): \"a.neighbour\"() : () -> () "
                                            "\"an.end\"() : () -> () }) : () -> ()");
    Block *block = module->getRegion(0).front().front().getRegion(0).getEntryBlock();
    OperationState state(module->getLoc(), trial.name);
    trial.shape->fill(state, block);
    Operation *op = Operation::create(state);
    block->insert(&block->back(), op);
    if (trial.shape->makeAttribute) {
      Builder builder(op);
      for (StringAttr name : trial.name.getAttributeNames())
        op->setInherentAttr(name, trial.shape->makeAttribute(builder));
    }
    trial.call->run(op);
  }

  size_t size() const { return trials.size(); }
  std::string describe(uint64_t number) const { return trials[number].describe(); }

private:
  std::unique_ptr<PYXOContext> context;
  std::vector<Trial> trials;
};

}  // namespace

int main(int count, char **arguments) {
  Trials trials;
  if (count > 1) {
    trials.run(std::stoul(arguments[1]));
    return 0;
  }
  uint64_t tried = 0;
  Supervision limits = {.inputCount = trials.size()};
  std::vector<Failure> failures = superviseInputs(
      limits, [&](uint64_t number) { trials.run(number); }, tried);
  for (const Failure &failure : failures)
    if (failure.input)
      std::printf("%lu: %s: %s\n%s", *failure.input, trials.describe(*failure.input).c_str(),
                  failure.reason.c_str(), failure.errorOutput.c_str());
    else
      std::printf("at the end: %s\n%s", failure.reason.c_str(), failure.errorOutput.c_str());
  std::printf("%lu calls, %zu failed\n", tried, failures.size());
  return failures.empty() ? 0 : 1;
}
