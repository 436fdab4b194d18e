#include "generator/emit/Checks.h"

#include <algorithm>
#include <set>

#include "generator/emit/Emitters.h"
#include "generator/emit/FormFacts.h"
#include "generator/emit/Presence.h"

namespace generator {

namespace {

class Checker {
public:
  Checker(const OperationFacts &facts, const std::vector<FormElement> &form, const InterfaceSet &interfaces,
          Problems &problems)
      : facts(facts), op(facts.op), form(form), interfaces(interfaces), problems(problems) {}

  void check() {
    checkNames();
    checkGroups(op.operandGroups, AttrSizedOperandSegments, "AttrSizedOperandSegments");
    checkGroups(op.resultGroups, AttrSizedResultSegments, "AttrSizedResultSegments");
    checkLastGroups();
    checkPromises();
    checkInterfaceMethods(op.className, op.interfaces, interfaces, problems);
    checkRelations();
    if (op.hasForm && op.hasOwnText)
      report(op.formPlace, "has a form and ownText(); keep one of them");
    if (op.hasOnlyOwnBuilders && op.ownBuilders.empty())
      report(op.place, "onlyOwnBuilders() leaves no way to build it; add a builder()");
    if (op.hasForm)
      checkForm();
  }

private:
  using Kind = FormElement::Kind;

  void report(const Place &place, const std::string &text) {
    problems.push_back({place, op.className + ": " + text});
  }
  static std::string quoted(const std::string &name) { return "\"" + name + "\""; }

  void checkNames() {
    std::set<std::string> known = {"getProperties"};
    auto add = [&](const std::string &name, const std::string &suffix, const Place &place) {
      if (suffix.empty() && !name.empty())
        requireName(name, op.className, place, problems);
      std::string accessor = "get" + toCamelCase(name) + suffix;
      if (!name.empty() && !known.insert(accessor).second)
        report(place,
               quoted(name) + " would give the accessor " + accessor + " a second time; choose another name");
    };
    for (const auto &group : op.operandGroups) {
      add(group.name, "", group.place);
      if (!group.isSingle())
        add(group.name, "Mutable", group.place);
    }
    for (const auto &group : op.resultGroups)
      add(group.name, "", group.place);
    for (const auto &attribute : op.attributes) {
      add(attribute.name, "", attribute.place);
      add(attribute.name, "Attr", attribute.place);
    }
    for (const auto &property : op.propertyMembers)
      add(property.name, "", property.place);
    for (const auto &group : op.regionGroups)
      add(group.name, "", group.place);
    for (const auto &group : op.successorGroups)
      add(group.name, "", group.place);
  }

  /// Groups without sizes of their own are all as long as each other.
  void checkGroups(const std::vector<OperationDefinition::ValueGroup> &groups, const Trait &sizes,
                   const std::string &sizesName) {
    bool areOperands = &groups == &op.operandGroups;
    auto others =
        std::count_if(groups.begin(), groups.end(), [](const auto &group) { return !group.isSingle(); });
    if (op.hasTrait(sizes) && others == 0)
      report(op.place, sizesName + " is for groups of different lengths, and there are none; leave it out");
    for (const auto &group : groups) {
      bool needsSizes = group.values.kind == GroupKind::Optional || group.isNested();
      if (others > 1 && needsSizes && !op.hasTrait(sizes))
        report(group.place, "where " + quoted(group.name) + " ends can't be told from the number of " +
                                (areOperands ? "operands" : "results") + "; add .traits(" + sizesName + ")");
      if (group.isNested())
        checkNestedGroup(group, areOperands);
    }
  }

  void checkNestedGroup(const OperationDefinition::ValueGroup &group, bool isOperand) {
    if (!isOperand)
      return report(group.place,
                    "only operands come in groups of groups; make " + quoted(group.name) + " variadic(...)");
    auto sizes = facts.findAttribute(group.values.sizes);
    if (!sizes ||
        op.attributes[*sizes].constraint.storageClass != "pyxo::detail::DenseArrayAttrImpl<int32_t>")
      report(group.place, "the sizes of " + quoted(group.name) + " need an attribute " +
                              quoted(group.values.sizes) + " of the kind DenseI32ArrayAttr; add it");
  }

  void checkLastGroups() {
    for (size_t i = 0; i + 1 < op.regionGroups.size(); ++i)
      if (op.regionGroups[i].isVariadic)
        report(op.regionGroups[i].place,
               "regions() takes in all regions that follow; make it the last region group");
    for (size_t i = 0; i + 1 < op.successorGroups.size(); ++i)
      if (op.successorGroups[i].isVariadic)
        report(op.successorGroups[i].place,
               "successors() takes in all successors that follow; make it the last successor group");
  }

