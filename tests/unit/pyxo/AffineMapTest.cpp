/*
 * Checks affine maps: their normal form, composition with numbers, inversion, and the strides and
 * offset that they give to a buffer. Most tests parse a map from text and compare it with another
 * parsed map, so they rely on equal maps comparing equal however their sums were written. The last
 * test builds a very long buffer type to check that an identity layout stays cheap.
 */
#include "pyxo/ir/AffineMap.h"

#include <gtest/gtest.h>

#include "pyxo/interfaces/ShapedType.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/text/Parser.h"

namespace pyxo {
namespace {

class AffineMapTest : public testing::Test {
protected:
  AffineMap parse(std::string text) {
    Attribute attribute = parseAttribute(&context, "affine_map<" + text + ">");
    EXPECT_TRUE(attribute) << text;
    // A text that can't be parsed fails the test but gives a null map, so the caller goes on.
    return attribute ? cast<AffineMapAttr>(attribute).getValue() : AffineMap();
  }

  PYXOContext context;
};

TEST_F(AffineMapTest, EquivalentSumsGiveTheSameMap) {
  AffineMap map = parse("(d0, s0) -> (2 * d0 + s0 + 3)");
  // Terms with the same input are added up and those with factor 0 vanish: d0 + d0 is 2 * d0, and
  // 1 + 2 is 3.
  EXPECT_EQ(parse("(d0, s0) -> (s0 + d0 + 1 + d0 + 0 * s0 + 2)"), map);
  // The second input is a dimension here and a symbol above, which makes the maps differ.
  EXPECT_NE(parse("(d0, d1) -> (2 * d0 + d1 + 3)"), map);
  // 2 * 5 + 7 + 3 = 20. Dimensions come first in the inputs, then symbols.
  EXPECT_EQ(map.compose({5, 7}), (dosk::SmallVector<int64_t>{20}));
  EXPECT_EQ(parse("(d0) -> (d0 + -1 * d0)"), parse("(d0) -> (0)"));
}

TEST_F(AffineMapTest, InputsAreThoseOfTheMap) {
  // A term holds the result, the input and the factor. Inputs count dimensions before symbols, so
  // input 2 of a map with two dimensions is s0.
  AffineTerm terms[] = {{0, 2, 1}, {1, 0, 1}, {1, AffineTerm::constant, 1}};
  EXPECT_EQ(AffineMap::get(&context, 2, 1, 2, terms), parse("(d0, d1, s0) -> (s0, d0 + 1)"));
  // Without a symbol, input 2 doesn't exist; with a single result, result 1 in the next check
  // doesn't.
  EXPECT_DEATH(AffineMap::get(&context, 2, 0, 2, terms), "an input or result that the map doesn't have");
  EXPECT_DEATH(AffineMap::get(&context, 2, 1, 1, terms), "an input or result that the map doesn't have");
  EXPECT_DEATH(parse("(d0, d1) -> (d1)").compose({1}), "is given fewer inputs than it has");
}

TEST_F(AffineMapTest, RecognisesIdentitiesAndPermutations) {
  struct Case {
    const char *text;
    bool isIdentity;
    bool isProjected;
  } cases[] = {
      {"(d0, d1) -> (d0, d1)", true, true},
      {"(d0, d1) -> (d1, d0)", false, true},
      {"(d0, d1) -> (d1)", false, true},
      {"(d0, d1) -> (d0, d0)", false, false},
      {"(d0, d1) -> (d0 + 1, d1)", false, false},
      {"(d0, d1) -> (d0 + d1, 0)", false, false},
      {"(d0) -> (2 * d0)", false, false},
      {"(d0) -> (1)", false, false},
      {"(d0, s0) -> (d0)", false, false},
      {"(d0) -> ()", false, false},
      {"() -> ()", true, false},
  };
  // A projected permutation may leave out dimensions but not repeat them, scale them or have
  // symbols. A map without results isn't one, although "() -> ()" is an identity.
  for (const Case &test : cases) {
    AffineMap map = parse(test.text);
    EXPECT_EQ(map.isIdentity(), test.isIdentity) << test.text;
    EXPECT_EQ(map.isProjectedPermutation(), test.isProjected) << test.text;
  }
}

TEST_F(AffineMapTest, InversePermutationFindsTheResultOfEachDimension) {
  AffineMap joined =
      concatAffineMaps({parse("(d0, d1, d2) -> (d2, d0 + d1)"), parse("(d0, d1, d2) -> (d1, d2, d0)")});
  EXPECT_EQ(joined, parse("(d0, d1, d2) -> (d2, d0 + d1, d1, d2, d0)"));
  // The results of the joined map are numbered from 0: d0 is result 4, d1 is result 2, and d2 is
  // results 0 and 3, of which the first counts. The sum in result 1 is skipped.
  EXPECT_EQ(inversePermutation(joined), parse("(d0, d1, d2, d3, d4) -> (d4, d2, d0)"));
  // No result gives d1, so there is no inverse. The maps in the next check have different numbers
  // of dimensions and can't be joined.
  EXPECT_FALSE(inversePermutation(parse("(d0, d1) -> (d0)")));
  EXPECT_FALSE(concatAffineMaps({parse("(d0) -> (d0)"), parse("(d0, d1) -> (d0)")}));
}

TEST_F(AffineMapTest, ComputesStridesAndOffset) {
  constexpr int64_t unknown = ShapedType::kDynamic;
  struct Case {
    const char *text;
    dosk::SmallVector<int64_t> strides;
    int64_t offset;
  } cases[] = {
      {"(d0, d1) -> (d0, d1)", {5, 1}, 0},
      {"(d0, d1) -> (10 * d0 + 2 * d1 + 4)", {10, 2}, 4},
      {"(d0, d1, s0) -> (d1 + s0)", {0, 1}, unknown},
  };
  // With one result per dimension, strides follow from the sizes {unknown, 5}: 1 for the last
  // dimension and 5 for the first. With a single result, the factors are the strides and the
  // constant is the offset, which a symbol makes unknown.
  for (const Case &test : cases) {
    dosk::SmallVector<int64_t> strides;
    int64_t offset = -1;
    EXPECT_TRUE(
        succeeded(detail::getAffineMapStridesAndOffset(parse(test.text), {unknown, 5}, strides, offset)));
    EXPECT_EQ(strides, test.strides) << test.text;
    EXPECT_EQ(offset, test.offset) << test.text;
  }
  dosk::SmallVector<int64_t> strides;
  int64_t offset;
  EXPECT_TRUE(succeeded(detail::getAffineMapStridesAndOffset(parse("(d0, d1, d2) -> (d0, d1, d2)"),
                                                             {2, unknown, 3}, strides, offset)));
  // From the back: 1, then the size 3, then 3 times an unknown size, which is unknown. The first
  // size, 2, has no influence.
  EXPECT_EQ(strides, (dosk::SmallVector<int64_t>{unknown, 3, 1}));
  // Two results fit neither a single sum nor a shape with one dimension.
  EXPECT_TRUE(failed(detail::getAffineMapStridesAndOffset(parse("(d0) -> (d0, d0)"), {2}, strides, offset)));
}

/// The memory of a map grows with the length of its text, not with the number of its inputs times its
/// results.
TEST_F(AffineMapTest, IdentityLayoutsOfLongShapesNeedLittleMemory) {
  // A full table of factors would need 200000 * 200000 entries, which is 40 billion.
  std::vector<int64_t> shape(200000, 1);
  Type element = IntegerType::get(&context, 8);
  MemRefType type = MemRefType::get(shape, element);
  EXPECT_TRUE(type.hasIdentityLayout());
  EXPECT_EQ(MemRefType::get(shape, element, type.getLayout()), type);
}

}  // namespace
}  // namespace pyxo
