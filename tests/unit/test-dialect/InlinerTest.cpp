/*
 * Inlines calls in programs that are written as text, and checks what is left of them. The tests
 * parse into the fixture's `module`, run `inlineCalls` on it, and then walk or verify the result.
 * The first tests check limits: growth, nesting depth, running time, and calls that must stay. A
 * small dialect then adds a call that is a terminator and a hook that runs on inlined blocks. The
 * last test generates random modules, interprets their functions before and after inlining, and
 * compares the recorded events.
 */
#include "pyxo/rewrite/Inliner.h"

#include <gtest/gtest.h>

#include <random>

#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/interfaces/CallOpInterface.h"
#include "pyxo/interfaces/CallableOpInterface.h"
#include "pyxo/interfaces/DialectInlinerInterface.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Parser.h"
#include "test-dialect/TestDialect.h"
#include "tests/unit/pyxo/TimeLimit.h"

using namespace pyxo;

namespace {

class InlinerTest : public testing::Test {
protected:
  InlinerTest() {
    context.allowUnregisteredDialects();
    context.getOrLoadDialect("test");
  }

  /// Creates functions and inlines their calls. `makeBody` returns the body of each function, and receives a
  /// call of the previous function.
  template <class MakeBody>
  void inlineFunctions(int count, const MakeBody &makeBody) {
    // `@f0` calls nothing and each later function calls only the one before it, so the calls never
    // form a circle. A count of 60 creates `@f0` to `@f60`.
    std::string text = "func.func @f0() { \"test.x\"() : () -> () \"test.return\"() : () -> () }\n";
    for (int i = 1; i <= count; ++i) {
      std::string call =
          "\"test.conversion_call_op\"() <{callee = @f" + std::to_string(i - 1) + "}> : () -> ()\n";
      text +=
          "func.func @f" + std::to_string(i) + "() {\n" + makeBody(call) + "\"test.return\"() : () -> () }\n";
    }
    module = parseSourceText(&context, "input", text);
    ASSERT_TRUE(module);
    inlineCalls(module.get());
    EXPECT_TRUE(succeeded(verify(module.get())));
  }

  static DialectRegistry makeRegistry() {
    DialectRegistry registry;
    test::registerTestDialect(registry);
    return registry;
  }

