#pragma once

#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/OpHandle.h"
#include "pyxo/text/Parser.h"
#include "tests/random-support/Dice.h"

namespace pyxo::tests {

/// Operations with a region for random programs:
/// "r.scope" with blocks that run in some order, "r.graph", whose operations may use each other in any order,
/// and "r.call", whose only block gets its operands and ends with its results.
class ScopeDialect : public Dialect {
public:
  explicit ScopeDialect(PYXOContext *context);
  static dosk::StringRef getDialectNamespace() { return "r"; }
};

/// A valid program of operations "x.old", "x.copy", "x.br" and "cf.br" in scopes, graphs and calls. Whatever
/// is not "done" waits to be converted. Some scopes are called "x.hold", which nobody knows.
/// In an orderly program, these are missing, and control gets to every block.
OwnedOperation makeRandomProgram(PYXOContext *context, Dice &dice, bool isOrderly);

/// One of a few.
Type makeRandomType(PYXOContext *context, Dice &dice);

}  // namespace pyxo::tests
