/*
 * Runs parsing, verification, bytecode conversion, cloning, printing and passes on a context that
 * several threads use. The tests turn on multithreading before they start a thread, and join the
 * threads before they compare what these left behind. In the first two tests the threads run at
 * once, and each writes to its own element of an array, so the results need no lock. In the last
 * test the threads run one after another, because only the order of the runs matters there.
 */
#include <gtest/gtest.h>

#include <thread>

#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/ir/Context.h"
#include "pyxo/ir/DialectRegistry.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/pass/PassManager.h"
#include "pyxo/text/Printer.h"
#include "test-dialect/TestDialect.h"

using namespace pyxo;

namespace {

/// Parses and verifies a text, and converts the program to bytecode and back. Returns the printed program, or
/// an empty text after an error.
std::string readAndWrite(PYXOContext &context, const std::string &text) {
  OwnedOperation module = parseSourceText(&context, "input", text);
  if (!module || failed(verify(module.get())))
    return "";
  dosk::raw_buffer_ostream bytes, printed;
  if (failed(writeBytecode(module.get(), bytes)))
    return "";
  // The assignment destroys the parsed program, so the text printed below can only come from the
  // bytecode.
  module = readBytecode(std::string(bytes.str()), "file", &context);
  if (!module)
    return "";
  printOperation(module.get(), printed);
  return std::string(printed.str());
}

TEST(ThreadsTest, ThreadsLoadTheDialectsOfASharedContext) {
  const std::string texts[] = {
      R"(%0 = "test.op"() : () -> !test.test_rec<a, test_rec<b, test_rec<a>>>)",
      R"(test.with_optional_properties simple = 2 nonTrivialStorage = "text" {a = #test.attr_params<1, 2>})",
      R"(func.func @f(%a: i32) { "test.return"() : () -> () })",
      // These texts are refused.
      R"(test.format_opt_attr_op_a("x"))",
      R"("test.return"() : () -> i32)",
      R"(%0 = "test.op"() : () -> !test.no_such_type)",
  };
  constexpr int threadCount = 4, rounds = 50;
  DialectRegistry registry;
  // This only registers the dialect. Nothing here loads it before the threads start, so their
  // first texts have to do it.
  registry.insert<test::TestDialect>();

  PYXOContext context(registry);
  context.enableMultithreading();
  // Each thread counts its own errors, so a thread can tell whether its latest text caused one
  // while others report theirs. The handler needs no capture for it, because the variable is
  // static.
  static thread_local int errors = 0;
  ScopedDiagnosticHandler handler(context.getDiagEngine(), [](Diagnostic &) {
    ++errors;
    return dosk::success();
  });
  std::vector<std::string> results[threadCount];
  std::vector<std::thread> threads;
  // `results` has a fixed size, so the reference that a thread captures stays valid after the loop
  // moves on. Each thread adds 50 * 6 = 300 texts to its vector.
  for (std::vector<std::string> &result : results)
    threads.emplace_back([&] {
      for (int round = 0; round < rounds; ++round)
        for (const std::string &text : texts) {
          int errorsBefore = errors;
          result.push_back(readAndWrite(context, text));
          // Every failure must report an error.
          EXPECT_EQ(result.back().empty(), errors != errorsBefore) << text;
        }
    });
  for (std::thread &thread : threads)
    thread.join();
  for (const std::vector<std::string> &result : results)
    EXPECT_EQ(result, results[0]);
  // Threads that all failed on everything would also have equal results, so one text that must
  // succeed is checked.
  EXPECT_NE(results[0][0], "");
}

TEST(ThreadsTest, ThreadsVerifyAndCopyOneProgramAtTheSameTime) {
  PYXOContext context;
  context.getOrLoadDialect<test::TestDialect>();
  context.allowUnregisteredDialects();
  context.enableMultithreading();
  for (int round = 0; round < 50; ++round) {
    // `%1` uses `%2` before its definition, and both use `%0`, which is defined after the region.
    // Verifying and cloning must cope with such forward references.
    OwnedOperation module = parseSourceText(&context, "input", R"(
      test.graph_region {
        %1 = "a.user"(%2, %0) : (i32, i32) -> i32
        %2 = "a.user"(%1, %0) : (i32, i32) -> i32
      }
      %0 = "a.value"() : () -> i32)");
    std::string texts[4];
    std::vector<std::thread> threads;
    for (std::string &text : texts)
      threads.emplace_back([&] {
        EXPECT_TRUE(succeeded(verify(module.get())));
        // Each copy belongs to one thread, while `module` is shared by all four. A new copy
        // overwrites `text`, so only the last of the 20 is compared.
        for (int copies = 0; copies < 20; ++copies) {
          OwnedOperation copy(module->clone());
          dosk::raw_buffer_ostream stream;
          printOperation(copy.get(), stream);
          text = std::string(stream.str());
        }
      });
    for (std::thread &thread : threads)
      thread.join();
    // The threads are joined by now, so leaving the test here at the first difference leaves none
    // running.
    for (const std::string &text : texts)
      ASSERT_EQ(text, texts[0]);
  }
}

/// Does nothing, but depends on the test dialect.
struct DependentPass : PassWrapper<DependentPass, OperationPass<>> {
  void getDependentDialects(DialectRegistry &registry) const override {
    registry.insert<test::TestDialect>();
  }
  void runOnOperation() override {}
};

TEST(ThreadsTest, PassesLoadDialectsOnlyInTheThreadThatSharedTheContext) {
  PYXOContext context;
  context.enableMultithreading();
  std::string errors;
  ScopedDiagnosticHandler handler(context.getDiagEngine(), [&](Diagnostic &diagnostic) {
    errors += diagnostic.str();
    return dosk::success();
  });
  // Each call parses an empty program and builds a pass manager in the calling thread, so the runs
  // share nothing but the context.
  auto runPass = [&] {
    OwnedOperation module = parseSourceText(&context, "input", "");
    PassManager passes;
    passes.addPass(std::make_unique<DependentPass>());
    return succeeded(passes.run(module.get()));
  };
  // The order of the three runs matters. The first needs a dialect that isn't loaded yet and
  // fails, the second loads it in the thread that enabled multithreading, and the third succeeds
  // in a new thread because nothing is left to load.
  std::thread([&] { EXPECT_FALSE(runPass()); }).join();
  EXPECT_EQ(errors, "dialect 'test' has to be loaded before several threads run passes");
  EXPECT_TRUE(runPass());
  std::thread([&] { EXPECT_TRUE(runPass()); }).join();
}

}  // namespace
