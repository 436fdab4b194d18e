#pragma once

#include "pyxo/ir/Interface.h"
#include "pyxo/ir/Operation.h"

// The handles through which C++ code sees operations: `OpState` for any operation, `Op<X, Traits...>` for a
// class, `OpInterface` for what several classes can do. And the model that registers a class.

namespace pyxo {

/// A handle to an operation; null means none. It owns nothing.
class PYXO_EXPORT OpState {
public:
  OpState() = default;
  OpState(std::nullptr_t) {}
  explicit OpState(Operation *op) : op(op) {}

  explicit operator bool() const { return op != nullptr; }
  operator Operation *() const { return op; }
  Operation *operator->() const { return op; }
  Operation *getOperation() const { return op; }
  PYXOContext *getContext() const { return op->getContext(); }
  Location getLoc() const { return op->getLoc(); }
  friend bool operator==(const OpState &left, const OpState &right) { return left.op == right.op; }
  friend bool operator==(const OpState &state, std::nullptr_t) { return state.op == nullptr; }
  friend dosk::hash_code hash_value(const OpState &state) {
    return dosk::hash_value(static_cast<const void *>(state.op));
  }

  InFlightDiagnostic emitOpError(dosk::Twine text = {}) const { return op->emitOpError(text); }
  InFlightDiagnostic emitError(dosk::Twine text = {}) const { return op->emitError(text); }
  InFlightDiagnostic emitWarning(dosk::Twine text = {}) const { return op->emitWarning(text); }
  InFlightDiagnostic emitRemark(dosk::Twine text = {}) const { return op->emitRemark(text); }

  // The text of operations whose class has no form of its own; see text/.

  /// Asks the dialect for a parser of the operation; refuses the custom form when there is none.
  static dosk::ParseResult parse(OpAsmParser &parser, OperationState &state);
  /// Prints through the dialect's printer, or in generic form.
  static void print(Operation *op, OpAsmPrinter &printer, dosk::StringRef defaultDialect);
  static void printOpName(Operation *op, OpAsmPrinter &printer, dosk::StringRef defaultDialect);
  /// Reads `<attribute>` when it is there; leaves null when it is not.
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

/// The handle of an operation interface. For an unregistered operation its dialect is asked.
template <class Concrete, class Traits>
class OpInterface : public detail::InterfaceHandle<Concrete, OpState, Traits> {
public:
  using InterfaceBase = OpInterface;
  using Handle = detail::InterfaceHandle<Concrete, OpState, Traits>;
  using Handle::Handle;
  using typename Handle::Concept;
  OpInterface(Operation *op) : Handle(OpState(op)) {}

  /// Asks `Concrete`, whose answer may differ from one operation of a class to the next.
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

  /// Gives the interface to an operation class that does not list it; see AttrOrTypeInterface.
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

/// The base of all traits: gives them the operation they sit on.
template <class Concrete, template <class> class Trait>
class TraitBase {
protected:
  Operation *getOperation() const {
    return static_cast<const OpState *>(
               static_cast<const Concrete *>(static_cast<const Trait<Concrete> *>(this)))
        ->getOperation();
  }
};

/// The checks that a definition asks for, at their place among those of the traits.
template <class Concrete>
class OpInvariants : public TraitBase<Concrete, OpInvariants> {
public:
  static dosk::LogicalResult verifyTrait(Operation *op) { return Concrete(op).verifyInvariantsImpl(); }
};

}  // namespace OpTrait

namespace detail {

/// Brings the answer of a one-result fold into the form of a fold with a result list: nothing known is a
/// failure, the operation's own result means that it changed in place.
PYXO_EXPORT dosk::LogicalResult takeSingleFoldResult(Operation *op, OpFoldResult answer,
                                                     dosk::SmallVectorImpl<OpFoldResult> &results);

/// Folds with the operation's own `fold` and, where that gives no value, with the traits that fold.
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
    // Its outcome stands as it is: an operation with several results has no folding trait.
    return Concrete(op).fold(typename Concrete::FoldAdaptor(constants, Concrete(op)), results);
  } else {
    static_assert(
        !requires { &Concrete::fold; },
        "'fold' takes a dosk::ArrayRef<Attribute>, or the operation needs a FoldAdaptor");
  }
  if (!results.empty())
    return own;

  [[maybe_unused]] auto foldWith = [&]<class Trait>(std::type_identity<Trait>) {
    if constexpr (requires { Trait::foldTrait(op, constants, results); })
      return succeeded(Trait::foldTrait(op, constants, results));
    else
      return false;
  };
  bool folded = (foldWith(std::type_identity<Traits>()) || ...);
  return dosk::success(folded || succeeded(own));
}

/// The identities of a list of traits. Classes with the same list share them.
template <class... Traits>
dosk::ArrayRef<TypeID> getTraitIDs() {
  static const TypeID ids[] = {TypeID::get<Traits>()..., TypeID()};
  return {ids, sizeof...(Traits)};
}

}  // namespace detail

