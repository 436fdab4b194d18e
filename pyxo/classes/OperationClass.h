#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "pyxo/classes/OperationModel.h"
#include "pyxo/ir/Traits.h"

// The headers of generated operation classes include this file.

namespace pyxo {

/// Reads the optional property dictionary. An absent dictionary is treated as an empty one.
PYXO_EXPORT dosk::ParseResult parsePropertyDictionary(OpAsmParser &parser, OperationState &state,
                                                      const OperationDescription &description);

/// The attributes, name and regions of an operation that may not exist yet.
class PYXO_EXPORT AdaptorBase {
public:
  RegionRange getRegions() const { return regions; }

protected:
  explicit AdaptorBase(Operation *op);
  AdaptorBase(DictionaryAttr attributes, dosk::StringRef operationName, RegionRange regions = {});
  /// Returns a region without blocks if the operation has no region with this index.
  Region &getRegionAt(unsigned index) const {
    return index < regions.size() ? *regions[index] : detail::getMissingRegion();
  }

  /// The discardable attributes.
  DictionaryAttr attributes;
  /// Empty if `attributes` is null, because creating the name needs a context.
  std::optional<OperationName> operationName;
  RegionRange regions;
};

/// The common base of the adaptors of the operation class `X`. Derived classes add the operands. `P` is the
/// class of the properties. `Concrete` contains the description.
template <class X, class Concrete, class P>
class DescribedAdaptor : public AdaptorBase {
public:
  using Properties = P;

  DescribedAdaptor(X op) : AdaptorBase(op), properties(copyProperties(op)) {}
  explicit DescribedAdaptor(DictionaryAttr attributes = {})
      : AdaptorBase(attributes, Concrete::description.name) {}
  DescribedAdaptor(DictionaryAttr attributes, const P &properties, RegionRange regions = {})
      : AdaptorBase(attributes, Concrete::description.name, regions), properties(properties) {}

  /// The start and the length of a group among `count` operands.
  GroupSlice getODSOperandIndexAndLength(unsigned index, unsigned count) const {
    if constexpr (requires { properties.operandSegmentSizes; })
      return findGroup(Concrete::description.operands, index, count, properties.operandSegmentSizes);
    else
      return findGroup(Concrete::description.operands, index, count, {});
  }

protected:
  P properties;

private:
  static P copyProperties(X op) {
    if constexpr (std::is_same_v<P, EmptyProperties>)
      return {};
    else
      return op->template getProperties<P>();
  }
};

namespace detail {

template <class Range>
auto getFirst(const Range &range) {
  using Element = std::remove_cvref_t<decltype(range[0])>;
  return range.empty() ? Element() : range[0];
}

}  // namespace detail

/// Adds operands to the adaptor `Base`. `RangeT` contains the values themselves or other data for each
/// operand, such as the constants that a fold receives.
template <class Base, class RangeT>
class OperandAdaptor : public Base {
public:
  template <class... Args>
  explicit OperandAdaptor(RangeT operands, Args &&...arguments)
      : Base(std::forward<Args>(arguments)...), operands(operands) {}

  RangeT getOperands() const { return operands; }
  RangeT getODSOperands(unsigned index) const {
    auto [start, length] = this->getODSOperandIndexAndLength(index, static_cast<unsigned>(operands.size()));
    return operands.slice(start, length);
  }
  auto getODSOperand(unsigned index) const { return detail::getFirst(getODSOperands(index)); }
  /// Splits a nested group into ranges of the given sizes.
  dosk::SmallVector<RangeT> splitODSOperands(unsigned index, DenseI32ArrayAttr sizes) const {
    dosk::SmallVector<RangeT> groups;
    RangeT rest = getODSOperands(index);
    for (int32_t size : sizes ? sizes.asArrayRef() : dosk::ArrayRef<int32_t>()) {
      size_t length = std::min(static_cast<size_t>(std::max(size, 0)), static_cast<size_t>(rest.size()));
      groups.push_back(rest.take_front(length));
      rest = rest.drop_front(length);
    }
    return groups;
  }

private:
  RangeT operands;
};

/// An adaptor whose operands are values. The operation of class `X` may not exist yet.
template <class X, class Base>
class ValueAdaptor : public Base {
public:
  using Base::Base;
  ValueAdaptor(X op) : Base(ValueRange(op->getOperands()), op) {}

