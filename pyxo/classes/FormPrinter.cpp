/*
 * Writes the parts of an operation's form as text: nested operand lists, regions and dictionaries
 * of attributes or properties. What the functions leave out is what parsing can restore, such as
 * default values, segment sizes and plain terminators. Both dictionary printers first collect the
 * names to omit, starting with those the caller has already printed, then hand the remaining
 * entries to the printer. They read fields directly from the operation's property storage, so the
 * description must belong to the operation's class and have a property table.
 */
#include "pyxo/classes/FormPrinter.h"

#include <algorithm>

#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Traits.h"

namespace pyxo {

using dosk::StringRef;

template <class PrintGroup>
static void printGroups(OpAsmPrinter &printer, const OperandRangeRange &groups,
                        const PrintGroup &printGroup) {
  // The opening parenthesis is part of the separator, so zero groups print nothing while one empty
  // group prints `()`. The text therefore keeps the number of groups.
  const char *separator = "(";
  for (OperandRange group : groups) {
    printer << separator;
    printGroup(group);
    printer << ")";
    separator = ", (";
  }
}
void printOperandGroups(OpAsmPrinter &printer, const OperandRangeRange &groups) {
  printGroups(printer, groups, [&](OperandRange group) { printer.printOperands(group); });
}
void printOperandGroupTypes(OpAsmPrinter &printer, const OperandRangeRange &groups) {
  printGroups(printer, groups, [&](OperandRange group) { printer << group.getTypes(); });
}

/// Whether the terminator has no operands, results or attributes, so that the parser can add it again.
static bool hasPlainTerminator(Region &region) {
  // Without a first operation block content there is no last operation to inspect. Returning false
  // makes the caller show terminators.
  if (region.empty() || region.front().empty())
    return false;
  Operation &last = region.front().back();
  return last.getAttrDictionary().empty() && last.getNumOperands() == 0 && last.getNumResults() == 0;
}

void printFormRegion(OpAsmPrinter &printer, Region &region, RegionText text) {
  // Terminators are hidden only if the parser adds them and the existing one carries nothing that
  // would be lost. A terminator with one operand is printed even for `ImplicitTerminator`.
  bool showsTerminators = text != RegionText::ImplicitTerminator || !hasPlainTerminator(region);
  // With `Full`, an empty block must appear in the text, because the parser wouldn't add it and
  // the region would come back without blocks.
  printer.printRegion(region, /*entryArguments=*/true, showsTerminators,
                      /*emptyBlock=*/text == RegionText::Full);
}

void printFormRegions(OpAsmPrinter &printer, dosk::MutableArrayRef<Region> regions, RegionText text) {
  const char *separator = "";
  for (Region &region : regions) {
    printer << separator;
    printFormRegion(printer, region, text);
    separator = ", ";
  }
}

static bool holdsDefault(const AttributeField &field, Attribute value) {
  // An absent attribute doesn't count as default. The null check also has to precede
  // `getContext()` below.
  if (!value || !field.makeDefault)
    return false;
  Builder builder(value.getContext());
  return value == field.makeDefault(builder);
}

/// Whether the form has printed every attribute. This is the common case, so it is checked without creating a
/// dictionary.
static bool hasWrittenAll(Operation *op, const OperationDescription &description,
                          dosk::ArrayRef<StringRef> written) {
  if (!op->getDiscardableAttrs().empty())
    return false;
  const char *properties = static_cast<const char *>(op->getPropertiesStorage().getStorage());
  // False doesn't mean that something must be printed: a field that is set to its default also
  // ends up here, and `listElidedNames` drops it later.
  for (const AttributeField &field : description.properties->attributes)
    if (std::find(written.begin(), written.end(), field.name) == written.end() &&
        field.attributeClass->get(properties + field.offset))
      return false;
  return true;
}

/// Returns the names that the dictionary omits: attributes that other elements have printed, attributes that
/// have their default value, and the segment sizes, which follow from the text.
static dosk::SmallVector<StringRef> listElidedNames(dosk::ArrayRef<StringRef> written,
                                                    const PropertyTable &table, DictionaryAttr dictionary) {
  dosk::SmallVector<StringRef> elided = written;
  if (table.operandSizes.count)
    elided.push_back(OpTrait::operandSizesName);
  if (table.resultSizes.count)
    elided.push_back(OpTrait::resultSizesName);
  // Attributes missing from the dictionary yield null, for which `holdsDefault` returns false, so
  // no name is added for them.
  for (const AttributeField &field : table.attributes)
    if (holdsDefault(field, dictionary.get(field.name)))
      elided.push_back(field.name);
  return elided;
}

void printAttributeDictionary(OpAsmPrinter &printer, Operation *op, const OperationDescription &description,
                              dosk::ArrayRef<StringRef> written, bool hasKeyword) {
  if (hasWrittenAll(op, description, written))
    return;
  DictionaryAttr attributes = op->getAttrDictionary();
  dosk::SmallVector<StringRef> elided = listElidedNames(written, *description.properties, attributes);
  if (hasKeyword)
    printer.printOptionalAttributeDictionaryWithKeyword(attributes.getValue(), elided);
  else
    printer.printOptionalAttributeDictionary(attributes.getValue(), elided);
}

void printPropertyDictionary(OpAsmPrinter &printer, Operation *op, const OperationDescription &description,
                             dosk::ArrayRef<StringRef> written) {
  Attribute properties = op->getPropertiesAsAttribute();
  if (!properties)
    return;
  dosk::SmallVector<StringRef> elided =
      listElidedNames(written, *description.properties, cast<DictionaryAttr>(properties));
  // These properties are compared in their stored form, at their offset in the storage. One
  // without an `isDefault` function is omitted only if it is in `written`.
  for (const PropertyField &field : description.properties->properties)
    if (field.isDefault &&
        field.isDefault(static_cast<const char *>(op->getPropertiesStorage().getStorage()) + field.offset))
      elided.push_back(field.name);
  OpState::genericPrintProperties(printer, properties, elided);
}

bool differsFromDefault(Operation *op, const OperationDescription &description, StringRef attribute) {
  for (const AttributeField &field : description.properties->attributes)
    if (field.name == attribute) {
      // A name without a value and a null value are treated alike: both become null, and the
      // result is false. A present attribute that has no default gives true.
      Attribute value = op->getInherentAttr(attribute).value_or(Attribute());
      return value && !holdsDefault(field, value);
    }
  return false;
}

}  // namespace pyxo
