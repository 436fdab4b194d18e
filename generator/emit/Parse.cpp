/*
 * Generates the C++ function that parses an operation, from the elements of its declarative form.
 * ParseEmitter walks these elements in order and turns each into the text of a parser call; calls
 * that can fail collect in pendingReads until flush joins them into one condition. Code that must
 * run after those reads, such as an assignment or a branch, has to flush first, or the generated
 * statements would run out of order. After the form, emitRelations writes code for types that the
 * text leaves out, and needsInference decides what the closing call of form.finish receives. The
 * flags mayEnd and isInOptionalPart carry context down into nested elements.
 */
#include <algorithm>
#include <utility>

#include "generator/emit/Emitters.h"
#include "generator/emit/FormQueries.h"
#include "generator/emit/FormReference.h"
#include "generator/emit/PrintConditions.h"

namespace generator {

// Builds only the call, without a test or semicolon, so that callers can put it in a condition or
// wrap it. An optional ":" gives parser.parseOptionalColon(), while text outside the table counts
// as a keyword: "by" gives parser.parseKeyword("by").
std::string parseLiteral(const FormElement &literal, bool isOptional) {
  // Each name is used behind both parse and parseOptional, so a new entry needs both methods in
  // the parser.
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

/// Writes the function `parse`. For the form "x (`by` n^)? attr-dict", where x is an operand and n an
/// attribute, it is:
///
///   FormParser form(parser, state, description);
///   auto &properties = state.getOrAddProperties<Properties>();
///   if (form.parseOperands(0))
///     return dosk::failure();
///   if (OptionalParseResult first = presentOnly(parser.parseOptionalKeyword("by")); first.has_value()) {
///     if (*first ||
///         parser.parseAttribute(properties.n))
///       return dosk::failure();
///   }
///   if (form.parseAttributeDictionary())
///     return dosk::failure();
///   return form.finish();
class ParseEmitter {
public:
  // The emitter keeps references to the facts, the operation and the writer, so all of them must
  // outlive it. The types written in the form are collected up front, because emitRelations and
  // needsInference ask about the form as a whole.
  ParseEmitter(const OperationFacts &facts, const std::vector<FormElement> &form, SourceWriter &out)
      : facts(facts), op(facts.op), out(out), typed(facts, form) {}

  void emit(const std::vector<FormElement> &form) {
    out.block(
        format("dosk::ParseResult $0::parse(OpAsmParser &parser, OperationState &state) {", {op.className}),
        "}", [&] {
          out.line("FormParser form(parser, state, description);");
          // Must precede all reads, because their text refers to this variable. A form may not
          // touch any property, hence the maybe_unused.
          if (facts.hasProperties)
            out.line("[[maybe_unused]] auto &properties = state.getOrAddProperties<Properties>();");
          // Starts with an empty list of lengths for each nested group, because the text may leave out the
          // group.
          for (const auto &group : op.operandGroups)
            if (group.isNested())
              out.line("properties.$0 = parser.getBuilder().getDenseI32ArrayAttr({});",
                       toIdentifier(group.values.sizes));
          // The relations come after the form, because they copy or compute types from the ones
          // that the form's own reads have stored.
          emitAll(form);
          emitRelations();
          flush();
          out.line("return form.finish($0);", needsInference() ? "&inferReturnTypes" : "");
        });
  }

private:
  // Collects calls of the parser, and joins them in one `if` statement. `flush` writes this statement.

  void addRead(const std::string &expression) { pendingReads.push_back(expression); }
  // A failed read converts to true, so the generated || stops at the first failure and the reads
  // behind it don't run. The order in pendingReads is therefore the order of the text. With
  // nothing pending this writes nothing, so callers may flush at any point.
  void flush() {
    if (!pendingReads.empty())
      out.line("if ($0)\n  return dosk::failure();", joinTexts(pendingReads, " ||\n    "));
    pendingReads.clear();
  }
  // For code that can't be part of a condition. It flushes so that the statement runs only after
  // the reads collected so far have succeeded.
  void statement(const std::string &text) {
    flush();
    out.line(text);
  }

  // Emits a list from the index first on; the optional parts and clauses pass an index to skip
  // what they have already read. On the way it keeps mayEnd current for each element. In a form
  // that ends with a successor s and then the literal "x", mayEnd is false at s, because "x" must
  // follow; without "x" it stays as the enclosing list left it.
  void emitAll(const std::vector<FormElement> &elements, size_t first = 0) {
    auto isRequired = [&](const FormElement &element) {
      // Optional parts and clause sets can be missing as a whole, so they are ruled out before
      // isAlwaysThere looks at the element.
      return element.kind != Kind::OptionalPart && element.kind != Kind::ClauseSet &&
             isAlwaysThere(facts, element);
    };
    // The value for what follows this whole list. It is kept apart because the loop overwrites
    // mayEnd, and put back at the end so that the enclosing list sees its own value again.
    bool mayEndBehind = mayEnd;
    for (size_t i = first; i < elements.size(); ++i) {
      const FormElement &element = elements[i];
      mayEnd = mayEndBehind && std::none_of(&element + 1, elements.data() + elements.size(), isRequired);
      // The element at index 0 is never implied: it is the one whose text can show that the part
      // is there. The printer makes the same exception, and the two must agree on which flags have
      // text.
      if (isInOptionalPart && i > 0 && isImplied(facts, element))
        emitImplied(element);
      else
        emitElement(element);
    }
    mayEnd = mayEndBehind;
  }

  /// Sets a flag, which has no text of its own.
  void emitImplied(const FormElement &element) {
    // The same flag can be stored in two ways: an attribute gets a unit attribute, a property a
    // plain true.
    bool isAttribute = findReference(facts, element).kind == FormReference::Kind::Attribute;
    statement(format("properties.$0 = $1;", {toIdentifier(element.text),
                                             isAttribute ? "parser.getBuilder().getUnitAttr()" : "true"}));
  }

  void emitElement(const FormElement &element) {
    switch (element.kind) {
    case Kind::Literal:
      return addRead(parseLiteral(element));
    case Kind::Name:
      return addName(findReference(facts, element));
    case Kind::Type:
      return addRead(readType(element, false));
    case Kind::Qualified:
      // Inside a qualified element the passed true selects the full form of a type or attribute,
      // even where the operation would otherwise use a shorter one.
      if (element.elements[0].kind == Kind::Type)
        return addRead(readType(element, true));
      return addRead(readAttribute(findReference(facts, element).number, true));
    case Kind::FunctionType:
      return addRead("form.parseFunctionType(" + typeList(element.elements[0]) + ", " +
                     typeList(element.elements[1]) + ")");
    case Kind::AttributeDictionary:
      return addRead("form.parseAttributeDictionary()");
    case Kind::AttributeDictionaryWithKeyword:
      return addRead("form.parseAttributeDictionary(true)");
    case Kind::PropertyDictionary:
      return addRead("parseProperties(parser, state)");
    case Kind::Custom:
      // A custom directive gets an `if` statement of its own. It writes operands and types to temporary
      // slots, whose destructors store them when the statement ends. Later elements may need them.
      flush();
      // A directive may return an optional result, since readOptional uses the same call to begin
      // an optional part. Here it has to be there, so toParseResult turns whatever it returns into
      // a plain result.
      return out.lineFrom(op.formLocation, "if (toParseResult($0))\n  return dosk::failure();",
                          callDirective(element));
    case Kind::OptionalPart:
      return emitOptionalPart(element);
    case Kind::ClauseSet:
      return emitClauses(element);
    // Layout is only printed.
    case Kind::NoSpace:
    case Kind::Space:
    case Kind::Newline:
    // The checks refuse these kinds here.
    case Kind::Reference:
    case Kind::Struct:
    case Kind::Parameters:
      return;
    }
  }

  /// Returns a call of a function of `FormParser` for an operand, region or other part.
  static std::string call(const std::string &function, const FormReference &subject) {
    return "form." + function + "(" + subject.index() + ")";
  }

  void addName(const FormReference &subject) {
    switch (subject.kind) {
    case FormReference::Kind::Operand:
      // A nested group is a list of lists, so the call also gets the property that stores the
      // length of each inner list. This is the property that emit first sets to an empty list.
      if (const auto &group = op.operandGroups[subject.number]; group.isNested())
        return addRead(format("form.parseOperandGroups($0, properties.$1)",
                              {subject.index(), toIdentifier(group.values.sizes)}));
      return addRead(call("parseOperands", subject));
    case FormReference::Kind::AllOperands:
      return addRead("form.parseAllOperands()");
    case FormReference::Kind::Attribute:
      return addRead(readAttribute(subject.number, false));
    case FormReference::Kind::Property: {
      const auto &property = op.propertyMembers[subject.number];
      return addRead(format("form.parseProperty<$0>($1, $2, properties.$3)",
                            {property.constraint.kind, quote(property.name),
                             quote(property.constraint.summary), toIdentifier(property.name)}));
    }
    case FormReference::Kind::Region:
      // The read is queued first and completeRegions runs second: its statement flushes, so the
      // blocks are added to regions that have already been parsed.
      addRead(call(op.regionGroups[subject.number].isVariadic ? "parseRegions" : "parseRegion", subject));
      return completeRegions(subject);
    case FormReference::Kind::AllRegions:
      addRead("form.parseAllRegions()");
      return completeRegions(subject);
    case FormReference::Kind::Successor:
      if (op.successorGroups[subject.number].isVariadic)
        return addRead(callWithEnd("parseSuccessors", subject));
      return addRead(call("parseSuccessor", subject));
    default:
      return;
    }
  }

  /// Like `call`, but also passes whether the text can end here. If it can, `^name:` is no successor, but
  /// begins the next block.
  std::string callWithEnd(const std::string &function, const FormReference &subject) const {
    return format("form.$0($1, $2)", {function, subject.index(), mayEnd ? "true" : "false"});
  }

  /// If the element is a region or several, adds the blocks and terminators that the text may leave out.
  void completeRegions(const FormReference &subject) {
    if (subject.kind != FormReference::Kind::Region && subject.kind != FormReference::Kind::AllRegions)
      return;
    // An implicit terminator wins over SingleBlock, so an operation with both gets only
    // ensureTerminators. The printer's regionText tests the two in the same order; if they
    // differed, the printer could leave out something that the parser doesn't add back.
    if (hasImplicitTerminator(op))
      statement("form.ensureTerminators(" + subject.index() + ", &ensureTerminator);");
    else if (op.hasTrait(SingleBlock))
      statement("form.ensureBlocks(" + subject.index() + ");");
  }

  // Returns the call that reads one attribute into its property. The presence of the attribute and
  // the place in the form together decide whether the text may lack it.
  std::string readAttribute(size_t index, bool isQualified) {
    const auto &[name, constraint, location] = op.attributes[index];
    std::string field = "properties." + toIdentifier(name);
    // In an optional part the first element has already shown that the part is there, so even an
    // attribute that the operation may lack is read as a required one.
    bool isOptional = constraint.presence != Presence::Required && !isInOptionalPart;
    // The optional read yields an optional result, which can't stand in a condition as it is.
    // acceptAbsent wraps it so that a missing attribute isn't a failure.
    if (isOptional)
      return "acceptAbsent(" + readOptionalAttribute(index, isQualified) + ")";
    std::string type = constraint.expectedType.empty() ? "" : ", " + expectedType(constraint);
    // A qualified attribute ignores its own text form and is read like a plain one.
    switch (isQualified ? AttributeText::Plain : constraint.text) {
    case AttributeText::Short:
      return "parser.parseCustomAttributeWithFallback(" + field + ")";
    case AttributeText::Keyword:
      return "form.parseCase(" + field + ")";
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

  // Returns a call with an optional result, for an attribute that may be missing or that begins an
  // optional part. Only keywords and symbol names have an optional read of their own. Other text
  // forms, including the short one, use the general attribute parser, which is why the printer
  // writes a short attribute in full unless it is required.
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
    // The constraint names the builder as a variable, but the generated function only has the
    // parser. So "builder.getI32Type()" becomes "parser.getBuilder().getI32Type()"; 7 is the
    // length of "builder". The text must contain that word, because replace throws if find returns
    // npos.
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
      return call("operandTypes", subject);
    case FormReference::Kind::Result:
      return call("resultTypes", subject);
    case FormReference::Kind::AllOperands:
      return "form.allOperandTypes()";
    default:
      return "form.allResultTypes()";
    }
  }

  // Returns the call that reads the types of one or all operands or results. The tests run from
  // the widest subject to the narrowest, and each relies on the ones before it.
  std::string readType(const FormElement &element, bool isQualified) {
    FormReference subject = findReference(facts, element);
    if (subject.kind == FormReference::Kind::AllOperands)
      return "form.parseAllOperandTypes()";
    if (subject.kind == FormReference::Kind::AllResults)
      return "form.parseAllResultTypes()";
    // groupOf needs one particular operand or result, so the lists of all of them have to be dealt
    // with above.
    const auto &group = groupOf(op, subject);
    if (group.isNested())
      return call("parseOperandGroupTypes", subject);
    // An optional group may have no type in the text, so it gets the optional read and
    // acceptAbsent, and never the short form.
    if (group.values.kind == GroupKind::Optional)
      return "acceptAbsent(" + readOptionalTypes(subject) + ")";
    const TypeConstraint &type = group.values.type;
    std::string function =
        subject.kind == FormReference::Kind::Operand ? "parseOperandType" : "parseResultType";
    // Only a single value with a specific class can use the typed read. For operand 0 with class C
    // and a short form, that is form.parseOperandType<C>(0, true); in the other cases it is the
    // plural form.parseOperandTypes(0), which doesn't name a class.
    if (isQualified || !group.isSingle() || type.cppClass == "pyxo::Type")
      return call(function + "s", subject);
    return format("form.$0<$1>($2$3)",
                  {function, type.cppClass, subject.index(), type.hasShortForm ? ", true" : ""});
  }

  static std::string readOptionalTypes(const FormReference &subject) {
    return call(subject.kind == FormReference::Kind::Operand ? "parseOptionalOperandTypes"
                                                             : "parseOptionalResultTypes",
                subject);
  }

  // Custom directives.

  std::string callDirective(const FormElement &directive) {
    std::string call = "parse" + directive.text + "(parser";
    for (const FormElement &parameter : directive.elements)
      call += ", " + passParameter(parameter.kind == Kind::Reference ? parameter.elements[0] : parameter);
    return call + ")";
  }

  // The parser passes places to write to, not values: fields of the properties directly, and slots
  // for operands and types, which hand their content over when they are destroyed.
  std::string passParameter(const FormElement &parameter) {
    if (parameter.kind == Kind::AttributeDictionary)
      return "state.attributes";
    FormReference subject = findReference(facts, parameter);
    if (parameter.kind == Kind::Type)
      return call(subject.kind == FormReference::Kind::Operand ? "operandTypeSlot" : "resultTypeSlot",
                  subject);
    switch (subject.kind) {
    case FormReference::Kind::Operand:
      return call("operandSlot", subject);
    case FormReference::Kind::Attribute:
      return "properties." + toIdentifier(op.attributes[subject.number].name);
    case FormReference::Kind::Property:
      return "properties." + toIdentifier(op.propertyMembers[subject.number].name);
    case FormReference::Kind::Region:
      return call(op.regionGroups[subject.number].isVariadic ? "regionList" : "region", subject);
    default:
      return call(op.successorGroups[subject.number].isVariadic ? "successorList" : "successor", subject);
    }
  }

  // Optional parts.

  /// Returns C++ that reads an element if it is present. The result is an `OptionalParseResult`.
  std::string readOptional(const FormElement &element) {
    if (element.kind == Kind::Literal)
      return "presentOnly(" + parseLiteral(element, true) + ")";
    // Nothing is wrapped here, so a directive that begins an optional part must itself return an
    // optional result. The call ends up in the initializer of an if statement, whose temporaries
    // die at its semicolon, so the slots have stored their content before the branch runs.
    if (element.kind == Kind::Custom)
      return callDirective(element);
    FormReference subject = findReference(facts, element);
    if (element.kind == Kind::Type ||
        (element.kind == Kind::Qualified && element.elements[0].kind == Kind::Type))
      return readOptionalTypes(subject);
    // Each function called here must leave the text untouched if the element isn't there, since
    // the generated code then goes on with the other branch or the next element.
    switch (subject.kind) {
    case FormReference::Kind::Operand:
      return call("parseOptionalOperands", subject);
    case FormReference::Kind::Attribute:
      return readOptionalAttribute(subject.number, element.kind == Kind::Qualified);
    case FormReference::Kind::Property:
      return op.propertyMembers[subject.number].constraint.kind + "::parseOptional(parser, properties." +
             toIdentifier(op.propertyMembers[subject.number].name) + ")";
    case FormReference::Kind::Region:
      return call(op.regionGroups[subject.number].isVariadic ? "parseOptionalRegions" : "parseOptionalRegion",
                  subject);
    case FormReference::Kind::AllRegions:
      return "form.parseOptionalAllRegions()";
    default:
      return callWithEnd("parseOptionalSuccessors", subject);
    }
  }

  void emitOptionalPart(const FormElement &part) {
    // Without this, reads from before the part would end up in the condition inside the branch and
    // be skipped if the part is missing.
    flush();
    size_t first = 0;
    // Layout has no text to test. The loop has no end check, so the part must have an element that
    // isn't layout.
    while (part.elements[first].isLayout())
      ++first;
    emitBranch(format("if (OptionalParseResult first = $0; first.has_value()) {",
                      {readOptional(part.elements[first])}),
               part.otherwise.empty() ? "}" : "} else {", [&] {
                 // The two tests answer different questions: has_value says that the part has
                 // begun, and *first whether reading its first element failed. It is queued before
                 // the rest, so a failure there stops the parse at once.
                 addRead("*first");
                 completeRegions(findReference(facts, part.elements[first]));
                 emitAll(part.elements, first + 1);
               });
    // The first branch has already closed with "} else {", so this one needs no opening of its
    // own.
    if (!part.otherwise.empty())
      emitBranch("", "}", [&] { emitAll(part.otherwise); });
  }

  // Writes a loop that tries the keyword of each clause in turn, so the text may give the clauses
  // in whatever order. Each clause must begin with a literal, whose text is that keyword.
  void emitClauses(const FormElement &set) {
    flush();
    // Keeps names unique in a function with several sets: the first is "clauses", and the second
    // finds the counter at 1, raises it to 2 and becomes "clauses2".
    std::string seen = "clauses" + (clauseSets++ ? std::to_string(clauseSets) : "");
    out.line("ClauseSet $0(parser);", seen);
    out.block("while (true) {", "}", [&] {
      for (const FormElement &clause : set.elements) {
        std::string keyword = quote(clause.elements[0].text);
        emitBranch(format("if (succeeded(parser.parseOptionalKeyword($0))) {", {keyword}), "}", [&] {
          // The keyword is already consumed, so it is only reported to the set, and the remaining
          // elements start at index 1.
          addRead(seen + ".enter(" + keyword + ")");
          emitAll(clause.elements, 1);
          // Goes back to the first clause after each match. statement flushes, so the reads of the
          // clause come before the jump and not behind it, where they would never run.
          statement("continue;");
        });
      }
      // Reached only when no keyword matched, which is the normal end of the set and not an error.
      out.line("break;");
    });
  }

  // The flush inside the block keeps the reads of the branch between its braces. The old flag is
  // put back afterwards, and not simply cleared, because branches can nest. Callers flush before
  // they open the first branch.
  template <class EmitBody>
  void emitBranch(const std::string &opening, const std::string &closing, const EmitBody &emitBody) {
    bool wasInOptionalPart = std::exchange(isInOptionalPart, true);
    out.block(opening, closing, [&] {
      emitBody();
      flush();
    });
    isInOptionalPart = wasInOptionalPart;
  }

  // Types that the text leaves out.

  void emitRelations() {
    // The functions below write lines directly, so nothing may be pending when they start.
    flush();
    for (const auto &relation : op.typeRelations)
      if (relation.transform.empty())
        emitSameTypes(relation.names);
      else
        emitDerivedType(relation);
    if (op.hasTrait(SameOperandsAndResultType))
      emitTraitTypes();
  }

  /// Writes code that gives all operands and results in `names` the same type: one that the text contains or,
  /// if there is none, that of an attribute.
  void emitSameTypes(const std::vector<std::string> &names) {
    // Example: names are a, b and r, and the form contains only the type of a. Then a is the
    // source, and b and r each get a form.deriveType call with it. With several types in the text,
    // the first in the list wins.
    std::string source;
    for (const std::string &name : names) {
      FormReference subject = findReference(facts, name);
      if (source.empty() && subject.isValue() && typed.contains(subject))
        source = typeList(subject);
    }
    // An attribute counts only if no operand or result has its type in the text. If there is none
    // either, no code is written and the types are left to other means.
    for (const std::string &name : names)
      if (source.empty() && findReference(facts, name).kind == FormReference::Kind::Attribute)
        source = "typeOf(properties." + toIdentifier(name) + ")";
    if (source.empty())
      return;
    for (const std::string &name : names)
      if (FormReference subject = findReference(facts, name); subject.isValue() && !typed.contains(subject))
        out.line("form.deriveType($0, $1);", typeList(subject), source);
  }

  /// Writes code that computes the type of one operand or result from another type.
  void emitDerivedType(const OperationDefinition::TypeRelation &relation) {
    // The first name is the one whose type is computed, and the second the one it is computed
    // from.
    FormReference target = findReference(facts, relation.names[0]),
                  source = findReference(facts, relation.names[1]);
    if (typed.contains(target))
      return;
    if (source.kind == FormReference::Kind::Attribute) {
      out.line("form.deriveType($0, typeOf(properties.$1));", typeList(target),
               toIdentifier(relation.names[1]));
      return;
    }
    // The transform is pasted into a lambda without captures, so of the local names it can use
    // only type. The call can fail, so unlike the other derivations it goes into a condition.
    addRead(format("form.deriveType($0, $1, description.$2[$3], [](Type type) -> Type { return $4; })",
                   {typeList(target), typeList(source),
                    source.kind == FormReference::Kind::Operand ? "operands" : "results", source.index(),
                    relation.transform}));
    // Needed at once, because a following relation may write its line directly and would otherwise
    // come before this one.
    flush();
  }

  /// For SameOperandsAndResultType: uses one type in the text for all operands and results whose type isn't
  /// known otherwise.
  void emitTraitTypes() {
    // Without a usable type in the text there is nothing to share, and no code is written.
    FormReference shared = typed.findShared(op);
    if (!shared.isValue())
      return;
    auto emitType = [&](const FormReference &subject) {
      if (!typed.contains(subject) && !hasKnownType(op, subject))
        out.line("form.deriveType($0, $1);", typeList(subject), typeList(shared));
    };
    for (size_t i = 0; i < op.operandGroups.size(); ++i)
      emitType({FormReference::Kind::Operand, i});
    for (size_t i = 0; i < op.resultGroups.size(); ++i)
      emitType({FormReference::Kind::Result, i});
  }

  /// Whether the class must infer result types, because the text leaves them out.
  bool needsInference() const {
    for (size_t i = 0; i < op.resultGroups.size(); ++i) {
      FormReference result = {FormReference::Kind::Result, i};
      // One result is enough. A result counts only if its type is neither in the text nor known
      // from the definition, and if the class infers its types by hand.
      if (facts.infersTypesByHand() && !typed.contains(result) && !hasKnownType(op, result))
        return true;
    }
    return false;
  }

  const OperationFacts &facts;
  const OperationDefinition &op;
  SourceWriter &out;
  // Conditions in the order of the text. Must be empty whenever code is written directly to out.
  std::vector<std::string> pendingReads;
  WrittenTypes typed;
  /// Whether the text may end here, because all elements after the current one may be missing.
  bool mayEnd = true;
  /// Whether the current element is in an optional part or a clause. If the text contains the first element
  /// of such a part, it must contain all attributes of the part.
  bool isInOptionalPart = false;
  // Counts the clause sets written so far, only to give their variables different names.
  unsigned clauseSets = 0;
};

}  // namespace

// The parser and the printer both ask this, so that a terminator left out by one is added by the
// other.
bool hasImplicitTerminator(const OperationDefinition &op) {
  return std::any_of(op.traitEntries.begin(), op.traitEntries.end(),
                     [](const auto &entry) { return isImplicitTerminator(entry.trait); });
}

void emitParse(const OperationFacts &facts, const std::vector<FormElement> &form, SourceWriter &out) {
  ParseEmitter(facts, form, out).emit(form);
}

}  // namespace generator
