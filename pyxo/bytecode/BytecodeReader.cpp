#include <map>
#include <unordered_map>

#include "pyxo/bytecode/AttrOrTypeText.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/bytecode/DialectBytecodeReader.h"
#include "pyxo/bytecode/Encoding.h"
#include "pyxo/bytecode/LocationTable.h"
#include "pyxo/interfaces/BytecodeDialectInterface.h"
#include "pyxo/interfaces/BytecodeOpInterface.h"
#include "pyxo/ir/Nesting.h"
#include "pyxo/ir/OperationArena.h"
#include "pyxo/text/AliasesAndResources.h"
#include "pyxo/text/OpAsmDialectInterface.h"

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::StringRef;
using dosk::success;

namespace detail {

/// Reads one file. The file may be damaged, so each number is checked before it is used.
class BytecodeFileReader {
public:
  BytecodeFileReader(std::string bytes, StringRef fileName, PYXOContext *context)
      : buffer(std::make_shared<std::string>(std::move(bytes))), fileName(fileName), context(context) {
    aliasesAndResources.size.fileSize = buffer->size();
  }

  OwnedOperation read() {
    OwnedOperation top;
    ByteCursor file(*buffer);
    if (failed(readHeader(file)))
      return nullptr;
    for (uint8_t section, last = 0; !file.atEnd(); last = section) {
      // The sections must be in ascending order, so no section can appear twice.
      ByteCursor start = file;
      StringRef content;
      if (!file.readByte(section) || section <= last || !file.readString(content)) {
        (void)fail("a section", start);
        return nullptr;
      }
      ByteCursor cursor(content);
      if (failed(readSection(static_cast<BytecodeSection>(section), cursor, top)))
        return nullptr;
    }
    if (!top) {
      emitError() << "the file holds no operation";
      return nullptr;
    }
    if (failed(checkSize(top.get())) || failed(upgradeDialects(top.get())))
      return nullptr;
    if (locations)
      SourceBuffer::add(std::move(locations));
    return top;
  }

  PYXOContext *getContext() const { return context; }
  uint64_t getFormatVersion() const { return formatVersion; }
  const DialectVersion *getDialectVersion(StringRef dialect) const {
    auto found = dialectNumbers.find(dialect);
    return found == dialectNumbers.end() ? nullptr : dialects[found->second].version.get();
  }
  InFlightDiagnostic emitError() const { return emit(DiagnosticSeverity::Error); }

  /// Reads a reference to an attribute or type: its number plus one, or 0 for null.
  bool readReference(ByteCursor &cursor, Attribute &attribute) const {
    return readReference(cursor, attributes, attribute);
  }
  bool readReference(ByteCursor &cursor, Type &type) const { return readReference(cursor, types, type); }

private:
  struct DialectEntry {
    StringRef name;
    /// Null if the context doesn't know the dialect.
    Dialect *dialect;
    std::unique_ptr<DialectVersion> version;
  };
  /// The parts that many operations have in common, such as the name. The file contains them once, and the
  /// operations refer to them by number.
  struct Shape {
    OperationName name;
    DictionaryAttr discardable;
    bool hasProperties;
    /// The properties of all operations of this shape. Only set if the file contains them as attributes,
    /// because the writer didn't know the class of the operations.
    PropertyRef properties;
    uint32_t operands;
    uint32_t successors;
    uint32_t regions;
    uint32_t results;
    dosk::SmallVector<Type, 1> types;

    /// Whether `readPlainOperations` can read operations of this shape.
    bool isPlain = false;
  };
  /// The largest number of operands that `readPlainOperations` accepts: it keeps them in an array on the
  /// stack.
  static constexpr uint32_t mostPlainOperands = 8;

  InFlightDiagnostic emit(DiagnosticSeverity severity) const {
    return emitDiagnostic(FileLineColLoc::get(context, fileName, 1, 1), severity);
  }

