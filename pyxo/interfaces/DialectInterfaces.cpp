/*
 * Holds the answers a dialect gives for each interface method that it doesn't override. Folding
 * and bytecode writing report failure, inlining is refused, and reduction with a tester adds no
 * patterns. Arguments and results pass through inlining unchanged, and an upgrade succeeds without
 * touching the operation. The defaults keep no state and don't call one another.
 */
#include "pyxo/interfaces/BytecodeDialectInterface.h"
#include "pyxo/interfaces/ConvertToEmitCPatternInterface.h"
#include "pyxo/interfaces/DialectFoldInterface.h"
#include "pyxo/interfaces/DialectInlinerInterface.h"
#include "pyxo/interfaces/DialectReductionPatternInterface.h"
#include "pyxo/ir/Operation.h"

// The default implementations of dialect interfaces.

namespace pyxo {

using dosk::ArrayRef;
using dosk::LogicalResult;

LogicalResult DialectFoldInterface::fold(Operation *, ArrayRef<Attribute>,
                                         dosk::SmallVectorImpl<OpFoldResult> &) const {
  return dosk::failure();
}
bool DialectFoldInterface::shouldMaterializeInto(Region *) const { return false; }

// Calls, regions and single operations are refused separately, so overriding one overload leaves
// the other two at false.
bool DialectInlinerInterface::isLegalToInline(Operation *, Operation *, bool) const { return false; }
bool DialectInlinerInterface::isLegalToInline(Region *, Region *, bool, IRMapping &) const { return false; }
bool DialectInlinerInterface::isLegalToInline(Operation *, Region *, bool, IRMapping &) const {
  return false;
}
bool DialectInlinerInterface::shouldAnalyzeRecursively(Operation *) const { return true; }
// Leaves the terminator in place. A dialect that lets bodies with its own terminators be inlined
// must override this, or control doesn't continue in the destination block.
void DialectInlinerInterface::handleTerminator(Operation *, Block *) const {}
void DialectInlinerInterface::handleTerminator(Operation *, ValueRange) const {}
// Null keeps the call, so by default only calls whose types match the function's can be inlined.
Operation *DialectInlinerInterface::materializeCallConversion(OpBuilder &, Value, Type, Location) const {
  return nullptr;
}
Value DialectInlinerInterface::handleArgument(OpBuilder &, Operation *, Operation *, Value argument,
                                              DictionaryAttr) const {
  return argument;
}
Value DialectInlinerInterface::handleResult(OpBuilder &, Operation *, Operation *, Value result,
                                            DictionaryAttr) const {
  return result;
}
void DialectInlinerInterface::processInlinedCallBlocks(Operation *, ArrayRef<Block *>) const {}
bool DialectInlinerInterface::allowSingleBlockOptimization(ArrayRef<Block *>) const { return true; }

// Only the presence of the attribute on the call counts, not its value: even a "noinline" set to
// false blocks inlining. The callable isn't consulted.
bool UnrestrictedInlinerInterface::isLegalToInline(Operation *call, Operation *, bool) const {
  return !call->getAttr("noinline");
}

void DialectReductionPatternInterface::populateReductionPatternsWithTester(RewritePatternSet &,
                                                                           Tester &) const {}

// A dialect that overrides a write method must override the matching read method too, because the
// default yields null.
Attribute BytecodeDialectInterface::readAttribute(DialectBytecodeReader &) const { return nullptr; }
Type BytecodeDialectInterface::readType(DialectBytecodeReader &) const { return nullptr; }
LogicalResult BytecodeDialectInterface::writeAttribute(Attribute, DialectBytecodeWriter &) const {
  return dosk::failure();
}
LogicalResult BytecodeDialectInterface::writeType(Type, DialectBytecodeWriter &) const {
  return dosk::failure();
}
void BytecodeDialectInterface::writeVersion(DialectBytecodeWriter &) const {}
std::unique_ptr<DialectVersion> BytecodeDialectInterface::readVersion(DialectBytecodeReader &) const {
  return nullptr;
}
// Success without a change means that operations of an older version are kept as they were read.
LogicalResult BytecodeDialectInterface::upgradeFromVersion(Operation *, const DialectVersion &) const {
  return dosk::success();
}
std::unique_ptr<DialectVersion> BytecodeDialectInterface::parseVersion(dosk::StringRef) const {
  return nullptr;
}

}  // namespace pyxo
