#include "test-dialect/ops/Naming.h"

#include "pyxo/ir/Builders.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"
#include "test-dialect/types/Interfaces.h"

// The names that operations suggest for their blocks and values.

using namespace pyxo;

namespace test {

void AsmBlockNameOp::getAsmBlockNames(dosk::function_ref<void(Block *, dosk::StringRef)> setName) {
  if ((*this)->getNumRegions() == 0)
    return;
  size_t number = 0;
  for (Block &block : getBody())
    setName(&block, "foo" + std::to_string(number++));
}

/// Gives the last result an empty name, so that it is numbered by itself and not with those before it.
void AsmInterfaceOp::getAsmResultNames(dosk::function_ref<void(Value, dosk::StringRef)> setName) {
  ResultRange results = (*this)->getResults();
  if (results.size() < 2)
    return;
  setName(results.front(), "first");
  if (results.size() > 2)
    setName(results[1], "middle_results");
  setName(results.back(), "");
}

/// Gives a value the name that its type suggests.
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

/// Gives each result the name at its position in the list, if there is one.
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

// test.string_attr_pretty_name: the attribute "names" contains the names of the results. The parser sets the
// attribute from the names in the text. So the printer only writes the attribute if the results are printed
// with other names, or if there are no results.

void StringAttrPrettyNameOp::getAsmResultNames(dosk::function_ref<void(Value, dosk::StringRef)> setName) {
  nameResults(*this, getNamesAttr(), setName);
}

dosk::ParseResult StringAttrPrettyNameOp::parse(OpAsmParser &parser, OperationState &state) {
  dosk::FailureOr<size_t> count = parser.getNumResults();
  if (failed(count))
    return dosk::failure();
  for (size_t i = 0; i < *count; ++i)
    state.addTypes(parser.getBuilder().getI32Type());
  if (parser.parseOptionalAttributeDictionaryWithKeyword(state.attributes))
    return dosk::failure();
  if (*count == 0 || state.attributes.get("names"))
    return dosk::success();

  dosk::SmallVector<Attribute> names;
  for (size_t i = 0; i < *count; ++i) {
    dosk::StringRef name = parser.getResultName(i);
    bool isNumber = !name.empty() && name[0] >= '0' && name[0] <= '9';
    names.push_back(parser.getBuilder().getStringAttr(isNumber ? "" : name));
  }
  state.addAttribute("names", parser.getBuilder().getArrayAttr(names));
  return dosk::success();
}

/// Whether the results are printed with these names.
static bool printsAs(ResultRange results, ArrayAttr names, OpAsmPrinter &printer) {
  if (names.size() != results.size())
    return false;
  for (size_t i = 0; i < names.size(); ++i) {
    std::string printed;
    dosk::raw_string_ostream stream(printed);
    printer.printOperand(results[i], stream);
    if (names[i] != StringAttr::get(names.getContext(), dosk::StringRef(printed).drop_front(1)))
      return false;
  }
  return true;
}

void StringAttrPrettyNameOp::print(OpAsmPrinter &printer) {
  dosk::SmallVector<dosk::StringRef, 1> elided;
  if ((*this)->getNumResults() != 0 && printsAs((*this)->getResults(), getNamesAttr(), printer))
    elided.push_back("names");
  printer.printOptionalAttributeDictionaryWithKeyword((*this)->getAttrs(), elided);
}

}  // namespace test
