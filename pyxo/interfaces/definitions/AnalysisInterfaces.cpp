#include "pyxo/interfaces/definitions/Definitions.h"

using generator::Parameter;

/// What the questions about types are asked with.
static std::vector<Parameter> typeParameters() {
  return {{"Type", "type"}, {"const DataLayout &", "layout"}, {"DataLayoutEntryListRef", "entries"}};
}

void defineAnalysisInterfaces(generator::InterfaceSet &interfaces) {
  interfaces
      .op("pyxo::InferIntRangeInterface",
          "An operation that tells the ranges of its results from those of its operands. A class has a "
          "version of one "
          "method; the other ends in it.")
      .include("pyxo/interfaces/IntegerRanges.h")
      .method("void", "inferResultRanges",
              {{"dosk::ArrayRef<ConstantIntRanges>", "operands"}, {"SetIntRangeFn", "setRange"}})
      .says("May also speak of arguments of its blocks, and run again whenever more is known.")
      .byDefaultCalls("intrange::detail::defaultInferResultRangesFromOptional")
      .method("void", "inferResultRangesFromOptional",
              {{"dosk::ArrayRef<IntegerValueRange>", "operands"}, {"SetIntLatticeFn", "setRange"}})
      .byDefaultCalls("intrange::detail::defaultInferResultRanges");

  interfaces.op("pyxo::ValueBoundsOpInterface", "An operation that knows limits of its results.")
      .include("pyxo/interfaces/ValueBounds.h")
      .method("void", "populateBoundsForIndexValue",
              {{"Value", "value"}, {"ValueBoundsConstraintSet &", "constraints"}})
      .byDefault("")
      .method("void", "populateBoundsForShapedValueDim",
              {{"Value", "value"}, {"int64_t", "dimension"}, {"ValueBoundsConstraintSet &", "constraints"}})
      .byDefault("");

  interfaces
      .op("pyxo::DataLayoutOpInterface", "An operation inside which sizes and alignments are as it says.")
      .include("pyxo/interfaces/DataLayoutDefaults.h")
      .method("DataLayoutSpecInterface", "getDataLayoutSpec")
      .says("Null when nothing is said.")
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
      .says("What follows is asked with the entry that speaks of it, or with null.")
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

  interfaces.op("pyxo::NVVM::RequiresSMInterface", "An operation that needs a device of some version.")
      .method("dosk::ArrayRef<unsigned>", "getRequiredMinSMVersion");
}
