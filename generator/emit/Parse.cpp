#include "generator/emit/Emitters.h"
#include "generator/emit/FormQueries.h"
#include "generator/emit/FormReference.h"
#include "generator/emit/PrintConditions.h"

namespace generator {

std::string parseLiteral(const FormElement &literal, bool isOptional) {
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
  std::string function = isOptional ? "parser.parseOptional" : "parser.parse";
  for (auto &[text, name] : names)
    if (literal.text == text)
      return function + name + "()";
  return function + "Keyword(" + quote(literal.text) + ")";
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
          // Clears the lengths of each nested group, because the text may leave out the group.
          for (const auto &group : op.operandGroups)
            if (group.isNested())
              out.line("properties.$0 = parser.getBuilder().getDenseI32ArrayAttr({});",
                       toIdentifier(group.values.sizes));
          emitAll(form, 0);
          emitRelations();
          flush();
          out.line("return form.finish($0);", needsInference() ? "&inferReturnTypes" : "");
        });
  }

private:
  // Collects calls of the parser, and joins them in one `if` statement. `flush` writes this statement.

  void addRead(const std::string &expression) { pendingReads.push_back(expression); }
  void flush() {
    if (!pendingReads.empty())
      out.line("if ($0)\n  return dosk::failure();", joinTexts(pendingReads, " ||\n    "));
    pendingReads.clear();
  }
  void statement(const std::string &text) {
    flush();
    out.line(text);
  }

  void emitAll(const std::vector<FormElement> &elements, size_t first, bool isInBranch = false) {
    auto isRequired = [&](const FormElement &element) {
      return element.kind != Kind::OptionalPart && element.kind != Kind::ClauseSet &&
             isAlwaysThere(facts, element);
    };
    bool mayEndBehind = mayEnd;
    for (size_t i = first; i < elements.size(); ++i) {
      const FormElement &element = elements[i];
      mayEnd = mayEndBehind && std::none_of(&element + 1, elements.data() + elements.size(), isRequired);
      if (isInBranch && i > 0 && isImplied(facts, element))
        emitImplied(element);
      else
        emitElement(element);
    }
    mayEnd = mayEndBehind;
  }

  void emitImplied(const FormElement &element) {
    bool isAttribute = findReference(facts, element).kind == FormReference::Kind::Attribute;
    statement(format("properties.$0 = $1;", {toIdentifier(element.text),
                                             isAttribute ? "parser.getBuilder().getUnitAttr()" : "true"}));
  }

  void emitElement(const FormElement &element) {
    switch (element.kind) {
    case Kind::OptionalPart:
      return emitOptionalPart(element);
    case Kind::ClauseSet:
      return emitClauses(element);
    case Kind::Custom:
      // A custom directive gets an `if` statement of its own: the operands and types that its function has
      // parsed are only stored at the end of the statement, and later elements may need them.
      flush();
      addRead("readDirective(" + callDirective(element) + ")");
      flush();
      return;
    case Kind::Name:
      addName(element);
      return;
    default:
      if (std::string expression = readOther(element); !expression.empty())
        addRead(expression);
    }
  }

  std::string readOther(const FormElement &element) {
    switch (element.kind) {
    case Kind::Literal:
      return parseLiteral(element);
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
      return readAttribute(findReference(facts, element).number, true);
    default:
      return "";
    }
  }

  std::string withMayEnd() const { return mayEnd ? ", true)" : ", false)"; }
  static std::string number(const FormReference &subject) { return std::to_string(subject.number); }

  void addName(const FormElement &element) {
    FormReference subject = findReference(facts, element);
    std::string index = number(subject);
    switch (subject.kind) {
    case FormReference::Kind::Operand:
      if (op.operandGroups[subject.number].isNested())
        addRead("form.parseOperandGroups(" + index + ", properties." +
                toIdentifier(op.operandGroups[subject.number].values.sizes) + ")");
      else
        addRead("form.parseOperands(" + index + ")");
      return;
    case FormReference::Kind::Attribute:
      addRead(readAttribute(subject.number, false));
      return;
    case FormReference::Kind::Property: {
      const auto &property = op.propertyMembers[subject.number];
      addRead(format("form.parseProperty<$0>($1, $2, properties.$3)",
                     {property.constraint.kind, quote(property.name), quote(property.constraint.summary),
                      toIdentifier(property.name)}));
      return;
    }
    case FormReference::Kind::Region:
      addRead((op.regionGroups[subject.number].isVariadic ? "form.parseRegions(" : "form.parseRegion(") +
              index + ")");
      return completeRegions(subject);
    case FormReference::Kind::AllRegions:
      addRead("form.parseAllRegions()");
      return completeRegions(subject);
    case FormReference::Kind::Successor:
      addRead(op.successorGroups[subject.number].isVariadic ? "form.parseSuccessors(" + index + withMayEnd()
                                                            : "form.parseSuccessor(" + index + ")");
      return;
    case FormReference::Kind::AllOperands:
      addRead("form.parseAllOperands()");
      return;
    default:
      return;
    }
  }

  void completeRegions(const FormReference &subject) {
    std::string index = number(subject);
    if (hasImplicitTerminator(op))
      statement("form.ensureTerminators(" + index + ", &ensureTerminator);");
    else if (op.hasTrait(SingleBlock))
      statement("form.ensureBlocks(" + index + ");");
  }

  std::string readAttribute(size_t index, bool isQualified) {
    const auto &[name, constraint, location] = op.attributes[index];
    std::string field = "properties." + toIdentifier(name);
    bool isOptional = constraint.presence != Presence::Required && !isInOptionalPart;
    if (isOptional)
      return "acceptAbsent(" + readOptionalAttribute(index, isQualified) + ")";
    std::string type = constraint.expectedType.empty() ? "" : ", " + expectedType(constraint);
    switch (isQualified ? AttributeText::Plain : constraint.text) {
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

  std::string readOptionalAttribute(size_t index, bool isQualified) {
    const auto &[name, constraint, location] = op.attributes[index];
    std::string field = "properties." + toIdentifier(name);
    AttributeText text = isQualified ? AttributeText::Plain : constraint.text;
    if (text == AttributeText::Keyword)
      return "form.parseOptionalCase(" + quote(name) + ", " + field + ")";
    if (text == AttributeText::SymbolName)
      return "presentOnly(parser.parseOptionalSymbolName(" + field + "))";
    std::string type = constraint.expectedType.empty() ? "" : ", " + expectedType(constraint);
    return "parser.parseOptionalAttribute(" + field + type + ")";
  }

  static std::string expectedType(const AttributeConstraint &constraint) {
    std::string type = constraint.expectedType;
    return type.replace(type.find("builder"), 7, "parser.getBuilder()");
  }

  // Types.

  /// Returns a C++ expression for a list of types: those of one operand or result, or of all operands or
  /// results.
  std::string typeList(const FormElement &element) {
    FormReference subject = findReference(facts, element);
    if (subject.kind == FormReference::Kind::AllOperands && op.operandGroups.empty())
      return "form.noOperandTypes()";
    return typeList(subject);
  }
  std::string typeList(const FormReference &subject) {
    switch (subject.kind) {
    case FormReference::Kind::Operand:
      return "form.operandTypes(" + number(subject) + ")";
    case FormReference::Kind::Result:
      return "form.resultTypes(" + number(subject) + ")";
    case FormReference::Kind::AllOperands:
      return "form.allOperandTypes()";
    default:
      return "form.allResultTypes()";
    }
  }

  std::string readType(const FormElement &element, bool isQualified) {
    FormReference subject = findReference(facts, element);
    if (subject.kind == FormReference::Kind::AllOperands)
      return "form.parseAllOperandTypes()";
    if (subject.kind == FormReference::Kind::AllResults)
      return "form.parseAllResultTypes()";
    if (!subject.isValue())
      return "";
    const auto &group = groupOf(op, subject);
    std::string what = subject.kind == FormReference::Kind::Operand ? "Operand" : "Result";
    if (group.isNested())
      return "form.parseOperandGroupTypes(" + number(subject) + ")";
    if (group.values.kind == GroupKind::Optional)
      return "acceptAbsent(form.parseOptional" + what + "Types(" + number(subject) + "))";
    const TypeConstraint &type = group.values.type;
    if (isQualified || !group.isSingle() || type.cppClass == "pyxo::Type")
      return "form.parse" + what + "Types(" + number(subject) + ")";
    return "form.parse" + what + "Type<" + type.cppClass + ">(" + number(subject) +
           (type.hasShortForm ? ", true" : "") + ")";
  }

  // Custom directives.

  std::string callDirective(const FormElement &directive) {
    std::string call = "parse" + directive.text + "(parser";
    for (const FormElement &parameter : directive.elements)
      call += ", " + passParameter(parameter.kind == Kind::Reference ? parameter.elements[0] : parameter);
    return call + ")";
  }

  std::string passParameter(const FormElement &parameter) {
    if (parameter.kind == Kind::AttributeDictionary)
      return "state.attributes";
    FormReference subject = findReference(facts, parameter);
    std::string index = number(subject);
    if (parameter.kind == Kind::Type)
      return (subject.kind == FormReference::Kind::Operand ? "form.operandTypeSlot("
                                                           : "form.resultTypeSlot(") +
             index + ")";
    switch (subject.kind) {
    case FormReference::Kind::Operand:
      return "form.operandSlot(" + index + ")";
    case FormReference::Kind::Attribute:
      return "properties." + toIdentifier(op.attributes[subject.number].name);
    case FormReference::Kind::Property:
      return "properties." + toIdentifier(op.propertyMembers[subject.number].name);
    case FormReference::Kind::Region:
      return (op.regionGroups[subject.number].isVariadic ? "form.regionList(" : "form.region(") + index + ")";
    default:
      return (op.successorGroups[subject.number].isVariadic ? "form.successorList(" : "form.successor(") +
             index + ")";
    }
  }

  // Optional parts.

  /// Returns C++ that reads an element if it is present. The result is an `OptionalParseResult`.
  std::string readOptional(const FormElement &element) {
    if (element.kind == Kind::Literal)
      return "presentOnly(" + parseLiteral(element, true) + ")";
    if (element.kind == Kind::Custom)
      return callDirective(element);
    FormReference subject = findReference(facts, element);
    std::string index = number(subject);
    if (element.kind == Kind::Type ||
        (element.kind == Kind::Qualified && element.elements[0].kind == Kind::Type))
      return (subject.kind == FormReference::Kind::Operand ? "form.parseOptionalOperandTypes("
                                                           : "form.parseOptionalResultTypes(") +
             index + ")";
    switch (subject.kind) {
    case FormReference::Kind::Operand:
      return "form.parseOptionalOperands(" + index + ")";
    case FormReference::Kind::Attribute:
      return readOptionalAttribute(subject.number, element.kind == Kind::Qualified);
    case FormReference::Kind::Property:
      return op.propertyMembers[subject.number].constraint.kind + "::parseOptional(parser, properties." +
             toIdentifier(op.propertyMembers[subject.number].name) + ")";
    case FormReference::Kind::Region:
      return (op.regionGroups[subject.number].isVariadic ? "form.parseOptionalRegions("
                                                         : "form.parseOptionalRegion(") +
             index + ")";
    case FormReference::Kind::AllRegions:
      return "form.parseOptionalAllRegions()";
    default:
      return "form.parseOptionalSuccessors(" + index + withMayEnd();
    }
  }

  void emitOptionalPart(const FormElement &part) {
    flush();
    bool wasInOptionalPart = isInOptionalPart;
    isInOptionalPart = true;
    size_t first = 0;
    while (first < part.elements.size() && part.elements[first].isLayout())
      ++first;
    out.block(
        format("if (OptionalParseResult first = $0; first.has_value()) {",
               {readOptional(part.elements[first])}),
        part.otherwise.empty() ? "}" : "} else {", [&] {
          addRead("*first");
          if (FormReference subject = findReference(facts, part.elements[first]);
              subject.kind == FormReference::Kind::Region || subject.kind == FormReference::Kind::AllRegions)
            completeRegions(subject);
          emitAll(part.elements, first + 1, true);
          flush();
        });
    if (!part.otherwise.empty())
      out.block("", "}", [&] {
        emitAll(part.otherwise, 0, true);
        flush();
      });
    isInOptionalPart = wasInOptionalPart;
  }

  void emitClauses(const FormElement &set) {
    flush();
    std::string seen = "clauses" + (clauseSets++ ? std::to_string(clauseSets) : "");
    out.line("ClauseSet $0(parser);", seen);
    bool wasInOptionalPart = isInOptionalPart;
    isInOptionalPart = true;
    out.block("while (true) {", "}", [&] {
      for (const FormElement &clause : set.elements) {
        out.block(
            format("if (succeeded(parser.parseOptionalKeyword($0))) {", {quote(clause.elements[0].text)}),
            "}", [&] {
              addRead(seen + ".enter(" + quote(clause.elements[0].text) + ")");
              emitAll(clause.elements, 1, true);
              flush();
              out.line("continue;");
            });
      }
      out.line("break;");
    });
    isInOptionalPart = wasInOptionalPart;
  }

  // Types that the text leaves out.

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
      FormReference subject = findReference(facts, name);
      if (source.empty() && subject.isValue() && typed.contains(subject))
        source = typeList(subject);
    }
    for (const std::string &name : names)
      if (source.empty() && findReference(facts, name).kind == FormReference::Kind::Attribute)
        source = "typeOf(properties." + toIdentifier(name) + ")";
    if (source.empty())
      return;
    for (const std::string &name : names)
      if (FormReference subject = findReference(facts, name); subject.isValue() && !typed.contains(subject))
        out.line("form.deriveType($0, $1);", typeList(subject), source);
  }

  void emitDerivedType(const OperationDefinition::TypeRelation &relation) {
    FormReference target = findReference(facts, relation.names[0]),
                  source = findReference(facts, relation.names[1]);
    if (typed.contains(target))
      return;
    if (source.kind == FormReference::Kind::Attribute) {
      out.line("form.deriveType($0, typeOf(properties.$1));", typeList(target),
               toIdentifier(relation.names[1]));
      return;
    }
    addRead(format("form.deriveType($0, $1, description.$2[$3], [](Type type) -> Type { return $4; })",
                   {typeList(target), typeList(source),
                    source.kind == FormReference::Kind::Operand ? "operands" : "results", number(source),
                    relation.transform}));
    flush();
  }

  /// For SameOperandsAndResultType: one written type is the type of all operands and results.
  void emitTraitTypes() {
    FormReference shared = typed.findShared(op);
    if (!shared.isValue())
      return;
    std::string source = typeList(shared);
    for (size_t i = 0; i < op.operandGroups.size(); ++i)
      if (!typed.contains({FormReference::Kind::Operand, i}))
        out.line("form.deriveType(form.operandTypes($0), $1);", std::to_string(i), source);
    for (size_t i = 0; i < op.resultGroups.size(); ++i)
      if (!typed.contains({FormReference::Kind::Result, i}))
        out.line("form.deriveType(form.resultTypes($0), $1);", std::to_string(i), source);
  }

  bool needsInference() const {
    for (size_t i = 0; i < op.resultGroups.size(); ++i) {
      FormReference result = {FormReference::Kind::Result, i};
      if (facts.infersTypesByHand() && !typed.contains(result) && !hasKnownType(op, result))
        return true;
    }
    return false;
  }

  const OperationFacts &facts;
  const OperationDefinition &op;
  SourceWriter &out;
  std::vector<std::string> pendingReads;
  WrittenTypes typed;
  /// Whether all elements after the current one may be missing.
  bool mayEnd = true;
  /// Whether the current element is in an optional part or a clause. If the text contains the first element
  /// of such a part, it must contain all attributes of the part.
  bool isInOptionalPart = false;
  unsigned clauseSets = 0;
};

}  // namespace

bool hasImplicitTerminator(const OperationDefinition &op) {
  return std::any_of(op.traitEntries.begin(), op.traitEntries.end(),
                     [](const auto &entry) { return isImplicitTerminator(entry.trait); });
}

void emitParse(const OperationFacts &facts, const std::vector<FormElement> &form, SourceWriter &out) {
  ParseEmitter(facts, form, out).emit(form);
}

}  // namespace generator
