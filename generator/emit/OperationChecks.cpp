/*
 * Looks for contradictions and gaps in the definition of one operation and appends a message to
 * `problems` for each. Checker::check() runs the tests in a fixed order: names, constraints,
 * groups, traits and interfaces, relations, builders and finally the form. A problem doesn't end
 * the run, but tests that rely on earlier ones compare the size of `problems` before and after,
 * and are skipped if it has grown. Most tests meet in findReference(), which turns a name or a
 * form element into the kind and number of a part of the operation.
 */
#include "generator/emit/Checks.h"

#include <algorithm>
#include <set>
#include <utility>

#include "generator/emit/CppTypes.h"
#include "generator/emit/FormQueries.h"
#include "generator/emit/PrintConditions.h"

namespace generator {

namespace {

class Checker {
public:
  Checker(const OperationFacts &facts, const std::vector<FormElement> &form, const InterfaceSet &interfaces,
          Problems &problems)
      : facts(facts), op(facts.op), form(form), interfaces(interfaces), problems(problems) {}

  // Runs all tests once. The order matters for names and form: the form refers to parts by name,
  // so a duplicate or invalid name would cause misleading messages there.
  void check() {
    // The list may already contain problems when this begins, so only its growth tells something
    // about the names.
    size_t known = problems.size();
    checkNames();
    // Taken before the other tests, because their problems go into the same list but shouldn't
    // suppress the check of the form.
    bool areNamesSound = problems.size() == known;
    checkConstraints();
    checkGroups(op.operandGroups, AttrSizedOperandSegments, "AttrSizedOperandSegments");
    checkGroups(op.resultGroups, AttrSizedResultSegments, "AttrSizedResultSegments");
    checkLastGroups();
    checkTraitsAndInterfaces();
    // The shared function walks through the interface methods and asks isProvided() back about
    // them, since only this class knows the traits and accessors of the operation.
    checkInterfaceMethods(
        op.className, InterfaceKind::Operation, op.interfaces, op.memberDeclarations, interfaces,
        [&](const InterfaceMethod &method) { return isProvided(method); }, problems);
    checkRelations();
    if (op.hasForm && op.hasOwnText)
      report(op.formLocation, "form() and ownText() exclude each other; remove one of them");
    if (op.hasOnlyOwnBuilders && op.ownBuilders.empty())
      report(op.location,
             "onlyOwnBuilders() removes the generated builders, and there are no others; add a builder()");
    if (!op.ownBuilders.empty())
      checkBuilders(facts, problems);
    if (op.hasForm && areNamesSound)
      checkForm();
  }

private:
  using Kind = FormElement::Kind;

  // Puts the class name in front, so that a message for AddOp begins with "AddOp: ". All messages
  // of this class go through here.
  void report(const DefinitionLocation &location, const std::string &text) {
    problems.push_back({location, op.className + ": " + text});
  }
  static std::string quoted(const std::string &name) { return "\"" + name + "\""; }

  // A constraint carries its own fault as text, and an empty text means that it can be used. This
  // only adds the name and the place.
  void checkConstraints() {
    auto check = [&](const std::string &name, const std::string &fault, const DefinitionLocation &location) {
      if (!fault.empty())
        report(location, "the constraint of " + quoted(name) + " can't be used: " + fault);
    };
    for (const auto &[name, constraint, location] : op.attributes)
      check(name, constraint.fault, location);
    for (const auto &[name, constraint, location] : op.propertyMembers)
      check(name, constraint.fault, location);
  }

  /// Returns the getters that come from the framework or an interface. The accessors of operands, attributes
  /// and other parts can't have the same names.
  std::set<std::string> listDeclaredGetters() {
    std::set<std::string> names = {"getProperties", "getOperationName", "getAttributeNames"};
    if (facts.hasOperandSizes)
      names.insert("getOperandSegmentSizes");
    if (facts.hasResultSizes)
      names.insert("getResultSegmentSizes");
    // Only methods that the operation itself lists count, because the class then declares them. A
    // method with parameters is no conflict, since it can be overloaded with a getter without
    // parameters. An interface that can't be found adds nothing.
    for (const auto &use : op.interfaces)
      if (const InterfaceDefinition *interface = findInterface(interfaces, use.name))
        for (const InterfaceMethod &method : interface->methods)
          for (const Method &own : use.methods)
            if (own.entry == method.entry && method.parameters.empty())
              names.insert(method.name);
    return names;
  }

