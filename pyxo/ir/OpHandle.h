#pragma once

#include "pyxo/ir/DeclaredMembers.h"
#include "pyxo/ir/HandleHash.h"
#include "pyxo/ir/Interface.h"
#include "pyxo/ir/Operation.h"

// Handles for operations: `OpState` for any operation, `Op<X, Traits...>` for an operation class, and
// `OpInterface` for an interface. Also the models of operation classes.

namespace pyxo {

/// A handle to an operation, or null. Doesn't own the operation.
class PYXO_EXPORT OpState {
public:
  OpState() = default;
  OpState(std::nullptr_t) {}
  explicit OpState(Operation *op) : op(op) {}

  explicit operator bool() const { return op != nullptr; }
  operator Operation *() const { return op; }
  Operation *operator->() const { return op; }
  Operation *getOperation() const { return op; }
  const void *getAsOpaquePointer() const { return op; }
  PYXOContext *getContext() const { return op->getContext(); }
  Location getLoc() const { return op->getLoc(); }
  friend bool operator==(const OpState &left, const OpState &right) { return left.op == right.op; }
  friend bool operator==(const OpState &state, std::nullptr_t) { return state.op == nullptr; }
  friend dosk::hash_code hash_value(const OpState &state) {
    return dosk::hash_value(state.getAsOpaquePointer());
  }

  InFlightDiagnostic emitOpError(dosk::Twine text = {}) const { return op->emitOpError(text); }
  InFlightDiagnostic emitError(dosk::Twine text = {}) const { return op->emitError(text); }
  InFlightDiagnostic emitWarning(dosk::Twine text = {}) const { return op->emitWarning(text); }
  InFlightDiagnostic emitRemark(dosk::Twine text = {}) const { return op->emitRemark(text); }

  // These functions read and print operations whose class has no custom form. Defined in pyxo/text/.

  /// Reads the operation with a parser of its dialect. If the dialect has no parser for it, reports an error.
  static dosk::ParseResult parse(OpAsmParser &parser, OperationState &state);
  /// Prints the operation with the dialect's printer. If there is no such printer, prints the generic form.
  static void print(Operation *op, OpAsmPrinter &printer, dosk::StringRef defaultDialect);
  static void printOpName(Operation *op, OpAsmPrinter &printer, dosk::StringRef defaultDialect);
  /// Reads `<attribute>` if it is present. Otherwise, `result` stays null.
  static dosk::ParseResult genericParseProperties(OpAsmParser &parser, Attribute &result);
  static void genericPrintProperties(OpAsmPrinter &printer, Attribute properties,
                                     dosk::ArrayRef<dosk::StringRef> elidedNames = {});

protected:
  Operation *op = nullptr;
};

template <class From>
struct CastSource<From, std::enable_if_t<std::is_base_of_v<OpState, From>>> {
  static Operation *get(const From &from) { return from.getOperation(); }
};

/// The handle of an operation interface. For an unregistered operation, the dialect provides the method
/// table.
template <class Concrete, class Traits>
class OpInterface : public detail::InterfaceHandle<Concrete, OpState, Traits> {
public:
  using InterfaceBase = OpInterface;
  using typename detail::InterfaceHandle<Concrete, OpState, Traits>::Concept;
  using detail::InterfaceHandle<Concrete, OpState, Traits>::InterfaceHandle;
  OpInterface(Operation *op) : OpInterface::InterfaceHandle(OpState(op)) {}

  /// Calls `Concrete::getInterfaceFor`, since the result may differ between operations of the same class.
  static bool classof(Operation *op) { return Concrete::getInterfaceFor(OpState(op)) != nullptr; }
  static Concrete castFrom(Operation *op) { return Concrete(op); }
  static Concrete dynCastFrom(Operation *op) { return Concrete(op); }

  static const Concept *getInterfaceFor(OpState state) {
    OperationName name = state->getName();
    if (name.isRegistered())
      return static_cast<const Concept *>(name.getInterface(Concrete::getInterfaceID()));
    Dialect *dialect = name.getDialect();
    return dialect ? static_cast<const Concept *>(
                         dialect->getRegisteredInterfaceForOp(Concrete::getInterfaceID(), name))
                   : nullptr;
  }

