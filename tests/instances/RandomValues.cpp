/*
 * Fills the pool of types and attributes from which random parameters are drawn. The constructor
 * parses the two lists of texts, adds the numbers of enumeration cases, and then records how many
 * attributes there are. Attributes that add() appends later lie behind this mark, so
 * chooseAttribute can prefer the literals before it.
 */
#include "tests/instances/RandomValues.h"

#include "pyxo/text/Parser.h"
#include "tests/instances/Classes.h"

namespace pyxo::tests {

// If no type from here or from add() has the class that a parameter needs, choose() returns a null
// handle.
static constexpr dosk::StringRef typeTexts[] = {
    "i1",
    "i8",
    "i16",
    "i32",
    "i64",
    "si32",
    "ui32",
    "ui64",
    "index",
    "f32",
    "f64",
    "f80",
    "none",
    "token",
    "complex<f64>",
    "tuple<>",
    "tuple<i32, f32>",
    "tuple<tuple<i32>, i32>",
    "() -> ()",
    "(i32) -> f32",
    "tensor<f32>",
    "tensor<2xi1>",
    "tensor<2xi32>",
    "tensor<2xsi32>",
    "tensor<2xi64>",
    "tensor<2xf32>",
    "tensor<2x?xf32>",
    "tensor<*xf32>",
    "vector<4xi32>",
    "memref<2xf32>",
    "memref<2x2xi32>",
    "memref<?xi32, 1>",
    "memref<*xi32>",
};

// Some numbers occur with several types, such as 1 as i8, i16, i32 and i64, because a constraint
// can accept one width and reject the others.
static constexpr dosk::StringRef attributeTexts[] = {
    "0 : i8",
    "1 : i8",
    "1 : i16",
    "1 : i32",
    "-1 : i32",
    "5 : i32",
    "5 : i64",
    "0 : i64",
    "1 : i64",
    "1 : si32",
    "4 : ui32",
    "2 : index",
    "1.5 : f32",
    "0.1 : f64",
    "0x7FC00000 : f32",
    "true",
    "false",
    "unit",
    "\"\"",
    "\"word\"",
    "\"two words\"",
    "\"quote\\22\\0A\"",
    "\"typed\" : i32",
    "@symbol",
    "@\"odd symbol\"",
    "@outer::@inner",
    "i64",
    "f32",
    "memref<2xf32>",
    "(i32) -> i32",
    "#test.nested_alias<\"inner\">",
    "[]",
    "[1, 2]",
    "[1, 0]",
    "[1 : i32, 2 : i32]",
    "[\"a\", \"b c\"]",
    "[i32, f32]",
    "[[1, 2], []]",
    "{}",
    "{a = 1, \"b c\" = \"d\"}",
    "[{}, {a = 1}]",
    "dense_array<i1, [true]>",
    "dense_array<i8, [1, -2]>",
    "dense_array<i16, []>",
    "dense_array<i32, [1, 2]>",
    "dense_array<i64, [3, 3]>",
    "dense_array<i64, [1, 3]>",
    "dense_array<f32, [0.5]>",
    "dense_array<f64, [0.5]>",
    "dense<1> : tensor<2xi32>",
    "dense<[[1, 2], [3, 4]]> : tensor<2x2xi32>",
    "dense<1.5> : tensor<2xf32>",
    "dense<0> : tensor<2xindex>",
    "dense<\"a\"> : tensor<2x!test.smpla>",
    "affine_map<(d0) -> (d0)>",
    "name_loc<\"place\", unknown_loc>",
    "unknown_loc",
};

RandomValues::RandomValues(PYXOContext *context) {
  for (dosk::StringRef text : typeTexts)
    types.push_back(parseType(context, text));
  for (dosk::StringRef text : attributeTexts)
    attributes.push_back(parseAttribute(context, text));
  for (const EnumerationDescription *enumeration : enumerations)
    for (const EnumerationCase &entry : enumeration->cases) {
      Attribute number = detail::convertFromEnumeration(*enumeration, context, entry.value);
      // A number that a text or an earlier case has already added is skipped, because a duplicate
      // would be chosen more often than the others.
      if (std::find(attributes.begin(), attributes.end(), number) == attributes.end())
        attributes.push_back(number);
    }
  // Must stay behind the loops, or the numbers of the cases would not count as literals.
  literalCount = attributes.size();
}

}  // namespace pyxo::tests