  // Traits, interfaces and effects.

  void checkPromises() {
    std::set<std::string> known;
    for (const auto &[trait, interface] : op.traitEntries)
      if (interface < 0 && !known.insert(trait.name).second)
        report(op.place, "lists " + trait.name.substr(trait.name.rfind("::", trait.name.find('<')) + 2) +
                             " twice; keep one");
    for (const auto &use : op.interfaces)
      checkInterface(use, known);
    checkDeclaredMethods();
    for (const auto &entry : op.traitEntries)
      checkInterfaceOf(entry.trait);
    for (const auto &effect : op.effects)
      checkEffect(effect);
  }

  /// Nobody asks a trait that answers for an interface which the class does not have.
  void checkInterfaceOf(const Trait &trait) {
    for (const std::string &answer : trait.methods) {
      auto asks = [&](const auto &use) {
        const InterfaceDefinition *interface = findInterface(interfaces, use.name);
        return interface && std::any_of(interface->methods.begin(), interface->methods.end(),
                                        [&](const auto &method) { return method.name == answer; });
      };
      if (!answer.empty() && std::none_of(op.interfaces.begin(), op.interfaces.end(), asks))
        report(op.place,
               "a trait answers " + answer + " of an interface that is not there; implement it, too");
    }
  }

  /// Some traits declare a method of an interface for the class to write.
  void checkDeclaredMethods() {
    const std::pair<Trait, std::string> declared[] = {
        {InferTypeOpAdaptor, "inferReturnTypes"},
        {InferShapedTypeOpAdaptor, "inferReturnTypeComponents"},
    };
    for (const auto &use : op.interfaces)
      for (const Method &method : use.methods)
        for (const auto &[trait, name] : declared)
          if (op.hasTrait(trait) && method.name == name)
            report(use.place, "the trait that it lists declares " + name + "; leave it out here");
  }

  void checkInterface(const OperationDefinition::InterfaceUse &use, std::set<std::string> &known) {
    const InterfaceDefinition *interface = findInterface(interfaces, use.name);
    if (!interface)
      return;
    if (!known.insert(interface->qualifiedName()).second)
      report(use.place, "implements " + use.name + " twice; put all its methods in one call");
    if (interface->name == "MemoryEffectOpInterface" && op.statesEffects())
      report(use.place, "the effects that it states implement " + use.name + "; leave that out");
    for (const std::string &base : interface->bases)
      if (!known.count(base))
        report(use.place, use.name + " builds on " + base.substr(base.rfind(':') + 1) +
                              "; implement that one before it");
    for (const InterfaceMethod &method : interface->methods)
      if (method.body == InterfaceMethod::Body::Own && !hasMethod(method))
        report(use.place, "nothing answers " + method.entry + " of " + use.name +
                              "; add it to the methods, with its body or without");
  }

  /// Whether the class has a method from somewhere: listed, brought by a trait, or an accessor by chance.
  bool hasMethod(const InterfaceMethod &method) {
    static const std::set<std::string> generated = {"inferReturnTypes", "isDerivedAttribute",
                                                    "materializeDerivedAttributes"};
    auto isNamed = [&](const std::string &name) { return name == method.entry || name == method.name; };
    for (const auto &use : op.interfaces)
      for (const Method &own : use.methods)
        if (isNamed(own.name))
          return true;
    for (const auto &entry : op.traitEntries)
      if (std::any_of(entry.trait.methods.begin(), entry.trait.methods.end(), isNamed))
        return true;
    for (const std::string &members : op.memberDeclarations)
      if (members.find(method.name + "(") != std::string::npos)
        return true;
    return generated.count(method.name) || (method.name == "getEffects" && op.statesEffects()) ||
           isAccessor(method.name);
  }
  bool isAccessor(const std::string &method) {
    auto belongs = [&](const std::string &name) {
      std::string accessor = toCamelCase(name);
      return !name.empty() && (method == "get" + accessor || method == "set" + accessor ||
                               method == "get" + accessor + "Attr" || method == "set" + accessor + "Attr" ||
                               method == "get" + accessor + "Mutable");
    };
    auto anyBelongs = [&](const auto &list) {
      return std::any_of(list.begin(), list.end(), [&](const auto &entry) { return belongs(entry.name); });
    };
    return anyBelongs(op.operandGroups) || anyBelongs(op.resultGroups) || anyBelongs(op.attributes) ||
           anyBelongs(op.propertyMembers) || anyBelongs(op.regionGroups);
  }

