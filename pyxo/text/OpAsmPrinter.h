#pragma once

#include <cstdint>

#include "pyxo/ir/Operation.h"
#include "pyxo/text/AsmPrinter.h"

namespace pyxo {

/// Writes operations. Their `print` members are given one after their name has been written.
class PYXO_EXPORT OpAsmPrinter : public AsmPrinter {
public:
  using AsmPrinter::AsmPrinter;
  using AsmPrinter::printFunctionalType;

  // Names. Null prints too: as `<<null>>`, which does not read back.

  /// `%name`, or `%name#N` for one of a group of results.
  void printOperand(Value value);
  void printOperand(Value value, dosk::raw_ostream &other);
  void printOperands(ValueRange values);
  void printSuccessor(Block *block);

  // Regions.

  /// "{", the operations, "}".
  ///
  /// Without `entryArguments` those of the first block are left out: the parser of the operation names them
  /// itself. Without `terminators` the last operation of each block is left out if it is a
  /// terminator: the parser puts it back. `emptyBlock` shows the header of an only block without operations,
  /// which would otherwise read back as a region without blocks; pass false when the parser adds the block
  /// itself.
  void printRegion(Region &region, bool entryArguments = true, bool terminators = true,
                   bool emptyBlock = true);
  /// From now on the entry arguments print under the names of these values. Only an isolated operation may
  /// ask for that: elsewhere, the region could use both.
  void shadowRegionArguments(Region &region, ValueRange values);
  /// `%name`, or `%name: type`.
  void printRegionArgument(BlockArgument argument, bool withType = true);

  // The parts of an operation.

  /// " {a = 1 : i32}"; nothing when every attribute is elided.
  void printOptionalAttributeDictionary(dosk::ArrayRef<NamedAttribute> attributes,
                                        dosk::ArrayRef<dosk::StringRef> elidedNames = {});
  /// " attributes {a = 1 : i32}"; nothing when every attribute is elided.
  void printOptionalAttributeDictionaryWithKeyword(dosk::ArrayRef<NamedAttribute> attributes,
                                                   dosk::ArrayRef<dosk::StringRef> elidedNames = {});
  /// A blank and the location. Any other attribute prints in its place too, null as nothing.
  void printOptionalLocationSpecifier(Attribute location);
  /// The types of its operands and results.
  void printFunctionalType(Operation *op);

  // Whole operations.

  /// As a line of a region: the results, and the operation in its own form where that can be relied on.
  void printOperation(Operation *op);
  /// The generic form with the quoted name, without results.
  void printGenericOperation(Operation *op);

private:
  void printBlockHeader(Block &block, bool showsArguments);
};

/// Values and blocks print under their names; for all else see AsmPrinter.h.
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

/// Sizes joined by "x", "?" for a dynamic one; `[]` for none.
PYXO_EXPORT void printDimensionList(OpAsmPrinter &printer, Operation *op, dosk::ArrayRef<int64_t> dimensions);

}  // namespace pyxo
