#include <unistd.h>

#include <atomic>
#include <mutex>
#include <new>
#include <utility>

#include "dosk/Stream.h"

// Each thread collects its own text, and writes it when a line is complete or when the thread ends.

namespace dosk {

namespace {

std::atomic<bool> outsLeadToErrs = false;
thread_local std::string *outsCapture = nullptr;

/// The two files that the streams of all threads write to.
class StandardFiles {
public:
  /// Never destroyed, so that messages can be written until the process ends.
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
  std::mutex mutex;
  raw_fd_ostream output{STDOUT_FILENO};
  raw_fd_ostream error{STDERR_FILENO};
  const bool isTerminal = isatty(STDOUT_FILENO);
};

class LineStream final : public raw_ostream {
public:
  /// Never destroyed: destructors of static objects may still write when thread-local objects are gone.
  template <bool isError>
  static LineStream &ofThread() {
    alignas(LineStream) static thread_local char room[sizeof(LineStream)];
    static thread_local auto *stream = new (room) LineStream(isError);
    static thread_local struct End {
      ~End() {
        stream->passOn({});
        stream->line.shrink_to_fit();
      }
    } end;
    return *stream;
  }

  void flush() override {
    passOn({});
    StandardFiles::get().flush();
  }

private:
  explicit LineStream(bool isError) : isError(isError) {}

  void writeSlowly(const char *data, size_t size) override {
    flushed += size;
    StringRef text(data, size);
    constexpr size_t longestLine = 1 << 16;
    size_t complete = text.size() > longestLine ? text.size() : text.rfind('\n') + 1;
    if (complete || line.size() > longestLine)
      passOn(text.take_front(complete));
    line += text.drop_front(complete);
  }

  /// Writes the text that the thread has collected, followed by `text`.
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

raw_ostream &outs() { return LineStream::ofThread</*isError=*/false>(); }
raw_ostream &errs() { return LineStream::ofThread</*isError=*/true>(); }

/// Runs after the destructors of all static objects that use this library.
[[gnu::destructor]] static void flushAtTheEnd() {
  errs().flush();
  outs().flush();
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
