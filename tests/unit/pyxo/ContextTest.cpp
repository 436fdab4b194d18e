/*
 * Checks how a context loads and finds dialects, operation classes, resources, interface promises
 * and source locations. The tests define small dialects, some with deliberate conflicts, and load
 * them into contexts of their own. Where a conflict ends the process, a death test executes the
 * statement in a child process, so the context of the test itself stays unchanged. Tests with
 * threads enable multithreading on the context before the first thread starts.
 */
#include "pyxo/ir/Context.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "pyxo/dialects/AllDialects.h"
#include "pyxo/dialects/arith/ArithDialect.h"
#include "pyxo/dialects/arith/ArithOps.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/DialectResources.h"
#include "pyxo/ir/SourceBuffer.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/pass/PassManager.h"
#include "pyxo/rewrite/DialectConversion.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "pyxo/text/Parser.h"
#include "tests/unit/pyxo/SmallDialect.h"

namespace pyxo {
namespace {

/// Two dialects whose constructors load each other.
struct SecondDialect;
struct FirstDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "first"; }
  explicit FirstDialect(PYXOContext *context);
};
struct SecondDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "second"; }
  explicit SecondDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<SecondDialect>()) {
    // The constructor of FirstDialect is still running here. A request for that dialect returns
    // null instead of starting a second construction, which would recurse without end.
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
  // A class may be inserted twice. Registration alone loads nothing, so the first lookup below
  // returns null.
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
  // Dialects are listed in the order in which their construction finishes: second is completed
  // inside the constructor of first.
  EXPECT_EQ(names, (std::vector<std::string>{"builtin", "second", "first"}));
}

TEST(ContextTest, LoadsTheDialectOfAnOperationThatIsBuilt) {
  DialectRegistry registry;
  registerAllDialects(registry);
  PYXOContext context(registry);
  OpBuilder builder(&context);
  auto constant = builder.create<arith::ConstantOp>(builder.getUnknownLoc(), builder.getI32IntegerAttr(1));
  ASSERT_TRUE(constant);
  // The builder has no insertion point, so no block owns the operation and the test must destroy
  // it.
  constant->destroy();

  PYXOContext empty;
  EXPECT_DEATH(OpBuilder(&empty).makeState<arith::ConstantOp>(UnknownLoc::get(&empty)),
               "building operation 'arith.constant', whose dialect is not loaded");

  empty.allowUnregisteredDialects();
  OwnedOperation module =
      parseSourceText(&empty, "input", R"("arith.constant"() {value = 1 : i32} : () -> i32)");
  struct Conversion : OpConversionPattern<arith::ConstantOp> {
    using OpConversionPattern::OpConversionPattern;
  };
  // The module holds an arith.constant that is known by name alone. Patterns for its class could
  // never match it, so both drivers end the process instead of quietly changing nothing.
  RewritePatternSet patterns(&empty), conversions(&empty);
  patterns.add<arith::ConstantOp>([](arith::ConstantOp, PatternRewriter &) { return dosk::failure(); });
  conversions.add<Conversion>(&empty);
  const std::string reason = "no loaded dialect has the class of 'arith.constant'";
  EXPECT_DEATH(walkAndApplyPatterns(module.get(), std::move(patterns)), reason);
  EXPECT_DEATH((void)applyPartialConversion(module.get(), ConversionTarget(&empty), std::move(conversions)),
               reason);
}

template <class... Operations>
struct ShopDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "shop"; }
  // Inside the template, the bare name ShopDialect can mean the template as well as this instance.
  // type_identity_t makes it a type, so each list of operations gets its own TypeID.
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

TEST(ContextTest, OperationClassesNeedUniqueNamesWithTheDialectPrefix) {
  PYXOContext context;
  // The extra parentheses keep the comma between the template arguments from splitting the
  // arguments of the macro.
  EXPECT_DEATH((context.getOrLoadDialect<ShopDialect<SellOp, OtherSellOp>>()),
               "two operation classes have the name 'shop.sell'");
  EXPECT_DEATH(context.getOrLoadDialect<ShopDialect<BareOp>>(),
               "the name of class 'sell' doesn't begin with 'shop.'");
}

/// Passes a misspelled namespace to its base class.
struct GardenDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "garden"; }
  // The two names differ by one letter. They are compared when the dialect is loaded, not when it
  // is compiled.
  explicit GardenDialect(PYXOContext *context) : Dialect("gardn", context, TypeID::get<GardenDialect>()) {}
};
struct DottedDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "my.garden"; }
  explicit DottedDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<DottedDialect>()) {}
};

TEST(ContextTest, WrongDialectNamespacesAreRefused) {
  PYXOContext context;
  EXPECT_DEATH(context.getOrLoadDialect<GardenDialect>(),
               "dialect 'garden' gives its base another namespace");
  EXPECT_DEATH(context.getOrLoadDialect<DottedDialect>(), "is one word, not 'my.garden'");
}

