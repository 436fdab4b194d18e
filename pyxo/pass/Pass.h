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

/// A transformation or analysis with a name on the command line. It runs on one operation at a time, and may
/// only change that operation and what is nested in it.
class PYXO_EXPORT Pass {
public:
  template <class T>
  using Option = PassOption<T>;
  /// Receives an error message, and returns failure.
  using ErrorHandler = dosk::function_ref<dosk::LogicalResult(dosk::StringRef message)>;

  virtual ~Pass();
  Pass &operator=(const Pass &) = delete;

  // Implemented by each pass.

  /// The name of the C++ class of the pass.
  virtual dosk::StringRef getName() const = 0;
  /// Registers the dialects whose operations the pass may create. They are loaded before it runs.
  virtual void getDependentDialects(DialectRegistry &registry) const;
  /// The name of the pass on the command line.
  virtual dosk::StringRef getArgument() const { return {}; }
  virtual dosk::StringRef getDescription() const { return {}; }
  /// Works on `getOperation()`. An error that is reported doesn't make the pass fail; call
  /// `signalPassFailure` for that.
  virtual void runOnOperation() = 0;
  /// Copies the object. `clone` calls this function, and then copies the options.
  virtual std::unique_ptr<Pass> clonePass() const = 0;
  /// Sets options from a text such as `rounds=3 mode="as is"`.
  virtual dosk::LogicalResult initializeOptions(dosk::StringRef text, ErrorHandler emitError);
  /// Called once in each `PassManager::run`, before the first pass runs.
  virtual dosk::LogicalResult initialize(PYXOContext *context);
  /// Whether the pass can run on operations with this name.
  virtual bool canScheduleOn(dosk::StringRef operationName) const;

  // Called by the framework.

  /// A copy with the same option values.
  std::unique_ptr<Pass> clone() const;
  TypeID getTypeID() const { return passID; }
  /// The name of the only kind of operation that the pass runs on. Empty if the pass runs on all kinds.
  dosk::StringRef getOpName() const { return opName; }
  dosk::ArrayRef<PassOptionBase *> getOptions() const { return options; }

protected:
  /// The text of `opName` must live as long as the pass. The name of an operation class always does.
  explicit Pass(TypeID passID, dosk::StringRef opName = {}) : passID(passID), opName(opName) {}
  /// The list of options starts empty. `clone` fills it.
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

/// The base of passes that only run on operations of class `OpT`. `void` means any operation.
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

/// Implements `classof`, `getName` and `clonePass` for the pass class `Class`.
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

/// Registers a pass under its argument, its name on the command line. If another pass already has this
/// argument, the new pass is ignored.
PYXO_EXPORT void registerPass(PassFactory factory);
/// A new pass with default options. Null if no pass has the argument.
PYXO_EXPORT std::unique_ptr<Pass> createRegisteredPass(dosk::StringRef argument);
/// The arguments of all registered passes, in alphabetical order.
PYXO_EXPORT std::vector<dosk::StringRef> getRegisteredPassArguments();

/// Registers the pass class `Class` when an object of this type is constructed.
template <class Class>
struct PassRegistration {
  PassRegistration() {
    registerPass([] { return std::make_unique<Class>(); });
  }
};

}  // namespace pyxo
