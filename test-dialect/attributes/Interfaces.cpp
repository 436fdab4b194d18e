/*
 * Describes attributes that each take on a role through an interface or a base class: memory
 * space, location, alias provider, tensor encoding, memory layout and symbol user. Most interface
 * methods are short enough to be given as text, which becomes the body of the generated method.
 * Such text is compiled only in the generated code, so a mistake in it shows up there. A method
 * listed by name alone has no body here.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions interfaceAttributes = [] {
  // Shared by the three methods that would write to memory: store, atomic operation and atomic
  // exchange. A load is accepted.
  const std::string readOnly = "return emitOptionalError(emitError, \"memory space is read-only\");";
  // The address space is optional in the text. The default 0 leaves out the whole group in angle
  // brackets, while 3 is written as `<3>`.
  attribute("TestConstMemorySpaceAttr", "const_memory_space")
      .named("TestConstMemorySpaceAttr")
      .parameter("addressSpace", "unsigned", {.defaultValue = "0"})
      .form("(`<` addressSpace^ `>`)?")
      .implements("MemorySpaceAttrInterface",
                  {{"isValidLoad", "return dosk::success();"},
                   {"isValidStore", readOnly},
                   {"isValidAtomicOp", readOnly},
                   {"isValidAtomicXchg", readOnly},
                   {"isValidAddrSpaceCast",
                    "return emitOptionalError(emitError, \"memory space doesn't allow addrspace casts\");"},
                   {"isValidPtrIntCast",
                    "return emitOptionalError(emitError, \"memory space doesn't allow int-ptr casts\");"}});
  // The base class makes this usable wherever a location is expected. The text puts a star between
  // file and line, as in `<"a.txt" * 7>`.
  attribute("TestCustomLocationAttr", "custom_location")
      .named("TestCustomLocationAttr")
      .base("pyxo::LocationAttr", "pyxo/ir/BuiltinLocations.h")
      .traits("pyxo::AttributeTrait::IsLocation")
      .parameter("file", "pyxo::StringAttr")
      .parameter("line", "unsigned")
      .form("`<` file `*` line `>`");
  // The alias depends on the value: `"x"` gives `op_asm_attr_interface_x`. It is final, in
  // contrast to the one below.
  attribute("TestOpAsmAttrInterfaceAttr", "op_asm_attr_interface")
      .named("TestOpAsmAttrInterfaceAttr")
      .parameter("value", "pyxo::StringAttr")
      .form("`<` struct(value) `>`")
      .implements("OpAsmAttrInterface", {{"getAlias",
                                          "stream << \"op_asm_attr_interface_\" << getValue().getValue(); "
                                          "return AliasResult::FinalAlias;"}});
  // Proposes the same alias for every value, and marks it as overridable so that another provider
  // can replace it.
  attribute("TestOpAsmAttrInterfaceKorvidDefaultAttr", "op_asm_attr_interface_korvid_default")
      .named("TestOpAsmAttrInterfaceKorvidDefaultAttr")
      .parameter("value", "pyxo::StringAttr")
      .form("`<` struct(value) `>`")
      .implements("OpAsmAttrInterface", {{"getAlias",
                                          "stream << \"op_asm_attr_interface_korvid_default\"; "
                                          "return AliasResult::OverridableAlias;"}});
  attribute("TestTensorEncodingAttr", "tensor_encoding")
      .named("TestTensorEncodingAttr")
      .parameter("dummy", "pyxo::StringAttr")
      .form("`<` dummy `>`")
      .implements("VerifiableTensorEncoding", {{"verifyEncoding", "return dosk::success();"}});
  attribute("TestMemRefLayoutAttr", "memref_layout")
      .named("TestMemRefLayoutAttr")
      .parameter("dummy", "pyxo::StringAttr")
      .form("`<` dummy `>`")
      .implements(
          "MemRefLayoutAttrInterface",
          {{"getAffineMap", "return AffineMap::getMultiDimIdentityMap(1, getContext());"},
           {"isIdentity", "return getAffineMap().isIdentity();"},
           {"verifyLayout",
            "return pyxo::detail::verifyAffineMapAsLayout(getAffineMap(), shape, emitError);"},
           {"getStridesAndOffset",
            "return pyxo::detail::getAffineMapStridesAndOffset(getAffineMap(), shape, strides, offset);"}});
  attribute("TestSymbolRefAttr", "symbol_ref_attr")
      .named("TestSymbolRefAttr")
      .parameter("symbol", "pyxo::FlatSymbolRefAttr", {.declaredType = "::pyxo::FlatSymbolRefAttr"})
      .form("`<` symbol `>`")
      .implements("SymbolUserAttrInterface", {"verifySymbolUses"});
};
