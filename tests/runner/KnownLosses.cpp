#include "tests/runner/KnownLosses.h"

#include <algorithm>
#include <vector>

namespace pyxo::tests {

struct KnownLoss {
  Loss loss;
  std::vector<dosk::StringRef> names;
};

static const KnownLoss knownLosses[] = {
    // The text of these operations has no attribute dictionary.
    {Loss::DiscardableAttributes,
     {"test.affine_scope", "test.dialect_custom_format_fallback", "test.dialect_custom_printer",
      "test.dynamic_custom_parser_printer", "test.isolated_region", "test.parse_b64",
      "test.parse_integer_literal", "test.parse_wrapped_keyword", "test.polyfor",
      "test.pretty_printed_region", "test.region_if", "test.single_no_terminator_custom_asm_op",
      "test.wrapping_region"}},
    // "test.typed_attr" prints its attribute `attr` without the type. The parser takes the type from the
    // attribute `type`. "test.switch_with_no_break" omits cases without a region.
    {Loss::InherentAttributes, {"test.typed_attr", "test.switch_with_no_break"}},

    {Loss::EmptyLists,
     {"test.arr_struct", "test.arr_struct_last", "test.attr_with_format", "test.no_parser",
      "test.test_memref", "test.test_tensor", "test.type_pred_trait_combined"}},

    // Strings are printed without quotes, so the parser might reject them.
    {Loss::Parts,
     {"test.struct", "test.custom_type_string", "test.custom_float", "test.parse_wrapped_keyword",
      "test.parse_custom_operation_name_api"}},
    // The text is only complete if the optional parts are all present or all absent.
    {Loss::Parts,
     {"test.all_optional_params", "test.region_if", "test.format_optional_result_a_op",
      "test.format_optional_result_b_op", "test.format_optional_result_c_op",
      "test.format_infer_type_all_types_two_operands", "test.format_types_match_optional"}},
    // The text of these operations has at most two regions or successors.
    {Loss::Parts, {"test.format_custom_directive_regions", "test.format_custom_directive_successors"}},
    // This recursive type gets its body after it was created. Without a body, its text can't be read.
    {Loss::Parts, {"test.test_rec_alias"}},
    // "test.custom_type" prints `b` only if `a` isn't negative, "test.custom_anchor" only whether `b` is 0.
    {Loss::Parts, {"test.custom_type", "test.custom_anchor"}},
};

bool isMeantToLose(dosk::StringRef name, Loss loss) {
  return std::any_of(std::begin(knownLosses), std::end(knownLosses), [&](const KnownLoss &known) {
    return known.loss == loss && std::find(known.names.begin(), known.names.end(), name) != known.names.end();
  });
}

}  // namespace pyxo::tests
