#include "pyxo/dialects/arith/ArithDialect.h"

#include "pyxo/dialects/arith/ArithOps.h"
#include "pyxo/dialects/arith/Operations.h"
#include "pyxo/interfaces/DialectInlinerInterface.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::arith::ArithDialect)

namespace pyxo::arith {

ArithDialect::ArithDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<ArithDialect>()) {
  registerOperations(this);
  addInterfaces<UnrestrictedInlinerInterface>();
}

Operation *ArithDialect::materializeConstant(OpBuilder &builder, Attribute value, Type type,
                                             Location location) {
  auto typed = dyn_cast<TypedAttr>(value);
  return typed && typed.getType() == type ? builder.create<ConstantOp>(location, typed).getOperation()
                                          : nullptr;
}

OpFoldResult ConstantOp::fold(FoldAdaptor) { return getValue(); }

}  // namespace pyxo::arith
