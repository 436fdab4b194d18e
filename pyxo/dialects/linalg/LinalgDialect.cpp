#include "pyxo/dialects/linalg/LinalgDialect.h"

#include "pyxo/dialects/linalg/Operations.h"
#include "pyxo/interfaces/DialectInlinerInterface.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::linalg::LinalgDialect)

namespace pyxo::linalg {

LinalgDialect::LinalgDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<LinalgDialect>()) {
  registerOperations(this);
  addInterfaces<UnrestrictedInlinerInterface>();
}

}  // namespace pyxo::linalg
