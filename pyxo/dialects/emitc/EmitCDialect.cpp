#include "pyxo/dialects/emitc/EmitCDialect.h"

#include "pyxo/ir/ParametricStorage.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::emitc::OpaqueType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::emitc::EmitCDialect)

namespace pyxo::emitc {

struct OpaqueTypeStorage : pyxo::ParametricStorage<OpaqueTypeStorage, TypeStorage, dosk::StringRef> {};

OpaqueType OpaqueType::get(PYXOContext *context, dosk::StringRef value) { return Base::get(context, value); }

dosk::StringRef OpaqueType::getValue() const { return getImpl()->get<0>(); }

Type OpaqueType::parse(AsmParser &parser) {
  std::string value;
  if (parser.parseLess() || parser.parseString(value) || parser.parseGreater())
    return Type();
  return get(parser.getContext(), value);
}

void OpaqueType::print(AsmPrinter &printer) const {
  printer << "<";
  printer.printString(getValue());
  printer << ">";
}

EmitCDialect::EmitCDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<EmitCDialect>()) {
  addTypes<OpaqueType>();
}

Type EmitCDialect::parseType(DialectAsmParser &parser) const {
  return KeywordSwitch<Type>(parser)
      .Case("opaque", [&] { return OpaqueType::parse(parser); })
      .Default([&](dosk::StringRef keyword) -> Type {
        parser.emitError(parser.getNameLocation()) << "unknown type `" << keyword << "` in dialect `emitc`";
        return Type();
      });
}

void EmitCDialect::printType(Type type, DialectAsmPrinter &printer) const {
  printer << "opaque";
  cast<OpaqueType>(type).print(printer);
}

}  // namespace pyxo::emitc
