/*
 * Checks where operations and types get their interface methods from: their own class, other
 * traits, models attached later, or a dialect that answers for unregistered names. Most tests
 * create an operation, query it through an interface handle and destroy it. Attaching a model or
 * promising an interface changes the context, so those tests check the state before and after in a
 * fixed order. Others cover type and range inference, including the process ending when no range
 * method exists. The final test needs no operations and reads element ranges directly.
 */
#include "SmallDialect.h"
#include "pyxo/interfaces/ConditionallySpeculatable.h"
#include "pyxo/interfaces/DataLayout.h"
#include "pyxo/interfaces/ElementsAttr.h"
#include "pyxo/interfaces/InferIntRangeInterface.h"
#include "pyxo/interfaces/InferTypeOpInterface.h"
#include "pyxo/interfaces/OpAsmOpInterface.h"
#include "pyxo/interfaces/PointerElementTypeInterface.h"
#include "pyxo/interfaces/RegionKindInterface.h"
#include "pyxo/interfaces/SymbolOpInterface.h"
#include "pyxo/interfaces/Traits.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/text/Parser.h"

using namespace pyxo;

namespace {

/// A symbol that is always private, even after `setPublic`.
struct Secret : SmallOp<Secret, SymbolOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.secret"; }
  // Ignores the stored visibility, so interface defaults give the right answer only if they call
  // this method.
  SymbolTable::Visibility getVisibility() const { return SymbolTable::Visibility::Private; }
};

/// Inherits its interface methods from other traits.
struct Supplied : SmallOp<Supplied, ConditionallySpeculatable::Trait,
                          OpTrait::RecursivelySpeculatableImplTrait, RegionKindInterface::Trait,
                          OpTrait::HasOnlyGraphRegion, OpTrait::NVVMRequiresSM<903, 1002>::Impl> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.supplied"; }
};

/// The width of the result is the sum of the operands' widths.
struct Widen : SmallOp<Widen, InferTypeOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.widen"; }
  // Appends a type only after every operand has passed, so a failure leaves `types` unchanged. Two
  // i32 operands give 32 + 32 = 64, that is i64.
  static dosk::LogicalResult inferReturnTypes(PYXOContext *context, std::optional<Location>,
                                              ValueRange operands, DictionaryAttr, PropertyRef, RegionRange,
                                              dosk::SmallVectorImpl<Type> &types) {
    unsigned width = 0;
    for (Value operand : operands) {
      // The width query below also accepts floats, so without this check an f32 operand would add
      // 32 instead of failing.
      if (!operand.getType().isInteger())
        return dosk::failure();
      width += operand.getType().getIntOrFloatBitWidth();
    }
    types.push_back(IntegerType::get(context, width));
    return dosk::success();
  }
};

/// Infers the range of its result only if the ranges of all operands are known.
struct NeedsKnownRanges : SmallOp<NeedsKnownRanges, InferIntRangeInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.strict"; }
  // Reads the first range unconditionally, so the caller must pass at least one. The operation
  // also needs a result to receive it.
  void inferResultRanges(dosk::ArrayRef<ConstantIntRanges> operands, SetIntRangeFn setRange) const {
    setRange(getOperation()->getResult(0), operands[0]);
  }
};

/// Has `InferIntRangeInterface`, but implements none of its methods.
struct WithoutRanges : SmallOp<WithoutRanges, InferIntRangeInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.vague"; }
};

struct Plain : SmallOp<Plain> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.plain"; }
};

/// An interface implementation that is attached to a class later.
struct NamingModel : OpAsmOpInterface::Defaults {
  // Names result 0, so it may only be called for operations with at least one result.
  // `AnsweringDialect` uses this model too.
  static void getAsmResultNames(Operation *op, dosk::function_ref<void(Value, dosk::StringRef)> setName) {
    setName(op->getResult(0), "outside");
  }
};

// Overrides a different method than `NamingModel`, which lets a test tell whether a second
// attachment replaces or extends the first.
struct OtherNamingModel : OpAsmOpInterface::Defaults {
  static dosk::StringRef getDefaultDialect(Operation *) { return "other"; }
};

struct SizeModel {
  static uint64_t getSizeInBytes(Type, const DataLayout &) { return 12; }
};

using InterfaceTest = SmallDialectTest<Secret, Supplied, Widen, NeedsKnownRanges, WithoutRanges, Plain>;

TEST_F(InterfaceTest, InterfaceDefaultsCallOverriddenMethods) {
  SymbolOpInterface symbol = builder.create<Secret>(location);
  symbol.setName(builder.getStringAttr("s"));
  // Asks for the opposite of what `getVisibility` returns, so the checks below fail if a default
  // reads the stored visibility instead.
  symbol.setPublic();
  EXPECT_EQ(symbol.getNameAttr(), builder.getStringAttr("s"));
  EXPECT_TRUE(symbol.isPrivate());
  EXPECT_FALSE(symbol.isPublic());
  EXPECT_TRUE(symbol.canDiscardOnUseEmpty());
  symbol->destroy();
}