  void checkEffect(const OperationDefinition::Effect &effect) {
    static const std::set<std::string> kinds = {"Read", "Write", "Allocate", "Free"};
    if (!kinds.count(effect.kind))
      report(effect.place,
             "there is no effect " + quoted(effect.kind) + "; it is Read, Write, Allocate or Free");
    Subject target = findSubject(facts, effect.target);
    if (!effect.target.empty() && !target.isValue() && target.kind != Subject::Kind::Attribute)
      report(effect.place, quoted(effect.target) +
                               " is no operand, result or symbol that an effect could be on; mend the name");
  }

  void checkRelations() {
    auto check = [&](const std::string &name, const Place &place, bool isCompared) {
      Subject subject = findSubject(facts, name);
      if (!subject.isValue() && subject.kind != Subject::Kind::Attribute)
        return report(place, quoted(name) +
                                 " is no operand, result or attribute that could have a type; mend the name");
      if (subject.kind == Subject::Kind::Attribute &&
          !op.attributes[subject.number].constraint.plainType.empty())
        return report(place,
                      quoted(name) + " is handed out as a plain value, which has no type; leave it out");
      if (isCompared && subject.isValue() && !groupOf(subject).isSingle())
        report(place,
               quoted(name) + " may be several values or none, and has no one type; use a predicate()");
    };
    for (const auto &comparison : op.comparisons)
      for (const std::string &name : comparison.names)
        check(name, comparison.place, true);
    for (const auto &relation : op.typeRelations)
      if (!relation.transform.empty())
        for (const std::string &name : relation.names)
          check(name, relation.place, false);
  }

  const OperationDefinition::ValueGroup &groupOf(const Subject &subject) {
    return subject.kind == Subject::Kind::Operand ? op.operandGroups[subject.number]
                                                  : op.resultGroups[subject.number];
  }

  // The form.

  void checkForm() {
    size_t known = problems.size();
    for (const FormElement &element : form) {
      checkElement(element);
      if (element.isAnchor)
        report(op.formPlace, "a \"^\" in the form marks something outside \"( ... )?\"; take it away");
    }
    // Everything else would only follow from this.
    if (problems.size() > known)
      return;
    std::map<std::string, unsigned> written = countWritten(form);
    auto check = [&](Subject::Kind all, const std::string &what, const auto &groups) {
      bool writesAll = written.count(what + "s") && findSubject(facts, what + "s").kind == all;
      for (const auto &group : groups) {
        if (writesAll)
          ++written[group.name];
        if (!written.count(group.name))
          report(op.formPlace,
                 "the form never writes the " + what + " " + quoted(group.name) + "; add it to the form");
      }
    };
    check(Subject::Kind::AllOperands, "operand", op.operandGroups);
    check(Subject::Kind::AllRegions, "region", op.regionGroups);
    // No word stands for all of these.
    check(Subject::Kind::None, "successor", op.successorGroups);
    for (const auto &[name, count] : written)
      if (count > 1 && !name.empty())
        report(op.formPlace, "the form writes " + name + " twice; keep one, or make one a ref()");
    checkAttributesOfForm(written);
    checkTypesOfForm();
    checkSizesOfForm();
    if (op.hasOwnPropertyText && !hasElement(form, Kind::PropertyDictionary))
      report(op.formPlace, "ownPropertyText() writes the property dictionary; add prop-dict to the form");
  }

  /// One list for several groups does not tell where each of them ends.
  void checkSizesOfForm() {
    forEachElement(form, [&](const FormElement &element) {
      bool areTypes = element.kind == Kind::Type || element.kind == Kind::FunctionType;
      if (element.kind == Kind::Name && facts.hasOperandSizes &&
          findSubject(facts, element).kind == Subject::Kind::AllOperands)
        report(op.formPlace, "`operands` doesn't tell where a group ends; name each of them in the form");
      for (const FormElement &inner : element.elements)
        if (areTypes && facts.hasResultSizes && findSubject(facts, inner).kind == Subject::Kind::AllResults)
          report(op.formPlace, "`results` doesn't tell where a group ends; name each of them in the form");
    });
  }