/// A dialect with the same name as ArithDialect, and an operation class with the same name as
/// `arith::ConstantOp`.
struct OtherConstant : SmallOp<OtherConstant> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "arith.constant"; }
};
struct OtherDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "arith"; }
  explicit OtherDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<OtherDialect>()) {
    addOperations<OtherConstant>();
  }
};

TEST(ContextTest, OperationsBelongToTheClassThatHasTheirName) {
  PYXOContext context, otherContext;
  context.getOrLoadDialect<arith::ArithDialect>();
  otherContext.getOrLoadDialect<OtherDialect>();
  // The namespace matches the loaded dialect but the class doesn't, so a pointer to the requested
  // class would have the wrong type.
  EXPECT_DEATH(otherContext.getLoadedDialect<arith::ArithDialect>(),
               "two dialects have the namespace 'arith'");

  OwnedOperation module(ModuleOp::create(UnknownLoc::get(&context)));
  OpBuilder builder(&context);
  // The module must own the new operation: the call below returns null, which leaves the caller no
  // handle to destroy it with.
  builder.setInsertionPointToEnd(&module->getRegion(0).front());
  // In this context, the name arith.constant belongs to arith::ConstantOp. The operation is still
  // built and inserted, but it isn't of the requested class, hence the null.
  EXPECT_FALSE(builder.create<OtherConstant>(builder.getUnknownLoc()));
  EXPECT_TRUE(isa<arith::ConstantOp>(&module->getRegion(0).front().back()));

  // The operation belongs to another class than the requested one, so it must not get the properties of the
  // requested class.
  OwnedOperation otherModule(ModuleOp::create(UnknownLoc::get(&otherContext)));
  OpBuilder otherBuilder(&otherContext);
  otherBuilder.setInsertionPointToEnd(&otherModule->getRegion(0).front());
  Attribute one = otherBuilder.getI32IntegerAttr(1);
  EXPECT_FALSE(otherBuilder.create<arith::ConstantOp>(otherBuilder.getUnknownLoc(), one));
  EXPECT_FALSE(otherBuilder.create<arith::ConstantOp>(otherBuilder.getUnknownLoc(),
                                                      TypeRange(otherBuilder.getI32Type()), ValueRange(),
                                                      otherBuilder.getNamedAttr("value", one)));
  Operation &last = otherModule->getRegion(0).front().back();
  EXPECT_TRUE(isa<OtherConstant>(&last));
  EXPECT_EQ(last.getAttr("value"), one);
}

/// Counts the constants of a dialect that the pass itself loads.
struct CountConstants : PassWrapper<CountConstants, OperationPass<>> {
  explicit CountConstants(int &count) : count(count) {}
  // The pass manager loads these dialects before the pass runs. In the test below, this is the
  // moment when operations that were parsed without a class get one.
  void getDependentDialects(DialectRegistry &registry) const override {
    registry.insert<arith::ArithDialect>();
  }
  void runOnOperation() override {
    getOperation()->walk([&](arith::ConstantOp) { ++count; });
  }
  int &count;
};

TEST(ContextTest, OperationsMayBeOlderThanTheirClass) {
  PYXOContext context;
  context.allowUnregisteredDialects();
  CollectedErrors errors(context);
  // The dialect isn't loaded yet, so both constants are parsed by name alone. Once the class is
  // known, value counts as a property, while x, which the class doesn't define, stays a
  // discardable attribute.
  OwnedOperation module = parseSourceText(&context, "test", R"(
    %0 = "arith.constant"() {value = 7 : i32, x} : () -> i32
    %1 = "arith.constant"() {value = 8 : i32} : () -> i32)");
  ASSERT_TRUE(module);
  Block &block = module->getRegion(0).front();
  Operation *op = &block.front();
  OperationName name = op->getName();
  OperationName::Impl *olderModel = name.getImpl();
  RewritePatternSet patterns(&context);
  patterns.add("arith.constant", [](Operation *, PatternRewriter &) { return dosk::failure(); });
  // Frozen before the class is loaded. The lookup after the pass must still find the pattern under
  // the same name.
  FrozenRewritePatternSet olderPatterns(std::move(patterns));
  int count = 0;
  PassManager passes;
  passes.addPass(std::make_unique<CountConstants>(count));
  EXPECT_TRUE(succeeded(passes.run(module.get()))) << errors.front();
  EXPECT_EQ(count, 2);
  EXPECT_EQ(OperationName("arith.constant", &context), name);
  // The printer may still use the older model, if a verifier that it calls loads the dialect.
  EXPECT_FALSE(olderModel->isRegistered());
  EXPECT_EQ(olderPatterns.getPatternsFor(name).size(), 1u);

  // The properties of the operation are created when a thread first needs them.
  Attribute seven = IntegerAttr::get(IntegerType::get(&context, 32), 7);
  context.enableMultithreading();
  std::atomic<int> found = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([&, i] {
      // Odd threads read value through the class. Even threads expect x as the single discardable
      // attribute and find value by its name. Both kinds of access need the properties, so the
      // threads may compete to create them.
      found += i % 2 ? cast<arith::ConstantOp>(op).getValueAttr() == seven
                     : op->getDiscardableAttrs().size() == 1 && op->getAttr("value") == seven;
    });
  for (std::thread &thread : threads)
    thread.join();
  EXPECT_EQ(found, 4);

  OwnedOperation copy(op->clone());
  EXPECT_EQ(copy->getAttrDictionary(), op->getAttrDictionary());
  // Clearing the discardable attributes drops x but not value, which is a property, so one
  // attribute remains. Removing value itself at the end leaves a constant that the verifier
  // refuses.
  op->setDiscardableAttrs(DictionaryAttr::get(&context));
  EXPECT_EQ(op->getAttrs().size(), 1u);
  block.back().setDiscardableAttrs(DictionaryAttr::get(&context));
  EXPECT_EQ(block.back().getAttrs().size(), 1u);
  block.back().removeAttr("value");
  EXPECT_TRUE(failed(verify(module.get())));
}

