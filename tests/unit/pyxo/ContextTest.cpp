#include "pyxo/ir/Context.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "pyxo/dialects/AllDialects.h"
#include "pyxo/dialects/arith/ArithOps.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/SourceBuffer.h"

namespace pyxo {
namespace {

/// Two dialects that need each other.
struct SecondDialect;
struct FirstDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "first"; }
  explicit FirstDialect(PYXOContext *context);
};
struct SecondDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "second"; }
  explicit SecondDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<SecondDialect>()) {
    EXPECT_TRUE(context->isDialectLoading("first"));
    EXPECT_EQ(context->getOrLoadDialect("first"), nullptr);
  }
};
FirstDialect::FirstDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<FirstDialect>()) {
  context->getOrLoadDialect<SecondDialect>();
}

TEST(ContextTest, LoadsDialectsWhenTheirPrefixIsNeeded) {
  DialectRegistry registry;
  registry.insert<FirstDialect, SecondDialect, FirstDialect>();
  PYXOContext context(registry);
  EXPECT_EQ(context.getLoadedDialect("first"), nullptr);
  Dialect *first = context.getOrLoadDialect("first");
  ASSERT_NE(first, nullptr);
  EXPECT_EQ(context.getOrLoadDialect<FirstDialect>(), first);
  EXPECT_FALSE(context.isDialectLoading("first"));
  EXPECT_EQ(context.getOrLoadDialect("third"), nullptr);

  std::vector<std::string> names;
  for (Dialect *dialect : context.getLoadedDialects())
    names.push_back(dialect->getNamespace().str());
  EXPECT_EQ(names, (std::vector<std::string>{"builtin", "second", "first"}));
}

TEST(ContextTest, LoadsTheDialectOfAnOperationThatIsBuilt) {
  DialectRegistry registry;
  registerAllDialects(registry);
  PYXOContext context(registry);
  OpBuilder builder(&context);
  auto constant = builder.create<arith::ConstantOp>(builder.getUnknownLoc(), builder.getI32IntegerAttr(1));
  ASSERT_TRUE(constant);
  constant->destroy();

  PYXOContext empty;
  EXPECT_DEATH(OpBuilder(&empty).makeState<arith::ConstantOp>(UnknownLoc::get(&empty)),
               "building operation 'arith.constant', whose dialect is not loaded");
}

template <class... Operations>
struct ShopDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "shop"; }
  explicit ShopDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<std::type_identity_t<ShopDialect>>()) {
    addOperations<Operations...>();
  }
};
struct SellOp : Op<SellOp> {
  using Op::Op;
  static dosk::StringRef getOperationName() { return "shop.sell"; }
};
struct OtherSellOp : Op<OtherSellOp> {
  using Op::Op;
  static dosk::StringRef getOperationName() { return "shop.sell"; }
};
struct BareOp : Op<BareOp> {
  using Op::Op;
  static dosk::StringRef getOperationName() { return "sell"; }
};

TEST(ContextTest, OperationClassesHaveNamesOfTheirOwn) {
  PYXOContext context;
  EXPECT_DEATH((context.getOrLoadDialect<ShopDialect<SellOp, OtherSellOp>>()),
               "two operation classes have the name 'shop.sell'");
  EXPECT_DEATH(context.getOrLoadDialect<ShopDialect<BareOp>>(),
               "the name of class 'sell' doesn't begin with 'shop.'");
}

/// Misspells its own namespace.
struct GardenDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "garden"; }
  explicit GardenDialect(PYXOContext *context) : Dialect("gardn", context, TypeID::get<GardenDialect>()) {}
};
struct DottedDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "my.garden"; }
  explicit DottedDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<DottedDialect>()) {}
};

TEST(ContextTest, DialectsAreFoundByTheirNamespace) {
  PYXOContext context;
  EXPECT_DEATH(context.getOrLoadDialect<GardenDialect>(),
               "dialect 'garden' gives its base another namespace");
  EXPECT_DEATH(context.getOrLoadDialect<DottedDialect>(), "is one word, not 'my.garden'");
}

