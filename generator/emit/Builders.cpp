#include <algorithm>
#include <set>

#include "generator/emit/CppTypes.h"
#include "generator/emit/Emitters.h"

namespace generator {

namespace {

struct Variable {
  std::string type, name;
  /// Whether the parameter is passed on by `std::move`, because a copy would be slow or impossible.
  bool isMoved = false;
  /// For an attribute that is passed as plain C++ data: an expression that creates the attribute.
  std::string attribute = {};
};

/// One `build` function, and the two `create` functions that call it. `parameters` doesn't contain the first
/// parameters: the builder, and the state or location.
struct BuildFunction {
  std::vector<Variable> parameters;
  /// Empty if the function is written by hand.
  std::string body;
  /// Whether the last parameter has a default.
  bool hasOptionalEnd = false;
  /// Whether the function may infer result types. Inference fails for arbitrary arguments, so
  /// `tests/builders` only compiles calls of such functions.
  bool mayInferTypes = false;
  /// Where a definition contains the body; null if the body is generated.
  const DefinitionLocation *location = nullptr;
};

/// Declares the parameters, each after a comma, as in ", pyxo::Value x, bool flag".
std::string declareAll(const std::vector<Variable> &variables) {
  std::string result;
  for (const Variable &variable : variables)
    result += ", " + declare(variable.type, variable.name);
  return result;
}
/// Passes the parameters on to another function, each after a comma, as in ", x, flag".
std::string passAll(const std::vector<Variable> &variables) {
  std::string result;
  for (const Variable &variable : variables)
    result += ", " + (variable.isMoved ? "std::move(" + variable.name + ")" : variable.name);
  return result;
}
/// Returns the types of the parameters. Two overloads can't have the same.
std::string joinTypes(const std::vector<Variable> &parameters) {
  std::vector<std::string> types;
  for (const Variable &parameter : parameters)
    types.push_back(parameter.type);
  return joinTexts(types);
}

/// Splits the parameters in a definition, as in "pyxo::Value value, bool flag".
std::vector<Variable> parseParameters(const std::string &text) {
  std::vector<Variable> result;
  int depth = 0;
  size_t start = 0;
  for (size_t i = 0; i <= text.size(); ++i) {
    if (i < text.size() && (text[i] != ',' || depth)) {
      depth += (text[i] == '<' || text[i] == '(') - (text[i] == '>' || text[i] == ')');
      continue;
    }
    if (text.find_first_not_of(' ', start) >= i)
      continue;
    size_t name = i;
    while (name > start && isWordCharacter(text[name - 1]))
      --name;
    std::string type = text.substr(start, name - start);
    type.erase(0, type.find_first_not_of(' '));
    type.erase(type.find_last_not_of(' ') + 1);
    result.push_back(
        {type, text.substr(name, i - name), type.ends_with("&&") || type.starts_with("std::unique_ptr")});
    start = i + 1;
  }
  return result;
}

/// Replaces the word `value` in an expression by `name`.
std::string replaceValue(const std::string &expression, const std::string &name) {
  std::string result;
  for (size_t i = 0; i < expression.size();) {
    size_t end = i;
    while (end < expression.size() && isWordCharacter(expression[end]))
      ++end;
    if (end == i)
      ++end;
    std::string piece = expression.substr(i, end - i);
    result += piece == "value" ? name : piece;
    i = end;
  }
  return result;
}

/// Collects the `build` functions of a class. For an operand x, an integer attribute n and a result r, their
/// parameters are:
///
///   TypeRange resultTypes, Value x, IntegerAttr n                                         (named builders)
///   Type rType, Value x, IntegerAttr n
///   TypeRange resultTypes, Value x, uint64_t n                                            (plain builders)
///   Type rType, Value x, uint64_t n
///   TypeRange resultTypes, ValueRange operands, ArrayRef<NamedAttribute> attributes = {}  (generic builders)
///   TypeRange resultTypes, ValueRange operands, const Properties &properties,
///       ArrayRef<NamedAttribute> attributes
///
/// If the class infers result types, it also has these functions without the first parameter.
class BuilderCollector {
public:
  explicit BuilderCollector(const OperationFacts &facts) : facts(facts), op(facts.op) {}

  std::vector<BuildFunction> collect() {
    if (!op.hasOnlyOwnBuilders) {
      addNamedBuilders();
      addPlainBuilders();
      addGenericBuilders({attributeList},
                         "addListsWithProperties(state, description, operands, attributes);\n");
      addGenericBuilders({{"const Properties &", "properties"}, attributeList},
                         "state.useProperties(properties);\n"
                         "addLists(state, description, operands, attributes);\n");
    }
    for (const auto &own : op.ownBuilders)
      functions.push_back(
          {parseParameters(own.parameters), own.body, false, facts.infersTypes(), &own.location});
    return std::move(functions);
  }

private:
  using Kind = OperationDefinition::Argument::Kind;

