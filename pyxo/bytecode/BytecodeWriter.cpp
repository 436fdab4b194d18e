#include <algorithm>
#include <unordered_map>

#include "dosk/Stream.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"
#include "pyxo/bytecode/Encoding.h"
#include "pyxo/interfaces/BytecodeDialectInterface.h"
#include "pyxo/interfaces/BytecodeOpInterface.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/PointerMap.h"
#include "pyxo/ir/SourceBuffer.h"
#include "pyxo/text/OpAsmDialectInterface.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"
#include "pyxo/text/ResourceKeys.h"

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::StringRef;
using dosk::success;

namespace detail {

/// Writes one file. The operations go first, into memory, since only they tell which attributes, types and resources
/// the file needs.
class BytecodeFileWriter {
public:
  BytecodeFileWriter(Operation *top, const BytecodeWriterOptions &options)
      : top(top), context(top->getContext()), options(options) {}

  LogicalResult write(dosk::raw_ostream &stream) {
    numberValues(top);
    ByteSink operations;
    writeOperation(top, operations);
    ByteSink resourceKeys;
    writeResources(resourceKeys);
    ByteSink dialectSection;
    writeDialects(dialectSection);
    if (hasFailed)
      return failure();

    ByteSink file;
    file.writeBytes(bytecodeMark);
    file.writeUnsigned(options.formatVersion);
    file.writeSection(BytecodeSection::Dialects, dialectSection);
    file.writeSection(BytecodeSection::Resources, resourceKeys);
    file.writeSection(BytecodeSection::Values, valueRecords);
    file.writeSection(BytecodeSection::Shapes, shapeRecords);
    file.writeSection(BytecodeSection::Locations, locations);
    file.writeSection(BytecodeSection::Operations, operations);
    if (resourceData.empty())
      stream << file.getBytes();
    else
      writeResourceData(file, stream);
    return success();
  }

  uint64_t getFormatVersion() const { return options.formatVersion; }
  const DialectVersion *getDialectVersion(StringRef dialect) const {
    auto found = options.dialectVersions.find(dialect);
    return found == options.dialectVersions.end() ? nullptr : found->second.get();
  }

  /// The number of an attribute or type plus one; 0 for null.
  uint64_t getNumber(Attribute value) { return getValueNumber(value, ValueKind::Attribute, attributeCount); }
  uint64_t getNumber(Type value) { return getValueNumber(value, ValueKind::Type, typeCount); }

private:
  void fail(dosk::StringRef text) {
    if (!hasFailed)
      top->emitError() << "can't be written as bytecode: " << text;
    hasFailed = true;
  }

  // Attributes and types. A record is appended when it is complete, so that a reader has met all it refers to.

  template <class Handle>
  uint64_t getValueNumber(Handle value, ValueKind kind, uint64_t &count) {
    if (!value)
      return 0;
    if (const uint64_t *known = valueNumbers.find(value.getAsOpaquePointer()))
      return *known;

    ByteSink record;
    DialectBytecodeWriter writer(*this, record);
    auto *dialect = value.getDialect().template getInterface<BytecodeDialectInterface>();
    bool hasOwnRecord = dialect && succeeded(writeOwnRecord(*dialect, value, writer));
    if (!hasOwnRecord) {
      record.clear();
      writeText(value, record);
    }
    valueRecords.writeByte(encodeValueHeader(kind, hasOwnRecord));
    if (hasOwnRecord)
      valueRecords.writeUnsigned(getDialectNumber(&value.getDialect()));
    valueRecords.writeString(record.getBytes());
    valueNumbers.insert(value.getAsOpaquePointer(), ++count);
    return count;
  }

  static LogicalResult writeOwnRecord(BytecodeDialectInterface &dialect, Attribute value, DialectBytecodeWriter &writer) {
    return dialect.writeAttribute(value, writer);
  }
  static LogicalResult writeOwnRecord(BytecodeDialectInterface &dialect, Type value, DialectBytecodeWriter &writer) {
    return dialect.writeType(value, writer);
  }

