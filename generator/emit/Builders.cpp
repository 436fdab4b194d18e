#include <functional>
#include <set>

#include "generator/emit/Emitters.h"

namespace generator {

namespace {

struct Variable {
  std::string type, name;
};

/// One `build` function: its parameters after the builder and the state, and its body.
struct BuildFunction {
  std::vector<Variable> parameters;
  std::function<void(SourceWriter &)> emitBody;
  /// What follows the name of the last parameter in the declaration.
  std::string lastDefault;
};

std::string declareAll(const std::vector<Variable> &variables) {
  std::vector<std::string> result;
  for (const Variable &variable : variables)
    result.push_back(declareVariable(variable.type, variable.name));
  return joinTexts(result);
}
std::string nameAll(const std::vector<Variable> &variables) {
  std::vector<std::string> result;
  for (const Variable &variable : variables)
    result.push_back(variable.name);
  return joinTexts(result);
}
std::string withPrefix(const std::string &text) { return text.empty() ? "" : ", " + text; }

class BuilderEmitter {
public:
  explicit BuilderEmitter(const OperationFacts &facts) : facts(facts), op(facts.op) {}

  std::vector<BuildFunction> collect() {
    if (op.hasOnlyOwnBuilders)
      return {};
    std::vector<Variable> arguments = collectArguments(false), values = collectArguments(true);
    addNamedForms(arguments, "");
    if (hasPlainForm())
      addPlainForms(values);
    addGenericForms();
    return std::move(functions);
  }

  /// What all named forms have in common.
  void emitArgumentsFunction(SourceWriter &out) {
    out.block(
        format("void $0::addArguments([[maybe_unused]] OpBuilder &builder, [[maybe_unused]] OperationState "
               "&state$1) {",
               {op.className, withPrefix(declareAll(collectArguments(false)))}),
        "}", [&] { emitArgumentsBody(out); });
  }
  std::string declareArguments() { return withPrefix(declareAll(collectArguments(false))); }

private:
  using Kind = OperationDefinition::Argument::Kind;

  static std::string variableName(const std::string &name, const std::string &fallback) {
    std::string result = toIdentifier(name.empty() ? fallback : name);
    return result == "builder" || result == "state" || result == "properties" ? result + "_" : result;
  }

  std::vector<Variable> collectArguments(bool arePlain) const {
    std::vector<Variable> result;
    for (const auto &[kind, index] : op.arguments) {
      if (kind == Kind::Operand) {
        const auto &group = op.operandGroups[index];
        std::string type = group.isNested()     ? "dosk::ArrayRef<pyxo::ValueRange>"
                           : group.isVariadic() ? "pyxo::ValueRange"
                                                : "pyxo::Value";
        result.push_back({type, variableName(group.name, "operand" + std::to_string(index))});
      } else if (kind == Kind::Property) {
        const auto &property = op.propertyMembers[index];
        result.push_back({property.constraint.valueType, variableName(property.name, "")});
      } else if (!facts.isSizesAttribute(index)) {
        const auto &attribute = op.attributes[index];
        bool isPlain = arePlain && takesPlainValue(attribute.constraint);
        result.push_back({isPlain ? attribute.constraint.plainType : attribute.constraint.storageClass,
                          variableName(attribute.name, "")});
      }
    }
    for (const auto &group : op.successorGroups)
      result.push_back(
          {group.isVariadic ? "pyxo::BlockRange" : "pyxo::Block *", variableName(group.name, "successor")});
    if (facts.hasVariadicRegions)
      result.push_back({"unsigned", variableName(op.regionGroups.back().name, "regions") + "Count"});
    return result;
  }

  static bool takesPlainValue(const AttributeConstraint &constraint) {
    return !constraint.write.empty() && (constraint.isUnit || constraint.presence != Presence::Optional);
  }
  bool hasPlainForm() const {
    for (size_t i = 0; i < op.attributes.size(); ++i)
      if (takesPlainValue(op.attributes[i].constraint) && !facts.isSizesAttribute(i))
        return true;
    return false;
  }

  std::vector<Variable> collectResultTypes() const {
    std::vector<Variable> result;
    for (size_t i = 0; i < op.resultGroups.size(); ++i) {
      const auto &group = op.resultGroups[i];
      result.push_back(
          {group.isVariadic() ? "pyxo::TypeRange" : "pyxo::Type",
           (group.name.empty() ? "result" + std::to_string(i) : variableName(group.name, "")) + "Type"});
    }
    return result;
  }

  /// Forms with the same parameters exist once.
  void add(BuildFunction function) {
    std::vector<std::string> types;
    for (const Variable &variable : function.parameters)
      types.push_back(variable.type);
    if (signatures.insert(joinTexts(types)).second)
      functions.push_back(std::move(function));
  }

