/*
 * Runs pipelines of tiny passes over small programs and checks which operations are reached, in
 * what order and with which options, and what error comes out when a pipeline, a pass or a program
 * is wrong. The passes append text to the global `visited`, so its size also tells how far a
 * pipeline got. Pipelines written as text go through the fixture's run(), which finds passes by
 * their registered arguments; other tests build a PassManager themselves to choose the context,
 * the pass object or the program.
 */
#include "pyxo/pass/PassManager.h"

#include <gtest/gtest.h>

#include <thread>

#include "dosk/Stream.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"

using namespace pyxo;

namespace {

/// A minimal operation class, to which a pass can be restricted.
struct Inner {
  static dosk::StringRef getOperationName() { return "t.inner"; }
  explicit Inner(Operation *op) : op(op) {}
  operator Operation *() const { return op; }
  Operation *op;
};

// Shared by the passes of all tests and not guarded by a lock. The test with several threads
// therefore uses Break, which does not touch it.
std::vector<std::string> visited;

enum class Mode { Plain, Loud };

/// Records each visited operation with the options of the pass, as "OPERATION MODE ROUNDS WORD".
struct Visit : PassWrapper<Visit, OperationPass<>> {
  dosk::StringRef getArgument() const override { return "visit"; }
  void runOnOperation() override {
    std::string text = getOperation()->getName().getStringRef();
    if (StringAttr name = getOperation()->getAttrOfType<StringAttr>("name"))
      text += ":" + name.getValue().str();
    // The expected records depend on the options coming in the order of their declaration: mode,
    // rounds and word with their defaults give "plain 3 -".
    for (PassOptionBase *option : getOptions())
      text += " " + option->getValueText();
    visited.push_back(text);
  }

  Option<Mode> mode{*this, "mode", "", Mode::Plain, {{"plain", Mode::Plain, ""}, {"loud", Mode::Loud, ""}}};
  Option<int32_t> rounds{*this, "rounds", "", 3};
  Option<std::string> word{*this, "word", "", "-"};
};

// Takes one string from its constructor and another from an option, so a test can see that clone()
// carries over both. Without an argument, it must be added as an object.
struct Greet : PassWrapper<Greet, OperationPass<>> {
  explicit Greet(std::string greeting) : greeting(std::move(greeting)) {}
  void runOnOperation() override { visited.push_back(greeting + " " + name.getValue()); }

  std::string greeting;
  Option<std::string> name{*this, "name", ""};
};

struct VisitInner : PassWrapper<VisitInner, OperationPass<Inner>> {
  dosk::StringRef getArgument() const override { return "visit-inner"; }
  void runOnOperation() override { visited.push_back("inner"); }
};

// Emits no diagnostic, so the pass manager has to supply the message.
struct FailSilently : PassWrapper<FailSilently, OperationPass<>> {
  dosk::StringRef getArgument() const override { return "fail"; }
  void runOnOperation() override { signalPassFailure(); }
};

// Fails before a pass has run: the whole pipeline is initialized first, so even a `visit` in front
// of this pass records nothing.
struct NeverReady : PassWrapper<NeverReady, OperationPass<>> {
  dosk::StringRef getArgument() const override { return "never-ready"; }
  dosk::LogicalResult initialize(PYXOContext *) override { return dosk::failure(); }
  void runOnOperation() override { visited.push_back("never"); }
};

/// The errors that this thread has reported.
thread_local std::vector<std::string> errorsOfThread;

/// Leaves an operand without a value.
struct Break : PassWrapper<Break, OperationPass<>> {
  // The default lets the registration create the pass without arguments. Threads pass their own
  // word, by which a message can be matched to its thread.
  explicit Break(std::string argument = "break") : argument(std::move(argument)) {}
  dosk::StringRef getArgument() const override { return argument; }
  void runOnOperation() override { getOperation()->setOperands(ValueRange(Value())); }
  std::string argument;
};

struct Forgetful : PassWrapper<Forgetful, OperationPass<>> {
  void runOnOperation() override {}
  Option<bool> loud{*this, "loud", ""};
};
// Inherits the option `loud` and declares a second one of that name, so constructing it already
// ends the program.
struct Repetitive : Forgetful {
  Option<bool> loudAgain{*this, "loud", ""};
};

class PassManagerTest : public testing::Test {
protected:
  static void SetUpTestSuite() {
    PassRegistration<Visit>();
    PassRegistration<VisitInner>();
    PassRegistration<FailSilently>();
    PassRegistration<NeverReady>();
    PassRegistration<Break>();
  }

