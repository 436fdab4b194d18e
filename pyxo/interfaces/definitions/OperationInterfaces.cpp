/*
 * Registers general interfaces of operations: bytecode, names in the printed form, type inference,
 * memory effects, speculation, region kinds and derived attributes. Static methods are used where
 * no operation exists yet or where the answer depends on the class alone; the others can look at
 * the operation at hand. The two inference methods share one parameter list, so they can't drift
 * apart.
 */
#include "pyxo/interfaces/definitions/Definitions.h"

using generator::Parameter;

/// The parameters of every function that infers result types: the parts of an operation, which might not have
/// been created yet.
static std::vector<Parameter> inferenceParameters() {
  // The names matter as much as the types: the default of `refineReturnTypes` forwards these
  // parameters by name, so a rename here must be repeated in that string. `types` comes last and
  // is the only output.
  return {{"PYXOContext *", "context"},
          {"std::optional<Location>", "location"},
          {"ValueRange", "operands"},
          {"DictionaryAttr", "attributes"},
          {"PropertyRef", "properties"},
          {"RegionRange", "regions"},
          {"dosk::SmallVectorImpl<Type> &", "types"}};
}

void defineOperationInterfaces(generator::InterfaceSet &interfaces) {
  // Reading is static because it happens before the operation is created, so it fills an
  // OperationState instead. It must read exactly what `writeProperties` wrote, in the same order.
  interfaces.op("pyxo::BytecodeOpInterface", "An operation that writes its properties to bytecode.")
      .forward("class DialectBytecodeReader")
      .forward("class DialectBytecodeWriter")
      .staticMethod("dosk::LogicalResult", "readProperties",
                    {{"DialectBytecodeReader &", "reader"}, {"OperationState &", "state"}})
      .method("void", "writeProperties", {{"DialectBytecodeWriter &", "writer"}});

  // Empty bodies suggest nothing, so an operation overrides only the methods for which it has
  // names to offer.
  interfaces
      .op("pyxo::OpAsmOpInterface",
          "An operation that suggests names for its results, blocks and block arguments.")
      .method("void", "getAsmResultNames", {{"dosk::function_ref<void(Value, dosk::StringRef)>", "setName"}})
      .says("Suggests names for results. If a name is taken, a number is appended.")
      .byDefault("")
      .method("void", "getAsmBlockArgumentNames",
              {{"Region &", "region"}, {"dosk::function_ref<void(Value, dosk::StringRef)>", "setName"}})
      .byDefault("")
      .method("void", "getAsmBlockNames", {{"dosk::function_ref<void(Block *, dosk::StringRef)>", "setName"}})
      .byDefault("")
      .method("dosk::StringRef", "getDefaultDialect")
      .says("The dialect whose prefix is left out in the names of nested operations. Empty for none.")
      .byDefault("{}");

  // The default refinement is a template on ConcreteOp, through which it can reach the static
  // inference of the class itself. Compatibility is equality by default, so a tensor<?xf32> result
  // doesn't match an inferred tensor<4xf32> unless the class overrides the comparison.
  interfaces.op("pyxo::InferTypeOpInterface", "An operation whose result types can be inferred.")
      .include("pyxo/interfaces/TypeInference.h")
      .staticMethod("dosk::LogicalResult", "inferReturnTypes", inferenceParameters())
      .says("`types` is empty at first. Without a location, errors are not reported.")
      .staticMethod("dosk::LogicalResult", "refineReturnTypes", inferenceParameters())
      .says("Compares the given types with the inferred ones. A class may also fill in types that are null.")
      .byDefault(
          "detail::refineReturnTypes<ConcreteOp>(context, location, operands, attributes, properties, "
          "regions, "
          "types)")
      .staticMethod("bool", "isCompatibleReturnTypes", {{"TypeRange", "inferred"}, {"TypeRange", "given"}})
      .byDefault("inferred == given")
      .verifiedWithRegionsBy("detail::verifyInferredResultTypes");

  // Appending nothing is a promise and not a missing answer, so an operation with effects that
  // aren't known must not leave the list empty.
  interfaces.op("pyxo::MemoryEffectOpInterface", "An operation that states its memory effects.")
      .include("pyxo/interfaces/SideEffects.h")
      .method("void", "getEffects", {{"dosk::SmallVectorImpl<MemoryEffects::EffectInstance> &", "effects"}})
      .says("Appends the effects. An operation that appends none has no effects.");

  // The method isn't static, so the answer may depend on the operands: a division by a constant 2
  // can run early, one by an unknown value might divide by zero.
  interfaces
      .op("pyxo::ConditionallySpeculatable",
          "An operation that says whether it may be executed speculatively.")
      .include("pyxo/interfaces/EarlyExecution.h")
      .method("Speculatability", "getSpeculatability");

  // The kind is fixed by the class and the region's index. The default derives dominance from it:
  // SSACFG gives true and other kinds give false, so overriding the kind is normally enough.
  interfaces.op("pyxo::RegionKindInterface", "An operation that says whether order matters in its regions.")
      .include("pyxo/interfaces/RegionKind.h")
      .staticMethod("RegionKind", "getRegionKind", {{"unsigned", "index"}})
      .method("bool", "hasSSADominance", {{"unsigned", "index"}})
      .says("Whether values must be defined before they are used.")
      .byDefault("RegionKindInterface(self).getRegionKind(index) == RegionKind::SSACFG");

  // Whether a name is derived can be asked of the class, but computing the values needs an
  // operation.
  interfaces
      .op("pyxo::DerivedAttributeOpInterface",
          "An operation with derived attributes, which are computed and not stored.")
      .staticMethod("bool", "isDerivedAttribute", {{"dosk::StringRef", "name"}})
      .method("DictionaryAttr", "materializeDerivedAttributes")
      .says("The current derived attributes. May be null.");
}
