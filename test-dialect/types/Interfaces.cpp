/*
 * Defines types that implement interfaces or carry a trait, grouped by what uses them: the
 * dialect's own interfaces, names and aliases, data layout and element types, and tensors with
 * their buffers. A method is listed either with a body, which is C++ code kept as text, or by its
 * name alone, in which case the body must come from elsewhere. Mistakes in such text don't show
 * when this code is compiled.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions interfaceTypes = [] {
  // Types with the dialect's own interfaces and trait.
  type("TestType", "test_type")
      .implements("test::TestBaseTypeInterfacePrintTypeA")
      .implements("test::TestBaseTypeInterfacePrintTypeB")
      .implements("test::TestTypeInterface", {"printTypeC", "printTypeC2"});
  type("TestBaseBodyType", "test_base_body").implements("test::TestBaseTypeInterfacePrintTypeA");
  // The trait is only named as text, so the header that declares it has to be given too.
  type("TestTypeWithTraitType", "test_type_with_trait")
      .traits("pyxo::TypeTrait::TestTypeTrait")
      .include("test-dialect/behaviour/TestTraits.h");

  // Types that suggest names for values and aliases for themselves.
  type("TestTypeOpAsmTypeInterfaceType", "op_asm_type_interface")
      .implements("OpAsmTypeInterface", {{"getAsmName", "setName(\"op_asm_type_interface\");"},
                                         {"getAlias", R"(stream << "op_asm_type_interface_type";
return AliasResult::FinalAlias;)"}});
  // Unlike the type above, this one suggests no name for values, and its alias is overridable
  // instead of final.
  type("TestTypeOpAsmTypeInterfaceKorvidDefaultType", "op_asm_type_interface_korvid_default")
      .implements("OpAsmTypeInterface", {{"getAlias", R"(stream << "op_asm_type_interface_korvid_default";
return AliasResult::OverridableAlias;)"}});

  // Types with a data layout, and types for the elements of memrefs and dense attributes.
  type("TestTypeWithLayoutType", "test_type_with_layout")
      .parameter("key", "unsigned")
      .implements("DataLayoutTypeInterface",
                  {{"getTypeSizeInBits", "return dosk::TypeSize::getFixed(extractKind(entries, \"size\"));"},
                   {"getABIAlignment", "return extractKind(entries, \"alignment\");"},
                   {"getPreferredAlignment", "return extractKind(entries, \"preferred\");"},
                   {"getIndexBitwidth", "return extractKind(entries, \"index\");"},
                   "areCompatible",
                   {"verifyEntries", "return dosk::success();"}})
      .members(
          "/// The number of the first entry of a kind, or 1.\n"
          "uint64_t extractKind(dosk::ArrayRef<pyxo::DataLayoutEntryInterface> entries, dosk::StringRef "
          "kind) const;")
      .ownText();
  type("TestMemRefElementTypeType", "memref_element").implements("MemRefElementTypeInterface");
  // Each element has a fixed size of 32 bits, which both conversions to and from attributes must
  // match.
  type("TestDenseElementType", "dense_element")
      .implements("DenseElementType",
                  {{"getDenseElementBitSize", "return 32;"}, "convertToAttribute", "convertFromAttribute"});

  // Tensors, and the buffers that replace them.
  const ParameterOptions shape = {.declaredType = "::dosk::ArrayRef<int64_t>"};
  // Shared by the tensor and the memref below, so both report a rank in all cases.
  const std::vector<Method> shapedMethods = {"cloneWith", {"hasRank", "return true;"}};
  type("TestTensorType", "test_tensor")
      .named("TestTensorType")
      .parameter("shape", "dosk::ArrayRef<int64_t>", shape)
      .parameter("elementType", "pyxo::Type")
      .implements("pyxo::bufferization::TensorLikeType", {"verifyCompatibleBufferType"})
      .implements("ShapedType", shapedMethods)
      .form("`<` `[` shape `]` `,` elementType `>`");
  // The anchor ties the second comma to `memSpace`: without a memory space, the text ends directly
  // after `elementType`.
  type("TestMemrefType", "test_memref")
      .named("TestMemrefType")
      .parameter("shape", "dosk::ArrayRef<int64_t>", shape)
      .parameter("elementType", "pyxo::Type")
      .parameter("memSpace", "pyxo::Attribute", {.isOptional = true})
      .implements("pyxo::bufferization::BufferLikeType")
      .implements("ShapedType", shapedMethods)
      .form("`<` `[` shape `]` `,` elementType (`,` memSpace^)? `>`");
};