  // The registry must already be there when the constructor's body loads "test" by its name.
  // `module` is declared after the context, and is therefore destroyed before it.
  PYXOContext context{makeRegistry()};
  OwnedOperation module;
};

/// Each function calls the previous one twice. If all calls were inlined, the last function would have 2^60
/// operations.
TEST_F(InlinerTest, StopsBeforeFunctionsGrowWithoutBounds) {
  inlineFunctions(60, [](const std::string &call) { return call + call; });
  size_t size = 0;
  module->walk([&](Operation *) { ++size; });
  // Without inlining, the module has only about 240 operations: four for each of the 60 callers
  // and a few more. The lower limit shows that the inliner did work before it stopped.
  EXPECT_GT(size, 10'000u);
  EXPECT_LT(size, 200'000u);
}

/// The inliner copies a limited number of operations. Calls with "noinline" don't count, however large their
/// functions are.
TEST_F(InlinerTest, ForbiddenCallsLeaveRoomForOthers) {
  // If the calls with "noinline" counted, they would use up a million operations: 1,000 calls of a
  // function with 1,000 operations. The call of `@small` comes after them, so it would find no
  // room.
  std::string text = "func.func @large() {\n", calls;
  for (int i = 0; i < 1'000; ++i) {
    text += "\"test.x\"() : () -> ()\n";
    calls += "\"test.conversion_call_op\"() <{callee = @large}> {noinline} : () -> ()\n";
  }
  text += "\"test.return\"() : () -> () }\n func.func @small() { \"test.return\"() : () -> () }\n";
  module = parseSourceText(&context, "input",
                           text + "func.func @f() {\n" + calls + "func.call @small() : () -> ()\n" +
                               "\"test.return\"() : () -> () }");
  ASSERT_TRUE(module);
  inlineCalls(module.get());
  // The forbidden calls are of another class and may stay. Only the call of `@small` is a
  // `func::CallOp`.
  module->walk([](Operation *op) { EXPECT_FALSE(isa<func::CallOp>(op)); });
}

/// Each function calls the previous one inside of ten nested regions.
TEST_F(InlinerTest, StopsBeforeRegionsNestTooDeeply) {
  // Before inlining, a call has 12 operations around it: ten "test.x", the function and the
  // module. Inlining everything would give about 10,000 levels.
  inlineFunctions(1000, [](std::string body) {
    for (int i = 0; i < 10; ++i)
      body = "\"test.x\"() ({\n" + body + "}) : () -> ()\n";
    return body;
  });
  size_t deepest = 0;
  module->walk([&](Operation *op) {
    size_t levels = 0;
    for (; op->getParentOp(); op = op->getParentOp())
      ++levels;
    // `levels` is the number of operations around the visited one, so the module itself has zero.
    deepest = std::max(deepest, levels);
  });
  EXPECT_GT(deepest, 200u);
  EXPECT_TRUE(succeeded(verify(module.get())));
}

/// Each call uses the result of the previous call, which another operation uses, too.
TEST_F(InlinerTest, TakesLinearTime) {
  // `@same` returns its argument, so in the end all the "test.x" operations use `%0`. If the work
  // for each call grew with the number of these uses, 50,000 calls could take more than a billion
  // steps.
  constexpr int count = 50'000;
  std::string text =
      "func.func @same(%a: i32) -> i32 { \"test.return\"(%a) : (i32) -> () }\n"
      "func.func @f(%0: i32) {\n";
  for (int i = 1; i <= count; ++i) {
    std::string value = "%" + std::to_string(i);
    text += value + " = func.call @same(%" + std::to_string(i - 1) + ") : (i32) -> i32 \"test.x\"(" + value +
            ") : (i32) -> ()\n";
  }
  module = parseSourceText(&context, "input", text + "\"test.return\"() : () -> () }");
  ASSERT_TRUE(module);
  // Created after parsing, so that writing and reading the long text come before it.
  TimeLimit limit;
  inlineCalls(module.get());
  module->walk([](Operation *op) { EXPECT_FALSE(isa<func::CallOp>(op)); });
}

// Implements what the call interfaces ask of an operation, for calls whose operands are all
// arguments. There are no argument or result attributes: the getters return null, and the setters
// drop what they receive.
template <class Concrete, template <class> class... Traits>
struct OwnCall : Op<Concrete, Traits..., ArgAndResultAttrsOpInterface::Trait, CallOpInterface::Trait> {
  using Op<Concrete, Traits..., ArgAndResultAttrsOpInterface::Trait, CallOpInterface::Trait>::Op;
  OperandRange getArgOperands() const { return this->getOperation()->getOperands(); }
  MutableOperandRange getArgOperandsMutable() const { return MutableOperandRange(this->getOperation()); }
  ArrayAttr getArgAttrsAttr() const { return ArrayAttr(); }
  ArrayAttr getResAttrsAttr() const { return ArrayAttr(); }
  void setArgAttrsAttr(ArrayAttr) const {}
  void setResAttrsAttr(ArrayAttr) const {}
  Attribute removeArgAttrsAttr() const { return Attribute(); }
  Attribute removeResAttrsAttr() const { return Attribute(); }
};
struct CallOp : OwnCall<CallOp> {
  using OwnCall::OwnCall;
  static dosk::StringRef getOperationName() { return "own.call"; }
};
/// A call that is a terminator. After the call, control continues in another block.
struct InvokeOp : OwnCall<InvokeOp, OpTrait::IsTerminator> {
  using OwnCall::OwnCall;
  static dosk::StringRef getOperationName() { return "own.invoke"; }
};
/// Marks each inlined operation from which it finds the called function.
struct OwnInliner : UnrestrictedInlinerInterface {
  using UnrestrictedInlinerInterface::UnrestrictedInlinerInterface;
  // Runs while the call still exists, because it reads the callee's name from it. The blocks must
  // already be in their new region: the lookup starts at an inlined operation and goes up through
  // its parents to a symbol table. In detached blocks it would find nothing, and the mark would be
  // missing.
  void processInlinedCallBlocks(Operation *call, dosk::ArrayRef<Block *> inlinedBlocks) const final {
    EXPECT_EQ(inlinedBlocks.front()->getParent()->getRegionNumber(), 0u);
    auto callee = call->getAttrOfType<SymbolRefAttr>("callee");
    for (Block *block : inlinedBlocks)
      for (Operation &op : *block)
        if (SymbolTable::lookupNearestSymbolFrom(&op, callee))
          op.setAttr("marked", UnitAttr::get(op.getContext()));
  }
};
struct OwnDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "own"; }
  explicit OwnDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<OwnDialect>()) {
    addOperations<CallOp, InvokeOp>();
    addInterfaces<OwnInliner>();
  }
};

