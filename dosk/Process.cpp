/*
 * Ends the process with abort after flushing pending output and printing the reason.
 */
#include "dosk/Process.h"

#include <cstdlib>
#include <new>

#include "dosk/Stream.h"

namespace dosk {

void report_fatal_error(StringRef text, bool) {
  outs().flush();
  errs() << "fatal error: " << text << "\n";
  errs().flush();
  std::abort();
}

void reportOutOfMemory() {
  // If the handler returns, the process still ends, without another allocation attempt.
  if (std::new_handler handler = std::get_new_handler())
    handler();
  report_fatal_error("out of memory");
}

}  // namespace dosk
