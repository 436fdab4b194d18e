/*
 * Defines a type that is created from its name alone and gets its body later through `setBody`, so
 * that the body can contain the type itself. The member text relies on `name` and `body` in the
 * storage class.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions recursiveTypes = [] {
  // TestRecursiveType is written by hand in behaviour/Recursive.h.
  type("TestRecursiveAliasType", "test_rec_alias")
      .traits("pyxo::TypeTrait::IsMutable")
      .ownStorage("test::TestRecursiveTypeStorage")
      .include("test-dialect/behaviour/Recursive.h")
      .onlyBuilder("TestRecursiveAliasType", "dosk::StringRef name", "return Base::get(context, name);")
      .members(R"(dosk::StringRef getName() const { return getImpl()->name; }
/// Null until the body is set.
pyxo::Type getBody() const { return getImpl()->body; }
dosk::LogicalResult setBody(pyxo::Type body) { return mutate(body); })")
      .ownText();
};
