/*
 * Promotes memory slots to values and compares the printed module with the expected text. The
 * first fixture parses a program, takes an operation from it and calls its interface methods
 * directly, with a slot and a builder. The second fixture extends it and runs `promoteMemorySlots`
 * on the whole module, checking the number of promoted slots as well. The order of steps matters
 * in the direct tests: an allocation is replaced when it loses a slot, so later steps must go on
 * with the operation that was returned.
 */
#include <gtest/gtest.h>

#include "dosk/Stream.h"
#include "pyxo/dialects/memref/MemRefDialect.h"
#include "pyxo/interfaces/DataLayout.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/rewrite/MemorySlotPromotion.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/MemorySlots.h"

// Tests the methods of operations that replace memory slots by values. Calls them step by step, as a pass
// would do.

using namespace pyxo;
using namespace test;

namespace {

class MemorySlotTest : public testing::Test {
protected:
  MemorySlotTest() { context.getOrLoadDialect<TestDialect>(); }

  /// Parses a program and returns its first operation of class `Op`.
  template <class Op>
  Op read(const std::string &text) {
    // Replaces the previous module, so operations from an earlier call must not be used any more.
    // Only the top level is searched, and a null operation is returned if nothing matches.
    module = parseSourceText(&context, "test", text);
    for (Operation &op : module->getRegion(0).front())
      if (auto found = dyn_cast<Op>(&op))
        return found;
    return Op();
  }
  /// Prints the operations of the module, without the module around them.
  std::string getText() {
    dosk::raw_buffer_ostream stream;
    printOperation(module.get(), stream);
    std::string text(stream.str()), result = "\n";
    // Skips the line that opens the module and stops at its closing brace. From each line between
    // them, two spaces of indentation are cut: of "  %0" and its line break, `end - line - 1` = 3
    // characters stay. The result starts with a line break because the raw strings in the tests
    // do, and an empty module gives just that line break.
    size_t line = text.find('\n') + 1;
    for (size_t end; (end = text.find('\n', line)) != std::string::npos && text[line] != '}'; line = end + 1)
      result += text.substr(line + 2, end - line - 1);
    return result;
  }

