#pragma once

#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/Type.h"

namespace pyxo {

class AsmParser;
class AsmPrinter;
class Dialect;
class DialectAsmParser;
class DialectAsmPrinter;

/// The functions that register, read and print a class of attributes or types of a dialect.
template <class Handle>
struct AttrOrTypeClassEntry {
  dosk::StringRef mnemonic;
  void (*addTo)(Dialect &dialect);
  /// Whether a blank follows the mnemonic. Null if a blank never follows.
  bool (*hasBlank)(Handle value);
  TypeID (*getTypeID)();
  /// Reads the text behind the mnemonic. `type` is the expected type of an attribute.
  Handle (*parse)(AsmParser &parser, Type type);
  /// Null for a class whose text is only its mnemonic.
  void (*print)(Handle value, AsmPrinter &printer);
};
using AttributeClassEntry = AttrOrTypeClassEntry<Attribute>;
using TypeClassEntry = AttrOrTypeClassEntry<Type>;

/// Reads a mnemonic, and the text that its class expects after it. If the next token is a keyword but not a
/// mnemonic, returns the result of `otherwise`. If it is not a keyword, returns null.
PYXO_EXPORT Attribute parseAttrOrTypeClass(dosk::ArrayRef<const AttributeClassEntry *> classes,
                                           DialectAsmParser &parser, Type type,
                                           dosk::function_ref<Attribute(dosk::StringRef keyword)> otherwise);
PYXO_EXPORT Type parseAttrOrTypeClass(dosk::ArrayRef<const TypeClassEntry *> classes,
                                      DialectAsmParser &parser,
                                      dosk::function_ref<Type(dosk::StringRef keyword)> otherwise);
/// Prints the mnemonic and the body. Fails if none of `classes` is the class of the attribute or type.
PYXO_EXPORT dosk::LogicalResult printAttrOrTypeClass(dosk::ArrayRef<const AttributeClassEntry *> classes,
                                                     Attribute attribute, DialectAsmPrinter &printer);
PYXO_EXPORT dosk::LogicalResult printAttrOrTypeClass(dosk::ArrayRef<const TypeClassEntry *> classes,
                                                     Type type, DialectAsmPrinter &printer);

}  // namespace pyxo
