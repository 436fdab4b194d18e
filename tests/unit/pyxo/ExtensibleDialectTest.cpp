/*
 * Checks how the generic code for extensible dialects reads and writes attributes and types that
 * are defined at run time. The fixture loads one such dialect and collects the diagnostics, so
 * that a test can compare the exact messages. One test sends a program through the parser and the
 * printer and expects the same text back. The other one tries names and a type that the generic
 * code must refuse.
 */
#include "pyxo/ir/ExtensibleDialect.h"

#include <gtest/gtest.h>

#include "pyxo/ir/ParametricStorage.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"
#include "tests/unit/pyxo/CollectedErrors.h"

namespace pyxo {
namespace {

struct RoomStorage : ParametricStorage<RoomStorage, TypeStorage, int> {};
struct RoomType : TypeBase<RoomType, RoomStorage> {
  using Base::Base;
  static constexpr dosk::StringRef name = "light.room";
};

/// Has an attribute and a type that are defined at run time, and a type with a C++ class. Leaves all their
/// text to the framework.
struct LightDialect : ExtensibleDialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "light"; }
  explicit LightDialect(PYXOContext *context)
      : ExtensibleDialect(getDialectNamespace(), context, TypeID::get<LightDialect>()) {
    // Takes any parameters, so that the tests depend on reading and writing alone.
    auto accept = [](EmitErrorFn, dosk::ArrayRef<Attribute>) { return dosk::success(); };
    registerDynamicAttr(DynamicAttrDefinition::get("plug", this, accept));
    registerDynamicType(DynamicTypeDefinition::get("lamp", this, accept));
    addTypes<RoomType>();
  }
};

class ExtensibleDialectTest : public testing::Test {
protected:
  ExtensibleDialectTest() {
    context.getOrLoadDialect<LightDialect>();
    context.allowUnregisteredDialects();
  }

  PYXOContext context;
  // Must stay behind `context`, because members are initialized in the order of their declaration.
  CollectedErrors errors{context};
};

TEST_F(ExtensibleDialectTest, WritesParametersInAngleBrackets) {
  const std::string text = R"(builtin.module {
  %0 = "x.y"() {a = #light.plug, b = #light.plug<"ch", 230 : i32>} : () -> !light.lamp<"red", #light.plug>
}
)";
  OwnedOperation module = parseSourceText(&context, "test", text);
  ASSERT_TRUE(module) << errors.front();
  dosk::raw_buffer_ostream printed;
  printOperation(module.get(), printed);
  EXPECT_EQ(printed.str(), text);
}

TEST_F(ExtensibleDialectTest, ReportsTextThatItDoesNotKnow) {
  EXPECT_FALSE(parseType(&context, "!light.sun<1>"));
  EXPECT_FALSE(parseAttribute(&context, "#light.lamp"));
  dosk::raw_buffer_ostream printed;
  // This type has a C++ class instead of a definition at run time, so the framework can name it
  // but not write its `int`.
  RoomType::get(&context, 5).print(printed);
  EXPECT_EQ(errors,
            (std::vector<std::string>{"dialect 'light' can't read 'sun'", "dialect 'light' can't read 'lamp'",
                                      "dialect 'light' can't print the parameters of 'light.room'"}));
}

}  // namespace
}  // namespace pyxo
