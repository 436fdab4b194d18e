#pragma once

#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/OpHandle.h"
#include "pyxo/text/Parser.h"
#include "tests/random-support/Dice.h"

namespace pyxo::tests {

/// The dialect "r": operations with a region, for random programs. "r.scope" has one or more blocks, which
/// can branch to each other. The operations in "r.graph" can use each other in any order. "r.call" has one
/// block: its arguments are the operands of the call, and its terminator has the results.
class ScopeDialect : public Dialect {
public:
  explicit ScopeDialect(PYXOContext *context);
  static dosk::StringRef getDialectNamespace() { return "r"; }
};

/// Creates a valid program from the operations "x.old", "x.copy", "x.br" and "cf.br", in scopes, graphs and
/// calls. Operations without the attribute "done" may have to be converted. Some scopes are replaced by
/// "x.hold", which has no definition.
/// An orderly program contains no "x.hold", and each of its blocks can be reached.
OwnedOperation makeRandomProgram(PYXOContext *context, Dice &dice, bool isOrderly);

/// Returns one of a few integer types.
Type makeRandomType(PYXOContext *context, Dice &dice);

}  // namespace pyxo::tests
