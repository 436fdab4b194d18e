#include "dialect/TestDialect.h"

#include "ops/Operations.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(test::TestDialect)

namespace test {

TestDialect::TestDialect(pyxo::PYXOContext *context)
    : Dialect(getDialectNamespace(), context, pyxo::TypeID::get<TestDialect>()) {
  registerTestOpsSyntax(this);
}

}  // namespace test
