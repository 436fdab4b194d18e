#include "pyxo/ir/Verifier.h"

#include <gtest/gtest.h>

#include "pyxo/ir/Builders.h"
#include "pyxo/ir/ExtensibleDialect.h"
#include "pyxo/text/Parser.h"

namespace pyxo {
namespace {

/// Operations that record when their verifiers run: "lab.op"; "lab.end", a terminator; and "lab.free", whose
/// blocks need no terminator.
class RecordingDialect : public ExtensibleDialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "lab"; }

  explicit RecordingDialect(PYXOContext *context)
      : ExtensibleDialect(getDialectNamespace(), context, TypeID::get<RecordingDialect>()) {
    registerDynamicOp(define("op"));
    auto end = define("end");
    end->addTrait<DynamicOpTraits::IsTerminator>();
    registerDynamicOp(std::move(end));
    auto free = define("free");
    free->addTrait<DynamicOpTraits::NoTerminator>();
    registerDynamicOp(std::move(free));
  }

  dosk::LogicalResult verifyOperationAttribute(Operation *op, NamedAttribute attribute) override {
    log += op->getName().stripDialect().str() + ":" + attribute.getName().str() + " ";
    return dosk::success();
  }

  std::string log;
  /// Runs inside the verifier of each operation.
  std::function<dosk::LogicalResult(Operation *)> verifyHook;

private:
  std::unique_ptr<DynamicOpDefinition> define(dosk::StringRef name) {
    auto verify = [this](Operation *op) {
      log += getLabel(op) + " ";
      return verifyHook ? verifyHook(op) : dosk::success();
    };
    auto verifyRegions = [this](Operation *op) {
      log += "/" + getLabel(op) + " ";
      return dosk::success();
    };
    return DynamicOpDefinition::get(name, this, verify, verifyRegions);
  }
  static std::string getLabel(Operation *op) {
    auto label = op->getAttrOfType<StringAttr>("label");
    return label ? label.str() : "?";
  }
};

class VerifierTest : public testing::Test {
protected:
  VerifierTest() : lab(*context.getOrLoadDialect<RecordingDialect>()) { context.allowUnregisteredDialects(); }

  OwnedOperation parse(const std::string &text) {
    OwnedOperation module = parseSourceText(&context, "test", text);
    EXPECT_TRUE(module) << errors << text;
    lab.log.clear();
    return module;
  }
  /// Verifies an operation. Returns the errors, or an empty text on success.
  std::string getErrors(Operation *op) {
    errors.clear();
    bool succeeds = succeeded(verify(op));
    EXPECT_EQ(succeeds, errors.empty());
    return errors;
  }

  PYXOContext context;
  RecordingDialect &lab;
  std::string errors;
  ScopedDiagnosticHandler handler{context.getDiagEngine(), [this](Diagnostic &diagnostic) {
                                    errors += diagnostic.str();
                                    return dosk::success();
                                  }};
};

TEST_F(VerifierTest, VerifiesOperationsBeforeAndAfterTheirRegions) {
  OwnedOperation module = parse(R"(
    "lab.free"() ({
      "lab.free"() ({ "lab.op"() {label = "c"} : () -> () }) {label = "b"} : () -> ()
      "lab.op"() {label = "d"} : () -> ()
    }) {label = "a"} : () -> ()
  )");
  EXPECT_EQ(getErrors(module.get()), "");
  EXPECT_EQ(lab.log, "a b c /c /b d /d /a ");

  lab.log.clear();
  lab.verifyHook = [](Operation *op) {
    return op->getAttrOfType<StringAttr>("label").getValue() == "c"
               ? dosk::LogicalResult(op->emitOpError("fails"))
               : dosk::success();
  };
  EXPECT_EQ(getErrors(module.get()), "'lab.op' op fails");
  EXPECT_EQ(lab.log, "a b c ");
}

TEST_F(VerifierTest, NamesAnOperationWhoseVerifierFailsWithoutAMessage) {
  OwnedOperation module = parse(R"("lab.free"() ({ "lab.op"() : () -> () }) : () -> ())");
  lab.verifyHook = [](Operation *op) { return dosk::success(op->getNumRegions() != 0); };
  EXPECT_EQ(getErrors(module.get()), "'lab.op' op is invalid");
}

TEST_F(VerifierTest, EndsWhenVerifiersVerifyEachOther) {
  OwnedOperation module = parse(R"(
    "lab.free"() ({ "lab.op"() {label = "b"} : () -> () }) {label = "a"} : () -> ()
    "lab.op"() {label = "c"} : () -> ()
  )");
  // a contains b, and c follows a. The verifiers of b and c both call `verify(a)` and then `verify(c)`, and
  // so start each other again.
  Operation *a = &module->getRegion(0).front().front();
  Operation *c = a->getNextNode();
  lab.verifyHook = [=](Operation *op) {
    if (op == a)
      return dosk::success();
    return dosk::success(succeeded(verify(a)) && succeeded(verify(c)));
  };
  EXPECT_EQ(getErrors(module.get()), "");
  EXPECT_EQ(lab.log, "a b c /c /b /a c a b /b /a /c ");
}