  void checkElement(const FormElement &element) {
    if (element.kind == Kind::Group)
      checkGroupOfForm(element);
    if (element.kind == Kind::ClauseSet)
      return checkClauses(element);
    if (element.kind == Kind::Type || element.kind == Kind::FunctionType)
      return checkTyped(element);
    if (element.kind == Kind::Struct || element.kind == Kind::Parameters)
      report(op.formPlace, "only attributes and types have parameters to write; name the element instead");
    if (element.kind == Kind::Name)
      checkName(element);
    if (element.kind == Kind::Custom)
      checkDirective(element);
    for (const FormElement &inner : element.elements)
      checkElement(inner);
    for (const FormElement &inner : element.otherwise)
      checkElement(inner);
  }

  void checkName(const FormElement &element) {
    Subject subject = findSubject(facts, element.text);
    if (subject.kind == Subject::Kind::None)
      report(op.formPlace, "the form names " + quoted(element.text) +
                               ", which the definition does not; add it or mend the name");
    if (subject.kind == Subject::Kind::Result || subject.kind == Subject::Kind::AllResults)
      report(op.formPlace, "results stand before the name of the operation; write type(" + element.text +
                               ") or leave " + quoted(element.text) + " out of the form");
  }

  void checkDirective(const FormElement &directive) {
    for (const FormElement &parameter : directive.elements) {
      Subject::Kind kind = findSubject(facts, parameter).kind;
      if (kind == Subject::Kind::AllOperands || kind == Subject::Kind::AllResults ||
          kind == Subject::Kind::AllRegions)
        report(op.formPlace,
               "custom " + directive.text + " takes one group at a time; name each of them in the form");
    }
  }

  void checkTyped(const FormElement &element) {
    for (const FormElement &inner : element.elements) {
      Subject subject = findSubject(facts, inner);
      bool hasType = subject.isValue() || subject.kind == Subject::Kind::AllOperands ||
                     subject.kind == Subject::Kind::AllResults;
      if (!hasType)
        report(op.formPlace, "the form asks for the type of " + quoted(inner.text) +
                                 ", which is no operand or result; mend the name");
    }
  }

  void checkClauses(const FormElement &set) {
    for (const FormElement &clause : set.elements) {
      if (clause.elements.empty() || clause.elements[0].kind != Kind::Literal ||
          clause.elements[0].isPunctuation())
        report(op.formPlace, "a clause in the form has no keyword to know it by; begin it with one");
      for (const FormElement &element : clause.elements)
        checkElement(element);
    }
  }

  void checkGroupOfForm(const FormElement &group) {
    std::vector<const FormElement *> anchors;
    for (const std::vector<FormElement> *branch : {&group.elements, &group.otherwise})
      for (const FormElement &element : *branch)
        if (element.isAnchor)
          anchors.push_back(&element);
    if (anchors.size() != 1)
      return report(op.formPlace, anchors.empty()
                                      ? "a group in the form has no anchor, so nobody knows when to "
                                        "write it; put \"^\" behind what it is about"
                                      : "a group in the form has two anchors; keep one \"^\"");
    for (const std::vector<FormElement> *branch : {&group.elements, &group.otherwise})
      checkEndOfBranch(*branch);
    if (isAlwaysThere(facts, *anchors[0]))
      report(op.formPlace,
             "the anchor " + quoted(anchors[0]->text) +
                 " of a group in the form is always there; make it optional, or the group plain");
  }

  /// What follows an opening bracket has no blank before it, be the bracket there or not.
  void checkEndOfBranch(const std::vector<FormElement> &elements) {
    auto last = std::find_if(elements.rbegin(), elements.rend(),
                             [&](const FormElement &element) { return !isImplied(facts, element); });
    if (last != elements.rend() && last->kind == Kind::Literal &&
        std::string("([{<").find(last->text) != std::string::npos)
      report(op.formPlace, "a group in the form ends with `" + last->text + "`; close it there, too");
  }

  void checkAttributesOfForm(const std::map<std::string, unsigned> &written) {
    if (!hasElement(form, Kind::AttributeDictionary) &&
        !hasElement(form, Kind::AttributeDictionaryWithKeyword))
      report(op.formPlace, "the form has no place for attributes that others add; add attr-dict");
    for (const auto &property : op.propertyMembers)
      if (!hasElement(form, Kind::PropertyDictionary) && !written.count(property.name) &&
          property.constraint.defaultValue.empty())
        report(op.formPlace, "the form has no place for the property " + quoted(property.name) +
                                 "; write it, or add prop-dict");
  }