  /// The three named forms; `arguments` are handed on as `passed`, or under their own names.
  void addNamedForms(const std::vector<Variable> &arguments, const std::string &passed) {
    std::string call =
        "addArguments(builder, state" + withPrefix(passed.empty() ? nameAll(arguments) : passed) + ");";
    std::vector<Variable> separate = collectResultTypes();
    separate.insert(separate.end(), arguments.begin(), arguments.end());
    if (!isServedByGeneric(separate, "pyxo::TypeRange"))
      add({separate,
           [this, call](SourceWriter &out) {
             out.line(call);
             emitResultTypes(out);
           },
           ""});

    std::vector<Variable> together = {{"pyxo::TypeRange", "resultTypes"}};
    together.insert(together.end(), arguments.begin(), arguments.end());
    if (!isServedByGeneric(together, "pyxo::TypeRange"))
      add({together,
           [call](SourceWriter &out) {
             out.line(call);
             out.line("state.addTypes(resultTypes);");
           },
           ""});

    if (facts.infersTypes() && !isServedByGeneric(arguments, ""))
      add({arguments,
           [call](SourceWriter &out) {
             out.line(call);
             out.line("addInferredTypes(state, &inferReturnTypes);");
           },
           ""});
  }

  /// The generic forms take a list of operands too, and may leave out the attributes.
  bool isServedByGeneric(const std::vector<Variable> &parameters, const std::string &types) const {
    std::vector<std::string> expected = {"pyxo::ValueRange"};
    if (!types.empty())
      expected.insert(expected.begin(), types);
    std::vector<std::string> actual;
    for (const Variable &parameter : parameters)
      actual.push_back(parameter.type);
    return actual == expected;
  }

  void addPlainForms(const std::vector<Variable> &values) {
    std::vector<std::string> passed;
    size_t next = 0;
    for (const auto &[kind, index] : op.arguments) {
      if (kind == Kind::Attribute && facts.isSizesAttribute(index))
        continue;
      const std::string &name = values[next++].name;
      const AttributeConstraint *constraint =
          kind == Kind::Attribute ? &op.attributes[index].constraint : nullptr;
      if (!constraint || !takesPlainValue(*constraint))
        passed.push_back(name);
      else if (constraint->isUnit)
        passed.push_back(name + " ? builder.getUnitAttr() : UnitAttr()");
      else
        passed.push_back(replaceValue(constraint->write, name));
    }
    for (; next < values.size(); ++next)
      passed.push_back(values[next].name);
    addNamedForms(values, joinTexts(passed));
  }

  void addGenericForms() {
    std::string regions = std::to_string(facts.singleRegions);
    std::vector<Variable> rest;
    if (facts.hasVariadicRegions) {
      rest = {{"unsigned", "regionCount"}};
      regions = "regionCount";
    }
    // The operand whose type the result takes, where nothing else says how to infer it.
    bool takesOperandType = !facts.infersTypes() && op.hasTrait(SameOperandsAndResultType) &&
                            op.resultGroups.size() == 1 && op.resultGroups[0].isSingle();
    for (bool hasProperties : {false, true}) {
      std::vector<Variable> parameters = {{"pyxo::ValueRange", "operands"}};
      if (hasProperties)
        parameters.push_back({"const Properties &", "properties"});
      parameters.push_back({"dosk::ArrayRef<pyxo::NamedAttribute>", "attributes"});
      parameters.insert(parameters.end(), rest.begin(), rest.end());
      std::string lastDefault = rest.empty() ? " = {}" : "";
      std::string start = hasProperties && facts.hasProperties
                              ? "state.useProperties(const_cast<Properties &>(properties));\n"
                              : "";
      std::string call = format("addGenericArguments(state, description, operands, attributes, $0, $1);",
                                {regions, hasProperties ? "false" : "true"});

      std::vector<Variable> withTypes = parameters;
      withTypes.insert(withTypes.begin(), {"pyxo::TypeRange", "resultTypes"});
      auto emitStart = [start, call, hasProperties, this](SourceWriter &out) {
        if (hasProperties && !facts.hasProperties)
          out.line("static_cast<void>(properties);");
        if (!start.empty())
          out.line("state.useProperties(const_cast<Properties &>(properties));");
        out.line(call);
      };
      add({withTypes,
           [emitStart](SourceWriter &out) {
             emitStart(out);
             out.line("state.addTypes(resultTypes);");
           },
           lastDefault});
      if (facts.infersTypes() || takesOperandType)
        add({parameters,
             [emitStart, takesOperandType](SourceWriter &out) {
               emitStart(out);
               out.line(takesOperandType ? "addTypeOfFirstOperand(state);"
                                         : "addInferredTypes(state, &inferReturnTypes, true);");
             },
             lastDefault});
    }
  }

  static std::string replaceValue(std::string expression, const std::string &name) {
    size_t position = 0;
    while ((position = expression.find("value", position)) != std::string::npos) {
      expression.replace(position, 5, name);
      position += name.size();
    }
    return expression;
  }