  /// Reports an error with its position. If an error was already reported, only adds the position as a note.
  LogicalResult fail(StringRef record, const ByteCursor &cursor,
                     StringRef cause = "the file is incomplete, damaged or too new") const {
    bool isReported = errors.getCount() != 0;
    size_t offset = static_cast<size_t>(cursor.getPosition() - buffer->data());
    return emit(isReported ? DiagnosticSeverity::Note : DiagnosticSeverity::Error)
           << "can't read " << record << " at byte " << offset << (isReported ? "" : ": " + cause.str());
  }
  /// The cause to report if a dialect can't read a record in its own encoding.
  static constexpr StringRef causeInDialectRecord =
      "the file is damaged or too new, or the dialect doesn't read what it writes";

  LogicalResult readHeader(ByteCursor &file) {
    if (!file.skip(bytecodeMark.size()) || !isBytecode(*buffer) || !file.readUnsigned(formatVersion))
      return fail("the head of the file", file);
    if (formatVersion < BytecodeWriterOptions::oldestVersion ||
        formatVersion > BytecodeWriterOptions::currentVersion)
      return emitError() << "bytecode version " << formatVersion << " is not supported";
    return success();
  }

  LogicalResult readSection(BytecodeSection section, ByteCursor &cursor, OwnedOperation &top) {
    switch (section) {
    case BytecodeSection::Dialects:
      return readDialects(cursor);
    case BytecodeSection::Resources:
      return readResources(cursor);
    case BytecodeSection::AttributesAndTypes:
      return readAttributesAndTypes(cursor);
    case BytecodeSection::Shapes:
      return readShapes(cursor);
    case BytecodeSection::Locations:
      return readLocations(cursor);
    case BytecodeSection::Operations:
      return readTopOperation(cursor, top);
    case BytecodeSection::ResourceData:
      return readResourceData(cursor);
    }
    return fail("a section", cursor);
  }

  // Dialects and their versions.

  LogicalResult readDialects(ByteCursor &cursor) {
    size_t count;
    if (!cursor.readCount(count))
      return fail("the dialects", cursor);
    for (size_t i = 0; i < count; ++i) {
      StringRef dialectName, record;
      if (!cursor.readString(dialectName) || !cursor.readString(record) ||
          !dialectNumbers.emplace(dialectName, dialects.size()).second)
        return fail("a dialect", cursor);
      Dialect *dialect = context->getOrLoadDialect(dialectName);
      dialects.push_back({dialectName, dialect, nullptr});
      auto *interface = dialect ? dialect->getInterface<BytecodeDialectInterface>() : nullptr;
      if (!interface || record.empty())
        continue;
      ByteCursor version(record);
      DialectBytecodeReader reader(*this, version);
      dialects.back().version = interface->readVersion(reader);
      if (!dialects.back().version || !version.atEnd())
        return fail("the version of dialect '" + dialectName.str() + "'", version, causeInDialectRecord);
    }
    return success();
  }

  LogicalResult upgradeDialects(Operation *top) {
    for (const DialectEntry &entry : dialects)
      if (entry.version)
        if (failed(entry.dialect->getInterface<BytecodeDialectInterface>()->upgradeFromVersion(
                top, *entry.version)))
          return failure();
    return success();
  }

  // Attributes and types.

  LogicalResult readAttributesAndTypes(ByteCursor &cursor) {
    while (!cursor.atEnd()) {
      uint8_t header;
      if (!cursor.readByte(header) || header > aliasHeader)
        return fail("an attribute or type", cursor);
      bool isAttribute = header >> 1 == static_cast<uint8_t>(AttrOrTypeKind::Attribute);
      if (failed(header == aliasHeader ? readAliases(cursor)
                 : isAttribute         ? readRecord(cursor, header & 1, attributes)
                                       : readRecord(cursor, header & 1, types)))
        return failure();
    }
    return success();
  }

  LogicalResult readAliases(ByteCursor &cursor) {
    StringRef definitions;
    ByteCursor start = cursor;
    return cursor.readString(definitions) && parseAliases(context, definitions, aliasesAndResources)
               ? success()
               : fail("the definitions of aliases", start);
  }