// The call also branches to `^next`. With the callee's body in its place, the first block would
// lose that branch, and the verifier refuses a block that doesn't end with a terminator.
TEST_F(InlinerTest, CallsThatAreTerminatorsAreNotInlined) {
  context.getOrLoadDialect<OwnDialect>();
  module = parseSourceText(&context, "input", R"(
    func.func @callee() { "test.return"() : () -> () }
    func.func @caller() {
      "own.invoke"()[^next] {callee = @callee} : () -> ()
    ^next:
      "test.return"() : () -> ()
    })");
  ASSERT_TRUE(module);
  inlineCalls(module.get());
  EXPECT_TRUE(succeeded(verify(module.get())));
}

TEST_F(InlinerTest, DialectsCanLookUpSymbolsFromInlinedOperations) {
  context.getOrLoadDialect<OwnDialect>();
  module = parseSourceText(&context, "input", R"(
    func.func @callee() { "test.x"() : () -> () "test.return"() : () -> () }
    "test.one_region_op"() ({
      "own.call"() {callee = @callee} : () -> ()
      "test.finish"() : () -> ()
    }) : () -> ())");
  ASSERT_TRUE(module);
  inlineCalls(module.get());
  // Goes from the module's last operation, "test.one_region_op", to the first operation in its
  // region. That is the copied "test.x" if the call was inlined; otherwise it would be the call,
  // which has no mark.
  Operation &inlined = module->getRegion(0).front().back().getRegion(0).front().front();
  EXPECT_TRUE(inlined.hasAttr("marked"));
}

