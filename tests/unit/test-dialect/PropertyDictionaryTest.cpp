/*
 * Parses short dictionary texts, hands them to the static setters of operation classes and
 * compares the reported error. `convert` does this with a given setter and existing properties,
 * while `convertParsed` starts from new properties and uses the setter for parsed text, which also
 * refuses unknown keys. The last test checks getters and hashes. No operation is created here,
 * because the property structs work on their own.
 */
#include <gtest/gtest.h>

#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/Context.h"
#include "pyxo/text/Parser.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/Properties.h"
#include "test-dialect/ops/syntax/OptionalAttributes.h"
#include "tests/unit/pyxo/CollectedErrors.h"

// Tests how the properties of operations are set from dictionaries.

using namespace pyxo;
using namespace test;

namespace {

class PropertyDictionaryTest : public testing::Test {
protected:
  PropertyDictionaryTest() { context.getOrLoadDialect<TestDialect>(); }

  /// Sets `properties` from a dictionary. Returns the error, or an empty text on success.
  template <class Properties>
  std::string convert(dosk::LogicalResult (*set)(Properties &, Attribute, EmitErrorFn),
                      Properties &properties, dosk::StringRef text) {
    // One collector serves the whole test, so an older error would otherwise be returned as the
    // result of this call.
    errors.clear();
    // The setter gets a function that starts a diagnostic, and the message reaches `errors`
    // through the context.
    auto report = [&] { return emitError(UnknownLoc::get(&context)); };
    bool isConverted = succeeded(set(properties, parseAttribute(&context, text), report));
    // A failure without a message, or a message without a failure, is caught here, whatever the
    // caller compares.
    EXPECT_EQ(isConverted, errors.empty()) << text;
    return errors.empty() ? "" : errors.front();
  }
  /// Converts a dictionary in the way that the custom form of `OpT` does. Returns the same as `convert`.
  template <class OpT>
  std::string convertParsed(dosk::StringRef text) {
    typename OpT::Properties properties;
    return convert(&OpT::setPropertiesFromParsedAttr, properties, text);
  }

  PYXOContext context;
  CollectedErrors errors{context};
};

TEST_F(PropertyDictionaryTest, DictionariesInTextContainTheRemainingProperties) {
  EXPECT_EQ(convertParsed<TestOpWithVersionedProperties>("{prop = {value1 = 1 : i32, value2 = true}}"), "");
  EXPECT_EQ(convertParsed<TestOpWithVersionedProperties>("{}"),
            "expected key entry for prop in DictionaryAttr to set Properties.");
  EXPECT_EQ(convertParsed<TestOpWithPropertiesAndAttr>("{rhs = 1}"), "");
  // The same `rhs` was accepted above, so the added `lhs` is what makes this dictionary fail.
  EXPECT_EQ(convertParsed<TestOpWithPropertiesAndAttr>("{lhs = 1 : i32, rhs = 1}"),
            "unknown key 'lhs' when parsing properties dictionary");
  // The form of this operation has no dictionary, so only C++ code can pass one.
  EXPECT_EQ(convertParsed<FormatOptAttrAOp>("{opt_attr = 1}"), "");
  EXPECT_EQ(convertParsed<FormatOptAttrAOp>("{opt_attr = 1, x}"),
            "unknown key 'x' when parsing properties dictionary");
  EXPECT_EQ(convertParsed<TestOpWithProperties>("{a = 1}"),
            "expected key entry for b in DictionaryAttr to set Properties.");
}

TEST_F(PropertyDictionaryTest, AFailureDoesntChangeTheProperty) {
  TestOpWithOptionalProperties::Properties optional;
  optional.simple = 2;
  optional.nested = 3;
  // The last text has a valid `simple` and fails one level deeper, in `nested`. Its `simple`
  // equals the old value, so the check for 2 holds whether or not it is stored before the failure.
  for (const char *text : {"{simple = [\"x\"]}", "{simple = [1, 2]}", "{simple = [2], nested = [[\"x\"]]}"})
    EXPECT_NE(convert(&TestOpWithOptionalProperties::setPropertiesFromAttr, optional, text), "");
  EXPECT_EQ(optional.simple, 2);
  EXPECT_EQ(optional.nested, 3);

  TestOpWithArrayProperties::Properties lists;
  lists.ints = {1, 2};
  lists.nested = {{3}};
  // The first element is valid and the second isn't. The old list must survive, so the setter
  // can't write elements into the property while it still converts others.
  EXPECT_NE(convert(&TestOpWithArrayProperties::setPropertiesFromAttr, lists, "{ints = [4, \"x\"]}"), "");
  EXPECT_NE(
      convert(&TestOpWithArrayProperties::setPropertiesFromAttr, lists, "{nested = [[4 : i32], [true, []]]}"),
      "");
  EXPECT_EQ(lists.ints, (dosk::SmallVector<int64_t>{1, 2}));
  // The refused text has two inner lists and the old value has one, so the size shows which of
  // them is stored.
  EXPECT_EQ(lists.nested.size(), 1u);
}

TEST_F(PropertyDictionaryTest, PropertiesAreReadAndHashedLikeTheirValues) {
  TestOpWithProperties::Properties properties;
  properties.b = StringAttr::get(&context, "b");
  properties.setA(1);
  properties.setC("c");
  properties.setFlag(true);
  int64_t array[] = {2, 3};
  int32_t array32[] = {4};
  properties.setArray(array);
  properties.setArray32(array32);
  // `hash_combine` depends on the order of its arguments, so this list must follow the order that
  // the operation uses.
  EXPECT_EQ(TestOpWithProperties::computePropertiesHash(properties),
            dosk::hash_combine(properties.b, properties.getA(), properties.getC(), properties.getFlag(),
                               properties.getArray(), properties.getArray32()));
  EXPECT_EQ(properties.getC(), "c");

  TestOpWithArrayProperties::Properties lists;
  lists.setInts(array);
  // An empty inner list here and an option without a value below make sure that such elements are
  // hashed too. Properties that aren't set enter the hash with their default values.
  lists.nested = {{4}, {}};
  lists.setExplicitOptions({std::nullopt, 5});
  EXPECT_EQ(TestOpWithArrayProperties::computePropertiesHash(lists),
            dosk::hash_combine(lists.getInts(), lists.getStrings(), lists.getNested(), lists.getOpt(),
                               lists.getExplicitOptions(), lists.getExplicitUnits(), lists.getHasDefault()));
}

}  // namespace
