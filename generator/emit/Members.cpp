/*
 * Writes the C++ definitions of an operation's generated members and of its result type inference.
 * emitMembers runs a MemberEmitter, which goes from attribute names and accessors to result names,
 * effects, derived attributes and interface methods. emitInference is separate and picks one way
 * of computing types from the inference stored in the facts. Both only produce text: expressions
 * from the definitions are pasted into function bodies, so the local names there, such as
 * `attribute`, `value`, `builder` and `type`, are part of what those expressions can use.
 */
#include <algorithm>

#include "generator/emit/Emitters.h"

namespace generator {

namespace {

class MemberEmitter {
public:
  MemberEmitter(const OperationFacts &facts, const InterfaceSet &interfaces, SourceWriter &out)
      : facts(facts), op(facts.op), name(facts.op.className), interfaces(interfaces), out(out) {}

  // The optional members are written only under their conditions. C++ needs a declaration in the
  // class for each of these definitions, so the code that declares them has to apply the same
  // conditions.
  void emit() {
    emitAttributeNames();
    for (const auto &attribute : op.attributes)
      emitPlainAccessors(attribute);
    if (facts.namesResults())
      out.block(
          format("void $0::getAsmResultNames(dosk::function_ref<void(Value, dosk::StringRef)> setName) {",
                 {name}),
          "}", [&] { out.line("nameResultGroups(op, description, setName);"); });
    if (op.statesEffects())
      emitEffects();
    if (!op.derivedAttributes.empty())
      emitDerivedAttributes();
    emitMethodBodies(name, op.interfaces, interfaces, out);
  }

private:
  void emitAttributeNames() {
    std::vector<std::string> names;
    for (size_t number : facts.sortedAttributes)
      names.push_back(quote(op.attributes[number].name));
    for (const auto &derived : op.derivedAttributes)
      names.push_back(quote(derived.name));
    // Derived names were appended behind the others, so the whole list is sorted again. The name
    // for the operand sizes is a C++ constant and not a quoted text; it is added after sorting and
    // is therefore last.
    std::sort(names.begin(), names.end());
    if (facts.hasOperandSizes)
      names.push_back("OpTrait::operandSizesName");
    // An array without elements isn't valid C++, so this case needs a body of its own.
    if (names.empty()) {
      out.line("dosk::ArrayRef<dosk::StringRef> $0::getAttributeNames() { return {}; }", name);
      return;
    }
    out.block(format("dosk::ArrayRef<dosk::StringRef> $0::getAttributeNames() {", {name}), "}", [&] {
      // The array is static because the returned reference doesn't own the names and must outlive
      // the call.
      out.line("static constexpr dosk::StringRef names[] = {$0};", joinTexts(names));
      out.line("return names;");
    });
  }

  /// Writes accessors for the plain C++ value of an attribute: a getter for the operation and its adaptors,
  /// and a setter.
  void emitPlainAccessors(const OperationDefinition::AttributeMember &attribute) {
    const AttributeConstraint &constraint = attribute.constraint;
    std::string accessor = toCamelCase(attribute.name);
    bool isOptional = constraint.presence == Presence::Optional;
    // The getter is written twice, for the operation and for the adaptor base. Flags get no getter
    // here, nor do attributes without an expression for reading.
    if (!constraint.isUnit && !constraint.read.empty())
      for (const std::string &owner : {name, "detail::" + facts.adaptorBase()}) {
        std::string type = isOptional ? "std::optional<" + constraint.plainType + ">" : constraint.plainType;
        out.block(format("$0 $1::get$2() const {", {type, owner, accessor}), "}", [&] {
          out.line("$0 attribute = get$1Attr();", constraint.storageClass, accessor);
          // For an optional attribute with plain type int64_t, a missing one gives
          // `std::optional<int64_t>()`, which is empty. If the attribute isn't optional, the same
          // line gives `int64_t()`, which is 0.
          out.line("return attribute ? $1 : $0();", type, constraint.read);
        });
      }
    if (constraint.write.empty())
      return;
    // A flag is stored as presence: true sets a UnitAttr, and false passes a null attribute.
    if (constraint.isUnit) {
      out.line(
          "void $0::set$1(bool value) { set$1Attr(value ? UnitAttr::get(op->getContext()) : UnitAttr()); }",
          name, accessor);
      return;
    }
    std::string type = isOptional ? "std::optional<" + constraint.plainType + ">" : constraint.plainType;
    out.block(format("void $0::set$1($2 $3) {", {name, accessor, type, isOptional ? "given" : "value"}), "}",
              [&] {
                // The write expression refers to `value`. An optional parameter is therefore
                // called `given`, and `value` is declared from its content once it is known to be
                // there.
                if (isOptional) {
                  out.line("if (!given)\n  return set$0Attr({});", accessor);
                  out.line("$0 value = *given;", constraint.plainType);
                }
                // Declared only on demand, since an unused local variable could cause a warning.
                if (mentions(constraint.write, "builder"))
                  out.line("Builder builder(op->getContext());");
                out.line("set$0Attr($1);", accessor, constraint.write);
              });
  }

