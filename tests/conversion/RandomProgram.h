#pragma once

#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/OpHandle.h"
#include "pyxo/text/Parser.h"
#include "tests/conversion/DataFlow.h"
#include "tests/random-support/Dice.h"

namespace pyxo::tests {

/// The dialect "r": operations with a region, for random programs. "r.scope" has one or more blocks, which
/// can branch to each other. The operations in "r.graph" can use each other in any order. "r.call" has one
/// block: its arguments are the operands of the call, and its terminator has the results. Also has constants,
/// and operations that fold.
class ScopeDialect : public Dialect {
public:
  explicit ScopeDialect(PYXOContext *context);
  static dosk::StringRef getDialectNamespace() { return "r"; }
  Operation *materializeConstant(OpBuilder &builder, Attribute value, Type type, Location location) override;

  /// Must be set before a conversion. Folds record here which values they replace.
  DataFlow *flow = nullptr;
};

/// Creates a valid program from the operations "x.old", "x.copy", "x.br", "cf.br", "r.constant" and "r.fold",
/// in scopes, graphs and calls. Operations without the attribute "done" may have to be converted. Some scopes
/// are replaced by "x.hold", which has no definition. An orderly program contains no "x.hold", and each of
/// its blocks can be reached.
OwnedOperation makeRandomProgram(PYXOContext *context, Dice &dice, bool isOrderly);

/// Returns one of a few integer types.
Type makeRandomType(PYXOContext *context, Dice &dice);

}  // namespace pyxo::tests
