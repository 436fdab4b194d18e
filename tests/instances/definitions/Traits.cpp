#include "generator/Definitions.h"

using namespace generator;

// A trait that needs a header of its own, which nothing else here includes.

static const Definitions traits = [] {
  op("Names", "names").region("body").traits(SymbolTable, NoTerminator).form("body attr-dict");
};