  /// Runs a pipeline and returns the records of its passes. If the pipeline is wrong or a pass fails, returns
  /// the error.
  std::vector<std::string> run(dosk::StringRef pipeline) {
    PYXOContext context;
    context.allowUnregisteredDialects();
    // Holds the last message. A broken program is reported twice, first by the verifier and then
    // with the name of the pass, and run() returns the second.
    std::string complaint;
    ScopedDiagnosticHandler handler(context.getDiagEngine(), [&](Diagnostic &diagnostic) {
      complaint = diagnostic.str();
      return dosk::success();
    });
    OwnedOperation module = parseSourceText(&context, "input", R"(
      "t.inner"() {name = "a"} : () -> ()
      "t.outer"() ({
        "t.inner"() ({ "t.inner"() {name = "c"} : () -> () }) {name = "b"} : () -> ()
      }) : () -> ())");

    // Not cleared again on failure, so a caller can count the records made before the pipeline
    // stopped.
    visited.clear();
    PassManager passes;
    auto complain = [&](dosk::StringRef message) {
      complaint = message;
      return dosk::failure();
    };
    if (failed(passes.addPipeline(pipeline, complain)) || failed(passes.run(module.get())))
      return {complaint};
    return visited;
  }
};

}  // namespace

TEST_F(PassManagerTest, RunsPassesOnTheirAnchors) {
  using List = std::vector<std::string>;
  EXPECT_EQ(run(""), List());
  EXPECT_EQ(run("visit"), List({"builtin.module plain 3 -"}));
  // Inner operations come before the ones around them: c is nested in b and is visited first.
  EXPECT_EQ(run("t.inner(visit)"),
            List({"t.inner:a plain 3 -", "t.inner:c plain 3 -", "t.inner:b plain 3 -"}));
  // Within t.outer, `visit` finishes c and b before `visit-inner` starts, and a is left out
  // because it lies outside. The quotes keep the comma and the brace in the value of `word`.
  EXPECT_EQ(
      run("t.outer ( t.inner(visit{rounds=1}, visit-inner) ), visit{ word='x, }' mode=loud }"),
      List({"t.inner:c plain 1 -", "t.inner:b plain 1 -", "inner", "inner", "builtin.module loud 3 x, }"}));
  EXPECT_EQ(run("t.inner(t.inner(visit))"), List({"t.inner:c plain 3 -"}));
}

TEST_F(PassManagerTest, RefusesWrongPipelines) {
  // Some messages quote the text from the point where reading stopped: (visit)) for the doubled
  // parenthesis, and nothing after the final comma of `visit,`.
  struct {
    dosk::StringRef pipeline, complaint;
  } cases[] = {
      {"nobody", "there is no pass 'nobody'"},
      {"visit-inner", "'visit-inner' does not run on 'builtin.module': write t.inner(visit-inner)"},
      {"t.inner(visit", "'t.inner(' in the pipeline is never closed"},
      {"visit)", "')' in the pipeline closes nothing"},
      {"visit,", "expected the name of a pass in the pipeline before ''"},
      {"t.inner((visit))", "expected the name of a pass in the pipeline before '(visit))'"},
      {"visit visit", "expected ',' in the pipeline before 'visit'"},
      {"visit{rounds=1", "the options of 'visit' are never closed by '}'"},
      {"visit{depth=1}", "'visit' has no option 'depth'"},
      {"visit{rounds=many}", "option 'rounds' of 'visit' does not take 'many': it is of type integer"},
      {"visit{mode=Loud}", "option 'mode' of 'visit' does not take 'Loud': it is of type plain|loud"},
      {"visit{rounds}", "options of 'visit' are written NAME=VALUE, not 'rounds'"},
  };
  for (const auto &[pipeline, complaint] : cases)
    EXPECT_EQ(run(pipeline), std::vector<std::string>{complaint}) << pipeline;
}

TEST_F(PassManagerTest, ExplainsWhyAPassIsMissing) {
  PassManager passes;
  // An unknown argument yields a null pass, which ends the program here. In a pipeline text, an
  // unknown name is an ordinary error.
  EXPECT_DEATH(passes.addPass(createRegisteredPass("unheard-of")), "adding a null pass");
}

TEST_F(PassManagerTest, RefusesPassesWithoutArgumentOrWithDuplicateOptions) {
  // The statement runs in a child process, so the registry of this process stays as it was.
  EXPECT_DEATH(PassRegistration<Forgetful>(), "Forgetful', which has no argument");
  EXPECT_DEATH(Repetitive(), "a pass has two options with the name 'loud'");
}

/// After a parse error, a caller might run the passes on the null operation.
TEST_F(PassManagerTest, FailsOnANullOperation) {
  PassManager passes;
  passes.addPass(std::make_unique<Visit>());
  EXPECT_TRUE(failed(passes.run(nullptr)));
  EXPECT_TRUE(failed(verify(nullptr)));
  // The bytecode writer and the printer share this stream, so the final comparison also shows that
  // the failed write put nothing into it.
  dosk::raw_buffer_ostream stream;
  EXPECT_TRUE(failed(writeBytecode(nullptr, stream)));
  printOperation(nullptr, stream);
  EXPECT_EQ(stream.str(), "<<null operation>>\n");
}

