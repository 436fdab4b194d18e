#pragma once

#include <cstdint>

#include "pyxo/ir/Operation.h"
#include "pyxo/text/AsmPrinter.h"

namespace pyxo {

/// Prints operations. The `print` function of an operation gets this printer after its name has been printed.
class PYXO_EXPORT OpAsmPrinter : public AsmPrinter {
public:
  using AsmPrinter::AsmPrinter;
  using AsmPrinter::printFunctionalType;

  // Names of values and blocks. Null prints as `<<null value>>` or `<<no block>>`, which can't be read back.

  /// Prints `%name`, or `%name#N` for a result in a group.
  void printOperand(Value value);
  void printOperand(Value value, dosk::raw_ostream &other);
  void printOperands(ValueRange values);
  void printSuccessor(Block *block);

  // Regions.

  /// Prints "{", the operations and "}".
  ///
  /// If `entryArguments` is false, omits the arguments of the first block: the parser of the operation must
  /// define them. If `terminators` is false, omits a terminator at the end of each block: the parser must add
  /// it. If `emptyBlock` is false, omits the header of a single, empty block: the parser must add the block,
  /// because the text then has none.
  void printRegion(Region &region, bool entryArguments = true, bool terminators = true,
                   bool emptyBlock = true);
  /// Prints the region's arguments under the names of these values from now on. Only allowed if the operation
  /// is isolated from above: otherwise, the region could use both the argument and the value.
  void shadowRegionArguments(Region &region, ValueRange values);
  /// Prints `%name`, or `%name: type`.
  void printRegionArgument(BlockArgument argument, bool withType = true);

  // Parts of an operation.

  /// Prints " {a = 1 : i32}". If all attributes are elided, prints nothing.
  void printOptionalAttributeDictionary(dosk::ArrayRef<NamedAttribute> attributes,
                                        dosk::ArrayRef<dosk::StringRef> elidedNames = {});
  /// Prints " attributes {a = 1 : i32}". If all attributes are elided, prints nothing.
  void printOptionalAttributeDictionaryWithKeyword(dosk::ArrayRef<NamedAttribute> attributes,
                                                   dosk::ArrayRef<dosk::StringRef> elidedNames = {});
  /// Prints a blank and the location. Also accepts other attributes; for null, prints nothing.
  void printOptionalLocationSpecifier(Attribute location);
  /// Prints the types of the operation's operands and results.
  void printFunctionalType(Operation *op);

  // Whole operations.

  /// Prints the results and the operation, in its own form only if the whole printed program is valid.
  void printOperation(Operation *op);
  /// Prints the generic form, with the name in quotes and without the results.
  void printGenericOperation(Operation *op);

private:
  void printBlockHeader(Block &block, bool showsArguments);
};

/// Prints values and blocks by their names. AsmPrinter.h has the operator for everything else.
template <class T>
requires std::is_convertible_v<const T &, Value> OpAsmPrinter &operator<<(OpAsmPrinter &printer,
                                                                          const T &value) {
  printer.printOperand(value);
  return printer;
}
inline OpAsmPrinter &operator<<(OpAsmPrinter &printer, Block *block) {
  printer.printSuccessor(block);
  return printer;
}

/// Prints sizes separated by "x", with "?" for a dynamic size; `[]` without sizes.
PYXO_EXPORT void printDimensionList(OpAsmPrinter &printer, Operation *op, dosk::ArrayRef<int64_t> dimensions);

}  // namespace pyxo
