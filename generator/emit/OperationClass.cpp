/*
 * Writes the C++ class of one operation as text lines through a SourceWriter. emitOperationClass
 * joins the traits for the base class, then fills the class body with accessors, setters, builders
 * and hooks. The helpers all read the same OperationFacts, and they have to agree: where
 * listTraits adds an interface because of a fact, emitHooks declares the function for it under the
 * same condition. Operands, results, regions and successors are addressed by group number, which
 * serves as a direct index only while the groups before it hold one value each. Many functions are
 * only declared, so their definitions must match these signatures.
 */
#include "generator/emit/Emitters.h"

namespace generator {

namespace {

/// Returns a trait such as "ZeroOperands" or "NOperands<2>::template Impl".
std::string countTrait(const std::string &what, const std::string &one, size_t single, bool hasOthers) {
  std::string trait = "pyxo::OpTrait::";
  std::string count = std::to_string(single);
  // With other groups present, the single ones only give a lower bound: two single operand groups
  // give AtLeastNOperands<2>. With no single group there is no bound to check, so the trait is
  // VariadicOperands.
  if (hasOthers)
    return trait + (single ? "AtLeastN" + what + "<" + count + ">::template Impl" : "Variadic" + what);
  // Without other groups the number is exact: 2 gives NOperands<2>, 1 gives the name in `one`, and
  // 0 gives ZeroOperands.
  if (single > 1)
    return trait + "N" + what + "<" + count + ">::template Impl";
  return trait + (single ? one : "Zero" + what);
}

/// Returns the traits that check the numbers of regions, results, successors and operands.
std::vector<std::string> listCountTraits(const OperationFacts &facts) {
  const OperationDefinition &op = facts.op;
  // Each single group adds exactly one value, so these are the least numbers of results and
  // operands. They are exact only if they equal the number of groups. That is why the calls below
  // pass `results < op.resultGroups.size()` as `hasOthers`.
  size_t results = countSingle(op.resultGroups), operands = countSingle(op.operandGroups);
  // Only the last successor group is tested. The flag can be true only if there is a group, so
  // subtracting it below, where it counts as 1, can't wrap below zero. Three groups with a
  // variadic last one give AtLeastNSuccessors<2>.
  bool hasVariadicSuccessors = !op.successorGroups.empty() && op.successorGroups.back().isVariadic;
  std::vector<std::string> traits = {
      countTrait("Regions", "OneRegion", facts.singleRegions, facts.hasVariadicRegions),
      countTrait("Results", "OneResult", results, results < op.resultGroups.size())};
  // Both tests are needed. One single result beside a variadic group also makes `results` 1, but
  // such an operation can have more than one result.
  if (results == 1 && op.resultGroups.size() == 1)
    traits.push_back("pyxo::OpTrait::OneTypedResult<" + op.resultGroups[0].values.type.cppClass +
                     ">::template Impl");
  traits.push_back(countTrait("Successors", "OneSuccessor", op.successorGroups.size() - hasVariadicSuccessors,
                              hasVariadicSuccessors));
  traits.push_back(countTrait("Operands", "OneOperand", operands, operands < op.operandGroups.size()));
  return traits;
}

/// Returns all traits. The operation checks them, and searches them for interfaces, in this order.
std::vector<std::string> listTraits(const OperationFacts &facts, const InterfaceSet &interfaces) {
  const OperationDefinition &op = facts.op;
  std::vector<std::string> traits = listCountTraits(facts);
  // This pass takes only the structural traits, and the loop further down takes the other entries.
  // Structural traits therefore come before OpInvariants and the interfaces, however the
  // definition mixes them.
  for (const auto &[trait, interface] : op.traitEntries) {
    if (!trait.isStructural)
      continue;
    // An implicit terminator also requires SingleBlock, which goes directly before it. If the
    // definition lists SingleBlock itself, it is added by its own entry and must not appear twice.
    if (isImplicitTerminator(trait) && !op.hasTrait(SingleBlock))
      traits.push_back(SingleBlock.name);
    traits.push_back(trait.name);
  }
  // Stands after the count traits and structural traits, so those are checked first.
  traits.push_back("pyxo::OpTrait::OpInvariants");
  if (facts.hasProperties)
    traits.push_back("pyxo::BytecodeOpInterface::Trait");

  // An interface that is not in `interfaces` has no definition to give its namespace, so its name
  // is used as written in the definition.
  auto interfaceTrait = [&](const std::string &name) {
    const InterfaceDefinition *definition = findInterface(interfaces, name);
    return (definition ? definition->qualifiedName() : name) + "::Trait";
  };
  // A negative `interface` marks an entry that is a plain trait; otherwise it is an index into
  // `op.interfaces`. Structural traits are skipped here because the first loop has added them.
  for (const auto &[trait, interface] : op.traitEntries)
    if (interface >= 0)
      traits.push_back(interfaceTrait(op.interfaces[static_cast<size_t>(interface)].name));
    else if (!trait.isStructural)
      traits.push_back(trait.name);

  // From here on, traits follow from facts and not from entries of the definition. An interface
  // that the definition already declares is left out, or it would be listed twice; namesResults
  // makes that test itself.
  if (facts.infersTypes() && !op.implementsInterface("InferTypeOpInterface"))
    traits.push_back("pyxo::InferTypeOpInterface::Trait");
  if (facts.namesResults())
    traits.push_back("pyxo::OpAsmOpInterface::Trait");
  if (!op.effects.empty() && !op.hasTrait(MemoryEffects))
    traits.push_back(MemoryEffects.name);
  if (!op.derivedAttributes.empty())
    traits.push_back("pyxo::DerivedAttributeOpInterface::Trait");
  return traits;
}

// Declares the getters of the operand groups. Take a single group, a variadic one and another
// single one: the first getter reads getOperand(0), the second returns getODSOperands(1), and the
// third takes the front of getODSOperands(2), because the length of the second group shifts its
// operand. An unnamed group gets no getter but still counts in the numbering.
void emitOperandAccessors(const OperationFacts &facts, SourceWriter &out) {
  for (size_t i = 0; i < facts.op.operandGroups.size(); ++i) {
    const auto &group = facts.op.operandGroups[i];
    if (group.name.empty())
      continue;
    std::string accessor = "get" + toCamelCase(group.name), number = std::to_string(i);
    // A nested group is a flat run of operands that is split by the lengths in the attribute named
    // by `values.sizes`. The emitted code calls the `Attr` getter of that attribute, so the class
    // must have it.
    if (group.isNested()) {
      out.line("pyxo::OperandRangeRange $0() const { return {getODSOperands($1), $2}; }", accessor, number,
               "get" + toCamelCase(group.values.sizes) + "Attr()");
      out.line(
          "pyxo::MutableOperandRangeRange $0Mutable() { return pyxo::getMutableOperandGroups(op, "
          "description, $1); }",
          accessor, number);
      continue;
    }
    if (group.isVariadic())
      out.line("pyxo::OperandRange $0() const { return getODSOperands($1); }", accessor, number);
    else if (facts.hasFixedPlace(facts.op.operandGroups, i))
      out.line("pyxo::Value $0() const { return op->getOperand($1); }", accessor, number);
    else
      out.line("pyxo::Value $0() const { return getODSOperands($1).front(); }", accessor, number);
    // A single group gets no mutable range. The emitted call uses `description`, the constant that
    // emitOperationClass declares in the same class.
    if (!group.isSingle())
      out.line(
          "pyxo::MutableOperandRange $0Mutable() { return pyxo::getMutableOperandGroup(op, description, $1); "
          "}",
          accessor, number);
  }
}

// Chooses between range, direct index and front of the group as emitOperandAccessors does, but
// wraps one result in a TypedValue with the C++ class of its constraint.
void emitResultAccessors(const OperationFacts &facts, SourceWriter &out) {
  const auto &groups = facts.op.resultGroups;
  for (size_t i = 0; i < groups.size(); ++i) {
    const auto &group = groups[i];
    std::string accessor = "get" + toCamelCase(group.name), number = std::to_string(i);
    // The trait `OneTypedResult` already has `getResult`.
    bool isKnownByTrait = accessor == "getResult" && groups.size() == 1 && group.isSingle();
    if (group.name.empty() || isKnownByTrait)
      continue;
    std::string type = "pyxo::TypedValue<" + group.values.type.cppClass + ">";
    if (group.isVariadic())
      out.line("pyxo::ResultRange $0() const { return getODSResults($1); }", accessor, number);
    else if (facts.hasFixedPlace(groups, i))
      out.line("$0 $1() const { return $0(op->getResult($2)); }", type, accessor, number);
    else
      out.line("$0 $1() const { return $0(getODSResults($2).front()); }", type, accessor, number);
  }
}

void emitRegionAccessors(const OperationFacts &facts, SourceWriter &out) {
  for (size_t i = 0; i < facts.op.regionGroups.size(); ++i) {
    const auto &group = facts.op.regionGroups[i];
    if (group.name.empty())
      continue;
    std::string accessor = "get" + toCamelCase(group.name), number = std::to_string(i);
    // The slice runs from this group to the last region, so a variadic group must be last, and
    // each group before it must hold one region. If group 2 is variadic and the operation has five
    // regions, the getter returns regions 2 to 4.
    if (group.isVariadic)
      out.line("dosk::MutableArrayRef<pyxo::Region> $0() const { return op->getRegions().slice($1); }",
               accessor, number);
    else
      out.line("pyxo::Region &$0() const { return op->getRegion($1); }", accessor, number);
  }
  for (size_t i = 0; i < facts.op.successorGroups.size(); ++i) {
    const auto &group = facts.op.successorGroups[i];
    std::string accessor = "get" + toCamelCase(group.name), number = std::to_string(i);
    // As with regions, a variadic group takes all successors from its number on and must therefore
    // be last.
    if (group.isVariadic)
      out.line("pyxo::SuccessorRange $0() const { return op->getSuccessors().drop_front($1); }", accessor,
               number);
    else
      out.line("pyxo::Block *$0() const { return op->getSuccessor($1); }", accessor, number);
  }
}

void emitSetters(const OperationFacts &facts, SourceWriter &out) {
  // `argument.index` counts within the list for its kind, `propertyMembers` or `attributes`, not
  // within `arguments`. Arguments of other kinds get no setter here.
  for (const auto &argument : facts.op.arguments) {
    if (argument.kind == OperationDefinition::Argument::Kind::Property) {
      const auto &property = facts.op.propertyMembers[argument.index];
      out.line("void set$0($1) { getProperties().set$0(value); }", toCamelCase(property.name),
               declare(property.constraint.valueType, "value"));
    } else if (argument.kind == OperationDefinition::Argument::Kind::Attribute) {
      const auto &[name, constraint, location] = facts.op.attributes[argument.index];
      // The member name goes through toIdentifier because an attribute can be named like a
      // keyword: `default` is stored in `default_`. The function name needs no such change, as its
      // prefix and suffix keep it from being a keyword.
      out.line("void set$0Attr($1 value) { getProperties().$2 = value; }", toCamelCase(name),
               constraint.storageClass, toIdentifier(name));
      // If `write` is empty, the setter above, which takes the storage class, stays the only one.
      if (constraint.write.empty())
        continue;
      // An optional attribute takes a std::optional so that a caller can pass no value. A unit
      // attribute takes its plain type even if it is optional.
      bool isOptional = constraint.presence == Presence::Optional && !constraint.isUnit;
      out.line("void set$0($1 value);", toCamelCase(name),
               isOptional ? "std::optional<" + constraint.plainType + ">" : constraint.plainType);
    }
  }
  for (const auto &derived : facts.op.derivedAttributes)
    out.line("$0 get$1() const;", derived.type, toCamelCase(derived.name));
}

/// Declares a function that infers the result types, or parts of them such as the shape, before the operation
/// is created.
void declareInference(const std::string &function, const std::string &inputs, const std::string &results,
                      SourceWriter &out) {
  // `inputs` and `results` are complete parameter declarations, so `inputs` can hold one
  // parameter, as for an adaptor, or several.
  out.line(
      "static dosk::LogicalResult $0(pyxo::PYXOContext *context, std::optional<pyxo::Location> location, $1, "
      "$2);",
      function, inputs, results);
}

void declareInferences(const OperationFacts &facts, SourceWriter &out) {
  // Begins with a space and a parameter name because it is appended to a type: `pyxo::ValueRange`
  // for types, `pyxo::ValueShapeRange` for shapes.
  const std::string details =
      " operands, pyxo::DictionaryAttr attributes, pyxo::PropertyRef properties, pyxo::RegionRange regions";
  const std::string types = "dosk::SmallVectorImpl<pyxo::Type> &types";
  const std::string components = "dosk::SmallVectorImpl<pyxo::ShapedTypeComponents> &components";
  // `Own` is left out, so no inferReturnTypes is declared here for it. `FromAdaptor` gets this
  // overload and the one below.
  if (facts.infersTypes() && facts.inference != OperationFacts::Inference::Own)
    declareInference("inferReturnTypes", "pyxo::ValueRange" + details, types, out);
  // For an adaptor, the class also has a function that is written by hand.
  if (facts.inference == OperationFacts::Inference::FromAdaptor)
    declareInference("inferReturnTypes", "Adaptor adaptor", types, out);
  if (facts.op.hasTrait(InferShapedTypeOpAdaptor)) {
    declareInference("inferReturnTypeComponents", "pyxo::ValueShapeRange" + details, components, out);
    declareInference("inferReturnTypeComponents", "Adaptor adaptor", components, out);
  }
}

/// Declares the functions that parse and print the operation, and those that read and write its properties.
void declareTextAndBytecode(const OperationDefinition &op, SourceWriter &out) {
  // The functions that parse or read are static and fill an OperationState, since the operation
  // doesn't exist yet. `print` and `writeProperties` are members of an existing operation.
  if (op.hasForm || op.hasOwnText) {
    out.line("static dosk::ParseResult parse(pyxo::OpAsmParser &parser, pyxo::OperationState &state);");
    out.line("void print(pyxo::OpAsmPrinter &printer);");
  }
  if (op.hasOwnPropertyText) {
    out.line(
        "static dosk::ParseResult parseProperties(pyxo::OpAsmParser &parser, pyxo::OperationState &state);");
    out.line(
        "static void printProperties(pyxo::PYXOContext *context, pyxo::OpAsmPrinter &printer, const "
        "Properties &properties, dosk::ArrayRef<dosk::StringRef> elidedNames);");
  }
  if (op.hasOwnPropertyBytecode) {
    out.line(
        "static dosk::LogicalResult readProperties(pyxo::DialectBytecodeReader &reader, pyxo::OperationState "
        "&state);");
    out.line("void writeProperties(pyxo::DialectBytecodeWriter &writer);");
  }
}

/// Declares the functions that implement interfaces, and those that are written by hand.
void emitHooks(const OperationFacts &facts, const InterfaceSet &interfaces, SourceWriter &out) {
  const OperationDefinition &op = facts.op;
  emitInterfaceMethods(op.interfaces, interfaces, out);
  declareInferences(facts, out);
  // Uses the same condition as listTraits does for OpAsmOpInterface. Change both together, or the
  // class gets the trait without its function; the same holds for the derived attributes below.
  if (facts.namesResults())
    out.line("void getAsmResultNames(dosk::function_ref<void(pyxo::Value, dosk::StringRef)> setName);");
  if (op.statesEffects())
    out.line("void getEffects(dosk::SmallVectorImpl<pyxo::MemoryEffects::EffectInstance> &effects);");
  if (!op.derivedAttributes.empty()) {
    out.line("static bool isDerivedAttribute(dosk::StringRef name);");
    out.line("pyxo::DictionaryAttr materializeDerivedAttributes();");
  }
  declareTextAndBytecode(op, out);
  if (op.hasVerifier)
    out.line("dosk::LogicalResult verify();");
  if (op.hasRegionVerifier)
    out.line("dosk::LogicalResult verifyRegions();");
  // The short form returns one fold result, so it needs exactly one result in every operation of
  // the class. With no results, several groups or one variadic group, `fold` fills a list instead.
  if (op.hasFolder && op.resultGroups.size() == 1 && op.resultGroups[0].isSingle())
    out.line("pyxo::OpFoldResult fold(FoldAdaptor adaptor);");
  else if (op.hasFolder)
    out.line(
        "dosk::LogicalResult fold(FoldAdaptor adaptor, dosk::SmallVectorImpl<pyxo::OpFoldResult> &results);");
  if (op.hasCanonicalizer)
    out.line(
        "static void getCanonicalizationPatterns(pyxo::RewritePatternSet &patterns, pyxo::PYXOContext "
        "*context);");
  for (const std::string &declaration : op.memberDeclarations)
    out.line(declaration);
}

}  // namespace

void emitOperationClass(const OperationFacts &facts, const InterfaceSet &interfaces, SourceWriter &out) {
  const OperationDefinition &op = facts.op;
  std::string traits = joinTexts(listTraits(facts, interfaces));

  out.inNamespace(facts.library.nameSpace);
  out.line("/// \"$0\".", facts.fullName());
  out.line("class $0 $1", facts.library.exportMacro, op.className);
  out.line("    : public pyxo::Op<$0, $1>,", op.className, traits);
  // The base class names `Properties` as a member of the adaptor base, so C++ needs the complete
  // definition of that adaptor base before this class. The name starts with `detail::` and is
  // looked up from the library's namespace, opened above.
  out.line("      public pyxo::DescribedOperation<$0, $1> {", op.className, facts.propertiesClass());
  out.block("public:", "};", [&] {
    out.line("using Base::Base;");
    out.line("using Adaptor = $0Adaptor;", op.className);
    out.line("template <class RangeT>");
    out.line("using GenericAdaptor = $0GenericAdaptor<RangeT>;", op.className);
    // The operand range of this adaptor holds attributes instead of values. The `fold` functions
    // that emitHooks declares take it.
    out.line("using FoldAdaptor = GenericAdaptor<dosk::ArrayRef<pyxo::Attribute>>;");
    out.blank();
    out.line("static constexpr dosk::StringRef getOperationName() { return \"$0\"; }", facts.fullName());
    out.line("static dosk::ArrayRef<dosk::StringRef> getAttributeNames();");
    // A reference to a constant in `detail`, which must be declared earlier. The mutable operand
    // getters pass it on.
    out.line("static constexpr const pyxo::OperationDescription &description = detail::$0::description;",
             facts.adaptorBase());
    out.blank();
    emitOperandAccessors(facts, out);
    emitResultAccessors(facts, out);
    emitRegionAccessors(facts, out);
    // The text is the expression for the stored properties; the setters write through the same
    // one.
    emitAttributeGetters(facts, "getProperties()", out);
    emitSetters(facts, out);
    out.blank();
    emitBuilderDeclarations(facts, out);
    out.blank();
    emitHooks(facts, interfaces, out);
  });
}

}  // namespace generator
