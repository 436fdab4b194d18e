#include "test-dialect/ops/Constraints.h"

// Operations for tests of two kinds of interfaces: each operation of a class may decide whether it implements
// the interface, or the interface is attached to a class after its registration.

using namespace generator;

static const Definitions interfaces = [] {
  op("TestOpOptionallyImplementingInterface", "op_optionally_implementing_interface")
      .attribute("implementsInterface", BoolAttr)
      .implements("TestOptionallyImplementedOpInterface");
  op("PromisedInterfacesOp", "promised_interfaces")
      .attribute(
          "promisedAttr",
          AttributeConstraint{
              .summary = "any attribute promising or implementing the `TestExternalAttrInterface` attr "
                         "interface",
              .condition = "attribute.hasPromiseOrImplementsInterface<TestExternalAttrInterface>()",
              .headers = {"test-dialect/interfaces/TestExternalAttrInterface.h"}})
      .operand(
          "promisedValue",
          TypeConstraint{.condition = "!isa<TokenType>(type) && "
                                      "type.hasPromiseOrImplementsInterface<TestExternalTypeInterface>()",
                         .headers = {"test-dialect/interfaces/TestExternalTypeInterface.h"}});
};
