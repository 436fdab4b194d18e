/*
 * Tells the folder where constants may be placed and the inliner what it may inline and how to
 * join the inlined code to its surroundings. For a call, the inliner asks whether inlining is
 * legal, lets arguments and results be wrapped or cast, and has the terminator replaced. The two
 * `handleTerminator` overloads serve different cases: one branches to a following block, the other
 * replaces the call's results directly. `addTransformInterfaces` adds both interfaces to the
 * dialect.
 */
#include "pyxo/dialects/cf/ControlFlowOps.h"
#include "pyxo/interfaces/DialectFoldInterface.h"
#include "pyxo/interfaces/DialectInlinerInterface.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/TestDialectInterfaces.h"
#include "test-dialect/ops/Calls.h"
#include "test-dialect/ops/ControlFlow.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/ops/Regions.h"

using namespace pyxo;

namespace test {

namespace {

struct TestDialectFoldInterface : DialectFoldInterface {
  using DialectFoldInterface::DialectFoldInterface;

  // Constants that folding creates inside a `OneRegionOp` stay in its region instead of moving to
  // one further out.
  bool shouldMaterializeInto(Region *region) const final { return isa<OneRegionOp>(region->getParentOp()); }
};

bool isSignlessIntegerOf16Or32Bits(Type type) {
  return type.isSignlessInteger(16) || type.isSignlessInteger(32);
}

struct TestInlinerInterface : DialectInlinerInterface {
  using DialectInlinerInterface::DialectInlinerInterface;

  // Only the presence of the attribute counts, not its value: `noinline = false` prevents inlining
  // as well.
  bool isLegalToInline(Operation *call, Operation *, bool) const final { return !call->getAttr("noinline"); }
  bool isLegalToInline(Region *, Region *, bool, IRMapping &) const final { return true; }
  bool isLegalToInline(Operation *, Region *, bool, IRMapping &) const final { return true; }
  // The inliner does not look into the regions of a `FunctionalRegionOp` when it judges legality.
  bool shouldAnalyzeRecursively(Operation *op) const final { return !isa<FunctionalRegionOp>(op); }

  void handleTerminator(Operation *terminator, Block *destination) const final {
    auto returnOp = dyn_cast<TestReturnOp>(terminator);
    if (!returnOp)
      return;
    // The builder inserts before the terminator, so the branch takes its place and passes the
    // returned values on as block arguments. The terminator is erased last because its operands
    // and location are still needed.
    OpBuilder builder(terminator);
    cf::BranchOp::create(builder, terminator->getLoc(), returnOp.getOperands(), destination);
    terminator->erase();
  }

  void handleTerminator(Operation *terminator, ValueRange valuesToReplace) const final {
    // Returned values and results are matched by position, so differing counts are left alone.
    // With two of each, result 0 becomes operand 0 and result 1 operand 1. The terminator is not
    // erased here.
    if (!isa<TestReturnOp>(terminator) || terminator->getNumOperands() != valuesToReplace.size())
      return;
    for (unsigned i = 0; i < valuesToReplace.size(); ++i)
      valuesToReplace[i].replaceAllUsesWith(terminator->getOperand(i));
  }

  Operation *materializeCallConversion(OpBuilder &builder, Value input, Type resultType,
                                       Location location) const final {
    // Both types must be i16 or i32. A cast from i32 to i16 is created, but for i64 to i32 the
    // null result says that no conversion is possible.
    if (!isSignlessIntegerOf16Or32Bits(resultType) || !isSignlessIntegerOf16Or32Bits(input.getType()))
      return nullptr;
    return TestCastOp::create(builder, location, resultType, input);
  }

  // Wraps an argument before it enters the inlined body, if its attributes contain
  // `test.handle_argument`; otherwise the value is passed on unchanged.
  Value handleArgument(OpBuilder &builder, Operation *call, Operation *, Value argument,
                       DictionaryAttr attributes) const final {
    return wrapIfAsked(builder, call, argument, attributes, "test.handle_argument");
  }
  Value handleResult(OpBuilder &builder, Operation *call, Operation *, Value result,
                     DictionaryAttr attributes) const final {
    return wrapIfAsked(builder, call, result, attributes, "test.handle_result");
  }

  void processInlinedCallBlocks(Operation *call, dosk::ArrayRef<Block *> inlinedBlocks) const final {
    if (!isa<ConversionCallOp>(call))
      return;
    Attribute mark = UnitAttr::get(call->getContext());
    // `walk` visits the operation itself and everything nested in its regions, so inner operations
    // are marked too.
    for (Block *block : inlinedBlocks)
      for (Operation &op : *block)
        op.walk([&](Operation *nested) { nested->setAttr("inlined_conversion", mark); });
  }

private:
  /// If `attributes` contains `question`, passes the value through a new "test.type_changer". Keeps its type.
  static Value wrapIfAsked(OpBuilder &builder, Operation *call, Value value, DictionaryAttr attributes,
                           dosk::StringRef question) {
    // The dictionary may be null if there are no attributes, so that is tested before the lookup.
    if (!attributes || !attributes.contains(question))
      return value;
    return TestTypeChangerOp::create(builder, call->getLoc(), value.getType(), value).getResult();
  }
};

}  // namespace

void addTransformInterfaces(TestDialect &dialect) {
  dialect.addInterfaces<TestDialectFoldInterface, TestInlinerInterface>();
}

}  // namespace test
