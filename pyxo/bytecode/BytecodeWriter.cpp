#include <algorithm>
#include <array>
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
  uint64_t getNumber(Attribute value) {
    return getValueNumber(value, AttrOrTypeKind::Attribute, attributeCount);
  }
  uint64_t getNumber(Type value) { return getValueNumber(value, AttrOrTypeKind::Type, typeCount); }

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
  uint64_t getValueNumber(Handle value, AttrOrTypeKind kind, uint64_t &count) {
    if (!value)
      return 0;
    auto [known, isNew] = valueNumbers.insert(value.getAsOpaquePointer(), 0);
    if (!isNew) {
      if (*known == 0)
        fail("a record that a dialect writes itself can't refer to itself");
      return *known;
    }

    ByteSink record;
    DialectBytecodeWriter writer(*this, record);
    auto *dialect = value.getDialect().template getInterface<BytecodeDialectInterface>();
    if (dialect && succeeded(writeOwnRecord(*dialect, value, writer))) {
      valueRecords.writeByte(encodeAttrOrTypeHeader(kind, /*hasOwnRecord=*/true));
      valueRecords.writeUnsigned(getDialectNumber(&value.getDialect()));
      valueRecords.writeString(record.getBytes());
    } else {
      writeText(value, kind);
    }
    return *valueNumbers.find(value.getAsOpaquePointer()) = ++count;
  }

  static LogicalResult writeOwnRecord(BytecodeDialectInterface &dialect, Attribute value,
                                      DialectBytecodeWriter &writer) {
    return dialect.writeAttribute(value, writer);
  }
  static LogicalResult writeOwnRecord(BytecodeDialectInterface &dialect, Type value,
                                      DialectBytecodeWriter &writer) {
    return dialect.writeType(value, writer);
  }

  /// Writes an attribute or type as text. Also reads the text back, so that no file contains a text with
  /// another meaning.
  template <class Handle>
  void writeText(Handle value, AttrOrTypeKind kind) {
    const dosk::SetVector<AsmDialectResourceHandle> &resources = document.resources;
    size_t known = resources.size();
    dosk::raw_buffer_ostream text;
    if (!printText(value, text))
      return fail("it has an attribute or type that is too large");
    for (; known < resources.size(); ++known)
      names.addResource(resources[known].getDialect(), getResourceKey(resources[known]), resources[known]);
    writeNewAliases();
    valueRecords.writeByte(encodeAttrOrTypeHeader(kind, /*hasOwnRecord=*/false));
    valueRecords.writeString(text.str());
    names.size.fileSize += text.tell();
    if (readBack<Handle>(text.str()) != value)
      fail("the text of ", value, " doesn't read back as the same value");
  }
  /// Prints an attribute or type. Returns false if its text is too large. Format versions without aliases
  /// repeat the full text for each use, so a small program could need a huge file. Therefore, the limit of
  /// ProgramSize applies to these versions.
  template <class Handle>
  bool printText(Handle value, dosk::raw_buffer_ostream &text) {
    if (document.aliases)
      return print(value, document, UINT64_MAX, text);
    if (!print(value, document, textSize.getRemaining(), text)) {
      textSize.fileSize += measureWithAliases(value);
      text.clear();
      if (!print(value, document, textSize.getRemaining(), text))
        return false;
    }
    textSize.impliedSize += text.tell();
    return true;
  }
  template <class Handle>
  static bool print(Handle value, PrintedDocument &target, uint64_t mostText,
                    dosk::raw_buffer_ostream &text) {
    TextWriter writer(text, &target);
    writer.printLimit.mostText = mostText;
    AsmPrinter printer(writer);
    printer << value;
    return writer.printLimit.getFailure().empty() && text.tell() <= mostText;
  }
  template <class Handle>
  uint64_t measureWithAliases(Handle value) {
    if (!aliasedDocument)
      aliasedDocument.emplace(context, PrintOptions(), /*usesAliases=*/true);
    size_t defined = aliasedDocument->aliases->getDefinitions().size();
    dosk::raw_buffer_ostream text;
    print(value, *aliasedDocument, UINT64_MAX, text);
    return text.tell() + aliasedDocument->aliases->getDefinitions().size() - defined;
  }
  /// Reads an attribute or type from its text. Returns null for an invalid text, but reports no error.
  template <class Handle>
  Handle readBack(StringRef text) {
    DiagnosticSilence silence;
    return readAttrOrTypeText(context, text, names, std::type_identity<Handle>());
  }

  /// Writes the definitions of the aliases that the last text uses and no earlier text used.
  void writeNewAliases() {
    StringRef definitions = document.aliases ? document.aliases->getDefinitions() : StringRef();
    StringRef added = definitions.drop_front(writtenDefinitions);
    writtenDefinitions = definitions.size();
    if (added.empty())
      return;
    valueRecords.writeByte(aliasHeader);
    valueRecords.writeString(added);
    DiagnosticSilence silence;
    parseAliases(context, added, names);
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
        // The version can't refer to attributes or types, because it precedes them in the file. A writer
        // numbers each attribute and type that it refers to. So this uses a new writer, and checks that it
        // has numbered none.
        BytecodeFileWriter nothingKnown(top, options);
        DialectBytecodeWriter writer(nothingKnown, record);
        interface->writeVersion(writer);
        if (!nothingKnown.valueNumbers.empty())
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
    shapeRecords.writeUnsigned(getNumber(Attribute(shape.name.getIdentifier())));
    shapeRecords.writeUnsigned(shape.discardable.empty() ? 0 : getNumber(Attribute(shape.discardable)));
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
    sink.writeUnsigned(getNumber(type));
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
    LocationRecords::Place place = getPlace(location);
    if (place == lastPlace) {
      locations.writeUnsigned(encodeLocation(LocationKind::Same, 0));
      return;
    }
    lastPlace = place;
    auto file = dyn_cast<StringAttr>(place.attribute);
    if (!file) {
      locations.writeUnsigned(encodeLocation(LocationKind::Attribute, getNumber(place.attribute)));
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

  LocationRecords::Place getPlace(Location location) {
    if (!location.isSourcePlace()) {
      if (auto source = dyn_cast<FileLineColLoc>(location.getAttribute()))
        return {source.getFilename(), source.getLine(), source.getColumn()};
      return {location.getAttribute()};
    }
    if (!buffer || !buffer->contains(location)) {
      buffer = &SourceBuffer::get(location);
      table = dynamic_cast<const LocationTable *>(buffer);
      tableSearch = {};
      bufferName = StringAttr::get(context, buffer->getName());
      isAscii = buffer->isAscii();
      lineStart = UINT64_MAX;
    }
    uint64_t offset = buffer->getOffset(location);
    if (table)
      return table->getPlace(offset, tableSearch);
    LineAndColumn place = findLine(offset);
    return {bufferName, place.line, place.column};
  }

  /// Returns the line and column of an offset. Most offsets are close behind the previous one, so the search
  /// begins at the previous one. `bench/yardstick` shows the effect.
  LineAndColumn findLine(uint64_t offset) {
    constexpr uint64_t near = 1000;
    if (offset < lineStart || offset - lineStart > near) {
      LineAndColumn place = buffer->getLineAndColumn(offset);
      line = place.line;
      lineStart = static_cast<uint64_t>(buffer->getLine(line).data() - buffer->getText().data());
      return place;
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

  // Resources.

  static std::string getResourceKey(const AsmDialectResourceHandle &handle) {
    auto *interface = handle.getDialect()->getInterface<OpAsmDialectInterface>();
    return interface ? interface->getResourceKey(handle) : std::string();
  }

  /// A resource: the bytes in front of its data, and a reference to the data, which isn't copied.
  struct ResourceData {
    ByteSink head;
    StringRef bytes;
  };

  void writeResources(ByteSink &keys) {
    /// Receives the data of resources from a dialect. `numbers` maps the key of each resource to its number.
    class Builder final : public AsmResourceBuilder {
    public:
      explicit Builder(BytecodeFileWriter &writer) : writer(writer) {}
      void buildBlob(StringRef key, dosk::ArrayRef<char> bytes, uint32_t alignment) override {
        auto found = numbers.find(key.str());
        if (found == numbers.end())
          return;
        if (!AsmResourceBlob::isAlignment(alignment))
          return writer.fail("resource '", key, "' is aligned to ", alignment);
        ByteSink head;
        head.writeUnsigned(found->second);
        head.writeUnsigned(alignment);
        head.writeUnsigned(bytes.size());
        // Aligns the data, so that a reader can use it in place.
        head.writeZeros(ByteSink::getPadding(writer.resourceDataSize + head.size(), alignment));
        writer.resourceDataSize += head.size() + bytes.size();
        writer.resourceData.push_back({std::move(head), StringRef(bytes.data(), bytes.size())});
      }
      std::unordered_map<std::string, uint64_t, std::hash<StringRef>> numbers;

    private:
      BytecodeFileWriter &writer;
    };

    keys.writeUnsigned(document.resources.size());
    std::vector<std::pair<Dialect *, dosk::SetVector<AsmDialectResourceHandle>>> byDialect;
    uint64_t number = 0;
    std::unordered_map<Dialect *, Builder> builders;
    for (const AsmDialectResourceHandle &handle : document.resources) {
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

  /// Aligns the content of the section to a memory page. So data that is aligned in the section is also
  /// aligned when the file is mapped into memory.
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
  PointerMap<uint64_t> valueNumbers;
  uint64_t attributeCount = 0;
  uint64_t typeCount = 0;
  ByteSink valueRecords;
  /// The aliases and resources of all attributes and types that are written as text.
  PrintedDocument document;
  size_t writtenDefinitions = 0;
  /// For format versions without aliases: limits how many times longer the texts may be than with aliases.
  ProgramSize textSize;
  /// Measures the length with aliases. Empty as long as no text could be too long.
  std::optional<PrintedDocument> aliasedDocument;
  /// The aliases and resources that a reader knows after reading all records that are written so far.
  AliasesAndResources names;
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
  LocationRecords::Place lastPlace;
  StringAttr currentFile;
  int64_t currentLine = 0;
  /// The source buffer of the last location. If it is a `LocationTable`, `table` points to it, too. The
  /// members below belong to this buffer; `line` is the last line that was found.
  const SourceBuffer *buffer = nullptr;
  const LocationTable *table = nullptr;
  LocationTable::Search tableSearch;
  StringAttr bufferName;
  uint64_t lineStart = 0;
  bool isAscii = true;
  uint32_t line = 0;
};

}  // namespace detail

// The functions that dialects and operations call to write their records.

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
  if (!op)
    return failure();
  if (options.formatVersion < BytecodeWriterOptions::oldestVersion ||
      options.formatVersion > BytecodeWriterOptions::currentVersion)
    return op->emitError() << "can't write bytecode version " << options.formatVersion;
  return detail::BytecodeFileWriter(op, options).write(stream);
}

}  // namespace pyxo
