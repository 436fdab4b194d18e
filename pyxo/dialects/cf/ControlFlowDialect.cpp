#include "pyxo/dialects/cf/ControlFlowDialect.h"

#include "pyxo/dialects/cf/Operations.h"
#include "pyxo/interfaces/DialectInlinerInterface.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::cf::ControlFlowDialect)

namespace pyxo::cf {

ControlFlowDialect::ControlFlowDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<ControlFlowDialect>()) {
  registerOperations(this);
  addInterfaces<UnrestrictedInlinerInterface>();
}

}  // namespace pyxo::cf