TEST_F(InterfaceTest, TraitsSupplyMethods) {
  Operation *op = builder.create<Supplied>(location);
  EXPECT_EQ(cast<ConditionallySpeculatable>(op).getSpeculatability(),
            Speculatability::RecursivelySpeculatable);
  EXPECT_EQ(Supplied::getRegionKind(0), RegionKind::Graph);
  // The operation was created without regions. Index 7 still gets an answer because the trait
  // reports a graph region whatever the index.
  EXPECT_EQ(cast<RegionKindInterface>(op).getRegionKind(7), RegionKind::Graph);
  EXPECT_FALSE(cast<RegionKindInterface>(op).hasSSADominance(7));
  EXPECT_EQ(cast<NVVM::RequiresSMInterface>(op).getRequiredMinSMVersion(),
            dosk::ArrayRef<unsigned>({903, 1002}));
  // The cast above works although the interface's own trait is absent: the interface comes through
  // `NVVMRequiresSM`. So `hasTrait` cannot replace `isa` as a test for an interface.
  EXPECT_FALSE(op->hasTrait<NVVM::RequiresSMInterface::Trait>());
  op->destroy();
}

TEST_F(InterfaceTest, AttachedModelsImplementInterfaces) {
  Operation *op = builder.create<Plain>(location, TypeRange(i32));
  EXPECT_FALSE(isa<OpAsmOpInterface>(op));
  OpAsmOpInterface::attachModel<Plain, NamingModel>(&context);
  // Has no effect, not even for the method that `NamingModel` leaves at its default.
  OpAsmOpInterface::attachModel<Plain, OtherNamingModel>(&context);

  auto named = dyn_cast<OpAsmOpInterface>(op);
  ASSERT_TRUE(named);
  std::string name;
  named.getAsmResultNames([&](Value, dosk::StringRef text) { name = text.str(); });
  EXPECT_EQ(name, "outside");
  EXPECT_EQ(named.getDefaultDialect(), "") << "the first model stays";
  op->destroy();
}

TEST_F(InterfaceTest, PromisedInterfacesCanBeAttachedLater) {
  using PointerElement = DOSK::PointerElementTypeInterface;
  EXPECT_FALSE(i32.hasPromiseOrImplementsInterface<PointerElement>());
  // The promise is recorded for the pair of type ID and interface ID. It changes the answer of
  // `hasPromiseOrImplementsInterface` but not that of `isa`.
  dialect_extension_detail::addPromisedInterface(i32.getDialect(), i32.getTypeID(),
                                                 PointerElement::getInterfaceID());
  EXPECT_TRUE(i32.hasPromiseOrImplementsInterface<PointerElement>());
  EXPECT_FALSE(isa<PointerElement>(i32)) << "a promised interface has no methods yet";

  PointerElement::attachModel<IntegerType, SizeModel>(&context);
  EXPECT_TRUE(i32.hasPromiseOrImplementsInterface<PointerElement>());
  EXPECT_EQ(cast<PointerElement>(i32).getSizeInBytes(DataLayout()), 12u);
}

TEST_F(InterfaceTest, AttachingToAnUnknownClassEndsTheProcess) {
  // Never added to a dialect, so the context knows nothing about it that a model could be attached
  // to.
  struct Unregistered : TypeBase<Unregistered, TypeStorage> {
    using Base::Base;
  };
  using PointerElement = DOSK::PointerElementTypeInterface;
  // The statement runs in a child process, so the test itself continues. The extra parentheses
  // keep the comma between the template arguments from splitting the macro's arguments.
  EXPECT_DEATH((PointerElement::attachModel<Unregistered, SizeModel>(&context)),
               "Registering an interface for an attribute/type that is not itself registered.");
}

TEST_F(InterfaceTest, InferredTypesAreComparedWithGivenTypes) {
  // Its three results serve as operands for the operations below, so it must be destroyed after
  // them.
  Operation *values = builder.create<Plain>(location, TypeRange{i32, i32, f32});
  // Destroys each operation before returning, which frees the uses of `values`; the complaint is
  // kept as a string of its own.
  auto getErrorFor = [&](TypeRange results, ValueRange operands) {
    Operation *op = builder.create<Widen>(location, results, operands);
    std::string complaint = getComplaint(op);
    op->destroy();
    return complaint;
  };
  ResultRange all = values->getResults();
  EXPECT_EQ(getErrorFor(builder.getI64Type(), all.take_front(2)), "");
  EXPECT_EQ(getErrorFor({i32, f32}, all.take_front(2)),
            "'t.widen' op inferred type(s) i64 are incompatible with return type(s) of operation i32, f32");
  // The third operand is f32, so inference itself fails and no types are compared.
  EXPECT_EQ(getErrorFor(i32, all), "'t.widen' op failed to infer result type(s)");

  // Without a location, `refineReturnTypes` reports no error. It never changes the given types.
  errors.clear();
  // Two i32 operands infer i64, so i32 is a mismatch: the call must fail and leave this vector as
  // it is.
  dosk::SmallVector<Type> given{i32};
  EXPECT_TRUE(failed(detail::InferTypeOpInterfaceTrait<Widen>::refineReturnTypes(
      &context, std::nullopt, all.take_front(2), {}, {}, {}, given)));
  EXPECT_TRUE(errors.empty());
  EXPECT_EQ(given, dosk::SmallVector<Type>{i32});
  values->destroy();
}

