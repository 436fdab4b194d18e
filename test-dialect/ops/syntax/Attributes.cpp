/*
 * Describes operations whose text form prints attributes and types, alone or nested in others.
 * What the form names is written in its place, and the remaining attributes go into the
 * dictionary.
 */
#include "test-dialect/ops/Constraints.h"

using namespace generator;

static const Definitions attributeSyntax = [] {
  // I64Attr fixes the type, so the number is written without it.
  op("FormatAttrOp", "format_attr_op").attribute("attr", I64Attr).form("attr attr-dict");
  // The form names neither attribute, so both appear in the dictionary, after the word
  // `attributes`.
  op("FormatAttrDictWithKeywordOp", "format_attr_dict_w_keyword")
      .attribute("attr", I64Attr)
      .attribute("opt_attr", optional(I64Attr))
      .form("attr-dict-with-keyword");
  // Written as a symbol, `@name`, instead of a quoted string.
  op("FormatSymbolNameAttrOp", "format_symbol_name_attr_op")
      .attribute("attr", SymbolNameAttr)
      .form("attr attr-dict");

  // Attributes and types that contain other attributes and types.
  op("FormatCompoundAttr", "format_compound_attr")
      .attribute("compound", CompoundAAttr)
      .form("compound attr-dict-with-keyword");
  op("FormatNestedAttr", "format_nested_attr")
      .attribute("nested", CompoundAttrNestedAttr)
      .form("nested attr-dict-with-keyword");
  op("FormatNestedCompoundAttr", "format_cpmd_nested_attr")
      .attribute("nested", CompoundNestedOuterAttr)
      .form("`nested` nested attr-dict-with-keyword");
  op("FormatNestedType", "format_cpmd_nested_type")
      .operand("input", CompoundNestedOuterType)
      .form("input `nested` type(input) attr-dict-with-keyword");
  // `qualified` keeps the dialect and mnemonic prefix that the form above may shorten.
  op("FormatQualifiedCompoundAttr", "format_qual_cpmd_nested_attr")
      .attribute("nested", CompoundNestedOuterAttr)
      .form("`nested` qualified(nested) attr-dict-with-keyword");
  op("FormatQualifiedNestedType", "format_qual_cpmd_nested_type")
      .operand("input", CompoundNestedOuterType)
      .form("input `nested` qualified(type(input)) attr-dict-with-keyword");
};
