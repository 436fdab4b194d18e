#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "pyxo/bytecode/DialectBytecodeReader.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"
#include "test-dialect/Export.h"

// Properties that are structures, and the functions by which operations convert, hash, read and write them.

namespace test {

/// A string, which all copies of the structure share, and an integer. If the pointer is null, the string is
/// empty.
struct TEST_EXPORT PropertiesWithCustomPrint {
  std::shared_ptr<const std::string> label;
  int32_t value = 0;

  const std::string &getLabel() const;
  friend bool operator==(const PropertiesWithCustomPrint &left, const PropertiesWithCustomPrint &right) {
    return left.value == right.value && left.getLabel() == right.getLabel();
  }
};

TEST_EXPORT dosk::LogicalResult setPropertiesFromAttribute(PropertiesWithCustomPrint &properties,
                                                           pyxo::Attribute attribute,
                                                           pyxo::EmitErrorFn emitError);
TEST_EXPORT pyxo::DictionaryAttr getPropertiesAsAttribute(pyxo::PYXOContext *context,
                                                          const PropertiesWithCustomPrint &properties);
TEST_EXPORT dosk::hash_code computeHash(const PropertiesWithCustomPrint &properties);
TEST_EXPORT void customPrintProperties(pyxo::OpAsmPrinter &printer,
                                       const PropertiesWithCustomPrint &properties);
TEST_EXPORT dosk::ParseResult customParseProperties(pyxo::OpAsmParser &parser,
                                                    PropertiesWithCustomPrint &properties);

/// Two integers. Bytecode of older versions has only the first.
struct TEST_EXPORT VersionedProperties {
  int32_t value1 = 0;
  int32_t value2 = 0;

  friend bool operator==(const VersionedProperties &, const VersionedProperties &) = default;
};

TEST_EXPORT dosk::LogicalResult setPropertiesFromAttribute(VersionedProperties &properties,
                                                           pyxo::Attribute attribute,
                                                           pyxo::EmitErrorFn emitError);
TEST_EXPORT pyxo::DictionaryAttr getPropertiesAsAttribute(pyxo::PYXOContext *context,
                                                          const VersionedProperties &properties);
TEST_EXPORT dosk::hash_code computeHash(const VersionedProperties &properties);
TEST_EXPORT void customPrintProperties(pyxo::OpAsmPrinter &printer, const VersionedProperties &properties);
TEST_EXPORT dosk::ParseResult customParseProperties(pyxo::OpAsmParser &parser,
                                                    VersionedProperties &properties);

namespace test_properties {

/// A string with its own conversion functions.
struct TEST_EXPORT MyPropStruct {
  std::string content;

  pyxo::Attribute asAttribute(pyxo::PYXOContext *context) const;
  static dosk::LogicalResult setFromAttr(MyPropStruct &properties, pyxo::Attribute attribute,
                                         pyxo::EmitErrorFn emitError);
  dosk::hash_code hash() const;
  friend bool operator==(const MyPropStruct &, const MyPropStruct &) = default;
};

}  // namespace test_properties

TEST_EXPORT dosk::LogicalResult readFromPyxoBytecode(pyxo::DialectBytecodeReader &reader,
                                                     test_properties::MyPropStruct &properties);
TEST_EXPORT void writeToPyxoBytecode(pyxo::DialectBytecodeWriter &writer,
                                     test_properties::MyPropStruct &properties);

/// The bytecode has the number of elements, then the elements. Reading fails if `properties` has another
/// length.
TEST_EXPORT dosk::LogicalResult readFromPyxoBytecode(pyxo::DialectBytecodeReader &reader,
                                                     dosk::MutableArrayRef<int64_t> properties);
TEST_EXPORT void writeToPyxoBytecode(pyxo::DialectBytecodeWriter &writer, dosk::ArrayRef<int64_t> properties);

namespace test_properties {

// Makes the functions visible in the structure's namespace, where unqualified calls search for them.
using test::readFromPyxoBytecode;
using test::writeToPyxoBytecode;

}  // namespace test_properties

}  // namespace test
