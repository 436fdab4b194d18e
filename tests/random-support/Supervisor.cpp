#include "tests/random-support/Supervisor.h"

#include <sched.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <span>

#include "dosk/OptionValue.h"

namespace pyxo::tests {

namespace {

/// The number of cores that this process may use, which `taskset` can limit.
size_t countCores() {
  cpu_set_t cores;
  return sched_getaffinity(0, sizeof cores, &cores) == 0 ? static_cast<size_t>(CPU_COUNT(&cores)) : 1;
}

double getSeconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

/// The state of a process that runs every `step`th input, in memory that it shares with the supervisor.
struct Worker {
  pid_t process;
  /// The index of the current or next input. The first input has the index 0.
  uint64_t index;
  /// Whether all inputs are done. The process then only looks for memory leaks.
  bool isDone;
  FILE *errorOutput;
};

class Supervisor {
public:
  Supervisor(const Supervision &limits, const std::function<void(uint64_t)> &tryInput)
      : limits(limits), tryInput(tryInput) {}

  std::vector<Failure> run(uint64_t &tried) {
    void *shared =
        mmap(nullptr, step * sizeof(Worker), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    std::span<Worker> workers(static_cast<Worker *>(shared), step);
    for (size_t number = 0; number < step; ++number) {
      workers[number].index = number;
      workers[number].errorOutput = std::tmpfile();
      start(workers[number]);
    }
    int status;
    for (pid_t process; (process = wait(&status)) > 0;)
      for (Worker &worker : workers)
        if (worker.process == process && status != 0)
          handleFailure(worker, status);
    tried = 0;
    for (Worker &worker : workers) {
      tried += worker.index / step;
      std::fclose(worker.errorOutput);
    }
    munmap(shared, step * sizeof(Worker));
    return std::move(failures);
  }

private:
  void start(Worker &worker) {
    if (worker.index >= limits.inputCount || getSeconds() > deadline || failures.size() >= mostFailures)
      return;
    pid_t process = fork();
    if (process == 0)
      work(worker);
    worker.process = process;
  }

  [[noreturn]] void work(Worker &worker) {
    dup2(fileno(worker.errorOutput), STDERR_FILENO);
    for (; worker.index < limits.inputCount && getSeconds() < deadline; worker.index += step) {
      // Deletes the messages of earlier inputs.
      (void)!ftruncate(STDERR_FILENO, 0);
      lseek(STDERR_FILENO, 0, SEEK_SET);
      // Limits the processor time of an input, not the elapsed time, which also depends on other processes.
      itimerval timer = {.it_interval = {}, .it_value = {.tv_sec = mostSecondsPerInput, .tv_usec = 0}};
      setitimer(ITIMER_PROF, &timer, nullptr);
      tryInput(limits.firstInput + worker.index);
    }
    worker.isDone = true;
    // `_exit` would skip the search for memory leaks.
    exit(0);
  }

  void handleFailure(Worker &worker, int status) {
    std::string reason = WIFEXITED(status) ? "exit status " + std::to_string(WEXITSTATUS(status))
                         : WTERMSIG(status) == SIGPROF
                             ? "still at it after " + std::to_string(mostSecondsPerInput) + " seconds"
                             : "signal " + std::to_string(WTERMSIG(status));
    std::optional<uint64_t> input;
    if (!worker.isDone)
      input = limits.firstInput + worker.index;
    failures.push_back({input, reason, takeErrorOutput(worker)});
    if (worker.isDone)
      return;
    worker.index += step;
    start(worker);
  }

  static std::string takeErrorOutput(Worker &worker) {
    std::string errorOutput;
    char buffer[4096];
    std::rewind(worker.errorOutput);
    while (size_t count = std::fread(buffer, 1, sizeof buffer, worker.errorOutput))
      errorOutput.append(buffer, count);
    std::rewind(worker.errorOutput);
    (void)!ftruncate(fileno(worker.errorOutput), 0);
    return errorOutput;
  }

  static constexpr int mostSecondsPerInput = 10;
  static constexpr size_t mostFailures = 100;
  const Supervision &limits;
  const std::function<void(uint64_t)> &tryInput;
  const uint64_t step = countCores();
  const double deadline = getSeconds() + static_cast<double>(limits.mostSeconds);
  std::vector<Failure> failures;
};

}  // namespace

void readNumbers(int argumentCount, char **arguments, const std::map<dosk::StringRef, uint64_t *> &numbers,
                 const char *usage) {
  for (int index = 1; index < argumentCount; ++index) {
    auto [name, value] = dosk::StringRef(arguments[index]).split('=');
    auto number = numbers.find(name);
    if (number != numbers.end() && succeeded(dosk::parseOptionValue(value, *number->second)))
      continue;
    std::fputs(usage, stderr);
    std::exit(2);
  }
}

std::vector<Failure> superviseInputs(const Supervision &limits, const std::function<void(uint64_t)> &tryInput,
                                     uint64_t &tried) {
  return Supervisor(limits, tryInput).run(tried);
}

}  // namespace pyxo::tests
