#include "test-dialect/ops/Constraints.h"

// Derived attributes: computed from the operation, not stored.

using namespace generator;

static const Definitions derivedAttributes = [] {
  op("DerivedTypeAttrOp", "derived_type_attr")
      .result("output", tensorOf(AnyType))
      .derivedAttribute("element_dtype", "pyxo::Type", "getElementTypeOrSelf(op.getOutput())",
                        "TypeAttr::get(value)")
      .derivedAttribute("num_elements", "int64_t", "countElements(op.getOutput())",
                        "builder.getI32IntegerAttr(static_cast<int32_t>(value))");
  op("TestPropOp", "prop")
      .operand("upperInits", variadic(Index))
      .attribute("transforms", I32ElementsAttr)
      .result("results", variadic(AnyType))
      .derivedAttribute("upperLen", "uint32_t",
                        "countInitsPerTransform(op.getUpperInits(), op.getTransforms())",
                        "builder.getI32IntegerAttr(static_cast<int32_t>(value))");
};
