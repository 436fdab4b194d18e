#include "generator/emit/Emitters.h"
#include "generator/emit/FormFacts.h"
#include "generator/emit/Subject.h"

namespace generator {

std::string nameOfToken(const std::string &token) {
  static const std::pair<const char *, const char *> names[] = {
      {"->", "Arrow"},
      {":", "Colon"},
      {",", "Comma"},
      {"=", "Equal"},
      {"<", "Less"},
      {">", "Greater"},
      {"(", "LeftParenthesis"},
      {")", "RightParenthesis"},
      {"[", "LeftSquare"},
      {"]", "RightSquare"},
      {"{", "LeftBrace"},
      {"}", "RightBrace"},
      {"?", "Question"},
      {"+", "Plus"},
      {"*", "Star"},
      {"/", "Slash"},
      {"|", "VerticalBar"},
      {"...", "Ellipsis"},
  };
  for (auto &[text, name] : names)
    if (token == text)
      return name;
  return "";
}

namespace {

using Kind = FormElement::Kind;

class ParseEmitter {
public:
  ParseEmitter(const OperationFacts &facts, const std::vector<FormElement> &form, SourceWriter &out)
      : facts(facts), op(facts.op), out(out), typed(facts, form) {}

  void emit(const std::vector<FormElement> &form) {
    out.block(
        format("dosk::ParseResult $0::parse(OpAsmParser &parser, OperationState &state) {", {op.className}),
        "}", [&] {
          out.line("FormParser form(parser, state, description);");
          if (facts.hasProperties)
            out.line("[[maybe_unused]] auto &properties = state.getOrAddProperties<Properties>();");
          emitAll(form, 0);
          emitRelations();
          flush();
          out.line("return form.finish($0);", needsInference() ? "&inferReturnTypes" : "");
        });
  }

private:
  // Reads are strung together until something has to be said between them.

  void read(const std::string &expression) { chain.push_back(expression); }
  void flush() {
    if (!chain.empty())
      out.line("if ($0)\n  return dosk::failure();", joinTexts(chain, " ||\n    "));
    chain.clear();
  }
  void statement(const std::string &text) {
    flush();
    out.line(text);
  }

  void emitAll(const std::vector<FormElement> &elements, size_t first, bool isInBranch = false) {
    for (size_t i = first; i < elements.size(); ++i) {
      const FormElement &element = elements[i];
      if (isInBranch && i > 0 && isImplied(facts, element))
        emitImplied(element);
      else
        emitRequired(element);
    }
  }

  void emitImplied(const FormElement &element) {
    bool isAttribute = findSubject(facts, element).kind == Subject::Kind::Attribute;
    statement(format("properties.$0 = $1;", {toIdentifier(element.text),
                                             isAttribute ? "parser.getBuilder().getUnitAttr()" : "true"}));
  }

  void emitRequired(const FormElement &element) {
    switch (element.kind) {
    case Kind::Group:
      return emitGroup(element);
    case Kind::ClauseSet:
      return emitClauses(element);
    case Kind::Custom:
      // What a directive was given reaches the form only when its statement ends.
      flush();
      read("readDirective(" + callDirective(element) + ")");
      flush();
      return;
    case Kind::Name:
      readName(element);
      return;
    default:
      if (std::string expression = readOther(element); !expression.empty())
        read(expression);
    }
  }

  std::string readOther(const FormElement &element) {
    switch (element.kind) {
    case Kind::Literal:
      return element.isPunctuation() ? "parser.parse" + nameOfToken(element.text) + "()"
                                     : "parser.parseKeyword(" + quote(element.text) + ")";
    case Kind::AttributeDictionary:
      return "form.parseAttributeDictionary()";
    case Kind::AttributeDictionaryWithKeyword:
      return "form.parseAttributeDictionary(true)";
    case Kind::PropertyDictionary:
      return "parseProperties(parser, state)";
    case Kind::FunctionType:
      return "form.parseFunctionType(" + typeList(element.elements[0]) + ", " +
             typeList(element.elements[1]) + ")";
    case Kind::Type:
      return readType(element.elements[0], false);
    case Kind::Qualified:
      if (element.elements[0].kind == Kind::Type)
        return readType(element.elements[0].elements[0], true);
      return readAttribute(findSubject(facts, element).number, true);
    default:
      return "";
    }
  }

  static std::string number(const Subject &subject) { return std::to_string(subject.number); }

