#include "pyxo/text/FunctionParser.h"

#include "pyxo/ir/SymbolTable.h"
#include "pyxo/text/TextReader.h"

namespace pyxo::function_interface_impl {

using dosk::failure;
using dosk::ParseResult;
using dosk::SmallVector;
using dosk::success;

namespace {

/// Types with a dictionary for each.
struct TypesWithAttributes {
  SmallVector<Type> types;
  SmallVector<Attribute> dictionaries;
  bool hasAttributes = false;

  ParseResult parse(OpAsmParser &parser) {
    NamedAttrList attributes;
    if (parser.parseType(types.emplace_back()) || parser.parseOptionalAttributeDictionary(attributes))
      return failure();
    dictionaries.push_back(attributes.getDictionary(parser.getContext()));
    hasAttributes |= !attributes.empty();
    return success();
  }

  void addTo(OperationState &state, StringAttr name) const {
    if (hasAttributes)
      state.addAttribute(name, ArrayAttr::get(state.getContext(), dictionaries));
  }
};

struct Signature {
  /// Only a function with a body names its arguments.
  SmallVector<OpAsmParser::UnresolvedOperand> names;
  TypesWithAttributes arguments;
  TypesWithAttributes results;
  bool isVariadic = false;

  ParseResult parseArgument(OpAsmParser &parser, bool allowVariadic) {
    SourcePosition start = parser.getCurrentLocation();
    if (isVariadic)
      return parser.emitError(start, "'...' ends the arguments");
    if (allowVariadic && succeeded(parser.parseOptionalEllipsis())) {
      isVariadic = true;
      return success();
    }
    OpAsmParser::Argument argument;
    OptionalParseResult name = parser.parseOptionalArgument(argument, /*withType=*/false);
    if (name.has_value() && (*name || parser.parseColon()))
      return failure();
    if (name.has_value() != !names.empty() && !arguments.types.empty())
      return parser.emitError(start, "either all arguments have names or none");
    if (name.has_value())
      names.push_back(argument.name);
    return arguments.parse(parser);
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
    // What follows a bare type may be the body.
    results.dictionaries.push_back(DictionaryAttr::get(parser.getContext()));
    return parser.parseType(results.types.emplace_back());
  }
};

}  // namespace

ParseResult parseFunctionOp(OpAsmParser &parser, OperationState &state, bool allowVariadic,
                            StringAttr typeAttributeName, FunctionTypeBuilder buildType,
                            StringAttr argumentAttributesName, StringAttr resultAttributesName) {
  PYXOContext *context = parser.getContext();
  if (dosk::StringRef visibility; succeeded(parser.parseOptionalKeyword(&visibility)))
    state.addAttribute(SymbolTable::getVisibilityAttrName(), StringAttr::get(context, visibility));
  StringAttr name;
  if (parser.parseSymbolName(name))
    return failure();
  state.addAttribute(SymbolTable::getSymbolAttrName(), name);

  SourcePosition signatureStart = parser.getCurrentLocation();
  Signature signature;
  if (signature.parse(parser, allowVariadic))
    return failure();
  std::string error;
  Type type = buildType(signature.arguments.types, signature.results.types, signature.isVariadic, error);
  if (!type)
    return parser.emitError(signatureStart, "invalid function type") << (error.empty() ? "" : ": ") << error;
  state.addAttribute(typeAttributeName, TypeAttr::get(type));
  signature.arguments.addTo(state, argumentAttributesName);
  signature.results.addTo(state, resultAttributesName);

  if (parser.parseOptionalAttributeDictionaryWithKeyword(state.attributes))
    return failure();
  SmallVector<OpAsmParser::Argument> arguments;
  for (size_t i = 0; i < signature.names.size(); ++i)
    arguments.push_back({signature.names[i], signature.arguments.types[i]});
  std::unique_ptr<Region> body;
  OptionalParseResult hasBody = parser.parseOptionalRegion(body, arguments);
  if (hasBody.has_value() && *hasBody)
    return failure();
  state.addRegion(body ? std::move(body) : std::make_unique<Region>());
  return success();
}

ParseResult parseFunctionOp(OpAsmParser &parser, OperationState &state) {
  auto buildType = [&](dosk::ArrayRef<Type> arguments, dosk::ArrayRef<Type> results, bool,
                       std::string &) -> Type {
    return FunctionType::get(state.getContext(), arguments, results);
  };
  dosk::ArrayRef<StringAttr> names = state.name.getAttributeNames();
  return parseFunctionOp(parser, state, /*allowVariadic=*/false, names[1], buildType, names[0], names[2]);
}

}  // namespace pyxo::function_interface_impl