TEST(ContextTest, ReplacedResourcesStayReadable) {
  int released = 0;
  auto makeBlob = [&] {
    // The counter is declared before the manager, so it still exists when the manager releases its
    // blobs.
    return AsmResourceBlob("abc", 1, [&](const char *, size_t, size_t) { ++released; });
  };
  {
    DialectResourceBlobManager resources;
    auto &entry = resources.insert("key", makeBlob());
    const AsmResourceBlob *old = entry.getBlob();
    // The replaced blob isn't released yet, because pointers to it, such as old, may still be in
    // use. Both blobs go with the manager at the end of the scope, hence the 2.
    resources.update("key", makeBlob());
    EXPECT_NE(entry.getBlob(), old);
    EXPECT_EQ(released, 0);
  }
  EXPECT_EQ(released, 2);
}

TEST(ContextTest, PromisesEndWhenTheInterfaceIsAdded) {
  PYXOContext context;
  Type type = IntegerType::get(&context, 32);
  EXPECT_FALSE(type.hasPromiseOrImplementsInterface<ShapedType>());
  TypeID interfaceID = ShapedType::getInterfaceID();
  dialect_extension_detail::addPromisedInterface(type.getDialect(), type.getTypeID(), interfaceID);
  EXPECT_TRUE(type.hasPromiseOrImplementsInterface<ShapedType>());
  EXPECT_FALSE(isa<ShapedType>(type));
  // Removes the promise without adding an implementation, so the query is false again. The isa
  // check before it shows that a promise alone doesn't make the type a ShapedType.
  dialect_extension_detail::handleAdditionOfUndefinedPromisedInterface(type.getDialect(), type.getTypeID(),
                                                                       interfaceID);
  EXPECT_FALSE(type.hasPromiseOrImplementsInterface<ShapedType>());
}

TEST(ContextTest, SourceLocationsConvertToAttributes) {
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
  // Mixes characters of one and two bytes: 1667 + 2 * 3333 = 8333 bytes for 5000 columns. The
  // column can't be derived from the byte offset by a fixed factor.
  for (int i = 0; i < 5000; ++i)
    line += i % 3 ? "é" : "e";
  SourceBuffer &wide = SourceBuffer::add(&context, "file", "\n" + line);
  EXPECT_EQ(wide.getLineAndColumn(1 + line.size()).column, 5001u);
}

TEST(ContextTest, StoresTextsFromSeveralThreads) {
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
        // Offset 1 is the end of the one-character text. It must still lead back to this buffer
        // and not to a neighbour that another thread has added.
        found += &SourceBuffer::get(added.at(1)) == &added;
      }
    });
  for (std::thread &thread : threads)
    thread.join();
  EXPECT_EQ(found, threadCount * textCount);
}

TEST(ContextTest, FusesASingleLocationOnlyWithMetadata) {
  PYXOContext context;
  Location a = FileLineColLoc::get(&context, "file", 1, 1);
  Location b = NameLoc::get(StringAttr::get(&context, "b"));
  Attribute why = StringAttr::get(&context, "why");
  EXPECT_EQ(FusedLoc::get(&context, a), a);
  // Two equal locations fuse into the location itself, which stays a source position and isn't
  // turned into an attribute.
  Location source = SourceBuffer::add(&context, "file", "text").at(2);
  EXPECT_TRUE(FusedLoc::get(&context, {source, source}).isSourcePosition()) << "diagnostics show its line";
  auto both = cast<FusedLoc>(FusedLoc::get(&context, {b, a}).getAttribute());
  EXPECT_EQ(both.getLocations(), dosk::ArrayRef<LocationAttr>({b, a}));
  auto one = cast<FusedLoc>(FusedLoc::get(&context, a, why).getAttribute());
  EXPECT_EQ(one.getMetadata(), why);
}

}  // namespace
}  // namespace pyxo
