/*
 * Sends deeply nested regions, attributes and types through the verifier, the bytecode, the
 * printer and the parser, and checks that all of them draw the line at the same depth. The helpers
 * build a nest or wrap an attribute at random, and pass the program on as text or bytes. A refused
 * program shows up as a null result or a failed verification, and its message collects in the
 * fixture's `errors`, which tests clear before they look at the next program.
 */
#include "pyxo/ir/Nesting.h"

#include <random>

#include "SmallDialect.h"
#include "dosk/Stream.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/SubElements.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"

namespace pyxo {
namespace {

// Holds the builders and round trips that the tests share. Operations such as `x.holder` are in no
// registered dialect, so the constructor has to allow them.
class NestingTest : public SmallDialectTest<> {
protected:
  NestingTest() { context.allowUnregisteredDialects(); }

  /// Creates an operation inside of `regions` nested regions.
  OwnedOperation makeNest(unsigned regions) {
    // Builds from the inside out in a loop, so the depth costs no stack. With `regions` = 2 the
    // result is a holder in a holder around the innermost operation: three operations.
    OwnedOperation nest(builder.create(location, "x.innermost", ValueRange()));
    for (; regions != 0; --regions) {
      OperationState state(location, "x.holder");
      // `release` gives up the ownership before the block takes it; otherwise the operation would
      // have two owners.
      state.addRegion()->emplaceBlock().push_back(nest.release());
      nest.reset(Operation::create(state));
    }
    return nest;
  }

  static std::string print(Operation *op, bool isGeneric) {
    dosk::raw_buffer_ostream text;
    PrintOptions options;
    options.genericForm = isGeneric;
    // `wrap` can put the nesting into a location, which gets into the text only with this option.
    options.locations = true;
    printOperation(op, text, options);
    return text.str().str();
  }
  // Returns null if the writer refuses `op`, so `isAccepted` treats a refusal by the writer like
  // one by the reader.
  OwnedOperation readBack(Operation *op) {
    dosk::raw_buffer_ostream bytes;
    if (failed(writeBytecode(op, bytes)))
      return nullptr;
    return readBytecode(bytes.str().str(), "test", &context);
  }
  bool isAccepted(const OwnedOperation &program) { return program && succeeded(verify(program.get())); }

  /// Returns an attribute that contains `inner`, directly or in a type. If the random choice doesn't fit
  /// `inner`, returns `inner`.
  Attribute wrap(Attribute inner) {
    // Null unless `inner` is a type, which cases 4 and 5 need.
    auto type = dyn_cast<TypeAttr>(inner);
    switch (random() % 7) {
    case 0:
      return builder.getArrayAttr({builder.getUnitAttr(), inner});
    case 1:
      return builder.getDictionaryAttr(NamedAttribute(builder.getStringAttr("a"), inner));
    case 2:
      return TypeAttr::get(RankedTensorType::get({2, 3}, i32, inner));
    case 3:
      return FusedLoc::get(&context, {UnknownLoc::get(&context)}, inner);
    case 4:
      return type ? TypeAttr::get(TupleType::get(&context, {f32, type.getValue()})) : inner;
    case 5:
      return type ? TypeAttr::get(FunctionType::get(&context, {type.getValue()}, {f32})) : inner;
    default:
      auto place = dyn_cast<LocationAttr>(inner);
      return place ? NameLoc::get(builder.getStringAttr("a"), place) : inner;
    }
  }

