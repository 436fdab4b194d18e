#include <algorithm>

#include "generator/emit/Emitters.h"
#include "generator/emit/Subject.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;

/// Lists what has to hold so that a form can say all of an operation.
class ConditionFinder {
public:
  explicit ConditionFinder(const OperationFacts &facts) : facts(facts), op(facts.op) {}

  std::vector<std::string> find(const std::vector<FormElement> &form) {
    visit(form);
    conditions.insert(conditions.end(), op.textConditions.begin(), op.textConditions.end());
    return std::move(conditions);
  }

private:
  void visit(const std::vector<FormElement> &elements) {
    for (const FormElement &element : elements) {
      switch (element.kind) {
      case Kind::Name:
        visitName(findSubject(facts, element), element.isAnchor);
        break;
      case Kind::Type:
      case Kind::FunctionType:
        break;
      case Kind::Custom:
        // Only its author knows what a directive writes.
        break;
      default:
        visit(element.elements);
        visit(element.otherwise);
      }
    }
  }

  void visitName(const Subject &subject, bool isAnchor) {
    if (subject.kind == Subject::Kind::Attribute)
      visitAttribute(op.attributes[subject.number]);
    bool areRegions = subject.kind == Subject::Kind::Region || subject.kind == Subject::Kind::AllRegions;
    // A group shows its anchor only where there is something to show.
    if (areRegions && !isAnchor && (hasImplicitTerminator(op) || op.hasTrait(SingleBlock)))
      add("haveBlocks(op->getRegions())");
  }

  void visitAttribute(const OperationDefinition::AttributeMember &attribute) {
    const AttributeConstraint &constraint = attribute.constraint;
    std::string value = "op.get" + toCamelCase(attribute.name) + "Attr()";
    bool hasAnyType =
        constraint.storageClass == "pyxo::Attribute" || constraint.storageClass == "pyxo::TypedAttr";
    if (constraint.storageClass == "pyxo::StringAttr" && constraint.test.empty())
      add("isUntyped(" + value + ")");
    else if (constraint.text == AttributeText::Location && constraint.storageClass == "pyxo::Attribute")
      add("isa<LocationAttr>(" + value + ")");
    else if (constraint.text == AttributeText::Plain && constraint.expectedType.empty() && hasAnyType)
      add("hasTypeWithoutParentheses(" + value + ")");
  }

  void add(const std::string &condition) {
    if (std::find(conditions.begin(), conditions.end(), condition) == conditions.end())
      conditions.push_back(condition);
  }

  const OperationFacts &facts;
  const OperationDefinition &op;
  std::vector<std::string> conditions;
};

}  // namespace

std::string emitTextCondition(const OperationFacts &facts, const std::vector<FormElement> &form,
                              SourceWriter &out) {
  std::vector<std::string> conditions = ConditionFinder(facts).find(form);
  if (conditions.empty())
    return "";
  std::string function = "hasTextFor" + facts.op.className;
  out.block(format("static bool $0(Operation *operation) {", {function}), "}", [&] {
    out.line("$0 op(operation);", facts.op.className);
    out.line("return $0;", joinTexts(conditions, " && "));
  });
  return function;
}

}  // namespace generator
