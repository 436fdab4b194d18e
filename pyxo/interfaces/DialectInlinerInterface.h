#pragma once

#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/Ranges.h"

namespace pyxo {

class IRMapping;

/// What a dialect allows when the body of a function takes the place of a call, and how its operations take
/// it.
class PYXO_EXPORT DialectInlinerInterface : public DialectInterface::Base<DialectInlinerInterface> {
public:
  explicit DialectInlinerInterface(Dialect *dialect) : Base(dialect) {}

  // May it be done? By default nothing may. `wouldBeCloned` says that the original stays.

  virtual bool isLegalToInline(Operation *call, Operation *callable, bool wouldBeCloned) const;
  virtual bool isLegalToInline(Region *destination, Region *source, bool wouldBeCloned,
                               IRMapping &mapping) const;
  virtual bool isLegalToInline(Operation *op, Region *destination, bool wouldBeCloned,
                               IRMapping &mapping) const;
  /// Whether the inliner looks at what is nested in the operation.
  virtual bool shouldAnalyzeRecursively(Operation *op) const;

  // What takes the place of what?

  /// A terminator of a body of several blocks: control goes on in `destination`.
  virtual void handleTerminator(Operation *terminator, Block *destination) const;
  /// The terminator of a body of one block: its operands stand for the results of the call. It is erased
  /// later.
  virtual void handleTerminator(Operation *terminator, ValueRange valuesToReplace) const;
  /// Converts an argument or result whose type differs between call and function; null when that can't be
  /// done, and then the call stays.
  virtual Operation *materializeCallConversion(OpBuilder &builder, Value input, Type resultType,
                                               Location location) const;
  /// The value to use for an argument, given the attributes that the function has for it.
  virtual Value handleArgument(OpBuilder &builder, Operation *call, Operation *callable, Value argument,
                               DictionaryAttr attributes) const;
  virtual Value handleResult(OpBuilder &builder, Operation *call, Operation *callable, Value result,
                             DictionaryAttr attributes) const;
  /// The blocks are in their place, the call is still there.
  virtual void processInlinedCallBlocks(Operation *call, dosk::ArrayRef<Block *> inlinedBlocks) const;
  /// Whether a body of one block may go without blocks of its own, by the second `handleTerminator`.
  virtual bool allowSingleBlockOptimization(dosk::ArrayRef<Block *> inlinedBlocks) const;
};

/// For dialects whose operations may be copied into any function.
class PYXO_EXPORT UnrestrictedInlinerInterface : public DialectInlinerInterface {
public:
  using DialectInlinerInterface::DialectInlinerInterface;

  bool isLegalToInline(Operation *, Operation *, bool) const override { return true; }
  bool isLegalToInline(Region *, Region *, bool, IRMapping &) const override { return true; }
  bool isLegalToInline(Operation *, Region *, bool, IRMapping &) const override { return true; }
};

}  // namespace pyxo
