#pragma once

#include <cstdint>
#include <new>

#include "pyxo/classes/OperationDescription.h"
#include "pyxo/ir/OperationState.h"
#include "pyxo/ir/UniquedHandle.h"

namespace pyxo {

class DialectBytecodeReader;
class DialectBytecodeWriter;

struct AttributeConstraint {
  /// Is called with attributes of any class, but never with null.
  bool (*accepts)(Attribute attribute);
  dosk::StringRef summary = {};
  /// Whether the constraint tests only the C++ class of the attribute.
  bool asksForClassAlone = false;
};

/// An attribute class that properties can store.
struct AttributeClass {
  /// For example "pyxo::StringAttr".
  dosk::StringRef name;
  Attribute (*get)(const void *field);
  /// Stores an attribute of the class, or null. For any other attribute, stores null and returns false.
  bool (*set)(void *field, Attribute value);
  dosk::LogicalResult (*read)(DialectBytecodeReader &reader, void *field, bool isOptional);
};

enum class Presence : uint8_t { Required, Optional, Defaulted };

/// An inherent attribute of an operation class.
struct AttributeField {
  dosk::StringRef name = {};
  /// The offset of the attribute in the properties.
  uint32_t offset;
  const AttributeClass *attributeClass;
  Presence presence = Presence::Required;
  /// Null if every attribute of the class `attributeClass` is allowed.
  const AttributeConstraint *constraint = nullptr;
  /// Creates the default for an absent attribute.
  Attribute (*makeDefault)(Builder &builder) = nullptr;
};

/// The functions for a property that is not an attribute; see PropertyKinds.h.
struct PropertyKind {
  /// If the conversion fails, the field keeps its value.
  dosk::LogicalResult (*fromAttribute)(void *field, Attribute value, EmitErrorFn emitError);
  Attribute (*toAttribute)(PYXOContext *context, const void *field);
  dosk::hash_code (*hash)(const void *field);
  dosk::LogicalResult (*read)(DialectBytecodeReader &reader, void *field);
  void (*write)(DialectBytecodeWriter &writer, PYXOContext *context, const void *field);
};

struct PropertyField {
  dosk::StringRef name = {};
  uint32_t offset;
  const PropertyKind *kind;
  /// Sets the field to its default. Null if there is no default.
  void (*setDefault)(void *field) = nullptr;
  bool (*isDefault)(const void *field) = nullptr;
  /// Null if every value is accepted.
  bool (*accepts)(const void *field) = nullptr;
  dosk::StringRef summary = {};
};

/// An array in the properties with the length of each group of operands or results. If `count` is 0, the
/// class has no such array.
struct SegmentSizes {
  uint32_t offset = 0;
  uint32_t count = 0;

  dosk::MutableArrayRef<int32_t> get(void *properties) const {
    return {reinterpret_cast<int32_t *>(static_cast<char *>(properties) + offset), count};
  }
  dosk::ArrayRef<int32_t> get(const void *properties) const {
    return {reinterpret_cast<const int32_t *>(static_cast<const char *>(properties) + offset), count};
  }
};

/// The functions that create, copy, compare and destroy objects of a properties class.
struct PropertyLifetime {
  TypeID (*getTypeID)();
  uint32_t size;
  void (*construct)(void *storage);
  void (*copyConstruct)(void *storage, const void *source);
  void (*destroy)(void *storage);
  void (*assign)(void *storage, const void *source);
  bool (*equal)(const void *left, const void *right);
  /// Returns the properties of the state. Creates them if it has none.
  void *(*getOrAdd)(OperationState &state);
};

/// The members of a properties class, in their order: the attributes, sorted by name; the segment sizes; the
/// other properties, in the order of the definition.
struct PropertyTable {
  const PropertyLifetime *lifetime;
  dosk::ArrayRef<AttributeField> attributes = {};
  SegmentSizes operandSizes = {};
  SegmentSizes resultSizes = {};
  dosk::ArrayRef<PropertyField> properties = {};
  /// The indices of the attributes, in the order of the definition.
  dosk::ArrayRef<uint8_t> declaredAttributes = {};
  /// The members that a property dictionary in text can contain, in the order of the definition. An attribute
  /// is given by its index in `attributes`, and any other property by `attributes.size()` plus its index in
  /// `properties`.
  dosk::ArrayRef<uint8_t> dictionary = {};
};

template <class P>
inline constexpr PropertyLifetime propertyLifetime = {
    [] { return TypeID::get<P>(); },
    sizeof(P),
    [](void *storage) { new (storage) P(); },
    [](void *storage, const void *source) { new (storage) P(*static_cast<const P *>(source)); },
    [](void *storage) { static_cast<P *>(storage)->~P(); },
    [](void *storage, const void *source) { *static_cast<P *>(storage) = *static_cast<const P *>(source); },
    [](const void *left, const void *right) {
      return *static_cast<const P *>(left) == *static_cast<const P *>(right);
    },
    [](OperationState &state) -> void * { return &state.getOrAddProperties<P>(); },
};

// Conversions. A class without properties has no table, so `table` is null.

/// Sets the properties that the dictionary contains, and ignores its other entries. If a property that is not
/// an attribute is absent, it is reset to its default.
PYXO_EXPORT dosk::LogicalResult setPropertiesFromAttr(const PropertyTable *table, void *properties,
                                                      Attribute value, EmitErrorFn emitError);
/// Like `setPropertiesFromAttr`, for a property dictionary in text. Fails if a required entry is absent or an
/// entry is unknown.
PYXO_EXPORT dosk::LogicalResult setPropertiesFromParsedAttr(const PropertyTable *table, void *properties,
                                                            Attribute value, EmitErrorFn emitError);
/// Returns a dictionary, or null if it would be empty.
PYXO_EXPORT Attribute getPropertiesAsAttr(const PropertyTable *table, PYXOContext *context,
                                          const void *properties);
PYXO_EXPORT dosk::hash_code computePropertiesHash(const PropertyTable *table, const void *properties);
PYXO_EXPORT void populateDefaultProperties(const PropertyTable *table, PYXOContext *context,
                                           void *properties);

// Access to properties as inherent attributes.

PYXO_EXPORT std::optional<Attribute> getInherentAttr(const PropertyTable *table, PYXOContext *context,
                                                     const void *properties, dosk::StringRef name);
/// Returns false if the class has no inherent attribute with this name.
PYXO_EXPORT bool setInherentAttr(const PropertyTable *table, void *properties, dosk::StringRef name,
                                 Attribute value);
PYXO_EXPORT void populateInherentAttrs(const PropertyTable *table, PYXOContext *context,
                                       const void *properties, NamedAttrList &attributes);
PYXO_EXPORT dosk::LogicalResult verifyInherentAttrs(const PropertyTable *table,
                                                    const NamedAttrList &attributes, EmitErrorFn emitError);

PYXO_EXPORT bool hasSegmentSizes(const PropertyTable &table, dosk::StringRef name);

// Bytecode.

PYXO_EXPORT dosk::LogicalResult readProperties(const PropertyTable &table, DialectBytecodeReader &reader,
                                               void *properties);
PYXO_EXPORT void writeProperties(const PropertyTable &table, PYXOContext *context,
                                 DialectBytecodeWriter &writer, const void *properties);

}  // namespace pyxo
