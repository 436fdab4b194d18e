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
/// Like `addInferredTypes`, for builders that take lists of operands and attributes. The error doesn't list
/// the arguments.
PYXO_EXPORT void addTypesInferredFromLists(OperationState &state, InferReturnTypesFn inferTypes);

/// Adds the type of the first operand as a result type. Without operands, ends the process with an error.
PYXO_EXPORT void addTypeOfFirstOperand(OperationState &state);

/// Adds operands, attributes and empty regions. If the class has a variadic group of regions, adds no
/// regions: the caller does.
PYXO_EXPORT void addLists(OperationState &state, const OperationDescription &description, ValueRange operands,
                          dosk::ArrayRef<NamedAttribute> attributes);
/// Like `addLists`, but also sets the properties from the attributes. Ends the process with an error if that
/// is impossible.
PYXO_EXPORT void addListsWithProperties(OperationState &state, const OperationDescription &description,
                                        ValueRange operands, dosk::ArrayRef<NamedAttribute> attributes);

/// Returns the length of each list in a nested group.
PYXO_EXPORT DenseI32ArrayAttr getRangeSizes(Builder &builder, dosk::ArrayRef<ValueRange> ranges);

/// Returns how many operands or results a builder received for a group. `group` is a value or type (null if
/// absent), a range, or a range of ranges.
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

/// Creates an adaptor for an operation that doesn't exist yet. If `properties` belong to another class, uses
/// default properties instead.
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
