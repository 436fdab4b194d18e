#pragma once

#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/Ranges.h"

namespace pyxo {

class IRMapping;

/// Lets a dialect decide what may be inlined, and adapt its operations when that happens.
class PYXO_EXPORT DialectInlinerInterface : public DialectInterface::Base<DialectInlinerInterface> {
public:
  explicit DialectInlinerInterface(Dialect *dialect) : Base(dialect) {}

  // Whether inlining is legal. By default, it never is. If `wouldBeCloned` is true, the function is copied
  // and also stays where it is.

  virtual bool isLegalToInline(Operation *call, Operation *callable, bool wouldBeCloned) const;
  virtual bool isLegalToInline(Region *destination, Region *source, bool wouldBeCloned,
                               IRMapping &mapping) const;
  virtual bool isLegalToInline(Operation *op, Region *destination, bool wouldBeCloned,
                               IRMapping &mapping) const;
  /// Whether the inliner also checks the operations nested in this one.
  virtual bool shouldAnalyzeRecursively(Operation *op) const;

  // How values and terminators are replaced.

  /// Replaces a terminator if the body has several blocks. Control continues in `destination`.
  virtual void handleTerminator(Operation *terminator, Block *destination) const;
  /// Replaces the results of the call by the operands of the terminator, if the body has one block. The
  /// terminator is erased later.
  virtual void handleTerminator(Operation *terminator, ValueRange valuesToReplace) const;
  /// Converts an argument or result whose type differs between call and function. If it returns null, the
  /// call is not inlined.
  virtual Operation *materializeCallConversion(OpBuilder &builder, Value input, Type resultType,
                                               Location location) const;
  /// The value that replaces an argument, given the attributes that the function has for it.
  virtual Value handleArgument(OpBuilder &builder, Operation *call, Operation *callable, Value argument,
                               DictionaryAttr attributes) const;
  virtual Value handleResult(OpBuilder &builder, Operation *call, Operation *callable, Value result,
                             DictionaryAttr attributes) const;
  /// Called after the blocks were moved, before the call is erased.
  virtual void processInlinedCallBlocks(Operation *call, dosk::ArrayRef<Block *> inlinedBlocks) const;
  /// Whether a single block may be merged into the caller's, using the second `handleTerminator`.
  virtual bool allowSingleBlockOptimization(dosk::ArrayRef<Block *> inlinedBlocks) const;
};

/// For dialects whose operations may be inlined everywhere, except calls with the attribute "noinline".
class PYXO_EXPORT UnrestrictedInlinerInterface : public DialectInlinerInterface {
public:
  using DialectInlinerInterface::DialectInlinerInterface;

  bool isLegalToInline(Operation *call, Operation *callable, bool wouldBeCloned) const override;
  bool isLegalToInline(Region *, Region *, bool, IRMapping &) const override { return true; }
  bool isLegalToInline(Operation *, Region *, bool, IRMapping &) const override { return true; }
};

}  // namespace pyxo
