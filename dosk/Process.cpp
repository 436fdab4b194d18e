#include "dosk/Process.h"

#include <cstdlib>

#include "dosk/Stream.h"

namespace dosk {

void report_fatal_error(StringRef text, bool) {
  outs().flush();
  errs() << "fatal error: " << text << "\n";
  errs().flush();
  std::abort();
}

}  // namespace dosk
