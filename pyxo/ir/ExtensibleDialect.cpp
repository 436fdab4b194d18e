/*
 * Lets a dialect gain operations, attributes and types at run time, from definition objects that
 * hold a name and callbacks. The address of a definition serves as the TypeID of its class, so the
 * dialect keeps each one in a `unique_ptr`, where it doesn't move. Registration comes first: it
 * adds the class record and makes the TypeID known to the uniquer, after which `get` can create
 * values. Parsing finds a definition by name, reads and verifies the parameters and ends in the
 * same `get`; printing goes from the value's storage back to its definition. Operations use a
 * model that forwards to their definition.
 */
#include "pyxo/ir/ExtensibleDialect.h"

#include <algorithm>

#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/ParametricStorage.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::failure;
using dosk::LogicalResult;
using dosk::ParseResult;
using dosk::StringRef;
using dosk::success;

namespace {

// Dialect `toy` and name `vec` give `toy.vec`. `DynamicDefinition::getName` relies on the
// separator being one character long.
std::string getFullName(const ExtensibleDialect *dialect, StringRef name) {
  return dialect->getNamespace().str() + "." + name.str();
}

// Attributes and types.

template <class Handle>
struct DynamicStorage : ParametricStorage<DynamicStorage<Handle>, detail::UniquedStorage<Handle>,
                                          const DynamicDefinition<Handle> *, ArrayRef<Attribute>> {};

// A `ParseResult` converts to true on failure, so the first branch is taken if there is no `<`.
// The list then stays empty, which is valid and matches `printInBrackets`: it writes no brackets
// for an empty list.
ParseResult parseInBrackets(AsmParser &parser, dosk::SmallVectorImpl<Attribute> &parameters) {
  if (parser.parseOptionalLess())
    return success();
  // Appends a null attribute and parses into it, so a failure can leave a null element in the
  // list. `parseAttrOrType` discards the list in that case.
  auto parseParameter = [&] { return parser.parseAttribute(parameters.emplace_back()); };
  if (parser.parseCommaSeparatedList(parseParameter))
    return failure();
  return parser.parseGreater();
}

void printInBrackets(AsmPrinter &printer, ArrayRef<Attribute> parameters) {
  if (!parameters.empty())
    printer << "<" << parameters << ">";
}

/// Creates the record of a class of attributes or types that was defined at run time.
template <class Handle>
detail::AbstractClass<Handle> makeRecord(DynamicDefinition<Handle> &definition) {
  using Dynamic = DynamicAttrOrType<Handle>;
  // `DynamicAttrOrType::classof` asks for this trait. It is the same for all definitions of a
  // kind, so a cast recognizes any dynamic class; compare `getDefinition()` to tell the classes
  // apart.
  auto hasTrait = [](TypeID trait) { return trait == TypeID::get<Dynamic>(); };
  auto walk = [](Handle value, detail::WalkAttributesFn walkAttributes, detail::WalkTypesFn walkTypes) {
    walkParameter(Dynamic::castFrom(value).getParams(), walkAttributes, walkTypes);
  };
  // Keeps the definition and swaps only the parameters. It uses `get`, so the definition's
  // `verify` doesn't run on the new parameters.
  auto replace = [](Handle value, ArrayRef<Attribute> attributes, ArrayRef<Type> types) -> Handle {
    auto own = Dynamic::castFrom(value);
    return Dynamic::get(own.getDefinition(), ParameterReplacer(attributes, types).replace(own.getParams()));
  };
  // The three functions capture nothing, since they find the definition through the value. Only
  // the TypeID and the name differ between two classes of the same dialect.
  return detail::AbstractClass<Handle>(*definition.getDialect(), detail::InterfaceMap(), hasTrait, walk,
                                       replace, definition.getTypeID(), definition.getFullName());
}

template <class Definition>
const Definition *findDefinition(const std::vector<std::unique_ptr<Definition>> &definitions,
                                 StringRef name) {
  // The returned pointer stays valid when more definitions are registered: the vector may move its
  // `unique_ptr`s, but not the objects they own.
  auto found = std::find_if(definitions.begin(), definitions.end(),
                            [&](const auto &definition) { return definition->getName() == name; });
  return found == definitions.end() ? nullptr : found->get();
}

// Has three outcomes. Absent means that the name is unknown and nothing was read, so the caller
// can still try other classes. Failure means that the parameters couldn't be read or were
// rejected. `result` is non-null only on success.
template <class Handle>
OptionalParseResult parseAttrOrType(const DynamicDefinition<Handle> *definition, AsmParser &parser,
                                    Handle &result) {
  result = Handle();
  if (!definition)
    return std::nullopt;
  // Taken before the parameters are read, so that an error from `verify` points to their start and
  // not behind them.
  SourcePosition start = parser.getCurrentLocation();
  dosk::SmallVector<Attribute, 4> parameters;
  if (definition->parse(parser, parameters))
    return failure();
  result =
      DynamicAttrOrType<Handle>::getChecked([&] { return parser.emitError(start); }, definition, parameters);
  // `getChecked` gives null if `verify` rejects the parameters, which becomes a failure here.
  return success(static_cast<bool>(result));
}

/// Reads the name and the text of an attribute or type.
template <class Handle>
Handle parseWithName(const std::vector<std::unique_ptr<DynamicDefinition<Handle>>> &definitions,
                     const Dialect &dialect, DialectAsmParser &parser) {
  StringRef name;
  Handle result;
  // Only an unknown name is reported here. If the definition was found but its text was bad, the
  // optional has a value, so no second error is added, and `result` is null.
  if (succeeded(parser.parseKeyword(&name)) &&
      !parseAttrOrType(findDefinition(definitions, name), parser, result).has_value())
    parser.emitError(parser.getNameLocation(), "dialect '")
        << dialect.getNamespace() << "' can't read '" << name << "'";
  return result;
}

// Writes nothing if it returns false, so the caller can then print the value in another way.
template <class Handle>
bool printIfDynamic(Handle value, AsmPrinter &printer) {
  auto dynamic = dyn_cast<DynamicAttrOrType<Handle>>(value);
  if (!dynamic)
    return false;
  printer.getStream() << dynamic.getDefinition()->getName();
  dynamic.getDefinition()->print(printer, dynamic.getParams());
  return true;
}

}  // namespace

