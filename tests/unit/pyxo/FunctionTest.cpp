/*
 * Defines a function, a call and a symbol table as small operations, and uses them to test the
 * interfaces for functions, calls and symbols. The operations keep their data in discardable
 * attributes, so the interface code has to go through their accessors. The fixture builds a table
 * that contains a function `f` of type (i32, f32) -> i32 without a body. The tests then break or
 * extend this function, or create calls beside it, and compare the verifier's complaint or the
 * result of an interface method.
 */
#include "SmallDialect.h"
#include "pyxo/interfaces/CallOpInterface.h"
#include "pyxo/interfaces/FunctionOpInterface.h"
#include "pyxo/ir/SymbolTable.h"

using namespace pyxo;

namespace {

/// A function that stores its type and all other data in discardable attributes.
struct Function : SmallOp<Function, SymbolOpInterface::Trait, ArgAndResultAttrsOpInterface::Trait,
                          CallableOpInterface::Trait, FunctionOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.function"; }

  // The lists are stored as `args` and `results`, not under a name that the interface could
  // assume. Null means that the function has no such list.
  ArrayAttr getArgAttrsAttr() const { return getOperation()->getAttrOfType<ArrayAttr>("args"); }
  ArrayAttr getResAttrsAttr() const { return getOperation()->getAttrOfType<ArrayAttr>("results"); }
  void setArgAttrsAttr(ArrayAttr attributes) const { getOperation()->setAttr("args", attributes); }
  void setResAttrsAttr(ArrayAttr attributes) const { getOperation()->setAttr("results", attributes); }

  Region *getCallableRegion() const { return &getOperation()->getRegion(0); }
  FunctionType getType() const { return cast<FunctionType>(getFunctionType()); }
  dosk::ArrayRef<Type> getArgumentTypes() const { return getType().getInputs(); }
  dosk::ArrayRef<Type> getResultTypes() const { return getType().getResults(); }
  // Needs the attribute `type`, because the result of the lookup is used without a check for null.
  // Code that creates a function must therefore set the type before it asks for the signature or
  // verifies the function.
  Type getFunctionType() const { return getOperation()->getAttrOfType<TypeAttr>("type").getValue(); }
  void setFunctionTypeAttr(TypeAttr type) const { getOperation()->setAttr("type", type); }
  Type cloneTypeWith(TypeRange inputs, TypeRange results) const {
    return getType().clone(dosk::SmallVector<Type>(inputs.begin(), inputs.end()),
                           dosk::SmallVector<Type>(results.begin(), results.end()));
  }
};

struct Call : SmallOp<Call, ArgAndResultAttrsOpInterface::Trait, CallOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.call"; }

  // A callee given by name comes before one given as a value, which is operand 0. With neither,
  // the result is null, and `resolveCallable` then finds nothing.
  CallInterfaceCallable getCallableForCallee() const {
    if (auto symbol = getOperation()->getAttrOfType<SymbolRefAttr>("callee"))
      return symbol;
    return getOperation()->getNumOperands() ? CallInterfaceCallable(getOperation()->getOperand(0)) : nullptr;
  }
  // Expects a callee given by symbol. A value would have to go into operand 0, which this method
  // leaves alone.
  void setCalleeFromCallable(CallInterfaceCallable callee) const {
    getOperation()->setAttr("callee", callee.getSymbol());
  }
  OperandRange getArgOperands() const { return getOperation()->getOperands(); }
  MutableOperandRange getArgOperandsMutable() const { return MutableOperandRange(getOperation()); }
};

struct Table : SmallOp<Table, OpTrait::SymbolTable> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.table"; }
};

class FunctionTest : public SmallDialectTest<Function, Call, Table> {
protected:
  FunctionTest() {
    table = builder.create<Table>(location, TypeRange(), ValueRange(), 1);
    // Also moves the insertion point into the new block, so that the function and the calls of the
    // tests end up inside the table.
    builder.createBlock(&table->getRegion(0));
    // The one region stays without a block, which makes the function a declaration.
    function = builder.create<Function>(location, TypeRange(), ValueRange(), 1);
    function->setAttr("sym_name", builder.getStringAttr("f"));
    function.setFunctionTypeAttr(TypeAttr::get(builder.getFunctionType({i32, f32}, i32)));
  }
  // The fixture owns the table. Destroying it also destroys the function and whatever a test has
  // put beside it.
  ~FunctionTest() override { table->destroy(); }

  // The name decides whether the verifier accepts the entry: `x.y` has a dialect prefix, `y` has
  // none.
  Attribute makeEntry(dosk::StringRef name) {
    return builder.getDictionaryAttr(builder.getNamedAttr(name, builder.getUnitAttr()));
  }

  Operation *table;
  FunctionOpInterface function;
};

