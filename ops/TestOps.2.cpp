/*
 * Describes operations with derived attributes, enum and float attributes, type predicates, and
 * regions that can be called or form graphs. Predicates and method bodies are C++ expressions in
 * strings that refer to the operation as op or, inside interface methods, through its own members.
 * A derived attribute comes with two snippets, one that computes the value and one that wraps it
 * as an attribute.
 */
#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  // Nothing is stored for the derived attributes; both follow from the type of output. For a 2 by
  // 3 tensor of f32 they are f32 and 6, and they change as soon as that type does.
  op("DerivedTypeAttrOp", "derived_type_attr")
      .result("output", tensorOf(AnyType))
      .derivedAttribute("element_dtype", "pyxo::Type", "getElementTypeOrSelf(op.getOutput())",
                        "TypeAttr::get(value)")
      .derivedAttribute("num_elements", "int64_t",
                        "cast<ShapedType>(op.getOutput().getType()).getNumElements()",
                        "builder.getI32IntegerAttr(static_cast<int32_t>(value))");

  // Attributes of numbers.
  op("FloatAttrOp", "float_attrs").attribute("float_attr", AnyAttr);
  // The strings give the shape: "2" asks for two elements and "4, 8" for a 4 by 8 tensor, 32
  // elements in all.
  op("FloatElementsAttrOp", "float_elements_attr")
      .attribute("scalar_f32_attr", floatElementsAttr(F32, "2"))
      .attribute("tensor_f64_attr", floatElementsAttr(F64, "4, 8"));
  op("I32ElementsAttrOp", "i32ElementsAttr").attribute("attr", I32ElementsAttr);
  op("I32EnumAttrOp", "i32_enum_attr").attribute("attr", SomeI32EnumAttr).result("val", I32);
  op("I64EnumAttrOp", "i64_enum_attr").attribute("attr", SomeI64EnumAttr).result("val", I32);

  op("ElementwiseMappableOp", "elementwise_mappable")
      .operand("", variadic(AnyType))
      .result("", variadic(AnyType))
      .traits(Elementwise, Scalarizable, Vectorizable, Tensorizable);

  // The predicate is the constant false, so verification fails for every instance. The first
  // string describes the condition that was not met.
  op("FourEqualsFive", "four_equals_five").predicate("4 equals 5", "false");
  // An implication written as "not first, or second". With x none and y i32 both halves are false
  // and the operation is rejected; with x i32 the first half is true and y no longer matters.
  op("IfFirstOperandIsNoneThenSoIsSecond", "if_first_operand_is_none_then_so_is_second")
      .operand("x", AnyType)
      .operand("y", AnyType)
      .predicate("has either both none type operands or first is not none",
                 "!isa<NoneType>(op.getX().getType()) || isa<NoneType>(op.getY().getType())");

  // What conversions get rid of.
  for (std::string letter : {"A", "B", "C", "D", "E", "F", "G"})
    op("ILLegalOp" + letter, std::string("illegal_op_") + static_cast<char>(std::tolower(letter[0])))
        .result("", I32);

  // Operand and result are constrained separately, so a ranked buffer may come out unranked or the
  // other way round.
  op("ForwardBufferOp", "forward_buffer")
      .operand("buffer", rankedOrUnrankedMemrefOf(AnyType))
      .result("result", rankedOrUnrankedMemrefOf(AnyType))
      .pure();
  op("GetTupleElementOp", "get_tuple_element")
      .operand("tuple", tupleOf(AnyType))
      .attribute("index", I32Attr)
      .result("result", AnyType);

  // In a graph region the order of operations carries no meaning, so a value may be used above the
  // line that defines it.
  op("GraphRegionOp", "graph_region")
      .region("region")
      .implements("RegionKindInterface", {{"getRegionKind", "return RegionKind::Graph;"}})
      .form("attr-dict-with-keyword region");

  op("FoldToCallOp", "fold_to_call_op").attribute("callee", FlatSymbolRefAttr).canonicalizer();
  // The signature is read from the function type of the result, not from the block arguments. For
  // a result of type (i32) -> f32 the argument types are i32 and the result types f32, so body has
  // to be kept in step with that type.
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
