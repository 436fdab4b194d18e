/*
 * Generates the C++ function that prints an operation, as the counterpart of the generated parser.
 * PrintEmitter walks the form and writes one statement or branch per element, while its base class
 * PrintStatements handles literals, blanks and pending text. Most elements ask for a blank before
 * their own statement. What is printed here has to be what the parser reads, so the choices of
 * short forms, implied flags and omitted blocks follow the same properties of the operation.
 */
#include <utility>

#include "generator/emit/Emitters.h"
#include "generator/emit/FormQueries.h"
#include "generator/emit/FormReference.h"
#include "generator/emit/PrintConditions.h"
#include "generator/emit/PrintStatements.h"
#include "generator/model/AttributeConstraints.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;

/// Writes the function `print`. For the form "x (`by` n^)? attr-dict", where x is an operand and n an
/// attribute, it is:
///
///   printer << " ";
///   printer.printOperands(getODSOperands(0));
///   if (getNAttr()) {
///     printer << " by ";
///     printer.printAttribute(getNAttr());
///   }
///   printAttributeDictionary(printer, op, description, {"n"});
class PrintEmitter : PrintStatements {
public:
  // The set of elements before a ":" is computed once from the whole form, because a single
  // element doesn't know what follows it.
  PrintEmitter(const OperationFacts &facts, const std::vector<FormElement> &form, SourceWriter &out)
      : PrintStatements(out, BlankRule::forOperations()),
        facts(facts),
        op(facts.op),
        form(form),
        beforeColon(findElementsBefore(facts, form, ":")) {}

  void emit() {
    out.block(format("void $0::print(OpAsmPrinter &printer) {", {op.className}), "}", [&] {
      emitAll(form);
      // Writes text that is still pending, such as a literal at the end of the form.
      flush();
    });
  }

private:
  void emitAll(const std::vector<FormElement> &elements) {
    for (size_t i = 0; i < elements.size(); ++i)
      // Inside an optional part, flags have no text of their own: the part means true.
      if (!isInOptionalPart || i == 0 || !isImplied(facts, elements[i]))
        emitElement(elements[i]);
  }

  void emitElement(const FormElement &element) {
    switch (element.kind) {
    case Kind::Literal:
    case Kind::NoSpace:
    case Kind::Space:
    case Kind::Newline:
      writeText(element);
      return;
    case Kind::OptionalPart:
      return emitOptionalPart(element);
    case Kind::ClauseSet:
      return emitClauses(element);
    case Kind::AttributeDictionary:
    case Kind::AttributeDictionaryWithKeyword:
      // No blank is requested first, unlike for the elements below. The blank rule is informed
      // afterwards instead, so that the next element is spaced correctly.
      emitAttributeDictionary(element.kind == Kind::AttributeDictionaryWithKeyword);
      return blanks.afterDictionary();
    case Kind::PropertyDictionary:
      writeBlank();
      // An operation with its own property text gets its hand-written printer. Both calls receive
      // the names that other elements already print.
      if (op.hasOwnPropertyText)
        return statement("printProperties(op->getContext(), printer, getProperties(), " +
                         listWrittenNames(false) + ");");
      return statement("printPropertyDictionary(printer, op, description, " + listWrittenNames(false) + ");");
    case Kind::FunctionType:
      writeBlank();
      return statement("printer.printFunctionalType(" + typesOf(element.elements[0]) + ", " +
                       typesOf(element.elements[1]) + ");");
    case Kind::Type:
      writeBlank();
      return emitTypes(element.elements[0], false);
    case Kind::Qualified:
      writeBlank();
      if (element.elements[0].kind == Kind::Type)
        return emitTypes(element.elements[0].elements[0], true);
      // The general print call is passed directly, without writeAttribute, so the attribute
      // appears in full whatever its text form is.
      return emitAttribute(op.attributes[findReference(facts, element).number],
                           "printer.printAttribute(get" + toCamelCase(element.elements[0].text) + "Attr());");
    case Kind::Custom:
      writeBlank();
      flush();
      // This line goes straight to the writer and not through statement, so the pending text has
      // to be flushed before it.
      return out.lineFrom(op.formLocation, "$0", callDirective(element));
    case Kind::Name:
      writeBlank();
      return emitName(element);
    // The checks refuse these kinds here.
    case Kind::Reference:
    case Kind::Struct:
    case Kind::Parameters:
      return;
    }
  }

  static std::string accessor(const FormElement &element) { return "get" + toCamelCase(element.text) + "()"; }

