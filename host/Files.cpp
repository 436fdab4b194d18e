#include "host/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <cstring>
#include <filesystem>

#include "dosk/HugePages.h"
#include "dosk/Stream.h"

namespace pyxo::host {

namespace fs = std::filesystem;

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
    ssize_t count = ::read(file, bytes.data() + size, largestRead);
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

static bool isBelowProc(const fs::path &path) { return path.native().starts_with("/proc/"); }

/// Where a name leads over links, whether there is something or not. Those below /proc are not followed: they
/// stand for open files, whose own names may be gone or mean other files by now.
static fs::path followLinks(fs::path path) {
  constexpr int mostLinks = 40;
  std::error_code error;
  for (int links = 0; links < mostLinks; ++links) {
    fs::path folder = fs::canonical(fs::absolute(path, error).parent_path(), error);
    fs::path target = fs::read_symlink(path, error);
    if (error || isBelowProc(folder))
      return folder / path.filename();
    path = folder / target;
  }
  return path;
}

std::optional<int> findOpenFile(const std::string &path) {
  if (path == "-")
    return STDOUT_FILENO;
  fs::path target = followLinks(path);
  std::error_code error;
  if (target.parent_path() != fs::canonical("/proc/self/fd", error))
    return std::nullopt;
  std::string name = target.filename();
  int file = -1;
  std::from_chars(name.data(), name.data() + name.size(), file);
  return file;
}

// These return 0, or the number of an error.

static int overwriteFile(const fs::path &path, dosk::StringRef bytes, const struct stat &old) {
  int file = open(path.c_str(), O_WRONLY | O_CLOEXEC);
  if (file < 0)
    return errno;
  // The file gets the room first, so that a full disk leaves it as it was.
  auto size = static_cast<off_t>(bytes.size());
  if (int error = size > old.st_size ? posix_fallocate(file, 0, size) : 0) {
    (void)!ftruncate(file, old.st_size);
    return error;
  }
  return writeAll(file, bytes) && ftruncate(file, size) == 0 && close(file) == 0 ? 0 : errno;
}

/// Writes a new file beside the old one, if there is one, and lets it take its place.
static int replaceFile(const fs::path &path, dosk::StringRef bytes, const struct stat *old) {
  std::string fresh = fs::path(path).replace_filename(".pyxo-host-XXXXXX");
  int file = mkostemp(fresh.data(), O_CLOEXEC);
  if (file < 0)
    return errno;

  mode_t mask = umask(0);
  umask(mask);
  mode_t mode = old ? old->st_mode & 07777 : 0666 & ~mask;
  if (old)
    (void)!fchown(file, old->st_uid, old->st_gid);  // only some users can give files away
  if (writeAll(file, bytes) && fchmod(file, mode) == 0 && close(file) == 0 &&
      rename(fresh.c_str(), path.c_str()) == 0)
    return 0;
  int error = errno;
  unlink(fresh.c_str());
  return error;
}

static int writeFile(const std::string &path, dosk::StringRef bytes) {
  struct stat old;
  bool exists = stat(path.c_str(), &old) == 0;
  if (exists ? access(path.c_str(), W_OK) != 0 : errno != ENOENT)
    return errno;
  fs::path target = followLinks(path);
  // Devices, pipes and what other processes have open take what they are given.
  if (exists && (!S_ISREG(old.st_mode) || isBelowProc(target))) {
    int file = open(path.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC);
    return file >= 0 && writeAll(file, bytes) && close(file) == 0 ? 0 : errno;
  }

  int error = replaceFile(target, bytes, exists ? &old : nullptr);
  // Some files may be written to, but not replaced: their folder belongs to others, or they are mounted.
  bool isFixed = error == EACCES || error == EPERM || error == EBUSY || error == EROFS;
  return exists && isFixed ? overwriteFile(target, bytes, old) : error;
}

dosk::LogicalResult writeOutput(const std::string &path, dosk::StringRef bytes) {
  if (std::optional<int> file = findOpenFile(path))
    return writeAll(*file, bytes) ? dosk::success() : fail(path == "-" ? "<stdout>" : path, errno);
  int error = writeFile(path, bytes);
  return error == 0 ? dosk::success() : fail(path, error);
}

}  // namespace pyxo::host
