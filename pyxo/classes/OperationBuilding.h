#pragma once

#include <cstdint>

#include "pyxo/classes/OperationDescription.h"
#include "pyxo/classes/PropertyTable.h"
#include "pyxo/ir/Builders.h"

// Functions that the generated `build` functions share.

namespace pyxo {

using InferReturnTypesFn = dosk::LogicalResult (*)(PYXOContext *, std::optional<Location>, ValueRange,
                                                   DictionaryAttr, PropertyRef, RegionRange,
                                                   dosk::SmallVectorImpl<Type> &);

/// Adds the result types that are inferred from the state. If that fails, ends the process with an error that
/// lists the arguments.
PYXO_EXPORT void addInferredTypes(OperationState &state, InferReturnTypesFn inferTypes);
/// The same for builders that take lists of operands and attributes. The error doesn't list the arguments.
PYXO_EXPORT void addTypesInferredFromLists(OperationState &state, InferReturnTypesFn inferTypes);

/// The same for an operation whose only result has the type of its operands.
PYXO_EXPORT void addTypeOfFirstOperand(OperationState &state);

/// Adds operands, attributes and one empty region for each region of the class. If the class has a variadic
/// group of regions, the caller adds all regions.
PYXO_EXPORT void addLists(OperationState &state, const OperationDescription &description, ValueRange operands,
                          dosk::ArrayRef<NamedAttribute> attributes);
/// The same, and also sets the properties from the attributes. Ends the process with an error if that is
/// impossible.
PYXO_EXPORT void addListsWithProperties(OperationState &state, const OperationDescription &description,
                                        ValueRange operands, dosk::ArrayRef<NamedAttribute> attributes);

/// The lengths of the ranges, for a group of groups.
PYXO_EXPORT DenseI32ArrayAttr getRangeSizes(Builder &builder, dosk::ArrayRef<ValueRange> ranges);

/// The number of operands or results that a builder received for a group: a value or type that may be null, a
/// range, or a range of ranges.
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

/// Copies a builder's argument into a property. Views are copied into lists and strings that own their data.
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

/// Creates an adaptor for an operation that doesn't exist yet. Ignores properties of another class.
template <class Adaptor>
Adaptor makeAdaptor(ValueRange operands, DictionaryAttr attributes, PropertyRef properties,
                    RegionRange regions) {
  using Properties = typename Adaptor::Properties;
  const Properties *given = properties.as<Properties>();
  return Adaptor(operands, attributes, given ? *given : Properties(), regions);
}

/// Returns an inherent attribute for type inference. It is taken from the properties if they belong to the
/// class, otherwise from `attributes`.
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