  /// Attaches the interface to an operation class that doesn't list it; see `AttrOrTypeInterface`.
  template <class OpT, class ConcreteModel>
  static void attachModel(PYXOContext *context) {
    std::optional<RegisteredOperationName> name =
        RegisteredOperationName::lookup(TypeID::get<OpT>(), context);
    if (!name)
      dosk::report_fatal_error("Registering an interface for an operation that is not itself registered.");
    dialect_extension_detail::handleAdditionOfUndefinedPromisedInterface(
        *name->getDialect(), name->getTypeID(), Concrete::getInterfaceID());
    name->getImpl()
        ->getInterfaceMap()
        .template attachModel<typename Concrete::template FallbackModel<ConcreteModel>>();
  }
};

namespace OpTrait {

/// The base of all traits. Gives a trait access to its operation.
template <class Concrete, template <class> class Trait>
class TraitBase {
protected:
  Operation *getOperation() const {
    return static_cast<const OpState *>(
               static_cast<const Concrete *>(static_cast<const Trait<Concrete> *>(this)))
        ->getOperation();
  }
};

/// Runs the checks that are generated from a definition. The position of this trait in the list of traits
/// decides when the checks run.
template <class Concrete>
class OpInvariants : public TraitBase<Concrete, OpInvariants> {
public:
  static dosk::LogicalResult verifyTrait(Operation *op) { return Concrete(op).verifyInvariantsImpl(); }
};

}  // namespace OpTrait

namespace detail {

/// Converts the result of a fold with a single result to a list. Null becomes a failure. The operation's own
/// result means that the operation was changed in place, and becomes an empty list.
PYXO_EXPORT dosk::LogicalResult takeSingleFoldResult(Operation *op, OpFoldResult answer,
                                                     dosk::SmallVectorImpl<OpFoldResult> &results);

/// Calls the operation's own `fold`. If it returns no results, tries the traits that can fold.
template <class Concrete, class... Traits>
dosk::LogicalResult foldOperation(Operation *op, dosk::ArrayRef<Attribute> constants,
                                  dosk::SmallVectorImpl<OpFoldResult> &results) {
  dosk::LogicalResult own = dosk::failure();
  if constexpr (requires(Concrete concrete) { concrete.fold(constants); }) {
    own = takeSingleFoldResult(op, Concrete(op).fold(constants), results);
  } else if constexpr (requires(Concrete concrete, typename Concrete::FoldAdaptor adaptor) {
                         concrete.fold(adaptor);
                       }) {
    own = takeSingleFoldResult(op, Concrete(op).fold(typename Concrete::FoldAdaptor(constants, Concrete(op))),
                               results);
  } else if constexpr (requires(Concrete concrete, typename Concrete::FoldAdaptor adaptor) {
                         concrete.fold(adaptor, results);
                       }) {
    // Doesn't try the traits: except for `IsCommutative`, they only fold operations with one result.
    return Concrete(op).fold(typename Concrete::FoldAdaptor(constants, Concrete(op)), results);
  } else {
    static_assert(
        !declares_fold<Concrete>,
        "'fold' is public, and takes a dosk::ArrayRef<Attribute>, or the operation needs a FoldAdaptor");
  }
  if (!results.empty())
    return own;

  [[maybe_unused]] auto foldWith = [&]<class Trait>(std::type_identity<Trait>) {
    if constexpr (requires { Trait::foldTrait(op, constants, results); }) {
      return succeeded(Trait::foldTrait(op, constants, results));
    } else {
      static_assert(!declares_foldTrait<Trait>,
                    "'foldTrait' is public and static, and takes the operation, its constant operands and a "
                    "list for the results");
      return false;
    }
  };
  bool folded = (foldWith(std::type_identity<Traits>()) || ...);
  return dosk::success(folded || succeeded(own));
}

/// The TypeIDs of a list of traits. Classes with the same traits share one array of TypeIDs.
template <class... Traits>
dosk::ArrayRef<TypeID> getTraitIDs() {
  static const TypeID ids[] = {TypeID::get<Traits>()..., TypeID()};
  return {ids, sizeof...(Traits)};
}

}  // namespace detail

/// The base of every operation class `X`. Provides the TypeID of the class, and combines its traits.
template <class Concrete, template <class> class... Traits>
class Op : public OpState, public Traits<Concrete>... {
public:
  using Base = Op<Concrete, Traits...>;

  Op() = default;
  Op(std::nullptr_t) {}
  explicit Op(Operation *op) : OpState(op) {}

  /// Makes calls of `getOperation` unambiguous, since each trait has a `getOperation` too.
  using OpState::getOperation;

  static bool classof(Operation *op) { return op->getName().getTypeID() == TypeID::get<Concrete>(); }
  static Concrete castFrom(Operation *op) { return Concrete(op); }
  /// The names of the inherent and derived attributes. The operand segment sizes, if any, must be the last.
  static dosk::ArrayRef<dosk::StringRef> getAttributeNames() { return {}; }

