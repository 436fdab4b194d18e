#include "test-dialect/ops/Constraints.h"

// Operations that need certain versions of a device. A version is stored as ten times its number, plus 3 for
// the suffix "a" or 2 for "f": "90a" is 903.

using namespace generator;

static void needsDevice(const std::string &className, const std::string &name,
                        const std::vector<unsigned> &versions, DefinitionLocation location = {}) {
  op(className, name, location).traits(nvvmRequiresSM(versions)).form("attr-dict");
}

static const Definitions devices = [] {
  needsDevice("TestNVVMRequiresSMOp", "nvvm_requires_sm_80", {800});
  needsDevice("TestNVVMRequiresSMArchCondOp", "nvvm_requires_sm_90a", {903});
  needsDevice("TestNVVMRequirestSMArchCondMultiOp", "nvvm_requires_sm_90a_or_sm_100a", {903, 1003});
  needsDevice("TestNVVMRequiresSMArchOrFamilyCondOp", "nvvm_requires_sm_90a_or_sm_100f", {903, 1002});
  needsDevice("TestNVVMRequiresSMFamilyCondOp", "nvvm_requires_sm_100f", {1002});
  needsDevice("TestNVVMRequiresSMFamilyCondMultiOp", "nvvm_requires_sm_100f_or_sm_120f", {1002, 1202});
  needsDevice("TestNVVMRequiresSMFamilyCondHigherOp", "nvvm_requires_sm_103f", {1032});
};