  /// Each value needs a type: written, the only one that its constraint leaves, or one that follows.
  void checkTypesOfForm() {
    WrittenTypes written(facts, form);
    auto check = [&](Subject subject) {
      const auto &group = groupOf(subject);
      bool isResult = subject.kind == Subject::Kind::Result;
      bool isBuilt = !group.values.type.build.empty() && (!isResult || group.isSingle());
      bool isInferred = isResult && (facts.inference == OperationFacts::Inference::Own ||
                                     facts.inference == OperationFacts::Inference::FromAdaptor);
      // One type for all doesn't tell how many results there are.
      bool isShared =
          op.hasTrait(SameOperandsAndResultType) && (!isResult || group.isSingle()) &&
          std::any_of(written.begin(), written.end(), [](const Subject &other) { return other.isValue(); });
      if (written.include(subject) || isBuilt || isInferred || isShared || follows(group.name, written))
        return;
      std::string what = (isResult ? "result " : "operand ") + quoted(group.name);
      report(op.formPlace, "nothing tells the type of the " + what + "; add type(" +
                               (group.name.empty() ? (isResult ? "results" : "operands") : group.name) +
                               ") to the form, or say what it follows from");
    };
    for (size_t i = 0; i < op.operandGroups.size(); ++i)
      check({Subject::Kind::Operand, i});
    for (size_t i = 0; i < op.resultGroups.size(); ++i)
      check({Subject::Kind::Result, i});
  }

  bool follows(const std::string &name, const WrittenTypes &written) {
    auto isKnown = [&](const std::string &other) {
      Subject subject = findSubject(facts, other);
      return subject.kind == Subject::Kind::Attribute || written.name(subject);
    };
    for (const auto &relation : op.typeRelations) {
      if (!relation.transform.empty() && relation.names[0] == name && isKnown(relation.names[1]))
        return true;
      bool isMember = std::find(relation.names.begin(), relation.names.end(), name) != relation.names.end();
      if (relation.transform.empty() && isMember &&
          std::any_of(relation.names.begin(), relation.names.end(), isKnown))
        return true;
    }
    return false;
  }

  const OperationFacts &facts;
  const OperationDefinition &op;
  const std::vector<FormElement> &form;
  const InterfaceSet &interfaces;
  Problems &problems;
};

}  // namespace

void requireName(const std::string &name, const std::string &className, const Place &place,
                 Problems &problems) {
  if (name.empty() || !std::all_of(name.begin(), name.end(), isWordCharacter) ||
      (name[0] >= '0' && name[0] <= '9'))
    problems.push_back({place, className + ": \"" + name +
                                   "\" can't be a name; use letters, \"_\" and, behind them, digits"});
}

void checkOperation(const OperationFacts &facts, const std::vector<FormElement> &form,
                    const InterfaceSet &interfaces, Problems &problems) {
  Checker(facts, form, interfaces, problems).check();
}

void checkNamesOfLibrary(const std::deque<DefinitionFile> &files, const LibraryDescription &library,
                         Problems &problems) {
  std::set<std::string> classes, operations, attributes, types;
  auto claim = [&](std::set<std::string> &names, const std::string &name, const std::string &what,
                   const Place &place) {
    if (!names.insert(name).second)
      problems.push_back({place, what + " " + name + " is defined a second time; choose another name"});
  };
  for (const DefinitionFile &file : files) {
    for (const EnumerationDefinition &enumeration : file.enumerations)
      claim(classes, enumeration.qualifiedName(), "the class", enumeration.place);
    for (const ValueDefinition &value : file.values) {
      requireName(value.className, value.className, value.place, problems);
      requireName(value.mnemonic, value.className, value.place, problems);
      claim(classes, library.nameSpace + "::" + value.className, "the class", value.place);
      claim(value.isAttribute() ? attributes : types, value.mnemonic, "the mnemonic", value.place);
    }
    for (const OperationDefinition &op : file.operations) {
      requireName(op.className, op.className, op.place, problems);
      std::string name = op.operationName;
      std::replace(name.begin(), name.end(), '.', '_');
      requireName(name, op.className, op.place, problems);
      claim(classes, library.nameSpace + "::" + op.className, "the class", op.place);
      claim(operations, op.operationName, "the operation", op.place);
      if (op.operationName.starts_with(library.dialect + "."))
        problems.push_back({op.place, op.className + ": the dialect's prefix comes by itself; leave \"" +
                                          library.dialect + ".\" out of the name"});
    }
  }
  for (const DefinitionFile &file : files)
    for (const OperationDefinition &op : file.operations)
      if (!op.registeredAfter.empty() && !classes.count(library.nameSpace + "::" + op.registeredAfter))
        problems.push_back({op.place, op.className + ": there is no class " + op.registeredAfter +
                                          " that it could come after; mend the name"});
}

}  // namespace generator
