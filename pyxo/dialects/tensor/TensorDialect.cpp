#include "pyxo/dialects/tensor/TensorDialect.h"

#include "pyxo/dialects/arith/ArithDialect.h"
#include "pyxo/dialects/arith/ArithOps.h"
#include "pyxo/dialects/tensor/Operations.h"
#include "pyxo/dialects/tensor/Sizes.h"
#include "pyxo/interfaces/DialectInlinerInterface.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::tensor::TensorDialect)

namespace pyxo::tensor {

TensorDialect::TensorDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<TensorDialect>()) {
  // Known sizes are folded to constants of the dialect `arith`.
  context->getOrLoadDialect<arith::ArithDialect>();
  registerOperations(this);
  addInterfaces<UnrestrictedInlinerInterface>();
}

Operation *TensorDialect::materializeConstant(OpBuilder &builder, Attribute value, Type type,
                                              Location location) {
  return getContext()->getOrLoadDialect<arith::ArithDialect>()->materializeConstant(builder, value, type,
                                                                                    location);
}

void DimOp::build(OpBuilder &builder, OperationState &state, Value source, int64_t index) {
  Value number = builder.create<arith::ConstantOp>(state.location, builder.getIndexAttr(index)).getResult();
  build(builder, state, source, number);
}

OpFoldResult DimOp::fold(FoldAdaptor adaptor) {
  auto index = dyn_cast<IntegerAttr>(adaptor.getIndex());
  auto type = dyn_cast<RankedTensorType>(getSource().getType());
  if (!index || !type || index.getInt() < 0 || index.getInt() >= type.getRank())
    return {};
  int64_t size = type.getShape()[static_cast<size_t>(index.getInt())];
  if (ShapedType::isDynamic(size))
    return {};
  return IntegerAttr::get(IndexType::get(getContext()), size);
}

dosk::LogicalResult FromElementsOp::verify() {
  auto type = cast<RankedTensorType>(getResult().getType());
  if (!type.hasStaticShape() || type.getNumElements() != static_cast<int64_t>(getElements().size()))
    return emitOpError() << "expected as many elements in the result as operands (" << getElements().size()
                         << "), but got " << type;
  for (OpOperand &operand : (*this)->getOpOperands())
    if (operand.get().getType() != type.getElementType())
      return emitOpError() << "operand #" << operand.getOperandNumber() << " must be "
                           << type.getElementType() << ", but got " << operand.get().getType();
  return dosk::success();
}

OpFoldResult getMixedSize(OpBuilder &builder, Location location, Value value, int64_t dimension) {
  auto type = dyn_cast<ShapedType>(value.getType());
  if (!type)
    return {};
  dosk::ArrayRef<int64_t> shape = type.getShape();
  auto index = static_cast<size_t>(dimension);
  // The shape is empty for an unranked type.
  if (index < shape.size() && !ShapedType::isDynamic(shape[index]))
    return builder.getIndexAttr(shape[index]);
  return Value(builder.create<DimOp>(location, value, dimension).getResult());
}

dosk::SmallVector<OpFoldResult> getMixedSizes(OpBuilder &builder, Location location, Value value) {
  dosk::SmallVector<OpFoldResult> sizes;
  for (int64_t i = 0; i < cast<ShapedType>(value.getType()).getRank(); ++i)
    sizes.push_back(getMixedSize(builder, location, value, i));
  return sizes;
}

}  // namespace pyxo::tensor
