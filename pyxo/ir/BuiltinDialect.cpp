#include "pyxo/ir/BuiltinDialect.h"

#include "pyxo/interfaces/DialectInlinerInterface.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::BuiltinDialect)

namespace pyxo {

BuiltinDialect::BuiltinDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<BuiltinDialect>()) {
  registerTypes();
  registerAffineMaps();
  registerAttributes();
  registerDenseElements();
  registerLocations();
  registerOperations();
  addInterfaces<UnrestrictedInlinerInterface>();
}

}  // namespace pyxo
