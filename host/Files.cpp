#include "host/Files.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "dosk/HugePages.h"
#include "dosk/OptionValue.h"
#include "dosk/Stream.h"

namespace pyxo::host {

static dosk::LogicalResult fail(const std::string &name, dosk::StringRef problem = {}) {
  // `errs()` writes whenever a line is complete, which may change `errno`. The name may contain a line break,
  // so this reads `errno` before printing it.
  dosk::StringRef reason = std::strerror(errno);
  dosk::errs() << name << ": error: " << problem << reason << '\n';
  return dosk::failure();
}

static dosk::FailureOr<std::string> readAll(int file, const std::string &name) {
  // The size is 0 for pipes and devices.
  struct stat facts = {};
  fstat(file, &facts);
  auto expected = static_cast<size_t>(facts.st_size);

  // Reads small pieces, which are still in the processor's cache when they are copied.
  constexpr size_t largestRead = 1 << 16;
  std::string bytes;
  bytes.reserve(expected + largestRead);
  dosk::useHugePages(bytes.data(), bytes.capacity());
  for (size_t size = 0;;) {
    bytes.resize(size + largestRead);
    ssize_t count = ::read(file, bytes.data() + size, largestRead);
    if (count < 0 && !dosk::shouldRepeat(file, POLLIN))
      return fail(name);
    size += count > 0 ? static_cast<size_t>(count) : 0;
    bytes.resize(size);
    if (count == 0)
      return bytes;
  }
}

dosk::FailureOr<std::string> readInput(const std::string &path) {
  if (path == "-")
    return readAll(STDIN_FILENO, "<stdin>");
  int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0)
    return fail(path);
  dosk::FailureOr<std::string> input = readAll(file, path);
  close(file);
  return input;
}

static bool writeAll(int file, dosk::StringRef bytes) {
  dosk::raw_fd_ostream stream(file);
  stream << bytes;
  stream.flush();
  return !stream.hasError();
}

std::optional<int> findOpenFile(const std::string &path) {
  if (path == "-")
    return STDOUT_FILENO;
  struct stat named, opened;
  if (stat(path.c_str(), &named) == 0)
    for (int file : {STDOUT_FILENO, STDERR_FILENO})
      if (fstat(file, &opened) == 0 && opened.st_dev == named.st_dev && opened.st_ino == named.st_ino)
        return file;
  dosk::StringRef number = path;
  int file;
  if ((number.consume_front("/dev/fd/") || number.consume_front("/proc/self/fd/")) &&
      succeeded(dosk::parseOptionValue(number, file)))
    return file;
  return std::nullopt;
}

/// Writes a new file, then renames it to `path`. `old` describes the existing file, if any.
static bool replaceFile(const std::string &path, dosk::StringRef bytes, const struct stat *old) {
  // Blocks all signals: a signal that ended the process now would leave the new file behind. The signals stay
  // blocked, because the process ends soon.
  sigset_t signals;
  sigfillset(&signals);
  sigprocmask(SIG_BLOCK, &signals, nullptr);
  std::string fresh = std::filesystem::path(path).replace_filename(".pyxo-host-XXXXXX");
  int file = mkostemp(fresh.data(), O_CLOEXEC);
  if (file < 0)
    return false;
  mode_t mask = umask(0);
  umask(mask);
  if (old)
    (void)!fchown(file, old->st_uid, old->st_gid);  // fails unless the user may change the owner
  if (writeAll(file, bytes) && fchmod(file, old ? old->st_mode & 07777 : 0666 & ~mask) == 0 &&
      close(file) == 0 && rename(fresh.c_str(), path.c_str()) == 0)
    return true;
  int error = errno;
  unlink(fresh.c_str());
  errno = error;
  return false;
}

static dosk::LogicalResult writeFile(const std::string &path, dosk::StringRef bytes) {
  struct stat old;
  if (lstat(path.c_str(), &old) != 0)
    return replaceFile(path, bytes, nullptr) ? dosk::success() : fail(path);
  // Also fails for a symbolic link whose target doesn't exist.
  if (stat(path.c_str(), &old) != 0 || access(path.c_str(), W_OK) != 0)
    return fail(path);
  if (char target[PATH_MAX]; S_ISREG(old.st_mode))
    return realpath(path.c_str(), target) && replaceFile(target, bytes, &old)
               ? dosk::success()
               : fail(path, "can't be replaced: ");
  int file = open(path.c_str(), O_WRONLY | O_CLOEXEC);
  return file >= 0 && writeAll(file, bytes) && close(file) == 0 ? dosk::success() : fail(path);
}

dosk::LogicalResult writeOutput(const std::string &path, dosk::StringRef bytes) {
  if (std::optional<int> file = findOpenFile(path))
    return writeAll(*file, bytes) ? dosk::success() : fail(path == "-" ? "<stdout>" : path);
  return writeFile(path, bytes);
}

}  // namespace pyxo::host