  template <class Handle>
  LogicalResult readRecord(ByteCursor &cursor, bool isOwnRecord, std::vector<Handle> &table) {
    size_t dialect = 0;
    StringRef record;
    if ((isOwnRecord && !cursor.readIndex(dialects.size(), dialect)) || !cursor.readString(record))
      return fail("an attribute or type", cursor);
    uint64_t impliedBefore = aliasesAndResources.size.impliedSize;
    Handle entry =
        isOwnRecord ? readOwnRecord<Handle>(dialects[dialect], record)
                    : readAttrOrTypeText(context, record, aliasesAndResources, std::type_identity<Handle>());
    if (!entry && isOwnRecord)
      return fail("a record of dialect '" + dialects[dialect].name.str() + "'", ByteCursor(record),
                  causeInDialectRecord);
    if (!entry)
      return fail("an attribute or type", ByteCursor(record));
    if (uint64_t implied = aliasesAndResources.size.impliedSize - impliedBefore)
      impliedSizes.insert(entry.getAsOpaquePointer(), implied);
    table.push_back(entry);
    return success();
  }

  /// Reads an attribute or type that is in the dialect's own encoding. Returns null if the record is invalid.
  template <class Handle>
  Handle readOwnRecord(const DialectEntry &dialect, StringRef record) {
    if (!dialect.dialect)
      emitError() << "no registered dialect can read the attributes and types of '" << dialect.name << "'";
    auto *interface = dialect.dialect ? dialect.dialect->getInterface<BytecodeDialectInterface>() : nullptr;
    if (!interface)
      return Handle();
    ByteCursor cursor(record);
    DialectBytecodeReader reader(*this, cursor);
    Handle entry;
    if constexpr (std::is_same_v<Handle, Attribute>)
      entry = interface->readAttribute(reader);
    else
      entry = interface->readType(reader);
    return cursor.atEnd() ? entry : Handle();
  }

  /// Checks that the program isn't too large when each alias is counted as the text that it stands for; see
  /// ProgramSize. An attribute or type counts each time that an operation uses it.
  LogicalResult checkSize(Operation *top) {
    if (impliedSizes.empty())
      return success();
    auto count = [&](auto entry) {
      const uint64_t *implied = impliedSizes.find(entry.getAsOpaquePointer());
      aliasesAndResources.size.impliedSize += implied ? *implied : 0;
    };
    auto countAll = [&](const auto &types) { std::for_each(types.begin(), types.end(), count); };
    top->walk([&](Operation *op) {
      count(op->getLoc().getAttribute());
      count(op->getDiscardableAttrDictionary());
      for (NamedAttribute attribute : op->getAttrs())
        count(attribute.getValue());
      countAll(op->getOperandTypes());
      countAll(op->getResultTypes());
      for (Region &region : op->getRegions())
        for (Block &block : region)
          countAll(block.getArgumentTypes());
    });
    return aliasesAndResources.size.isTooLarge()
               ? LogicalResult(emitError() << "aliases make the program too large for so short a file")
               : success();
  }

  template <class Handle>
  static bool readReference(ByteCursor &cursor, const std::vector<Handle> &table, Handle &entry) {
    size_t number;
    if (!cursor.readIndex(table.size() + 1, number))
      return false;
    entry = number ? table[number - 1] : Handle();
    return true;
  }

  // Locations.

  LogicalResult readLocations(ByteCursor &cursor) {
    StringRef bytes(cursor.getPosition(), cursor.getRemainingSize());
    locations = std::make_unique<LocationTable>(context, bytes, attributeTable);
    if (std::optional<size_t> fault = locations->findFault())
      return fail("a location", ByteCursor(bytes.drop_front(*fault)));
    return success();
  }

  bool takeLocation(std::optional<Location> &location) {
    if (!locations || nextLocation == locations->size())
      return false;
    location = locations->at(nextLocation++);
    return true;
  }

  // Operations.