  static std::string variableName(const std::string &name, const std::string &fallback = {}) {
    return toVariable(name.empty() ? fallback : name);
  }
  std::string operandName(size_t index) const {
    return variableName(op.operandGroups[index].name, makeUnique("operand" + std::to_string(index)));
  }

  /// Returns a parameter for each operand, attribute, property and successor. If `arePlain`, attributes are
  /// passed in their plain C++ type, if they have one.
  std::vector<Variable> collectArguments(bool arePlain) const {
    std::vector<Variable> result;
    for (const auto &[kind, index] : op.arguments) {
      if (kind == Kind::Operand) {
        const auto &group = op.operandGroups[index];
        std::string type = group.isNested()     ? "dosk::ArrayRef<pyxo::ValueRange>"
                           : group.isVariadic() ? "pyxo::ValueRange"
                                                : "pyxo::Value";
        result.push_back({type, operandName(index)});
      } else if (kind == Kind::Property) {
        const auto &property = op.propertyMembers[index];
        // If the getter returns a reference, `build` takes an object and moves it into the operation.
        bool isObject = property.constraint.valueType.ends_with('&');
        result.push_back({isObject ? property.constraint.storage : property.constraint.valueType,
                          variableName(property.name), isObject});
      } else if (!facts.isSizesAttribute(index)) {
        const auto &attribute = op.attributes[index];
        bool isPlain = arePlain && takesPlainValue(attribute.constraint);
        std::string name = variableName(attribute.name);
        if (isPlain)
          result.push_back(
              {attribute.constraint.plainType, name, false, createAttribute(attribute.constraint, name)});
        else
          result.push_back({attribute.constraint.storageClass, name});
      }
    }
    for (const auto &group : op.successorGroups)
      result.push_back({group.isVariadic ? "pyxo::BlockRange" : "pyxo::Block *", variableName(group.name)});
    if (facts.hasVariadicRegions)
      result.push_back({"unsigned", regionCountName()});
    return result;
  }
  std::string regionCountName() const {
    return makeUnique(variableName(op.regionGroups.back().name, "regions") + "Count");
  }
  /// Appends "_" to the name of a variable until no part of the operation has the same name.
  std::string makeUnique(std::string name) const {
    auto isTaken = [&](const auto &list) {
      return std::any_of(list.begin(), list.end(), [&](const auto &entry) { return entry.name == name; });
    };
    while (isTaken(op.operandGroups) || isTaken(op.attributes) || isTaken(op.propertyMembers) ||
           isTaken(op.successorGroups))
      name += "_";
    return name;
  }

  static bool takesPlainValue(const AttributeConstraint &constraint) {
    return !constraint.write.empty() && (constraint.isUnit || constraint.presence != Presence::Optional);
  }
  static std::string createAttribute(const AttributeConstraint &constraint, const std::string &value) {
    return constraint.isUnit ? value + " ? builder.getUnitAttr() : UnitAttr()"
                             : replaceValue(constraint.write, value);
  }

  std::vector<Variable> collectResultTypes() const {
    std::vector<Variable> result;
    for (size_t i = 0; i < op.resultGroups.size(); ++i) {
      const auto &group = op.resultGroups[i];
      result.push_back({group.isVariadic() ? "pyxo::TypeRange" : "pyxo::Type",
                        makeUnique(variableName(group.name, "result" + std::to_string(i)) + "Type")});
    }
    return result;
  }

  /// Adds a function, unless there is already one with the same parameter types.
  void add(std::vector<Variable> types, const std::vector<Variable> &arguments, std::string body) {
    bool infersTypes = types.empty() && facts.infersTypes();
    types.insert(types.end(), arguments.begin(), arguments.end());
    if (signatures.insert(joinTypes(types)).second)
      functions.push_back({types, std::move(body), canOmitAttributes(types), infersTypes});
  }

  /// Whether the last parameter, a list of attributes after the operands, can have a default. It can't if
  /// another function has all parameters except for this list: a call without the list would then be
  /// ambiguous.
  bool canOmitAttributes(std::vector<Variable> parameters) const {
    if (!joinTypes(parameters).ends_with(joinTypes({operandList, attributeList})))
      return false;
    parameters.pop_back();
    return !signatures.count(joinTypes(parameters));
  }

