#pragma once

#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Dialect.h"

namespace pyxo {
class AsmParser;
class AsmPrinter;
}  // namespace pyxo

namespace pyxo::emitc {

class OpaqueType;
struct OpaqueTypeStorage;
class EmitCDialect;

}  // namespace pyxo::emitc

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::emitc::OpaqueType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::emitc::EmitCDialect)

namespace pyxo::emitc {

/// A C or C++ type, given as text: `!emitc.opaque<"std::string">`.
class PYXO_EXPORT OpaqueType : public TypeBase<OpaqueType, OpaqueTypeStorage> {
public:
  static constexpr dosk::StringRef name = "emitc.opaque";
  using Base::Base;
  static OpaqueType get(PYXOContext *context, dosk::StringRef value);

  dosk::StringRef getValue() const;

  static Type parse(AsmParser &parser);
  using Base::print;
  void print(AsmPrinter &printer) const;
};

/// The dialect `emitc`: types for the generation of C code.
class PYXO_EXPORT EmitCDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "emitc"; }

  explicit EmitCDialect(PYXOContext *context);
  Type parseType(DialectAsmParser &parser) const override;
  void printType(Type type, DialectAsmPrinter &printer) const override;
};

}  // namespace pyxo::emitc