  /// A value whose text reads back as something else must not reach a file.
  template <class Handle>
  void writeText(Handle value, ByteSink &record) {
    size_t known = resources.size();
    std::string text = getTextWithResources(value, resources);
    record.writeBytes(text);
    for (; known < resources.size(); ++known)
      resourceKeys.add(resources[known].getDialect(), getResourceKey(resources[known]), resources[known]);
    if (readBack(text, value) != value)
      fail("the text of " + text + " doesn't read back as the same value");
  }
  template <class Read>
  auto silently(Read read) {
    ScopedDiagnosticHandler silence(context->getDiagEngine(), [](Diagnostic &) { return success(); });
    return read();
  }
  /// What the text is read as; null, without a word, when it can't be read.
  Attribute readBack(StringRef text, Attribute) { return silently([&] { return parseAttribute(context, text, &resourceKeys); }); }
  Type readBack(StringRef text, Type) { return silently([&] { return parseType(context, text, &resourceKeys); }); }

  uint64_t getDialectNumber(Dialect *dialect) {
    auto [number, isNew] = dialectNumbers.insert(dialect, dialects.size());
    if (isNew)
      dialects.push_back(dialect);
    return *number;
  }

  void writeDialects(ByteSink &section) {
    section.writeUnsigned(dialects.size());
    for (Dialect *dialect : dialects) {
      section.writeString(dialect->getNamespace());
      ByteSink record;
      if (auto *interface = dialect->getInterface<BytecodeDialectInterface>()) {
        DialectBytecodeWriter writer(*this, record);
        interface->writeVersion(writer);
      }
      section.writeString(record.getBytes());
    }
  }

  // Operations.

  /// Numbers every value in the order in which a reader meets its definition. Operands may name later ones.
  void numberValues(Operation *op) {
    for (OpResult result : op->getResults())
      values.insert(result.getAsOpaquePointer(), nextValue++);
    for (Region &region : op->getRegions()) {
      uint64_t number = 0;
      for (Block &block : region) {
        if (!region.hasOneBlock())
          blocks.insert(&block, number++);
        for (BlockArgument argument : block.getArguments())
          values.insert(argument.getAsOpaquePointer(), nextValue++);
        for (Operation &nested : block)
          numberValues(&nested);
      }
    }
    if (op == top)
      nextValue = 0;
  }

  /// What many operations have in common, written once and named by number from then on.
  uint64_t getShapeNumber(Operation *op, bool hasProperties) {
    // Its version must be known to whoever reads the properties.
    if (op->isRegistered())
      getDialectNumber(op->getDialect());
    DictionaryAttr discardable = op->getDiscardableAttrDictionary();
    shapeRecord.clear();
    shapeRecord.writeUnsigned(getNumber(Attribute(op->getName().getIdentifier())));
    shapeRecord.writeUnsigned(discardable.empty() ? 0 : getNumber(Attribute(discardable)));
    shapeRecord.writeByte(hasProperties);
    shapeRecord.writeUnsigned(op->getNumOperands());
    shapeRecord.writeUnsigned(op->getNumSuccessors());
    shapeRecord.writeUnsigned(op->getNumRegions());
    shapeRecord.writeUnsigned(op->getNumResults());
    if (op->getNumResults() <= mostSharedResults)
      for (Type type : op->getResultTypes())
        shapeRecord.writeUnsigned(getNumber(type));

    StringRef record = shapeRecord.getBytes();
    auto found = shapes.find(record);
    if (found != shapes.end())
      return found->second;
    uint64_t number = shapes.size();
    shapeRecords.writeBytes(record);
    shapeKeys.push_back(std::make_unique<std::string>(record));
    shapes.emplace(*shapeKeys.back(), number);
    return number;
  }

  void writeOperation(Operation *op, ByteSink &sink) {
    if (hasFailed)
      return;
    propertyRecord.clear();
    bool hasProperties = writeProperties(op);
    sink.writeUnsigned(getShapeNumber(op, hasProperties));
    if (hasProperties)
      sink.writeString(propertyRecord.getBytes());
    writeLocation(op->getLoc());

    for (Value operand : op->getOperands())
      writeOperand(operand, sink);
    for (Block *successor : op->getSuccessors())
      writeSuccessor(op, successor, sink);
    if (op->getNumResults() > mostSharedResults)
      for (Type type : op->getResultTypes())
        sink.writeUnsigned(getNumber(type));
    nextValue += op->getNumResults();
    for (Region &region : op->getRegions())
      writeRegion(region, sink);
  }

  /// Whether the operation has a record of its properties. `writeProperties` of an operation runs exactly once.
  bool writeProperties(Operation *op) {
    if (!op->isRegistered())
      return false;
    DialectBytecodeWriter writer(*this, propertyRecord);
    if (auto interface = dyn_cast<BytecodeOpInterface>(op)) {
      interface.writeProperties(writer);
      return true;
    }
    Attribute properties = op->getPropertiesAsAttribute();
    if (properties)
      writer.writeAttribute(properties);
    return static_cast<bool>(properties);
  }

