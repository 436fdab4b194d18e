#include "generator/interfaces/Definitions.h"

using generator::InterfaceSet;

/// Interfaces that the dialect's classes implement, or that hosts attach to them.
static void defineExternalInterfaces(InterfaceSet &interfaces) {
  interfaces.op("pyxo::TestEffectOpInterface", "An operation with the dialect's own kind of effects.")
      .include("test-dialect/behaviour/Effects.h")
      .method("void", "getEffects",
              {{"dosk::SmallVectorImpl<SideEffects::EffectInstance<TestEffects::Effect>> &", "effects"}})
      .says("Appends the effects.");

  interfaces.op("pyxo::TestExternalOpInterface", "Arithmetic on the name of an operation.")
      .method("unsigned", "getNameLengthPlusArg", {{"unsigned", "argument"}})
      .staticMethod("unsigned", "getNameLengthPlusArgTwice", {{"unsigned", "argument"}})
      .method("unsigned", "getNameLengthTimesArg", {{"unsigned", "argument"}})
      .staticMethod("unsigned", "getNameLengthMinusArg", {{"unsigned", "argument"}});

  interfaces
      .op("pyxo::TestOptionallyImplementedOpInterface",
          "An interface that each operation of a class may have or not have.")
      .method("bool", "getImplementsInterface")
      .onlyWhere("getImplementsInterface");

  interfaces
      .attribute("pyxo::TestOptionallyImplementedAttrInterface",
                 "An interface that each attribute of a class may have or not have.")
      .method("bool", "getImplementsInterface")
      .onlyWhere("getImplementsInterface");

  interfaces
      .type("pyxo::TestOptionallyImplementedTypeInterface",
            "An interface that each type of a class may have or not have.")
      .method("bool", "getImplementsInterface")
      .onlyWhere("getImplementsInterface");

  interfaces.attribute("pyxo::TestExternalAttrInterface", "Questions about an attribute and its class.")
      .method("const Dialect *", "getDialectPtr")
      .staticMethod("int", "getSomeNumber");

  interfaces.type("pyxo::TestExternalTypeInterface", "Arithmetic on the width of a type.")
      .method("unsigned", "getBitwidthPlusArg", {{"unsigned", "argument"}})
      .staticMethod("unsigned", "staticGetSomeValuePlusArg", {{"unsigned", "argument"}})
      .method("unsigned", "getBitwidthPlusDoubleArgument", {{"unsigned", "argument"}})
      .staticMethod("unsigned", "staticGetArgument", {{"unsigned", "argument"}})
      .method("unsigned", "getOverloadedValue", {{"unsigned", "a"}})
      .method("unsigned", "getOverloadedValue", {{"unsigned", "a"}, {"unsigned", "b"}})
      .method("unsigned", "getOverloadedValue", {{"unsigned", "a"}, {"unsigned", "b"}, {"unsigned", "c"}});

  interfaces.type("pyxo::TestExternalFallbackTypeInterface", "The width of a type.")
      .method("unsigned", "getBitwidth");

  interfaces.type("pyxo::TestCyclicTypeInterfaceA", "One of two interfaces that refer to each other.")
      .includeAfter("test-dialect/interfaces/TestCyclicTypeInterfaceB.h")
      .forward("class TestCyclicTypeInterfaceB")
      .method("TestCyclicTypeInterfaceB", "returnB");

  interfaces.type("pyxo::TestCyclicTypeInterfaceB", "One of two interfaces that refer to each other.")
      .includeAfter("test-dialect/interfaces/TestCyclicTypeInterfaceA.h")
      .forward("class TestCyclicTypeInterfaceA")
      .method("TestCyclicTypeInterfaceA", "returnA");
}

/// A chain of interfaces that build on each other. Each method emits a remark at the given location.
static void definePrintingInterfaces(InterfaceSet &interfaces) {
  interfaces.type("test::TestBaseTypeInterfacePrintTypeA", "Emits a remark, in the same way for all types.")
      .include("pyxo/ir/Diagnostics.h")
      .method("void", "printTypeA", {{"pyxo::Location", "location"}})
      .always("(pyxo::emitRemark(location) << self << \" - TestA\").report()");

  interfaces.type("test::TestBaseTypeInterfacePrintTypeB", "Emits a remark. A type may have its own version.")
      .base("test::TestBaseTypeInterfacePrintTypeA")
      .method("void", "printTypeB", {{"pyxo::Location", "location"}})
      .byDefault("(pyxo::emitRemark(location) << self << \" - TestB\").report()");

  interfaces.type("test::TestTypeInterface", "Emits remarks with its arguments.")
      .base("test::TestBaseTypeInterfacePrintTypeB")
      .method("void", "printTypeC", {{"pyxo::Location", "location"}})
      .method("void", "printTypeC", {{"pyxo::Location", "location"}, {"int", "value"}})
      .method("void", "printTypeC", {{"pyxo::Location", "location"}, {"float", "value"}})
      .byDefault("(pyxo::emitRemark(location) << self << \" - \" << value << \" - Float TestC\").report()")
      .method("test::TestTypeInterface", "printTypeRet", {{"pyxo::Location", "location"}})
      .byDefault("((pyxo::emitRemark(location) << self << \" - TestRet\").report(), self)");
}

void defineInterfaces(InterfaceSet &interfaces) {
  defineExternalInterfaces(interfaces);
  definePrintingInterfaces(interfaces);
}
