/*
 * Describes interfaces to a generator as chains of calls, with one chain for each interface. Calls
 * such as says and byDefault apply to the method named just before them, so their order matters.
 * Types, parameters and default bodies are C++ code in strings, so a mistake in them isn't noticed
 * when this file is compiled, but only when the generated code is.
 */
#include "pyxo/interfaces/definitions/Definitions.h"

using generator::Parameter;

/// The parameters of all methods that describe the layout of a type.
static std::vector<Parameter> typeParameters() {
  // The default bodies of DataLayoutOpInterface use the names `type`, `layout` and `entries`
  // inside strings, so renaming a parameter here means changing those strings as well.
  return {{"Type", "type"}, {"const DataLayout &", "layout"}, {"DataLayoutEntryListRef", "entries"}};
}

void defineAnalysisInterfaces(generator::InterfaceSet &interfaces) {
  // The defaults lead to each other, so callers can use either method whichever one the class
  // implements. A class that implements neither would recurse without end.
  interfaces
      .op("pyxo::InferIntRangeInterface",
          "An operation that infers the integer ranges of its results. A class implements one of the two "
          "methods; the other one calls it.")
      .include("pyxo/interfaces/IntegerRanges.h")
      .method("void", "inferResultRanges",
              {{"dosk::ArrayRef<ConstantIntRanges>", "operands"}, {"SetIntRangeFn", "setRange"}})
      .says("Sets the ranges of results, and possibly of block arguments.")
      .byDefaultCalls("intrange::detail::defaultInferResultRangesFromOptional")
      .method("void", "inferResultRangesFromOptional",
              {{"dosk::ArrayRef<IntegerValueRange>", "operands"}, {"SetIntLatticeFn", "setRange"}})
      .byDefaultCalls("intrange::detail::defaultInferResultRanges");

  // Both methods return nothing and deliver their bounds by adding them to `constraints`. One is
  // asked about an index value itself, the other about a single dimension of a shaped value.
  interfaces.op("pyxo::ValueBoundsOpInterface", "An operation that knows bounds of its results.")
      .include("pyxo/interfaces/ValueBounds.h")
      .method("void", "populateBoundsForIndexValue",
              {{"Value", "value"}, {"ValueBoundsConstraintSet &", "constraints"}})
      .byDefault("")
      .method("void", "populateBoundsForShapedValueDim",
              {{"Value", "value"}, {"int64_t", "dimension"}, {"ValueBoundsConstraintSet &", "constraints"}})
      .byDefault("");

  // The first two methods read attributes of the operation, while the static ones depend only on
  // their parameters and can be called without an operation. The default getTypeSize calls
  // getTypeSizeInBits through ConcreteOp, so a class that replaces only the size in bits also gets
  // a matching size in bytes. It rounds up: 1 bit takes 1 byte and 12 bits take 2. Unlike its
  // neighbours, getStackAlignment returns a number, so it can't return null for a missing entry.
  interfaces.op("pyxo::DataLayoutOpInterface", "An operation that defines the layout of types inside it.")
      .include("pyxo/interfaces/DataLayoutDefaults.h")
      .method("DataLayoutSpecInterface", "getDataLayoutSpec")
      .says("Null if there is no specification.")
      .byDefault("impl::getDataLayoutSpec(self)")
      .method("TargetSystemSpecInterface", "getTargetSystemSpec")
      .byDefault("impl::getTargetSystemSpec(self)")
      .staticMethod("dosk::TypeSize", "getTypeSize", typeParameters())
      .says("In bytes.")
      .byDefault("detail::divideCeil(ConcreteOp::getTypeSizeInBits(type, layout, entries), 8)")
      .staticMethod("dosk::TypeSize", "getTypeSizeInBits", typeParameters())
      .byDefault("detail::getDefaultTypeSizeInBits(type, layout, entries)")
      .staticMethod("uint64_t", "getTypeABIAlignment", typeParameters())
      .byDefault("detail::getDefaultABIAlignment(type, layout, entries)")
      .staticMethod("uint64_t", "getTypePreferredAlignment", typeParameters())
      .byDefault("detail::getDefaultPreferredAlignment(type, layout, entries)")
      .staticMethod("std::optional<uint64_t>", "getIndexBitwidth", typeParameters())
      .byDefault("detail::getDefaultIndexBitwidth(type, layout, entries)")
      .staticMethod("Attribute", "getEndianness", {{"DataLayoutEntryInterface", "entry"}})
      .says("This method and the next ones get the layout's entry for what they return, or null.")
      .byDefault("detail::getDefaultEndianness(entry)")
      .staticMethod("Attribute", "getDefaultMemorySpace", {{"DataLayoutEntryInterface", "entry"}})
      .byDefault("detail::getDefaultMemorySpace(entry)")
      .staticMethod("Attribute", "getAllocaMemorySpace", {{"DataLayoutEntryInterface", "entry"}})
      .byDefault("detail::getDefaultAllocaMemorySpace(entry)")
      .staticMethod("Attribute", "getManglingMode", {{"DataLayoutEntryInterface", "entry"}})
      .byDefault("detail::getDefaultManglingMode(entry)")
      .staticMethod("Attribute", "getProgramMemorySpace", {{"DataLayoutEntryInterface", "entry"}})
      .byDefault("detail::getDefaultProgramMemorySpace(entry)")
      .staticMethod("Attribute", "getGlobalMemorySpace", {{"DataLayoutEntryInterface", "entry"}})
      .byDefault("detail::getDefaultGlobalMemorySpace(entry)")
      .staticMethod("uint64_t", "getStackAlignment", {{"DataLayoutEntryInterface", "entry"}})
      .byDefault("detail::getDefaultStackAlignment(entry)")
      .staticMethod("Attribute", "getFunctionPointerAlignment", {{"DataLayoutEntryInterface", "entry"}})
      .byDefault("detail::getDefaultFunctionPointerAlignment(entry)")
      .staticMethod("Attribute", "getLegalIntWidths", {{"DataLayoutEntryInterface", "entry"}})
      .byDefault("detail::getDefaultLegalIntWidths(entry)")
      .staticMethod("Attribute", "getDevicePropertyValue", {{"DataLayoutEntryInterface", "entry"}})
      .byDefault("detail::getDevicePropertyValue(entry)")
      .verifiedBy("detail::verifyDataLayoutOp");

  // The method has no default, so a class must supply it, either directly or through the trait
  // OpTrait::NVVMRequiresSM, which returns its template arguments.
  interfaces.op("pyxo::NVVM::RequiresSMInterface", "An operation that needs certain versions of a device.")
      .method("dosk::ArrayRef<unsigned>", "getRequiredMinSMVersion");
}