// The helper is called as `pyxo::getFullName` because the member function of the same name hides
// it inside this class. `fullName` is an own copy, so the text behind `name` may go away
// afterwards.
template <class Handle>
DynamicDefinition<Handle>::DynamicDefinition(StringRef name, ExtensibleDialect *dialect, VerifyFn verify,
                                             ParseFn parse, PrintFn print)
    : dialect(dialect),
      fullName(pyxo::getFullName(dialect, name)),
      verifyParameters(std::move(verify)),
      parseParameters(std::move(parse)),
      printParameters(std::move(print)) {}

template <class Handle>
std::unique_ptr<DynamicDefinition<Handle>> DynamicDefinition<Handle>::get(StringRef name,
                                                                          ExtensibleDialect *dialect,
                                                                          VerifyFn verify) {
  return get(name, dialect, std::move(verify), parseInBrackets, printInBrackets);
}

template <class Handle>
std::unique_ptr<DynamicDefinition<Handle>> DynamicDefinition<Handle>::get(StringRef name,
                                                                          ExtensibleDialect *dialect,
                                                                          VerifyFn verify, ParseFn parse,
                                                                          PrintFn print) {
  // `std::make_unique` can't be used, since the constructor is private.
  return std::unique_ptr<DynamicDefinition>(
      new DynamicDefinition(name, dialect, std::move(verify), std::move(parse), std::move(print)));
}

template <class Handle>
StringRef DynamicDefinition<Handle>::getName() const {
  // Skips the namespace and the dot: for `toy.vec`, 3 + 1 characters are dropped and `vec`
  // remains. The result points into `fullName`, so it lives as long as the definition.
  return getFullName().drop_front(dialect->getNamespace().size() + 1);
}

