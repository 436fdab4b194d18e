#pragma once

#include <array>
#include <cstdint>

#include "pyxo/ir/OperationArena.h"
#include "pyxo/text/TextReader.h"
#include "pyxo/text/ValueScopes.h"

namespace pyxo::detail {

/// Reads the operations of a text, whatever form they are in.
class OperationReader : public TextReader {
public:
  using Operand = OpAsmParser::UnresolvedOperand;
  using Argument = OpAsmParser::Argument;

  OperationReader(PYXOContext *context, SourceBuffer &buffer, const CompletionRequest *completion);

  /// The whole text: aliases, operations, resources. Null after an error.
  OwnedOperation readProgram();

  /// `%name:count` in front of an operation.
  struct ResultGroup {
    dosk::StringRef name;
    SourcePosition position;
    /// The number of its first result.
    size_t first = 0;
    uint32_t count = 1;
    size_t getEnd() const { return first + count; }
  };
  /// Those of the operation that is being read.
  dosk::ArrayRef<ResultGroup> resultGroups;

  /// A generic form from its quoted name on, without results or location. Null after an error.
  Operation *readGenericOperation();
  /// Gives the operation the location that may follow it.
  dosk::ParseResult readOptionalLocation(Operation *op);
  dosk::ParseResult readOperand(Operand &operand);
  dosk::ParseResult readOperandsInParentheses(dosk::SmallVectorImpl<Operand> &operands);
  /// A generic form after its operands.
  dosk::ParseResult readGenericForm(OperationState &state, dosk::ArrayRef<Operand> operands);
  dosk::ParseResult readRegion(Region &region, dosk::ArrayRef<Argument> arguments, bool shadowing);
  dosk::ParseResult verifyInherentAttributes(OperationState &state, SourcePosition start);

  /// The operation that a name without quotes means here.
  OperationName getCustomName(dosk::StringRef name);
  /// The block of the current region that the next token names; it may be defined later.
  Block *readBlockName();
  /// Whether the value that comes next is the first result of the next operation.
  bool opensResultList() const;
  /// Whether the keyword that comes next belongs to nothing before it: it begins another operation, a
  /// location or the resources.
  bool opensNextPart();
  /// Fails if the next token is in the same line, but can't follow an operation.
  dosk::ParseResult verifyEndOfOperation() {
    return isInNewLine() || canFollowOperation() ? dosk::success() : reportUnreadText();
  }
  /// Whether the brace that comes next opens a region. So does that of `{name}` where the name is an
  /// operation's.
  bool opensRegion() const;
  /// Whether the block that comes next is being defined.
  bool opensBlock() const;

  ValueScopes values;

private:
  class RegionScope;
  friend class RegionScope;

  struct KnownName {
    dosk::StringRef dialect;
    OperationName::Impl *name = nullptr;
  };

  bool opensResources() const;
  bool canFollowOperation();
  [[gnu::cold]] dosk::ParseResult reportUnreadText();
  /// Up to the end of the text, or to the brace that closes the one at `open`.
  dosk::ParseResult readOperations(Region &region, Block *block, TokenKind end, SourcePosition open = {});
  dosk::ParseResult readOperation(Block &block);
  Operation *readCustomOperation();
  dosk::ParseResult readResultGroups(dosk::SmallVectorImpl<ResultGroup> &groups);
  dosk::ParseResult nameResults(Operation *op, dosk::ArrayRef<ResultGroup> groups);
  Block *readBlockHeader(Region &region);
  dosk::ParseResult readGenericProperties(OperationState &state);
  /// The function type at the end of a generic form, and the operands that it gives types to. Null after an
  /// error.
  FunctionType readTypes(dosk::ArrayRef<Operand> operands, dosk::SmallVectorImpl<Value> &operandValues);
  /// The name that a text means, in quotes or without. Null after an error.
  OperationName::Impl *findName(dosk::StringRef text, dosk::StringRef dialect);
  [[gnu::noinline]] OperationName::Impl *resolveName(dosk::StringRef text, dosk::StringRef dialect);
  /// The dialect that operations in the regions of such an operation may leave out; empty when it names none.
  dosk::StringRef getDefaultDialect(OperationName name);

  SourceBuffer &buffer;
  DictionaryAttr noAttributes;
  OperationArena arena;
  /// The operation whose text is being read, and the region that it stands in.
  OperationName::Impl *currentName = nullptr;
  RegionScope *region = nullptr;
  dosk::StringRef defaultDialect;

  /// By what stands in the text.
  NameMap<KnownName> knownNames;
  std::unordered_map<const void *, std::string> defaultDialects;
};

/// The data of resources, at the end of a file.
dosk::ParseResult readResourceSection(TextReader &reader);

}  // namespace pyxo::detail
