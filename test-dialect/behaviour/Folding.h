#pragma once

#include "pyxo/ir/OpHandle.h"
#include "pyxo/ir/Traits.h"
#include "test-dialect/Export.h"

namespace test {

/// An operation class that is written by hand, without the generator.
class TEST_EXPORT ManualCppOpWithFold : public pyxo::Op<ManualCppOpWithFold, pyxo::OpTrait::OneResult> {
public:
  using Op::Op;

  static constexpr dosk::StringRef getOperationName() { return "test.manual_cpp_op_with_fold"; }

  /// Folds to the first operand if this operand is constant.
  pyxo::OpFoldResult fold(dosk::ArrayRef<pyxo::Attribute> operands);
};

}  // namespace test

PYXO_DECLARE_EXPLICIT_TYPE_ID(test::ManualCppOpWithFold)
