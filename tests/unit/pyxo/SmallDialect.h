#pragma once

#include <gtest/gtest.h>

#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Diagnostics.h"
#include "tests/unit/pyxo/CollectedErrors.h"

namespace pyxo {

/// The base of operation classes in tests. Their operations can have any number of operands, results and
/// regions, but no properties.
template <class Concrete, template <class> class... Traits>
struct SmallOp : Op<Concrete, Traits...> {
  using Op<Concrete, Traits...>::Op;
  static void build(OpBuilder &, OperationState &state, TypeRange types = {}, ValueRange operands = {},
                    unsigned regions = 0, BlockRange successors = {}) {
    state.addTypes(types);
    state.addOperands(operands);
    for (unsigned i = 0; i < regions; ++i)
      state.addRegion();
    state.addSuccessors(successors);
  }
};

/// A context with the dialect "t", which has exactly the given operation classes. Collects the diagnostics of
/// the context.
template <class... Ops>
class SmallDialectTest : public testing::Test {
protected:
  struct SmallDialect : Dialect {
    explicit SmallDialect(PYXOContext *context)
        : Dialect(getDialectNamespace(), context, TypeID::get<std::type_identity_t<SmallDialect>>()) {
      addOperations<Ops...>();
      allowUnregisteredOperations();
    }
    static dosk::StringRef getDialectNamespace() { return "t"; }
  };

  SmallDialectTest() { context.getOrLoadDialect<SmallDialect>(); }

  /// Runs the checks of the operation's class. Returns the first error, or an empty text on success.
  std::string getComplaint(Operation *op) {
    errors.clear();
    OperationName::Impl *model = op->getName().getImpl();
    bool isSound = succeeded(model->verifyInvariants(op)) && succeeded(model->verifyRegionInvariants(op));
    EXPECT_EQ(isSound, errors.empty());
    return errors.empty() ? "" : errors.front();
  }

  PYXOContext context;
  OpBuilder builder{&context};
  Location location = builder.getUnknownLoc();
  Type i32 = builder.getI32Type();
  Type f32 = builder.getF32Type();
  CollectedErrors errors{context};
};

}  // namespace pyxo