  // Collects the accessors of all parts in one set, which starts with the getters declared
  // elsewhere. A failed insertion is a conflict. For example, an attribute `value` takes getValue
  // and getValueAttr, so an operand `value` conflicts at getValue.
  void checkNames() {
    std::set<std::string> known = listDeclaredGetters();
    auto add = [&](const std::string &name, const std::string &suffix, const DefinitionLocation &location) {
      // Parts with two accessors come here twice. The test for an empty suffix makes sure that
      // their name is checked only once.
      if (suffix.empty() && !name.empty())
        requireName(name, op.className, location, problems, op.hasForm);
      std::string accessor = "get" + toCamelCase(name) + suffix;
      if (!name.empty() && !known.insert(accessor).second)
        report(location,
               "the accessor " + accessor + " for " + quoted(name) + " already exists; choose another name");
    };
    // For parts that must have a name: attributes, properties and successors. Operands, results
    // and regions are passed to add() directly, which ignores an empty name.
    auto addNamed = [&](const std::string &what, const auto &part) {
      add(part.name, "", part.location);
      if (part.name.empty())
        report(part.location, what + " has no name; add one");
    };
    for (const auto &group : op.operandGroups) {
      add(group.name, "", group.location);
      if (!group.isSingle())
        add(group.name, "Mutable", group.location);
    }
    for (const auto &group : op.resultGroups)
      add(group.name, "", group.location);
    for (const auto &attribute : op.attributes) {
      addNamed("an attribute", attribute);
      add(attribute.name, "Attr", attribute.location);
    }
    for (const auto &property : op.propertyMembers)
      addNamed("a property", property);
    for (const auto &derived : op.derivedAttributes) {
      // The definition gives the type of a derived attribute as C++ text, so it is tested in
      // addition to the name.
      add(derived.name, "", derived.location);
      if (std::string fault = findNameFault(derived.type); !fault.empty())
        report(derived.location, quoted(derived.name) + " can't be used: " + fault);
    }
    for (const auto &group : op.regionGroups)
      add(group.name, "", group.location);
    for (const auto &group : op.successorGroups)
      addNamed("a successor", group);
  }

  /// Reports the trait `sizes` if it is missing or has no effect. Without this trait, all groups of variable
  /// length must have the same length. So several such groups need the trait if one of them is optional or
  /// nested, or if the form names one of them. A form with `.lossyText()` may name them without the trait.
  void checkGroups(const std::vector<OperationDefinition::ValueGroup> &groups, const Trait &sizes,
                   const std::string &sizesName) {
    // Compares addresses, so callers must pass the list of `op` itself and not a copy. A copy of
    // the operands would be reported as results.
    bool areOperands = &groups == &op.operandGroups;
    // The number of groups with variable length. For one single, one optional and one variadic
    // group, this is 3 - 1 = 2, so the trait is needed to split the values.
    size_t others = groups.size() - countSingle(groups);
    if (op.hasTrait(sizes) && others == 0)
      report(op.location,
             sizesName + " needs an optional or variadic group, and there is none; remove the trait");
    bool lacksSizes = others > 1 && !op.hasTrait(sizes);
    for (const auto &group : groups) {
      // Two variadic groups alone don't need the trait, because they can share the values equally.
      // They need it as soon as the form names one of them, unless the form is marked as lossy.
      bool needsSizes = group.values.kind == GroupKind::Optional || group.isNested() ||
                        (group.isVariadic() && isNamedInForm(group) && !op.hasLossyText);
      // The trait concerns all groups, so this is reported only once.
      if (needsSizes && std::exchange(lacksSizes, false))
        report(group.location, std::string("the number of ") + (areOperands ? "operands" : "results") +
                                   " doesn't show how many of them belong to " + quoted(group.name) +
                                   "; add .traits(" + sizesName +
                                   "), and a predicate() if the text can only have groups of equal length; "
                                   "existing IR in the generic form then needs " +
                                   (areOperands ? "operandSegmentSizes" : "resultSegmentSizes"));
      // Runs for each nested group, whether or not the missing trait was reported.
      if (group.isNested())
        checkNestedGroup(group, areOperands);
    }
  }

  /// Whether the form contains the name of the group, and not only `operands` or `results`.
  bool isNamedInForm(const OperationDefinition::ValueGroup &group) {
    bool isNamed = false;
    // Groups are compared by address, so `group` must be an element of the lists in `op`.
    // isValue() is tested first, because groupOf() needs an operand or a result.
    forEachElement(form, [&](const FormElement &element) {
      FormReference subject = findReference(facts, element);
      isNamed |= subject.isValue() && &groupOf(op, subject) == &group;
    });
    return isNamed;
  }