  LogicalResult readShapes(ByteCursor &cursor) {
    while (!cursor.atEnd()) {
      Attribute operationName, discardable;
      uint8_t hasProperties;
      uint64_t operands, successors, regions, results;
      if (!readReference(cursor, operationName) || !isa<StringAttr>(operationName) ||
          cast<StringAttr>(operationName).getValue().empty() || !readReference(cursor, discardable) ||
          (discardable && !isa<DictionaryAttr>(discardable)) || !cursor.readByte(hasProperties) ||
          hasProperties > 1 || !cursor.readUnsigned(operands) || !cursor.readUnsigned(successors) ||
          !cursor.readUnsigned(regions) || !cursor.readUnsigned(results) ||
          std::max({operands, successors, regions, results}) > std::min<uint64_t>(buffer->size(), UINT32_MAX))
        return fail("the shape of an operation", cursor);
      OperationName name(cast<StringAttr>(operationName).getValue(), context);
      DictionaryAttr dictionary =
          discardable ? cast<DictionaryAttr>(discardable) : DictionaryAttr::get(context);
      Shape shape{name,
                  dictionary,
                  hasProperties != 0,
                  PropertyRef(),
                  static_cast<uint32_t>(operands),
                  static_cast<uint32_t>(successors),
                  static_cast<uint32_t>(regions),
                  static_cast<uint32_t>(results),
                  {}};
      if (!dictionary.empty() && name.hasProperties() && failed(separateProperties(shape)))
        return failure();
      if (results <= mostSharedResults && !readTypes(cursor, shape.results, shape.types))
        return fail("the result types of an operation", cursor);
      shape.isPlain = !shape.hasProperties && !shape.properties && successors == 0 && regions == 0 &&
                      operands <= mostPlainOperands && results <= mostSharedResults;
      shapes.push_back(std::move(shape));
    }
    return success();
  }

  /// Moves inherent attributes from `shape.discardable` to `shape.properties`. The file contains them among
  /// the discardable attributes if the writer didn't know the class of the operation. Reports attributes of
  /// the wrong kind, because an operation would drop them without an error.
  ///
  /// Only an operation can move the attributes. So there is an example operation for each combination of name
  /// and attributes, and all shapes with this combination use the properties of the example.
  LogicalResult separateProperties(Shape &shape) {
    DictionaryAttr attributes = shape.discardable;
    auto [entry, isNew] =
        examples.try_emplace({shape.name.getAsOpaquePointer(), attributes.getAsOpaquePointer()});
    OwnedOperation &example = entry->second;
    if (isNew) {
      OperationState state(FileLineColLoc::get(context, fileName, 1, 1), shape.name);
      example = OwnedOperation(Operation::create(state));
      example->setDiscardableAttrs(attributes);
    }
    shape.discardable = example->getDiscardableAttrDictionary();
    if (shape.discardable == attributes)
      return success();
    if (shape.hasProperties) {
      auto misplaced = std::find_if(attributes.begin(), attributes.end(), [&](NamedAttribute attribute) {
        return !shape.discardable.get(attribute.getName().getValue());
      });
      return emitError() << "'" << misplaced->getName().getValue() << "' stands beside the properties of '"
                         << shape.name << "' that it belongs to";
    }
    shape.properties = example->getPropertiesStorage();
    if (!isNew)
      return success();
    NamedAttrList entries(attributes);
    return shape.name.getImpl()->verifyInherentAttrs(
        shape.name, entries, [&] { return emitError() << "'" << shape.name << "' op "; });
  }

  bool readTypes(ByteCursor &cursor, size_t count, dosk::SmallVectorImpl<Type> &result) const {
    if (count > cursor.getRemainingSize())
      return false;
    for (size_t i = 0; i < count; ++i) {
      Type type;
      if (!readReference(cursor, type) || !type)
        return false;
      result.push_back(type);
    }
    return true;
  }

  LogicalResult readTopOperation(ByteCursor &cursor, OwnedOperation &top) {
    // Makes room for the values. Most operations with a result take three bytes or more, so there are seldom
    // more values than this.
    values.reserve(cursor.getRemainingSize() / 3);
    top.reset(readOperation(cursor, {}, 0));
    if (!top)
      return failure();
    if (!cursor.atEnd())
      return fail("the end of the operations", cursor);
    return connectForwardUses();
  }

