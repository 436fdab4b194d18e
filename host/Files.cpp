#include "host/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>

#include "dosk/HugePages.h"
#include "dosk/Stream.h"

namespace pyxo::host {

static dosk::LogicalResult fail(const std::string &path, int error) {
  dosk::errs() << path << ": error: " << std::strerror(error) << '\n';
  return dosk::failure();
}

/// Few enough bytes to be in the processor's cache still when they are read into.
constexpr size_t largestRead = 1 << 16;

dosk::FailureOr<Input> readInput(const std::string &path) {
  if (path != "-")
    if (std::shared_ptr<BytecodeBuffer> mapped = BytecodeBuffer::open(path);
        mapped && isBytecode(mapped->getBytes()))
      return Input(std::move(mapped));
  int file = path == "-" ? STDIN_FILENO : open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0)
    return fail(path, errno);

  // What is known of its size spares moving what was read.
  std::string bytes;
  struct stat facts;
  if (fstat(file, &facts) == 0 && S_ISREG(facts.st_mode)) {
    bytes.reserve(static_cast<size_t>(facts.st_size) + largestRead);
    dosk::useHugePages(bytes.data(), bytes.capacity());
  }
  for (size_t size = 0;;) {
    bytes.resize(size + largestRead);
    ssize_t count = read(file, bytes.data() + size, largestRead);
    if (count > 0)
      size += static_cast<size_t>(count);
    bytes.resize(size);
    if (count == 0)
      break;
    if (count < 0 && errno != EINTR)
      return fail(path == "-" ? "<stdin>" : path, errno);
  }
  if (file != STDIN_FILENO)
    close(file);
  return Input(std::move(bytes));
}

static bool writeAll(int file, dosk::StringRef bytes) {
  while (!bytes.empty()) {
    ssize_t count = write(file, bytes.data(), bytes.size());
    if (count < 0 && errno == EINTR)
      continue;
    if (count < 0)
      return false;
    bytes = bytes.drop_front(static_cast<size_t>(count));
  }
  return true;
}

/// Writes into what is there already.
static dosk::LogicalResult overwriteFile(const std::string &path, dosk::StringRef bytes) {
  int file = open(path.c_str(), O_WRONLY | O_CLOEXEC);
  struct stat old;
  if (file < 0 || fstat(file, &old) != 0)
    return fail(path, errno);
  // A file gets the room first, so that a full disk leaves it as it was.
  bool isFile = S_ISREG(old.st_mode);
  auto size = static_cast<off_t>(bytes.size());
  if (int error = isFile && size > old.st_size ? posix_fallocate(file, 0, size) : 0) {
    (void)!ftruncate(file, old.st_size);
    return fail(path, error);
  }
  if (!writeAll(file, bytes) || (isFile && ftruncate(file, size) != 0) || close(file) != 0)
    return fail(path, errno);
  return dosk::success();
}

/// Writes a new file beside the old one, if there is one, and lets it take its place.
static dosk::LogicalResult replaceFile(const std::string &path, dosk::StringRef bytes,
                                       const struct stat *old) {
  std::string fresh = std::filesystem::path(path).replace_filename(".pyxo-host-XXXXXX");
  int file = mkostemp(fresh.data(), O_CLOEXEC);
  // Some people may write to a file, but not put another one into its folder.
  if (file < 0 && errno == EACCES && old)
    return overwriteFile(path, bytes);
  if (file < 0)
    return fail(path, errno);

  mode_t mask = umask(0);
  umask(mask);
  mode_t mode = old ? old->st_mode & 07777 : 0666 & ~mask;
  if (old)
    (void)!fchown(file, old->st_uid, old->st_gid);  // only some users can give files away
  if (writeAll(file, bytes) && fchmod(file, mode) == 0 && close(file) == 0 &&
      rename(fresh.c_str(), path.c_str()) == 0)
    return dosk::success();
  int error = errno;
  unlink(fresh.c_str());
  return fail(path, error);
}

dosk::LogicalResult writeOutput(const std::string &path, dosk::StringRef bytes) {
  if (path == "-")
    return writeAll(STDOUT_FILENO, bytes) ? dosk::success() : fail("<stdout>", errno);

  struct stat facts;
  if (stat(path.c_str(), &facts) != 0)
    return replaceFile(path, bytes, nullptr);
  if (access(path.c_str(), W_OK) != 0)
    return fail(path, errno);
  // A link stays a link to the file that is replaced.
  if (S_ISREG(facts.st_mode))
    return replaceFile(std::filesystem::canonical(path), bytes, &facts);

  // Devices and pipes take what they are given.
  return overwriteFile(path, bytes);
}

}  // namespace pyxo::host