  PYXOContext context;
  OpBuilder builder{&context};
  OwnedOperation module;
};

TEST_F(MemorySlotTest, PromotionRemovesOneSlotAtATime) {
  auto allocation = read<TestMultiSlotAlloca>(R"(
    %0:3 = test.multi_slot_alloca : () -> (memref<i32>, memref<2xi32>, memref<i32>)
    "test.x"(%0#2, %0#0) : (memref<i32>, memref<i32>) -> ())");
  auto interface = cast<PromotableAllocationOpInterface>(allocation.getOperation());
  dosk::SmallVector<MemorySlot, 1> slots = interface.getPromotableSlots();
  ASSERT_EQ(slots.size(), 3u);
  EXPECT_EQ(slots[1].pointer, allocation->getResult(1));
  // The slot's type is the element type of the memref, without its shape.
  EXPECT_EQ(slots[1].elementType, builder.getI32Type());

  builder.setInsertionPoint(allocation);
  Value unused = interface.getDefaultValue(slots[1], builder);
  // The number of results of an operation is fixed, so an allocation with two results takes the
  // place of the old one. `allocation` and `interface` must not be used after this. The default
  // value has no uses and disappears, and `%0#2` becomes `%0#1`.
  std::optional<PromotableAllocationOpInterface> rest =
      interface.handlePromotionComplete(slots[1], unused, builder);
  ASSERT_TRUE(rest);
  // The builder stood at the old allocation and must have moved to the new one, or it would point
  // to an erased operation.
  EXPECT_EQ(builder.getInsertionOperation(), rest->getOperation());
  EXPECT_EQ(getText(), R"(
%0:2 = test.multi_slot_alloca : () -> (memref<i32>, memref<i32>)
"test.x"(%0#1, %0#0) : (memref<i32>, memref<i32>) -> ()
)");

  // "test.x" still uses both remaining results, so it has to go before they do.
  module->getRegion(0).front().back().erase();
  rest = rest->handlePromotionComplete(rest->getPromotableSlots()[0], Value(), builder);
  ASSERT_TRUE(rest);
  // No slot is left, so there is no further allocation to return. The block is then empty, and the
  // builder has no operation to stand at.
  EXPECT_FALSE(rest->handlePromotionComplete(rest->getPromotableSlots()[0], Value(), builder));
  EXPECT_EQ(builder.getInsertionOperation(), nullptr);
  EXPECT_EQ(getText(), "\n");
}

TEST_F(MemorySlotTest, OnlyUsedElementsGetTheirOwnAllocation) {
  auto allocation = read<TestMultiSlotAlloca>(R"(
    %0:2 = test.multi_slot_alloca : () -> (memref<?xi32>, memref<4xi32>)
    "test.x"() : () -> ())");
  auto interface = cast<DestructurableAllocationOpInterface>(allocation.getOperation());
  dosk::SmallVector<DestructurableMemorySlot, 1> slots = interface.getDestructurableSlots();
  ASSERT_EQ(slots.size(), 1u) << "the first slot has a dynamic size";
  EXPECT_EQ(slots[0].subelementTypes.size(), 4u);

  dosk::SmallPtrSetImpl<Attribute> used;
  used.insert(builder.getIndexAttr(2));
  used.insert(builder.getIndexAttr(0));
  used.insert(builder.getIndexAttr(9));  // The slot has no such element.
  dosk::SmallVector<DestructurableAllocationOpInterface> created;
  auto parts = interface.destructure(slots[0], used, builder, created);
  ASSERT_EQ(created.size(), 2u);
  // The allocations follow the order in which the indices were inserted, not their values: 2 came
  // before 0, so it gets the first one.
  EXPECT_EQ(parts.lookup(builder.getIndexAttr(2)).pointer, created[0]->getResult(0));
  // Takes the destructured slot from the original allocation, which stays only for its dynamic
  // slot.
  EXPECT_TRUE(interface.handleDestructuringComplete(slots[0], builder));
  EXPECT_EQ(getText(), R"(
%0 = test.multi_slot_alloca : () -> memref<?xi32>
%1 = test.multi_slot_alloca : () -> memref<i32>
%2 = test.multi_slot_alloca : () -> memref<i32>
"test.x"() : () -> ()
)");
}

/// Some operations take a pointer to a slot and return further pointers to it, perhaps with other element
/// types. For each of these pointers, the test converts a value from the slot's type to the pointer's element
/// type, and back.
TEST_F(MemorySlotTest, AliasesCastValuesWhereNecessary) {
  // Returns the casts that one aliasing operation creates. `%0#0` is the pointer to the slot and
  // `%0#1` the value stored in it. For each alias, the value is converted to the alias's type and
  // the outcome back to the slot's type.
  auto project = [&](const std::string &alias) {
    auto op = read<PromotableAliaserInterface>(R"(
      %0:2 = "test.x"() : () -> (memref<i32>, i32)
      )" + alias);
    builder.setInsertionPointToEnd(op->getBlock());
    OpOperand &use = op->getOpOperand(0);
    MemorySlot slot{use.get(), builder.getI32Type()};
    dosk::SmallVector<MemorySlot> aliases;
    op.getPromotableSlotAliases(use, slot, aliases);
    Value stored = use.get().getDefiningOp()->getResult(1);
    for (const MemorySlot &other : aliases) {
      Value there = op.projectSlotValueToAliasValue(use, slot, other, stored, builder);
      op.projectAliasValueToSlotValue(use, slot, other, there, stored, builder);
    }
    // Nothing uses the aliases, so the operation can be erased, and only the casts remain in the
    // text.
    op->erase();
    std::string text = getText();
    // The text starts with a line break, so the search from position 1 finds the end of the line
    // with "test.x" and drops that line.
    return text.substr(text.find('\n', 1));
  };
  // The shapes differ, but both element types are i32, so nothing needs to be cast.
  EXPECT_EQ(project("%1 = test.transparent_alias %0#0 : (memref<i32>) -> memref<2xi32>"), "\n");
  EXPECT_EQ(project("%1 = test.transparent_cast_alias %0#0 : (memref<i32>) -> memref<2xi32>"), "\n");
  EXPECT_EQ(project("%1 = test.transparent_cast_alias %0#0 : (memref<i32>) -> memref<f32>"), R"(
%1 = "builtin.unrealized_conversion_cast"(%0#1) : (i32) -> f32
%2 = "builtin.unrealized_conversion_cast"(%1) : (f32) -> i32
)");
  EXPECT_EQ(
      project("%1:2 = test.transparent_dual_alias %0#0 : (memref<i32>) -> (memref<si32>, memref<ui32>)"),
      R"(
%1 = "builtin.unrealized_conversion_cast"(%0#1) : (i32) -> si32
%2 = "builtin.unrealized_conversion_cast"(%1) : (si32) -> i32
%3 = "builtin.unrealized_conversion_cast"(%0#1) : (i32) -> ui32
%4 = "builtin.unrealized_conversion_cast"(%3) : (ui32) -> i32
)");
  // Here a cast appears even though the types are equal. The way back also takes the slot's
  // previous value, `%0#1`, as a second operand.
  EXPECT_EQ(project("%1 = test.partial_alias %0#0 : (memref<i32>) -> memref<i32>"), R"(
%1 = "builtin.unrealized_conversion_cast"(%0#1) : (i32) -> i32
%2 = "builtin.unrealized_conversion_cast"(%1, %0#1) : (i32, i32) -> i32
)");
}

TEST_F(MemorySlotTest, TrackersMarkStoredValues) {
  auto tracker = read<TestSlotTracker>(R"(
    %0 = "test.x"() : () -> memref<i32>
    %1 = "test.y"() : () -> i32
    test.slot_tracker %0, "here" : memref<i32>)");
  auto interface = cast<PromotableOpInterface>(tracker.getOperation());
  Operation *definition = tracker->getPrevNode();
  DataLayout layout;
  dosk::SmallVector<OpOperand *> more;
  dosk::SmallPtrSetImpl<OpOperand *> uses;
  // The use of the slot is not in the set yet, so the operation must refuse. Once its operand is
  // inserted, it agrees.
  EXPECT_FALSE(interface.canUsesBeRemoved(uses, more, layout));
  uses.insert(&tracker->getOpOperand(0));
  EXPECT_TRUE(interface.canUsesBeRemoved(uses, more, layout));
  EXPECT_TRUE(interface.requiresReplacedValues());

  // A pair of the operation that stores and the value it stores. "test.y" plays both parts here,
  // and the new marker appears after it. The tracker itself stays, as removing it is a separate
  // step.
  std::pair<Operation *, Value> stored(definition, definition->getResult(0));
  interface.visitReplacedValues(stored, builder);
  EXPECT_EQ(getText(), R"(
%0 = "test.x"() : () -> memref<i32>
%1 = "test.y"() : () -> i32
test.tracked_value %1, "here" : i32
test.slot_tracker %0, "here" : memref<i32>
)");
}

class PromotionTest : public MemorySlotTest {
protected:
  // The programs of this fixture load and store with memref operations, and use "x" operations
  // that belong to no registered dialect.
  PromotionTest() {
    context.getOrLoadDialect<memref::MemRefDialect>();
    context.allowUnregisteredDialects();
  }

  std::string promote(const std::string &text, size_t slots) {
    module = parseSourceText(&context, "test", text);
    EXPECT_TRUE(module);
    EXPECT_EQ(promoteMemorySlots(module.get()), slots);
    EXPECT_TRUE(succeeded(verify(module.get())));
    return getText();
  }
};

// The first load comes before any store and gets the default value, 42. The second gets `%2`,
// which also goes to the tracker's marker. `%0#2` is only written, so it vanishes with its store.
// `%0#0` goes to "x.use" as a pointer and has to stay, which leaves two promoted slots.
TEST_F(PromotionTest, LoadsAreReplacedByTheLastStoredValue) {
  EXPECT_EQ(promote(R"(
    %0:3 = test.multi_slot_alloca : () -> (memref<i32>, memref<i32>, memref<i32>)
    test.slot_tracker %0#1, "here" : memref<i32>
    %1 = memref.load %0#1 : memref<i32>
    %2 = "x.number"() : () -> i32
    memref.store %2, %0#1 : memref<i32>
    %3 = memref.load %0#1 : memref<i32>
    memref.store %3, %0#2 : memref<i32>
    "x.use"(%1, %3, %0#0) : (i32, i32, memref<i32>) -> ())",
                    2),
            R"(
%0 = "test.constant"() <{value = 42 : i32}> : () -> i32
%1 = test.multi_slot_alloca : () -> memref<i32>
%2 = "x.number"() : () -> i32
test.tracked_value %2, "here" : i32
"x.use"(%0, %2, %1) : (i32, i32, memref<i32>) -> ()
)");
}

// The value is stored as f32 through two aliases and loaded as i32 from the slot itself. One cast
// is enough, because only the first alias changes the type.
TEST_F(PromotionTest, ValuesPassThroughAliases) {
  EXPECT_EQ(promote(R"(
    %0 = test.multi_slot_alloca : () -> memref<i32>
    %1 = test.transparent_cast_alias %0 : (memref<i32>) -> memref<f32>
    %2 = test.transparent_alias %1 : (memref<f32>) -> memref<f32>
    %3 = "x.number"() : () -> f32
    memref.store %3, %2 : memref<f32>
    %4 = memref.load %0 : memref<i32>
    "x.use"(%4) : (i32) -> ())",
                    1),
            R"(
%0 = "x.number"() : () -> f32
%1 = "builtin.unrealized_conversion_cast"(%0) : (f32) -> i32
"x.use"(%1) : (i32) -> ()
)");
}

TEST_F(PromotionTest, LongChainsOfAliasesArePromoted) {
  // Code that calls itself for each alias would need 100,000 nested calls here and could run out
  // of stack.
  constexpr int last = 100'000;
  std::string text = "%0 = test.multi_slot_alloca : () -> memref<i32>\n";
  for (int i = 0; i < last; ++i)
    text += "%" + std::to_string(i + 1) + " = test.transparent_alias %" + std::to_string(i) +
            " : (memref<i32>) -> memref<i32>\n";
  std::string name = "%" + std::to_string(last);
  text += "%a = \"x.number\"() : () -> i32 memref.store %a, " + name + " : memref<i32> %b = memref.load " +
          name + " : memref<i32> \"x.use\"(%b) : (i32) -> ()";
  EXPECT_EQ(promote(text, 1), R"(
%0 = "x.number"() : () -> i32
"x.use"(%0) : (i32) -> ()
)");
}

TEST_F(PromotionTest, SlotsThatCantBePromotedStayUnchanged) {
  // "x.use" takes the alias as a pointer, and this use can't be replaced by a value. The text is
  // in the printer's own form, so it can serve as both input and expected output.
  const std::string kept = R"(
%0 = test.multi_slot_alloca : () -> memref<i32>
%1 = test.transparent_alias %0 : (memref<i32>) -> memref<i32>
%2 = memref.load %0 : memref<i32>
"x.use"(%1, %2) : (memref<i32>, i32) -> ()
)";
  EXPECT_EQ(promote(kept, 0), kept);
  // The load would have to be replaced by the last stored value, which is the result of this same
  // load. So there is no value to put in its place.
  const std::string circle = R"(
%0 = test.multi_slot_alloca : () -> memref<i32>
memref.store %1, %0 : memref<i32>
%1 = memref.load %0 : memref<i32>
"x.use"(%1) : (i32) -> ()
)";
  EXPECT_EQ(promote(circle, 0), circle);
}

/// An allocation that still lists its slot after the slot was promoted.
struct StubbornOp : Op<StubbornOp, PromotableAllocationOpInterface::Trait> {
  using Op::Op;
  static dosk::StringRef getOperationName() { return "own.stubborn"; }
  dosk::SmallVector<MemorySlot, 1> getPromotableSlots() const {
    return {{getOperation()->getResult(0), IntegerType::get(getContext(), 32)}};
  }
  Value getDefaultValue(const MemorySlot &, OpBuilder &) const { return Value(); }
  void handleBlockArgument(const MemorySlot &, BlockArgument, OpBuilder &) const {}
  // Returns the same operation, which lists the same slot again. Whoever only asks for the
  // remaining slots would never come to an end.
  std::optional<PromotableAllocationOpInterface> handlePromotionComplete(const MemorySlot &, Value,
                                                                         OpBuilder &) const {
    return cast<PromotableAllocationOpInterface>(getOperation());
  }
};
struct StubbornDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "own"; }
  explicit StubbornDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<StubbornDialect>()) {
    addOperations<StubbornOp>();
  }
};

TEST_F(PromotionTest, EachSlotIsPromotedOnce) {
  context.getOrLoadDialect<StubbornDialect>();
  const std::string kept = R"(
%0 = "own.stubborn"() : () -> memref<i32>
)";
  // One promotion is counted although the slot is still listed, and the text stays the same
  // because the operation never removes itself.
  EXPECT_EQ(promote(kept, 1), kept);
}

}  // namespace
