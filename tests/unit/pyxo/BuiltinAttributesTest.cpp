/*
 * Checks the built-in attributes, and the built-in types as far as they are made of parts.
 * Attributes are built through the get functions and compared with others that are built
 * differently or parsed from text; this works because equal attributes of one context compare
 * equal. Further tests read values back as numbers, look up dictionary entries, and take
 * attributes and types apart to rebuild them with other parts. Wrong use by a caller is expected
 * to end the program with a message, while parts that don't fit give null.
 */
#include "pyxo/ir/BuiltinAttributes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "pyxo/interfaces/ElementsAttr.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/NamedAttrList.h"
#include "pyxo/text/Parser.h"

namespace pyxo {
namespace {

using dosk::APFloat;
using dosk::APInt;
using dosk::StringRef;

class BuiltinAttributesTest : public testing::Test {
protected:
  // Fails the test on a faulty text but still returns the null attribute, so the caller goes on.
  // parseAsType does the same.
  Attribute parse(StringRef text) {
    Attribute attribute = parseAttribute(&context, text);
    EXPECT_TRUE(attribute) << text.str();
    return attribute;
  }
  Type parseAsType(StringRef text) {
    Type type = parseType(&context, text);
    EXPECT_TRUE(type) << text.str();
    return type;
  }

