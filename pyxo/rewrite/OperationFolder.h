#pragma once

#include <unordered_map>

#include "pyxo/rewrite/PatternRewriter.h"

namespace pyxo {

/// The result of asking an operation to fold.
enum class FoldOutcome {
  /// The operation can't be folded.
  Unchanged,
  /// The operation changed itself. The driver visits the users of its results again.
  ChangedInPlace,
  /// Every result has a replacement. The caller redirects the uses and erases the operation.
  Replaced,
};

/// Folds operations, creates constants for the results, and merges equal constants of a region.
class PYXO_EXPORT OperationFolder {
public:
  /// Creates no constants outside `limit`. Null means no limit.
  OperationFolder(RewriterBase &rewriter, Region *limit, bool mergeConstants)
      : rewriter(rewriter), limit(limit), mergeConstants(mergeConstants) {}

  FoldOutcome fold(Operation *op, dosk::SmallVectorImpl<Value> &replacements);

  /// Replaces a constant by an equal, earlier one. Returns whether there was one.
  bool mergeConstant(Operation *constant);
  /// Must be called before an operation is erased, and after it was moved or changed.
  void forget(Operation *op);

private:
  struct ConstantKey {
    Region *region;
    Dialect *dialect;
    Attribute value;
    Type type;
    friend bool operator==(const ConstantKey &, const ConstantKey &) = default;
  };
  struct ConstantKeyHash {
    size_t operator()(const ConstantKey &key) const {
      return static_cast<size_t>(
          dosk::hash_combine(static_cast<const void *>(key.region), static_cast<const void *>(key.dialect),
                             key.value.getAsOpaquePointer(), key.type.getAsOpaquePointer()));
    }
  };

  Region *getConstantRegion(Operation *op) const;
  /// The recorded constant, unless a pattern has changed it without notifying the driver.
  Operation *findConstant(const ConstantKey &key);
  void insertConstants(dosk::ArrayRef<Operation *> made, Region *region);
  void record(Operation *constant, const ConstantKey &key);

  RewriterBase &rewriter;
  Region *limit;
  bool mergeConstants;
  std::unordered_map<ConstantKey, Operation *, ConstantKeyHash> constants;
  std::unordered_map<Operation *, ConstantKey> keys;
};

}  // namespace pyxo
