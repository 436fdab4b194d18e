#include <fcntl.h>
#include <unistd.h>

#include <csignal>
#include <new>

#include "host/Files.h"
#include "host/Heap.h"
#include "host/Session.h"

using namespace pyxo;
using namespace pyxo::host;

namespace {

/// Tells calling programs whether the input or the command line was wrong.
enum ExitStatus { Done = 0, InputFailed = 1, WrongCommandLine = 2 };

}  // namespace

static ExitStatus run(const std::vector<std::string> &arguments) {
  registerPasses();
  auto complain = [](dosk::StringRef message) {
    dosk::errs() << "pyxo-host: " << message << '\n';
    return dosk::failure();
  };
  dosk::FailureOr<CommandLine> line = CommandLine::parse(arguments, complain);
  if (failed(line))
    return WrongCommandLine;
  if (line->wantsHelp) {
    dosk::outs() << getHelpText();
    return Done;
  }

  dosk::FailureOr<std::string> input = readInput(line->input);
  if (failed(input))
    return InputFailed;
  prepareHeap(input->size());
  // If bytecode goes to standard output, text that passes and dialects print must go to standard error.
  dosk::leadOutsToErrs(line->kind == OutputKind::Bytecode && findOpenFile(line->output) == STDOUT_FILENO);

  // The context and the program are never freed: ending the process is faster.
  PYXOContext *context = makeContext().release();
  if (failed(line->findDialectVersions(context, complain)) ||
      failed(line->passes.checkAnchors(context, complain)))
    return WrongCommandLine;
  dosk::raw_buffer_ostream output;
  Operation *module = transform(context, std::move(*input), *line, output).release();
  if (!module || dosk::haveOutsFailed())
    return InputFailed;
  return succeeded(writeOutput(line->output, output.str())) ? Done : InputFailed;
}

/// Ends the process at once. This leaves no incomplete file, because the output is written last.
static void giveUpOnMemory() {
  dosk::raw_fd_ostream(STDERR_FILENO) << "pyxo-host: there is not enough memory\n";
  _exit(InputFailed);
}

int main(int argumentCount, char **argumentValues) {
  // Opens a placeholder for each closed standard stream. Otherwise, the next file that is opened would take
  // its number, and messages would be written into it.
  for (int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
    if (fcntl(stream, F_GETFD) < 0)
      (void)!open("/", O_PATH);
  // Ignores the signal for exceeding the file size limit, so that the write fails with an error.
  std::signal(SIGXFSZ, SIG_IGN);
  std::set_new_handler(giveUpOnMemory);
  ExitStatus status = run(std::vector<std::string>(argumentValues + 1, argumentValues + argumentCount));
  if (dosk::haveOutsFailed()) {
    dosk::errs() << "<stdout>: error: not everything could be written\n";
    status = InputFailed;
  }
  dosk::errs().flush();
  _exit(status);
}