  void writeRegion(Region &region, ByteSink &sink) {
    sink.writeUnsigned(region.size());
    for (Block &block : region) {
      sink.writeUnsigned(block.getNumArguments());
      for (BlockArgument argument : block.getArguments()) {
        sink.writeUnsigned(getNumber(argument.getType()));
        writeLocation(argument.getLoc());
      }
      nextValue += block.getNumArguments();
      sink.writeUnsigned(block.size());
      for (Operation &op : block)
        writeOperation(&op, sink);
    }
  }

  /// 0 is no value; others are named by their distance from here, which is small for most.
  void writeOperand(Value operand, ByteSink &sink) {
    const uint64_t *number = operand ? values.find(operand.getAsOpaquePointer()) : nullptr;
    if (operand && !number)
      fail("an operation uses a value from outside");
    sink.writeUnsigned(number ? encodeSigned(static_cast<int64_t>(nextValue - *number)) + 1 : 0);
  }

  void writeSuccessor(Operation *op, Block *successor, ByteSink &sink) {
    if (!successor || successor->getParent() != op->getParentRegion()) {
      fail("a successor lies in another region");
      return;
    }
    const uint64_t *number = blocks.find(successor);
    sink.writeUnsigned(number ? *number : 0);
  }

  // Locations: one after the other, in the order in which a reader meets what they belong to.

  void writeLocation(Location location) {
    if (location == lastLocation) {
      locations.writeUnsigned(encodeLocation(LocationKind::Same, 0));
      return;
    }
    lastLocation = location;
    StringAttr file;
    LineAndColumn place;
    if (location.isSourcePlace() && !SourceBuffer::get(location.getSourceBuffer()).getText().empty()) {
      const SourceBuffer &buffer = SourceBuffer::get(location.getSourceBuffer());
      if (&buffer != lastBuffer) {
        lastBuffer = &buffer;
        lastBufferName = StringAttr::get(context, buffer.getName());
      }
      file = lastBufferName;
      place = buffer.getLineAndColumn(location.getSourceOffset());
    } else if (auto source = dyn_cast<FileLineColLoc>(location.getAttribute())) {
      file = source.getFilename();
      place = {source.getLine(), source.getColumn()};
    } else {
      locations.writeUnsigned(encodeLocation(LocationKind::Attribute, getNumber(Attribute(location))));
      return;
    }
    if (file != currentFile) {
      currentFile = file;
      currentLine = 0;
      locations.writeUnsigned(encodeLocation(LocationKind::File, getNumber(Attribute(file))));
    }
    int64_t step = static_cast<int64_t>(place.line) - currentLine;
    locations.writeUnsigned(encodeLocation(LocationKind::Place, encodeSigned(step)));
    locations.writeUnsigned(place.column);
    currentLine = place.line;
  }

  // Resources.

  static std::string getResourceKey(const AsmDialectResourceHandle &handle) {
    auto *interface = handle.getDialect()->getInterface<OpAsmDialectInterface>();
    return interface ? interface->getResourceKey(handle) : std::string();
  }

  /// The data of a resource, left where it is, and what stands before it.
  struct ResourceData {
    ByteSink head;
    StringRef bytes;
  };

  void writeResources(ByteSink &keys) {
    /// Numbers the resources by their keys and finds their data.
    class Builder final : public AsmResourceBuilder {
    public:
      explicit Builder(BytecodeFileWriter &writer) : writer(writer) {}
      void buildBlob(StringRef key, dosk::ArrayRef<char> bytes, uint32_t alignment) override {
        auto found = numbers.find(key.str());
        if (found == numbers.end())
          return;
        ByteSink head;
        head.writeUnsigned(found->second);
        head.writeUnsigned(alignment);
        head.writeUnsigned(bytes.size());
        // Padding, so that the data can be used where it lies.
        head.writeZeros(ByteSink::getPadding(writer.resourceDataSize + head.size(), alignment));
        writer.resourceDataSize += head.size() + bytes.size();
        writer.resourceData.push_back({std::move(head), StringRef(bytes.data(), bytes.size())});
      }
      std::unordered_map<std::string, uint64_t> numbers;

    private:
      BytecodeFileWriter &writer;
    };

    keys.writeUnsigned(resources.size());
    std::vector<std::pair<Dialect *, dosk::SetVector<AsmDialectResourceHandle>>> byDialect;
    uint64_t number = 0;
    std::unordered_map<Dialect *, Builder> builders;
    for (const AsmDialectResourceHandle &handle : resources) {
      Dialect *dialect = handle.getDialect();
      auto [builder, isNew] = builders.try_emplace(dialect, *this);
      if (isNew)
        byDialect.push_back({dialect, {}});
      for (auto &[other, handles] : byDialect)
        if (other == dialect)
          handles.insert(handle);
      builder->second.numbers.emplace(getResourceKey(handle), number++);
      keys.writeUnsigned(getDialectNumber(dialect));
      keys.writeString(getResourceKey(handle));
    }
    for (auto &[dialect, handles] : byDialect)
      dialect->getInterface<OpAsmDialectInterface>()->buildResources(top, handles, builders.at(dialect));
  }

