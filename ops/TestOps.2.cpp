#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("FoldToCallOp", "fold_to_call_op").attribute("callee", FlatSymbolRefAttr).canonicalizer();
  op("FunctionalRegionOp", "functional_region_op")
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .result("result", FunctionType)
      .region("body")
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallableOpInterface", {{"getCallableRegion", "return &getBody();"},
                                          {"getArgumentTypes", "return getType().getInputs();"},
                                          {"getResultTypes", "return getType().getResults();"}});
};