  void readName(const FormElement &element) {
    Subject subject = findSubject(facts, element);
    std::string group = number(subject);
    switch (subject.kind) {
    case Subject::Kind::Operand:
      if (op.operandGroups[subject.number].isNested())
        read("form.parseOperandGroups(" + group + ", properties." +
             toIdentifier(op.operandGroups[subject.number].values.sizes) + ")");
      else
        read("form.parseOperands(" + group + ")");
      return;
    case Subject::Kind::Attribute:
      read(readAttribute(subject.number, false));
      return;
    case Subject::Kind::Property: {
      const auto &property = op.propertyMembers[subject.number];
      read(format("form.parseProperty<$0>($1, $2, properties.$3)",
                  {property.constraint.kind, quote(property.name), quote(property.constraint.summary),
                   toIdentifier(property.name)}));
      return;
    }
    case Subject::Kind::Region:
      read((op.regionGroups[subject.number].isVariadic ? "form.parseRegions(" : "form.parseRegion(") + group +
           ")");
      return completeRegions(subject);
    case Subject::Kind::AllRegions:
      read("form.parseAllRegions()");
      return completeRegions(subject);
    case Subject::Kind::Successor:
      read(
          (op.successorGroups[subject.number].isVariadic ? "form.parseSuccessors(" : "form.parseSuccessor(") +
          group + ")");
      return;
    case Subject::Kind::AllOperands:
      read("form.parseAllOperands()");
      return;
    default:
      return;
    }
  }

  void completeRegions(const Subject &subject) {
    std::string group = number(subject);
    if (hasImplicitTerminator(op))
      statement("form.ensureTerminators(" + group + ", &ensureTerminator);");
    else if (op.hasTrait(SingleBlock))
      statement("form.ensureBlocks(" + group + ");");
  }

  std::string readAttribute(size_t index, bool isQualified) {
    const auto &[name, constraint, place] = op.attributes[index];
    std::string field = "properties." + toIdentifier(name);
    bool isOptional = constraint.presence != Presence::Required && !isInGroup;
    if (isOptional)
      return "orAbsent(" + readOptionalAttribute(index) + ")";
    std::string type = constraint.expectedType.empty() ? "" : ", " + expectedType(constraint);
    if (isQualified)
      return "parser.parseAttribute(" + field + type + ")";
    switch (constraint.text) {
    case AttributeText::Short:
      return "parser.parseCustomAttributeWithFallback(" + field + ")";
    case AttributeText::Keyword:
      return "form.parseCase(" + quote(name) + ", " + field + ")";
    case AttributeText::SymbolName:
      return "parser.parseSymbolName(" + field + ")";
    case AttributeText::OperationName:
      return "form.parseOperationName(" + field + ")";
    case AttributeText::Location:
      return "form.parseLocation(" + field + ")";
    case AttributeText::Plain:
      break;
    }
    return "parser.parseAttribute(" + field + type + ")";
  }

  std::string readOptionalAttribute(size_t index) {
    const auto &[name, constraint, place] = op.attributes[index];
    std::string field = "properties." + toIdentifier(name);
    if (constraint.text == AttributeText::Keyword)
      return "form.parseOptionalCase(" + quote(name) + ", " + field + ")";
    if (constraint.text == AttributeText::SymbolName)
      return "whenPresent(parser.parseOptionalSymbolName(" + field + "))";
    std::string type = constraint.expectedType.empty() ? "" : ", " + expectedType(constraint);
    return "parser.parseOptionalAttribute(" + field + type + ")";
  }

  static std::string expectedType(const AttributeConstraint &constraint) {
    std::string type = constraint.expectedType;
    return type.replace(type.find("builder"), 7, "parser.getBuilder()");
  }

  // Types.

  /// The list that keeps the types of what is named.
  std::string typeList(const FormElement &element) {
    Subject subject = findSubject(facts, element);
    if (subject.kind == Subject::Kind::AllOperands && op.operandGroups.empty())
      return "form.unusedTypes()";
    return typeList(subject);
  }
  std::string typeList(const Subject &subject) {
    switch (subject.kind) {
    case Subject::Kind::Operand:
      return "form.operandTypes(" + number(subject) + ")";
    case Subject::Kind::Result:
      return "form.resultTypes(" + number(subject) + ")";
    case Subject::Kind::AllOperands:
      return "form.allOperandTypes()";
    default:
      return "form.allResultTypes()";
    }
  }
  const OperationDefinition::ValueGroup &groupOf(const Subject &subject) {
    return subject.kind == Subject::Kind::Operand ? op.operandGroups[subject.number]
                                                  : op.resultGroups[subject.number];
  }

