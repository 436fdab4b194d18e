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

  static bool classof(Operation *op) { return getInterfaceFor(OpState(op)) != nullptr; }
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

  /// Gives the interface to an operation class that does not list it; see UniquedValueInterface.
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
        .template insertModel<typename Concrete::template FallbackModel<ConcreteModel>>();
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
template <template <class> class... Traits>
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

  static dosk::ArrayRef<TypeID> getTraits() { return detail::getTraitIDs<Traits...>(); }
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
    return (requires(Operation * op) { Traits<Concrete>::verifyRegionTrait(op); } || ...) ||
           requires(Concrete concrete) {
      concrete.verifyRegions();
    };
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
    if constexpr (requires { concrete.verify(); })
      return concrete.verify();
    else
      return dosk::success();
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

namespace detail {

template <class X>
concept HasProperties = requires {
  typename X::Properties;
}
&&!std::is_same_v<typename X::Properties, EmptyProperties>;

/// The half of a model that deals with properties, for a class that has them: each hook forwards to the
/// static member of the class.
template <class X>
class PropertyOperationModel : public PropertylessOperationModel {
public:
  using Properties = typename X::Properties;
  using PropertylessOperationModel::PropertylessOperationModel;

  std::optional<Attribute> getInherentAttr(Operation *op, dosk::StringRef name) final {
    return X::getInherentAttr(op->getContext(), op->getProperties<Properties>(), name);
  }
  void setInherentAttr(Operation *op, StringAttr name, Attribute value) final {
    X::setInherentAttr(op->getProperties<Properties>(), name.getValue(), value);
  }
  void populateInherentAttrs(Operation *op, NamedAttrList &attributes) final {
    X::populateInherentAttrs(op->getContext(), op->getProperties<Properties>(), attributes);
  }
  dosk::LogicalResult verifyInherentAttrs(OperationName name, NamedAttrList &attributes,
                                          EmitErrorFn emitError) final {
    return X::verifyInherentAttrs(name, attributes, emitError);
  }
  int getOpPropertyByteSize() final { return sizeof(Properties); }
  void initProperties(OperationName name, PropertyRef storage, PropertyRef initial) final {
    if (initial)
      new (storage.getStorage()) Properties(get(initial));
    else
      new (storage.getStorage()) Properties();
    populateDefaultProperties(name, storage);
  }
  void deleteProperties(PropertyRef storage) final { get(storage).~Properties(); }
  void populateDefaultProperties(OperationName name, PropertyRef storage) final {
    if constexpr (requires { X::populateDefaultProperties(name, get(storage)); })
      X::populateDefaultProperties(name, get(storage));
  }
  dosk::LogicalResult setPropertiesFromAttr(OperationName, PropertyRef storage, Attribute value,
                                            EmitErrorFn emitError) final {
    return X::setPropertiesFromAttr(get(storage), value, emitError);
  }
  Attribute getPropertiesAsAttr(Operation *op) final {
    return X::getPropertiesAsAttr(op->getContext(), op->getProperties<Properties>());
  }
  void copyProperties(PropertyRef destination, PropertyRef source) final { get(destination) = get(source); }
  bool compareProperties(PropertyRef left, PropertyRef right) final { return get(left) == get(right); }
  dosk::hash_code hashProperties(PropertyRef storage) final { return X::computePropertiesHash(get(storage)); }

private:
  static Properties &get(PropertyRef storage) { return *static_cast<Properties *>(storage.getStorage()); }
};

}  // namespace detail

template <class X>
class RegisteredOperationName::Model
    : public std::conditional_t<detail::HasProperties<X>, detail::PropertyOperationModel<X>,
                                PropertylessOperationModel> {
  using ModelBase = std::conditional_t<detail::HasProperties<X>, detail::PropertyOperationModel<X>,
                                       PropertylessOperationModel>;

public:
  explicit Model(Dialect *dialect)
      : ModelBase(X::getOperationName(), dialect, TypeID::get<X>(), X::Base::getInterfaceMap()) {
    if constexpr (detail::HasProperties<X>)
      this->propertiesTypeID = TypeID::get<typename X::Properties>();
    else
      this->propertiesTypeID = TypeID::get<EmptyProperties>();
  }

  dosk::LogicalResult foldHook(Operation *op, dosk::ArrayRef<Attribute> constants,
                               OperationName::FoldResults &results) final {
    return X::Base::foldHook(op, constants, results);
  }
  void getCanonicalizationPatterns([[maybe_unused]] RewritePatternSet &patterns,
                                   [[maybe_unused]] PYXOContext *context) final {
    if constexpr (requires { X::getCanonicalizationPatterns(patterns, context); })
      X::getCanonicalizationPatterns(patterns, context);
  }
  bool hasTrait(TypeID trait) final { return X::Base::hasTrait(trait); }
  OperationName::ParseAssemblyFn getParseAssemblyFn() final { return &X::parse; }
  void printAssembly(Operation *op, OpAsmPrinter &printer, dosk::StringRef defaultDialect) final {
    if constexpr (requires(X concrete) { concrete.print(printer); }) {
      OpState::printOpName(op, printer, defaultDialect);
      X(op).print(printer);
    } else {
      OpState::print(op, printer, defaultDialect);
    }
  }
  dosk::LogicalResult verifyInvariants(Operation *op) final { return X::Base::verifyInvariants(op); }
  dosk::LogicalResult verifyRegionInvariants(Operation *op) final {
    return X::Base::verifyRegionInvariants(op);
  }
};

template <class X>
void RegisteredOperationName::insert(Dialect &dialect) {
  insert(std::make_unique<Model<X>>(&dialect), X::getAttributeNames());
}

template <class... Operations>
void Dialect::addOperations() {
  (RegisteredOperationName::insert<Operations>(*this), ...);
}

}  // namespace pyxo