  /// A fast path for operations without properties, successors and regions: the benchmark
  /// `read-bytecode/operations` takes a quarter longer without it. Reads up to `count` of them and returns
  /// their number. Stops in front of any other operation and in front of errors, so that `readOperation` can
  /// read that operation from its beginning.
  size_t readPlainOperations(ByteCursor &cursor, Block &block, size_t count) {
    ByteCursor next = cursor;
    Value known[mostPlainOperands];
    for (size_t made = 0; made < count; ++made) {
      size_t shapeNumber;
      std::optional<Location> location;
      if (!next.readIndex(shapes.size(), shapeNumber) || !shapes[shapeNumber].isPlain)
        return made;
      const Shape &shape = shapes[shapeNumber];
      for (uint32_t i = 0; i < shape.operands; ++i) {
        uint64_t encoded;
        if (!next.readUnsigned(encoded) || encoded == 0)
          return made;
        uint64_t number = getValueNumber(encoded);
        if (number >= values.size())
          return made;
        known[i] = values[number];
      }
      if (!takeLocation(location))
        return made;
      Operation *op = Operation::create(*location, shape.name, shape.types,
                                        dosk::ArrayRef<Value>(known, shape.operands), shape.discardable);
      for (OpResult result : op->getResults())
        values.push_back(result);
      block.push_back(op);
      cursor = next;
    }
    return count;
  }

  /// Returns null after an error.
  Operation *readOperation(ByteCursor &cursor, dosk::ArrayRef<Block *> blocks, unsigned depth) {
    size_t shapeNumber;
    if (!cursor.readIndex(shapes.size(), shapeNumber))
      return failOperation(cursor);
    const Shape &shape = shapes[shapeNumber];

    StringRef propertyRecord;
    std::optional<Location> location;
    if ((shape.hasProperties && !cursor.readString(propertyRecord)) || !takeLocation(location))
      return failOperation(cursor);

    // Each operand, successor and region takes at least one byte, so the file must have that many left.
    if (size_t(shape.operands) + shape.successors + shape.regions + promisedBytes > cursor.getRemainingSize())
      return failOperation(cursor);
    operands.clear();
    size_t firstForwardUse = forwardUses.size();
    for (uint32_t i = 0; i < shape.operands; ++i) {
      Value operand;
      if (!readOperand(cursor, i, operand))
        return failOperation(cursor);
      operands.push_back(operand);
    }
    successors.clear();
    for (uint32_t i = 0; i < shape.successors; ++i) {
      size_t block;
      if (!cursor.readIndex(blocks.size(), block))
        return failOperation(cursor);
      successors.push_back(blocks[block]);
    }
    dosk::SmallVector<Type, 4> ownTypes;
    if (shape.results > mostSharedResults && !readTypes(cursor, shape.results, ownTypes))
      return failOperation(cursor);
    dosk::ArrayRef<Type> types = shape.types;
    if (shape.results > mostSharedResults)
      types = ownTypes;

    Operation *op = makeOperation(shape, *location, types, propertyRecord);
    if (!op)
      return nullptr;
    for (size_t i = firstForwardUse; i < forwardUses.size(); ++i)
      forwardUses[i].op = op;
    for (OpResult result : op->getResults())
      values.push_back(result);
    OwnedOperation owner(op);
    promisedBytes += shape.regions;
    for (Region &region : op->getRegions()) {
      --promisedBytes;
      if (failed(readRegion(cursor, region, depth + 1)))
        return nullptr;
    }
    return owner.release();
  }

  Operation *failOperation(const ByteCursor &cursor) const {
    (void)fail("an operation", cursor);
    return nullptr;
  }

