#pragma once

#include <cstdint>
#include <memory>

#include "pyxo/ir/OperationName.h"
#include "pyxo/ir/OperationState.h"
#include "pyxo/ir/Ranges.h"
#include "pyxo/text/AsmParser.h"

namespace pyxo {

namespace detail {
class OperationReader;
}

/// Reads operations. Their `parse` functions are given one right after the name of the operation.
///
/// Nothing separates operations but where one ends, so an optional read leaves alone what can only be the
/// beginning of the next operation or block.
class PYXO_EXPORT OpAsmParser : public AsmParser {
public:
  explicit OpAsmParser(detail::OperationReader &reader);

  // The results that the text names in front of the operation.

  /// Must be called if a number in the text decides how many results there are. If the program gets too large
  /// for so short a text, fails with an error at `position`.
  dosk::ParseResult countResults(uint64_t count, SourcePosition position);
  /// The number of results that the text names, for operations whose own text doesn't contain it. Counts them
  /// as `countResults` does.
  dosk::FailureOr<size_t> getNumResults();
  /// Without "%". Each result of a group has the name of the group.
  dosk::StringRef getResultName(size_t index) const;

  // Operands. First they are read, then they are resolved, once their types are known.

  struct UnresolvedOperand {
    /// Without "%".
    dosk::StringRef name;
    /// Which result of a group.
    uint32_t number = 0;
    SourcePosition location;
  };

  dosk::ParseResult parseOperand(UnresolvedOperand &result);
  OptionalParseResult parseOptionalOperand(UnresolvedOperand &result);
  /// Any number of operands joined by ",", none included.
  dosk::ParseResult parseOperandList(dosk::SmallVectorImpl<UnresolvedOperand> &result);

  /// Appends the value. A name that nothing has defined yet may still come.
  dosk::ParseResult resolveOperand(const UnresolvedOperand &operand, Type type,
                                   dosk::SmallVectorImpl<Value> &values);
  /// Each with its type. A difference in number is an error at `location`.
  dosk::ParseResult resolveOperands(dosk::ArrayRef<UnresolvedOperand> operands, TypeRange types,
                                    SourcePosition location, dosk::SmallVectorImpl<Value> &values);
  dosk::ParseResult resolveOperands(dosk::ArrayRef<UnresolvedOperand> operands, Type type,
                                    dosk::SmallVectorImpl<Value> &values);

  // Regions and blocks.

  /// An argument for the entry block of a region.
  struct Argument {
    UnresolvedOperand name;
    Type type;
  };

  dosk::ParseResult parseArgument(Argument &result, bool withType = true);
  OptionalParseResult parseOptionalArgument(Argument &result, bool withType = true);
  /// Any number of arguments, joined by ",".
  dosk::ParseResult parseArgumentList(dosk::SmallVectorImpl<Argument> &result, bool withTypes = true);

  /// The given arguments become those of the entry block, whose header is then not written. With `shadowing`
  /// names may repeat those outside.
  dosk::ParseResult parseRegion(Region &region, dosk::ArrayRef<Argument> arguments = {},
                                bool shadowing = false);
  /// Makes a region when one follows.
  OptionalParseResult parseOptionalRegion(std::unique_ptr<Region> &region,
                                          dosk::ArrayRef<Argument> arguments = {}, bool shadowing = false);
  /// A block of the same region; it may come later.
  dosk::ParseResult parseSuccessor(Block *&result);
  OptionalParseResult parseOptionalSuccessor(Block *&result);

  // Operations inside the text of others.

  /// One operation in generic form with its location, put in front of `before` or at the end of the block.
  /// Its results get no names in the text. Null after an error.
  Operation *parseGenericOperation(Block *block, Operation *before = nullptr);
  /// The rest of a generic form. The given operands stand for the list in parentheses.
  dosk::ParseResult parseGenericOperationAfterName(OperationState &state,
                                                   dosk::ArrayRef<UnresolvedOperand> operands);
  /// The name of an operation without quotes, whether it is registered or not.
  dosk::FailureOr<OperationName> parseCustomOperationName();

  /// Fails if the line continues with text that can't follow an operation. To be called after the last
  /// element of a form, before operands and types are compared: the unread text may be what is missing there.
  dosk::ParseResult verifyEnd();

  /// Asks the class about the inherent attributes in a dictionary that was read. Without this call, that is
  /// left to the verifier of the operation.
  dosk::ParseResult verifyInherentAttributes(OperationState &state);

private:
  friend class detail::OperationReader;
  /// Asks the class only where the operation can't hold what the dictionary says, so that no verifier would
  /// see it.
  dosk::ParseResult verifyHeldAttributes(Operation *op, OperationState &state);
  detail::OperationReader &getReader() const;
};

/// Sizes joined by "x", "?" for a dynamic one, or `[]`.
PYXO_EXPORT dosk::ParseResult parseDimensionList(OpAsmParser &parser, DenseI64ArrayAttr &result);

}  // namespace pyxo