  /// Adds functions with a parameter for each operand, attribute and so on. The first takes all result types
  /// as one list, the second has a parameter for each result, and the third infers the types. The others call
  /// the first.
  void addNamedBuilders() {
    std::vector<Variable> arguments = collectArguments(false);
    std::string fill = "build(builder, state, TypeRange()" + passAll(arguments) + ");\n";
    add({resultTypes}, arguments, writeArguments() + "state.addTypes(resultTypes);");
    add(collectResultTypes(), arguments, fill + writeResultTypes());
    if (facts.infersTypes())
      add({}, arguments, fill + "addInferredTypes(state, &inferReturnTypes);");
  }

  /// Like `addNamedBuilders`, but the functions take plain C++ data instead of attributes. They create the
  /// attributes, and call the functions of `addNamedBuilders`. If no attribute has a plain type, these are
  /// the same functions, so `add` skips them.
  void addPlainBuilders() {
    std::vector<Variable> arguments = collectArguments(true);
    std::string passed;
    for (const Variable &argument : arguments)
      passed += argument.attribute.empty() ? passAll({argument}) : ", " + argument.attribute;

    std::vector<std::vector<Variable>> typeParameters = {{resultTypes}, collectResultTypes()};
    if (facts.infersTypes())
      typeParameters.push_back({});
    for (const std::vector<Variable> &types : typeParameters)
      add(types, arguments, "build(builder, state" + passAll(types) + passed + ");");
  }

  /// Adds functions that take all operands as one list, followed by `arguments`. These are either a list of
  /// all attributes and properties, or the properties and a list of the attributes. `body` adds them to
  /// `state`.
  void addGenericBuilders(std::vector<Variable> arguments, std::string body) {
    arguments.insert(arguments.begin(), operandList);
    if (facts.hasVariadicRegions) {
      arguments.push_back({"unsigned", "regionCount"});
      body += writeRegions(0, "regionCount");
    }
    add({resultTypes}, arguments, body + "state.addTypes(resultTypes);");
    if (facts.infersTypes())
      return add({}, arguments, body + "addTypesInferredFromLists(state, &inferReturnTypes);");
    // With this trait, a single result can get the type of the first operand, even if the class infers no
    // types.
    if (op.hasTrait(SameOperandsAndResultType) && op.resultGroups.size() == 1 &&
        op.resultGroups[0].isSingle())
      add({}, arguments, body + "addTypeOfFirstOperand(state);");
  }

  /// Returns a C++ expression for the number of values that were passed for a group.
  static std::string countOf(const OperationDefinition::ValueGroup &group, const std::string &name) {
    return group.isSingle() ? "1" : "countMembers(" + name + ")";
  }

  std::string writeArguments() const {
    SourceWriter out;
    std::vector<std::string> sizes;
    for (size_t i = 0; i < op.operandGroups.size(); ++i) {
      const auto &group = op.operandGroups[i];
      std::string name = operandName(i);
      sizes.push_back(countOf(group, name));
      if (group.isNested())
        out.line("for (ValueRange range : $0)\n  state.addOperands(range);", name);
      else if (group.values.kind == GroupKind::Optional)
        out.line("if ($0)\n  state.addOperands($0);", name);
      else
        out.line("state.addOperands($0);", name);
    }
    if (facts.hasProperties)
      writeProperties(sizes, out);
    for (const auto &group : op.successorGroups)
      out.line("state.addSuccessors($0);", variableName(group.name));
    return out.str() + writeRegions(facts.singleRegions, facts.hasVariadicRegions ? regionCountName() : "");
  }

  /// Returns code that adds `fixedCount` regions, and then as many as the C++ expression `count` says.
  static std::string writeRegions(size_t fixedCount, const std::string &count = "") {
    SourceWriter out;
    for (size_t i = 0; i < fixedCount; ++i)
      out.line("state.addRegion();");
    if (!count.empty())
      out.line("for (unsigned i = 0; i < $0; ++i)\n  state.addRegion();", count);
    return out.str();
  }

  void writeProperties(const std::vector<std::string> &sizes, SourceWriter &out) const {
    bool isAssigned = facts.hasOperandSizes || !op.attributes.empty() || !op.propertyMembers.empty();
    out.line("$0state.getOrAddProperties<Properties>();", isAssigned ? "auto &properties = " : "");
    if (facts.hasOperandSizes)
      out.line("properties.operandSegmentSizes = {$0};", joinTexts(sizes));
    for (size_t i = 0; i < op.operandGroups.size(); ++i)
      if (op.operandGroups[i].isNested())
        out.line("properties.$0 = getRangeSizes(builder, $1);",
                 toIdentifier(op.operandGroups[i].values.sizes), operandName(i));
    for (const auto &[kind, index] : op.arguments) {
      if (kind == Kind::Property) {
        const auto &property = op.propertyMembers[index];
        out.line("assignProperty(properties.$0, $1);", toIdentifier(property.name),
                 variableName(property.name));
      } else if (kind == Kind::Attribute && !facts.isSizesAttribute(index)) {
        const auto &attribute = op.attributes[index];
        out.line("properties.$0 = $1;", toIdentifier(attribute.name), variableName(attribute.name));
      }
    }
  }