TEST_F(InterfaceTest, OptionalRangesUseTheMethodForKnownRanges) {
  Operation *op = builder.create<NeedsKnownRanges>(location, TypeRange(i32));
  // `result` starts uninitialized and changes only if the callback runs, so an uninitialized
  // return value means that no range was inferred.
  auto infer = [&](const IntegerValueRange &operand) {
    IntegerValueRange result;
    cast<InferIntRangeInterface>(op).inferResultRangesFromOptional(
        operand, [&](Value, const IntegerValueRange &range) { result = range; });
    return result;
  };
  dosk::APInt three(32, 3);
  // All four bounds, unsigned and signed, are 3, so the range holds exactly one value. It must
  // come back unchanged from `inferResultRanges`.
  IntegerValueRange known = ConstantIntRanges(three, three, three, three);
  EXPECT_EQ(infer(known), known);
  EXPECT_TRUE(infer(IntegerValueRange()).isUninitialized());
  op->destroy();
}

TEST_F(InterfaceTest, ReportsAnOperationThatInfersNoRanges) {
  // Owned here, so no explicit `destroy` is needed. Both ways into the interface below must end
  // with the same message.
  OwnedOperation op(builder.create<WithoutRanges>(location, TypeRange(i32)));
  EXPECT_DEATH(inferIntegerRanges(op.get()), "'t.vague' implements no method of InferIntRangeInterface");
  EXPECT_DEATH(
      InferIntRangeInterface(op.get()).inferResultRanges({}, [](Value, const ConstantIntRanges &) {}),
      "'t.vague' implements no method of InferIntRangeInterface");
}

/// Gives the unregistered operation "answering.named" the interface `OpAsmOpInterface`.
struct AnsweringDialect : Dialect {
  explicit AnsweringDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<AnsweringDialect>()) {
    // Lets the test create "answering" operations whose names were never registered.
    allowUnregisteredOperations();
  }
  static constexpr dosk::StringRef getDialectNamespace() { return "answering"; }
  // The result is untyped and gets used as the model of the requested interface, so the interface
  // ID must be compared as well as the name. Null means that the operation lacks the interface.
  // The model is a member and lives as long as the dialect.
  void *getRegisteredInterfaceForOp(TypeID interfaceID, OperationName name) override {
    bool isKnown =
        interfaceID == OpAsmOpInterface::getInterfaceID() && name.getStringRef() == "answering.named";
    return isKnown ? &model : nullptr;
  }
  OpAsmOpInterface::FallbackModel<NamingModel> model;
};

TEST_F(InterfaceTest, DialectsAnswerForUnregisteredOperations) {
  // Loaded first, so that the dialect exists when the operations are created and asked for
  // interfaces.
  context.getOrLoadDialect<AnsweringDialect>();
  Operation *named = builder.create(location, "answering.named", {}, i32);
  Operation *other = builder.create(location, "answering.other", {}, i32);
  ASSERT_TRUE(isa<OpAsmOpInterface>(named));
  std::string name;
  cast<OpAsmOpInterface>(named).getAsmResultNames([&](Value, dosk::StringRef text) { name = text.str(); });
  EXPECT_EQ(name, "outside");
  // Right interface but wrong name; the next check has the right name but the wrong interface.
  EXPECT_FALSE(isa<OpAsmOpInterface>(other));
  EXPECT_FALSE(isa<SymbolOpInterface>(named));
  named->destroy();
  other->destroy();
}

TEST(ElementsRangeTest, ReadingStopsAtTheLastValue) {
  int64_t values[] = {4, 5, 6};
  // Returns the size with the sum, so a range that reports one length but iterates over another is
  // noticed.
  auto sum = [](ElementsRange<int64_t> range) {
    int64_t total = 0;
    for (int64_t value : range)
      total += value;
    return std::pair(range.size(), total);
  };
  using Result = std::pair<size_t, int64_t>;
  auto contiguous = [&](bool isSplat, size_t stored) {
    return ElementsIndexer::contiguous(isSplat, dosk::ArrayRef<int64_t>(values, stored));
  };
  EXPECT_EQ(sum({contiguous(false, 3), 3}), Result(3, 15));
  EXPECT_EQ(sum({contiguous(false, 3), 100}), Result(3, 15)) << "the type has more elements than are stored";
  // A splat stores one value and repeats it: 5 * 4 = 20. The stored count does not limit the range
  // here.
  EXPECT_EQ(sum({contiguous(true, 1), 5}), Result(5, 20));
  // With nothing stored there is no value to repeat, so the range must be empty although one
  // element was requested.
  EXPECT_EQ(sum({contiguous(true, 0), 1}), Result(0, 0));
  // Values come from the index instead of storage: 0 + 1 + 4 = 5.
  auto squares = ElementsIndexer::computed<int64_t>(false, 3, [](size_t i) { return int64_t(i * i); });
  EXPECT_EQ(sum({squares, 3}), Result(3, 5));
}

}  // namespace
