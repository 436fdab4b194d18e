#include "pyxo/dialects/StructuralConversions.h"

#include "DialectConversionTest.h"
#include "pyxo/interfaces/FunctionOpInterface.h"

using namespace pyxo;
using dosk::SmallVector;

namespace {

using StructuralConversionsTest = DialectConversionTest;

/// A function whose type is a pair of tuples.
struct PairFunction : SmallOp<PairFunction, SymbolOpInterface::Trait, ArgAndResultAttrsOpInterface::Trait,
                              CallableOpInterface::Trait, FunctionOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "s.function"; }

  ArrayAttr getArgAttrsAttr() const { return {}; }
  ArrayAttr getResAttrsAttr() const { return {}; }
  void setArgAttrsAttr(ArrayAttr) const {}
  void setResAttrsAttr(ArrayAttr) const {}
  Attribute removeArgAttrsAttr() const { return {}; }
  Attribute removeResAttrsAttr() const { return {}; }

  Region *getCallableRegion() const { return &getOperation()->getRegion(0); }
  Type getFunctionType() const { return getOperation()->getAttrOfType<TypeAttr>("type").getValue(); }
  void setFunctionTypeAttr(TypeAttr type) const { getOperation()->setAttr("type", type); }
  dosk::ArrayRef<Type> getArgumentTypes() const { return getTypes(0); }
  dosk::ArrayRef<Type> getResultTypes() const { return getTypes(1); }
  dosk::ArrayRef<Type> getTypes(size_t index) const {
    return cast<TupleType>(cast<TupleType>(getFunctionType()).getType(index)).getTypes();
  }
  Type cloneTypeWith(TypeRange inputs, TypeRange results) const {
    PYXOContext *context = getOperation()->getContext();
    return TupleType::get(context, {TupleType::get(context, SmallVector<Type>(inputs)),
                                    TupleType::get(context, SmallVector<Type>(results))});
  }
};

struct SignatureDialect : Dialect {
  explicit SignatureDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<SignatureDialect>()) {
    addOperations<PairFunction>();
  }
  static dosk::StringRef getDialectNamespace() { return "s"; }
};

/// The type of a function needn't be a FunctionType: `cloneTypeWith` creates the converted type.
TEST_F(StructuralConversionsTest, ConvertsSignaturesOfEveryKind) {
  context.getOrLoadDialect<SignatureDialect>();
  parse(R"("s.function"() ({ ^0(%a: i32): "x.user"(%a) : (i32) -> () })
           {sym_name = "f", type = tuple<tuple<i32>, tuple<i32, i1>>} : () -> ())");
  CastingConverter converter;
  populateAnyFunctionOpInterfaceTypeConversionPattern(patterns, converter);
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  Type f32 = Float32Type::get(&context);
  FunctionOpInterface function(find("function"));
  EXPECT_EQ(function.getFunctionType(), function.cloneTypeWith(f32, {f32, f32}));
  EXPECT_EQ(function.getCallableRegion()->getArgument(0).getType(), f32);
}

}  // namespace
