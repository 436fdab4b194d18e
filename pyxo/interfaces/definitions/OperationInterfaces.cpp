#include "pyxo/interfaces/definitions/Definitions.h"

using generator::Parameter;

/// What every function that infers result types is given: the pieces of an operation that need not exist yet.
static std::vector<Parameter> inferenceParameters() {
  return {{"PYXOContext *", "context"},
          {"std::optional<Location>", "location"},
          {"ValueRange", "operands"},
          {"DictionaryAttr", "attributes"},
          {"PropertyRef", "properties"},
          {"RegionRange", "regions"},
          {"dosk::SmallVectorImpl<Type> &", "types"}};
}

void defineOperationInterfaces(generator::InterfaceSet &interfaces) {
  interfaces.op("pyxo::BytecodeOpInterface", "An operation that writes its properties to bytecode.")
      .forward("class DialectBytecodeReader")
      .forward("class DialectBytecodeWriter")
      .staticMethod("dosk::LogicalResult", "readProperties",
                    {{"DialectBytecodeReader &", "reader"}, {"OperationState &", "state"}})
      .method("void", "writeProperties", {{"DialectBytecodeWriter &", "writer"}});

  interfaces
      .op("pyxo::OpAsmOpInterface",
          "An operation with a say in the names that its text gives to what it holds.")
      .method("void", "getAsmResultNames", {{"dosk::function_ref<void(Value, dosk::StringRef)>", "setName"}})
      .says("Proposes names for its results. A name that is taken gets a number.")
      .byDefault("")
      .method("void", "getAsmBlockArgumentNames",
              {{"Region &", "region"}, {"dosk::function_ref<void(Value, dosk::StringRef)>", "setName"}})
      .byDefault("")
      .method("void", "getAsmBlockNames", {{"dosk::function_ref<void(Block *, dosk::StringRef)>", "setName"}})
      .byDefault("")
      .method("dosk::StringRef", "getDefaultDialect")
      .says("The dialect whose prefix the names of nested operations leave out; empty for none.")
      .byDefault("{}");

  interfaces.op("pyxo::InferTypeOpInterface", "An operation whose result types follow from the rest of it.")
      .include("pyxo/interfaces/TypeInference.h")
      .staticMethod("dosk::LogicalResult", "inferReturnTypes", inferenceParameters())
      .says("`types` comes empty. There may be no location, and then nothing is reported.")
      .staticMethod("dosk::LogicalResult", "refineReturnTypes", inferenceParameters())
      .says("Holds the given types, of which some may be null, against those that follow.")
      .byDefault(
          "detail::refineReturnTypes<ConcreteOp>(context, location, operands, attributes, properties, "
          "regions, "
          "types)")
      .staticMethod("bool", "isCompatibleReturnTypes", {{"TypeRange", "inferred"}, {"TypeRange", "given"}})
      .byDefault("inferred == given")
      .verifiedWithRegionsBy("detail::verifyInferredResultTypes");

  interfaces.op("pyxo::MemoryEffectOpInterface", "An operation that says what it does to memory.")
      .include("pyxo/interfaces/SideEffects.h")
      .method("void", "getEffects", {{"dosk::SmallVectorImpl<MemoryEffects::EffectInstance> &", "effects"}})
      .says("Appends its effects; none mean that it has none.");

  interfaces
      .op("pyxo::ConditionallySpeculatable",
          "An operation that may run where the program would not have run it.")
      .include("pyxo/interfaces/EarlyExecution.h")
      .method("Speculatability", "getSpeculatability");

  interfaces.op("pyxo::RegionKindInterface", "An operation that says what order means in its regions.")
      .include("pyxo/interfaces/RegionKind.h")
      .staticMethod("RegionKind", "getRegionKind", {{"unsigned", "index"}})
      .method("bool", "hasSSADominance", {{"unsigned", "index"}})
      .says("Whether values must be defined before they are used.")
      .byDefault("RegionKindInterface(self).getRegionKind(index) == RegionKind::SSACFG");

  interfaces
      .op("pyxo::DerivedAttributeOpInterface",
          "An operation some of whose attributes are worked out when asked for.")
      .staticMethod("bool", "isDerivedAttribute", {{"dosk::StringRef", "name"}})
      .method("DictionaryAttr", "materializeDerivedAttributes")
      .says("Their present values; may be null.");
}