  // Must be declared before the types, because members are initialised in the order of their
  // declaration and the types are created in this context.
  PYXOContext context;
  Type i1 = IntegerType::get(&context, 1);
  Type i8 = IntegerType::get(&context, 8);
  Type i32 = IntegerType::get(&context, 32);
  Type i64 = IntegerType::get(&context, 64);
  Type i128 = IntegerType::get(&context, 128);
  Type index = IndexType::get(&context);
  Type f32 = Float32Type::get(&context);
  Type f64 = Float64Type::get(&context);
};

TEST_F(BuiltinAttributesTest, EqualAttributesAreUniqued) {
  StringAttr a = StringAttr::get(&context, "a");
  StringAttr b = StringAttr::get(&context, "b");
  Attribute unit = UnitAttr::get(&context);
  ShapedType integers = parseAsType("tensor<2xi32>");
  ShapedType bits = parseAsType("tensor<2xi1>");
  ShapedType texts = parseAsType("tensor<2xnone>");
  // Eight bytes are two elements of 32 bits. Raw zeros must give the same constant as the number
  // 0.
  const char zeros[8] = {};
  // One byte for each of the two elements of type i1. With all bits set, a byte reads as true,
  // like the 1-bit number 1.
  const char allBits[] = {'\xff', '\xff'};

  // The pairs show how values are brought to the width of their type. An 8-bit 255 becomes -1 in
  // i32, since its sign is extended, but an 8-bit 200 stays 200 in ui64 and ui128. Surplus bits
  // are cut off: 3 becomes true in i1. Dictionaries ignore the order of their entries, and of two
  // entries named "b" the first counts. A list of equal elements is the same constant as one that
  // is made from the single value.
  const std::pair<Attribute, Attribute> pairs[] = {
      {IntegerAttr::get(i32, -1), IntegerAttr::get(i32, 4294967295)},
      {IntegerAttr::get(i32, -1), IntegerAttr::get(i32, APInt(8, 255))},
      {IntegerAttr::get(i32, 7), parse("7 : i32")},
      {IntegerAttr::get(parseAsType("ui64"), APInt(8, 200)), parse("200 : ui64")},
      {IntegerAttr::get(parseAsType("ui128"), APInt(8, 200)), parse("200 : ui128")},
      {DenseElementsAttr::get(parseAsType("tensor<2xui64>"), APInt(8, 200)),
       parse("dense<200> : tensor<2xui64>")},
      {IntegerAttr::get(i128, -1), IntegerAttr::get(i128, ~APInt(128, 0))},
      {IntegerAttr::get(index, -1), IntegerAttr::get(index, APInt(65, -1, true))},
      {IntegerAttr::get(i1, 3), BoolAttr::get(&context, true)},
      {FloatAttr::get(f32, 0.1), FloatAttr::get(f32, APFloat(0.1))},
      {FloatAttr::get(f64, 1.5), parse("1.5 : f64")},
      {StringAttr::get(&context, "a"), parse("\"a\"")},
      {DictionaryAttr::get(&context, {{b, a}, {a, b}}), DictionaryAttr::get(&context, {{a, b}, {b, a}})},
      {DictionaryAttr::get(&context, {{b, a}, {a, b}, {b, unit}}), parse("{a = \"b\", b = \"a\"}")},
      {DictionaryAttr::get(&context), parse("{}")},
      {DenseI32ArrayAttr::get(&context, {1, 2}), parse("dense_array<i32, [1, 2]>")},
      {DenseElementsAttr::get(integers, {APInt(32, 5), APInt(32, 5)}),
       DenseElementsAttr::get(integers, APInt(32, 5))},
      {DenseElementsAttr::get(integers, APInt(32, 0)),
       DenseElementsAttr::getRawIntOrFloat(integers, zeros, 4, true, true)},
      {DenseElementsAttr::get(bits, APInt(1, 1)), DenseElementsAttr::getFromRawBuffer(bits, allBits)},
      {DenseElementsAttr::get(texts, {StringRef("x"), StringRef("x")}),
       DenseElementsAttr::get(texts, StringRef("x"))},
  };
  for (const auto &[left, right] : pairs)
    EXPECT_EQ(left, right);
}

/// If a part of an attribute is replaced, the result is either a valid attribute or null.
TEST_F(BuiltinAttributesTest, NewPartsAreUsedOrRefused) {
  // Each row has an attribute, the type to put into it and the expected result, where an empty
  // text stands for null. A constant with a list of elements takes another shape with the same
  // number of elements, and one with a single repeated value takes another number too. A different
  // element type, an unknown size or a type without a shape is refused.
  const char *const types[][3] = {
      {"1 : i32", "i32", "1 : i32"},
      {"1 : i32", "i64", ""},
      {"1.5 : f32", "f64", ""},
      {"dense<[1, -2]> : tensor<2xi32>", "tensor<1x2xi32>", "dense<[[1, -2]]> : tensor<1x2xi32>"},
      {"dense<1> : tensor<2xi32>", "vector<5xi32>", "dense<1> : vector<5xi32>"},
      {"dense<[1, 2]> : tensor<2xi32>", "tensor<2xi64>", ""},
      {"dense<[1, 2]> : tensor<2xi32>", "tensor<3xi32>", ""},
      {"dense<[1, 2]> : tensor<2xi32>", "tensor<?xi32>", ""},
      {"dense<[1, 2]> : tensor<2xi32>", "i32", ""},
      {"dense<[\"a\", \"b\"]> : tensor<2xnone>", "i32", ""},
  };
  // These attributes have their type as the one part to replace, so the list of new attributes is
  // empty.
  for (const auto &[before, type, after] : types)
    EXPECT_EQ(parse(before).replaceImmediateSubElements({}, parseAsType(type)),
              *after ? parse(after) : Attribute())
        << before << " as " << type;

  // An integer is neither a name, a symbol nor a location, so it fits none of the parts below.
  Attribute number = parse("1 : i32");
  for (const char *text : {"@a", "@a::@b", "fused_loc<[unknown_loc, source_loc<\"file\", 1, 2>]>",
                           "source_loc<\"file\", 1, 2>", "name_loc<\"a\", unknown_loc>"}) {
    std::vector<Attribute> parts;
    parse(text).walkImmediateSubElements([&](Attribute part) { parts.push_back(part); }, [](Type) {});
    // Replaces one part at a time and leaves the others valid, so that a refusal must come from
    // the check of that part.
    for (size_t i = 0; i < parts.size(); ++i) {
      std::vector<Attribute> changed = parts;
      changed[i] = number;
      EXPECT_FALSE(parse(text).replaceImmediateSubElements(changed, {})) << text;
    }
  }
}

TEST_F(BuiltinAttributesTest, DifferentAttributesStayDifferent) {
  // Floats are told apart by their bits, not by comparing numbers: 0.0 and -0.0 differ although
  // they are equal as numbers, and a NaN attribute equals itself although NaN is unequal to
  // itself.
  double nan = std::numeric_limits<double>::quiet_NaN();
  // Several entries differ in one detail: the same number in another type, the sign of a zero, or
  // the upper word of a 128-bit integer, where {1, 1} is 2^64 + 1 and shares its lower word with
  // 1. An array that holds a null attribute also differs from an array without elements.
  const Attribute attributes[] = {
      IntegerAttr::get(i1, 1),
      IntegerAttr::get(i8, 1),
      IntegerAttr::get(index, 1),
      IntegerAttr::get(IntegerType::get(&context, 8, IntegerType::Unsigned), 1),
      IntegerAttr::get(i128, APInt(128, {1, 1})),
      IntegerAttr::get(i128, 1),
      UnitAttr::get(&context),
      FloatAttr::get(f64, 0.0),
      FloatAttr::get(f64, -0.0),
      FloatAttr::get(f64, nan),
      FloatAttr::get(f64, -nan),
      FloatAttr::get(f32, 0.0),
      StringAttr::get(&context, ""),
      StringAttr::get(&context, StringRef("\0", 1)),
      StringAttr::get("", i8),
      ArrayAttr::get(&context, {}),
      ArrayAttr::get(&context, Attribute()),
      DictionaryAttr::get(&context),
      DenseF64ArrayAttr::get(&context, 0.0),
      DenseF64ArrayAttr::get(&context, -0.0),
      DenseI64ArrayAttr::get(&context, 0),
      DenseI64ArrayAttr::get(&context, {}),
      DenseI8ArrayAttr::get(&context, {}),
      SymbolRefAttr::get(&context, ""),
  };
  // Also compares each entry with itself. The addresses tell whether both are the same entry,
  // which is the one case where the attributes may be equal.
  for (const Attribute &left : attributes)
    for (const Attribute &right : attributes)
      EXPECT_EQ(&left == &right, left == right) << &left - attributes << " and " << &right - attributes;
}

TEST_F(BuiltinAttributesTest, IntegersOfAllTypesCanBeRead) {
  // The value is cut to the width of the type and then read in both ways. For i8, 200 reads as 200
  // - 256 = -56 when signed, and ui8 gives the same, since the reading function decides, not the
  // type. The single bit of i1 is its sign, so 1 reads as -1. A type of width 0 has just the value
  // 0. For i33, -1 has 33 set bits, which is 0x1FFFFFFFF. For i200, the lowest 64 bits are
  // returned.
  struct Case {
    const char *type;
    int64_t value;
    int64_t asSigned;
    uint64_t asUnsigned;
  } cases[] = {
      {"i8", 200, -56, 200},
      {"ui8", 200, -56, 200},
      {"i1", 1, -1, 1},
      {"i0", 1, 0, 0},
      {"i33", -1, -1, 0x1FFFFFFFF},
      {"index", -1, -1, UINT64_MAX},
      {"i200", -2, -2, UINT64_MAX - 1},
  };
  for (const Case &test : cases) {
    IntegerAttr attribute = IntegerAttr::get(parseAsType(test.type), test.value);
    EXPECT_EQ(attribute.getInt(), test.asSigned) << test.type;
    EXPECT_EQ(attribute.getUInt(), test.asUnsigned) << test.type;
    EXPECT_EQ(attribute.getValue().getSExtValue(), test.asSigned) << test.type;
    // The value has the width of the type, so making an attribute from it again must lose nothing.
    EXPECT_EQ(IntegerAttr::get(attribute.getType(), attribute.getValue()), attribute) << test.type;
  }
}

TEST_F(BuiltinAttributesTest, SomeClassesAlsoCheckTheTypeOrTheParts) {
  // A bool is an integer attribute whose type is i1 without a sign. Neither another width nor a
  // signed type of width 1 will do.
  EXPECT_TRUE(isa<BoolAttr>(IntegerAttr::get(i1, 0)));
  EXPECT_FALSE(isa<BoolAttr>(IntegerAttr::get(i8, 0)));
  EXPECT_FALSE(isa<BoolAttr>(IntegerAttr::get(IntegerType::get(&context, 1, IntegerType::Signed), 0)));

  FlatSymbolRefAttr inner = FlatSymbolRefAttr::get(&context, "b");
  // A flat reference has no nested parts. This one has the nested name "b", so it isn't flat.
  SymbolRefAttr nested = SymbolRefAttr::get(&context, "a", inner);
  EXPECT_TRUE(isa<FlatSymbolRefAttr>(Attribute(inner)));
  EXPECT_FALSE(isa<FlatSymbolRefAttr>(Attribute(nested)));

  // Elements of type index count as integers, like those of integer types.
  Attribute numbers = DenseElementsAttr::get(ShapedType(parseAsType("vector<2xindex>")), APInt(64, 1));
  Attribute floats = DenseElementsAttr::get(ShapedType(parseAsType("vector<2xf32>")), APFloat(1.0f));
  EXPECT_TRUE(isa<DenseIntElementsAttr>(numbers) && !isa<DenseFPElementsAttr>(numbers));
  EXPECT_TRUE(isa<DenseFPElementsAttr>(floats) && !isa<DenseIntElementsAttr>(floats));
  // With several classes, isa is true if one of them fits.
  EXPECT_TRUE((isa<DenseElementsAttr, DenseStringElementsAttr>(floats)));
}

TEST_F(BuiltinAttributesTest, DictionariesFindTheirEntries) {
  // Long dictionaries use another search algorithm than short ones.
  for (int count : {1, 5, 40}) {
    NamedAttrList entries;
    // Adds the entries from the highest number down, so the dictionary has to sort them. By text,
    // "name10" comes before "name2", so the order of the numbers wouldn't do either.
    for (int i = count; i-- > 0;)
      entries.append("name" + std::to_string(i), IntegerAttr::get(i32, i));
    DictionaryAttr dictionary = entries.getDictionary(&context);
    for (int i = 0; i < count; ++i) {
      std::string name = "name" + std::to_string(i);
      EXPECT_EQ(dictionary.get(name), IntegerAttr::get(i32, i));
      EXPECT_EQ(dictionary.get(StringAttr::get(&context, name)), IntegerAttr::get(i32, i));
    }
    // "name" sorts before the names of the entries and "zzz" after them, so both ends of the
    // search are covered.
    EXPECT_FALSE(dictionary.get("name"));
    EXPECT_FALSE(dictionary.get(StringAttr::get(&context, "zzz")));
  }
}

TEST_F(BuiltinAttributesTest, AttributeListsReplaceEntriesAndFindDuplicates) {
  StringAttr a = StringAttr::get(&context, "a");
  StringAttr b = StringAttr::get(&context, "b");
  NamedAttrList entries;
  entries.append(b, a);
  // set returns the value that it replaces, or null if the name is new.
  EXPECT_EQ(entries.set(a, a), Attribute());
  EXPECT_EQ(entries.set(b, b), a);
  EXPECT_EQ(entries.getDictionary(&context), parse("{a = \"a\", b = \"b\"}"));
  EXPECT_FALSE(entries.findDuplicate());
  // Unlike set, append doesn't look for an entry with the same name, so the list now has two
  // entries for "a".
  entries.append(a, b);
  // The later entry is the one reported as the duplicate.
  EXPECT_EQ(entries.findDuplicate(), NamedAttribute(a, b));
  // Removes just the first entry for "a" and returns its value, so the second one is found next.
  EXPECT_EQ(entries.erase(a), a);
  EXPECT_EQ(entries.get("a"), b);

  // Names with the same text count as equal, even if one of them has a type.
  StringAttr typed = StringAttr::get("a", i32);
  // Replaces the entry under the name without a type instead of adding one, which the returned old
  // value shows.
  EXPECT_EQ(entries.set(typed, a), b);
  entries.append(typed, b);
  EXPECT_TRUE(entries.findDuplicate());
  // Of the two entries for "a", the earlier one with the value "a" gets into the dictionary.
  EXPECT_EQ(entries.getDictionary(&context), parse("{a = \"a\", b = \"b\"}"));
}

TEST_F(BuiltinAttributesTest, ElementsAreReadAsTheRequestedClass) {
  ShapedType type = parseAsType("tensor<3xi32>");
  // The third argument marks -2 as signed, so that it fits into 32 bits.
  auto elements = DenseElementsAttr::get(type, {APInt(32, 1), APInt(32, -2, true), APInt(32, 3)});
  std::vector<int64_t> values;
  for (const APInt &value : elements.getValues<APInt>())
    values.push_back(value.getSExtValue());
  for (int32_t value : elements.getValues<int32_t>())
    values.push_back(value);
  for (Attribute value : elements.getValues<Attribute>())
    values.push_back(cast<IntegerAttr>(value).getInt());
  // The three loops read the same elements as big integers, machine numbers and attributes, so the
  // sequence appears three times.
  EXPECT_EQ(values, (std::vector<int64_t>{1, -2, 3, 1, -2, 3, 1, -2, 3}));
  // Through the interface, a class that doesn't suit the elements gives a failure that the caller
  // can handle.
  EXPECT_TRUE(failed(ElementsAttr(elements).getValues<APFloat>()));

  auto splat = DenseElementsAttr::get(ShapedType(parseAsType("tensor<2x2xf80>")), APFloat(0.5));
  EXPECT_TRUE(splat.isSplat());
  // The range has one entry for each of the 2 * 2 elements, although the constant was made from
  // one value.
  EXPECT_EQ(splat.getValues<APFloat>().size(), 4u);
  EXPECT_EQ(splat.getSplatValue<APFloat>().convertToDouble(), 0.5);
  // A type without elements gives an empty range, even if a value was passed.
  EXPECT_EQ(DenseElementsAttr::get(ShapedType(parseAsType("tensor<0xi32>")), APInt(32, 1))
                .getValues<APInt>()
                .size(),
            0u);
  // An integer constant can't contain a float.
  EXPECT_FALSE(DenseElementsAttr::get(type, Attribute(FloatAttr::get(f32, 1))));
}

TEST_F(BuiltinAttributesTest, ElementsAreReadAsMachineNumbers) {
  // T follows from the expected value. Each type is read once from a list, whose second element is
  // 1, and once from a constant with a single repeated value.
  auto check = [&]<class T>(std::initializer_list<const char *> types, T value) {
    for (const char *type : types) {
      auto elements = cast<DenseElementsAttr>(parse("dense<[0, 1]> : tensor<2x" + std::string(type) + ">"));
      EXPECT_EQ(elements.getValues<T>()[1], value) << type;
      auto splat = cast<DenseElementsAttr>(parse("dense<1> : tensor<2x" + std::string(type) + ">"));
      EXPECT_EQ(splat.getSplatValue<T>(), value) << type;
    }
  };
  check({"i1"}, true);
  // Just the width has to match, not the sign: ui8 is read as int8_t here, and si16 as uint16_t
  // below.
  check({"i8", "ui8"}, int8_t(1));
  check({"si16"}, uint16_t(1));
  check({"i64", "index"}, int64_t(1));
  check({"f32"}, 1.0f);
  check({"f64"}, 1.0);

  auto elements = cast<DenseElementsAttr>(parse("dense<[1.0, 2.0]> : tensor<2xf16>"));
  // Elements are not converted: f16 has 16 bits and float has 32, so reading ends the program.
  EXPECT_DEATH(elements.getValues<float>(), "elements of tensor<2xf16> can't be read as float");
  // 1.0 and 2.0 differ, so there is no single value to return.
  EXPECT_DEATH(elements.getSplatValue<APFloat>(), "elements of tensor<2xf16> have no value in common");
}

TEST_F(BuiltinAttributesTest, NumbersOfUnsuitableTypesAreRefused) {
  EXPECT_DEATH(IntegerAttr::get(parseAsType("f32"), 1), "making an integer of type f32");
  EXPECT_DEATH(FloatAttr::get(parseAsType("i32"), 1.0), "making a float of type i32");
}

TEST_F(BuiltinAttributesTest, TheNumberOfElementsMustMatchTheType) {
  ShapedType type = parseAsType("tensor<3xi32>");
  // Two values are given for three elements. The count is also checked for texts, as the next case
  // shows.
  EXPECT_DEATH(DenseElementsAttr::get(type, {APInt(32, 1), APInt(32, 2)}),
               "elements of tensor<3xi32> can't be a list of 2");
  EXPECT_DEATH(DenseElementsAttr::get(type, {dosk::StringRef("a"), dosk::StringRef("b")}),
               "elements of tensor<3xi32> can't be a list of 2");

  EXPECT_DEATH(DenseElementsAttr::get(type, APFloat(1.0)), "elements of tensor<3xi32> are no floats");

  for (const char *text : {"dense<[1, 2]> : tensor<2xi32>", "dense<[\"a\", \"b\"]> : tensor<2xi32>"}) {
    Attribute elements = parse(text);
    // Two elements can't fill a type with three, nor one with an unknown size. The shape 1x2 has
    // two elements and fits.
    EXPECT_FALSE(elements.replaceImmediateSubElements({}, Type(type))) << text;
    EXPECT_FALSE(elements.replaceImmediateSubElements({}, parseAsType("tensor<?xi32>"))) << text;
    EXPECT_TRUE(elements.replaceImmediateSubElements({}, parseAsType("tensor<1x2xi32>"))) << text;
  }
}

/// If all parts are replaced by themselves, the result is equal. Otherwise, the result contains the new parts
/// in the given order.
TEST_F(BuiltinAttributesTest, SubElementsAreReplacedInTheOrderOfTheWalk) {
  const char *texts[] = {
      "[1 : i32, \"a\", unit]",
      "{a = 1 : i32, b = [f32]}",
      "tensor<4xi32, \"encoding\">",
      "tensor<*xi32>",
      "memref<4xi32, affine_map<(d0) -> (2 * d0)>, 3 : i32>",
      "memref<4xi32, 3 : i32>",
      "memref<*xi32, 3 : i32>",
      "vector<[4]xi32>",
      "(i32, f32) -> (tuple<i32, index>, complex<i32>)",
      "dense<[1, 2]> : tensor<2xi32>",
      "@a::@b::@c",
      "fused_loc<[name_loc<\"a\", source_loc<\"file\", 1, 2>>, unknown_loc], \"why\">",
      "1.5 : f64",
  };
  // Collects the direct parts in the order of the walk, which is the order in which
  // replaceImmediateSubElements expects them. Parts of parts are not visited.
  auto takeApart = [](auto value, std::vector<Attribute> &attributes, std::vector<Type> &types) {
    value.walkImmediateSubElements([&](Attribute nested) { attributes.push_back(nested); },
                                   [&](Type nested) { types.push_back(nested); });
  };
  auto check = [&](auto value, const char *text) {
    std::vector<Attribute> attributes, found;
    std::vector<Type> types, foundTypes;
    takeApart(value, attributes, types);
    // Without this, a text whose walk finds nothing would pass the checks below without testing
    // anything.
    EXPECT_FALSE(attributes.empty() && types.empty()) << text;
    EXPECT_EQ(value.replaceImmediateSubElements(attributes, types), value) << text;

    // Chooses replacements that keep the whole valid: i8 can stand where i32 is a direct part, and
    // 4 can replace the memory space 3. Parts that merely contain these, such as the tensor type
    // of a constant, stay as they are.
    for (Type &type : types)
      if (type == i32)
        type = i8;
    for (Attribute &attribute : attributes)
      if (attribute == IntegerAttr::get(i32, 3))
        attribute = IntegerAttr::get(i32, 4);
    // Takes the new value apart again. If the walk and the replacement disagreed about the order,
    // the parts would come back in other places.
    takeApart(value.replaceImmediateSubElements(attributes, types), found, foundTypes);
    EXPECT_EQ(found, attributes) << text;
    EXPECT_EQ(foundTypes, types) << text;
  };
  for (const char *text : texts) {
    Attribute attribute = parse(text);
    // The text of a type is parsed as an attribute that holds the type. Both are checked: the type
    // with its own parts, and the attribute with the type as its part.
    if (auto type = dyn_cast<TypeAttr>(attribute))
      check(type.getValue(), text);
    check(attribute, text);
  }
}

TEST_F(BuiltinAttributesTest, ClonedShapedTypesKeepOtherParametersThatFit) {
  const int64_t newShape[] = {7, 8};
  // Each row has a type, the result with element type f32 and the old shape, and the result with
  // f32 and the shape 7x8. Encodings and memory spaces are kept. The map (d0) -> (3 * d0) takes
  // one dimension, so it is dropped from a shape with two. An unranked type stays unranked until
  // it gets a shape.
  const std::tuple<const char *, const char *, const char *> cases[] = {
      {"tensor<2xi32, 1 : i32>", "tensor<2xf32, 1 : i32>", "tensor<7x8xf32, 1 : i32>"},
      {"tensor<*xi32>", "tensor<*xf32>", "tensor<7x8xf32>"},
      {"memref<2xi32, 1 : i32>", "memref<2xf32, 1 : i32>", "memref<7x8xf32, 1 : i32>"},
      {"memref<2xi32, affine_map<(d0) -> (3 * d0)>>", "memref<2xf32, affine_map<(d0) -> (3 * d0)>>",
       "memref<7x8xf32>"},
      {"vector<2xi32>", "vector<2xf32>", "vector<7x8xf32>"},
  };
  for (const auto &[text, withElement, withShape] : cases) {
    ShapedType type = parseAsType(text);
    // Without a new shape, the old one is kept.
    EXPECT_EQ(Type(type.cloneWith(std::nullopt, f32)), parseAsType(withElement)) << text;
    EXPECT_EQ(Type(type.cloneWith(newShape, f32)), parseAsType(withShape)) << text;
  }
}

TEST_F(BuiltinAttributesTest, FlattensTuples) {
  TupleType tuple = cast<TupleType>(parseAsType("tuple<i32, tuple<tuple<>, tuple<f32>>, i8>"));
  // Nested tuples are replaced by their members in order, at any depth, and the empty tuple adds
  // nothing.
  EXPECT_EQ(getFlattenedTypes(tuple), (dosk::SmallVector<Type, 10>{i32, f32, i8}));
}

}  // namespace
}  // namespace pyxo