  Operation *makeOperation(const Shape &shape, Location location, dosk::ArrayRef<Type> types,
                           StringRef propertyRecord) {
    if (!shape.hasProperties)
      return Operation::create(location, shape.name, types, operands, shape.discardable, shape.properties,
                               successors, shape.regions);
    OperationState state(location, shape.name);
    ByteCursor record(propertyRecord);
    DialectBytecodeReader reader(*this, record);
    if (failed(readProperties(state, reader))) {
      (void)fail("the properties of '" + shape.name.getStringRef().str() + "'", record);
      return nullptr;
    }
    return Operation::create(location, shape.name, types, operands, shape.discardable,
                             state.getRawProperties(), successors, shape.regions);
  }

  LogicalResult readProperties(OperationState &state, DialectBytecodeReader &reader) {
    if (!state.name.isRegistered())
      return emitError() << "operation '" << state.name << "' is "
                         << (state.name.getDialect() ? "not registered" : "of no registered dialect");
    auto *interface = static_cast<const BytecodeOpInterface::Concept *>(
        state.name.getInterface(BytecodeOpInterface::getInterfaceID()));
    if (interface)
      return interface->readProperties(reader, state);
    Attribute properties;
    if (failed(reader.readAttribute(properties)))
      return failure();
    return state.setPropertiesFromAttribute(properties, [&] { return emitError(); });
  }

  LogicalResult readRegion(ByteCursor &cursor, Region &region, unsigned depth) {
    if (depth > mostLevels)
      return emitError() << "regions are nested too deeply";
    size_t blockCount;
    if (!cursor.readCount(blockCount) ||
        blockCount * smallestBlock + promisedBytes > cursor.getRemainingSize())
      return fail("a region", cursor);
    promisedBytes += blockCount * smallestBlock;
    // Creates all blocks first, since operations may refer to later ones.
    std::vector<Block *> blocks;
    for (size_t i = 0; i < blockCount; ++i)
      blocks.push_back(&region.emplaceBlock());
    for (Block *block : blocks) {
      promisedBytes -= smallestBlock;
      size_t arguments, count;
      if (!cursor.readCount(arguments))
        return fail("a block", cursor);
      for (size_t i = 0; i < arguments; ++i) {
        Type type;
        std::optional<Location> location;
        if (!readReference(cursor, type) || !type || !takeLocation(location))
          return fail("an argument of a block", cursor);
        values.push_back(block->addArgument(type, *location));
      }
      if (!cursor.readCount(count))
        return fail("a block", cursor);
      while ((count -= readPlainOperations(cursor, *block, count))) {
        Operation *op = readOperation(cursor, blocks, depth);
        if (!op)
          return failure();
        block->push_back(op);
        --count;
      }
    }
    return success();
  }

  /// Decodes the number of an operand, which is stored as the distance from the number of the next new value.
  uint64_t getValueNumber(uint64_t encoded) const {
    return values.size() - static_cast<uint64_t>(decodeSigned(encoded - 1));
  }

  /// Reads an operand. If its value is defined later, `connectForwardUses` sets the operand at the end.
  bool readOperand(ByteCursor &cursor, uint32_t index, Value &operand) {
    uint64_t encoded;
    if (!cursor.readUnsigned(encoded))
      return false;
    if (encoded == 0)
      return true;
    uint64_t number = getValueNumber(encoded);
    if (number < values.size())
      operand = values[number];
    else
      forwardUses.push_back({nullptr, index, number});
    return true;
  }

  LogicalResult connectForwardUses() {
    for (const ForwardUse &use : forwardUses) {
      if (use.number >= values.size())
        return emitError() << "operand #" << use.operand << " of '" << use.op->getName()
                           << "' names no value";
      use.op->setOperand(use.operand, values[use.number]);
    }
    return success();
  }

  // Resources.

