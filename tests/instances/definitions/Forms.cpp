/*
 * Defines operations whose form can leave gaps, because a part depends on an anchor, a count or a
 * default that the operation itself need not respect. For example, if a is absent and b is 3, a
 * part anchored on a prints neither, and b would be lost. Such an instance needs the generic form,
 * while other instances of the same operation can use their own form.
 */
#include "generator/Definitions.h"

using namespace generator;

// Forms that can't print everything that their operations may contain.

static const Definitions forms = [] {
  // If the anchor (`^`) of an optional part is absent, the whole part is not printed.
  op("AttributesInOptionalPart", "attributes_in_optional_part")
      .attribute("a", optional(I64Attr))
      .attribute("b", optional(I64Attr))
      .attribute("flag", UnitAttr)
      .attribute("other", I64Attr.withDefault("5"))
      .form("(`x` a^ `,` b flag `or` other)? attr-dict");
  // Without flag, the text shows none of the operands, result types, body or successors, whatever
  // the operation has.
  op("ValuesInOptionalPart", "values_in_optional_part")
      .operand("several", variadic(AnyType))
      .result("result", variadic(I32))
      .region("body")
      .successors("next")
      .attribute("flag", UnitAttr)
      .form("(`x` flag^ several `:` type(several) `->` type(result) body next)? attr-dict");
  // Without flag, a = 5 with an absent b survives, because missing properties read back like this.
  // With a = 7, the value would be lost.
  op("PropertiesInOptionalPart", "properties_in_optional_part")
      .property("a", Int64Prop.withDefault("5"))
      .property("b", optional(Int64Prop))
      .property("flag", UnitProp)
      .form("(`x` flag^ a `,` b)? attr-dict");
  // If a is absent, the text is `none` whether or not b has a value, because the part for b is
  // nested in that of a.
  op("NestedOptionalParts", "nested_optional_parts")
      .attribute("a", optional(I64Attr))
      .attribute("b", optional(I64Attr))
      .form("(`x` a^ (`,` b^)?)? : (`none`) attr-dict");
  // The form doesn't name b, so b belongs in the dictionary. But the dictionary is itself in the
  // part of a, and disappears with it.
  op("DictionaryInOptionalPart", "dictionary_in_optional_part")
      .attribute("a", optional(I64Attr))
      .attribute("b", optional(I64Attr))
      .form("(`x` a^ attr-dict)?");
  // Sizes [0, 0] and [] both go with zero operands, but differ in the number of groups.
  op("NestedGroupInOptionalPart", "nested_group_in_optional_part")
      .operand("a", variadicOfVariadic(AnyType, "sizes"))
      .attribute("sizes", DenseI32ArrayAttr)
      .form("(`x` a^ `:` type(a))? attr-dict");
  // The region c is printed only if a is present, even if c has blocks. In contrast, d is its own
  // anchor, so its part depends on nothing else.
  op("RegionsInOptionalParts", "regions_in_optional_parts")
      .attribute("a", optional(I64Attr))
      .region("b")
      .region("c")
      .region("d")
      .traits(implicitTerminator("End"))
      .form("b (`x` a^ c)? (`y` d^)? attr-dict");
  // The form never mentions b. If only one of a and b is present, the text can't show which one,
  // and without a there is no type to copy.
  op("OptionalTypeFrom", "optional_type_from")
      .operand("a", optional(AnyType))
      .result("b", optional(AnyType))
      .typeFrom("b", "a", "the type of b is that of a")
      .form("(`x` a^ `:` type(a))? attr-dict");
  // No attribute stores the sizes of the groups, so a and c must have the same length n, which
  // makes 2n + 1 operands. Five operands split into 2, 1 and 2, but four can't be split.
  op("GroupsOfOneLength", "groups_of_one_length")
      .operand("a", variadic(I32))
      .operand("b", F32)
      .operand("c", variadic(I64))
      .result("d", variadic(AnyType))
      .result("e", variadic(I32))
      .form("operands attr-dict `:` type(results)");
  // The types of a come only after the successors, so the parser must keep the operands unresolved
  // until it has read `next`.
  op("TypesAfterSuccessors", "types_after_successors")
      .operand("a", variadic(AnyType))
      .successors("next")
      .form("a `to` next `:` type(a) attr-dict");
  // b shares the clause of a and has no keyword of its own, so there is no clause for a b without
  // a.
  op("Clauses", "clauses")
      .attribute("a", optional(I64Attr))
      .attribute("b", optional(I64Attr))
      .operand("c", optional(I64))
      .form("clause-set(`a` a `,` b | `c` c) attr-dict");

  // The type of the results is fixed, but the text doesn't show their number.
  op("CountedResults", "counted_results")
      .operand("several", variadic(I32))
      .result("copies", variadic(I32))
      .implements("InferTypeOpInterface",
                  {{"inferReturnTypes",
                    "types.append(operands.size(), IntegerType::get(context, 32)); return dosk::success();"}})
      .form("several attr-dict");

  // If a property is missing in the text, it reads back as its default.
  op("ImpliedProperties", "implied_properties")
      .property("a", UnitProp.withDefault("true"))
      .property("b", optional(Int64Prop).withDefault("5"))
      .attribute("c", BoolAttr.withDefault("true"))
      .form("(`a` a^)? (`b` b^)? (`c` c^)? attr-dict");
  // b is lost if a is absent. c is optional too, but stands outside any optional part, so `c` `=`
  // is printed even if no value can follow.
  op("AbsentQualified", "absent_qualified")
      .attribute("a", optional(I64Attr))
      .attribute("b", optional(dialectAttr("terse::InnerAttr")))
      .attribute("c", optional(dialectAttr("terse::InnerAttr")))
      .form("(`a` a^ qualified(b))? `c` `=` qualified(c) attr-dict");
  const EnumerationName colour = {"terse::Colour", "a colour"};
  // The commas are outside the optional parts and are always printed. They show whether a value
  // belongs to c or to d, which have no keywords.
  op("QualifiedKeywords", "qualified_keywords")
      .attribute("a", optional(enumAttr(colour)))
      .attribute("b", optional(SymbolNameAttr))
      .attribute("c", optional(enumAttr(colour)))
      .attribute("d", optional(SymbolNameAttr))
      .form("qualified(a) `,` qualified(b) `,` (qualified(c)^)? `,` (qualified(d)^)? attr-dict");
  // Both keywords are printed in any case. If a is absent, `b` follows directly after the first
  // `=`, where the parser expects a number.
  op("AbsentAttribute", "absent_attribute")
      .attribute("a", optional(I64Attr))
      .attribute("b", optional(StringAttr))
      .form("`a` `=` a `b` `=` b attr-dict");
  // No keyword introduces these properties, so only the beginning of a value can show which one it
  // is. An absent b also differs from a missing one, which reads back as 5.
  op("PropertiesWithoutKeyword", "properties_without_keyword")
      .property("a", arrayOf(Int64Prop).withDefault("{1, 2}"))
      .property("b", optional(Int64Prop).withDefault("5"))
      .property("c", delimitedOptional(StringProp).withDefault("\"c\""))
      .form("(a^)? (b^)? (c^)? attr-dict");

  // The parser takes a location at the end of an operation for the location of the operation itself.
  attribute("PlaceAttr", "place")
      .base("pyxo::LocationAttr")
      .parameter("number", "int")
      .form("`<` number `>`");
  // c is only printed together with b. If the dictionary is empty, c is then the last thing in the
  // text, which is the case described above.
  op("AbsentLocations", "absent_locations")
      .attribute("a", optional(dialectAttr("terse::PlaceAttr")))
      .attribute("b", optional(I64Attr))
      .attribute("c", optional(LocationAttr))
      .form("a `,` (`b` b^ qualified(c))? attr-dict");

  // The directive refers to types that are not in the text, because they follow from the definition.
  op("ReferencesToTypes", "references_to_types")
      .operand("a", variadic(I32))
      .operand("b", AnyType)
      .result("c", AnyType)
      .typeFrom("c", "b", "the type of c is that of b")
      .members(
          "static dosk::ParseResult parseNothing(pyxo::OpAsmParser &, const "
          "dosk::SmallVectorImpl<pyxo::Type> &,\n"
          "                                      pyxo::Type) { return dosk::success(); }\n"
          "static void printNothing(pyxo::OpAsmPrinter &, pyxo::Operation *, pyxo::TypeRange, pyxo::Type) {}")
      .form("`(` a `)` b `:` type(b) custom Nothing(ref(type(a)), ref(type(c))) attr-dict");

  // The operands alone don't distinguish sizes [2, 1] from [1, 2], because both have three values.
  op("QualifiedGroups", "qualified_groups")
      .operand("a", variadicOfVariadic(AnyType, "sizes"))
      .attribute("sizes", DenseI32ArrayAttr)
      .form("a attr-dict `:` qualified(type(a))");
  // The form doesn't name b, so `prop-dict` has to carry it. The types of the operands are fixed
  // and need no text.
  op("GroupsAndDictionary", "groups_and_dictionary")
      .operand("a", variadicOfVariadic(I32, "sizes"))
      .attribute("sizes", DenseI32ArrayAttr)
      .attribute("b", I32Attr)
      .form("a prop-dict attr-dict");
  // The type of the operands is also that of the result. Without operands, the text doesn't contain it.
  op("SharedType", "shared_type")
      .operand("a", variadic(AnyType))
      .operand("b", optional(AnyType))
      .result("c", AnyType)
      .traits(AttrSizedOperandSegments, SameOperandsAndResultType)
      .form("a `and` b attr-dict `:` type(a)");
};
