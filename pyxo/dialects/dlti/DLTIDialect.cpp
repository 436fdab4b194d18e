#include "pyxo/dialects/dlti/DLTIDialect.h"

#include "pyxo/ir/ParametricStorage.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::DataLayoutEntryAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::DataLayoutSpecAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::DLTIDialect)

namespace pyxo {

using dosk::ArrayRef;
using dosk::failure;
using dosk::ParseResult;

struct detail::DataLayoutEntryAttrStorage
    : ParametricStorage<DataLayoutEntryAttrStorage, AttributeStorage, Attribute, Attribute> {};
struct detail::DataLayoutSpecAttrStorage
    : ParametricStorage<DataLayoutSpecAttrStorage, AttributeStorage, ArrayRef<DataLayoutEntryInterface>> {};

// Entries.

static ParseResult parseEntry(AsmParser &parser, DataLayoutEntryAttr &result) {
  Type type;
  StringAttr name;
  OptionalParseResult readType = parser.parseOptionalType(type);
  if (readType.has_value() ? *readType : parser.parseAttribute(name, NoneType::get(parser.getContext())))
    return failure();
  Attribute value;
  if (parser.parseEqual() || parser.parseAttribute(value))
    return failure();
  result = type ? DataLayoutEntryAttr::get(type, value) : DataLayoutEntryAttr::get(name, value);
  return dosk::success();
}

static void printEntry(AsmPrinter &printer, DataLayoutEntryInterface entry) {
  printer << entry.getKey() << " = " << entry.getValue();
}

DataLayoutEntryAttr DataLayoutEntryAttr::get(Type key, Attribute value) {
  return Base::get(key.getContext(), TypeAttr::get(key), value);
}
DataLayoutEntryAttr DataLayoutEntryAttr::get(StringAttr key, Attribute value) {
  return Base::get(key.getContext(), key, value);
}

Attribute DataLayoutEntryAttr::getKey() const { return getImpl()->get<0>(); }
Attribute DataLayoutEntryAttr::getValue() const { return getImpl()->get<1>(); }

Attribute DataLayoutEntryAttr::parse(AsmParser &parser, Type) {
  DataLayoutEntryAttr entry;
  if (parser.parseLess() || parseEntry(parser, entry) || parser.parseGreater())
    return Attribute();
  return entry;
}

void DataLayoutEntryAttr::print(AsmPrinter &printer) const {
  printer << "<";
  printEntry(printer, *this);
  printer << ">";
}

// Specifications.

DataLayoutSpecAttr DataLayoutSpecAttr::get(PYXOContext *context, ArrayRef<DataLayoutEntryInterface> entries) {
  return Base::get(context, entries);
}

ArrayRef<DataLayoutEntryInterface> DataLayoutSpecAttr::getEntries() const { return getImpl()->get<0>(); }

Attribute DataLayoutSpecAttr::parse(AsmParser &parser, Type) {
  dosk::SmallVector<DataLayoutEntryInterface, 4> entries;
  auto parseOne = [&]() -> ParseResult {
    DataLayoutEntryAttr entry;
    if (parseEntry(parser, entry))
      return failure();
    entries.push_back(entry);
    return dosk::success();
  };
  if (parser.parseCommaSeparatedList(ListDelimiter::Less, parseOne))
    return Attribute();
  return get(parser.getContext(), entries);
}

void DataLayoutSpecAttr::print(AsmPrinter &printer) const {
  printer << "<";
  detail::printJoined(getEntries(), printer,
                      [&](DataLayoutEntryInterface entry) { printEntry(printer, entry); });
  printer << ">";
}

// The dialect.

DLTIDialect::DLTIDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<DLTIDialect>()) {
  addAttributes<DataLayoutEntryAttr, DataLayoutSpecAttr>();
}

Attribute DLTIDialect::parseAttribute(DialectAsmParser &parser, Type type) const {
  return KeywordSwitch<Attribute>(parser)
      .Case("entry", [&] { return DataLayoutEntryAttr::parse(parser, type); })
      .Case("layout", [&] { return DataLayoutSpecAttr::parse(parser, type); })
      .Default([&](dosk::StringRef keyword) -> Attribute {
        parser.emitError(parser.getNameLocation())
            << "unknown attribute `" << keyword << "` in dialect `dlti`";
        return Attribute();
      });
}

void DLTIDialect::printAttribute(Attribute attribute, DialectAsmPrinter &printer) const {
  if (auto entry = dyn_cast<DataLayoutEntryAttr>(attribute)) {
    printer << "entry";
    entry.print(printer);
  } else if (auto spec = dyn_cast<DataLayoutSpecAttr>(attribute)) {
    printer << "layout";
    spec.print(printer);
  }
}

}  // namespace pyxo