  LogicalResult readResources(ByteCursor &cursor) {
    size_t count;
    if (!cursor.readCount(count))
      return fail("the resources", cursor);
    for (size_t i = 0; i < count; ++i) {
      size_t dialect;
      StringRef key;
      if (!cursor.readIndex(dialects.size(), dialect) || !cursor.readString(key))
        return fail("a resource", cursor);
      Dialect *owner = dialects[dialect].dialect;
      auto *interface = owner ? owner->getInterface<OpAsmDialectInterface>() : nullptr;
      if (interface && aliasesAndResources.findResource(owner, key))
        return emitError() << "resource '" << key << "' comes twice";
      dosk::FailureOr<AsmDialectResourceHandle> handle = failure();
      if (interface)
        handle = interface->declareResource(key);
      if (failed(handle))
        return emitError() << "dialect '" << dialects[dialect].name << "' takes no resources";
      aliasesAndResources.addResource(owner, key, *handle);
      resources.push_back({interface, interface->getResourceKey(*handle)});
    }
    return success();
  }

  /// Passes the data of a resource to its dialect.
  class ResourceEntry final : public AsmParsedResourceEntry {
  public:
    ResourceEntry(StringRef key, dosk::ArrayRef<char> data, size_t alignment,
                  std::shared_ptr<const std::string> buffer)
        : key(key), data(data), alignment(alignment), buffer(std::move(buffer)) {}

    StringRef getKey() const override { return key; }
    dosk::FailureOr<AsmResourceBlob> parseAsBlob() const override {
      // Copies small data. Otherwise, it would keep the whole file in memory. The limit is the size of a
      // memory page.
      constexpr size_t mostCopiedBytes = 4096;
      if (data.size() <= mostCopiedBytes || reinterpret_cast<uintptr_t>(data.data()) % alignment)
        return AsmResourceBlob::copyToHeap(data, alignment);
      // The deleter owns the buffer, so the file stays in memory as long as the blob exists.
      return AsmResourceBlob(data, alignment, [buffer = buffer](const char *, size_t, size_t) {});
    }

  private:
    StringRef key;
    dosk::ArrayRef<char> data;
    size_t alignment;
    std::shared_ptr<const std::string> buffer;
  };

  LogicalResult readResourceData(ByteCursor &cursor) {
    const char *fileStart = buffer->data();
    size_t offset = static_cast<size_t>(cursor.getPosition() - fileStart);
    size_t padding = resourceDataAlignment - offset % resourceDataAlignment;
    if (cursor.getRemainingSize() < resourceDataAlignment)
      return fail("the data of the resources", cursor);
    ByteCursor data(
        StringRef(cursor.getPosition() + padding, cursor.getRemainingSize() - resourceDataAlignment));
    const char *dataStart = data.getPosition();
    while (!data.atEnd()) {
      size_t resource, size;
      uint64_t alignment;
      if (!data.readIndex(resources.size(), resource) || !data.readUnsigned(alignment) ||
          !AsmResourceBlob::isAlignment(alignment) || !data.readCount(size) ||
          !data.skip(ByteSink::getPadding(static_cast<size_t>(data.getPosition() - dataStart), alignment)))
        return fail("the data of a resource", data);
      dosk::ArrayRef<char> bytes(data.getPosition(), size);
      if (!data.skip(size))
        return fail("the data of a resource", data);
      ResourceEntry entry(resources[resource].key, bytes, alignment, buffer);
      if (failed(resources[resource].interface->parseResource(entry)))
        return fail("the data of resource '" + resources[resource].key + "'", data);
    }
    return success();
  }

  struct ForwardUse {
    Operation *op;
    uint32_t operand;
    uint64_t number;
  };
  struct Resource {
    OpAsmDialectInterface *interface;
    std::string key;
  };

  /// The bytes of the file. Large resources use them in place, and keep them in memory.
  std::shared_ptr<const std::string> buffer;
  StringRef fileName;
  PYXOContext *context;
  ErrorCounter errors;
  uint64_t formatVersion = 0;

  std::vector<DialectEntry> dialects;
  std::unordered_map<StringRef, size_t> dialectNumbers;
  /// Shared with `locations`, which outlive the reader.
  std::shared_ptr<std::vector<Attribute>> attributeTable = std::make_shared<std::vector<Attribute>>();
  std::vector<Attribute> &attributes = *attributeTable;
  std::vector<Type> types;
  /// Maps an operation name and attributes to their example operation; see `separateProperties`.
  std::map<std::pair<const void *, const void *>, OwnedOperation> examples;
  std::vector<Shape> shapes;
  AliasesAndResources aliasesAndResources;
  /// Maps an attribute or type to its implied size: how much longer its text would be without aliases. Has no
  /// entry where this is 0. See `checkSize`.
  PointerMap<uint64_t> impliedSizes;
  std::vector<Resource> resources;
  std::unique_ptr<LocationTable> locations;
  uint64_t nextLocation = 0;