/// The base of every operation class `X`: its identity, and what its list of traits adds up to.
template <class Concrete, template <class> class... Traits>
class Op : public OpState, public Traits<Concrete>... {
public:
  using Base = Op<Concrete, Traits...>;

  Op() = default;
  Op(std::nullptr_t) {}
  explicit Op(Operation *op) : OpState(op) {}

  /// The traits have it too, for themselves.
  using OpState::getOperation;

  static bool classof(Operation *op) { return op->getName().getTypeID() == TypeID::get<Concrete>(); }
  static Concrete castFrom(Operation *op) { return Concrete(op); }
  /// Names to intern with the class, for those that ask for these attributes often.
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

  /// The checks of the traits in their order, then the hand-written one.
  static dosk::LogicalResult verifyInvariants(Operation *op) {
    return dosk::success((succeeded(verifyTrait<Traits<Concrete>>(op)) && ...) &&
                         succeeded(verifyByHand(Concrete(op))));
  }
  /// What the definition asks for, then the hand-written check: all but the traits.
  dosk::LogicalResult verifyInvariants() const {
    Concrete concrete(op);
    if constexpr (requires { concrete.verifyInvariantsImpl(); })
      if (failed(concrete.verifyInvariantsImpl()))
        return dosk::failure();
    return verifyByHand(concrete);
  }
  /// Whether there is anything to check once the nested operations are sound.
  static constexpr bool checksRegions() {
    constexpr bool hasOwnCheck = requires(Concrete concrete) { concrete.verifyRegions(); };
    static_assert(
        hasOwnCheck || !requires { &Concrete::verifyRegions; }, "'verifyRegions' has no parameters");
    return hasOwnCheck || (requires(Operation * op) { Traits<Concrete>::verifyRegionTrait(op); } || ...);
  }
  /// The checks that need the nested operations to be sound.
  static dosk::LogicalResult verifyRegionInvariants(Operation *op) {
    if (!(succeeded(verifyRegionTrait<Traits<Concrete>>(op)) && ...))
      return dosk::failure();
    if constexpr (requires(Concrete concrete) { concrete.verifyRegions(); })
      return Concrete(op).verifyRegions();
    else
      return dosk::success();
  }

  /// Whether there is a chance that it folds.
  static constexpr bool folds() {
    return requires { &Concrete::fold; }
    || (requires(Operation * op, dosk::ArrayRef<Attribute> constants,
                 dosk::SmallVectorImpl<OpFoldResult> & results) {
      Traits<Concrete>::foldTrait(op, constants, results);
    } || ...);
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
      static_assert(
          !requires { &Concrete::verify; }, "'verify' has no parameters");
      return dosk::success();
    }
  }
  template <class Trait>
  static dosk::LogicalResult verifyTrait([[maybe_unused]] Operation *op) {
    if constexpr (requires { Trait::verifyTrait(op); })
      return Trait::verifyTrait(op);
    else
      return dosk::success();
  }
  template <class Trait>
  static dosk::LogicalResult verifyRegionTrait([[maybe_unused]] Operation *op) {
    if constexpr (requires { Trait::verifyRegionTrait(op); })
      return Trait::verifyRegionTrait(op);
    else
      return dosk::success();
  }
};

/// What the framework calls of a class of operations. Null stands for what the class does not have.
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
    // Every class has that of `OpState`, unless it hides it by its own.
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
    static_assert(
        !requires { &X::getCanonicalizationPatterns; },
        "'getCanonicalizationPatterns' is static and takes a RewritePatternSet & and a PYXOContext *");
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

/// Whether an operation's own text says all that there is to say of it; null where it always does.
using TextCondition = bool (*)(Operation *op);

/// The registration model that all classes of operations share: what they are is data. Those with properties
/// add tables of them; see pyxo/classes/OperationModel.cpp.
class PYXO_EXPORT ClassOperationModel : public PropertylessOperationModel {
public:
  /// `limitsBlocks` for a class that demands a number of blocks by other means than a trait.
  ClassOperationModel(dosk::StringRef name, Dialect *dialect, const OperationHooks &hooks,
                      bool limitsBlocks = false, TextCondition condition = nullptr);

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

/// The model of a class that was written by hand.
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
  if constexpr (requires { X::description; })
    registerOperation(dialect, X::description, operationHooks<X>);
  else
    insert(std::make_unique<Model<X>>(&dialect), X::getAttributeNames());
}

template <class... Operations>
void Dialect::addOperations() {
  (RegisteredOperationName::insert<Operations>(*this), ...);
}

}  // namespace pyxo

// g++ 11 needs the namespace around it: it takes constrained specializations of `std::hash` for the same one.
namespace std {
template <std::derived_from<pyxo::OpState> T>
struct hash<T> {
  size_t operator()(const T &op) const noexcept { return std::hash<pyxo::Operation *>()(op.getOperation()); }
};
}  // namespace std
