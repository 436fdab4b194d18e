#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "dosk/ArrayRef.h"
#include "dosk/TypeName.h"
#include "pyxo/ir/DialectRegistry.h"
#include "pyxo/ir/Operation.h"
#include "pyxo/pass/Option.h"

namespace pyxo {

/// A transformation or analysis that people can name on a command line. It sees one operation at a time, may
/// change that operation and what is in it, and nothing else.
class PYXO_EXPORT Pass {
public:
  template <class T>
  using Option = PassOption<T>;
  /// Told what is wrong with a text; returns failure.
  using ErrorHandler = dosk::function_ref<dosk::LogicalResult(dosk::StringRef message)>;

  virtual ~Pass();
  Pass &operator=(const Pass &) = delete;

  // What a pass says of itself and does.

  /// The name of its class.
  virtual dosk::StringRef getName() const = 0;
  /// Dialects whose operations it may create. They are loaded before it runs.
  virtual void getDependentDialects(DialectRegistry &registry) const;
  /// The name on a command line.
  virtual dosk::StringRef getArgument() const { return {}; }
  virtual dosk::StringRef getDescription() const { return {}; }
  /// Does the work on `getOperation()`. What it reports does not make it fail: `signalPassFailure` does.
  virtual void runOnOperation() = 0;
  /// A copy of the object. Only `clone` tells it where its options are.
  virtual std::unique_ptr<Pass> clonePass() const = 0;
  /// Sets options from a text such as `rounds=3 mode="as is"`.
  virtual dosk::LogicalResult initializeOptions(dosk::StringRef text, ErrorHandler emitError);
  /// Called once before the first operation.
  virtual dosk::LogicalResult initialize(PYXOContext *context);
  /// Whether it can run on operations of this name.
  virtual bool canScheduleOn(dosk::StringRef operationName) const;

  // What the framework asks of it.

  /// A copy with the same option values.
  std::unique_ptr<Pass> clone() const;
  TypeID getTypeID() const { return passID; }
  /// The only kind of operation that it runs on; none when it takes any.
  dosk::StringRef getOpName() const { return opName; }
  dosk::ArrayRef<PassOptionBase *> getOptions() const { return options; }

protected:
  /// `opName` must live as long as the pass, as the name of an operation class does.
  explicit Pass(TypeID passID, dosk::StringRef opName = {}) : passID(passID), opName(opName) {}
  /// The options of `other` are not those of this object, which `clone` finds.
  Pass(const Pass &other) : passID(other.passID), opName(other.opName) {}

  Operation *getOperation() const { return operation; }
  PYXOContext *getContext() const { return operation->getContext(); }
  void signalPassFailure() { hasFailed = true; }

private:
  friend class PassManager;
  friend class PassOptionBase;

  TypeID passID;
  dosk::StringRef opName;
  std::vector<PassOptionBase *> options;
  Operation *operation = nullptr;
  bool hasFailed = false;
};

/// The base of passes that run on operations of class `OpT` only; `void` means on any.
template <class OpT = void>
class OperationPass : public Pass {
protected:
  explicit OperationPass(TypeID passID) : Pass(passID, OpT::getOperationName()) {}
  OperationPass(const OperationPass &) = default;

  OpT getOperation() const { return OpT(Pass::getOperation()); }
};

template <>
class OperationPass<void> : public Pass {
protected:
  explicit OperationPass(TypeID passID) : Pass(passID) {}
  OperationPass(const OperationPass &) = default;
};

/// What the pass class `Class` need not write itself: its identity, its name and how to copy it.
template <class Class, class Base>
class PassWrapper : public Base {
public:
  static bool classof(const Pass *pass) { return pass->getTypeID() == TypeID::get<Class>(); }

  dosk::StringRef getName() const override { return dosk::getTypeName<Class>(); }

protected:
  PassWrapper() : Base(TypeID::get<Class>()) {}
  PassWrapper(const PassWrapper &) = default;

  std::unique_ptr<Pass> clonePass() const override {
    return std::make_unique<Class>(*static_cast<const Class *>(this));
  }
};

using PassFactory = std::function<std::unique_ptr<Pass>()>;

/// Makes a pass known under its argument. Whoever comes first keeps the argument.
PYXO_EXPORT void registerPass(PassFactory factory);
/// A new pass with default options, or null when nobody registered the argument.
PYXO_EXPORT std::unique_ptr<Pass> createRegisteredPass(dosk::StringRef argument);
/// In ascending order.
PYXO_EXPORT std::vector<dosk::StringRef> getRegisteredPassArguments();

/// Registers the pass class where it is constructed.
template <class Class>
struct PassRegistration {
  PassRegistration() {
    registerPass([] { return std::make_unique<Class>(); });
  }
};

}  // namespace pyxo
