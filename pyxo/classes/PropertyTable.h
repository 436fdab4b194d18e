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
  /// Sees attributes of any class, never null.
  bool (*accepts)(Attribute attribute);
  dosk::StringRef summary = {};
  /// Whether every attribute of the class that the properties hold is meant to pass.
  bool asksForClassAlone = false;
};

/// A class of attributes that properties can hold.
struct AttributeClass {
  /// As in "pyxo::StringAttr".
  dosk::StringRef name;
  Attribute (*get)(const void *field);
  /// Stores an attribute of the class, or null. For any other attribute it stores null and answers false.
  bool (*set)(void *field, Attribute value);
  dosk::LogicalResult (*read)(DialectBytecodeReader &reader, void *field, bool isOptional);
};

enum class Presence : uint8_t { Required, Optional, Defaulted };

/// An attribute that belongs to the class of an operation.
struct AttributeField {
  dosk::StringRef name = {};
  /// Where the properties hold it.
  uint32_t offset;
  const AttributeClass *attributeClass;
  Presence presence = Presence::Required;
  /// Null where its class says all.
  const AttributeConstraint *constraint = nullptr;
  /// Makes the value of an attribute that was not given.
  Attribute (*makeDefault)(Builder &builder) = nullptr;
};

/// How a property that is no attribute is stored and converted; see PropertyKinds.h.
struct PropertyKind {
  /// Changes the field only when it succeeds.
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
  /// Gives the field its default; null where it has none.
  void (*setDefault)(void *field) = nullptr;
  bool (*isDefault)(const void *field) = nullptr;
  /// Null where every value will do.
  bool (*accepts)(const void *field) = nullptr;
  dosk::StringRef summary = {};
};

/// An array with the length of each group of operands or results. A count of zero means that there is none.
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

/// How values of a properties class come and go.
struct PropertyLifetime {
  TypeID (*getTypeID)();
  uint32_t size;
  void (*construct)(void *storage);
  void (*copyConstruct)(void *storage, const void *source);
  void (*destroy)(void *storage);
  void (*assign)(void *storage, const void *source);
  bool (*equal)(const void *left, const void *right);
  /// The properties of a state, made when it has none.
  void *(*getOrAdd)(OperationState &state);
};

/// What the properties of a class hold, in the order of the members: attributes by name, segment sizes,
/// properties as declared.
struct PropertyTable {
  const PropertyLifetime *lifetime;
  dosk::ArrayRef<AttributeField> attributes = {};
  SegmentSizes operandSizes = {};
  SegmentSizes resultSizes = {};
  dosk::ArrayRef<PropertyField> properties = {};
  /// The attributes in the order of the definition, by their numbers.
  dosk::ArrayRef<uint8_t> declaredAttributes = {};
  /// What a property dictionary in text holds, in the order of the definition: numbers of attributes, then,
  /// from their count on, of properties.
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

// Conversions. A null table is that of a class without properties.

/// Takes what a dictionary holds and leaves the rest. Other keys are ignored.
PYXO_EXPORT dosk::LogicalResult setPropertiesFromAttr(const PropertyTable *table, void *properties,
                                                      Attribute value, EmitErrorFn emitError);
/// The same for a property dictionary in text, which has to be complete and may hold nothing else.
PYXO_EXPORT dosk::LogicalResult setPropertiesFromParsedAttr(const PropertyTable *table, void *properties,
                                                            Attribute value, EmitErrorFn emitError);
/// Null when there is nothing to show.
PYXO_EXPORT Attribute getPropertiesAsAttr(const PropertyTable *table, PYXOContext *context,
                                          const void *properties);
PYXO_EXPORT dosk::hash_code computePropertiesHash(const PropertyTable *table, const void *properties);
PYXO_EXPORT void populateDefaultProperties(const PropertyTable *table, PYXOContext *context,
                                           void *properties);

// The view of properties as attributes.

PYXO_EXPORT std::optional<Attribute> getInherentAttr(const PropertyTable *table, PYXOContext *context,
                                                     const void *properties, dosk::StringRef name);
/// Whether the class has the attribute.
PYXO_EXPORT bool setInherentAttr(const PropertyTable *table, void *properties, dosk::StringRef name,
                                 Attribute value);
PYXO_EXPORT void populateInherentAttrs(const PropertyTable *table, PYXOContext *context,
                                       const void *properties, NamedAttrList &attributes);
PYXO_EXPORT dosk::LogicalResult verifyInherentAttrs(const PropertyTable *table,
                                                    const NamedAttrList &attributes, EmitErrorFn emitError);

/// Whether the class has segment sizes under that name.
PYXO_EXPORT bool hasSegmentSizes(const PropertyTable &table, dosk::StringRef name);

// Bytecode.

PYXO_EXPORT dosk::LogicalResult readProperties(const PropertyTable &table, DialectBytecodeReader &reader,
                                               void *properties);
PYXO_EXPORT void writeProperties(const PropertyTable &table, PYXOContext *context,
                                 DialectBytecodeWriter &writer, const void *properties);

}  // namespace pyxo