TEST_F(FunctionTest, ArgumentAndResultAttributesMatchTheSignature) {
  Attribute good = makeEntry("x.y");
  // The signature has 2 inputs and 1 result, so `args` needs 2 entries and `results` needs 1. An
  // empty list is an error for the arguments, but is accepted for the results.
  struct Case {
    const char *attribute;
    dosk::SmallVector<Attribute> entries;
    // Empty if the entries are valid, otherwise the message without the prefix that names the
    // operation.
    const char *complaint;
  } cases[] = {
      {"args", {good, good}, ""},
      {"args",
       {},
       "expects argument attribute array to have the same number of elements as the number of function "
       "arguments, "
       "got 0, but expected 2"},
      {"args",
       {good, builder.getUnitAttr()},
       "expects argument attribute dictionary to be a DictionaryAttr, but got `unit`"},
      {"args", {good, makeEntry("y")}, "arguments may only have dialect attributes"},
      {"results", {}, ""},
      {"results",
       {good, good},
       "expects result attribute array to have the same number of elements as the number of function "
       "results, got 2, "
       "but expected 1"},
      {"results", {makeEntry("y")}, "results may only have dialect attributes"},
  };
  for (const Case &test : cases) {
    function->setAttr(test.attribute, builder.getArrayAttr(test.entries));
    EXPECT_EQ(getComplaint(function),
              *test.complaint ? std::string("'t.function' op ") + test.complaint : "");
    // Otherwise the last bad `args` would still be there in the cases for `results`, and could
    // cause the complaint.
    function->removeAttr(test.attribute);
  }
}

TEST_F(FunctionTest, EntryBlockArgumentsMatchTheSignature) {
  EXPECT_EQ(getComplaint(function), "") << "a declaration";
  // From here on the function has a body, so its block arguments are compared with the signature.
  // The number is checked before the types: one i32 gives a complaint about the number, and (i32,
  // i32) one about argument #1, which should be f32.
  Block &entry = function->getRegion(0).emplaceBlock();
  entry.addArgument(i32, location);
  EXPECT_EQ(getComplaint(function),
            "'t.function' op entry block must have 2 arguments to match function signature");
  entry.addArgument(i32, location);
  EXPECT_EQ(getComplaint(function),
            "'t.function' op type of entry block argument #1(i32) must match the type of the "
            "corresponding argument in function signature(f32)");
  entry.getArgument(1).setType(f32);
  EXPECT_EQ(getComplaint(function), "");
}

TEST_F(FunctionTest, BaseMethodsAreReachedThroughTheDerivedHandle) {
  EXPECT_EQ(function.getNameAttr(), builder.getStringAttr("f"));
  function.setPrivate();
  // Reads the visibility through a second handle, which shows that the change is stored in the
  // operation itself.
  EXPECT_TRUE(cast<SymbolOpInterface>(function).isPrivate());
  EXPECT_EQ(function.getArgumentTypes().size(), 2u);
  EXPECT_EQ(function.cloneTypeWith(f32, {}), builder.getFunctionType(f32, {}));
}

TEST_F(FunctionTest, CallsFindTheirCallee) {
  auto call = cast<CallOpInterface>(static_cast<Operation *>(builder.create<Call>(location, TypeRange(i32))));
  EXPECT_EQ(call.resolveCallable(), nullptr);
  call.setCalleeFromCallable(SymbolRefAttr::get(&context, "f"));
  SymbolTableCollection tables;
  EXPECT_EQ(call.resolveCallable(), function);
  EXPECT_EQ(call.resolveCallableInTable(&tables), function);
  auto indirect = cast<CallOpInterface>(
      static_cast<Operation *>(builder.create<Call>(location, TypeRange(), call->getResult(0))));
  // The operand of this call is the result of the first call. A callee given as a value resolves
  // to the operation that defines it, even if that is no function.
  EXPECT_EQ(indirect.resolveCallable(), call);
}

TEST_F(FunctionTest, RemovesAttributesUnderTheirOwnNames) {
  FunctionOpInterface op(function);
  ArrayAttr list = builder.getArrayAttr({});
  op.setArgAttrsAttr(list);
  op.setResAttrsAttr(list);
  // A removal returns the removed list. If it looked under a fixed name instead of asking
  // `Function`, it would miss `args` and `results`, and the getters below would still find them.
  EXPECT_EQ(op.removeArgAttrsAttr(), list);
  EXPECT_EQ(op.removeResAttrsAttr(), list);
  EXPECT_FALSE(op.getArgAttrsAttr());
  EXPECT_FALSE(op.getResAttrsAttr());
}

/// This call class has no inherent attribute `arg_attrs`, so a discardable attribute of that name means
/// something else.
TEST_F(FunctionTest, CallsIgnoreUnrelatedAttributesOfTheSameName) {
  Operation *op = builder.create<Call>(location, TypeRange());
  auto call = cast<CallOpInterface>(op);
  op->setAttr("arg_attrs", builder.getArrayAttr({}));
  EXPECT_FALSE(call.getArgAttrsAttr());
  EXPECT_FALSE(call.removeArgAttrsAttr());
  EXPECT_TRUE(op->hasAttr("arg_attrs"));
}

TEST_F(FunctionTest, SymbolsNeedASymbolTableAndHaveNoResults) {
  // The operations made below become children of the function, whose class lacks the SymbolTable
  // trait.
  builder.setInsertionPointToEnd(&function->getRegion(0).emplaceBlock());
  auto make = [&](TypeRange types) {
    Operation *op = builder.create<Function>(location, types, ValueRange(), 1);
    op->setAttr("type", TypeAttr::get(builder.getFunctionType({}, {})));
    return op;
  };
  // This operation has a result, a wrong parent and no name, but the complaint is about the first
  // broken rule alone.
  EXPECT_EQ(getComplaint(make(i32)), "'t.function' op symbols must not have results");
  EXPECT_EQ(getComplaint(make({})), "'t.function' op symbol's parent must have the SymbolTable trait");
}

TEST_F(FunctionTest, SymbolsNeedANameUnlessItIsOptional) {
  EXPECT_EQ(getComplaint(function), "");
  function->removeAttr("sym_name");
  EXPECT_EQ(getComplaint(function), "'t.function' op requires attribute 'sym_name'");
}

}  // namespace
