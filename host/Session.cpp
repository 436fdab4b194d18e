/*
 * Takes a program from its input bytes through the passes to the output. The context has to come
 * from `makeContext`, so that the dialects are loaded before anything is read. `transform` drives
 * the rest: it reads a module, runs the passes on it and writes it in the chosen form, and a
 * failure at any step gives a null result.
 */
#include "host/Session.h"

#include "pyxo/dialects/AllDialects.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/DialectRegistry.h"
#include "pyxo/rewrite/TransformPasses.h"
#include "pyxo/text/Printer.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/patterns/Passes.h"

namespace pyxo::host {

static DialectRegistry getDialects() {
  DialectRegistry dialects;
  registerAllDialects(dialects);
  test::registerTestDialect(dialects);
  return dialects;
}

std::unique_ptr<PYXOContext> makeContext() {
  auto context = std::make_unique<PYXOContext>(getDialects());
  // Loads all dialects: a dialect checks its attributes on any operation, and patterns create operations of
  // other dialects.
  context->loadAllAvailableDialects();
  context->allowUnregisteredDialects();
  return context;
}

void registerPasses() {
  registerTransformPasses();
  registerTestTraitsPass();
  test::registerPatternsTestPass();
}

/// Bytecode may contain any operation at the top. Passes and the printer need a module around it.
static OwnedOperation putIntoModule(OwnedOperation op) {
  // A null operation stands for a failed read and is passed on, so that the caller sees the error.
  if (!op || isa<ModuleOp>(op.get()))
    return op;
  ModuleOp module = ModuleOp::create(op->getLoc());
  // `release` hands the operation over to the module's block. From then on, owning the module is
  // enough.
  module->getRegion(0).front().push_back(op.release());
  return OwnedOperation(module);
}

OwnedOperation read(PYXOContext *context, std::string input, const std::string &name) {
  // The bytes decide about the format, not the file name. Only bytecode needs the wrapping.
  if (isBytecode(input))
    return putIntoModule(readBytecode(std::move(input), name, context));
  return parseSourceText(context, name, std::move(input));
}

OwnedOperation transform(PYXOContext *context, std::string input, CommandLine &line,
                         dosk::raw_ostream &output) {
  std::string name = line.input == "-" ? "<stdin>" : line.input;
  OwnedOperation module = read(context, std::move(input), name);
  // A failed read or pass ends here, before anything is written to `output`.
  if (!module || failed(line.passes.run(module.get())))
    return nullptr;

  if (line.kind == OutputKind::Bytecode)
    return succeeded(writeBytecode(module.get(), output, line.bytecode)) ? std::move(module) : nullptr;
  PrintOptions options;
  options.genericForm = line.kind == OutputKind::Generic;
  options.locations = line.wantsLocations;
  options.isVerified = true;
  // The result of printing is judged by the errors reported meanwhile, so the counter must exist
  // before `printOperation` runs.
  ErrorCounter errors;
  printOperation(module.get(), output, options);
  return errors.getCount() == 0 ? std::move(module) : nullptr;
}

}  // namespace pyxo::host
