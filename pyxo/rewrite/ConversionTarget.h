#pragma once

#include <functional>
#include <optional>
#include <unordered_map>

#include "pyxo/ir/OpHandle.h"

namespace pyxo {

/// Defines which operations are legal after a conversion.
class PYXO_EXPORT ConversionTarget {
public:
  enum class LegalizationAction {
    Legal,
    /// A callback decides for each operation.
    Dynamic,
    Illegal,
  };
  enum class Legality {
    Legal,
    Illegal,
    /// The target has no rule for the operation.
    Unknown,
  };
  /// Returns whether the operation is legal; unset if the callback doesn't decide. May look at other
  /// operations.
  using LegalityFn = std::function<std::optional<bool>(Operation *)>;

  explicit ConversionTarget(PYXOContext *context) : context(context) {}
  virtual ~ConversionTarget();
  PYXOContext *getContext() const { return context; }

  // Actions. A later action replaces an earlier one. Actions for operations precede those for dialects.

  /// The context doesn't have to know the name.
  void setOpAction(OperationName name, LegalizationAction action) {
    operations[name.getImpl()].action = action;
  }
  void setOpAction(dosk::StringRef name, LegalizationAction action) { setOpAction(getName(name), action); }
  void setDialectAction(dosk::ArrayRef<dosk::StringRef> names, LegalizationAction action);
  template <class... Ops>
  void addLegalOp() {
    (setOpAction(Ops::getOperationName(), LegalizationAction::Legal), ...);
  }
  template <class... Ops>
  void addIllegalOp() {
    (setOpAction(Ops::getOperationName(), LegalizationAction::Illegal), ...);
  }

  /// Decides about the operations with this name if their action is dynamic.
  void setLegalityCallback(OperationName name, LegalityFn callback) {
    operations[name.getImpl()].callback = std::move(callback);
  }
  /// Decides about operations without an action.
  void setLegalityCallback(LegalityFn callback) { callbackForOthers = std::move(callback); }
  /// Sets the dynamic action and its callback.
  void addDynamicallyLegalOp(dosk::StringRef name, LegalityFn callback) {
    setOpAction(name, LegalizationAction::Dynamic);
    setLegalityCallback(getName(name), std::move(callback));
  }
  /// The same for an operation class, which the callback receives.
  template <class OpT, class Callback>
  void addDynamicallyLegalOp(Callback callback) {
    addDynamicallyLegalOp(OpT::getOperationName(), [callback = std::move(callback)](Operation *op) mutable {
      return std::optional<bool>(callback(OpT(op)));
    });
  }
  /// If the callback returns true for an operation, all operations nested in it count as legal. The operation
  /// itself may still be illegal.
  void markOpRecursivelyLegal(dosk::StringRef name, LegalityFn callback) {
    operations[getName(name).getImpl()].recursiveCallback = std::move(callback);
  }

  Legality getLegality(Operation *op) const;
  bool isRecursivelyLegal(Operation *op) const;

private:
  struct Entry {
    std::optional<LegalizationAction> action;
    LegalityFn callback;
    LegalityFn recursiveCallback;
  };

  OperationName getName(dosk::StringRef name) const { return OperationName(name, context); }

  PYXOContext *context;
  /// The key is the shared description of an operation name.
  std::unordered_map<const OperationName::Impl *, Entry> operations;
  std::unordered_map<std::string, LegalizationAction> dialects;
  LegalityFn callbackForOthers;
};

}  // namespace pyxo
