/*
 * Connects the generated classes to the dialect. The constructor registers the operations and lets
 * each attribute and type class add itself. Parsing and printing then go through the same two
 * tables, so a class that is in its table needs no code of its own here.
 */
#include "tests/instances/TerseDialect.h"

#include "tests/instances/Attributes.h"
#include "tests/instances/Operations.h"
#include "tests/instances/Types.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(terse::TerseDialect)

namespace terse {

using namespace pyxo;

TerseDialect::TerseDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<TerseDialect>()) {
  registerOperations(this);
  for (const AttributeClassEntry *entry : getAttributeClasses())
    entry->addTo(*this);
  for (const TypeClassEntry *entry : getTypeClasses())
    entry->addTo(*this);
}

Attribute TerseDialect::parseAttribute(DialectAsmParser &parser, Type type) const {
  // The callback yields a null attribute for whatever name it gets, so it contributes no
  // attributes beyond those in the table.
  return parseAttrOrTypeClass(getAttributeClasses(), parser, type,
                              [](dosk::StringRef) { return Attribute(); });
}
void TerseDialect::printAttribute(Attribute attribute, DialectAsmPrinter &printer) const {
  (void)printAttrOrTypeClass(getAttributeClasses(), attribute, printer);
}
Type TerseDialect::parseType(DialectAsmParser &parser) const {
  return parseAttrOrTypeClass(getTypeClasses(), parser, [](dosk::StringRef) { return Type(); });
}
void TerseDialect::printType(Type type, DialectAsmPrinter &printer) const {
  (void)printAttrOrTypeClass(getTypeClasses(), type, printer);
}

}  // namespace terse
