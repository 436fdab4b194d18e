#pragma once

#include <cstdint>

#include "pyxo/classes/OperationDescription.h"
#include "pyxo/classes/PropertyTable.h"
#include "pyxo/ir/Builders.h"

// The parts of `build` functions that generated classes share.

namespace pyxo {

using InferReturnTypesFn = dosk::LogicalResult (*)(PYXOContext *, std::optional<Location>, ValueRange,
                                                   DictionaryAttr, PropertyRef, RegionRange,
                                                   dosk::SmallVectorImpl<Type> &);

/// Adds the result types that follow from the state so far. Arguments from which none follow are a fatal
/// error, which says what they were.
PYXO_EXPORT void addInferredTypes(OperationState &state, InferReturnTypesFn inferTypes);
/// The same for builders that take lists of operands and attributes.
PYXO_EXPORT void addTypesInferredFromLists(OperationState &state, InferReturnTypesFn inferTypes);

/// The same for an operation whose only result has the type of its operands.
PYXO_EXPORT void addTypeOfFirstOperand(OperationState &state);

/// Adds operands, attributes and the regions that every operation of the class has.
PYXO_EXPORT void addLists(OperationState &state, const OperationDescription &description, ValueRange operands,
                          dosk::ArrayRef<NamedAttribute> attributes);
/// The same where the attributes hold the properties too. Those that can't be properties are a fatal error.
PYXO_EXPORT void addListsWithProperties(OperationState &state, const OperationDescription &description,
                                        ValueRange operands, dosk::ArrayRef<NamedAttribute> attributes);

/// The lengths of the ranges of a group of groups.
PYXO_EXPORT DenseI32ArrayAttr getRangeSizes(Builder &builder, dosk::ArrayRef<ValueRange> ranges);

/// How many operands or results a builder was given for a group: a value or type that may be null, some in a
/// row, or several rows.
template <class Group>
int32_t countMembers(const Group &group) {
  if constexpr (requires { group[0].size(); }) {
    size_t count = 0;
    for (const auto &row : group)
      count += row.size();
    return static_cast<int32_t>(count);
  } else if constexpr (requires { group.size(); }) {
    return static_cast<int32_t>(group.size());
  } else {
    return group ? 1 : 0;
  }
}

/// Copies what a builder was given into its place: views become lists and strings of their own.
template <class Storage, class Value>
void assignProperty(Storage &storage, const Value &value) {
  if constexpr (requires { storage.assign(value); })
    storage.assign(value);
  else if constexpr (requires { storage = value; })
    storage = value;
  else if (value)
    assignProperty(storage.emplace(), *value);
  else
    storage.reset();
}

/// An adaptor over the parts of an operation that is yet to be made. Properties of another class count as
/// none.
template <class Adaptor>
Adaptor makeAdaptor(ValueRange operands, DictionaryAttr attributes, PropertyRef properties,
                    RegionRange regions) {
  using Properties = typename Adaptor::Properties;
  const Properties *given = properties.as<Properties>();
  return Adaptor(operands, attributes, given ? *given : Properties(), regions);
}

/// An attribute that inference needs: from the properties of the class where there are some, else by name.
template <class AttributeT>
AttributeT findInherentAttribute(const OperationDescription &description, dosk::StringRef name,
                                 PropertyRef properties, DictionaryAttr attributes) {
  Attribute found;
  if (properties && properties.getTypeID() == description.properties->lifetime->getTypeID())
    found =
        getInherentAttr(description.properties, nullptr, properties.getStorage(), name).value_or(Attribute());
  else if (attributes)
    found = attributes.get(name);
  return dyn_cast<AttributeT>(found);
}

}  // namespace pyxo
