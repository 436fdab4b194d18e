#pragma once

#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/Ranges.h"

namespace pyxo {

class IRMapping;

/// Lets a dialect decide which operations may be inlined, and adapt them when they are inlined.
class PYXO_EXPORT DialectInlinerInterface : public DialectInterface::Base<DialectInlinerInterface> {
public:
  explicit DialectInlinerInterface(Dialect *dialect) : Base(dialect) {}

  // Whether inlining is legal. By default, it never is. `wouldBeCloned` is always true, because the inliner
  // copies the function's body.

  virtual bool isLegalToInline(Operation *call, Operation *callable, bool wouldBeCloned) const;
  virtual bool isLegalToInline(Region *destination, Region *source, bool wouldBeCloned,
                               IRMapping &mapping) const;
  virtual bool isLegalToInline(Operation *op, Region *destination, bool wouldBeCloned,
                               IRMapping &mapping) const;
  /// Whether the inliner checks the operations nested in `op`, and inlines calls among them.
  virtual bool shouldAnalyzeRecursively(Operation *op) const;

  // How values and terminators are replaced.

  /// Called if the body has several blocks, or if `allowSingleBlockOptimization` returned false. Replaces a
  /// terminator that returns, so that control continues in `destination`.
  virtual void handleTerminator(Operation *terminator, Block *destination) const;
  /// Called for all other bodies, which have one block. Replaces each of `valuesToReplace`, which stand for
  /// the results of the call, by the operand of the terminator at the same place. The inliner erases the
  /// terminator.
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
  /// Called with a copy of the function's blocks, before the terminators are replaced. Symbols can be looked
  /// up from the copy, as from the call. The copy then replaces the call, or is dropped if a terminator or a
  /// result can't be replaced.
  virtual void processInlinedCallBlocks(Operation *call, dosk::ArrayRef<Block *> inlinedBlocks) const;
  /// Whether a body with one block may become part of the caller's block. If not, the caller's block is
  /// split, or the call stays if its region can't have several blocks. `blocks` are those of the function
  /// itself, not a copy.
  virtual bool allowSingleBlockOptimization(dosk::ArrayRef<Block *> blocks) const;
};

/// Allows inlining everywhere, except of calls that have the attribute "noinline".
class PYXO_EXPORT UnrestrictedInlinerInterface : public DialectInlinerInterface {
public:
  using DialectInlinerInterface::DialectInlinerInterface;

  bool isLegalToInline(Operation *call, Operation *callable, bool wouldBeCloned) const override;
  bool isLegalToInline(Region *, Region *, bool, IRMapping &) const override { return true; }
  bool isLegalToInline(Operation *, Region *, bool, IRMapping &) const override { return true; }
};

}  // namespace pyxo
