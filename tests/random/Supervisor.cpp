/*
 * Runs a function on a range of numbers in forked processes, so that a crash or a hang costs one
 * input and not the whole run. With `step` workers, each takes every `step`th number, beginning at
 * its own offset. A child reports its current input through shared memory and sends standard error
 * to a temporary file. The parent polls the workers, turns a bad end into a `Death` and forks a
 * successor that begins behind the input that failed.
 */
#include "tests/random/Supervisor.h"

#include <sched.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <thread>

namespace pyxo::tests {

namespace {

/// Those that this process may use; `taskset` can leave others to others.
size_t countCores() {
  // One if the query fails: the result serves as stride and divisor, so it must not be 0.
  cpu_set_t cores;
  return sched_getaffinity(0, sizeof cores, &cores) == 0 ? static_cast<size_t>(CPU_COUNT(&cores)) : 1;
}

double getSeconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

/// What a worker says of itself while it works, in memory that it shares with the supervisor.
struct Progress {
  std::atomic<uint64_t> input;
  std::atomic<double> started;
  std::atomic<bool> isDone;
};

/// A process that takes every `step`th input.
struct Worker {
  pid_t process = 0;
  // The supervisor's own copy. The child's loop doesn't move it, so `watch` updates it from
  // `progress` once the child has ended.
  uint64_t next;
  FILE *words;
  Progress *progress;
};

class Supervisor {
public:
  Supervisor(const Supervision &limits, const std::function<void(uint64_t)> &tryInput)
      : limits(limits), tryInput(tryInput), end(limits.firstInput + limits.inputCount) {}

  std::vector<Death> run(uint64_t &tried) {
    for (size_t index = 0; index < step; ++index) {
      void *shared =
          mmap(nullptr, sizeof(Progress), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
      workers.push_back({0, limits.firstInput + index, std::tmpfile(), new (shared) Progress()});
      start(workers.back());
    }
    while (runningCount != 0) {
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      for (Worker &worker : workers)
        watch(worker);
    }
    tried = 0;
    for (Worker &worker : workers) {
      // The division drops the worker's own offset: with 4 workers, the second one has `next` at 1
      // + 3 * 4 = 13 after 3 inputs, and 13 / 4 is 3.
      tried += (worker.next - limits.firstInput) / step;
      std::fclose(worker.words);
      munmap(worker.progress, sizeof(Progress));
    }
    return std::move(deaths);
  }

private:
  // Only keeps new processes from starting. Those that run go on, so there can be more deaths than
  // `mostDeaths`.
  bool isOver() const { return getSeconds() > deadline || deaths.size() >= limits.mostDeaths; }

  void start(Worker &worker) {
    if (worker.next >= end || isOver())
      return;
    worker.progress->input = worker.next;
    // Set before the fork, since `watch` may look before the child runs, and the time left by a
    // dead predecessor would make the new child seem stuck.
    worker.progress->started = getSeconds();
    ++runningCount;
    worker.process = fork();
    if (worker.process == 0)
      work(worker);
  }

  [[noreturn]] void work(Worker &worker) {
    dup2(fileno(worker.words), STDERR_FILENO);
    for (uint64_t input = worker.next; input < end && getSeconds() < deadline; input += step) {
      // What earlier inputs said is of no interest.
      (void)!ftruncate(STDERR_FILENO, 0);
      lseek(STDERR_FILENO, 0, SEEK_SET);
      worker.progress->started = getSeconds();
      worker.progress->input = input;
      tryInput(input);
      // Names the next input already, so that the finished one counts as tried even if the
      // deadline now ends the loop.
      worker.progress->input = input + step;
    }
    worker.progress->isDone = true;
    // Not `_exit`, so that leaks are found too.
    exit(0);
  }

  void watch(Worker &worker) {
    if (worker.process == 0)
      return;
    int status;
    bool hasEnded = waitpid(worker.process, &status, WNOHANG) != 0;
    bool hangs = !hasEnded && getSeconds() - worker.progress->started > limits.mostSecondsPerInput;
    if (!hasEnded && !hangs)
      return;
    if (hangs) {
      // The child has not been waited for, so its process number can't have passed to another
      // process, even if it ended just now.
      kill(worker.process, SIGKILL);
      waitpid(worker.process, &status, 0);
    }
    worker.process = 0;
    --runningCount;
    worker.next = worker.progress->input;
    if (!hangs && WIFEXITED(status) && WEXITSTATUS(status) == 0)
      return;

    std::string reason =
        hangs ? "still at it after " + std::to_string(int(limits.mostSecondsPerInput)) + " seconds"
        : WIFEXITED(status) ? "exit status " + std::to_string(WEXITSTATUS(status))
                            : "signal " + std::to_string(WTERMSIG(status));
    if (worker.progress->isDone) {
      deaths.push_back({std::nullopt, reason, takeWords(worker)});
      return;
    }
    deaths.push_back({worker.next, reason, takeWords(worker)});
    worker.next += step;
    start(worker);
  }

  std::string takeWords(Worker &worker) {
    std::string words;
    char buffer[4096];
    std::rewind(worker.words);
    while (size_t count = std::fread(buffer, 1, sizeof buffer, worker.words))
      words.append(buffer, count);
    // Empties the file, so that a successor that runs out of time before its first input doesn't
    // report these words again.
    std::rewind(worker.words);
    (void)!ftruncate(fileno(worker.words), 0);
    return words;
  }

  const Supervision &limits;
  const std::function<void(uint64_t)> &tryInput;
  const uint64_t end;
  const uint64_t step = countCores();
  // Reads `limits`, which must stay declared above it to be initialized first.
  const double deadline = getSeconds() + limits.mostSeconds;
  std::vector<Worker> workers;
  size_t runningCount = 0;
  std::vector<Death> deaths;
};

}  // namespace

bool Supervision::takeOption(dosk::StringRef name, uint64_t value) {
  if (name == "--inputs")
    inputCount = value;
  else if (name == "--seconds")
    mostSeconds = static_cast<double>(value);
  else if (name == "--first")
    firstInput = value;
  else
    return false;
  return true;
}

std::vector<Death> superviseInputs(const Supervision &limits, const std::function<void(uint64_t)> &tryInput,
                                   uint64_t &tried) {
  return Supervisor(limits, tryInput).run(tried);
}

}  // namespace pyxo::tests