  static dosk::ArrayRef<TypeID> getTraits() { return detail::getTraitIDs<Traits<void>...>(); }
  static bool hasTrait(TypeID trait) {
    for (TypeID id : getTraits())
      if (id == trait)
        return true;
    return false;
  }
  template <template <class> class Trait>
  static constexpr bool hasTrait() {
    return (std::is_same_v<Trait<Concrete>, Traits<Concrete>> || ...);
  }
  static detail::InterfaceMap getInterfaceMap() {
    detail::InterfaceMap map;
    map.insertPotentialInterfaces<Traits<Concrete>...>();
    return map;
  }

  /// Runs the checks of the traits in their order, then the handwritten `verify`.
  static dosk::LogicalResult verifyInvariants(Operation *op) {
    return dosk::success((succeeded(verifyTrait<Traits<Concrete>>(op)) && ...) &&
                         succeeded(verifyByHand(Concrete(op))));
  }
  /// Runs all checks except the ones of traits: first the checks generated from the definition, then
  /// `verify`.
  dosk::LogicalResult verifyInvariants() const {
    Concrete concrete(op);
    if constexpr (requires { concrete.verifyInvariantsImpl(); })
      if (failed(concrete.verifyInvariantsImpl()))
        return dosk::failure();
    return verifyByHand(concrete);
  }
  /// Whether the class has checks that must run after the nested operations were verified.
  static constexpr bool checksRegions() {
    constexpr bool hasOwnCheck = requires(Concrete concrete) { concrete.verifyRegions(); };
    static_assert(hasOwnCheck || !detail::declares_verifyRegions<Concrete>,
                  "'verifyRegions' is public and has no parameters");
    return hasOwnCheck || (requires(Operation * op) { Traits<Concrete>::verifyRegionTrait(op); } || ...);
  }
  /// Runs the checks that need valid nested operations.
  static dosk::LogicalResult verifyRegionInvariants(Operation *op) {
    if (!(succeeded(verifyRegionTrait<Traits<Concrete>>(op)) && ...))
      return dosk::failure();
    if constexpr (requires(Concrete concrete) { concrete.verifyRegions(); })
      return Concrete(op).verifyRegions();
    else
      return dosk::success();
  }