TEST_F(PassManagerTest, RunsPassesOnlyOnVerifiedPrograms) {
  // Unregistered dialects are not allowed here, so the text can be parsed but the operation fails
  // verification.
  PYXOContext context;
  std::vector<std::string> errors;
  ScopedDiagnosticHandler handler(context.getDiagEngine(), [&](Diagnostic &diagnostic) {
    errors.push_back(diagnostic.str());
    return dosk::success();
  });
  OwnedOperation module = parseSourceText(&context, "input", "\"t.unknown\"() : () -> ()");
  PassManager passes;
  passes.addPass(std::make_unique<Visit>());
  visited.clear();
  EXPECT_TRUE(failed(passes.run(module.get())));
  EXPECT_EQ(visited.size(), 0u);
  EXPECT_EQ(errors, std::vector<std::string>{"'t.unknown' op is of no registered dialect"});
  // Skips the check in front of the first pass. Visit runs once, and the run still fails because
  // the program is checked again after the pass.
  EXPECT_TRUE(failed(passes.run(module.get(), /*isVerified=*/true)));
  EXPECT_EQ(visited.size(), 1u);
}

TEST_F(PassManagerTest, RefusesAnOperationThatThePassDoesNotAccept) {
  PYXOContext context;
  std::string error;
  ScopedDiagnosticHandler handler(context.getDiagEngine(), [&](Diagnostic &diagnostic) {
    error = diagnostic.str();
    return dosk::success();
  });
  // The anchor matches VisitInner, so the pass can be added; the mismatch shows when the manager
  // is given a module.
  PassManager passes("t.inner");
  passes.addPass(std::make_unique<VisitInner>());
  visited.clear();
  EXPECT_TRUE(failed(passes.run(parseSourceText(&context, "input", "").get())));
  EXPECT_EQ(error, "pass 'visit-inner' does not run on 'builtin.module'");
  EXPECT_TRUE(visited.empty());
}

TEST_F(PassManagerTest, ReportsPassesThatFailWithoutAMessage) {
  EXPECT_EQ(run("visit, fail, visit"), std::vector<std::string>{"pass 'fail' failed"});
  EXPECT_EQ(visited.size(), 1u);
  EXPECT_EQ(run("visit, never-ready"), std::vector<std::string>{"pass 'never-ready' failed"});
  EXPECT_EQ(visited.size(), 0u);
}

TEST_F(PassManagerTest, NamesThePassThatLeftTheProgramInvalid) {
  EXPECT_EQ(run("visit, t.outer(t.inner(break)), visit"),
            std::vector<std::string>{"pass 'break' left the program invalid"});
  EXPECT_EQ(visited.size(), 1u);

  PYXOContext context;
  context.enableMultithreading();
  // Relies on being called on the thread that reports the error: each thread then fills its own
  // list, and no lock is needed.
  ScopedDiagnosticHandler handler(context.getDiagEngine(), [](Diagnostic &diagnostic) {
    errorsOfThread.push_back(diagnostic.str());
    return dosk::success();
  });
  std::vector<std::thread> threads;
  for (const char *argument : {"one", "two", "three"})
    threads.emplace_back([&context, argument] {
      PassManager passes;
      passes.addPass(std::make_unique<Break>(argument));
      EXPECT_TRUE(failed(passes.run(parseSourceText(&context, "input", "").get())));
      EXPECT_EQ(errorsOfThread,
                (std::vector<std::string>{"'builtin.module' op operand #0 has no value",
                                          "pass '" + std::string(argument) + "' left the program invalid"}));
    });
  // The threads refer to `context`, so they must end before it is destroyed.
  for (std::thread &thread : threads)
    thread.join();
}

TEST_F(PassManagerTest, ClonedPassesHaveTheirOwnOptions) {
  Greet original("hello");
  original.name = "a";
  // The second clone is taken before `first` is changed, so it keeps "a" while `first` gets "b".
  std::unique_ptr<Pass> first = original.clone(), second = first->clone();
  ASSERT_TRUE(succeeded(first->getOptions()[0]->parse("b")));

  PYXOContext context;
  PassManager passes;
  passes.addPass(std::move(first));
  passes.addPass(std::move(second));
  visited.clear();
  EXPECT_TRUE(succeeded(passes.run(parseSourceText(&context, "input", "").get())));
  EXPECT_EQ(visited, (std::vector<std::string>{"hello b", "hello a"}));
}
