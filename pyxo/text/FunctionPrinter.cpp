/*
 * Writes a function operation as text: visibility, name, arguments, results, attributes and body.
 * Whether region 0 is empty decides two things: if the arguments are printed as types or as block
 * arguments, and if a body follows. The names of attributes that the text before the dictionary
 * covers are collected first, so that the dictionary can leave them out.
 */
#include "pyxo/text/FunctionPrinter.h"

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/SymbolTable.h"
#include "pyxo/text/Keyword.h"

namespace pyxo::function_interface_impl {

namespace {

// An entry that is no dictionary counts as one without attributes.
bool hasAttributes(Attribute dictionary) {
  DictionaryAttr attributes = dyn_cast<DictionaryAttr>(dictionary);
  return attributes && !attributes.empty();
}

/// Prints the dictionary of an argument or result, unless it is empty.
void printElementAttributes(ArrayAttr dictionaries, unsigned index, OpAsmPrinter &printer) {
  if (!dictionaries || index >= dictionaries.size())
    return;
  if (DictionaryAttr attributes = dyn_cast<DictionaryAttr>(dictionaries.getValue()[index]))
    printer.printOptionalAttributeDictionary(attributes.getValue());
}

void printArguments(FunctionOpInterface function, FunctionType type, bool isVariadic, OpAsmPrinter &printer) {
  Region &body = function->getRegion(0);
  // Empty before the first element, so a variadic function without inputs gives `(...)`, and one
  // with an input gives `(i32, ...)`.
  const char *separator = "";
  for (unsigned index = 0; index < type.getInputs().size(); ++index) {
    printer << separator;
    separator = ", ";
    // A body must have an argument for each input of the type, since both are read with the same
    // index.
    if (body.empty())
      printer << type.getInputs()[index];
    else
      printer.printRegionArgument(body.getArgument(index));
    printElementAttributes(function.getArgAttrsAttr(), index, printer);
  }
  if (isVariadic)
    printer << separator << "...";
}

void printResults(FunctionOpInterface function, FunctionType type, OpAsmPrinter &printer) {
  if (type.getResults().empty())
    return;
  // A single result only needs parentheses if it has attributes.
  ArrayAttr dictionaries = function.getResAttrsAttr();
  // One dictionary that isn't empty is enough to put all results in parentheses. Without them, the
  // parser would take the `{` of a single result for the body.
  if (!dictionaries || std::none_of(dictionaries.begin(), dictionaries.end(), hasAttributes))
    return printer.printArrowTypeList(type.getResults());
  const char *separator = " -> (";
  for (unsigned index = 0; index < type.getResults().size(); ++index) {
    printer << separator << type.getResults()[index];
    printElementAttributes(function.getResAttrsAttr(), index, printer);
    separator = ", ";
  }
  printer << ')';
}

}  // namespace

void printFunctionOp(OpAsmPrinter &printer, FunctionOpInterface function, bool isVariadic,
                     dosk::StringRef typeAttributeName, StringAttr argumentAttributesName,
                     StringAttr resultAttributesName) {
  dosk::SmallVector<dosk::StringRef, 5> shownNames = {SymbolTable::getSymbolAttrName(), typeAttributeName,
                                                      argumentAttributesName.getValue(),
                                                      resultAttributesName.getValue()};
  printer << ' ';
  dosk::StringRef visibilityName = SymbolTable::getVisibilityAttrName();
  // A visibility such as `a b` can't stand as a bare word before the name. It isn't added to
  // `shownNames`, so the dictionary doesn't omit it.
  if (StringAttr visibility = function->getAttrOfType<StringAttr>(visibilityName);
      visibility && detail::isKeyword(visibility.getValue())) {
    printer << visibility.getValue() << ' ';
    shownNames.push_back(visibilityName);
  }
  printer.printSymbolName(function.getNameAttr().getValue());

  FunctionType type = cast<FunctionType>(function.getFunctionType());
  printer << '(';
  printArguments(function, type, isVariadic, printer);
  printer << ')';
  printResults(function, type, printer);
  printer.printOptionalAttributeDictionaryWithKeyword(function->getAttrs(), shownNames);

  if (Region &body = function->getRegion(0); !body.empty()) {
    printer << ' ';
    printer.printRegion(body, /*entryArguments=*/false);
  }
}

// A variadic function needs the other overload: this one never prints `...` behind the arguments.
void printFunctionOp(OpAsmPrinter &printer, FunctionOpInterface function) {
  PYXOContext *context = function->getContext();
  printFunctionOp(printer, function, /*isVariadic=*/false, "function_type",
                  StringAttr::get(context, "arg_attrs"), StringAttr::get(context, "res_attrs"));
}

}  // namespace pyxo::function_interface_impl
