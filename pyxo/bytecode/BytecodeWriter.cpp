#include <algorithm>
#include <array>
#include <map>
#include <unordered_map>

#include "dosk/DisplayWidth.h"
#include "dosk/Stream.h"
#include "pyxo/bytecode/AttrOrTypeText.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"
#include "pyxo/bytecode/Encoding.h"
#include "pyxo/bytecode/LocationTable.h"
#include "pyxo/interfaces/BytecodeDialectInterface.h"
#include "pyxo/interfaces/BytecodeOpInterface.h"
#include "pyxo/ir/Nesting.h"
#include "pyxo/ir/OperationNumbers.h"
#include "pyxo/text/AliasesAndResources.h"
#include "pyxo/text/AsmPrinter.h"
#include "pyxo/text/OpAsmDialectInterface.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/TextWriter.h"

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::StringRef;
using dosk::success;

namespace detail {

namespace {

/// Numbers values in the order in which a reader creates them.
class ValueNumbers {
public:
  void define(Operation *op) {
    if (op->getNumResults() == 0)
      return;
    operations[op] = static_cast<uint32_t>(count + 1);
    count += op->getNumResults();
  }
  void define(Block &block) {
    if (block.args_empty())
      return;
    blocks.insert(&block, count + 1);
    count += block.getNumArguments();
  }
  /// Numbers all values inside an operation, except those that are nested too deeply to be written.
  void defineAll(Operation *op, unsigned depth = 0) {
    define(op);
    if (depth == mostLevels)
      return;
    for (Region &region : op->getRegions())
      for (Block &block : region) {
        define(block);
        for (Operation &nested : block)
          defineAll(&nested, depth + 1);
      }
  }
  uint64_t getCount() const { return count; }

  /// The number of a value plus one; 0 if it has none yet.
  uint64_t get(Value value) {
    if (OpResult::classof(value)) {
      OpResult result = OpResult::castFrom(value);
      uint64_t first = operations[result.getOwner()];
      return first ? first + result.getResultNumber() : 0;
    }
    BlockArgument argument = BlockArgument::castFrom(value);
    const uint64_t *first = blocks.find(argument.getOwner());
    return first ? *first + argument.getArgNumber() : 0;
  }

private:
  /// Maps each operation to the number of its first result plus one.
  OperationNumbers operations;
  /// Maps each block to the number of its first argument plus one.
  PointerMap<uint64_t> blocks;
  uint64_t count = 0;
};

/// Finds the file, line and column of locations. Most locations are close behind the previous one, so the
/// search begins at the previous one. `bench/yardstick` shows the effect.
class PositionFinder {
public:
  LocationRecords::Position find(Location location) {
    if (!location.isSourcePosition()) {
      if (auto source = dyn_cast<FileLineColLoc>(location.getAttribute()))
        return {source.getFilename(), source.getLine(), source.getColumn()};
      return {location.getAttribute()};
    }
    if (!buffer || !buffer->contains(location))
      open(SourceBuffer::get(location));
    uint64_t offset = buffer->getOffset(location);
    if (table)
      return table->getPosition(offset, tableSearch);
    LineAndColumn position = findLine(offset);
    return {bufferName, position.line, position.column};
  }

private:
  void open(const SourceBuffer &opened) {
    buffer = &opened;
    table = dynamic_cast<const LocationTable *>(buffer);
    tableSearch = {};
    bufferName = StringAttr::get(buffer->getContext(), buffer->getName());
    isAscii = buffer->isAscii();
    lineStart = UINT64_MAX;
  }

  LineAndColumn findLine(uint64_t offset) {
    constexpr uint64_t near = 1000;
    if (offset < lineStart || offset - lineStart > near) {
      LineAndColumn position = buffer->getLineAndColumn(offset);
      line = position.line;
      lineStart = static_cast<uint64_t>(buffer->getLine(line).data() - buffer->getText().data());
      return position;
    }
    const char *text = buffer->getText().data();
    while (const void *end = std::memchr(text + lineStart, '\n', offset - lineStart)) {
      lineStart = static_cast<uint64_t>(static_cast<const char *>(end) - text) + 1;
      ++line;
    }
    uint64_t column =
        isAscii ? offset - lineStart : dosk::countCharacters(buffer->getText().slice(lineStart, offset));
    return {line, static_cast<uint32_t>(column + 1)};
  }