  void emitEffects() {
    out.block(format("void $0::getEffects([[maybe_unused]] "
                     "dosk::SmallVectorImpl<MemoryEffects::EffectInstance> &effects) {",
                     {name}),
              "}", [&] {
                for (const auto &effect : op.effects)
                  emitEffect(effect);
              });
  }

  // The target is looked up among operands, then results, then attributes, and the first match
  // decides. Kind "Read" without a resource on operand 1 gives `addOperandEffects(op, description,
  // 1, MemoryEffects::Read::get(), SideEffects::DefaultResource::get(), effects);`.
  void emitEffect(const OperationDefinition::Effect &effect) {
    std::string kind = "MemoryEffects::" + effect.kind + "::get()";
    std::string resource =
        effect.resource.empty() ? "SideEffects::DefaultResource::get()" : effect.resource + "::get()";
    std::string add;
    if (std::optional<size_t> operand = facts.findOperand(effect.target)) {
      add = format("addOperandEffects(op, description, $0, $1, $2, effects);",
                   {std::to_string(*operand), kind, resource});
    } else if (std::optional<size_t> result = facts.findResult(effect.target)) {
      add = format("addResultEffects(op, description, $0, $1, $2, effects);",
                   {std::to_string(*result), kind, resource});
    } else if (std::optional<size_t> attribute = facts.findAttribute(effect.target)) {
      std::string symbol = "get" + toCamelCase(effect.target) + "Attr()";
      // If the symbol is missing, there is no effect.
      bool isOptional = op.attributes[*attribute].constraint.presence == Presence::Optional;
      add = format("$0effects.emplace_back($1, $2, $3);",
                   {isOptional ? "if (" + symbol + ") " : "", kind, symbol, resource});
    } else {
      // A target that names no such part, for example an empty one, gives an effect that isn't
      // tied to a value or symbol.
      add = format("effects.emplace_back($0, $1);", {kind, resource});
    }
    out.lineFrom(effect.location, add);
  }

  // Writes a getter for each derived attribute, then the test for their names, and last the
  // function that collects them in a dictionary by calling the getters.
  void emitDerivedAttributes() {
    std::vector<std::string> tests;
    for (const auto &derived : op.derivedAttributes) {
      tests.push_back("name == " + quote(derived.name));
      out.block(format("$0 $1::get$2() const {", {derived.type, name, toCamelCase(derived.name)}), "}", [&] {
        // Lets the expression use `op` for the operation itself, hiding the member of that name.
        out.line("[[maybe_unused]] $0 op = *this;", name);
        out.lineFrom(derived.location, "return $0;", derived.value);
      });
    }
    // The tests are joined into one expression, as in `name == "a" || name == "b"`. The list must
    // not be empty, or the return statement would have no value; emit() sees to that.
    out.line("bool $0::isDerivedAttribute(dosk::StringRef name) { return $1; }", name,
             joinTexts(tests, " || "));
    out.block(format("DictionaryAttr $0::materializeDerivedAttributes() {", {name}), "}", [&] {
      out.line("[[maybe_unused]] Builder builder(op->getContext());");
      out.line("NamedAttrList attributes;");
      // A block for each attribute keeps the repeated names `value` and `attribute` from clashing.
      // A null attribute is left out of the dictionary.
      for (const auto &derived : op.derivedAttributes)
        out.block("{", "}", [&] {
          out.line("auto value = get$0();", toCamelCase(derived.name));
          out.lineFrom(derived.location, "Attribute attribute = $0;", derived.attribute);
          out.line("if (attribute)\n  attributes.append($0, attribute);", quote(derived.name));
        });
      out.line("return attributes.getDictionary(op->getContext());");
    });
  }