  /// Verifies only the attributes and properties.
  dosk::LogicalResult verify(Location location) const {
    return verifyProperties(Base::description, &this->properties, location);
  }
};

/// The members that all generated operation classes have. `P` is the class of the properties.
template <class Concrete, class P>
class DescribedOperation {
public:
  using Properties = P;

  P &getProperties() const requires(!std::is_same_v<P, EmptyProperties>) {
    return getOp()->template getProperties<P>();
  }

  // Groups of operands and results, by their index in the description.

  std::pair<unsigned, unsigned> getODSOperandIndexAndLength(unsigned index) const {
    return findOperandGroup(getOp(), Concrete::description, index);
  }
  std::pair<unsigned, unsigned> getODSResultIndexAndLength(unsigned index) const {
    return findResultGroup(getOp(), Concrete::description, index);
  }
  OperandRange getODSOperands(unsigned index) const {
    return getOperandGroup(getOp(), Concrete::description, index);
  }
  ResultRange getODSResults(unsigned index) const {
    return getResultGroup(getOp(), Concrete::description, index);
  }

  dosk::LogicalResult verifyInvariantsImpl() const {
    return verifyDescription(getOp(), Concrete::description);
  }

  /// Reads the property dictionary in a custom form. It contains the properties that no other element of the
  /// form has read.
  static dosk::ParseResult parseProperties(OpAsmParser &parser, OperationState &state) {
    return parsePropertyDictionary(parser, state, Concrete::description);
  }

  // Conversions of properties; see PropertyTable.h.

  static dosk::LogicalResult setPropertiesFromAttr(P &properties, Attribute value, EmitErrorFn emitError) {
    return pyxo::setPropertiesFromAttr(Concrete::description.properties, &properties, value, emitError);
  }
  static dosk::LogicalResult setPropertiesFromParsedAttr(P &properties, Attribute value,
                                                         EmitErrorFn emitError) {
    return pyxo::setPropertiesFromParsedAttr(Concrete::description.properties, &properties, value, emitError);
  }
  static Attribute getPropertiesAsAttr(PYXOContext *context, const P &properties) {
    return pyxo::getPropertiesAsAttr(Concrete::description.properties, context, &properties);
  }
  static dosk::hash_code computePropertiesHash(const P &properties) {
    return pyxo::computePropertiesHash(Concrete::description.properties, &properties);
  }
  static void populateDefaultProperties(OperationName name, P &properties) {
    pyxo::populateDefaultProperties(Concrete::description.properties, name.getContext(), &properties);
  }
  static std::optional<Attribute> getInherentAttr(PYXOContext *context, const P &properties,
                                                  dosk::StringRef name) {
    return pyxo::getInherentAttr(Concrete::description.properties, context, &properties, name);
  }
  static void setInherentAttr(P &properties, dosk::StringRef name, Attribute value) {
    pyxo::setInherentAttr(Concrete::description.properties, &properties, name, value);
  }
  static void populateInherentAttrs(PYXOContext *context, const P &properties, NamedAttrList &attributes) {
    pyxo::populateInherentAttrs(Concrete::description.properties, context, &properties, attributes);
  }
  static dosk::LogicalResult verifyInherentAttrs(OperationName, const NamedAttrList &attributes,
                                                 EmitErrorFn emitError) {
    return pyxo::verifyInherentAttrs(Concrete::description.properties, attributes, emitError);
  }
  static dosk::LogicalResult readProperties(DialectBytecodeReader &reader, OperationState &state) {
    return pyxo::readProperties(*Concrete::description.properties, reader, &state.getOrAddProperties<P>());
  }
  void writeProperties(DialectBytecodeWriter &writer) const {
    pyxo::writeProperties(*Concrete::description.properties, getOp()->getContext(), writer,
                          getOp()->getPropertiesStorage().getStorage());
  }

private:
  Operation *getOp() const {
    return static_cast<const OpState *>(static_cast<const Concrete *>(this))->getOperation();
  }
};

/// Returns the attribute, or `std::nullopt` if it is null.
template <class AttributeT>
std::optional<AttributeT> toOptional(AttributeT attribute) {
  return attribute ? std::optional<AttributeT>(attribute) : std::nullopt;
}

}  // namespace pyxo
