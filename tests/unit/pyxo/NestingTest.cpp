#include "pyxo/ir/Nesting.h"

#include "SmallDialect.h"
#include "dosk/Stream.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"

namespace pyxo {
namespace {

class NestingTest : public SmallDialectTest<> {
protected:
  NestingTest() { context.allowUnregisteredDialects(); }

  /// Operations with so many regions around the innermost one.
  OwnedOperation makeNest(unsigned regions) {
    OwnedOperation nest(builder.create(location, "x.innermost", ValueRange()));
    for (; regions != 0; --regions) {
      OperationState state(location, "x.holder");
      state.addRegion()->emplaceBlock().push_back(nest.release());
      nest.reset(Operation::create(state));
    }
    return nest;
  }

  static std::string print(Operation *op, bool isGeneric) {
    dosk::raw_buffer_ostream text;
    PrintOptions options;
    options.genericForm = isGeneric;
    printOperation(op, text, options);
    return text.str().str();
  }
  OwnedOperation readBack(Operation *op) {
    dosk::raw_buffer_ostream bytes;
    if (failed(writeBytecode(op, bytes)))
      return nullptr;
    return readBytecode(BytecodeBuffer::own(bytes.str().str()), "test", &context);
  }
  bool isAccepted(const OwnedOperation &program) { return program && succeeded(verify(program.get())); }
};

/// What C++ makes may be of any depth. It can be taken apart and copied; everybody else says what is wrong.
TEST_F(NestingTest, NoDepthExhaustsTheStack) {
  constexpr unsigned levels = 100'000;
  OwnedOperation nest = makeNest(levels);
  OwnedOperation copy(nest->clone());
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
    EXPECT_NE(text.find("{<<nested too deeply>>}"), std::string::npos);
    EXPECT_FALSE(parseSourceText(&context, "test", text));
  }
  nest->emitRemark() << *nest;
}

/// Whatever verifies can be read back in each form; what doesn't has the same depth in each.
TEST_F(NestingTest, RegionsHaveOneLimitInAllForms) {
  for (bool hasModule : {false, true}) {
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

}  // namespace
}  // namespace pyxo
