/*
 * Converts property structures to and from attributes, text and bytecode, and hashes them. The
 * operations at the end pass their text to the free functions for the structure they hold, but
 * read and write its bytecode themselves. Each reader must take values in the order and number in
 * which its writer puts them, so the two have to change together. Attribute conversion likewise
 * depends on the same keys and kinds in both directions.
 */
#include "test-dialect/behaviour/Properties.h"

#include "pyxo/ir/Builders.h"
#include "test-dialect/TestDialectVersion.h"
#include "test-dialect/ops/Properties.h"

using namespace pyxo;

namespace test {
using dosk::failure;
using dosk::LogicalResult;
using dosk::ParseResult;
using dosk::StringRef;
using dosk::success;

// Returns the failure as well, so that callers can report and return in one statement.
static LogicalResult failKey(EmitErrorFn emitError, StringRef expected, StringRef key) {
  return emitOptionalError(emitError, "expected ", expected, " for key `", key, "`");
}

// PropertiesWithCustomPrint.

const std::string &PropertiesWithCustomPrint::getLabel() const {
  // Static, because the returned reference must stay valid after the call when there is no label.
  static const std::string none;
  return label ? *label : none;
}

LogicalResult setPropertiesFromAttribute(PropertiesWithCustomPrint &properties, Attribute attribute,
                                         EmitErrorFn emitError) {
  auto dictionary = dyn_cast<DictionaryAttr>(attribute);
  if (!dictionary)
    return emitOptionalError(emitError, "expected DictionaryAttr to set TestProperties");
  auto label = dictionary.getAs<StringAttr>("label");
  // Null if the key is missing or its entry is of another kind; both give the same error.
  if (!label)
    return failKey(emitError, "StringAttr", "label");
  auto value = dictionary.getAs<IntegerAttr>("value");
  if (!value)
    return failKey(emitError, "IntegerAttr", "value");
  // Both entries are checked before this point, so a failure leaves the structure unchanged. A new
  // string is made because copies of the structure may share the old one.
  properties.label = std::make_shared<const std::string>(label.str());
  properties.value = static_cast<int32_t>(value.getNumber());
  return success();
}

// Uses the keys and kinds that `setPropertiesFromAttribute` expects. A null label becomes an empty
// string.
DictionaryAttr getPropertiesAsAttribute(PYXOContext *context, const PropertiesWithCustomPrint &properties) {
  Builder builder(context);
  return builder.getDictionaryAttr(
      {builder.getNamedAttr("label", builder.getStringAttr(properties.getLabel())),
       builder.getNamedAttr("value", builder.getI32IntegerAttr(properties.value))});
}

dosk::hash_code computeHash(const PropertiesWithCustomPrint &properties) {
  // Hashes the text and not the pointer, since equality compares text: two structures with
  // separate copies of "a" must have equal hashes.
  return dosk::hash_combine(properties.value, StringRef(properties.getLabel()));
}

void customPrintProperties(OpAsmPrinter &printer, const PropertiesWithCustomPrint &properties) {
  // A label that is not a plain keyword is quoted, as in `"two words" is 3`, so that the parser
  // can find its end.
  printer.printKeywordOrString(properties.getLabel());
  printer << " is " << properties.value;
}

ParseResult customParseProperties(OpAsmParser &parser, PropertiesWithCustomPrint &properties) {
  std::string label;
  if (parser.parseKeywordOrString(label) || parser.parseKeyword("is") ||
      parser.parseInteger(properties.value))
    return failure();
  // The label is replaced only after the whole text was read, whereas the number is parsed
  // directly into the structure.
  properties.label = std::make_shared<const std::string>(std::move(label));
  return success();
}

// VersionedProperties.

LogicalResult setPropertiesFromAttribute(VersionedProperties &properties, Attribute attribute,
                                         EmitErrorFn emitError) {
  auto dictionary = dyn_cast<DictionaryAttr>(attribute);
  if (!dictionary)
    return emitOptionalError(emitError, "expected DictionaryAttr to set VersionedProperties");
  auto value1 = dictionary.getAs<IntegerAttr>("value1");
  if (!value1)
    return failKey(emitError, "IntegerAttr", "value1");
  auto value2 = dictionary.getAs<IntegerAttr>("value2");
  if (!value2)
    return failKey(emitError, "IntegerAttr", "value2");
  // Neither number changes unless both entries were found.
  properties.value1 = static_cast<int32_t>(value1.getNumber());
  properties.value2 = static_cast<int32_t>(value2.getNumber());
  return success();
}

DictionaryAttr getPropertiesAsAttribute(PYXOContext *context, const VersionedProperties &properties) {
  Builder builder(context);
  return builder.getDictionaryAttr(
      {builder.getNamedAttr("value1", builder.getI32IntegerAttr(properties.value1)),
       builder.getNamedAttr("value2", builder.getI32IntegerAttr(properties.value2))});
}

dosk::hash_code computeHash(const VersionedProperties &properties) {
  return dosk::hash_combine(properties.value1, properties.value2);
}

// Prints text such as `7 | 9`, which `customParseProperties` reads back.
void customPrintProperties(OpAsmPrinter &printer, const VersionedProperties &properties) {
  printer << properties.value1 << " | " << properties.value2;
}

ParseResult customParseProperties(OpAsmParser &parser, VersionedProperties &properties) {
  // The numbers go directly into the structure, so the first may already be replaced when a later
  // part fails.
  if (parser.parseInteger(properties.value1) || parser.parseVerticalBar() ||
      parser.parseInteger(properties.value2))
    return failure();
  return success();
}

// MyPropStruct.

namespace test_properties {

Attribute MyPropStruct::asAttribute(PYXOContext *context) const { return StringAttr::get(context, content); }

LogicalResult MyPropStruct::setFromAttr(MyPropStruct &properties, Attribute attribute,
                                        EmitErrorFn emitError) {
  auto text = dyn_cast<StringAttr>(attribute);
  if (!text)
    return emitOptionalError(emitError, "Expect StringAttr but got ", attribute);
  // Copies the text, so the structure does not depend on the attribute's storage.
  properties.content = text.str();
  return success();
}

dosk::hash_code MyPropStruct::hash() const { return dosk::hash_value(StringRef(content)); }

}  // namespace test_properties

LogicalResult readFromPyxoBytecode(DialectBytecodeReader &reader, test_properties::MyPropStruct &properties) {
  // Only a view of the text; the structure needs its own copy.
  StringRef content;
  if (failed(reader.readString(content)))
    return failure();
  properties.content = content.str();
  return success();
}

void writeToPyxoBytecode(DialectBytecodeWriter &writer, test_properties::MyPropStruct &properties) {
  writer.writeOwnedString(properties.content);
}

// Arrays of numbers.

LogicalResult readFromPyxoBytecode(DialectBytecodeReader &reader, dosk::MutableArrayRef<int64_t> properties) {
  uint64_t count;
  if (failed(reader.readUnsigned(count)))
    return failure();
  // The array has a fixed length and can't grow. For three elements, a count of 4 fails here,
  // before any element is changed.
  if (count != properties.size())
    return reader.emitError("array size mismach when reading properties: ")
           << count << " vs expected " << properties.size();
  for (int64_t &property : properties) {
    uint64_t value;
    if (failed(reader.readUnsigned(value)))
      return failure();
    // Undoes the conversion in the writer: -1 is written as 18446744073709551615 and becomes -1
    // again. If a later element can't be read, the earlier ones keep their new values.
    property = static_cast<int64_t>(value);
  }
  return success();
}

void writeToPyxoBytecode(DialectBytecodeWriter &writer, dosk::ArrayRef<int64_t> properties) {
  writer.writeUnsigned(properties.size());
  for (int64_t property : properties)
    writer.writeUnsigned(static_cast<uint64_t>(property));
}

// test.with_nice_properties: the text of its properties reads like a sentence, as in `label is 3`.

ParseResult TestOpWithNiceProperties::parseProperties(OpAsmParser &parser, OperationState &state) {
  // The properties are created in the state if it has none yet, then filled in place.
  return customParseProperties(parser, state.getOrAddProperties<Properties>().prop);
}

void TestOpWithNiceProperties::printProperties(PYXOContext *, OpAsmPrinter &printer,
                                               const Properties &properties, dosk::ArrayRef<StringRef>) {
  customPrintProperties(printer, properties.prop);
}

LogicalResult TestOpWithNiceProperties::readFromPyxoBytecode(DialectBytecodeReader &reader,
                                                             PropertiesWithCustomPrint &properties) {
  StringRef label;
  uint64_t value = 0;
  // The label comes first, as in `writeToPyxoBytecode`.
  if (failed(reader.readString(label)) || failed(reader.readUnsigned(value)))
    return failure();
  // The cast keeps the low 32 bits, which restores negative numbers that were widened when
  // written.
  properties = {std::make_shared<const std::string>(label.str()), static_cast<int32_t>(value)};
  return success();
}

void TestOpWithNiceProperties::writeToPyxoBytecode(DialectBytecodeWriter &writer,
                                                   const PropertiesWithCustomPrint &properties) {
  // A null label is written as an empty string. It is read back as a pointer to an empty string,
  // which compares equal.
  writer.writeOwnedString(properties.getLabel());
  // Widening keeps the sign: -1 sets all 64 bits, and the reader's cast to 32 bits gives -1 again.
  writer.writeUnsigned(static_cast<uint64_t>(int64_t{properties.value}));
}

// test.with_versioned_properties: bytecode of older versions has only the first of two numbers.

ParseResult TestOpWithVersionedProperties::parseProperties(OpAsmParser &parser, OperationState &state) {
  return customParseProperties(parser, state.getOrAddProperties<Properties>().prop);
}

void TestOpWithVersionedProperties::printProperties(PYXOContext *, OpAsmPrinter &printer,
                                                    const Properties &properties, dosk::ArrayRef<StringRef>) {
  customPrintProperties(printer, properties.prop);
}

LogicalResult TestOpWithVersionedProperties::readFromPyxoBytecode(DialectBytecodeReader &reader,
                                                                  VersionedProperties &properties) {
  uint64_t value1 = 0, value2 = 0;
  // Before version 2 the second number is not in the bytecode. Reading it anyway would consume
  // data that belongs to something else, so it is skipped and stays 0.
  if (failed(reader.readUnsigned(value1)) ||
      (!TestDialectVersion::of(reader).isBefore2() && failed(reader.readUnsigned(value2))))
    return failure();
  properties = {static_cast<int32_t>(value1), static_cast<int32_t>(value2)};
  return success();
}

void TestOpWithVersionedProperties::writeToPyxoBytecode(DialectBytecodeWriter &writer,
                                                        const VersionedProperties &properties) {
  writer.writeUnsigned(static_cast<uint64_t>(int64_t{properties.value1}));
  // Must be the same condition as in the reader. Written for a version before 2, the numbers 3 and
  // 4 are read back as 3 and 0.
  if (!TestDialectVersion::of(writer).isBefore2())
    writer.writeUnsigned(static_cast<uint64_t>(int64_t{properties.value2}));
}

}  // namespace test
