/*
 * Reads a function operation from text: visibility, symbol name, signature, attributes and body,
 * in this order. `Signature` collects names, types and dictionaries while the text is consumed,
 * and the type is built only afterwards, because the builder needs all arguments, all results and
 * the variadic flag together. The `parseFunctionOp` that takes a `FunctionHead` does this work and
 * adds the body to the state. The other one calls it and then stores the parts of the head as
 * named attributes.
 */
#include "pyxo/text/FunctionParser.h"

#include "pyxo/ir/SymbolTable.h"
#include "pyxo/text/TextReader.h"

namespace pyxo::function_interface_impl {

using dosk::failure;
using dosk::ParseResult;
using dosk::SmallVector;
using dosk::success;

namespace {

/// The types of arguments or results, and a dictionary of attributes for each.
struct TypesWithAttributes {
  SmallVector<Type> types;
  // Has one entry for each type, even if it is an empty dictionary, so both lists share their
  // indices.
  SmallVector<Attribute> dictionaries;
  bool hasAttributes = false;

  ParseResult parse(OpAsmParser &parser) {
    NamedAttrList attributes;
    // A failed `ParseResult` converts to true, so the chain stops at the first part that fails.
    if (parser.parseType(types.emplace_back()) || parser.parseOptionalAttributeDictionary(attributes))
      return failure();
    dictionaries.push_back(attributes.getDictionary(parser.getContext()));
    hasAttributes |= !attributes.empty();
    return success();
  }

  // Null if all dictionaries are empty. So `i32, f32` gives no attribute, but `i32 {test.x}, f32`
  // gives an array of two dictionaries, the second one empty.
  ArrayAttr getAttributes(PYXOContext *context) const {
    return hasAttributes ? ArrayAttr::get(context, dictionaries) : ArrayAttr();
  }
};

struct Signature {
  /// The names of the arguments. Only used if the function has a body.
  SmallVector<OpAsmParser::UnresolvedOperand> names;
  TypesWithAttributes arguments;
  TypesWithAttributes results;
  bool isVariadic = false;

  ParseResult parseArgument(OpAsmParser &parser, bool allowVariadic) {
    SourcePosition start = parser.getCurrentLocation();
    // An element after the `...` is refused here, as in `(i32, ..., f32)`, before any of it is
    // read.
    if (isVariadic)
      return parser.emitError(start, "'...' ends the arguments");
    if (allowVariadic && succeeded(parser.parseOptionalEllipsis())) {
      isVariadic = true;
      return success();
    }
    OpAsmParser::Argument argument;
    // No value means that there is no name, and only a type is read. A value can still be a
    // failure.
    OptionalParseResult name = parser.parseOptionalArgument(argument, /*withType=*/false);
    if (name.has_value() && (*name || parser.parseColon()))
      return failure();
    if (name.has_value())
      names.push_back(argument.name);
    if (arguments.parse(parser))
      return failure();
    // Checked after each argument, so the error points to the first one that differs. For both
    // `%a: i32, f32` and `i32, %b: f32`, the second argument leads to one name but two types.
    return names.empty() || names.size() == arguments.types.size()
               ? success()
               : ParseResult(parser.emitError(start, "either all arguments have names or none"));
  }

  ParseResult parse(OpAsmParser &parser, bool allowVariadic) {
    if (parser.parseCommaSeparatedList(ListDelimiter::Parentheses,
                                       [&] { return parseArgument(parser, allowVariadic); }))
      return failure();
    if (failed(parser.parseOptionalArrow()))
      return success();
    if (succeeded(parser.parseOptionalLeftParenthesis())) {
      if (succeeded(parser.parseOptionalRightParenthesis()))
        return success();
      return parser.parseCommaSeparatedList([&] { return results.parse(parser); }) ||
                     parser.parseRightParenthesis()
                 ? failure()
                 : success();
    }
    // A single type without parentheses has no attributes: a brace behind it begins the body.
    results.dictionaries.push_back(DictionaryAttr::get(parser.getContext()));
    return parser.parseType(results.types.emplace_back());
  }
};

}  // namespace

ParseResult parseFunctionOp(OpAsmParser &parser, OperationState &state, bool allowVariadic,
                            FunctionTypeBuilder buildType, FunctionHead &head) {
  PYXOContext *context = parser.getContext();
  if (dosk::StringRef visibility; succeeded(parser.parseOptionalKeyword(&visibility)))
    head.visibility = StringAttr::get(context, visibility);
  if (parser.parseSymbolName(head.name))
    return failure();

  // Kept for the error below: when the type is built, the parser is already behind the signature.
  SourcePosition signatureStart = parser.getCurrentLocation();
  Signature signature;
  if (signature.parse(parser, allowVariadic))
    return failure();
  std::string error;
  Type type = buildType(signature.arguments.types, signature.results.types, signature.isVariadic, error);
  if (!type)
    return parser.emitError(signatureStart, "invalid function type") << (error.empty() ? "" : ": ") << error;
  head.type = TypeAttr::get(type);
  head.argumentAttributes = signature.arguments.getAttributes(context);
  head.resultAttributes = signature.results.getAttributes(context);

  if (parser.parseOptionalAttributeDictionaryWithKeyword(state.attributes))
    return failure();
  SmallVector<OpAsmParser::Argument> arguments;
  // Without names, the body gets no arguments from the signature. Otherwise, `parseArgument` has
  // ensured one type for each name.
  for (size_t i = 0; i < signature.names.size(); ++i)
    arguments.push_back({signature.names[i], signature.arguments.types[i]});
  // No attributes can follow here, so a "{" always begins the body.
  auto body = std::make_unique<Region>();
  if (parser.isLeftBraceNext() && parser.parseRegion(*body, arguments))
    return failure();
  // Added even without a body: `printFunctionOp` looks at region 0 and takes an empty one for a
  // declaration.
  state.addRegion(std::move(body));
  return success();
}

ParseResult parseFunctionOp(OpAsmParser &parser, OperationState &state, bool allowVariadic,
                            StringAttr typeAttributeName, FunctionTypeBuilder buildType,
                            StringAttr argumentAttributesName, StringAttr resultAttributesName) {
  // Parts that the text lacks stay null and add no attribute below.
  FunctionHead head;
  if (parseFunctionOp(parser, state, allowVariadic, buildType, head))
    return failure();
  // The attribute dictionary of the function may also contain an attribute "sym_name", "function_type" and so
  // on. Such an entry wins over what was read before the dictionary.
  for (auto [name, value] :
       {std::pair<dosk::StringRef, Attribute>(SymbolTable::getSymbolAttrName(), head.name),
        {SymbolTable::getVisibilityAttrName(), head.visibility},
        {typeAttributeName.getValue(), head.type},
        {argumentAttributesName.getValue(), head.argumentAttributes},
        {resultAttributesName.getValue(), head.resultAttributes}})
    if (value && !state.attributes.get(name))
      state.addAttribute(name, value);
  return success();
}

}  // namespace pyxo::function_interface_impl
