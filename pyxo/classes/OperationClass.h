#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "pyxo/classes/OperationDescription.h"
#include "pyxo/classes/PropertyTable.h"
#include "pyxo/ir/Traits.h"

// What the headers of generated operation classes stand on.

namespace pyxo {

/// Reads the optional property dictionary; a missing one is empty.
PYXO_EXPORT dosk::ParseResult parsePropertyDictionary(OpAsmParser &parser, OperationState &state,
                                                      const OperationDescription &description);

/// The parts of an operation beside its operands and properties, seen without the operation.
class PYXO_EXPORT AdaptorBase {
public:
  RegionRange getRegions() const { return regions; }

protected:
  explicit AdaptorBase(Operation *op);
  AdaptorBase(DictionaryAttr attributes, dosk::StringRef operationName, RegionRange regions = {});
  /// Without blocks where there is no such region.
  Region &getRegionAt(unsigned index) const {
    return index < regions.size() ? *regions[index] : detail::getMissingRegion();
  }

  /// The discardable ones.
  DictionaryAttr attributes;
  /// Only known where there are attributes, since they lead to the context.
  std::optional<OperationName> operationName;
  RegionRange regions;
};

/// What the adaptors of the class `X` share, whatever stands for the operands. `P` is the class of its
/// properties; the description is that of `Concrete`.
template <class X, class Concrete, class P>
class DescribedAdaptor : public AdaptorBase {
public:
  using Properties = P;

  DescribedAdaptor(X op) : AdaptorBase(op), properties(copyProperties(op)) {}
  explicit DescribedAdaptor(DictionaryAttr attributes = {})
      : AdaptorBase(attributes, Concrete::description.name) {}
  DescribedAdaptor(DictionaryAttr attributes, const P &properties, RegionRange regions = {})
      : AdaptorBase(attributes, Concrete::description.name, regions), properties(properties) {}

  /// The place of a group among `count` operands.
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

/// Adds operands to what `Base` knows: values, or whatever stands for them, such as the constants that they
/// are known to be.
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
  /// A group of groups, cut where its sizes say.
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

/// An adaptor over the operands themselves, those of an operation of class `X` or others.
template <class X, class Base>
class ValueAdaptor : public Base {
public:
  using Base::Base;
  ValueAdaptor(X op) : Base(ValueRange(op->getOperands()), op) {}

  /// Checks the attributes and properties alone.
  dosk::LogicalResult verify(Location location) const {
    return verifyProperties(Base::description, &this->properties, location);
  }
};

/// The members that every generated class has, whatever it is. `P` is the class of its properties.
template <class Concrete, class P>
class DescribedOperation {
public:
  using Properties = P;

  P &getProperties() const requires(!std::is_same_v<P, EmptyProperties>) {
    return getOp()->template getProperties<P>();
  }

  // Groups, by their numbers.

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

  /// The step of a form that reads what its other elements leave out.
  static dosk::ParseResult parseProperties(OpAsmParser &parser, OperationState &state) {
    return parsePropertyDictionary(parser, state, Concrete::description);
  }

  // Properties and what they are converted to; see PropertyTable.h.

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

/// Adds a generated class to its dialect.
PYXO_EXPORT void registerOperation(Dialect &dialect, const OperationDescription &description,
                                   const OperationHooks &hooks, TextCondition condition = nullptr);

/// An attribute that may be absent, as a value.
template <class AttributeT>
std::optional<AttributeT> toOptional(AttributeT attribute) {
  return attribute ? std::optional<AttributeT>(attribute) : std::nullopt;
}

}  // namespace pyxo