/// Interprets functions. Records which operations run, in which order and with which operands.
class Interpreter {
public:
  /// Calls a function with a different number for each argument, and returns the recorded events.
  static std::vector<size_t> run(Operation *function) {
    Interpreter interpreter;
    std::vector<size_t> arguments(cast<CallableOpInterface>(function).getArgumentTypes().size());
    // The arguments are 1, 2 and so on. As they differ, mixing them up changes the events.
    for (size_t i = 0; i < arguments.size(); ++i)
      arguments[i] = i + 1;
    std::vector<size_t> results = interpreter.call(function, arguments);
    // Adds the results to the events, so that a function that only returns a wrong value is
    // noticed, too.
    interpreter.events.insert(interpreter.events.end(), results.begin(), results.end());
    return interpreter.events;
  }

private:
  std::vector<size_t> call(Operation *function, const std::vector<size_t> &arguments) {
    // A wrongly inlined program may call functions without end.
    if (++callCount > 100'000)
      return {0};
    // Each call starts without values and gives the caller's values back at the end. An operation
    // that wrongly uses a value of another function therefore fails in `values.at`. A moved map
    // may still have contents, hence the `clear`.
    std::unordered_map<Value, size_t> outer = std::move(values);
    values.clear();
    std::vector<size_t> results = enter(*cast<CallableOpInterface>(function).getCallableRegion(), arguments);
    values = std::move(outer);
    return results;
  }

  // Runs blocks until one has no successor. `arguments` changes its role on the way: it enters a
  // block as the values of the block's arguments, and after the last operation it has the operands
  // of the terminator. These go to the next block or back to the caller.
  std::vector<size_t> enter(Region &region, std::vector<size_t> arguments) {
    for (Block *block = region.getEntryBlock();;) {
      for (BlockArgument argument : block->getArguments())
        values[argument] = arguments[argument.getArgNumber()];
      for (Operation &op : *block)
        arguments = step(op);
      if (block->empty() || block->back().getNumSuccessors() == 0)
        return arguments;
      // Only the first successor is followed. That is enough because the generated branches have
      // just one.
      block = block->back().getSuccessor(0);
    }
  }

  /// Runs an operation and returns its operands. For a terminator, these are the arguments of the next block
  /// or the results of the function.
  std::vector<size_t> step(Operation &op) {
    std::vector<size_t> operands;
    for (Value operand : op.getOperands())
      operands.push_back(values.at(operand));
    // An operation must be unregistered to count as an event, as "test.event" does. A registered
    // one that has results needs at least one operand.
    if (op.isRegistered() && !isa<CallOpInterface>(&op)) {
      // Casts and terminators only pass on their operands.
      for (OpResult result : op.getResults())
        values[result] = operands[0];
      return operands;
    }
    std::vector<size_t> results;
    if (auto callOp = dyn_cast<CallOpInterface>(&op)) {
      operands.resize(callOp.getArgOperands().size());
      results = call(callOp.resolveCallable(), operands);
    } else {
      auto event = static_cast<size_t>(op.getAttrOfType<IntegerAttr>("number").getInt());
      // The order of the operands matters. With number 5 and operands 1 and 2, the event is (5 *
      // 31 + 1) * 31 + 2 = 4838; with the operands swapped, it is 4868.
      for (size_t operand : operands)
        event = event * 31 + operand;
      // Recorded before the regions run, so an outer event comes before its inner ones. The event
      // is also the result, which carries a difference on to later events that use it.
      events.push_back(event);
      results = {event};
      // The regions have no arguments. They see the values around them because `values` is not
      // replaced here, unlike in `call`.
      for (Region &region : op.getRegions())
        enter(region, {});
    }
    for (OpResult result : op.getResults())
      values[result] = results[result.getResultNumber()];
    return operands;
  }

  std::unordered_map<Value, size_t> values;
  std::vector<size_t> events;
  size_t callCount = 0;
};

/// Generates functions that call earlier functions, in a module and in a nested module. Often both modules
/// have a function of the same name.
class RandomCalls {
public:
  explicit RandomCalls(unsigned seed) : random(seed) {}

  std::string write() {
    std::string text;
    // At this point `callees` has one name for each function written so far, so its size is the
    // next free number.
    for (size_t count = 1 + roll(3); count != 0; --count)
      text += writeFunction(callees.size());
    const std::vector<std::string> outer = callees;
    text += "\"builtin.module\"() ({\n";
    size_t innerCount = 1 + roll(3);
    // Inside the nested module, `@f0` would mean the inner function, even one that is written
    // later, and calls could then run in a circle. So the names that the inner functions will take
    // are removed first. With three outer and two inner functions, only `@f2` stays.
    callees.erase(callees.begin(),
                  callees.begin() + static_cast<ptrdiff_t>(std::min(innerCount, outer.size())));
    for (size_t i = 0; i < innerCount; ++i)
      text += writeFunction(i);
    text += "}) {sym_name = \"inner\"} : () -> ()\n";
    // After the nested module, the short names mean the outer functions again, and the inner ones
    // need their full path.
    callees = outer;
    for (size_t i = 0; i < innerCount; ++i)
      callees.push_back("@inner::@f" + std::to_string(i));
    // Continues the outer numbers. `callees` now has the inner functions as well, so its size
    // would be wrong here.
    for (size_t i = 0; i < 2; ++i)
      text += writeFunction(outer.size() + i);
    return text;
  }

private:
  size_t roll(size_t end) { return random() % end; }
  // Any number below `valueCount` can be chosen, so all of these values must be visible at the
  // current place.
  std::string chooseValue() { return "%" + std::to_string(roll(valueCount)); }
  std::string makeValue() { return "%" + std::to_string(valueCount++); }

