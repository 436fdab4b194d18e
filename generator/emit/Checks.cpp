#include "generator/emit/Checks.h"

#include <algorithm>
#include <map>

#include "generator/emit/Emitters.h"
#include "generator/emit/FormFacts.h"
#include "generator/emit/Subject.h"

namespace generator {

namespace {

class Checker {
public:
  Checker(const OperationFacts &facts, const std::vector<FormElement> &form, const InterfaceSet &interfaces,
          Problems &problems)
      : facts(facts), op(facts.op), form(form), interfaces(interfaces), problems(problems) {}

  void check() {
    checkNames();
    checkGroups();
    checkInterfaceMethods(op.className, op.interfaces, interfaces, problems);
    checkRelations();
    if (op.hasForm)
      checkForm();
  }

private:
  void report(const Place &place, const std::string &text) {
    problems.push_back({place, op.className + ": " + text});
  }

  void checkNames() {
    std::map<std::string, bool> known;
    auto add = [&](const std::string &name, const Place &place) {
      if (!name.empty() && !known.emplace(toCamelCase(name), true).second)
        report(place, "\"" + name + "\" would give the accessor get" + toCamelCase(name) +
                          " a second time; choose another name");
    };
    for (const auto &group : op.operandGroups)
      add(group.name, group.place);
    for (const auto &group : op.resultGroups)
      add(group.name, group.place);
    for (const auto &attribute : op.attributes)
      add(attribute.name, attribute.place);
    for (const auto &property : op.propertyMembers)
      add(property.name, property.place);
    for (const auto &group : op.regionGroups)
      add(group.name, group.place);
    for (const auto &group : op.successorGroups)
      add(group.name, group.place);
  }

  void checkGroups() {
    for (size_t i = 0; i + 1 < op.regionGroups.size(); ++i)
      if (op.regionGroups[i].isVariadic)
        report(op.regionGroups[i].place,
               "regions() takes in all regions that follow; make it the last region group");
    for (size_t i = 0; i + 1 < op.successorGroups.size(); ++i)
      if (op.successorGroups[i].isVariadic)
        report(op.successorGroups[i].place,
               "successors() takes in all successors that follow; make it the last successor group");
    for (const auto &group : op.operandGroups) {
      if (!group.isNested())
        continue;
      auto sizes = facts.findAttribute(group.values.sizes);
      if (!sizes ||
          op.attributes[*sizes].constraint.storageClass != "pyxo::detail::DenseArrayAttrImpl<int32_t>")
        report(group.place, "the sizes of \"" + group.name + "\" need an attribute \"" + group.values.sizes +
                                "\" of the kind DenseI32ArrayAttr; add it");
    }
  }

  void checkRelations() {
    for (const auto &relation : op.typeRelations)
      for (const std::string &name : relation.names)
        if (Subject subject = findSubject(facts, name);
            !subject.isValue() && subject.kind != Subject::Kind::Attribute)
          report(relation.place,
                 "\"" + name + "\" is no operand, result or attribute that could have a type; mend the name");
  }

  void checkForm() {
    std::map<std::string, unsigned> written;
    bool hasAllOperands = false;
    forEachElement(form, [&](const FormElement &element) {
      if (element.kind != FormElement::Kind::Name)
        return;
      Subject subject = findSubject(facts, element.text);
      if (subject.kind == Subject::Kind::None)
        report(op.formPlace, "the form names \"" + element.text +
                                 "\", which the definition does not; add it or mend the name");
      hasAllOperands |= subject.kind == Subject::Kind::AllOperands;
    });
    std::set<std::string> bound = collectBoundNames(form);
    for (const auto &group : op.operandGroups)
      if (!hasAllOperands && !bound.count(group.name))
        report(op.formPlace, "the form never writes the operand \"" + group.name + "\"; add it to the form");
    for (const auto &group : op.regionGroups)
      if (!bound.count("regions") && !bound.count(group.name))
        report(op.formPlace, "the form never writes the region \"" + group.name + "\"; add it to the form");
    for (const auto &group : op.successorGroups)
      if (!bound.count("successors") && !bound.count(group.name))
        report(op.formPlace,
               "the form never writes the successor \"" + group.name + "\"; add it to the form");
    checkAttributesOfForm(bound);
    checkGroupsOfForm();
  }

  /// Required attributes must be readable from somewhere.
  void checkAttributesOfForm(const std::set<std::string> &bound) {
    bool hasDictionary = hasElement(form, FormElement::Kind::AttributeDictionary) ||
                         hasElement(form, FormElement::Kind::AttributeDictionaryWithKeyword) ||
                         hasElement(form, FormElement::Kind::PropertyDictionary);
    for (size_t i = 0; i < op.attributes.size(); ++i) {
      const auto &[name, constraint, place] = op.attributes[i];
      if (!hasDictionary && constraint.presence == Presence::Required && !bound.count(name) &&
          !facts.isSizesAttribute(i))
        report(op.formPlace,
               "the form has no place for the attribute \"" + name + "\"; write it, or add attr-dict");
    }
    for (const auto &property : op.propertyMembers)
      if (!hasElement(form, FormElement::Kind::PropertyDictionary) && !bound.count(property.name) &&
          property.constraint.defaultValue.empty())
        report(op.formPlace, "the form has no place for the property \"" + property.name +
                                 "\"; write it, or add prop-dict");
  }

  void checkGroupsOfForm() {
    forEachElement(form, [&](const FormElement &element) {
      if (element.kind != FormElement::Kind::Group || element.elements.empty())
        return;
      auto isAnchor = [](const FormElement &candidate) { return candidate.isAnchor; };
      auto anchors = std::count_if(element.elements.begin(), element.elements.end(), isAnchor) +
                     std::count_if(element.otherwise.begin(), element.otherwise.end(), isAnchor);
      if (anchors > 1)
        report(op.formPlace, "a group in the form has two anchors; keep one \"^\"");
    });
  }

  const OperationFacts &facts;
  const OperationDefinition &op;
  const std::vector<FormElement> &form;
  const InterfaceSet &interfaces;
  Problems &problems;
};

}  // namespace

void checkOperation(const OperationFacts &facts, const std::vector<FormElement> &form,
                    const InterfaceSet &interfaces, Problems &problems) {
  Checker(facts, form, interfaces, problems).check();
}

}  // namespace generator
