// A host of another project: it knows the installed headers and the three libraries, and nothing else.

#include "dialect/TestDialect.h"
#include "dosk/Stream.h"
#include "ops/TestOps.13.h"
#include "pyxo/ir/DialectRegistry.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Parser.h"

int main() {
  pyxo::DialectRegistry registry;
  test::registerTestDialect(registry);
  pyxo::PYXOContext context(registry);
  pyxo::OwnedOperation module =
      pyxo::parseSourceText(&context, "input", "%0 = \"test.dialect_canonicalizable\"() : () -> i32");
  if (!module || failed(pyxo::verify(module.get())))
    return 1;

  unsigned found = 0;
  module->walk([&](test::TestDialectCanonicalizerOp) { ++found; });
  dosk::outs() << "found " << found << '\n';
  return found != 1;
}
