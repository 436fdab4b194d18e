#pragma once

#include <functional>
#include <optional>
#include <unordered_map>

#include "pyxo/ir/OpHandle.h"

namespace pyxo {

/// What the result of a conversion may consist of.
class PYXO_EXPORT ConversionTarget {
public:
  enum class LegalizationAction {
    Legal,
    /// A callback judges each operation.
    Dynamic,
    Illegal,
  };
  enum class Legality {
    Legal,
    Illegal,
    /// Nothing is said about the operation.
    Unknown,
  };
  /// No answer means that nothing is said. It is asked about the IR as it stands, and may look around in it.
  using LegalityFn = std::function<std::optional<bool>(Operation *)>;

  explicit ConversionTarget(PYXOContext *context) : context(context) {}
  virtual ~ConversionTarget();
  PYXOContext *getContext() const { return context; }

  // Actions. A later one replaces an earlier one; that for an operation precedes that for its dialect.

  /// The context need not know the name.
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

  /// Judges operations of a name whose action is dynamic.
  void setLegalityCallback(OperationName name, LegalityFn callback) {
    operations[name.getImpl()].callback = std::move(callback);
  }
  /// Judges operations without an action.
  void setLegalityCallback(LegalityFn callback) { callbackForOthers = std::move(callback); }
  /// Sets the dynamic action and its callback.
  void addDynamicallyLegalOp(dosk::StringRef name, LegalityFn callback) {
    setOpAction(name, LegalizationAction::Dynamic);
    setLegalityCallback(getName(name), std::move(callback));
  }
  /// The same for a class, which the callback takes.
  template <class OpT, class Callback>
  void addDynamicallyLegalOp(Callback callback) {
    addDynamicallyLegalOp(OpT::getOperationName(), [callback = std::move(callback)](Operation *op) mutable {
      return std::optional<bool>(callback(OpT(op)));
    });
  }
  /// Where the callback says yes, all that is nested in the operation counts as legal, whatever it is itself.
  void markOpRecursivelyLegal(dosk::StringRef name, LegalityFn callback) {
    operations[getName(name).getImpl()].recursiveCallback = std::move(callback);
  }

  // Questions.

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
  /// By the model behind a name.
  std::unordered_map<const OperationName::Impl *, Entry> operations;
  std::unordered_map<std::string, LegalizationAction> dialects;
  LegalityFn callbackForOthers;
};

}  // namespace pyxo