/// The verifier of each operation also verifies the nested operation, which the framework verifies anyway. If
/// all these calls ran, a hundred levels would take 2^100 steps.
TEST_F(VerifierTest, EndsWhenVerifiersRepeatEachOther) {
  std::string text = "\"lab.op\"() {label = \"innermost\"} : () -> ()";
  for (int i = 0; i < 100; ++i)
    text = "\"lab.free\"() ({\n" + text + "}) : () -> ()\n";
  OwnedOperation module = parse(text);
  bool isSound = true;
  lab.verifyHook = [&](Operation *op) -> dosk::LogicalResult {
    if (op->getNumRegions() != 0)
      return verify(&op->getRegion(0).front().front());
    return isSound ? dosk::success() : dosk::LogicalResult(op->emitOpError("fails"));
  };
  EXPECT_EQ(getErrors(module.get()), "");
  isSound = false;
  EXPECT_EQ(getErrors(module.get()), "'lab.op' op fails");
}

/// `other` is not in the verified program, so only the hook verifies it. Each call of `verify` must run the
/// verifier of `other`, even after very many calls.
TEST_F(VerifierTest, VerifiesOutsideOperationsOnEveryCall) {
  constexpr int count = 110'000;
  std::string text;
  for (int i = 0; i < count; ++i)
    text += "\"lab.op\"() : () -> ()\n";
  OwnedOperation module = parse(text);
  OwnedOperation other(module->getRegion(0).front().front().clone());
  int questions = 0;
  lab.verifyHook = [&](Operation *op) -> dosk::LogicalResult {
    if (op != other.get())
      return verify(other.get());
    return ++questions < count ? dosk::success() : dosk::LogicalResult(op->emitOpError("fails"));
  };
  EXPECT_EQ(getErrors(module.get()), "'lab.op' op fails");
}

TEST_F(VerifierTest, AsksAboutSharedAttributesOnce) {
  OwnedOperation module = parse(R"(
    "lab.op"() {lab.a = 1, lab.b = 2, label = "x"} : () -> ()
    "lab.op"() {lab.a = 1, lab.b = 2, label = "x"} : () -> ()
    "lab.free"() {lab.a = 1, lab.b = 2, label = "x"} : () -> ()
    "lab.op"() {lab.a = 1, lab.b = 3, label = "x"} : () -> ()
  )");
  EXPECT_EQ(getErrors(module.get()), "");
  EXPECT_EQ(lab.log, "op:lab.a op:lab.b x /x x /x free:lab.a free:lab.b x /x op:lab.a op:lab.b x /x ");
}

TEST_F(VerifierTest, FindsValuesThroughDeepNesting) {
  constexpr int depth = 40;
  std::string text = "%0 = \"lab.op\"() : () -> i32\n";
  for (int i = 1; i <= depth; ++i)
    text += "%" + std::to_string(i) + " = \"lab.free\"() ({\n \"lab.op\"(%0) : (i32) -> ()\n";
  std::string innermost = "\"lab.op\"(%0) : (i32) -> ()\n";
  std::string end;
  for (int i = 1; i <= depth; ++i)
    end += "}) : () -> i32\n\"lab.op\"(%0) : (i32) -> ()\n";
  EXPECT_EQ(getErrors(parse("\"lab.free\"() ({\n" + text + innermost + end + "}) : () -> ()").get()), "");

  innermost = "\"lab.op\"(%1) : (i32) -> ()\n";
  EXPECT_EQ(getErrors(parse("\"lab.free\"() ({\n" + text + innermost + end + "}) : () -> ()").get()),
            "'lab.op' op operand #0 is used before its definition");
}

/// Erased operations and blocks leave null operands and successors. The verifier must report them before it
/// runs any check of a class.
TEST_F(VerifierTest, ReportsNullPartsBeforeItRunsTheChecksOfClasses) {
  OwnedOperation module = parse(R"("lab.free"() ({
    %0:2 = "lab.op"() : () -> (i32, i32)
    "lab.op"(%0#0, %0#1) {label = "user"} : (i32, i32) -> ()
    "lab.end"()[^next] {label = "branch"} : () -> ()
  ^next:
    %1 = "lab.op"() {label = "last"} : () -> i32
  }) : () -> ())");
  Region &region = module->getRegion(0).front().front().getRegion(0);
  Operation *branch = &region.front().back();
  Operation *user = branch->getPrevNode();
  Operation *last = &region.back().front();

  last->setDiscardableAttrs(Builder(&context).getDictionaryAttr(Builder(&context).getNamedAttr("limit", {})));
  EXPECT_EQ(getErrors(last), "'lab.op' op attribute 'limit' has no value");
  region.front().front().erase();
  EXPECT_EQ(getErrors(user), "'lab.op' op operand #0 has no value");
  last->getResult(0).setType(Type());
  EXPECT_EQ(getErrors(last), "'lab.op' op result #0 has no type");
  user->setOperands(ValueRange(last->getResults()));
  EXPECT_EQ(getErrors(user), "'lab.op' op operand #0 has no type");
  region.back().erase();
  EXPECT_EQ(getErrors(branch), "'lab.end' op successor #0 has no block");
  branch->setSuccessor(module->getRegion(0).getEntryBlock(), 0);
  EXPECT_EQ(getErrors(branch), "'lab.end' op successor #0 is in another region");
  EXPECT_EQ(lab.log, "");
}

TEST_F(VerifierTest, RefusesUnregisteredOperationsUnlessTheyAreAllowed) {
  OwnedOperation module = parse(R"("who.knows"() : () -> () "lab.unknown"() : () -> ())");
  Operation *who = &module->getRegion(0).front().front();
  EXPECT_EQ(getErrors(who), "");
  EXPECT_EQ(getErrors(who->getNextNode()), "'lab.unknown' op is not registered in dialect 'lab'");
  context.allowUnregisteredDialects(false);
  EXPECT_EQ(getErrors(who), "'who.knows' op is of no registered dialect");
}

}  // namespace
}  // namespace pyxo
