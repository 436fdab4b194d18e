#pragma once

#include "pyxo/interfaces/DataLayoutSpecInterface.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Dialect.h"

// Attributes that specify the memory layout of types, as in
//
//   #dlti.layout<!machine.pointer = ["size", 32], "endianness" = "little">
//
// A type can only have an entry if it implements DataLayoutTypeInterface. The layout of all other types, such
// as `index`, never changes.

namespace pyxo {

class DataLayoutEntryAttr;
class DataLayoutSpecAttr;
class DLTIDialect;

namespace detail {

struct DataLayoutEntryAttrStorage;
struct DataLayoutSpecAttrStorage;

}  // namespace detail

}  // namespace pyxo

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::DataLayoutEntryAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::DataLayoutSpecAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::DLTIDialect)

namespace pyxo {

/// An entry of a layout specification. Its key is a name or a type. A type stands for all types of its class.
class PYXO_EXPORT DataLayoutEntryAttr
    : public AttributeBase<DataLayoutEntryAttr, detail::DataLayoutEntryAttrStorage,
                           DataLayoutEntryInterface::Trait> {
public:
  static constexpr dosk::StringRef name = "dlti.entry";
  using Base::Base;
  static DataLayoutEntryAttr get(Type key, Attribute value);
  static DataLayoutEntryAttr get(StringAttr key, Attribute value);

  /// A type attribute or a string attribute.
  Attribute getKey() const;
  Attribute getValue() const;

  /// Text such as `<key = value>`.
  static Attribute parse(AsmParser &parser, Type type);
  using Base::print;
  void print(AsmPrinter &printer) const;
};

/// Specifies the memory layout of types inside the operation that has this attribute. Several entries may
/// have the same key. A type gets all entries for its class, and chooses among them.
class PYXO_EXPORT DataLayoutSpecAttr
    : public AttributeBase<DataLayoutSpecAttr, detail::DataLayoutSpecAttrStorage,
                           DataLayoutSpecInterface::Trait> {
public:
  static constexpr dosk::StringRef name = "dlti.layout";
  using Base::Base;
  static DataLayoutSpecAttr get(PYXOContext *context, dosk::ArrayRef<DataLayoutEntryInterface> entries);

  dosk::ArrayRef<DataLayoutEntryInterface> getEntries() const;

  /// Text such as `<key = value, key = value>`.
  static Attribute parse(AsmParser &parser, Type type);
  using Base::print;
  void print(AsmPrinter &printer) const;
};

class PYXO_EXPORT DLTIDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "dlti"; }

  explicit DLTIDialect(PYXOContext *context);
  Attribute parseAttribute(DialectAsmParser &parser, Type type) const override;
  void printAttribute(Attribute attribute, DialectAsmPrinter &printer) const override;
};

}  // namespace pyxo
