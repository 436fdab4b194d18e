#pragma once

#include <cstdint>

#include "pyxo/ir/OperationArena.h"
#include "pyxo/text/TextReader.h"
#include "pyxo/text/ValueScopes.h"

namespace pyxo::detail {

/// Reads the operations of a text, in their own form or in the generic form.
class OperationReader : public TextReader {
public:
  using Operand = OpAsmParser::UnresolvedOperand;
  using Argument = OpAsmParser::Argument;

  OperationReader(PYXOContext *context, SourceBuffer &buffer, const CompletionRequest *completion);

  /// Reads a whole text: aliases, operations and resources. Returns null after an error.
  OwnedOperation readProgram();

  /// A name in front of an operation, as in `%name:count`. It stands for `count` results.
  struct ResultGroup {
    dosk::StringRef name;
    SourcePosition position;
    /// The index of the group's first result among all results of the operation.
    size_t first = 0;
    uint32_t count = 1;
    size_t getEnd() const { return first + count; }
  };
  /// The names of the results of the operation that is being read.
  dosk::ArrayRef<ResultGroup> resultGroups;

  /// Reads an operation in generic form, without its results and its location. Returns null after an error.
  Operation *readGenericOperation();
  /// Reads the location behind an operation, if there is one, and sets it on `op`.
  dosk::ParseResult readOptionalLocation(Operation *op);
  dosk::ParseResult readOperand(Operand &operand);
  dosk::ParseResult readOperandsInParentheses(dosk::SmallVectorImpl<Operand> &operands);
  /// Reads the rest of the generic form, after the operands.
  dosk::ParseResult readGenericForm(OperationState &state, dosk::ArrayRef<Operand> operands);
  dosk::ParseResult readRegion(Region &region, dosk::ArrayRef<Argument> arguments, bool shadowing);
  dosk::ParseResult verifyInherentAttributes(OperationState &state, SourcePosition start);

  /// Returns the operation name that `name`, written without quotes, refers to at this position.
  OperationName getCustomName(dosk::StringRef name);
  /// Reads the name of a block of the current region. The block may be defined later.
  Block *readBlockName();
  /// Whether the next value is the first result of the next operation.
  bool opensResultList() const;
  /// Whether the next keyword begins something new: an operation, a location or the resources.
  bool opensNextPart();
  /// Fails if the next token is in the same line, but can't follow an operation.
  dosk::ParseResult verifyEndOfOperation() {
    return isInNewLine() || canFollowOperation() ? dosk::success() : reportUnreadText();
  }
  /// Whether the next brace begins a region. `{name}` is a region if `name` is an operation.
  bool opensRegion() const;
  /// Whether the next block name is the header of a block.
  bool opensBlock() const;

  ValueScopes values;

private:
  class RegionScope;
  friend class RegionScope;

  struct KnownName {
    dosk::StringRef dialect;
    OperationName name;
  };

  bool opensResources() const;
  /// Whether the next tokens define an alias. After the first operation, this is an error.
  bool opensAlias() const;
  bool canFollowOperation();
  [[gnu::cold]] dosk::ParseResult reportUnreadText();
  /// Reads operations up to a token of the kind `end`. `open` is the position of the opening brace, for
  /// messages.
  dosk::ParseResult readOperations(Region &region, Block *block, TokenKind end, SourcePosition open = {});
  dosk::ParseResult readOperation(Block &block);
  Operation *readCustomOperation();
  dosk::ParseResult readResultGroups(dosk::SmallVectorImpl<ResultGroup> &groups);
  dosk::ParseResult nameResults(Operation *op, dosk::ArrayRef<ResultGroup> groups);
  Block *readBlockHeader(Region &region);
  dosk::ParseResult readGenericProperties(OperationState &state);
  /// Reads the function type at the end of a generic form, and resolves the operands with it. Returns null
  /// after an error.
  FunctionType readTypes(dosk::ArrayRef<Operand> operands, dosk::SmallVectorImpl<Value> &operandValues);
  /// Finds the operation name for a keyword, or for the text between the quotes of a string. `dialect` is put
  /// in front of the text, unless it is empty. Returns a null name after an error.
  OperationName findName(dosk::StringRef text, dosk::StringRef dialect);
  [[gnu::noinline]] OperationName resolveName(dosk::StringRef text, dosk::StringRef dialect);
  /// The default dialect in the regions of an operation with this name. Empty for none.
  dosk::StringRef getDefaultDialect(OperationName name);

  SourceBuffer &buffer;
  DictionaryAttr noAttributes;
  OperationArena arena;
  /// The name of the operation that is being read.
  OperationName currentName;
  /// The region that is being read.
  RegionScope *region = nullptr;
  dosk::StringRef defaultDialect;

  /// Maps the text of each operation name to the name.
  NameMap<KnownName> knownNames;
  std::unordered_map<OperationName, std::string> defaultDialects;
};

/// Reads the data of the resources at the end of a file.
dosk::ParseResult readResourceSection(TextReader &reader);

}  // namespace pyxo::detail
