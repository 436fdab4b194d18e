/*
 * Fills a dialect with its operations by calling twenty numbered registration functions in
 * ascending order, each with the same dialect pointer.
 */
#include "ops/Operations.h"

#include "dialect/TestDialect.h"

namespace test {

void registerTestDialectOperations(TestDialect *dialect) {
  // Operations of a group that isn't named here stay unregistered. The pointer type is deduced
  // from the list, so the functions must all have the same signature.
  for (auto *registerUnit :
       {registerTestDialectOperations0,  registerTestDialectOperations1,  registerTestDialectOperations2,
        registerTestDialectOperations3,  registerTestDialectOperations4,  registerTestDialectOperations5,
        registerTestDialectOperations6,  registerTestDialectOperations7,  registerTestDialectOperations8,
        registerTestDialectOperations9,  registerTestDialectOperations10, registerTestDialectOperations11,
        registerTestDialectOperations12, registerTestDialectOperations13, registerTestDialectOperations14,
        registerTestDialectOperations15, registerTestDialectOperations16, registerTestDialectOperations17,
        registerTestDialectOperations18, registerTestDialectOperations19})
    registerUnit(dialect);
}

}  // namespace test
