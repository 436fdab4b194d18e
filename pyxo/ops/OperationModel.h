#pragma once

#include "pyxo/ir/OpDefinition.h"
#include "pyxo/ops/OperationDescription.h"

namespace pyxo {

/// What the framework calls of a generated class. Null stands for what the class does not have.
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
  if constexpr (requires(X concrete, OpAsmPrinter & printer) { concrete.print(printer); })
    return [](Operation *op, OpAsmPrinter &printer) { X(op).print(printer); };
  else
    return nullptr;
}
template <class X>
constexpr auto findCanonicalizer() -> void (*)(RewritePatternSet &, PYXOContext *) {
  if constexpr (requires(RewritePatternSet & patterns, PYXOContext * context) {
                  X::getCanonicalizationPatterns(patterns, context);
                })
    return &X::getCanonicalizationPatterns;
  else
    return nullptr;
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

/// Adds a class to its dialect. All generated classes share one model: what they are is data.
PYXO_EXPORT void registerOperation(Dialect &dialect, const OperationDescription &description,
                                   const OperationHooks &hooks, TextCondition condition = nullptr);

}  // namespace pyxo
