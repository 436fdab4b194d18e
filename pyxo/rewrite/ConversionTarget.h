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
    /// A callback decides whether each operation is legal.
    Dynamic,
    Illegal,
  };
  enum class Legality {
    Legal,
    Illegal,
    /// The target has no rule for the operation.
    Unknown,
  };
  /// Returns whether the operation is legal, or `std::nullopt` to leave this undecided. May look at other
  /// operations.
  using LegalityFn = std::function<std::optional<bool>(Operation *)>;

  explicit ConversionTarget(PYXOContext *context) : context(context) {}
  virtual ~ConversionTarget();
  PYXOContext *getContext() const { return context; }

  // Actions. A later action replaces an earlier one. The action for an operation overrides its dialect's.

  /// The operation need not be registered.
  void setOpAction(OperationName name, LegalizationAction action) { operations[name].action = action; }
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

  /// The callback decides about operations with this name if their action is dynamic.
  void setLegalityCallback(OperationName name, LegalityFn callback) {
    operations[name].callback = std::move(callback);
  }
  /// The callback is asked last, if neither an action nor another callback decides about an operation.
  void setLegalityCallback(LegalityFn callback) { callbackForOthers = std::move(callback); }
  void addDynamicallyLegalOp(dosk::StringRef name, LegalityFn callback) {
    setOpAction(name, LegalizationAction::Dynamic);
    setLegalityCallback(getName(name), std::move(callback));
  }
  /// Makes the action for an operation class dynamic. The callback receives an object of this class.
  template <class OpT, class Callback>
  void addDynamicallyLegalOp(Callback callback) {
    addDynamicallyLegalOp(OpT::getOperationName(), [callback = std::move(callback)](Operation *op) mutable {
      return std::optional<bool>(callback(OpT(op)));
    });
  }
  /// If the callback returns true for an operation, all operations nested in it count as legal. The operation
  /// itself may still be illegal.
  void markOpRecursivelyLegal(dosk::StringRef name, LegalityFn callback) {
    operations[getName(name)].recursiveCallback = std::move(callback);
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
  std::unordered_map<OperationName, Entry> operations;
  std::unordered_map<std::string, LegalizationAction> dialects;
  LegalityFn callbackForOthers;
};

}  // namespace pyxo
