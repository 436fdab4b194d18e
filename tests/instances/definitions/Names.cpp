/*
 * Defines one type and three operations that use each of these words as a parameter, attribute,
 * property or operand. One loop adds every word to all four definitions and builds the list for
 * their forms, so a new word needs only an entry in `words`.
 */
#include "generator/Definitions.h"

using namespace generator;

// Names that generated code also uses for its own variables and functions.

static const Definitions names = [] {
  const std::vector<std::string> words = {
      "attributes", "build",     "builder",   "countMembers", "create",  "description", "emitError",
      "first",      "form",      "givenType", "location",     "name",    "newValue",    "op",
      "operands",   "operation", "parser",    "printer",      "regions", "replacer",    "result",
      "results",    "selfType",  "state",     "resultTypes",  "storage", "type",        "types",
      "value",      "walkTypes", "wordType"};
  std::string list;
  // The qualifier is needed because the new variable `type` already hides the function of this
  // name in its own initializer. The references must stay valid while further definitions are
  // added.
  AttrOrTypeDefinition &type = generator::type("NamesType", "names");
  OperationDefinition &attributes = op("AttributeNames", "attribute_names").result("word", I32).regions("i");
  OperationDefinition &properties = op("PropertyNames", "property_names").result("word", AnyType);
  OperationDefinition &operands = op("OperandNames", "operand_names").result("word", I32);
  for (const std::string &word : words) {
    type.parameter(word, "int");
    attributes.attribute(word, I64Attr);
    properties.property(word, Int64Prop);
    operands.operand(word, I32);
    list += (list.empty() ? "" : " `,` ") + word;
  }
  // The forms can only be set after the loop, when `list` is complete. It reads "attributes `,`
  // build `,` builder" and so on.
  type.predicate("types are few", "types != 5").form("`<` " + list + " `>`");
  attributes.form(list + " i attr-dict");
  properties.form(list + " `:` type(word) attr-dict");
  operands.form(list + " attr-dict");

  // The parameters of the builders get different names, although some operands have none.
  op("UnnamedOperands", "unnamed_operands")
      .operand("operand1", I32)
      .operand("", variadicOfVariadic(I64, "sizes"))
      .attribute("sizes", DenseI32ArrayAttr);
};
