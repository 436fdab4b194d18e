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

/// Reads the text of operations. When the `parse` function of an operation class is called, the name of the
/// operation has already been read.
///
/// Nothing separates an operation from the next one. So optional reads don't consume text that can only be
/// the beginning of the next operation or block.
class PYXO_EXPORT OpAsmParser : public AsmParser {
public:
  explicit OpAsmParser(detail::OperationReader &reader);

  // The results that the text names in front of the operation.

  /// Must be called if a number in the text determines how many results an operation has. Reports an error at
  /// `position` and fails if the program would need far too much memory for the length of its text.
  dosk::ParseResult countResults(uint64_t count, SourcePosition position);
  /// The number of results that the text names, for operations whose own text doesn't contain this number.
  /// Also calls `countResults`.
  dosk::FailureOr<size_t> getNumResults();
  /// The name of a result, without "%". All results of a group have the same name.
  dosk::StringRef getResultName(size_t index) const;

  // Operands. They are read first, and resolved to values when their types are known.

  struct UnresolvedOperand {
    /// Without "%".
    dosk::StringRef name;
    /// The index of the result in its group.
    uint32_t number = 0;
    SourcePosition location;
  };

  dosk::ParseResult parseOperand(UnresolvedOperand &result);
  OptionalParseResult parseOptionalOperand(UnresolvedOperand &result);
  /// Reads any number of operands, separated by ",". The list may be empty.
  dosk::ParseResult parseOperandList(dosk::SmallVectorImpl<UnresolvedOperand> &result);

  /// Adds the value of the operand to `values`. The text may define the value later.
  dosk::ParseResult resolveOperand(const UnresolvedOperand &operand, Type type,
                                   dosk::SmallVectorImpl<Value> &values);
  /// Resolves each operand with its own type. If there are more operands than types or fewer, reports an
  /// error at `location`.
  dosk::ParseResult resolveOperands(dosk::ArrayRef<UnresolvedOperand> operands, TypeRange types,
                                    SourcePosition location, dosk::SmallVectorImpl<Value> &values);
  dosk::ParseResult resolveOperands(dosk::ArrayRef<UnresolvedOperand> operands, Type type,
                                    dosk::SmallVectorImpl<Value> &values);

  // Regions and blocks.

  /// An argument of the entry block of a region.
  struct Argument {
    UnresolvedOperand name;
    Type type;
  };

  dosk::ParseResult parseArgument(Argument &result, bool withType = true);
  OptionalParseResult parseOptionalArgument(Argument &result, bool withType = true);
  /// Reads any number of arguments, separated by ",". The list may be empty.
  dosk::ParseResult parseArgumentList(dosk::SmallVectorImpl<Argument> &result, bool withTypes = true);

  /// Reads a region. `arguments` become the arguments of the entry block, whose header in the text then lists
  /// none. `shadowing` allows names in the region that are also defined outside it.
  dosk::ParseResult parseRegion(Region &region, dosk::ArrayRef<Argument> arguments = {},
                                bool shadowing = false);
  /// Creates a region if one follows. Leaves an attribute dictionary unread, such as `{name = 1}`.
  OptionalParseResult parseOptionalRegion(std::unique_ptr<Region> &region,
                                          dosk::ArrayRef<Argument> arguments = {}, bool shadowing = false);
  /// Whether a region or an attribute dictionary follows.
  bool isLeftBraceNext() const;
  /// Reads the name of a block in the same region. The text may define the block later.
  dosk::ParseResult parseSuccessor(Block *&result);
  OptionalParseResult parseOptionalSuccessor(Block *&result) { return parseOptionalSuccessor(result, true); }
  /// If the text of the operation `mayEnd` here, `^name:` is not a successor, but begins the next block.
  OptionalParseResult parseOptionalSuccessor(Block *&result, bool mayEnd);

  // Operations inside the text of other operations.

  /// Reads one operation in generic form with its location, and inserts it in front of `before` or at the end
  /// of the block. The text can't name its results. Returns null after an error.
  Operation *parseGenericOperation(Block *block, Operation *before = nullptr);
  /// Reads the rest of a generic form, after its operands, which are passed as `operands`.
  dosk::ParseResult parseGenericOperationAfterName(OperationState &state,
                                                   dosk::ArrayRef<UnresolvedOperand> operands);
  /// Reads the name of an operation without quotes. The operation need not be registered.
  dosk::FailureOr<OperationName> parseCustomOperationName();

  /// Fails if the line continues with text that can't follow an operation. Must be called after the last
  /// element of a form and before operands and types are compared. Otherwise, if a wrong token precedes a
  /// type, the error would say that the type is missing.
  dosk::ParseResult verifyEnd();

  /// Verifies the inherent attributes of the dictionary that was read last. Without this call, only the
  /// verifier of the operation checks them.
  dosk::ParseResult verifyInherentAttributes(OperationState &state);

private:
  friend class detail::OperationReader;
  /// If `op` couldn't store an inherent attribute from the text, verifies the attribute dictionary: the
  /// verifier of `op` only sees stored attributes.
  dosk::ParseResult verifyHeldAttributes(Operation *op, OperationState &state);
  detail::OperationReader &getReader() const;
};

/// Reads sizes that are separated by "x". "?" is a dynamic size, and `[]` an empty list.
PYXO_EXPORT dosk::ParseResult parseDimensionList(OpAsmParser &parser, DenseI64ArrayAttr &result);

}  // namespace pyxo
