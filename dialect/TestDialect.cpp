/*
 * Sets up the dialect and routes the text of its attributes and types. The constructor registers
 * attribute classes, type classes, syntax and operations. Parsing and printing then look up the
 * class in the lists from `getAttributeClasses` and `getTypeClasses`, and a keyword that no class
 * claims ends in an error and a null result.
 */
#include "dialect/TestDialect.h"

#include "attributes/Attributes.h"
#include "ops/Operations.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"
#include "types/Types.h"

// Pairs with the declaration in the header. The constructor hands this identity to the base class.
PYXO_DEFINE_EXPLICIT_TYPE_ID(test::TestDialect)

namespace test {

TestDialect::TestDialect(pyxo::PYXOContext *context)
    : ExtensibleDialect(getDialectNamespace(), context, pyxo::TypeID::get<TestDialect>()) {
  registerAttributeClasses(*this);
  registerTypeClasses(*this);
  registerTestOpsSyntax(this);
  registerTestDialectOperations(this);
  // Operations with the prefix "test." that no class describes are accepted too.
  allowUnregisteredOperations();
}

pyxo::Attribute TestDialect::parseAttribute(pyxo::DialectAsmParser &parser, pyxo::Type type) const {
  // Taken before the keyword is read, so that the error points at the keyword and not behind it.
  pyxo::SourcePosition start = parser.getCurrentLocation();
  return parseValueClass(getAttributeClasses(), parser, type,
                         [&](dosk::StringRef keyword) -> pyxo::Attribute {
                           parser.emitError(start) << "unknown attribute `" << keyword << "` in dialect `"
                                                   << getNamespace() << "`";
                           return {};
                         });
}

void TestDialect::printAttribute(pyxo::Attribute attribute, pyxo::DialectAsmPrinter &printer) const {
  // The override returns nothing, so whether a class matched can't be passed on.
  static_cast<void>(printValueClass(getAttributeClasses(), attribute, printer));
}

pyxo::Type TestDialect::parseType(pyxo::DialectAsmParser &parser) const {
  pyxo::SourcePosition start = parser.getCurrentLocation();
  return parseValueClass(getTypeClasses(), parser, [&](dosk::StringRef) -> pyxo::Type {
    parser.emitError(start) << "unknown type!";
    return {};
  });
}

void TestDialect::printType(pyxo::Type type, pyxo::DialectAsmPrinter &printer) const {
  static_cast<void>(printValueClass(getTypeClasses(), type, printer));
}

void registerTestDialect(pyxo::DialectRegistry &registry) { registry.insert<TestDialect>(); }

}  // namespace test
