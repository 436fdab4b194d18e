#include "pyxo/dialects/builtin/BuiltinDialect.h"

#include "pyxo/ir/ContextImpl.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::BuiltinDialect)

namespace pyxo {

BuiltinDialect::BuiltinDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<BuiltinDialect>()) {
  registerTypes();
  // Plain strings have the type none, so that must be known before the first attribute is made.
  context->getImpl().common.none = detail::TypeUniquer::get<NoneType>(context);
  context->getImpl().common.index = detail::TypeUniquer::get<IndexType>(context);
  registerAttributes();
  registerOperations();
}

void BuiltinDialect::registerTypes() {
  addTypes<IntegerType, IndexType, NoneType, TokenType, BFloat16Type, Float16Type, Float32Type, Float64Type, Float80Type,
           ComplexType, TupleType, FunctionType, VectorType, RankedTensorType, UnrankedTensorType, MemRefType,
           UnrankedMemRefType>();
}

void BuiltinDialect::registerAttributes() {
  addAttributes<UnitAttr, StringAttr, DictionaryAttr, ArrayAttr, IntegerAttr, FloatAttr, TypeAttr, SymbolRefAttr,
                AffineMapAttr, DenseBoolArrayAttr, DenseI8ArrayAttr, DenseI16ArrayAttr, DenseI32ArrayAttr,
                DenseI64ArrayAttr, DenseF32ArrayAttr, DenseF64ArrayAttr, DenseIntOrFPElementsAttr,
                DenseStringElementsAttr, UnknownLoc, FileLineColLoc, NameLoc, FusedLoc>();
}

void BuiltinDialect::registerOperations() {}

}  // namespace pyxo
