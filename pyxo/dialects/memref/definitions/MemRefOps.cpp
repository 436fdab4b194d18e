#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("LoadOp", "load")
      .operand("memory", memrefOfRank({0}, AnyType))
      .result("value", AnyType)
      .typeFrom("value", "memory", "the value has the type of the elements", "getElementTypeOrSelf(type)")
      .effect("Read", "memory")
      .implements("PromotableMemOpInterface", {{"loadsFrom", "return true;"},
                                               {"getStored", "return Value();"},
                                               "canUsesBeRemoved",
                                               "removeBlockingUses"})
      .form("memory attr-dict `:` type(memory)");
  op("StoreOp", "store")
      .operand("value", AnyType)
      .operand("memory", memrefOfRank({0}, AnyType))
      .typeFrom("value", "memory", "the value has the type of the elements", "getElementTypeOrSelf(type)")
      .effect("Write", "memory")
      .implements("PromotableMemOpInterface", {{"loadsFrom", "return false;"},
                                               {"getStored", "return getValue();"},
                                               "canUsesBeRemoved",
                                               {"removeBlockingUses", "return DeletionKind::Delete;"}})
      .form("value `,` memory attr-dict `:` type(memory)");
};