  /// The source buffer of the previous location. The other members belong to this buffer.
  const SourceBuffer *buffer = nullptr;
  /// The same object as `buffer` if the location was read from bytecode, otherwise null.
  const LocationTable *table = nullptr;
  LocationTable::Search tableSearch;
  StringAttr bufferName;
  bool isAscii = true;
  /// The line that was found last, and the offset at which it starts.
  uint32_t line = 0;
  uint64_t lineStart = 0;
};

}  // namespace

/// Writes one file. Writes the operations first, into memory, because they determine which attributes, types
/// and resources the file must contain.
class BytecodeFileWriter {
public:
  BytecodeFileWriter(Operation *top, const BytecodeWriterOptions &options)
      : top(top),
        current(top),
        context(top->getContext()),
        options(options),
        document(context, PrintOptions(), options.formatVersion > lastVersionWithoutAliases) {}

  LogicalResult write(dosk::raw_ostream &stream) {
    ByteSink operations;
    writeOperation(top, operations, 0);
    current = top;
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
    file.writeSection(BytecodeSection::AttributesAndTypes, attributesAndTypes);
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

  /// The reference to an attribute or type: its number plus one, or 0 for null. The first call writes its
  /// record.
  uint64_t getReference(Attribute attribute) {
    return getReference(attribute, AttrOrTypeKind::Attribute, attributeCount);
  }
  uint64_t getReference(Type type) { return getReference(type, AttrOrTypeKind::Type, typeCount); }

private:
  template <class... Pieces>
  void fail(const Pieces &...pieces) {
    if (!hasFailed)
      (current->emitError() << "can't be written as bytecode: " << ... << pieces);
    hasFailed = true;
  }

  // Attributes and types. The record of each is added when it is complete, so it comes after the records that
  // it refers to.

  template <class Handle>
  uint64_t getReference(Handle entry, AttrOrTypeKind kind, uint64_t &count) {
    if (!entry)
      return 0;
    auto [known, isNew] = references.insert(entry.getAsOpaquePointer(), 0);
    if (!isNew) {
      if (*known == 0)
        fail("a record that a dialect writes itself can't refer to itself");
      return *known;
    }

    ByteSink record;
    DialectBytecodeWriter writer(*this, record);
    if (succeeded(writeOwnRecord(entry, writer))) {
      attributesAndTypes.writeByte(encodeAttrOrTypeHeader(kind, /*hasOwnRecord=*/true));
      attributesAndTypes.writeUnsigned(getDialectNumber(&entry.getDialect()));
      attributesAndTypes.writeString(record.getBytes());
    } else {
      writeText(entry, kind);
    }
    // `known` may be invalid now, because the record may have added references.
    return *references.find(entry.getAsOpaquePointer()) = ++count;
  }

  /// Fails if the dialect has no encoding of its own for the attribute or type.
  template <class Handle>
  static LogicalResult writeOwnRecord(Handle entry, DialectBytecodeWriter &writer) {
    auto *dialect = entry.getDialect().template getInterface<BytecodeDialectInterface>();
    if (!dialect)
      return failure();
    if constexpr (std::is_same_v<Handle, Attribute>)
      return dialect->writeAttribute(entry, writer);
    else
      return dialect->writeType(entry, writer);
  }

  /// Writes an attribute or type as text. Also reads the text back, so that no file contains a text with
  /// another meaning.
  template <class Handle>
  void writeText(Handle entry, AttrOrTypeKind kind) {
    const dosk::SetVector<AsmDialectResourceHandle> &resources = document.resources;
    size_t known = resources.size();
    dosk::raw_buffer_ostream text;
    TextWriter writer(text, &document);
    writer.printLimit.mostText = remainingText;
    AsmPrinter printer(writer);
    printer << entry;
    if (!writer.printLimit.getFailure().empty() || text.tell() > remainingText)
      return fail("it has an attribute or type that is too large");
    remainingText -= text.tell();
    for (; known < resources.size(); ++known)
      aliasesAndResources.addResource(resources[known].getDialect(), getResourceKey(resources[known]),
                                      resources[known]);
    writeNewAliases();
    attributesAndTypes.writeByte(encodeAttrOrTypeHeader(kind, /*hasOwnRecord=*/false));
    attributesAndTypes.writeString(text.str());
    aliasesAndResources.size.fileSize += text.tell();
    if (readBack<Handle>(text.str()) != entry)
      fail("the text of ", entry, " doesn't read back unchanged");
  }
  /// Reads an attribute or type from its text. Returns null for an invalid text, but reports no error.
  template <class Handle>
  Handle readBack(StringRef text) {
    DiagnosticSilence silence;
    return readAttrOrTypeText(context, text, aliasesAndResources, std::type_identity<Handle>());
  }

  /// Writes the definitions of the aliases that the last text uses and no earlier text used.
  void writeNewAliases() {
    StringRef definitions = document.aliases ? document.aliases->getDefinitions() : StringRef();
    StringRef added = definitions.drop_front(writtenDefinitions);
    writtenDefinitions = definitions.size();
    if (added.empty())
      return;
    attributesAndTypes.writeByte(aliasHeader);
    attributesAndTypes.writeString(added);
    DiagnosticSilence silence;
    parseAliases(context, added, aliasesAndResources);
  }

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
        // The version precedes the attributes and types in the file, so it can't refer to any. A new writer
        // has no references, so it shows whether the version adds one.
        BytecodeFileWriter versionWriter(top, options);
        DialectBytecodeWriter writer(versionWriter, record);
        interface->writeVersion(writer);
        if (!versionWriter.references.empty())
          fail("the version of dialect '", dialect->getNamespace(), "' refers to attributes or types");
      }
      section.writeString(record.getBytes());
    }
  }

  // Operations.

  /// The parts that many operations have in common, such as the name. The file contains them once, and the
  /// operations refer to them by number.
  struct Shape {
    OperationName name;
    DictionaryAttr discardable;
    uint32_t operands;
    uint32_t successors;
    uint32_t regions;
    uint32_t results;
    bool hasProperties;
    std::array<Type, mostSharedResults> types;

    friend bool operator==(const Shape &, const Shape &) = default;
    struct Hash {
      size_t operator()(const Shape &shape) const {
        uint64_t counts = shape.operands ^ uint64_t(shape.results) << 32;
        dosk::hash_code hash = dosk::hash_combine(shape.name.getIdentifier().getAsOpaquePointer(),
                                                  shape.discardable.getAsOpaquePointer(),
                                                  shape.types[0].getAsOpaquePointer(), counts);
        for (size_t i = 1; i < std::min<size_t>(shape.results, mostSharedResults); ++i)
          hash = dosk::hash_combine(hash, shape.types[i].getAsOpaquePointer());
        return static_cast<size_t>(hash);
      }
    };
  };

  uint64_t getShapeNumber(Operation *op, bool hasProperties) {
    Shape shape{op->getName(),        op->getDiscardableAttrDictionary(),
                op->getNumOperands(), op->getNumSuccessors(),
                op->getNumRegions(),  op->getNumResults(),
                hasProperties,        {}};
    if (shape.results <= mostSharedResults)
      for (uint32_t i = 0; i < shape.results; ++i)
        shape.types[i] = op->getResult(i).getType();
    auto [found, isNew] = shapes.try_emplace(shape, shapes.size());
    if (isNew)
      writeShape(op, shape);
    return found->second;
  }

  void writeShape(Operation *op, const Shape &shape) {
    // Adds the dialect to the file, because reading the properties may depend on its version.
    if (op->isRegistered())
      getDialectNumber(op->getDialect());
    if (shape.name.getStringRef().empty())
      fail("it has no name");
    shapeRecords.writeUnsigned(getReference(Attribute(shape.name.getIdentifier())));
    shapeRecords.writeUnsigned(shape.discardable.empty() ? 0 : getReference(Attribute(shape.discardable)));
    shapeRecords.writeByte(shape.hasProperties);
    shapeRecords.writeUnsigned(shape.operands);
    shapeRecords.writeUnsigned(shape.successors);
    shapeRecords.writeUnsigned(shape.regions);
    shapeRecords.writeUnsigned(shape.results);
    if (shape.results <= mostSharedResults)
      for (uint32_t i = 0; i < shape.results; ++i)
        writeValueType(shape.types[i], shapeRecords);
  }

  void writeValueType(Type type, ByteSink &sink) {
    if (!type)
      fail("a value has no type");
    sink.writeUnsigned(getReference(type));
  }

  void writeOperation(Operation *op, ByteSink &sink, unsigned depth) {
    if (hasFailed)
      return;
    current = op;
    propertyRecord.clear();
    bool hasProperties = writeProperties(op);
    sink.writeUnsigned(getShapeNumber(op, hasProperties));
    if (hasProperties)
      sink.writeString(propertyRecord.getBytes());
    writeLocation(op->getLoc());

    for (const OpOperand &operand : op->getOpOperands())
      writeOperand(operand.get(), sink);
    for (Block *successor : op->getSuccessors())
      writeSuccessor(op, successor, sink);
    if (op->getNumResults() > mostSharedResults)
      for (Type type : op->getResultTypes())
        writeValueType(type, sink);
    values.define(op);
    for (Region &region : op->getRegions())
      writeRegion(region, sink, depth + 1);
  }

  /// Writes the properties into `propertyRecord`. Returns whether the operation has any. Must be called only
  /// once for each operation, because `BytecodeOpInterface::writeProperties` must run exactly once.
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

  void writeRegion(Region &region, ByteSink &sink, unsigned depth) {
    if (depth > mostLevels)
      return fail("its regions are nested too deeply");
    numberBlocks(region);
    sink.writeUnsigned(region.size());
    for (Block &block : region) {
      current = region.getParentOp();
      sink.writeUnsigned(block.getNumArguments());
      for (BlockArgument argument : block.getArguments()) {
        writeValueType(argument.getType(), sink);
        writeLocation(argument.getLoc());
      }
      values.define(block);
      sink.writeUnsigned(block.size());
      for (Operation &op : block)
        writeOperation(&op, sink, depth);
    }
  }

  /// Numbers the blocks of a region, because successors are written as numbers. A region with a single block
  /// is skipped: the number of this block is always 0.
  void numberBlocks(Region &region) {
    if (region.empty() || region.hasOneBlock())
      return;
    uint64_t number = 0;
    for (Block &block : region)
      blocks.insert(&block, number++);
  }

  /// Writes 0 for a null operand. Other operands are written as the distance from the number of the next new
  /// value, which is small for most of them.
  void writeOperand(Value operand, ByteSink &sink) {
    if (!operand)
      return sink.writeUnsigned(0);
    uint64_t number = values.get(operand);
    if (number == 0)
      number = getLaterNumber(operand);
    if (number == 0)
      fail("it uses a value from outside");
    sink.writeUnsigned(encodeSigned(static_cast<int64_t>(values.getCount() + 1 - number)) + 1);
  }

  /// Returns the number of a value that is defined after its use. The first call numbers all values of the
  /// program, which programs without such uses don't need.
  uint64_t getLaterNumber(Value operand) {
    if (!allValues) {
      allValues = std::make_unique<ValueNumbers>();
      allValues->defineAll(top);
    }
    return allValues->get(operand);
  }

  void writeSuccessor(Operation *op, Block *successor, ByteSink &sink) {
    if (!successor || op == top || successor->getParent() != op->getParentRegion()) {
      fail("its successor lies in another region");
      return;
    }
    const uint64_t *number = blocks.find(successor);
    sink.writeUnsigned(number ? *number : 0);
  }

  // Locations. They are written in the order in which a reader creates operations and block arguments.

  void writeLocation(Location location) {
    LocationRecords::Position position = positions.find(location);
    if (position == lastPosition) {
      locations.writeUnsigned(encodeLocation(LocationKind::Same, 0));
      return;
    }
    lastPosition = position;
    auto file = dyn_cast<StringAttr>(position.attribute);
    if (!file) {
      locations.writeUnsigned(encodeLocation(LocationKind::Attribute, getReference(position.attribute)));
      return;
    }
    if (file != currentFile) {
      currentFile = file;
      currentLine = 0;
      locations.writeUnsigned(encodeLocation(LocationKind::File, getReference(Attribute(file))));
    }
    int64_t step = static_cast<int64_t>(position.line) - currentLine;
    locations.writeUnsigned(encodeLocation(LocationKind::Position, encodeSigned(step)));
    locations.writeUnsigned(position.column);
    currentLine = position.line;
  }

  // Resources.

  static std::string getResourceKey(const AsmDialectResourceHandle &handle) {
    return handle.getDialect()->getInterface<OpAsmDialectInterface>()->getResourceKey(handle);
  }

  /// A resource: the bytes in front of its data, and a reference to the data, which isn't copied.
  struct ResourceData {
    ByteSink head;
    StringRef bytes;
  };

  /// Receives the data of a dialect's resources from the dialect.
  struct ResourceReceiver final : AsmResourceBuilder {
    explicit ResourceReceiver(BytecodeFileWriter &file) : file(file) {}
    void buildBlob(StringRef key, dosk::ArrayRef<char> bytes, uint32_t alignment) override {
      if (auto found = numbers.find(key); found != numbers.end())
        file.addResourceData(key, found->second, bytes, alignment);
    }

    BytecodeFileWriter &file;
    /// Maps the key of each resource to its number in the file.
    std::map<std::string, uint64_t, std::less<>> numbers;
  };

  void writeResources(ByteSink &keys) {
    keys.writeUnsigned(document.resources.size());
    // Maps the number of each dialect to its receiver.
    std::map<uint64_t, ResourceReceiver> receivers;
    uint64_t number = 0;
    for (const AsmDialectResourceHandle &handle : document.resources) {
      uint64_t dialect = getDialectNumber(handle.getDialect());
      std::string key = getResourceKey(handle);
      keys.writeUnsigned(dialect);
      keys.writeString(key);
      receivers.try_emplace(dialect, *this).first->second.numbers.emplace(key, number++);
    }
    for (auto &[dialect, receiver] : receivers)
      document.buildResources(dialects[dialect], top, receiver);
  }

  void addResourceData(StringRef key, uint64_t number, dosk::ArrayRef<char> bytes, uint32_t alignment) {
    if (!AsmResourceBlob::isAlignment(alignment))
      return fail("resource '", key, "' is aligned to ", alignment);
    ByteSink head;
    head.writeUnsigned(number);
    head.writeUnsigned(alignment);
    head.writeUnsigned(bytes.size());
    // Aligns the data, so that a reader can use it in place.
    head.writeZeros(ByteSink::getPadding(resourceDataSize + head.size(), alignment));
    resourceDataSize += head.size() + bytes.size();
    resourceData.push_back({std::move(head), StringRef(bytes.data(), bytes.size())});
  }

  /// Aligns the content of the section in the file. So if the file is at an aligned address in memory, the
  /// data in the section is also aligned.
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
  /// The operation that is being written. Errors are reported at its location.
  Operation *current;
  PYXOContext *context;
  const BytecodeWriterOptions &options;
  bool hasFailed = false;

  std::vector<Dialect *> dialects;
  PointerMap<uint64_t> dialectNumbers;
  /// The references to all attributes and types in the file. 0 while the record is being written.
  PointerMap<uint64_t> references;
  uint64_t attributeCount = 0;
  uint64_t typeCount = 0;
  ByteSink attributesAndTypes;
  /// The aliases and resources that were printed so far.
  PrintedDocument document;
  size_t writtenDefinitions = 0;
  /// How long the texts of further attributes and types may be. Format versions without aliases repeat the
  /// full text for each use, which could need more than the memory.
  uint64_t remainingText = document.aliases ? UINT64_MAX : 1 << 28;
  /// The aliases and resources that were printed so far, as a reader of the file knows them; for `readBack`.
  AliasesAndResources aliasesAndResources;
  std::vector<ResourceData> resourceData;
  size_t resourceDataSize = 0;

  std::unordered_map<Shape, uint64_t, Shape::Hash> shapes;
  ByteSink shapeRecords;
  ByteSink propertyRecord;

  ValueNumbers values;
  /// The numbers of all values. Only created if an operation uses a value that is defined later.
  std::unique_ptr<ValueNumbers> allValues;
  PointerMap<uint64_t> blocks;

  ByteSink locations;
  LocationRecords::Position lastPosition;
  StringAttr currentFile;
  int64_t currentLine = 0;
  PositionFinder positions;
};

}  // namespace detail

// The functions that dialects and operations call to write their records.

void DialectBytecodeWriter::writeAttribute(Attribute value) { sink.writeUnsigned(file.getReference(value)); }
void DialectBytecodeWriter::writeType(Type value) { sink.writeUnsigned(file.getReference(value)); }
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
  if (!op)
    return failure();
  if (options.formatVersion < BytecodeWriterOptions::oldestVersion ||
      options.formatVersion > BytecodeWriterOptions::currentVersion)
    return op->emitError() << "can't write bytecode version " << options.formatVersion;
  return detail::BytecodeFileWriter(op, options).write(stream);
}

}  // namespace pyxo
