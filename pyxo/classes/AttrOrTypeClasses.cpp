/*
 * Finds the class of a dialect's attribute or type in a table of entries and hands the work to
 * that entry's functions. Reading picks the entry by the mnemonic in the text, printing by the
 * TypeID of the value. Each search is written once as a template over the handle, and the exported
 * functions bind it to attributes or types. The caller passes the table with every call.
 */
#include "pyxo/classes/AttrOrTypeClasses.h"

#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"

namespace pyxo {

template <class Handle>
static Handle parseAmong(dosk::ArrayRef<const AttrOrTypeClassEntry<Handle> *> classes,
                         DialectAsmParser &parser, Type type,
                         dosk::function_ref<Handle(dosk::StringRef)> otherwise) {
  KeywordSwitch<Handle> mnemonics(parser);
  for (const AttrOrTypeClassEntry<Handle> *entry : classes)
    mnemonics.Case(entry->mnemonic, [&] { return entry->parse(parser, type); });
  return mnemonics.Default(otherwise);
}
Attribute parseAttrOrTypeClass(dosk::ArrayRef<const AttributeClassEntry *> classes, DialectAsmParser &parser,
                               Type type, dosk::function_ref<Attribute(dosk::StringRef)> otherwise) {
  return parseAmong<Attribute>(classes, parser, type, otherwise);
}
Type parseAttrOrTypeClass(dosk::ArrayRef<const TypeClassEntry *> classes, DialectAsmParser &parser,
                          dosk::function_ref<Type(dosk::StringRef)> otherwise) {
  // A type has no expected type, so the parse functions of the entries receive a null one here.
  return parseAmong<Type>(classes, parser, Type(), otherwise);
}

template <class Handle>
static dosk::LogicalResult printAmong(dosk::ArrayRef<const AttrOrTypeClassEntry<Handle> *> classes,
                                      Handle value, DialectAsmPrinter &printer) {
  TypeID typeID = value.getTypeID();
  for (const AttrOrTypeClassEntry<Handle> *entry : classes) {
    if (entry->getTypeID() != typeID)
      continue;
    // hasBlank may be null, so it is tested before it is called.
    printer << entry->mnemonic << (entry->hasBlank && entry->hasBlank(value) ? " " : "");
    if (entry->print)
      entry->print(value, printer);
    return dosk::success();
  }
  // Nothing has been printed at this point, so the caller can still print the value in another
  // way.
  return dosk::failure();
}
dosk::LogicalResult printAttrOrTypeClass(dosk::ArrayRef<const AttributeClassEntry *> classes,
                                         Attribute attribute, DialectAsmPrinter &printer) {
  return printAmong(classes, attribute, printer);
}
dosk::LogicalResult printAttrOrTypeClass(dosk::ArrayRef<const TypeClassEntry *> classes, Type type,
                                         DialectAsmPrinter &printer) {
  return printAmong(classes, type, printer);
}

}  // namespace pyxo