  std::string writeFunction(size_t number) {
    valueCount = 2;
    std::string name = "@f" + std::to_string(number);
    std::string text =
        "func.func " + name + "(%0: i32, %1: i32) -> i32 {\n" + writeOperations(1 + roll(3), 2);
    if (roll(3) == 0) {
      text += "\"cf.br\"(" + chooseValue() + ")[^next] : (i32) -> ()\n";
      text += "^next(" + makeValue() + ": i32):\n";
      text += writeOperations(roll(3), 2);
    }
    // Added only after the body is written, so that a function can't call itself.
    callees.push_back(name);
    return text + "\"test.return\"(" + chooseValue() + ") : (i32) -> ()\n}\n";
  }

  std::string writeOperations(size_t count, size_t levels) {
    std::string text;
    for (; count != 0; --count) {
      std::string operands = "(" + chooseValue() + ", " + chooseValue() + ")", operation;
      if (!callees.empty() && roll(2) == 0) {
        operation = "\"test.conversion_call_op\"" + operands +
                    " <{callee = " + callees[roll(callees.size())] + (roll(3) == 0 ? "}> {noinline}" : "}>");
      } else {
        operation = "\"test.event\"" + operands;
        if (levels != 0 && roll(3) == 0) {
          // Values from inside the region are not visible after it. If four values exist and the
          // region creates `%4` and `%5`, the count goes back to four and the event's own result
          // becomes `%4`.
          size_t outerCount = valueCount;
          operation += "({\n" + writeOperations(1 + roll(2), levels - 1) + "})";
          valueCount = outerCount;
        }
        operation += " {number = " + std::to_string(roll(1'000'000)) + "}";
      }
      text += makeValue() + " = " + operation + " : (i32, i32) -> i32\n";
    }
    return text;
  }

  std::mt19937 random;
  /// The functions that can be called at the current place in the text.
  std::vector<std::string> callees;
  size_t valueCount = 0;
};

TEST_F(InlinerTest, InliningKeepsTheBehaviourOfFunctions) {
  size_t inlinedCount = 0;
  for (unsigned seed = 0; seed < 300; ++seed) {
    std::string text = RandomCalls(seed).write();
    SCOPED_TRACE(text);
    module = parseSourceText(&context, "input", text);
    ASSERT_TRUE(module && succeeded(verify(module.get())));
    // The lists are compared by position, so inlining must neither remove nor reorder functions.
    auto runAll = [&] {
      std::vector<std::vector<size_t>> events;
      module->walk([&](func::FuncOp function) { events.push_back(Interpreter::run(function)); });
      return events;
    };
    auto countCalls = [&] {
      size_t count = 0;
      module->walk([&](CallOpInterface) { ++count; });
      return count;
    };
    std::vector<std::vector<size_t>> before = runAll();
    size_t callCount = countCalls();
    inlineCalls(module.get());
    ASSERT_TRUE(succeeded(verify(module.get())));
    ASSERT_EQ(runAll(), before);
    // Counts programs in which the number of calls changed. A call replaced by a body with exactly
    // one call is not noticed, so more programs may have been inlined.
    inlinedCount += countCalls() != callCount;
  }
  // Without this, the test would also pass if the inliner did nothing.
  EXPECT_GT(inlinedCount, 100u);
}

}  // namespace
