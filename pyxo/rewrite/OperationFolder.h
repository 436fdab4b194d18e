#pragma once

#include <unordered_map>

#include "pyxo/rewrite/PatternRewriter.h"

namespace pyxo {

/// What became of an operation that was asked to fold.
enum class FoldOutcome {
  /// Nothing is known about its results: it stays as it is.
  Unchanged,
  /// It changed itself. Whoever uses its results deserves another look.
  ChangedInPlace,
  /// It will have replacements, which themselves may change before that.
  PutOff,
  /// Every result has a replacement. The caller redirects the uses and erases the operation.
  Replaced,
};

/// Folds operations, makes constants of what comes out and keeps one constant of a kind for each region.
class PYXO_EXPORT OperationFolder {
public:
  /// Constants stay inside `limit`, or inside the outermost region when it is null.
  OperationFolder(RewriterBase &rewriter, Region *limit, bool mergeConstants)
      : rewriter(rewriter), limit(limit), mergeConstants(mergeConstants) {}

  /// `isPutOff` is asked about all existing values that would replace results, before any constant is made.
  FoldOutcome fold(Operation *op, dosk::SmallVectorImpl<Value> &replacements,
                   dosk::function_ref<bool(Value)> isPutOff);

  /// Merges a constant with an equal one that comes before all its uses. True when it is gone. `superseded`
  /// is set to an equal one that it comes before in turn, and that can be merged with it from now on.
  bool visitConstant(Operation *constant, Operation *&superseded);
  /// Must be told of every operation that is about to go, and of those that were moved or changed.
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
  /// The constant on record, unless somebody has changed it without a word.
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