  std::string writeResultTypes() const {
    SourceWriter out;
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
    return out.str();
  }

  const Variable resultTypes = {"pyxo::TypeRange", "resultTypes"};
  const Variable operandList = {"pyxo::ValueRange", "operands"};
  const Variable attributeList = {"dosk::ArrayRef<pyxo::NamedAttribute>", "attributes"};
  const OperationFacts &facts;
  const OperationDefinition &op;
  std::vector<BuildFunction> functions;
  std::set<std::string> signatures;
};

}  // namespace

void emitBuilderDeclarations(const OperationFacts &facts, SourceWriter &out) {
  const std::string &name = facts.op.className;
  for (const BuildFunction &function : BuilderCollector(facts).collect()) {
    std::string parameters = declareAll(function.parameters) + (function.hasOptionalEnd ? " = {}" : "");
    std::string arguments = passAll(function.parameters);
    out.line("static void build(pyxo::OpBuilder &builder, pyxo::OperationState &state$0);", parameters);
    // `create` is defined in the class, so that it is only compiled to machine code if something calls it.
    out.block(
        format("static $0 create(pyxo::OpBuilder &builder, pyxo::Location location$1) {", {name, parameters}),
        "}", [&] {
          out.line("pyxo::OperationState state = builder.makeState<$0>(location);", name);
          out.line("build(builder, state$0);", arguments);
          out.line("return pyxo::dyn_cast<$0>(builder.create(state));", name);
        });
    out.block(
        format("static $0 create(pyxo::ImplicitLocOpBuilder &builder$1) {", {name, parameters}), "}", [&] {
          out.line("return create(static_cast<pyxo::OpBuilder &>(builder), builder.getLoc()$0);", arguments);
        });
  }
}

void emitBuilders(const OperationFacts &facts, SourceWriter &out) {
  const std::string &name = facts.op.className;
  for (const BuildFunction &function : BuilderCollector(facts).collect()) {
    auto emitBody = [&] {
      function.location ? out.lineFrom(*function.location, function.body) : out.line(function.body);
    };
    if (!function.body.empty())
      out.block(format("void $0::build(OpBuilder &$1, OperationState &state$2) {",
                       {name, mentions(function.body, "builder") ? "builder" : "",
                        declareAll(function.parameters)}),
                "}", emitBody);
  }
}

/// Returns why a builder can't have the parameter; empty if it can.
static std::string findParameterFault(const Variable &parameter) {
  const std::string &type = parameter.type, &name = parameter.name;
  if (type.find('=') != std::string::npos)
    return "the parameters of a builder can't have defaults; add another builder() without the parameter";
  if (type.empty() || name.empty() || type.ends_with(':'))
    return "each parameter of a builder needs a type and a name; add what is missing";
  if (name == "builder" || name == "state" || name == "location")
    return "each builder already has a parameter \"" + name + "\"; choose another name";
  std::string fault = type == "const Properties &" ? "" : findNameFault(type);
  return fault.empty() ? "" : "a builder can't be used: " + fault;
}

void checkBuilders(const OperationFacts &facts, Problems &problems) {
  std::set<std::string> signatures;
  for (const BuildFunction &function : BuilderCollector(facts).collect()) {
    std::string types = joinTypes(function.parameters), fault;
    for (const Variable &parameter : function.parameters)
      if (fault.empty())
        fault = findParameterFault(parameter);
    if (fault.empty() && !signatures.insert(types).second)
      fault = "build(" + types + ") already exists; remove the builder()";
    if (!fault.empty() && function.location)
      problems.push_back({*function.location, facts.op.className + ": " + fault});
  }
}

bool hasBuildWithoutArguments(const OperationFacts &facts) {
  std::vector<BuildFunction> functions = BuilderCollector(facts).collect();
  return std::any_of(functions.begin(), functions.end(), [](const BuildFunction &function) {
    return function.parameters.empty() || (function.parameters.size() == 1 && function.hasOptionalEnd);
  });
}

void emitBuilderProbe(const OperationFacts &facts, SourceWriter &out) {
  std::string name = facts.qualifiedClass();
  for (const BuildFunction &function : BuilderCollector(facts).collect()) {
    std::string types = name;
    for (const Variable &parameter : function.parameters)
      types += ", " +
               (parameter.type == "const Properties &" ? "const " + name + "::Properties &" : parameter.type);
    bool isOnlyCompiled = function.mayInferTypes || function.location;
    out.line("test.template $0<$1>();", isOnlyCompiled ? "checkCallCompiles" : "probe", types);
  }
}

}  // namespace generator