  void emitName(const FormElement &element) {
    FormReference subject = findReference(facts, element);
    switch (subject.kind) {
    case FormReference::Kind::Operand:
      // A nested group prints through its accessor, which keeps the inner lists apart; the plain
      // operand list would lose their borders.
      if (op.operandGroups[subject.number].isNested())
        return statement("printOperandGroups(printer, " + accessor(element) + ");");
      return statement("printer.printOperands(getODSOperands(" + subject.index() + "));");
    case FormReference::Kind::AllOperands:
      return statement("printer.printOperands(op->getOperands());");
    case FormReference::Kind::Attribute: {
      const auto &attribute = op.attributes[subject.number];
      // The lookup is by address, so the element must be the object in the form itself and not a
      // copy.
      return emitAttribute(attribute, writeAttribute(attribute, beforeColon.count(&element)));
    }
    case FormReference::Kind::Property: {
      const auto &property = op.propertyMembers[subject.number];
      return statement(property.constraint.kind + "::print(printer, getProperties()." +
                       toIdentifier(property.name) + ");");
    }
    case FormReference::Kind::Region:
      if (!op.regionGroups[subject.number].isVariadic)
        return statement("printFormRegion(printer, op->getRegion(" + subject.index() + "), " + regionText() +
                         ");");
      // Skips the regions before the variadic group. The group index serves as the region index
      // here, so each earlier group must hold one region.
      return statement("printFormRegions(printer, op->getRegions().slice(" + subject.index() + "), " +
                       regionText() + ");");
    case FormReference::Kind::AllRegions:
      return statement("printFormRegions(printer, op->getRegions(), " + regionText() + ");");
    case FormReference::Kind::Successor:
      if (!op.successorGroups[subject.number].isVariadic)
        return statement("printer.printSuccessor(" + accessor(element) + ");");
      return statement("printer << " + accessor(element) + ";");
    default:
      return;
    }
  }

  /// Writes a statement that prints an attribute. If the operation may lack the attribute, the statement
  /// checks that first.
  void emitAttribute(const OperationDefinition::AttributeMember &attribute, const std::string &print) {
    // In an optional part the condition of the branch already covers the attribute, so no second
    // test is written.
    bool mayBeAbsent = attribute.constraint.presence != Presence::Required && !isInOptionalPart;
    // The test has no braces, so the text in print must be exactly one statement.
    statement((mayBeAbsent ? "if (get" + toCamelCase(attribute.name) + "Attr())\n  " : "") + print);
  }

  // Tells the region printer what it may leave out. The result must match completeRegions in the
  // parser, which adds these parts back and gives the terminator the same priority.
  std::string regionText() const {
    if (hasImplicitTerminator(op))
      return "RegionText::ImplicitTerminator";
    return op.hasTrait(SingleBlock) ? "RegionText::ImplicitBlock" : "RegionText::Full";
  }

  // Chooses the print call by the text form of the attribute, and falls through to the general
  // printer for plain ones.
  static std::string writeAttribute(const OperationDefinition::AttributeMember &attribute,
                                    bool isBeforeColon) {
    std::string value = "get" + toCamelCase(attribute.name) + "Attr()";
    switch (attribute.constraint.text) {
    case AttributeText::Short:
      // If the attribute may be missing, the parser recognizes it by its prefix, so it is printed in full.
      return (attribute.constraint.presence == Presence::Required ? "printShort(printer, "
                                                                  : "printer.printAttribute(") +
             value + ");";
    case AttributeText::Keyword:
      return "printer << " + value + ".getValue();";
    case AttributeText::SymbolName:
      return "printer.printSymbolName(" + value + ".getValue());";
    case AttributeText::OperationName:
      return "printer << " + value + ".getValue();";
    case AttributeText::Location:
      return "printer.printOptionalLocationSpecifier(" + value + ");";
    case AttributeText::Plain:
      break;
    }
    // If a ":" follows, the attribute must show its own type. Otherwise, the parser would read the text after
    // the ":" as that type.
    const std::string &type = attribute.constraint.expectedType;
    // Example: with an expected type of i32, the value 4 is normally printed without its type, but
    // before a ":" as "4 : i32". An attribute without an expected type shows it everywhere, since
    // the parser couldn't know it. The none type is exempt from the rule about the ":".
    bool showsType = type.empty() || (isBeforeColon && type != noneType);
    return (showsType ? "printer.printAttribute(" : "printer.printAttributeWithoutType(") + value + ");";
  }

  // Types.

  std::string typesOf(const FormElement &element) {
    FormReference subject = findReference(facts, element);
    switch (subject.kind) {
    case FormReference::Kind::Operand:
      return "getODSOperands(" + subject.index() + ").getTypes()";
    case FormReference::Kind::Result:
      return "getODSResults(" + subject.index() + ").getTypes()";
    case FormReference::Kind::AllOperands:
      return "op->getOperandTypes()";
    default:
      return "op->getResultTypes()";
    }
  }

  void emitTypes(const FormElement &element, bool isQualified) {
    FormReference subject = findReference(facts, element);
    // Lists of all operands or results belong to no single group, so they skip this block and are
    // printed in full below.
    if (subject.isValue()) {
      const auto &group = groupOf(op, subject);
      if (group.isNested())
        return statement("printOperandGroupTypes(printer, " + accessor(element) + ");");
      // The parser reads the types of optional and variadic groups without knowing their class, so these
      // types are printed in full.
      if (!isQualified && group.isSingle() && group.values.type.hasShortForm)
        return statement("printShort(printer, cast<" + group.values.type.cppClass + ">(getFirstType(" +
                         typesOf(element) + ")));");
    }
    statement("printer << " + typesOf(element) + ";");
  }