  /// The smallest size of a block: one byte each for the number of arguments and the number of operations.
  static constexpr size_t smallestBlock = 2;
  /// The smallest number of bytes that the file must still contain for regions and blocks which were created,
  /// but not read yet. A new count is only accepted if the file has enough bytes for the new elements as
  /// well. Otherwise, each nested region could create as many blocks as the whole rest of the file allows.
  size_t promisedBytes = 0;

  OperationArena arena;
  std::vector<Value> values;
  std::vector<ForwardUse> forwardUses;
  dosk::SmallVector<Value, 8> operands;
  dosk::SmallVector<Block *, 4> successors;
};

}  // namespace detail

// The functions that dialects and operations call to read their records.

LogicalResult DialectBytecodeReader::readOptionalAttribute(Attribute &value) {
  return file.readReference(cursor, value) ? success() : LogicalResult(emitError("expected an attribute"));
}
LogicalResult DialectBytecodeReader::readAttribute(Attribute &value) {
  Attribute read;
  if (failed(readOptionalAttribute(read)))
    return failure();
  if (!read)
    return emitError("a required attribute is missing");
  value = read;
  return success();
}
LogicalResult DialectBytecodeReader::readType(Type &value) {
  return file.readReference(cursor, value) && value ? success() : LogicalResult(emitError("expected a type"));
}
LogicalResult DialectBytecodeReader::readUnsigned(uint64_t &value) {
  return cursor.readUnsigned(value) ? success() : LogicalResult(emitError("expected a number"));
}
LogicalResult DialectBytecodeReader::readString(StringRef &value) {
  return cursor.readString(value) ? success() : LogicalResult(emitError("expected a string"));
}
LogicalResult DialectBytecodeReader::readBoolean(bool &value) {
  uint8_t byte;
  if (!cursor.readByte(byte) || byte > 1)
    return emitError("expected a boolean");
  value = byte;
  return success();
}
LogicalResult DialectBytecodeReader::readSparseArray(dosk::MutableArrayRef<int32_t> values) {
  std::fill(values.begin(), values.end(), 0);
  size_t count;
  if (!cursor.readIndex(values.size() + 1, count))
    return emitError("expected an array of at most ") << values.size() << " numbers";
  for (size_t i = 0; i < count; ++i) {
    size_t index;
    uint64_t encoded;
    if (!cursor.readIndex(values.size(), index) || !cursor.readUnsigned(encoded) ||
        detail::decodeSigned(encoded) != static_cast<int32_t>(detail::decodeSigned(encoded)))
      return emitError("expected an element of an array");
    values[index] = static_cast<int32_t>(detail::decodeSigned(encoded));
  }
  return success();
}

InFlightDiagnostic DialectBytecodeReader::emitError(StringRef text) const { return file.emitError() << text; }
PYXOContext *DialectBytecodeReader::getContext() const { return file.getContext(); }
size_t DialectBytecodeReader::getRemainingSize() const { return cursor.getRemainingSize(); }
uint64_t DialectBytecodeReader::formatVersion() const { return file.getFormatVersion(); }
const DialectVersion *DialectBytecodeReader::dialectVersion(StringRef dialect) const {
  return file.getDialectVersion(dialect);
}

DialectVersion::~DialectVersion() = default;

bool isBytecode(StringRef bytes) { return bytes.starts_with(detail::bytecodeMark); }

OwnedOperation readBytecode(std::string bytes, StringRef fileName, PYXOContext *context) {
  return detail::BytecodeFileReader(std::move(bytes), fileName, context).read();
}

}  // namespace pyxo