  // The default case is only reached by 6, as the remainders are 0 to 6. The fixed seed gives each
  // run the same choices.
  std::mt19937 random{1};
};

/// C++ code can create nested regions of any depth. They can be walked, copied and destroyed. The verifier
/// and the bytecode writer refuse them, and the printer omits the innermost ones.
TEST_F(NestingTest, NoDepthOfRegionsExhaustsTheStack) {
  constexpr unsigned levels = 100'000;
  OwnedOperation nest = makeNest(levels);
  OwnedOperation copy(nest->clone());
  // Both walks add to one counter. Each visits 100,000 holders and the innermost operation, so the
  // sum is 2 * 100,001 = 200,002.
  unsigned count = 0;
  copy->walk<WalkOrder::PreOrder>([&](Operation *) { ++count; });
  copy->walk([&](Operation *) { ++count; });
  EXPECT_EQ(count, 2 * (levels + 1));
  copy->dropAllReferences();
  copy.reset();

  EXPECT_TRUE(failed(verify(nest.get())));
  EXPECT_EQ(errors.back(), "'x.holder' op has regions that are nested too deeply");
  EXPECT_FALSE(readBack(nest.get()));
  EXPECT_EQ(errors.back(), "can't be written as bytecode: its regions are nested too deeply");
  for (bool isGeneric : {false, true}) {
    std::string text = print(nest.get(), isGeneric);
    // The marker replaces the omitted regions and is no valid source text, so the parser must
    // refuse the result.
    EXPECT_NE(text.find("{<<nested too deeply>>}"), std::string::npos);
    EXPECT_FALSE(parseSourceText(&context, "test", text));
  }
  nest->emitRemark() << *nest;
}

/// Each level contains the next level twice, so the innermost attribute occurs 2^100 times.
TEST_F(NestingTest, SharedPartsAreVisitedOnce) {
  auto nest = [&](Attribute innermost) {
    // Each round adds one array with two references to the previous one, so 100 arrays stand for
    // the whole nest.
    for (int level = 0; level < 100; ++level)
      innermost = builder.getArrayAttr({innermost, innermost});
    return innermost;
  };
  Attribute text = builder.getStringAttr("a"), unit = builder.getUnitAttr();
  int seen = 0;
  // Null means to look into the parts, while an attribute is the replacement. With one visit per
  // attribute, only 100 of the 999 null answers are used. If each occurrence were visited, they
  // would run out and the comparison would fail.
  auto replace = [&](Attribute part) { return part == text ? unit : ++seen < 1000 ? Attribute() : part; };
  EXPECT_EQ(detail::replaceAttributes(nest(text), replace), nest(unit));
}

TEST_F(NestingTest, NoDepthOfAttributesAndTypesExhaustsTheStack) {
  Attribute deep = builder.getUnitAttr();
  Type type = i32;
  Attribute place = UnknownLoc::get(&context);
  for (int level = 0; level < 100'000; ++level) {
    deep = builder.getArrayAttr({deep});
    type = FunctionType::get(&context, {type}, {});
    place = NameLoc::get(builder.getStringAttr("a"), cast<LocationAttr>(place));
  }
  EXPECT_EQ(detail::replaceAttributes(deep, [](Attribute) { return Attribute(); }), deep);
  // The chain of names ends in an unknown location, so the search has to go through all levels and
  // finds nothing.
  EXPECT_EQ(findFilePosition(cast<LocationAttr>(place)), std::nullopt);
  auto getComplaint = [&](OwnedOperation op) {
    errors.clear();
    EXPECT_TRUE(failed(verify(op.get())));
    // The verifier's message is copied here, before `readBack` adds the one of the writer.
    std::string complaint = errors.front();
    EXPECT_FALSE(readBack(op.get()));
    EXPECT_NE(errors.back().find("can't be written as bytecode"), std::string::npos);
    EXPECT_NE(print(op.get(), false).find("<<nested too deeply>>"), std::string::npos);
    return complaint;
  };
  OwnedOperation holder(builder.create(location, "x.a", ValueRange()));
  holder->setAttr("a", deep);
  EXPECT_EQ(getComplaint(std::move(holder)), "'x.a' op has an attribute that is nested too deeply");
  EXPECT_EQ(getComplaint(OwnedOperation(builder.create(location, "x.a", ValueRange(), {type}))),
            "'x.a' op has a type that is nested too deeply");
}

#ifndef __SANITIZE_ADDRESS__  // The sanitizers would make this take 16 seconds instead of one.
/// A few nested attributes can stand for more text than any memory can hold; the printer refuses them. Many
/// equal attributes are printed as long as the text is small enough.
TEST_F(NestingTest, ExponentiallyLongTextIsNotPrinted) {
  Attribute doubled = builder.getI32IntegerAttr(1);
  for (int level = 0; level < 60; ++level)
    doubled = builder.getArrayAttr({doubled, doubled});
  OwnedOperation program(builder.create(location, "x.a", ValueRange()));
  program->setAttr("a", doubled);
  // 2^60 numbers, but only 60 levels: the depth is fine, and just the length of the text is not.
  EXPECT_TRUE(isAccepted(program));
  print(program.get(), false);
  ASSERT_EQ(errors.size(), 1u);
  EXPECT_EQ(errors.front(), "'x.a' op has an attribute or type that is too large to be printed");

  // One row of 250 elements is referred to 10,000 times, which makes 2.5 million elements in the
  // text but only two arrays in memory.
  dosk::SmallVector<Attribute> row(250, builder.getUnitAttr());
  dosk::SmallVector<Attribute> equalRows(10'000, builder.getArrayAttr(row));
  program->setAttr("a", builder.getArrayAttr(equalRows));
  errors.clear();
  EXPECT_TRUE(isAccepted(parseSourceText(&context, "test", print(program.get(), false))));
}
#endif

/// The verifier, the bytecode and both forms of text accept the same depth.
TEST_F(NestingTest, RegionsHaveOneLimitInAllForms) {
  for (bool hasModule : {false, true}) {
    // Goes from one below the limit to two above it, so two depths are accepted and two refused.
    // The region of a surrounding module doesn't count: the limit is the same with it.
    for (unsigned regions = detail::deepestNesting - 1; regions <= detail::deepestNesting + 2; ++regions) {
      OwnedOperation program = makeNest(regions);
      if (hasModule) {
        ModuleOp module = ModuleOp::create(location);
        module->getRegion(0).front().push_back(program.release());
        program.reset(module);
      }
      bool isAllowed = regions <= detail::deepestNesting;
      EXPECT_EQ(isAccepted(program), isAllowed) << regions;
      EXPECT_EQ(isAccepted(readBack(program.get())), isAllowed) << regions;
      for (bool isGeneric : {false, true})
        EXPECT_EQ(isAccepted(parseSourceText(&context, "test", print(program.get(), isGeneric))), isAllowed)
            << regions;
      EXPECT_EQ(errors.empty(), isAllowed);
      errors.clear();
    }
  }
}

TEST_F(NestingTest, AttributesAndTypesHaveOneLimitInAllForms) {
  unsigned counts[2] = {};
  for (int round = 0; round < 300; ++round) {
    // Picks a depth between three levels below the limit and two above it.
    unsigned levels = detail::deepestNesting - 3 + random() % 6;
    Attribute value = builder.getI32IntegerAttr(1);
    // Goes by the measured depth, not by a number of rounds, because `wrap` may return its
    // argument unchanged.
    while (value.getLevels() < levels)
      value = wrap(value);
    auto type = dyn_cast<TypeAttr>(value);
    auto place = dyn_cast<LocationAttr>(value);
    // A location becomes that of the operation, and a type becomes the type of its result.
    OwnedOperation program(builder.create(place ? Location(place) : location, "x.a", ValueRange(),
                                          {type ? type.getValue() : i32}));
    // Other attributes are always stored as `a`. A type is stored there in about half of the
    // cases, in addition to the result type.
    if (!place && (!type || random() % 2))
      program->setAttr("a", value);
    errors.clear();
    // The verifier's answer is the reference here; the bytecode and both forms of text must agree
    // with it.
    bool isAllowed = isAccepted(program);
    ++counts[isAllowed];
    EXPECT_EQ(isAccepted(readBack(program.get())), isAllowed) << errors.back();
    for (bool isGeneric : {false, true})
      EXPECT_EQ(isAccepted(parseSourceText(&context, "test", print(program.get(), isGeneric))), isAllowed)
          << errors.back();
    EXPECT_EQ(errors.empty(), isAllowed);
  }
  // The random depths must fall on both sides of the limit often enough, or the comparisons would
  // prove little.
  EXPECT_GT(std::min(counts[0], counts[1]), 50u);
}

}  // namespace
}  // namespace pyxo
