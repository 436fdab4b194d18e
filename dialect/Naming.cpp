#include "ops/TestOps.0.h"
#include "ops/TestOps.1.h"
#include "ops/TestOps.10.h"
#include "types/Interfaces.h"

// What operations call their blocks and values when they are printed.

using namespace pyxo;

namespace test {

void AsmBlockNameOp::getAsmBlockNames(dosk::function_ref<void(Block *, dosk::StringRef)> setName) {
  if ((*this)->getNumRegions() == 0)
    return;
  size_t number = 0;
  for (Block &block : getBody())
    setName(&block, "foo" + std::to_string(number++));
}

/// The last result asks for an empty name, so it gets a number of its own instead of joining those before it.
void AsmInterfaceOp::getAsmResultNames(dosk::function_ref<void(Value, dosk::StringRef)> setName) {
  ResultRange results = (*this)->getResults();
  if (results.size() < 2)
    return;
  setName(results.front(), "first");
  if (results.size() > 2)
    setName(results[1], "middle_results");
  setName(results.back(), "");
}

/// Calls a value what its type would call it.
static void nameAfterType(Value value, dosk::function_ref<void(Value, dosk::StringRef)> setName) {
  if (auto type = dyn_cast<OpAsmTypeInterface>(value.getType()))
    type.getAsmName([&](dosk::StringRef name) { setName(value, name); });
}

void ResultNameFromTypeOp::getAsmResultNames(dosk::function_ref<void(Value, dosk::StringRef)> setName) {
  if ((*this)->getNumResults() != 0)
    nameAfterType((*this)->getResult(0), setName);
}

void BlockArgumentNameFromTypeOp::getAsmBlockArgumentNames(
    Region &region, dosk::function_ref<void(Value, dosk::StringRef)> setName) {
  for (Block &block : region)
    for (BlockArgument argument : block.getArguments())
      nameAfterType(argument, setName);
}

/// Gives each result the name at its place, if there is one.
static void nameResults(Operation *op, ArrayAttr names,
                        dosk::function_ref<void(Value, dosk::StringRef)> setName) {
  size_t count = names ? std::min<size_t>(names.size(), op->getNumResults()) : 0;
  for (size_t i = 0; i < count; ++i)
    if (auto name = dyn_cast<StringAttr>(names[i]); name && !name.empty())
      setName(op->getResult(i), name.getValue());
}

void CustomResultsNameOp::getAsmResultNames(dosk::function_ref<void(Value, dosk::StringRef)> setName) {
  nameResults(*this, getNamesAttr(), setName);
}

}  // namespace test
