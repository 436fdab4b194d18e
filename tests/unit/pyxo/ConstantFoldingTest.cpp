/*
 * Folds float constants with functions that return integers and compares each result with an
 * attribute parsed from text. A table drives one loop: an empty right text selects the unary fold,
 * and an empty result stands for a refusal.
 */
#include "pyxo/ir/ConstantFolding.h"

#include <gtest/gtest.h>

#include "pyxo/ir/Context.h"
#include "pyxo/text/Parser.h"

using namespace pyxo;
using dosk::APFloat;
using dosk::APInt;

TEST(ConstantFoldingTest, FoldsFloatsToIntegers) {
  PYXOContext context;
  // The widths have to match the expected element types, si32 and i1, because these functions
  // build the result values themselves.
  auto isNegative = [](const APFloat &value) { return APInt(32, value.isNegative()); };
  auto isLess = [](const APFloat &left, const APFloat &right) { return APInt(1, left.compare(right) < 0); };
  // If `right` is set, the case computes whether `left` is less than `right`. Otherwise, it computes whether
  // `left` is negative.
  struct {
    // Refused are, among others, a missing or non-integer result type, integer operands, and
    // shapes or float types that differ: two elements don't fold into tensor<3xsi32> or
    // tensor<1xsi32>. Splats fold into a splat, while a splat and a list are folded element by
    // element.
    const char *left, *right, *type, *result;
  } cases[] = {
      {"-2.5 : f32", "", "si32", "1 : si32"},
      {"-2.5 : f32", "", "", ""},
      {"-2.5 : f32", "", "f32", ""},
      {"3 : i32", "", "si32", ""},
      {"dense<-2.5> : tensor<4xf32>", "", "tensor<4xsi32>", "dense<1> : tensor<4xsi32>"},
      {"dense<[1.0, -1.0]> : tensor<2xf32>", "", "tensor<2xsi32>", "dense<[0, 1]> : tensor<2xsi32>"},
      {"dense<[1.0, -1.0]> : tensor<2xf32>", "", "tensor<3xsi32>", ""},
      {"dense<[1.0, -1.0]> : tensor<2xf32>", "", "tensor<1xsi32>", ""},
      {"dense<> : tensor<0xf32>", "", "tensor<0xsi32>", "dense<> : tensor<0xsi32>"},
      {"dense<[1, -1]> : tensor<2xi32>", "", "tensor<2xsi32>", ""},
      {"dense<1> : tensor<2xi32>", "", "tensor<2xsi32>", ""},
      {"1.0 : f32", "2.0 : f32", "i1", "true"},
      {"1.0 : f32", "2.0 : f64", "i1", ""},
      {"1.0 : f32", "dense<2.0> : tensor<2xf32>", "i1", ""},
      {"dense<1.0> : tensor<2xf32>", "dense<2.0> : tensor<2xf32>", "tensor<2xi1>",
       "dense<true> : tensor<2xi1>"},
      {"dense<1.0> : tensor<2xf32>", "dense<[2.0, 1.0]> : tensor<2xf32>", "tensor<2xi1>",
       "dense<[true, false]> : tensor<2xi1>"},
  };
  for (const auto &[left, right, type, result] : cases) {
    SCOPED_TRACE(std::string(left) + " " + right);
    // An empty text becomes a null attribute, so one comparison covers both folded and refused
    // cases.
    auto parse = [&](dosk::StringRef text) {
      return text.empty() ? Attribute() : parseAttribute(&context, text);
    };
    Attribute operand = parse(left);
    ASSERT_TRUE(operand);
    Type resultType = *type ? parseType(&context, type) : Type();
    EXPECT_EQ(*right ? constFoldBinaryOp(operand, parse(right), resultType, isLess)
                     : constFoldUnaryOp(operand, resultType, isNegative),
              parse(result));
  }
}