  std::string readType(const FormElement &element, bool isQualified) {
    Subject subject = findSubject(facts, element);
    if (subject.kind == Subject::Kind::AllOperands)
      return "form.parseAllOperandTypes()";
    if (subject.kind == Subject::Kind::AllResults)
      return "form.parseAllResultTypes()";
    if (!subject.isValue())
      return "";
    const auto &group = groupOf(subject);
    std::string what = subject.kind == Subject::Kind::Operand ? "Operand" : "Result";
    if (group.isNested())
      return "form.parseOperandGroupTypes(" + number(subject) + ")";
    if (group.values.kind == GroupKind::Optional)
      return "orAbsent(form.parseOptional" + what + "Types(" + number(subject) + "))";
    const TypeConstraint &type = group.values.type;
    if (isQualified || !group.isSingle() || type.cppClass == "pyxo::Type")
      return "form.parse" + what + "Types(" + number(subject) + ")";
    return "form.parse" + what + "Type<" + type.cppClass + ">(" + number(subject) +
           (type.hasShortForm ? ", true" : "") + ")";
  }

  // Directives.

  std::string callDirective(const FormElement &directive) {
    std::string call = "parse" + directive.text + "(parser";
    for (const FormElement &parameter : directive.elements)
      call += ", " + passParameter(parameter.kind == Kind::Reference ? parameter.elements[0] : parameter);
    return call + ")";
  }

  std::string passParameter(const FormElement &parameter) {
    if (parameter.kind == Kind::AttributeDictionary)
      return "state.attributes";
    Subject subject = findSubject(facts, parameter);
    std::string group = number(subject);
    if (parameter.kind == Kind::Type)
      return (subject.kind == Subject::Kind::Operand ? "form.operandTypeSlot(" : "form.resultTypeSlot(") +
             group + ")";
    switch (subject.kind) {
    case Subject::Kind::Operand:
      return "form.operandSlot(" + group + ")";
    case Subject::Kind::Attribute:
      return "properties." + toIdentifier(op.attributes[subject.number].name);
    case Subject::Kind::Property:
      return "properties." + toIdentifier(op.propertyMembers[subject.number].name);
    case Subject::Kind::Region:
      return (op.regionGroups[subject.number].isVariadic ? "form.regionList(" : "form.region(") + group + ")";
    default:
      return (op.successorGroups[subject.number].isVariadic ? "form.successorList(" : "form.successor(") +
             group + ")";
    }
  }

  // Groups.

  /// Reads an element that may be missing; gives an `OptionalParseResult`.
  std::string readOptional(const FormElement &element) {
    if (element.kind == Kind::Literal)
      return element.isPunctuation()
                 ? "whenPresent(parser.parseOptional" + nameOfToken(element.text) + "())"
                 : "whenPresent(parser.parseOptionalKeyword(" + quote(element.text) + "))";
    if (element.kind == Kind::Custom)
      return callDirective(element);
    Subject subject = findSubject(facts, element);
    std::string group = number(subject);
    if (element.kind == Kind::Type ||
        (element.kind == Kind::Qualified && element.elements[0].kind == Kind::Type))
      return (subject.kind == Subject::Kind::Operand ? "form.parseOptionalOperandTypes("
                                                     : "form.parseOptionalResultTypes(") +
             group + ")";
    switch (subject.kind) {
    case Subject::Kind::Operand:
      return "form.parseOptionalOperands(" + group + ")";
    case Subject::Kind::Attribute:
      return readOptionalAttribute(subject.number);
    case Subject::Kind::Property:
      return op.propertyMembers[subject.number].constraint.kind + "::parseOptional(parser, properties." +
             toIdentifier(op.propertyMembers[subject.number].name) + ")";
    case Subject::Kind::Region:
      return (op.regionGroups[subject.number].isVariadic ? "form.parseOptionalRegions("
                                                         : "form.parseOptionalRegion(") +
             group + ")";
    case Subject::Kind::AllRegions:
      return "form.parseOptionalAllRegions()";
    default:
      return "form.parseOptionalSuccessors(" + group + ")";
    }
  }

  void emitGroup(const FormElement &group) {
    flush();
    bool wasInGroup = isInGroup;
    isInGroup = true;
    size_t first = 0;
    while (first < group.elements.size() && group.elements[first].isLayout())
      ++first;
    out.block(format("if (OptionalParseResult first = $0; first.has_value()) {",
                     {readOptional(group.elements[first])}),
              group.otherwise.empty() ? "}" : "} else {", [&] {
                read("*first");
                if (Subject subject = findSubject(facts, group.elements[first]);
                    subject.kind == Subject::Kind::Region || subject.kind == Subject::Kind::AllRegions)
                  completeRegions(subject);
                emitAll(group.elements, first + 1, true);
                flush();
              });
    if (!group.otherwise.empty())
      out.block("", "}", [&] {
        emitAll(group.otherwise, 0, true);
        flush();
      });
    isInGroup = wasInGroup;
  }