  /// The section begins at a page of its own, so that what is aligned in it is aligned in the mapped file.
  void writeResourceData(ByteSink &file, dosk::raw_ostream &stream) {
    file.writeByte(static_cast<uint8_t>(BytecodeSection::ResourceData));
    file.writeUnsigned(resourceDataSize + resourceDataAlignment);
    size_t padding = resourceDataAlignment - file.size() % resourceDataAlignment;
    file.writeZeros(padding);
    stream << file.getBytes();
    for (const ResourceData &resource : resourceData)
      stream << resource.head.getBytes() << resource.bytes;
    stream << std::string(resourceDataAlignment - padding, '\0');
  }

  Operation *top;
  PYXOContext *context;
  const BytecodeWriterOptions &options;
  bool hasFailed = false;

  std::vector<Dialect *> dialects;
  PointerMap<uint64_t> dialectNumbers;
  PointerMap<uint64_t> valueNumbers;
  uint64_t attributeCount = 0;
  uint64_t typeCount = 0;
  ByteSink valueRecords;
  dosk::SetVector<AsmDialectResourceHandle> resources;
  ResourceKeys resourceKeys;
  std::vector<ResourceData> resourceData;
  size_t resourceDataSize = 0;

  std::unordered_map<std::string_view, uint64_t> shapes;
  std::vector<std::unique_ptr<std::string>> shapeKeys;
  ByteSink shapeRecords;
  ByteSink shapeRecord;
  ByteSink propertyRecord;

  PointerMap<uint64_t> values;
  PointerMap<uint64_t> blocks;
  uint64_t nextValue = 0;

  ByteSink locations;
  std::optional<Location> lastLocation;
  const SourceBuffer *lastBuffer = nullptr;
  StringAttr lastBufferName;
  StringAttr currentFile;
  int64_t currentLine = 0;
};

}  // namespace detail

// What dialects and operations write through.

void DialectBytecodeWriter::writeAttribute(Attribute value) { sink.writeUnsigned(file.getNumber(value)); }
void DialectBytecodeWriter::writeType(Type value) { sink.writeUnsigned(file.getNumber(value)); }
void DialectBytecodeWriter::writeUnsigned(uint64_t value) { sink.writeUnsigned(value); }
void DialectBytecodeWriter::writeString(StringRef value) { sink.writeString(value); }
void DialectBytecodeWriter::writeBoolean(bool value) { sink.writeByte(value); }

void DialectBytecodeWriter::writeSparseArray(dosk::ArrayRef<int32_t> values) {
  sink.writeUnsigned(values.size() - static_cast<size_t>(std::count(values.begin(), values.end(), 0)));
  for (size_t i = 0; i < values.size(); ++i) {
    if (!values[i])
      continue;
    sink.writeUnsigned(i);
    sink.writeUnsigned(detail::encodeSigned(values[i]));
  }
}

uint64_t DialectBytecodeWriter::formatVersion() const { return file.getFormatVersion(); }
const DialectVersion *DialectBytecodeWriter::dialectVersion(StringRef dialect) const {
  return file.getDialectVersion(dialect);
}

LogicalResult writeBytecode(Operation *op, dosk::raw_ostream &stream, const BytecodeWriterOptions &options) {
  if (options.formatVersion < BytecodeWriterOptions::oldestVersion ||
      options.formatVersion > BytecodeWriterOptions::currentVersion)
    return op->emitError() << "can't write bytecode version " << options.formatVersion;
  return detail::BytecodeFileWriter(op, options).write(stream);
}

}  // namespace pyxo