  // A nested group takes the lengths of its inner groups from an attribute that the definition
  // names. The attribute must exist and be stored as an array of 32-bit integers. `sizes` is
  // tested before it is dereferenced.
  void checkNestedGroup(const OperationDefinition::ValueGroup &group, bool isOperand) {
    if (!isOperand)
      return report(group.location,
                    quoted(group.name) +
                        " is a result, and only operands can be variadicOfVariadic(...); use variadic(...)");
    auto sizes = facts.findAttribute(group.values.sizes);
    if (!sizes ||
        op.attributes[*sizes].constraint.storageClass != "pyxo::detail::DenseArrayAttrImpl<int32_t>")
      report(group.location, quoted(group.name) + " needs an attribute for its sizes; add .attribute(" +
                                 quoted(group.values.sizes) + ", DenseI32ArrayAttr)");
  }

  // A variadic region or successor group takes everything that is left, so no group may follow it.
  // The loops compare i + 1 with the size, because size() - 1 would wrap around for an empty list.
  // With three groups, they test the numbers 0 and 1.
  void checkLastGroups() {
    for (size_t i = 0; i + 1 < op.regionGroups.size(); ++i)
      if (op.regionGroups[i].isVariadic)
        report(op.regionGroups[i].location,
               "regions() contains all remaining regions; make it the last region group");
    for (size_t i = 0; i + 1 < op.successorGroups.size(); ++i)
      if (op.successorGroups[i].isVariadic)
        report(op.successorGroups[i].location,
               "successors() contains all remaining successors; make it the last successor group");
  }

  // Traits, interfaces and effects.

  void checkTraitsAndInterfaces() {
    // First holds the names of traits and then also those of interfaces. checkInterface() adds
    // each interface and looks up its bases here, so the interfaces must be visited in the order
    // of the definition.
    std::set<std::string> known;
    // An entry with a number of 0 or more stands for an interface, whose duplicates
    // checkInterface() reports. For the message, the name is cut after the last "::" before the
    // first "<", so `a::b::Has<c::D>` becomes `Has<c::D>`.
    for (const auto &[trait, interface] : op.traitEntries)
      if (interface < 0 && !known.insert(trait.name).second)
        report(op.location, "the trait " +
                                trait.name.substr(trait.name.rfind("::", trait.name.find('<')) + 2) +
                                " is listed twice; remove one");
    for (const auto &use : op.interfaces)
      checkInterface(use, known);
    checkDeclaredMethods();
    for (const auto &entry : op.traitEntries)
      checkInterfaceOf(entry.trait);
    for (const auto &effect : op.effects)
      checkEffect(effect);
  }

  /// If a trait implements a method of an interface, the class must list this interface. Otherwise nothing
  /// calls the method.
  void checkInterfaceOf(const Trait &trait) {
    for (const std::string &methodName : trait.methods) {
      // An interface that can't be found counts as one without the method. The search goes by
      // method name only, so any listed interface with a method of this name is enough.
      auto hasMethod = [&](const auto &use) {
        const InterfaceDefinition *interface = findInterface(interfaces, use.name);
        return interface && std::any_of(interface->methods.begin(), interface->methods.end(),
                                        [&](const auto &method) { return method.name == methodName; });
      };
      if (!methodName.empty() && std::none_of(op.interfaces.begin(), op.interfaces.end(), hasMethod))
        report(op.location, "a trait implements the method " + methodName +
                                ", but not its interface; add implements() for the interface");
    }
  }

  /// Some traits declare an interface method, which the class then implements. If the definition lists the
  /// method, too, it would be declared twice.
  void checkDeclaredMethods() {
    // Each trait with the one method that it declares. The operation is reported only if it has
    // the trait and also lists the method among those that it implements.
    const std::pair<Trait, std::string> declared[] = {
        {InferTypeOpAdaptor, "inferReturnTypes"},
        {InferShapedTypeOpAdaptor, "inferReturnTypeComponents"},
    };
    for (const auto &use : op.interfaces)
      for (const Method &method : use.methods)
        for (const auto &[trait, name] : declared)
          if (op.hasTrait(trait) && method.entry == name)
            report(use.location,
                   "a trait already declares " + name + "; remove it from the methods of the interface");
  }

  // Tests one use of an interface and records it in `known`. Interfaces that are unknown or don't
  // belong to operations are skipped without a message and aren't recorded.
  void checkInterface(const OperationDefinition::InterfaceUse &use, std::set<std::string> &known) {
    const InterfaceDefinition *interface = findInterface(interfaces, use.name);
    if (!interface || interface->kind != InterfaceKind::Operation)
      return;
    // Uses the qualified name, because the bases below are looked up by the same key. A second use
    // is reported, but its other tests still run.
    if (!known.insert(interface->qualifiedName()).second)
      report(use.location,
             use.name + " is implemented twice; list all its methods in one call of implements()");
    if (interface->name == "MemoryEffectOpInterface" && op.statesEffects())
      report(use.location, "the stated effects already implement " + use.name + "; remove this interface");
    // A base must already be in `known`, so it has to be listed before the interface that is based
    // on it. The message shows only what follows the last colon. Without a colon, rfind() returns
    // npos, and npos + 1 is 0, which keeps the whole name.
    for (const std::string &base : interface->bases)
      if (!known.count(base))
        report(use.location, use.name + " is based on " + base.substr(base.rfind(':') + 1) +
                                 "; implement that interface first");
  }

