#include "generator/Definitions.h"

using namespace generator;

// Tests a trait whose header is only included because this definition uses the trait.

static const Definitions traits = [] {
  op("Names", "names").region("body").traits(SymbolTable, NoTerminator).form("body attr-dict");
};
