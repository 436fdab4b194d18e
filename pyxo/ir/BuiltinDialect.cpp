#include "pyxo/ir/BuiltinDialect.h"

#include "pyxo/interfaces/DialectInlinerInterface.h"
#include "pyxo/ir/ContextImpl.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::BuiltinDialect)

namespace pyxo {

BuiltinDialect::BuiltinDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<BuiltinDialect>()) {
  registerTypes();
  // Strings without a type have the type `none`, so this type must exist before the first attribute.
  context->getImpl().none = NoneType::get(context);
  registerAffineMaps();
  registerAttributes();
  registerDenseElements();
  registerLocations();
  registerOperations();
  addInterfaces<UnrestrictedInlinerInterface>();
}

}  // namespace pyxo
