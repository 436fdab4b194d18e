#pragma once

#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/Type.h"

namespace pyxo {

class AsmParser;
class AsmPrinter;
class Dialect;
class DialectAsmParser;
class DialectAsmPrinter;

/// How a dialect registers one of its classes of attributes or types, finds it in text, and writes it.
template <class Handle>
struct AttrOrTypeClassEntry {
  dosk::StringRef mnemonic;
  void (*addTo)(Dialect &dialect);
  /// Whether a blank stands between the mnemonic and the body; null where there never is one.
  bool (*hasBlank)(Handle value);
  TypeID (*getTypeID)();
  /// Reads what follows the mnemonic. `type` is the one given for an attribute.
  Handle (*parse)(AsmParser &parser, Type type);
  /// Null for a class without a body.
  void (*print)(Handle value, AsmPrinter &printer);
};
using AttributeClassEntry = AttrOrTypeClassEntry<Attribute>;
using TypeClassEntry = AttrOrTypeClassEntry<Type>;

/// Reads the mnemonic and body of a value of one of the classes. `otherwise` is given a keyword that is no
/// mnemonic; without any keyword the result is null.
PYXO_EXPORT Attribute parseAttrOrTypeClass(dosk::ArrayRef<const AttributeClassEntry *> classes,
                                           DialectAsmParser &parser, Type type,
                                           dosk::function_ref<Attribute(dosk::StringRef keyword)> otherwise);
PYXO_EXPORT Type parseAttrOrTypeClass(dosk::ArrayRef<const TypeClassEntry *> classes,
                                      DialectAsmParser &parser,
                                      dosk::function_ref<Type(dosk::StringRef keyword)> otherwise);
/// Writes the mnemonic and body, or fails when the value is of another class.
PYXO_EXPORT dosk::LogicalResult printAttrOrTypeClass(dosk::ArrayRef<const AttributeClassEntry *> classes,
                                                     Attribute attribute, DialectAsmPrinter &printer);
PYXO_EXPORT dosk::LogicalResult printAttrOrTypeClass(dosk::ArrayRef<const TypeClassEntry *> classes,
                                                     Type type, DialectAsmPrinter &printer);

}  // namespace pyxo
