// Reads and verifies a file like pyxo-host, but writes nothing.

#include <unistd.h>

#include "host/Files.h"
#include "host/Heap.h"
#include "host/Session.h"
#include "pyxo/ir/Verifier.h"

// Exits with 0 for a valid module, 1 if reading or verifying fails, and 2 for a wrong number of
// arguments. Never destroys the context and the module, as the process ends anyway.
int main(int argumentCount, char **argumentValues) {
  if (argumentCount != 2)
    _exit(2);
  dosk::FailureOr<std::string> input = pyxo::host::readInput(argumentValues[1]);
  if (failed(input))
    _exit(1);
  pyxo::host::prepareHeap(input->size());
  pyxo::PYXOContext *context = pyxo::host::makeContext().release();
  pyxo::Operation *module = pyxo::host::read(context, std::move(*input), argumentValues[1]).release();
  bool isSound = module && succeeded(pyxo::verify(module));
  // `_exit` doesn't flush streams, so messages must be written out before it.
  dosk::errs().flush();
  _exit(isSound ? 0 : 1);
}