TEST(ContextTest, PromisedInterfacesCountUntilTheyAreThere) {
  PYXOContext context;
  Type type = IntegerType::get(&context, 32);
  EXPECT_FALSE(type.hasPromiseOrImplementsInterface<ShapedType>());
  TypeID interfaceID = ShapedType::getInterfaceID();
  dialect_extension_detail::addPromisedInterface(type.getDialect(), type.getTypeID(), interfaceID);
  EXPECT_TRUE(type.hasPromiseOrImplementsInterface<ShapedType>());
  EXPECT_FALSE(isa<ShapedType>(type));
  dialect_extension_detail::handleAdditionOfUndefinedPromisedInterface(type.getDialect(), type.getTypeID(),
                                                                       interfaceID);
  EXPECT_FALSE(type.hasPromiseOrImplementsInterface<ShapedType>());
}

TEST(ContextTest, SourcePlacesBecomeAttributesOnRequest) {
  PYXOContext context;
  SourceBuffer &buffer = SourceBuffer::add(&context, "file", "ab\n\ncde");
  const std::tuple<uint64_t, unsigned, unsigned> places[] = {
      {0, 1, 1}, {2, 1, 3}, {3, 2, 1}, {5, 3, 2}, {7, 3, 4}};
  for (auto [offset, line, column] : places) {
    Location location = buffer.at(offset);
    EXPECT_EQ(location, Location(FileLineColLoc::get(&context, "file", line, column))) << offset;
    EXPECT_EQ(location.getContext(), &context);
  }
  EXPECT_EQ(buffer.getLine(1), "ab");
  EXPECT_EQ(buffer.getLine(2), "");
  EXPECT_EQ(buffer.getLine(3), "cde");
  EXPECT_EQ(buffer.getLine(4), "");
}

TEST(ContextTest, ColumnsCountCharacters) {
  PYXOContext context;
  SourceBuffer &marked = SourceBuffer::add(&context, "file", "\uFEFFab\né\u20ACx");
  for (auto [offset, line, column] : {std::tuple{0, 1u, 1u},
                                      {3, 1u, 1u},
                                      {4, 1u, 2u},
                                      {6, 2u, 1u},
                                      {8, 2u, 2u},
                                      {11, 2u, 3u},
                                      {12, 2u, 4u}})
    EXPECT_EQ(marked.at(static_cast<uint64_t>(offset)),
              Location(FileLineColLoc::get(&context, "file", line, column)))
        << offset;
  EXPECT_EQ(marked.getLine(1), "ab");

  std::string line;
  for (int i = 0; i < 5000; ++i)
    line += i % 3 ? "é" : "e";
  SourceBuffer &wide = SourceBuffer::add(&context, "file", "\n" + line);
  EXPECT_EQ(wide.getLineAndColumn(1 + line.size()).column, 5001u);
}

TEST(ContextTest, KeepsTheTextsOfSeveralThreads) {
  PYXOContext context;
  context.enableMultithreading();
  constexpr int threadCount = 4, textCount = 1000;
  std::atomic<int> found = 0;
  std::vector<std::thread> threads;
  for (int thread = 0; thread < threadCount; ++thread)
    threads.emplace_back([&context, &found, thread] {
      for (int text = 0; text < textCount; ++text) {
        std::string name = std::to_string(thread) + "." + std::to_string(text);
        SourceBuffer &added = SourceBuffer::add(&context, name, "x");
        found += &SourceBuffer::get(added.at(1)) == &added;
      }
    });
  for (std::thread &thread : threads)
    thread.join();
  EXPECT_EQ(found, threadCount * textCount);
}

TEST(ContextTest, FusesOnlyWhatIsMoreThanOne) {
  PYXOContext context;
  Location a = FileLineColLoc::get(&context, "file", 1, 1);
  Location b = NameLoc::get(StringAttr::get(&context, "b"));
  Attribute why = StringAttr::get(&context, "why");
  EXPECT_EQ(FusedLoc::get(&context, a), a);
  auto both = cast<FusedLoc>(FusedLoc::get(&context, {b, a}).getAttribute());
  EXPECT_EQ(both.getLocations(), dosk::ArrayRef<LocationAttr>({b, a}));
  auto one = cast<FusedLoc>(FusedLoc::get(&context, a, why).getAttribute());
  EXPECT_EQ(one.getMetadata(), why);
}

}  // namespace
}  // namespace pyxo