template <class Handle>
DynamicAttrOrType<Handle> DynamicAttrOrType<Handle>::get(const Definition *definition,
                                                         ArrayRef<Attribute> parameters) {
  PYXOContext *context = definition->getDialect()->getContext();
  // Passes the TypeID of the definition, since the C++ class `DynamicStorage<Handle>` is shared by
  // all definitions of a kind and can't tell them apart.
  auto initialize = [&](DynamicStorage<Handle> *storage) {
    detail::HandleUniquer<Handle>::initializeStorage(storage, context, definition->getTypeID());
  };
  auto *found = context->getImpl().uniquer.get<DynamicStorage<Handle>>(initialize, definition->getTypeID(),
                                                                       definition, parameters);
  // The definition must have gone through `registerDynamicAttr` or `registerDynamicType` before,
  // as these register its TypeID with the uniquer.
  if (!found)
    detail::reportUnknownClass(definition->getFullName());
  return DynamicAttrOrType(found);
}

template <class Handle>
DynamicAttrOrType<Handle> DynamicAttrOrType<Handle>::getChecked(EmitErrorFn emitError,
                                                                const Definition *definition,
                                                                ArrayRef<Attribute> parameters) {
  // Verifies first, so rejected parameters never reach the uniquer.
  return succeeded(definition->verify(emitError, parameters)) ? get(definition, parameters)
                                                              : DynamicAttrOrType();
}

template <class Handle>
const DynamicDefinition<Handle> *DynamicAttrOrType<Handle>::getDefinition() const {
  // The cast is unchecked, so the value must be non-null and of a dynamic class. Index 0 is the
  // definition and index 1 the parameters, in the order of the template arguments of
  // `DynamicStorage`.
  return static_cast<const DynamicStorage<Handle> *>(this->impl)->template get<0>();
}

template <class Handle>
ArrayRef<Attribute> DynamicAttrOrType<Handle>::getParams() const {
  return static_cast<const DynamicStorage<Handle> *>(this->impl)->template get<1>();
}

// The member functions above are defined only in this source file, so other files can link to them
// only for the handles instantiated here.
template class DynamicDefinition<Attribute>;
template class DynamicDefinition<Type>;
template class DynamicAttrOrType<Attribute>;
template class DynamicAttrOrType<Type>;

// Operations.

DynamicOpDefinition::DynamicOpDefinition(StringRef name, ExtensibleDialect *dialect, VerifyFn verify,
                                         VerifyFn verifyRegions, ParseFn parse, PrintFn print)
    : dialect(dialect),
      fullName(getFullName(dialect, name)),
      verify(std::move(verify)),
      verifyRegions(std::move(verifyRegions)),
      parse(std::move(parse)),
      print(std::move(print)) {}

std::unique_ptr<DynamicOpDefinition> DynamicOpDefinition::get(StringRef name, ExtensibleDialect *dialect,
                                                              VerifyFn verify, VerifyFn verifyRegions) {
  return get(name, dialect, std::move(verify), std::move(verifyRegions), &OpState::parse, &OpState::print);
}

std::unique_ptr<DynamicOpDefinition> DynamicOpDefinition::get(StringRef name, ExtensibleDialect *dialect,
                                                              VerifyFn verify, VerifyFn verifyRegions,
                                                              ParseFn parse, PrintFn print) {
  return std::unique_ptr<DynamicOpDefinition>(new DynamicOpDefinition(
      name, dialect, std::move(verify), std::move(verifyRegions), std::move(parse), std::move(print)));
}

/// The model of the operation class. It calls the functions of the definition.
class DynamicOpDefinition::Model final : public OperationName::Impl {
public:
  // The address of the definition is the TypeID, so two definitions are different operation
  // classes although they share this C++ class.
  explicit Model(DynamicOpDefinition &definition)
      : Impl(StringAttr::get(definition.dialect->getContext(), definition.fullName), definition.dialect,
             TypeID::getFromOpaquePointer(&definition), detail::InterfaceMap()),
        definition(definition) {}