  /// How many values a group was given.
  static std::string countOf(const OperationDefinition::ValueGroup &group, const std::string &name) {
    if (group.isSingle())
      return "1";
    if (group.isVariadic())
      return "static_cast<int32_t>(" + name + ".size())";
    return name + " ? 1 : 0";
  }

  void emitArgumentsBody(SourceWriter &out) {
    std::vector<std::string> sizes;
    for (size_t i = 0; i < op.operandGroups.size(); ++i) {
      const auto &group = op.operandGroups[i];
      std::string name = variableName(group.name, "operand" + std::to_string(i));
      sizes.push_back(countOf(group, name));
      if (group.isNested())
        out.line("for (ValueRange range : $0)\n  state.addOperands(range);", name);
      else if (group.values.kind == GroupKind::Optional)
        out.line("if ($0)\n  state.addOperands($0);", name);
      else
        out.line("state.addOperands($0);", name);
    }
    if (facts.hasProperties)
      emitProperties(sizes, out);
    for (size_t i = 0; i < facts.singleRegions; ++i)
      out.line("state.addRegion();");
    if (facts.hasVariadicRegions)
      out.line("for (unsigned i = 0; i < $0Count; ++i)\n  state.addRegion();",
               variableName(op.regionGroups.back().name, "regions"));
    for (const auto &group : op.successorGroups)
      out.line("state.addSuccessors($0);", variableName(group.name, "successor"));
  }

  void emitProperties(const std::vector<std::string> &sizes, SourceWriter &out) {
    out.line("[[maybe_unused]] auto &properties = state.getOrAddProperties<Properties>();");
    if (facts.hasOperandSizes)
      out.line("properties.operandSegmentSizes = {$0};", joinTexts(sizes));
    for (const auto &group : op.operandGroups)
      if (group.isNested())
        out.line("properties.$0 = getRangeSizes(builder, $1);", toIdentifier(group.values.sizes),
                 variableName(group.name, ""));
    for (const auto &[kind, index] : op.arguments) {
      if (kind == Kind::Property) {
        const auto &property = op.propertyMembers[index];
        out.line("assignProperty(properties.$0, $1);", toIdentifier(property.name),
                 variableName(property.name, ""));
      } else if (kind == Kind::Attribute && !facts.isSizesAttribute(index)) {
        const auto &attribute = op.attributes[index];
        out.line("properties.$0 = $1;", toIdentifier(attribute.name), variableName(attribute.name, ""));
      }
    }
  }

  void emitResultTypes(SourceWriter &out) {
    std::vector<Variable> types = collectResultTypes();
    std::vector<std::string> sizes;
    for (size_t i = 0; i < types.size(); ++i) {
      const auto &group = op.resultGroups[i];
      sizes.push_back(countOf(group, types[i].name));
      if (group.values.kind == GroupKind::Optional)
        out.line("if ($0)\n  state.addTypes($0);", types[i].name);
      else
        out.line("state.addTypes($0);", types[i].name);
    }
    if (facts.hasResultSizes)
      out.line("state.getOrAddProperties<Properties>().resultSegmentSizes = {$0};", joinTexts(sizes));
  }

  const OperationFacts &facts;
  const OperationDefinition &op;
  std::vector<BuildFunction> functions;
  std::set<std::string> signatures;
};

}  // namespace

void emitBuilderDeclarations(const OperationFacts &facts, SourceWriter &out) {
  for (const BuildFunction &function : BuilderEmitter(facts).collect())
    out.line("static void build(pyxo::OpBuilder &builder, pyxo::OperationState &state$0$1);",
             withPrefix(declareAll(function.parameters)), function.lastDefault);
  for (const auto &own : facts.op.ownBuilders)
    out.line("static void build(pyxo::OpBuilder &builder, pyxo::OperationState &state$0);",
             withPrefix(own.parameters));
  if (facts.op.hasOnlyOwnBuilders)
    return;
  out.blank();
  out.label("private:");
  out.line("static void addArguments(pyxo::OpBuilder &builder, pyxo::OperationState &state$0);",
           BuilderEmitter(facts).declareArguments());
  out.blank();
  out.label("public:");
}

void emitBuilders(const OperationFacts &facts, SourceWriter &out) {
  const OperationDefinition &op = facts.op;
  for (const auto &own : op.ownBuilders)
    if (!own.body.empty())
      out.block(format("void $0::build([[maybe_unused]] OpBuilder &builder, OperationState &state$1) {",
                       {op.className, withPrefix(own.parameters)}),
                "}", [&] { out.line(own.body); });
  if (op.hasOnlyOwnBuilders)
    return;
  BuilderEmitter(facts).emitArgumentsFunction(out);
  BuilderEmitter emitter(facts);
  for (const BuildFunction &function : emitter.collect())
    out.block(format("void $0::build([[maybe_unused]] OpBuilder &builder, OperationState &state$1) {",
                     {op.className, withPrefix(declareAll(function.parameters))}),
              "}", [&] { function.emitBody(out); });
}

}  // namespace generator
