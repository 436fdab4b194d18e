/*
 * Checks that programs survive a round trip through bytecode and that damaged, truncated or
 * oversized input is refused with an exact message. Single numbers go through ByteSink and
 * ByteCursor, single records through the callbacks of a probe dialect, and whole files come either
 * from the writer or, section by section, from the File helper. Where a test uses its own
 * callbacks, it sets them before it writes or reads. The byte positions in expected messages
 * follow from the layout, so a change of the layout moves them.
 */
#include "pyxo/bytecode/Bytecode.h"

#include "pyxo/bytecode/AttrOrTypeText.h"
#include "pyxo/bytecode/Encoding.h"
#include "pyxo/ir/Nesting.h"
#include "pyxo/text/Parser.h"
#include "tests/unit/pyxo/BytecodeProbe.h"

namespace pyxo {
namespace {

using detail::BytecodeSection;
using detail::ByteCursor;
using detail::ByteSink;

// The cases sit where the size changes: 127 is the largest number of seven bits, 16383 the largest
// of fourteen. UINT64_MAX >> 1 has 63 bits and fills nine bytes, so the 64th bit costs a tenth.
TEST(EncodingTest, EachByteHoldsSevenBitsOfANumber) {
  struct {
    uint64_t value;
    size_t size;
  } cases[] = {{0, 1}, {127, 1}, {128, 2}, {16383, 2}, {16384, 3}, {UINT64_MAX >> 1, 9}, {UINT64_MAX, 10}};
  for (auto [value, size] : cases) {
    ByteSink sink;
    sink.writeUnsigned(value);
    EXPECT_EQ(sink.size(), size) << value;
    ByteCursor cursor(sink.getBytes());
    // Starts as the complement of the expected number, so a read that reports success without
    // storing anything fails the comparison below.
    uint64_t read = ~value;
    EXPECT_TRUE(cursor.readUnsigned(read) && cursor.atEnd());
    EXPECT_EQ(read, value);
  }
  for (int64_t value : {int64_t(0), int64_t(-1), int64_t(1), INT64_MIN, INT64_MAX})
    EXPECT_EQ(detail::decodeSigned(detail::encodeSigned(value)), value);
}

TEST(EncodingTest, NumbersBeyond64BitsAndBeyondTheEndAreRefused) {
  // Nine bytes with the high bit set carry 63 bits and announce another byte. A tenth byte has
  // room for bit 63 alone, so 0x02 would be bit 64, and 0x81 announces an eleventh byte. The other
  // texts end before their number does.
  std::string full(9, '\xFF');
  for (const std::string &bytes :
       {std::string(), std::string("\x80"), full, full + '\x02', full + '\x81' + '\0'}) {
    ByteCursor cursor{dosk::StringRef(bytes)};
    uint64_t value;
    EXPECT_FALSE(cursor.readUnsigned(value)) << bytes.size();
  }
}

TEST(AttrOrTypeTextTest, PlainTextsAreReadAsByTheParser) {
  PYXOContext context;
  for (const char *text : {R"("")", R"("a b")", "@f", "@f.g$1"})
    EXPECT_EQ(detail::readPlainText(&context, text), parseAttribute(&context, text)) << text;
  // A null result means that the text isn't plain. Here these are unfinished texts, quoted or
  // nested symbols, escapes, text after the closing quote, a raw line break, a number and a byte
  // that isn't UTF-8.
  for (const char *text :
       {"", "\"", "@", "@\"f g\"", "@a::@b", "\"a\\n\"", "\"a\" : \"", "\"a\nb\"", "1", "\"\xFF\""})
    EXPECT_FALSE(detail::readPlainText(&context, text)) << text;
}

class BytecodeTest : public BytecodeProbeTest {
protected:
  /// A bytecode file that a test builds section by section, in the layout of version 7.
  struct File {
    File() {
      sink.writeBytes(detail::bytecodeMark);
      sink.writeUnsigned(7);
    }
    // Each number takes one to ten bytes. Characters can be passed as numbers too, because an
    // ASCII character is below 128 and stays a single byte. Sections are stored in the order of
    // the calls.
    File &add(BytecodeSection section, const std::vector<uint64_t> &numbers) {
      ByteSink content;
      for (uint64_t number : numbers)
        content.writeUnsigned(number);
      sink.writeSection(section, content);
      return *this;
    }
    std::string str() const { return std::string(sink.getBytes()); }
    ByteSink sink;
  };
};

TEST_F(BytecodeTest, RecordsReadAsTheyWereWritten) {
  std::array<int32_t, 5> sizes = {0, INT32_MIN, 0, 7, INT32_MAX};
  probe->write = [&](DialectBytecodeWriter &writer) {
    writer.writeSparseArray(sizes);
    writer.writeString(dosk::StringRef("a\0b", 3));
    writer.writeString({});
    writer.writeBoolean(true);
  };
  probe->read = [&](DialectBytecodeReader &reader) {
    // The nines show whether the reader stores the zeros too or leaves the old contents in place.
    std::array<int32_t, 5> read = {9, 9, 9, 9, 9};
    dosk::StringRef text, none;
    bool flag = false;
    // Reads must follow the order of the writes, because a record doesn't say what kind of value
    // comes next.
    EXPECT_TRUE(succeeded(reader.readSparseArray(read)) && succeeded(reader.readString(text)) &&
                succeeded(reader.readString(none)) && succeeded(reader.readBoolean(flag)));
    EXPECT_EQ(read, sizes);
    EXPECT_EQ(text, dosk::StringRef("a\0b", 3));
    EXPECT_TRUE(none.empty() && flag);
    return dosk::success();
  };
  EXPECT_EQ(getReadError(writeProbe()), "");
}

TEST_F(BytecodeTest, DamagedRecordsSayWhatWasExpected) {
  using Writer = DialectBytecodeWriter;
  using Reader = DialectBytecodeReader;
  auto readArray = [](Reader &reader) {
    std::array<int32_t, 2> values;
    return reader.readSparseArray(values);
  };
  auto readFlag = [](Reader &reader) {
    bool flag;
    return reader.readBoolean(flag);
  };
  auto readText = [](Reader &reader) {
    dosk::StringRef text;
    return reader.readString(text);
  };
  auto readAttribute = [](Reader &reader) {
    StringAttr attribute;
    return reader.readAttribute(attribute);
  };
  // The numbers stand for a record as it lies in the file. A sparse array begins with its count of
  // entries, followed by an index and a value for each: {1, 2, 2} names index 2 of an array whose
  // last index is 1, and {2, 0, 2} ends after the first of two entries. The text claims 200 bytes
  // but has one. In the last case the flag itself is read, and the number left over is the error.
  struct {
    std::vector<uint64_t> numbers;
    std::function<dosk::LogicalResult(Reader &)> read;
    std::string error;
  } cases[] = {
      {{3, 0, 2, 1, 2, 0, 2}, readArray, "expected an array of at most 2 numbers"},
      {{1, 2, 2}, readArray, "expected an element of an array"},
      {{1, 0, uint64_t(1) << 32}, readArray, "expected an element of an array"},
      {{2, 0, 2}, readArray, "expected an element of an array"},
      {{2}, readFlag, "expected a boolean"},
      {{200, 'a'}, readText, "expected a string"},
      {{0}, readAttribute, "a required attribute is missing"},
      {{99}, readAttribute, "expected an attribute"},
      {{0, 0}, readFlag, cannotReadProbe(13)},
  };
  for (const auto &test : cases) {
    probe->write = [&](Writer &writer) {
      for (uint64_t number : test.numbers)
        writer.writeUnsigned(number);
    };
    probe->read = test.read;
    EXPECT_EQ(getReadError(writeProbe()), test.error);
  }
}

TEST_F(BytecodeTest, LocationsAreFoundInAnyOrder) {
  // Of the 300 operations, the 43 whose index is a multiple of 7 state a location: 22 even ones a
  // position in another file, 21 odd ones the unknown location. The other 257 leave it to the
  // parser.
  std::string text;
  for (int i = 0; i < 300; ++i)
    text += "\"a.b\"() : () -> () " +
            std::string(i % 7   ? ""
                        : i % 2 ? "unknown_loc"
                                : "source_loc<\"else\", 5, 6>") +
            "\n";
  OwnedOperation module = parseSourceText(&context, "source", text);
  ASSERT_TRUE(module) << errors.front();
  OwnedOperation copy = read(write(module.get()));
  ASSERT_TRUE(copy) << errors.front();

  // Writes the operations again in reverse order. To find the location of an operation, the reader continues
  // after the location of the previous one. Here, it must begin again each time.
  Block &block = copy->getRegion(0).front();
  // The last operation stays fixed while the ones before it move behind it one by one: a b c
  // becomes b c a, then c b a. The loop ends when the fixed operation is at the front.
  Operation *end = &block.back();
  while (&block.front() != end)
    block.front().moveAfter(end);
  OwnedOperation reversed = read(write(copy.get()));
  ASSERT_TRUE(reversed) << errors.front();
  std::vector<Location> expected, found;
  for (Operation &op : module->getRegion(0).front())
    expected.insert(expected.begin(), op.getLoc());
  for (Operation &op : reversed->getRegion(0).front())
    found.push_back(op.getLoc());
  EXPECT_EQ(found, expected);
}

TEST_F(BytecodeTest, EveryTruncatedFileIsRefused) {
  OwnedOperation module = parseSourceText(&context, "source", R"(
    "a.loop"() ({
    ^first(%x: i32):
      %later = "a.use"(%late, %x) {text = "long enough"} : (i64, i32) -> i32
      %late = "a.make"()[^second] : () -> i64
    ^second:
      %five:5 = "a.five"() : () -> (i1, i2, i3, i4, i5) source_loc<"elsewhere", 3, 4>
    }) : () -> ()
  )");
  ASSERT_TRUE(module) << errors.front();
  std::string bytes = write(module.get());
  // The whole file must read without error first. Otherwise the loop below could pass for a reason
  // that has nothing to do with truncation.
  EXPECT_EQ(getReadError(bytes), "");
  for (size_t size = 0; size < bytes.size(); ++size)
    EXPECT_NE(getReadError(bytes.substr(0, size)), "") << size << " of " << bytes.size();
}

TEST_F(BytecodeTest, BytesAfterTheLastSectionAreRefused) {
  std::string file = writeProbe();
  // The second copy begins with the mark where a section is expected, so the error points at its
  // first byte, file.size().
  EXPECT_EQ(getReadError(file + file), cannotRead("a section", file.size()));
}

TEST_F(BytecodeTest, AlignmentsAboveAPageAreRefused) {
  EXPECT_DEATH(AsmResourceBlob({}, 8192, {}), "data can't be aligned to 8192 bytes");
}

TEST_F(BytecodeTest, FormatVersionsOutsideTheRangeAreRefused) {
  for (uint64_t version : {uint64_t(4), uint64_t(8), UINT64_MAX}) {
    OwnedOperation op = makeOp();
    BytecodeWriterOptions options;
    options.formatVersion = version;
    write(op.get(), options);
    EXPECT_EQ(errors.front(), "can't write bytecode version " + std::to_string(version));

    // The file ends right after the version, yet the message is about the version: the reader
    // checks it before it looks for sections.
    ByteSink file;
    file.writeBytes(detail::bytecodeMark);
    file.writeUnsigned(version);
    EXPECT_EQ(getReadError(std::string(file.getBytes())),
              "bytecode version " + std::to_string(version) + " is not supported");
  }
}

// A small file may state a huge count. The reader must compare the count with the remaining bytes, before it
// allocates memory.

TEST_F(BytecodeTest, CountsAreComparedWithTheRemainingBytes) {
  // The number has 41 bits and takes six bytes. The content of the first section begins at byte 8,
  // hence the 14 in the errors: the count is refused as soon as it has been read.
  constexpr uint64_t many = uint64_t(1) << 40;
  // {2, 0, 0, 0, 0} announces two dialects, each with a name length and a version length of zero.
  // The second repeats the name of the first and is refused at 8 + 5 = 13. For 'builtin', the
  // first section ends at 8 + 10 = 18, the next content begins at 20, and its three numbers end at
  // 23.
  struct {
    std::string file;
    std::string error;
  } cases[] = {
      {File().add(BytecodeSection::Dialects, {many}).str(), cannotRead("the dialects", 14)},
      {File().add(BytecodeSection::Resources, {many}).str(), cannotRead("the resources", 14)},
      {File().add(BytecodeSection::Dialects, {0}).add(BytecodeSection::Dialects, {0}).str(),
       cannotRead("a section", 9)},
      {File().add(BytecodeSection::Dialects, {2, 0, 0, 0, 0}).str(), cannotRead("a dialect", 13)},
      {File().add(BytecodeSection::Shapes, {0, 0, 0, 0, 0, 0, 0}).str(),
       cannotRead("the shape of an operation", 9)},
      {File()
           .add(BytecodeSection::AttributesAndTypes, {0, 2, '"', '"'})
           .add(BytecodeSection::Shapes, {1, 0, 0, 0, 0, 0, 0})
           .str(),
       cannotRead("the shape of an operation", 15)},
      {File().add(BytecodeSection::Operations, {0}).str(), cannotRead("an operation", 9)},
      {File().str(), "the file holds no operation"},
      {File()
           .add(BytecodeSection::Dialects, {1, 1, 'u', 0})
           .add(BytecodeSection::AttributesAndTypes, {1, 0, 0})
           .str(),
       "no registered dialect can read the attributes and types of 'u'"},
      {File()
           .add(BytecodeSection::Dialects, {1, 7, 'b', 'u', 'i', 'l', 't', 'i', 'n', 0})
           .add(BytecodeSection::AttributesAndTypes, {1, 0, 0})
           .str(),
       "can't read a record of dialect 'builtin' at byte 23: the file is damaged or too new, or the dialect "
       "doesn't read what it writes"},
  };
  for (const auto &test : cases)
    EXPECT_EQ(getReadError(test.file), test.error);
}

/// Defines aliases. The text of the last one, "!a17", would have a megabyte without aliases.
static std::string defineLongType() {
  // Each alias names the previous one twice, so !a1 is tuple<i32, i32> and !a17 holds i32 2^17 =
  // 131072 times. Written out, it has 12 * 131072 - 9 = 1572855 characters.
  std::string definitions = "!a0 = i32\n";
  for (int i = 1; i <= 17; ++i) {
    std::string inner = "!a" + std::to_string(i - 1);
    definitions += "!a" + std::to_string(i) + " = tuple<" + inner + ", " + inner + ">\n";
  }
  return definitions;
}

TEST_F(BytecodeTest, AliasesHaveTheSameLimitAsInText) {
  constexpr unsigned char type = 2, aliases = detail::aliasHeader;
  using Records = std::vector<std::pair<unsigned char, std::string>>;
  Records often(20, {type, "!a17"});
  // The definitions go in front of the types, because an alias must be defined before a record
  // uses it, as the second case shows.
  often.insert(often.begin(), {aliases, defineLongType()});
  struct {
    Records records;
    const char *error;
  } cases[] = {
      {{{aliases, "!a = i32"}, {type, "!a"}, {aliases, "!b = tuple<!a>"}, {type, "tuple<!b, !a>"}},
       "the file holds no operation"},
      {{{type, "!a"}, {aliases, "!a = i32"}}, "undefined type alias '!a'"},
      {{{aliases, "!a = i32"}, {aliases, "!a = i32"}}, "redefinition of alias '!a'"},
      {{{aliases, "!a = i32 i32"}}, "expected the end of the text"},
      {often, "aliases or counts make the program too large for so short a text"},
  };
  for (const auto &test : cases) {
    ByteSink records;
    for (const auto &[header, text] : test.records) {
      records.writeByte(header);
      records.writeString(text);
    }
    File file;
    file.sink.writeSection(BytecodeSection::AttributesAndTypes, records);
    EXPECT_EQ(getReadError(file.str()), test.error);
  }
}

TEST_F(BytecodeTest, AliasesCountForEachOperationThatSharesThem) {
  // Builds an outer operation whose region holds the given number of operations that return !a17.
  // Attributes and types are numbered separately from 1, and alias records get no number:
  // attribute 1 is the name "a.b", attribute 2 the unknown location, type 1 is !a17. The first
  // shape has one region, the second has one result of type 1.
  auto readWithUsers = [&](size_t count) {
    ByteSink records;
    for (const auto &[header, text] : std::initializer_list<std::pair<uint8_t, std::string>>{
             {detail::aliasHeader, defineLongType()}, {2, "!a17"}, {0, "\"a.b\""}, {0, "unknown_loc"}}) {
      records.writeByte(header);
      records.writeString(text);
    }
    // All operations that use the long type are in the region of the outermost operation.
    std::vector<uint64_t> operations = {0, 1, 0, count}, locations = {2 << 2 | 1};
    // The outer operation has shape 0 and one block without arguments. Each operation in that
    // block is a single 1, the number of its shape, and needs its own entry in the locations.
    operations.resize(operations.size() + count, 1);
    locations.resize(1 + count, 2);
    File file;
    file.sink.writeSection(BytecodeSection::AttributesAndTypes, records);
    return getReadError(file.add(BytecodeSection::Shapes, {1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 0, 0, 0, 1, 1})
                            .add(BytecodeSection::Locations, locations)
                            .add(BytecodeSection::Operations, operations)
                            .str());
  };
  // A single user passes, so the long type itself is allowed. With 500 users the type is still
  // stored once, but its expanded size counts for each of them.
  EXPECT_EQ(readWithUsers(1), "");
  EXPECT_EQ(readWithUsers(500), "aliases make the program too large for so short a file");
}

TEST_F(BytecodeTest, NestedRegionsShareTheRemainingBytes) {
  std::vector<uint64_t> records;
  for (const char *text : {"\"a.b\"", "unknown_loc"}) {
    records.insert(records.end(), {0, std::strlen(text)});
    records.insert(records.end(), text, text + std::strlen(text));
  }
  // An operation with a region of ten blocks. The first block contains such an operation again.
  std::vector<uint64_t> operations = {0, 10, 0, 1, 0, 10};
  // These 18 zeros are what is left when the inner region states its ten blocks. Ten alone would
  // pass a comparison with 18, but nine blocks of the outer region are still to come, and 10 + 9 =
  // 19. The error therefore lies right behind the inner count.
  operations.resize(operations.size() + 18);
  std::string file = File()
                         .add(BytecodeSection::AttributesAndTypes, records)
                         .add(BytecodeSection::Shapes, {1, 0, 0, 0, 0, 1, 0})
                         .add(BytecodeSection::Locations, {2 << 2 | 1, 2})
                         .add(BytecodeSection::Operations, operations)
                         .str();
  EXPECT_EQ(getReadError(file), cannotRead("a region", file.size() - 18));
}

TEST_F(BytecodeTest, DeepNestingIsRefusedWhenWritten) {
  auto makeNest = [&](unsigned depth) {
    OwnedOperation outer = makeOp();
    for (unsigned level = 0; level < depth; ++level) {
      OwnedOperation holder = makeOp(TypeRange(), ValueRange(), 1);
      // The block takes ownership here, before outer is overwritten with its new holder.
      holder->getRegion(0).emplaceBlock().push_back(outer.release());
      outer = std::move(holder);
    }
    return outer;
  };
  probe->read = [](DialectBytecodeReader &) { return dosk::success(); };
  EXPECT_EQ(getReadError(write(makeNest(detail::mostLevels).get())), "");
  write(makeNest(detail::mostLevels + 1).get());
  EXPECT_EQ(errors.front(), "can't be written as bytecode: its regions are nested too deeply");
}

TEST_F(BytecodeTest, ValuesFromOutsideAreRefused) {
  // Declared before its user, so it is destroyed after it: the value must outlive its use.
  OwnedOperation source = makeOp(TypeRange(i32));
  OwnedOperation user = makeOp(TypeRange(), ValueRange(source->getResults()));
  write(user.get());
  EXPECT_EQ(errors.front(), "can't be written as bytecode: it uses a value from outside");
}

TEST_F(BytecodeTest, ABranchWithoutItsBlocksIsRefused) {
  OwnedOperation module =
      parseSourceText(&context, "source", R"("a.f"() ({ "a.b"()[^1] : () -> () ^1: }) : () -> ())");
  ASSERT_TRUE(module) << errors.front();
  module->walk([&](Operation *op) {
    if (!op->hasSuccessors())
      return;
    // Writes the branch without the operation around it. Its target ^1 belongs to the region of
    // "a.f", which isn't part of what is written.
    write(op);
    EXPECT_EQ(errors.front(), "can't be written as bytecode: its successor lies in another region");
  });
}

TEST_F(BytecodeTest, VersionsCantReferToAttributesOrTypes) {
  probe->write = [&](DialectBytecodeWriter &writer) { writer.writeType(i32); };
  writeProbe();
  EXPECT_EQ(errors.front(),
            "can't be written as bytecode: the version of dialect 't' refers to attributes or types");
}

/// Writes each type as a record that refers to the type itself.
struct CircularRecords : BytecodeDialectInterface {
  using BytecodeDialectInterface::BytecodeDialectInterface;
  // The record is nothing but a reference to the type it describes, so a reader would need the
  // finished type in order to build it.
  dosk::LogicalResult writeType(Type type, DialectBytecodeWriter &writer) const override {
    writer.writeType(type);
    return dosk::success();
  }
};

TEST_F(BytecodeTest, RecordsThatReferToThemselvesAreRefused) {
  context.getLoadedDialect("builtin")->addInterfaces<CircularRecords>();
  write(makeOp(TypeRange(i32)).get());
  EXPECT_EQ(errors.front(),
            "can't be written as bytecode: a record that a dialect writes itself can't refer to itself");
}

}  // namespace
}  // namespace pyxo