  // The stored IDs are those of the `OpTrait` classes, so a query for `OpTrait::IsTerminator` also
  // succeeds for an operation that got `DynamicOpTraits::IsTerminator`.
  bool hasTrait(TypeID typeID) final {
    return std::any_of(definition.traits.begin(), definition.traits.end(),
                       [&](const Trait &trait) { return trait.typeID == typeID; });
  }
  OperationName::ParseAssemblyFn getParseAssemblyFn() final { return definition.parse; }
  void printAssembly(Operation *op, OpAsmPrinter &printer, StringRef defaultDialect) final {
    definition.print(op, printer, defaultDialect);
  }
  LogicalResult verifyInvariants(Operation *op) final {
    // Traits are checked in the order they were added, and the first failure ends the check. The
    // definition's own `verify` can therefore rely on all its traits.
    for (const Trait &trait : definition.traits)
      if (failed(trait.verify(op)))
        return failure();
    return definition.verify(op);
  }
  LogicalResult verifyRegionInvariants(Operation *op) final { return definition.verifyRegions(op); }

private:
  // Not owned. The dialect's `operations` list keeps the definition alive.
  DynamicOpDefinition &definition;
};

// The dialect.

ExtensibleDialect::ExtensibleDialect(StringRef name, PYXOContext *context, TypeID dialectID)
    : Dialect(name, context, dialectID) {}
ExtensibleDialect::~ExtensibleDialect() = default;

Attribute ExtensibleDialect::parseAttribute(DialectAsmParser &parser, Type) const {
  return parseWithName(attributes, *this, parser);
}
Type ExtensibleDialect::parseType(DialectAsmParser &parser) const {
  return parseWithName(types, *this, parser);
}
void ExtensibleDialect::printAttribute(Attribute attribute, DialectAsmPrinter &printer) const {
  if (!printIfDynamicAttr(attribute, printer))
    Dialect::printAttribute(attribute, printer);
}
void ExtensibleDialect::printType(Type type, DialectAsmPrinter &printer) const {
  if (!printIfDynamicType(type, printer))
    Dialect::printType(type, printer);
}

void ExtensibleDialect::registerDynamicAttr(std::unique_ptr<DynamicAttrDefinition> definition) {
  // The definition must be used before it is moved into the list below, which leaves the parameter
  // null. The move doesn't change the object's address, so the TypeID registered here stays
  // correct.
  addAttribute(definition->getTypeID(), makeRecord(*definition));
  getContext()->getImpl().uniquer.registerParametricStorageType<DynamicStorage<Attribute>>(
      definition->getTypeID());
  // From here on, the parser can find the attribute by its name.
  attributes.push_back(std::move(definition));
}

void ExtensibleDialect::registerDynamicType(std::unique_ptr<DynamicTypeDefinition> definition) {
  addType(definition->getTypeID(), makeRecord(*definition));
  getContext()->getImpl().uniquer.registerParametricStorageType<DynamicStorage<Type>>(
      definition->getTypeID());
  // Types have their own list, so a type name is never matched against attributes.
  types.push_back(std::move(definition));
}

void ExtensibleDialect::registerDynamicOp(std::unique_ptr<DynamicOpDefinition> definition) {
  RegisteredOperationName::insert(std::make_unique<DynamicOpDefinition::Model>(*definition), {});
  // This list is not searched by name, unlike those of attributes and types; it only owns the
  // definitions that the models refer to.
  operations.push_back(std::move(definition));
}

OptionalParseResult ExtensibleDialect::parseOptionalDynamicAttr(StringRef name, AsmParser &parser,
                                                                Attribute &result) const {
  return parseAttrOrType(findDefinition(attributes, name), parser, result);
}
OptionalParseResult ExtensibleDialect::parseOptionalDynamicType(StringRef name, AsmParser &parser,
                                                                Type &result) const {
  return parseAttrOrType(findDefinition(types, name), parser, result);
}

// Needs no dialect object, since the value leads to its own definition.
bool ExtensibleDialect::printIfDynamicAttr(Attribute attribute, AsmPrinter &printer) {
  return printIfDynamic(attribute, printer);
}
bool ExtensibleDialect::printIfDynamicType(Type type, AsmPrinter &printer) {
  return printIfDynamic(type, printer);
}

}  // namespace pyxo