  // Dictionaries.

  /// Returns the names that a dictionary leaves out, because other elements write them.
  std::string listWrittenNames(bool onlyAttributes) {
    std::vector<std::string> names;
    // Counts over the whole form, so a name inside an optional part is also left out of the
    // dictionary.
    for (const auto &[name, count] : countWritten(op, form)) {
      FormReference::Kind kind = findReference(facts, name).kind;
      // Properties that aren't attributes matter only for a property dictionary; the attribute
      // dictionary asks with onlyAttributes set.
      if (kind == FormReference::Kind::Attribute ||
          (kind == FormReference::Kind::Property && !onlyAttributes))
        names.push_back(quote(name));
    }
    return "{" + joinTexts(names) + "}";
  }

  void emitAttributeDictionary(bool hasKeyword) {
    // Without a property dictionary, the attribute dictionary is the only place for inherent
    // attributes that the form doesn't mention, so it must show them. With one, or without
    // properties at all, only the discardable attributes are left to print.
    bool showsInherent = !hasElement(form, Kind::PropertyDictionary) && facts.hasProperties;
    if (showsInherent)
      statement("printAttributeDictionary(printer, op, description, " + listWrittenNames(true) +
                (hasKeyword ? ", true);" : ");"));
    else
      statement(std::string("printer.printOptionalAttributeDictionary") + (hasKeyword ? "WithKeyword" : "") +
                "(op->getDiscardableAttrs());");
  }

  // Custom directives.

  std::string callDirective(const FormElement &directive) {
    // The directive gets the printer and the operation first, then its parameters in the order of
    // the form.
    std::string call = "print" + directive.text + "(printer, op";
    for (const FormElement &parameter : directive.elements)
      call += ", " + passParameter(parameter.kind == Kind::Reference ? parameter.elements[0] : parameter);
    return call + ");";
  }

  std::string passParameter(const FormElement &parameter) {
    if (parameter.kind == Kind::AttributeDictionary)
      return "op->getAttrDictionary()";
    FormReference subject = findReference(facts, parameter);
    if (parameter.kind == Kind::Type) {
      const auto &group = groupOf(op, subject);
      // A variadic group passes its whole list of types, and other groups one type, so the
      // hand-written function must declare its parameter to match.
      return group.isVariadic() ? typesOf(parameter.elements[0])
                                : "getFirstType(" + typesOf(parameter.elements[0]) + ")";
    }
    // Attributes are passed as attribute objects through the accessor that ends in Attr, and
    // everything else through the plain accessor.
    if (subject.kind == FormReference::Kind::Attribute)
      return "get" + toCamelCase(parameter.text) + "Attr()";
    return accessor(parameter);
  }

  // Optional parts.

  void emitOptionalPart(const FormElement &part) {
    flush();
    bool hasOther = !part.otherwise.empty();
    // The condition may come from an element of the second branch; isFirstBranchWritten then
    // returns it negated, so the first branch stays first. Its closing text already opens the
    // else.
    emitBranch(format("if ($0) {", {isFirstBranchWritten(facts, part).str()}), hasOther ? "} else {" : "}",
               part.elements);
    if (hasOther)
      emitBranch("", "}", part.otherwise);
  }

  void emitClauses(const FormElement &set) {
    flush();
    // Clauses are printed in the order of the definition, each at most once, although the parser's
    // loop accepts them in another order. A clause without an anchor has no condition and is
    // skipped.
    for (const FormElement &clause : set.elements)
      if (const FormElement *anchor = findClauseAnchor(clause))
        emitBranch(format("if ($0) {", {isPresent(facts, *anchor).str()}), "}", clause.elements);
  }

  void emitBranch(const std::string &opening, const std::string &closing,
                  const std::vector<FormElement> &elements) {
    bool wasInOptionalPart = std::exchange(isInOptionalPart, true);
    out.block(opening, closing, [&] {
      emitAll(elements);
      // Text left over from the branch must be written before its closing brace, or it would be
      // printed even if the condition is false.
      flush();
    });
    isInOptionalPart = wasInOptionalPart;
  }

  const OperationFacts &facts;
  const OperationDefinition &op;
  const std::vector<FormElement> &form;
  // Points into the form, which must therefore stay alive and unchanged while the emitter works.
  const std::set<const FormElement *> beforeColon;
  /// Whether the current element is in an optional part or a clause.
  bool isInOptionalPart = false;
};

}  // namespace

void emitPrint(const OperationFacts &facts, const std::vector<FormElement> &form, SourceWriter &out) {
  PrintEmitter(facts, form, out).emit();
}

}  // namespace generator