  void emitClauses(const FormElement &set) {
    flush();
    std::string seen = "clauses" + (clauseSets++ ? std::to_string(clauseSets) : "");
    out.line("ClauseSet $0(parser);", seen);
    bool wasInGroup = isInGroup;
    isInGroup = true;
    out.block("while (true) {", "}", [&] {
      for (const FormElement &clause : set.elements) {
        out.block(
            format("if (succeeded(parser.parseOptionalKeyword($0))) {", {quote(clause.elements[0].text)}),
            "}", [&] {
              read(seen + ".enter(" + quote(clause.elements[0].text) + ")");
              emitAll(clause.elements, 1, true);
              flush();
              out.line("continue;");
            });
      }
      out.line("break;");
    });
    isInGroup = wasInGroup;
  }

  // What the text does not say.

  void emitRelations() {
    flush();
    for (const auto &relation : op.typeRelations)
      if (relation.transform.empty())
        emitSameTypes(relation.names);
      else
        emitDerivedType(relation);
    if (op.hasTrait(SameOperandsAndResultType))
      emitTraitTypes();
  }

  void emitSameTypes(const std::vector<std::string> &names) {
    std::string source;
    for (const std::string &name : names) {
      Subject subject = findSubject(facts, name);
      if (source.empty() && subject.isValue() && typed.include(subject))
        source = typeList(subject);
    }
    for (const std::string &name : names)
      if (source.empty() && findSubject(facts, name).kind == Subject::Kind::Attribute)
        source = "typeOf(properties." + toIdentifier(name) + ")";
    if (source.empty())
      return;
    for (const std::string &name : names)
      if (Subject subject = findSubject(facts, name); subject.isValue() && !typed.include(subject))
        out.line("form.deriveType($0, $1);", typeList(subject), source);
  }

  void emitDerivedType(const OperationDefinition::TypeRelation &relation) {
    Subject target = findSubject(facts, relation.names[0]), source = findSubject(facts, relation.names[1]);
    if (typed.include(target))
      return;
    if (source.kind == Subject::Kind::Attribute) {
      out.line("form.deriveType($0, typeOf(properties.$1));", typeList(target),
               toIdentifier(relation.names[1]));
      return;
    }
    read(format(
        "form.deriveType($0, $1, description.$2[$3], [](Type type) -> Type { return $4; })",
        {typeList(target), typeList(source), source.kind == Subject::Kind::Operand ? "operands" : "results",
         number(source), relation.transform}));
    flush();
  }

  /// One written type serves all operands and the result.
  void emitTraitTypes() {
    std::string source;
    for (const Subject &subject : typed)
      if (subject.isValue())
        source = typeList(subject);
    if (source.empty())
      return;
    for (size_t i = 0; i < op.operandGroups.size(); ++i)
      if (!typed.include({Subject::Kind::Operand, i}))
        out.line("form.deriveType(form.operandTypes($0), $1);", std::to_string(i), source);
    for (size_t i = 0; i < op.resultGroups.size(); ++i)
      if (!typed.include({Subject::Kind::Result, i}))
        out.line("form.deriveType(form.resultTypes($0), $1);", std::to_string(i), source);
  }

  bool needsInference() const {
    if (facts.inference != OperationFacts::Inference::Own &&
        facts.inference != OperationFacts::Inference::FromAdaptor)
      return false;
    for (size_t i = 0; i < op.resultGroups.size(); ++i)
      if (!typed.include({Subject::Kind::Result, i}) && op.resultGroups[i].values.type.build.empty())
        return true;
    return false;
  }

  const OperationFacts &facts;
  const OperationDefinition &op;
  SourceWriter &out;
  std::vector<std::string> chain;
  WrittenTypes typed;
  /// Inside a group what comes after the first element is required.
  bool isInGroup = false;
  unsigned clauseSets = 0;
};

}  // namespace

bool hasImplicitTerminator(const OperationDefinition &op) {
  for (const auto &entry : op.traitEntries)
    if (entry.trait.name.find("SingleBlockImplicitTerminator") != std::string::npos)
      return true;
  return false;
}

void emitParse(const OperationFacts &facts, const std::vector<FormElement> &form, SourceWriter &out) {
  ParseEmitter(facts, form, out).emit(form);
}

}  // namespace generator