  /// Whether the class or one of its traits has a fold function.
  static constexpr bool folds() {
    return (detail::declares_fold<Concrete> || ... || detail::declares_foldTrait<Traits<Concrete>>);
  }
  static dosk::LogicalResult foldHook(Operation *op, dosk::ArrayRef<Attribute> constants,
                                      dosk::SmallVectorImpl<OpFoldResult> &results) {
    return detail::foldOperation<Concrete, Traits<Concrete>...>(op, constants, results);
  }

private:
  static dosk::LogicalResult verifyByHand([[maybe_unused]] Concrete concrete) {
    if constexpr (requires { concrete.verify(); }) {
      return concrete.verify();
    } else {
      static_assert(!detail::declares_verify<Concrete>, "'verify' is public and has no parameters");
      return dosk::success();
    }
  }
  template <class Trait>
  static dosk::LogicalResult verifyTrait([[maybe_unused]] Operation *op) {
    if constexpr (requires { Trait::verifyTrait(op); }) {
      return Trait::verifyTrait(op);
    } else {
      static_assert(!detail::declares_verifyTrait<Trait>,
                    "'verifyTrait' is public and static, and takes an Operation *");
      return dosk::success();
    }
  }
  template <class Trait>
  static dosk::LogicalResult verifyRegionTrait([[maybe_unused]] Operation *op) {
    if constexpr (requires { Trait::verifyRegionTrait(op); }) {
      return Trait::verifyRegionTrait(op);
    } else {
      static_assert(!detail::declares_verifyRegionTrait<Trait>,
                    "'verifyRegionTrait' is public and static, and takes an Operation *");
      return dosk::success();
    }
  }
};

/// The functions of an operation class that the framework calls. A pointer is null if the class doesn't have
/// the function.
struct OperationHooks {
  TypeID (*getTypeID)();
  dosk::ArrayRef<TypeID> (*getTraits)();
  detail::InterfaceMap (*getInterfaces)();
  dosk::ArrayRef<dosk::StringRef> (*getAttributeNames)();
  dosk::ParseResult (*parse)(OpAsmParser &parser, OperationState &state);
  void (*print)(Operation *op, OpAsmPrinter &printer);
  dosk::LogicalResult (*verify)(Operation *op);
  dosk::LogicalResult (*verifyRegions)(Operation *op);
  dosk::LogicalResult (*fold)(Operation *op, dosk::ArrayRef<Attribute> constants,
                              OperationName::FoldResults &results);
  void (*getCanonicalizationPatterns)(RewritePatternSet &patterns, PYXOContext *context);
};

namespace detail {

template <class X>
constexpr auto findPrinter() -> void (*)(Operation *, OpAsmPrinter &) {
  if constexpr (requires(X concrete, OpAsmPrinter & printer) { concrete.print(printer); }) {
    using Inherited = std::integral_constant<decltype(&OpState::parse), &OpState::parse>;
    static_assert(!std::is_same_v<std::integral_constant<decltype(&OpState::parse), &X::parse>, Inherited>,
                  "an operation with a 'print' of its own needs a 'parse' that reads the text back");
    return [](Operation *op, OpAsmPrinter &printer) { X(op).print(printer); };
  } else {
    // Refuses classes whose `print` has the wrong parameters. Otherwise, it would be ignored.
    using Inherited = std::integral_constant<decltype(&OpState::print), &OpState::print>;
    static_assert(
        requires {
          requires std::is_same_v<std::integral_constant<decltype(&OpState::print), &X::print>, Inherited>;
        },
        "'print' takes an OpAsmPrinter &");
    return nullptr;
  }
}
template <class X>
constexpr auto findCanonicalizer() -> void (*)(RewritePatternSet &, PYXOContext *) {
  if constexpr (requires(RewritePatternSet & patterns, PYXOContext * context) {
                  X::getCanonicalizationPatterns(patterns, context);
                }) {
    return &X::getCanonicalizationPatterns;
  } else {
    static_assert(!declares_getCanonicalizationPatterns<X>,
                  "'getCanonicalizationPatterns' is public and static, and takes a RewritePatternSet & and a "
                  "PYXOContext *");
    return nullptr;
  }
}

}  // namespace detail

template <class X>
inline constexpr OperationHooks operationHooks = {
    [] { return TypeID::get<X>(); },
    &X::Base::getTraits,
    &X::Base::getInterfaceMap,
    &X::getAttributeNames,
    &X::parse,
    detail::findPrinter<X>(),
    &X::Base::verifyInvariants,
    X::Base::checksRegions() ? &X::Base::verifyRegionInvariants : nullptr,
    X::Base::folds() ? &X::Base::foldHook : nullptr,
    detail::findCanonicalizer<X>(),
};

/// A function that returns whether the custom form can express everything in an operation. A null pointer
/// means that it always can.
using TextCondition = bool (*)(Operation *op);
struct OperationDescription;

/// Implements the model for all operation classes. `OperationHooks` contains the differences between the
/// classes. For classes with properties, `ModelWithProperties` in pyxo/classes/OperationModel.h adds the
/// functions that handle the properties.
class PYXO_EXPORT ClassOperationModel : public OperationName::Impl {
public:
  ClassOperationModel(dosk::StringRef name, Dialect *dialect, const OperationHooks &hooks,
                      TextCondition condition = nullptr);
  /// For generated classes. Defined in pyxo/classes/.
  ClassOperationModel(const OperationDescription &description, Dialect *dialect, const OperationHooks &hooks);

  dosk::LogicalResult foldHook(Operation *op, dosk::ArrayRef<Attribute> constants,
                               OperationName::FoldResults &results) final;
  void getCanonicalizationPatterns(RewritePatternSet &patterns, PYXOContext *context) final;
  bool hasTrait(TypeID trait) final;
  OperationName::ParseAssemblyFn getParseAssemblyFn() final;
  void printAssembly(Operation *op, OpAsmPrinter &printer, dosk::StringRef defaultDialect) final;
  dosk::LogicalResult verifyInvariants(Operation *op) final;
  dosk::LogicalResult verifyRegionInvariants(Operation *op) final;

private:
  const OperationHooks &hooks;
  TextCondition hasTextFor;
  dosk::ArrayRef<TypeID> traits;
};

/// The model of a handwritten class. That of a generated class is in pyxo/classes/OperationModel.h.
template <class X>
class RegisteredOperationName::Model final : public ClassOperationModel {
  static_assert(
      !requires { typename X::Properties; }, "properties need the tables of a generated class");

public:
  explicit Model(Dialect *dialect) : ClassOperationModel(X::getOperationName(), dialect, operationHooks<X>) {}
};

template <class X>
void RegisteredOperationName::insert(Dialect &dialect) {
  static_assert(std::is_same_v<decltype(X::castFrom(nullptr)), X>,
                "the base of an operation X is Op<X, ...>");
  static_assert(std::is_constructible_v<X, Operation *>, "an operation class needs 'using Op::Op;'");
  insert(std::make_unique<Model<X>>(&dialect), X::getAttributeNames());
}

template <class... Operations>
void Dialect::addOperations() {
  (RegisteredOperationName::insert<Operations>(*this), ...);
}

}  // namespace pyxo
