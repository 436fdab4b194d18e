#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <mutex>
#include <utility>

#include "dosk/Stream.h"

// Each thread collects its own line, and passes it on when it is complete.

namespace dosk {

namespace {

std::atomic<bool> outsLeadToErrs = false;
thread_local std::string *outsCapture = nullptr;

/// The two files behind the streams of all threads.
class StandardFiles {
public:
  /// Never destroyed, so that a message can still come out at the very end.
  static StandardFiles &get() {
    static auto *files = new StandardFiles();
    return *files;
  }

  void writeOutput(StringRef first, StringRef second) {
    std::lock_guard lock(mutex);
    output << first << second;
    if (isTerminal)
      output.flush();
  }
  void writeError(StringRef first, StringRef second) {
    std::lock_guard lock(mutex);
    output.flush();
    error << first << second;
    error.flush();
  }
  void flush() {
    std::lock_guard lock(mutex);
    output.flush();
  }
  bool hasOutputFailed() {
    std::lock_guard lock(mutex);
    return output.hasError();
  }

private:
  StandardFiles() {
    std::atexit([] { get().flush(); });
  }

  std::mutex mutex;
  raw_fd_ostream output{STDOUT_FILENO};
  raw_fd_ostream error{STDERR_FILENO};
  const bool isTerminal = isatty(STDOUT_FILENO);
};

class LineStream final : public raw_ostream {
public:
  explicit LineStream(bool isError) : isError(isError) { StandardFiles::get(); }
  ~LineStream() override { passOn({}); }

  void flush() override {
    passOn({});
    StandardFiles::get().flush();
  }

private:
  void writeSlowly(const char *data, size_t size) override {
    flushed += size;
    StringRef text(data, size);
    constexpr size_t longestLine = 1 << 16;
    size_t complete = text.size() > longestLine ? text.size() : text.rfind('\n') + 1;
    if (complete || line.size() > longestLine)
      passOn(text.take_front(complete));
    line += text.drop_front(complete);
  }

  /// What the thread has written so far, and `text`.
  void passOn(StringRef text) {
    if (line.empty() && text.empty())
      return;
    if (!isError && outsCapture)
      outsCapture->append(line).append(text);
    else if (isError || outsLeadToErrs)
      StandardFiles::get().writeError(line, text);
    else
      StandardFiles::get().writeOutput(line, text);
    line.clear();
  }

  const bool isError;
  std::string line;
};

}  // namespace

raw_ostream &outs() {
  static thread_local LineStream stream(/*isError=*/false);
  return stream;
}

raw_ostream &errs() {
  static thread_local LineStream stream(/*isError=*/true);
  return stream;
}

bool haveOutsFailed() {
  outs().flush();
  return StandardFiles::get().hasOutputFailed();
}

void leadOutsToErrs(bool lead) {
  outs().flush();
  outsLeadToErrs = lead;
}

OutsCapture::OutsCapture() {
  outs().flush();
  outer = std::exchange(outsCapture, &text);
}

OutsCapture::~OutsCapture() {
  outs().flush();
  outsCapture = outer;
}

}  // namespace dosk
