/*
 * Defines more operations for rewrite patterns: chain links, operations that mix operands with
 * attributes, inputs for patterns that call C++ functions, and operations on buffers. One static
 * Definitions object takes the lambda with all definitions, which start with op or chainLink and
 * grow by chained calls.
 */
#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  op("OpFuncRef", "op_funcref");
  op("OpH", "op_h").operand("", I32);
  op("OpI", "op_i").operand("", I32);
  chainLink("OpG", "op_g", 1);
  chainLink("OpJ", "op_j", 0);
  chainLink("OpK", "op_k", 0);
  chainLink("OpM", "op_m", 1).attribute("optional_attr", optional(I32Attr));
  chainLink("OpN", "op_n", 2);
  chainLink("OpO", "op_o", 1);

  // The order of these calls matters: input1, attr1, input2, attr2. With the operands grouped
  // together, nothing would be interleaved any more.
  for (std::string number : {"1", "2"})
    op("OpInterleavedOperandAttribute" + number, "interleaved_operand_attr" + number)
        .operand("input1", I32)
        .attribute("attr1", I64Attr)
        .operand("input2", I32)
        .attribute("attr2", I64Attr);

  // What patterns hand to functions of their own.
  chainLink("OpNativeCodeCall1", "native_code_call1", 2)
      .attribute("choice", BoolAttr)
      .attribute("attr1", I64Attr)
      .attribute("attr2", I64Attr);
  chainLink("OpNativeCodeCall2", "native_code_call2", 1).attribute("attr", I64ArrayAttr);
  chainLink("OpNativeCodeCall3", "native_code_call3", 1);
  op("OpNativeCodeCall4", "native_code_call4")
      .operand("input1", AnyType)
      .result("output1", I32)
      .result("output2", I32);
  for (std::string number : {"5", "6"})
    op("OpNativeCodeCall" + number, "native_code_call" + number)
        .operand("input1", I32)
        .operand("input2", I32)
        .result("output1", I32)
        .result("output2", I32);
  chainLink("OpNativeCodeCall7", "native_code_call7", 1);

  // Buffers whose layouts may be brought to a normal form, or not.
  const TypeConstraint buffer = memrefOf(AnyType);
  // OpNonNorm and OpNorm take the same two buffers and differ only in the trait
  // MemRefsNormalizable, so the first shows what happens to an operation that does not allow its
  // layouts to be normalized.
  op("OpNonNorm", "op_nonnorm").operand("X", buffer).operand("Y", buffer);
  op("OpNorm", "op_norm").operand("X", buffer).operand("Y", buffer).traits(MemRefsNormalizable);
  op("OpNormRet", "op_norm_ret")
      .operand("X", buffer)
      .result("Y", buffer)
      .result("Z", buffer)
      .traits(MemRefsNormalizable);
};
