#include "generator/emit/Emitters.h"

namespace generator {

static void emitPropertiesClass(const OperationFacts &facts, SourceWriter &out) {
  const OperationDefinition &op = facts.op;
  out.line("/// The properties of \"$0\".", facts.fullName());
  out.block(format("struct PropertiesOf$0 {", {op.className}), "};", [&] {
    for (size_t number : facts.sortedAttributes)
      out.line("$0 $1;", op.attributes[number].constraint.storageClass,
               toIdentifier(op.attributes[number].name));
    if (facts.hasOperandSizes)
      out.line("std::array<int32_t, $0> operandSegmentSizes = {};", std::to_string(op.operandGroups.size()));
    if (facts.hasResultSizes)
      out.line("std::array<int32_t, $0> resultSegmentSizes = {};", std::to_string(op.resultGroups.size()));
    for (const auto &property : op.propertyMembers)
      out.line("$0 $1 = $2;", property.constraint.storage, toIdentifier(property.name),
               property.constraint.defaultValue.empty() ? "{}" : property.constraint.defaultValue);
    out.blank();
    for (const auto &property : op.propertyMembers) {
      std::string accessor = toCamelCase(property.name), field = toIdentifier(property.name);
      out.line("$0 const { return $1; }", declare(property.constraint.valueType, "get" + accessor + "()"),
               field);
      out.line("void set$0($1) { this->$2 = newValue; }", accessor,
               declare(property.constraint.valueType, "newValue"), field);
    }
    out.line("friend bool operator==(const PropertiesOf$0 &, const PropertiesOf$0 &) = default;",
             op.className);
  });
  out.blank();
}

void emitAttributeGetters(const OperationFacts &facts, const std::string &properties, SourceWriter &out) {
  for (const auto &argument : facts.op.arguments) {
    if (argument.kind == OperationDefinition::Argument::Kind::Property) {
      const auto &property = facts.op.propertyMembers[argument.index];
      std::string getter = "get" + toCamelCase(property.name) + "()";
      out.line("$0 const { return $1.$2; }", declare(property.constraint.valueType, getter), properties,
               getter);
      continue;
    }
    if (argument.kind != OperationDefinition::Argument::Kind::Attribute)
      continue;
    const auto &[name, constraint, location] = facts.op.attributes[argument.index];
    std::string accessor = "get" + toCamelCase(name);
    out.line("$0 $1Attr() const { return $2.$3; }", constraint.storageClass, accessor, properties,
             toIdentifier(name));
    bool isOptional = constraint.presence == Presence::Optional;
    if (constraint.isUnit) {
      out.line("bool $0() const { return static_cast<bool>($0Attr()); }", accessor);
    } else if (!constraint.read.empty()) {
      out.line("$0 $1() const;",
               isOptional ? "std::optional<" + constraint.plainType + ">" : constraint.plainType, accessor);
    } else if (isOptional) {
      out.line("std::optional<$0> $1() const { return pyxo::toOptional($1Attr()); }", constraint.storageClass,
               accessor);
    } else {
      out.line("$0 $1() const { return $1Attr(); }", constraint.storageClass, accessor);
    }
  }
}

static void emitAdaptorBase(const OperationFacts &facts, SourceWriter &out) {
  if (facts.hasProperties)
    emitPropertiesClass(facts, out);
  out.line("/// The common base of the adaptors of \"$0\".", facts.fullName());
  out.line("class $0 $1", facts.library.exportMacro, facts.adaptorBase());
  out.line("    : public pyxo::DescribedAdaptor<$0, $1, $2> {", facts.qualifiedClass(), facts.adaptorBase(),
           facts.hasProperties ? "PropertiesOf" + facts.op.className : "pyxo::EmptyProperties");
  out.block("public:", "};", [&] {
    out.line("using DescribedAdaptor::DescribedAdaptor;");
    out.line("static const pyxo::OperationDescription description;");
    out.blank();
    emitAttributeGetters(facts, "properties", out);
    for (size_t i = 0; i < facts.op.regionGroups.size(); ++i) {
      const auto &group = facts.op.regionGroups[i];
      if (group.name.empty())
        continue;
      if (group.isVariadic)
        out.line("pyxo::RegionRange get$0() const { return regions.drop_front($1); }",
                 toCamelCase(group.name), std::to_string(i));
      else
        out.line("pyxo::Region &get$0() const { return getRegionAt($1); }", toCamelCase(group.name),
                 std::to_string(i));
    }
  });
}

static void emitGenericAdaptor(const OperationFacts &facts, SourceWriter &out) {
  const OperationDefinition &op = facts.op;
  out.line("template <class RangeT>");
  out.line("class $0GenericAdaptor : public pyxo::OperandAdaptor<detail::$1, RangeT> {", op.className,
           facts.adaptorBase());
  out.block("public:", "};", [&] {
    out.line("using pyxo::OperandAdaptor<detail::$0, RangeT>::OperandAdaptor;", facts.adaptorBase());
    for (size_t i = 0; i < op.operandGroups.size(); ++i) {
      const auto &group = op.operandGroups[i];
      if (group.name.empty())
        continue;
      std::string number = std::to_string(i);
      if (group.isNested())
        out.line("auto get$0() const { return this->splitODSOperands($1, this->get$2Attr()); }",
                 toCamelCase(group.name), number, toCamelCase(group.values.sizes));
      else
        out.line("auto get$0() const { return this->$1($2); }", toCamelCase(group.name),
                 group.isVariadic() ? "getODSOperands" : "getODSOperand", number);
    }
  });
}

void emitAdaptors(const OperationFacts &facts, SourceWriter &out) {
  const std::string &name = facts.op.className;
  out.inNamespace(facts.library.nameSpace + "::detail");
  emitAdaptorBase(facts, out);
  out.inNamespace(facts.library.nameSpace);
  emitGenericAdaptor(facts, out);
  out.blank();
  out.line("class $0Adaptor : public pyxo::ValueAdaptor<$0, $0GenericAdaptor<pyxo::ValueRange>> {", name);
  out.block("public:", "};", [&] { out.line("using ValueAdaptor::ValueAdaptor;"); });
  out.blank();
}

}  // namespace generator
