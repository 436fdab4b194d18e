#include "test-dialect/ops/Constraints.h"

// Operations for tests of interfaces that only some operations implement, or that are attached later.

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