  // All members are references, so the facts, interfaces and writer must outlive the emitter.
  // emitMembers uses it only as a temporary.
  const OperationFacts &facts;
  const OperationDefinition &op;
  const std::string &name;
  const InterfaceSet &interfaces;
  SourceWriter &out;
};

// The bodies from emitKnownTypes and emitTypeFromAnother use these parameter names, so a renaming
// must include them. Which ones a body uses depends on the kind of inference, hence the
// attributes.
constexpr const char *inferenceParameters =
    "[[maybe_unused]] PYXOContext *context, std::optional<Location>, [[maybe_unused]] ValueRange operands, "
    "[[maybe_unused]] DictionaryAttr attributes, [[maybe_unused]] PropertyRef properties, RegionRange, "
    "dosk::SmallVectorImpl<Type> &types";

/// Writes an inference function that creates an adaptor, and passes it to the function that is written by
/// hand.
void emitAdaptorInference(const std::string &className, const std::string &function,
                          const std::string &operands, const std::string &results, SourceWriter &out) {
  out.block(format("dosk::LogicalResult $0::$1(PYXOContext *context, std::optional<Location> location, $2 "
                   "operands, DictionaryAttr attributes, PropertyRef properties, RegionRange regions, "
                   "dosk::SmallVectorImpl<$3> &results) {",
                   {className, function, operands, results}),
            "}", [&] {
              // Calls an overload with the same name that takes the adaptor in place of operands,
              // attributes, properties and regions.
              out.line(
                  "return $0(context, location, makeAdaptor<Adaptor>(operands, attributes, properties, "
                  "regions), results);",
                  function);
            });
}

/// Writes statements that set `types` to the only types that the constraints allow.
void emitKnownTypes(const OperationFacts &facts, SourceWriter &out) {
  // One expression per result group, in order, so each group must stand for exactly one result.
  // The expressions may use `builder`, which is declared before them.
  std::vector<std::string> types;
  for (const auto &group : facts.op.resultGroups)
    types.push_back(group.values.type.build);
  out.line("[[maybe_unused]] Builder builder(context);");
  out.line("types.assign({$0});", joinTexts(types));
}

/// Writes statements that compute the type of the only result from that of an operand or attribute.
void emitTypeFromAnother(const OperationFacts &facts, SourceWriter &out) {
  // The list has one entry even if the inference fails.
  out.line("types.resize(1);");
  if (facts.inference == OperationFacts::Inference::FromOperand) {
    std::string index = std::to_string(facts.inferenceSource);
    // Inference can run on incomplete operands, so a missing or null one makes it fail before its
    // type is read.
    out.line("if (operands.size() <= $0 || !operands[$0])\n  return dosk::failure();", index);
    out.line("Type type = operands[$0].getType();", index);
  } else {
    out.line("auto attribute = findInherentAttribute<TypedAttr>(description, $0, properties, attributes);",
             quote(facts.op.attributes[facts.inferenceSource].name));
    out.line("if (!attribute)\n  return dosk::failure();");
    out.line("Type type = attribute.getType();");
  }
  // Both branches leave the source type in `type`, from which the transform computes the result.
  // If the transform is just `type`, the result has the same type as its source.
  out.line("types[0] = $0;", facts.inferenceTransform);
}

}  // namespace

void emitMembers(const OperationFacts &facts, const InterfaceSet &interfaces, SourceWriter &out) {
  MemberEmitter(facts, interfaces, out).emit();
}

void emitInference(const OperationFacts &facts, SourceWriter &out) {
  using Inference = OperationFacts::Inference;
  // This doesn't depend on the kind of inference below, so an operation can get both functions.
  if (facts.op.hasTrait(InferShapedTypeOpAdaptor))
    emitAdaptorInference(facts.op.className, "inferReturnTypeComponents", "ValueShapeRange",
                         "ShapedTypeComponents", out);
  if (facts.inference == Inference::FromAdaptor)
    return emitAdaptorInference(facts.op.className, "inferReturnTypes", "ValueRange", "Type", out);
  if (facts.inference == Inference::None || facts.inference == Inference::Own)
    return;
  out.block(
      format("dosk::LogicalResult $0::inferReturnTypes($1) {", {facts.op.className, inferenceParameters}),
      "}", [&] {
        // Every kind that isn't handled before lands in the else branch, which reads the inference
        // source. A new kind without such a source needs its own case.
        if (facts.inference == Inference::FromConstraints)
          emitKnownTypes(facts, out);
        else
          emitTypeFromAnother(facts, out);
        out.line("return dosk::success();");
      });
}

}  // namespace generator