  /// Whether a trait, generated code or an accessor with the same name implements the method.
  bool isProvided(const InterfaceMethod &method) {
    static const std::set<std::string> generated = {"isDerivedAttribute", "materializeDerivedAttributes"};
    // A trait may list a method by its entry or by its name, so both are accepted.
    auto isNamed = [&](const std::string &name) { return name == method.entry || name == method.name; };
    for (const auto &entry : op.traitEntries)
      if (std::any_of(entry.trait.methods.begin(), entry.trait.methods.end(), isNamed))
        return true;
    return generated.count(method.name) || (method.name == "getEffects" && op.statesEffects()) ||
           (method.name == "inferReturnTypes" && facts.infersTypes()) || isAccessor(method.name);
  }
  bool isAccessor(const std::string &method) {
    // An unnamed part matches nothing. Without this test, its empty name would make a method
    // called just "get" or "set" look like an accessor.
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

  // An effect may have no target. Otherwise, the target must be an operand, a result or an
  // attribute that refers to a symbol.
  void checkEffect(const OperationDefinition::Effect &effect) {
    static const std::set<std::string> kinds = {"Read", "Write", "Allocate", "Free"};
    if (!kinds.count(effect.kind))
      report(effect.location,
             "there is no effect " + quoted(effect.kind) + "; use Read, Write, Allocate or Free");
    // The kind is tested before `number` is used as an index, because it counts attributes only
    // for this kind. The suffix covers both SymbolRefAttr and FlatSymbolRefAttr.
    FormReference target = findReference(facts, effect.target);
    bool isSymbol = target.kind == FormReference::Kind::Attribute &&
                    op.attributes[target.number].constraint.storageClass.ends_with("SymbolRefAttr");
    if (!effect.target.empty() && !target.isValue() && !isSymbol)
      report(effect.location, "an effect names " + quoted(effect.target) +
                                  ", which is no operand, result or symbol; correct the name");
  }

  // Tests the names in comparisons and type relations. Each part must have a type, and in a
  // comparison it must also be a single value.
  void checkRelations() {
    // The tests build on each other: kindOf() accepts only operands, results and attributes, so it
    // comes after the first one. `comparison` is null for type relations, which may name optional
    // and variadic groups as long as checkDerivedType() finds the same kind on both sides.
    auto check = [&](const std::string &name, const DefinitionLocation &location,
                     const OperationDefinition::Comparison *comparison = nullptr) {
      FormReference subject = findReference(facts, name);
      if (!subject.isValue() && subject.kind != FormReference::Kind::Attribute)
        return report(
            location,
            quoted(name) + " is no operand, result or attribute, so it has no type; correct the name");
      if (subject.kind == FormReference::Kind::Attribute &&
          !op.attributes[subject.number].constraint.plainType.empty())
        return report(location, "the attribute " + quoted(name) +
                                    " is used as plain C++ data, which has no type; remove it here");
      if (comparison && kindOf(subject) != GroupKind::Single)
        report(location, quoted(name) + " can be several values or none, so it has no single type; use " +
                             findReplacement(*comparison) + " instead");
    };
    for (const auto &comparison : op.comparisons)
      for (const std::string &name : comparison.names)
        check(name, comparison.location, &comparison);
    for (const auto &relation : op.typeRelations) {
      // Without a transform, a relation only says that its parts have the same type, so there is
      // no computation to test.
      if (relation.transform.empty())
        continue;
      // checkDerivedType() calls kindOf() for the names, so it may only run if both of them were
      // found.
      size_t known = problems.size();
      for (const std::string &name : relation.names)
        check(name, relation.location);
      if (problems.size() == known)
        checkDerivedType(relation);
    }
  }

  /// Returns what to write instead of a comparison with an optional or variadic group. A trait can only
  /// replace a comparison of all operands and results.
  std::string findReplacement(const OperationDefinition::Comparison &comparison) {
    auto isValue = [&](const std::string &name) { return findReference(facts, name).isValue(); };
    // With two operand groups and one result group, a comparison must have three names, all of
    // them operands or results. For the aspect "Type", the advice is then
    // .traits(SameOperandsAndResultType).
    bool namesAll = !op.operandGroups.empty() &&
                    comparison.names.size() == op.operandGroups.size() + op.resultGroups.size() &&
                    std::all_of(comparison.names.begin(), comparison.names.end(), isValue);
    return namesAll && comparison.aspect != "ElementCount"
               ? ".traits(SameOperandsAndResult" + comparison.aspect + ")"
               : "predicate()";
  }

  // The first name is the target, whose type is computed, and the second is the source. An
  // attribute can be the source but not the target. Both must be of the same kind, so a variadic
  // operand can't take its types from a single one.
  void checkDerivedType(const OperationDefinition::TypeRelation &relation) {
    const std::string &target = relation.names[0], &source = relation.names[1];
    if (!findReference(facts, target).isValue())
      return report(relation.location, "the type of the attribute " + quoted(target) +
                                           " can't be computed from another type; swap the names");
    if (kindOf(findReference(facts, target)) != kindOf(findReference(facts, source)))
      report(relation.location,
             quoted(target) + " and " + quoted(source) +
                 " can have different numbers of values; make both single, both optional or both variadic");
  }

  /// Whether an operand, result or attribute is single, optional or variadic.
  GroupKind kindOf(const FormReference &subject) {
    // The subject must be an operand, a result or an attribute, because any other kind would be
    // used as an index into the attributes. An attribute is never variadic, and each presence
    // other than Optional counts as single.
    if (subject.isValue())
      return groupOf(op, subject).values.kind;
    return op.attributes[subject.number].constraint.presence == Presence::Optional ? GroupKind::Optional
                                                                                   : GroupKind::Single;
  }

  // The form.

  void checkForm() {
    // Works in two stages. The first looks at each element by itself. The second looks at the form
    // as a whole, whether everything is written exactly once and all types can be found, and
    // relies on names that the first stage has accepted.
    size_t known = problems.size();
    for (const FormElement &element : form) {
      checkElement(element);
      // This loop sees only the outermost elements, so an anchor here is outside of any optional
      // part. For the same reason, checkOptionalAttribute() is called here and not in
      // checkElement(), which also visits the contents of optional parts.
      if (element.isAnchor)
        report(op.formLocation, "a \"^\" in the form is only allowed inside \"( ... )?\"; remove it");
      checkOptionalAttribute(element);
    }
    // Stops here after a problem, because it might cause further messages.
    if (problems.size() > known)
      return;
    std::map<std::string, unsigned> written = countWritten(form);
    // Handles one sort of group. The plural, such as `operands`, stands for all groups, but only
    // if it isn't the name of a single part. It then counts as one occurrence of each group, so a
    // form with both `operands` and `lhs` counts `lhs` twice, which the loop below reports.
    auto check = [&](FormReference::Kind all, const std::string &what, const auto &groups) {
      bool writesAll = written.count(what + "s") && findReference(facts, what + "s").kind == all;
      for (const auto &group : groups) {
        if (writesAll)
          ++written[group.name];
        if (!written.count(group.name))
          report(op.formLocation,
                 "the form doesn't contain the " + what + " " + quoted(group.name) + "; add it");
      }
    };
    check(FormReference::Kind::AllOperands, "operand", op.operandGroups);
    check(FormReference::Kind::AllRegions, "region", op.regionGroups);
    // The form must contain each successor, because no form element prints all of them together.
    check(FormReference::Kind::None, "successor", op.successorGroups);
    // Must follow the calls above, because they add the occurrences that come from plurals.
    // Unnamed groups share the empty key, so its count says nothing about a single group.
    for (const auto &[name, count] : written)
      if (count > 1 && !name.empty())
        report(op.formLocation, "the form contains " + quoted(name) +
                                    " twice; remove one or, in a custom directive, write ref(" + name + ")");
    checkAttributesOfForm(written);
    checkTypesOfForm();
    checkSizesOfForm();
    if (op.hasOwnPropertyText && !hasElement(form, Kind::PropertyDictionary))
      report(op.formLocation, "only prop-dict uses the text of ownPropertyText(); add prop-dict to the form");
  }

  /// Reports an optional attribute outside of an optional part if the parser can't find out that it is
  /// missing.
  void checkOptionalAttribute(const FormElement &element) {
    // An attribute is accepted if it is always present or if its text shows by itself whether it
    // is there. Optional parts are left to checkOptionalPart().
    FormReference subject = findReference(facts, element);
    if (element.kind == Kind::OptionalPart || subject.kind != FormReference::Kind::Attribute ||
        isAlwaysThere(facts, subject) || isRecognized(element))
      return;
    const std::string &name = op.attributes[subject.number].name;
    report(op.formLocation, "the text doesn't show the parser whether " + quoted(name) +
                                " is present; write (`" + name + "` " + name + "^)?");
  }

  /// If groups have different lengths, the parser can't find out from a single list where each group ends.
  void checkSizesOfForm() {
    // For example, two variadic groups and the text `%a, %b, %c` could mean one and two operands
    // or two and one. The text has no sizes, so the groups must be written separately.
    bool hasNestedGroup = std::any_of(op.operandGroups.begin(), op.operandGroups.end(),
                                      [](const auto &group) { return group.isNested(); });
    forEachElement(form, [&](const FormElement &element) {
      bool areTypes = element.kind == Kind::Type || element.kind == Kind::FunctionType;
      if (element.kind == Kind::Name && (facts.hasOperandSizes || hasNestedGroup) &&
          findReference(facts, element).kind == FormReference::Kind::AllOperands)
        report(op.formLocation,
               "`operands` doesn't show the parser where each group ends; name the groups instead");
      // Results occur in the form only through their types, so their list is searched for inside
      // type elements and not as a plain name.
      for (const FormElement &inner : element.elements)
        if (areTypes && facts.hasResultSizes &&
            findReference(facts, inner).kind == FormReference::Kind::AllResults)
          report(op.formLocation,
                 "`results` doesn't show the parser where each group ends; name the groups instead");
    });
  }

  // Tests an element and then everything inside it. Branches that return look after the inner
  // elements themselves, because other rules hold there: type(...) may name a result, for
  // instance, which checkName() rejects. The remaining kinds reach the loops at the end, which
  // visit both branches of an optional part.
  void checkElement(const FormElement &element) {
    if (element.kind == Kind::OptionalPart)
      checkOptionalPart(element);
    if (element.kind == Kind::ClauseSet)
      return checkClauses(element);
    if (element.kind == Kind::Type || element.kind == Kind::FunctionType)
      return checkTyped(element);
    if (element.kind == Kind::Struct || element.kind == Kind::Parameters)
      report(op.formLocation,
             "struct(...) and params are only for attributes and types; name the parts of the operation "
             "instead");
    if (element.kind == Kind::Name)
      checkName(element);
    if (element.kind == Kind::Reference)
      report(op.formLocation, "ref(...) is only allowed in the arguments of custom directives; remove it");
    // Only a plain name is tested here. Something like qualified(type(x)) has a type element
    // inside, which the loop below checks.
    if (element.kind == Kind::Qualified && element.elements[0].kind == Kind::Name &&
        findReference(facts, element).kind != FormReference::Kind::Attribute)
      report(op.formLocation, "qualified(...) needs a type or an attribute, and " +
                                  quoted(element.elements[0].text) +
                                  " is neither; write it without qualified(...)");
    if (element.kind == Kind::Custom)
      return checkDirective(element);
    for (const FormElement &inner : element.elements)
      checkElement(inner);
    for (const FormElement &inner : element.otherwise)
      checkElement(inner);
  }

  void checkName(const FormElement &element) {
    FormReference subject = findReference(facts, element.text);
    if (subject.kind == FormReference::Kind::None)
      report(op.formLocation,
             "the form contains " + quoted(element.text) +
                 ", which the definition doesn't have; add it to the definition, or correct the name");
    if (subject.kind == FormReference::Kind::Result || subject.kind == FormReference::Kind::AllResults)
      report(op.formLocation,
             "results are printed before the operation's name, not in the form; write type(" + element.text +
                 "), or remove " + quoted(element.text));
  }

  // Arguments follow the usual rules, with two exceptions. A plural such as `operands` is
  // rejected, because one argument stands for one group. ref(...) is allowed, so it is unwrapped
  // before checkElement(), which would report it.
  void checkDirective(const FormElement &directive) {
    for (const FormElement &parameter : directive.elements) {
      FormReference::Kind kind = findReference(facts, parameter).kind;
      if (kind == FormReference::Kind::AllOperands || kind == FormReference::Kind::AllResults ||
          kind == FormReference::Kind::AllRegions)
        report(op.formLocation,
               "custom " + directive.text + " can't take several groups as one argument; name each group");
      checkElement(parameter.kind == Kind::Reference ? parameter.elements[0] : parameter);
    }
  }

  // Only operands and results, alone or as a whole list, have a type to write. An attribute or an
  // unknown name is reported here, so checkName() isn't needed for these elements.
  void checkTyped(const FormElement &element) {
    for (const FormElement &inner : element.elements) {
      FormReference subject = findReference(facts, inner);
      bool hasType = subject.isValue() || subject.kind == FormReference::Kind::AllOperands ||
                     subject.kind == FormReference::Kind::AllResults;
      if (!hasType)
        report(op.formLocation, "the form contains the type of " + quoted(inner.text) +
                                    ", which is no operand or result; correct the name");
    }
  }

  // Clauses are told apart by their first element, which must be a keyword that no other clause of
  // the set uses. Punctuation isn't enough. An empty clause fails only the second test, since it
  // has no first element to compare.
  void checkClauses(const FormElement &set) {
    std::set<std::string> keywords;
    for (const FormElement &clause : set.elements) {
      if (!clause.elements.empty() && !keywords.insert(clause.elements[0].text).second)
        report(op.formLocation,
               "two clauses in the form begin with `" + clause.elements[0].text + "`; change one of them");
      if (clause.elements.empty() || clause.elements[0].kind != Kind::Literal ||
          clause.elements[0].isPunctuation())
        report(op.formLocation, "a clause in the form doesn't begin with a keyword; add one");
      for (const FormElement &element : clause.elements)
        checkElement(element);
    }
  }

  // Stops after a problem with the anchor, because the tests of the start and the ends assume a
  // part that is otherwise well formed.
  void checkOptionalPart(const FormElement &part) {
    std::string fault =
        findAnchorFault(part, [&](const FormElement &anchor) { return isAlwaysThere(facts, anchor); });
    if (!fault.empty())
      return report(op.formLocation, fault);
    for (const std::vector<FormElement> *branch : {&part.elements, &part.otherwise})
      checkEndOfBranch(*branch);
    checkStartOfPart(part);
  }

  /// The parser must know from the first element whether the optional part is present.
  void checkStartOfPart(const FormElement &part) {
    // Layout such as blanks doesn't help the parser and is skipped. The part must contain some
    // other element, because the result of the search is dereferenced without a test.
    auto first = std::find_if(part.elements.begin(), part.elements.end(),
                              [](const FormElement &element) { return !element.isLayout(); });
    if (!isRecognized(*first))
      report(op.formLocation, unclearStart);
  }

  /// Whether the parser can find out that the element is missing.
  bool isRecognized(const FormElement &element) {
    // A literal can be compared with the text, and a custom directive is accepted without a look
    // at its arguments.
    if (element.kind == Kind::Literal || element.kind == Kind::Custom)
      return true;
    if (element.kind == Kind::FunctionType)
      return false;
    FormReference subject = findReference(facts, element);
    switch (subject.kind) {
    case FormReference::Kind::None:
    case FormReference::Kind::AllOperands:
    case FormReference::Kind::AllResults:
      return false;
    case FormReference::Kind::Operand:
      return !groupOf(op, subject).isNested();
    case FormReference::Kind::Attribute: {
      // "{" also begins the attribute dictionary, a location can be that of the operation, and a string
      // before "(" can be the name of the next operation.
      static const std::set<std::string> unclear = {"pyxo::Attribute", "pyxo::DictionaryAttr",
                                                    "pyxo::LocationAttr"};
      const AttributeConstraint &constraint = op.attributes[subject.number].constraint;
      // A symbol name is stored as a string as well, but its text differs from a quoted string, so
      // it stays recognizable.
      bool isString =
          constraint.storageClass == "pyxo::StringAttr" && constraint.text != AttributeText::SymbolName;
      // Looks up the element by its address. It must therefore be the object inside `form`, since
      // a copy would never be found.
      return !unclear.count(constraint.storageClass) &&
             !(isString && findElementsBefore(facts, form, "(").count(&element));
    }
    default:
      return true;
    }
  }

  /// Rejects an optional part that ends with an opening bracket. Whether a blank must follow would then
  /// depend on whether the part is present, and generated printers don't make this distinction.
  void checkEndOfBranch(const std::vector<FormElement> &elements) {
    // Searches from the end and passes over implied elements, so the last one that matters
    // decides. (`[` x^ `]`)? is accepted, while (x^ `[`)? is reported. An empty second branch has
    // no such element and passes.
    auto last = std::find_if(elements.rbegin(), elements.rend(),
                             [&](const FormElement &element) { return !isImplied(facts, element); });
    if (last != elements.rend() && last->kind == Kind::Literal &&
        std::string("([{<").find(last->text) != std::string::npos)
      report(op.formLocation, "an optional part of the form ends with `" + last->text +
                                  "`; put the closing bracket into it, too");
  }

  // The form needs exactly one attribute dictionary, and the variants with and without a keyword
  // count together. A property must be named in the form, be covered by prop-dict or have a
  // default value, because the parser would otherwise have no value for it.
  void checkAttributesOfForm(const std::map<std::string, unsigned> &written) {
    unsigned dictionaries = 0;
    forEachElement(form, [&](const FormElement &element) {
      dictionaries +=
          element.kind == Kind::AttributeDictionary || element.kind == Kind::AttributeDictionaryWithKeyword;
    });
    if (dictionaries == 0)
      report(op.formLocation, "the form has no place for additional attributes; add attr-dict");
    if (dictionaries > 1)
      report(op.formLocation, "the form contains the attribute dictionary twice; remove one");
    for (const auto &property : op.propertyMembers)
      if (!hasElement(form, Kind::PropertyDictionary) && !written.count(property.name) &&
          property.constraint.defaultValue.empty())
        report(op.formLocation, "the form doesn't contain the property " + quoted(property.name) +
                                    "; add it, or add prop-dict");
  }

  // Collects the types in the form once and then asks for each operand and result group whether
  // its type can be found. The numbers are positions in the lists of `op`.
  void checkTypesOfForm() {
    WrittenTypes written(facts, form);
    for (size_t i = 0; i < op.operandGroups.size(); ++i)
      checkTypeOf({FormReference::Kind::Operand, i}, written);
    for (size_t i = 0; i < op.resultGroups.size(); ++i)
      checkTypeOf({FormReference::Kind::Result, i}, written);
  }

  // Reports a type that can't be found, with the advice that fits the form. An unnamed group can
  // only be reached through the whole list. If a relation computes the type from another one, the
  // advice is to write that source instead.
  void checkTypeOf(const FormReference &subject, const WrittenTypes &written) {
    if (isTypeKnown(subject, written))
      return;
    bool isResult = subject.kind == FormReference::Kind::Result;
    const std::string &name = groupOf(op, subject).name;
    // If the form contains `operands`, the types are best written as one list, too.
    bool isInList = name.empty() || (!isResult && countWritten(form).count("operands"));
    std::string remedy = "add type(" + (isInList ? (isResult ? "results" : "operands") : name) +
                         ") to the form, or compute it by typeFrom() or sameTypes() from a type in the form";
    for (const auto &relation : op.typeRelations)
      if (!relation.transform.empty() && relation.names[0] == name)
        remedy = "write type(" + relation.names[1] + ") in the form, from which it is computed";
    report(op.formLocation, "the parser can't find out the type of the " +
                                std::string(isResult ? "result " : "operand ") + quoted(name) + "; " +
                                remedy);
  }

  /// Whether the parser knows the type of an operand or result: the text contains it, the constraint allows
  /// only one type, or the type is computed from other types.
  bool isTypeKnown(const FormReference &subject, const WrittenTypes &written) {
    const auto &group = groupOf(op, subject);
    if (written.contains(subject) || hasKnownType(op, subject) || follows(group.name, written))
      return true;
    bool isResult = subject.kind == FormReference::Kind::Result;
    // The parser takes either all result types from the text, or none.
    if (isResult && facts.infersTypesByHand() &&
        std::none_of(written.begin(), written.end(),
                     [](const FormReference &other) { return other.kind == FormReference::Kind::Result; }))
      return true;
    // A shared type is not enough for a variadic result: the parser wouldn't know the number of results.
    return op.hasTrait(SameOperandsAndResultType) && (!isResult || group.isSingle()) &&
           written.findShared(op).isValue();
  }

  /// Whether a relation computes the type of the operand or result `name` from a type that the parser knows.
  bool follows(const std::string &name, const WrittenTypes &written) {
    // An attribute brings its type along, so it counts as known. For operands and results, only
    // the types in the form count and not those from other relations. If b follows from a and c
    // from b, writing type(a) is enough for b but not for c.
    auto isKnown = [&](const std::string &other) {
      FormReference subject = findReference(facts, other);
      return subject.kind == FormReference::Kind::Attribute || written.containsSeparately(subject);
    };
    for (const auto &relation : op.typeRelations) {
      if (!relation.transform.empty() && relation.names[0] == name && isKnown(relation.names[1]))
        return true;
      // A relation without a transform works in all directions: one known type among its names is
      // enough for all of them. With a transform, the type only goes from the second name to the
      // first.
      bool isMember = std::find(relation.names.begin(), relation.names.end(), name) != relation.names.end();
      if (relation.transform.empty() && isMember &&
          std::any_of(relation.names.begin(), relation.names.end(), isKnown))
        return true;
    }
    return false;
  }

  // All of these are references, so the arguments must outlive the checker. `op` is a shortcut for
  // facts.op, and `problems` is the only one that is changed.
  const OperationFacts &facts;
  const OperationDefinition &op;
  const std::vector<FormElement> &form;
  const InterfaceSet &interfaces;
  Problems &problems;
};

}  // namespace

// Returns nothing, so a caller that wants to know whether this operation passed has to compare the
// size of `problems` before and after.
void checkOperation(const OperationFacts &facts, const std::vector<FormElement> &form,
                    const InterfaceSet &interfaces, Problems &problems) {
  Checker(facts, form, interfaces, problems).check();
}

}  // namespace generator
